/*
 * Lists the function files and keeps a loaded CAIFunctionData for each row. Row number and index
 * in m_Functions are the same, so rows must not be sorted or removed on their own. Selecting a row
 * sends its description to the Description pane, and a drop target asks for the name behind a row
 * number with UM_GET_FUNCTION_NAME.
 */
#include "FunctionListPaneView.h"
#include "MainFrm.h"
#include "filenames.h"
#include "resource.h"

const MsgMap& CFunctionListPaneView::Map()
{
    // NM_SETFOCUS is handled like a new selection: returning to the list shows the function's
    // description again although the selected row is the same.
    static const MsgMap map{CPaneForm::Map,
                            {Notify<&CFunctionListPaneView::OnItemChanged>(IDC_FUNCTION_LIST, LVN_ITEMCHANGED),
                             Notify<&CFunctionListPaneView::OnItemChanged>(IDC_FUNCTION_LIST, NM_SETFOCUS),
                             Message<&CFunctionListPaneView::OnGetFunctionName>(UM_GET_FUNCTION_NAME)}};
    return map;
}

CFunctionListPaneView::CFunctionListPaneView() : CPaneForm(IDD_FUNCTION_LIST, IDC_FUNCTION_LIST) {}

void CFunctionListPaneView::SetUp()
{
    m_List.SubclassDlgItem(IDC_FUNCTION_LIST, this);
    m_List.EnableDrag();
    m_List.InsertColumn(0, "Function", LVCFMT_RIGHT, 100);
    m_List.InsertColumn(1, "Description", LVCFMT_LEFT, 150);
    CImageList images;
    images.Create(IDB_TREE);
    m_List.SetImageList(images);
    FillList();
    m_List.SetColumnWidth(0, -1);   // so that no name is cut
}

void CFunctionListPaneView::FillList()
{
    m_List.DeleteAllItems();
    m_Functions.clear();
    // The data is added before its row, so a notification sent during InsertItem finds an entry
    // for that row.
    for (const std::string& name : FindFileNames(CString(FUNCTION_FOLDER) + '*' + FUNCTION_EXTENSION)) {
        m_Functions.push_back(std::make_unique<CAIFunctionData>());
        m_Functions.back()->LoadFile(name.c_str());
        m_List.InsertItem(m_List.GetItemCount(), name.c_str(), IMAGE_FUNCTION + 1);
    }
}

void CFunctionListPaneView::OnItemChanged(NMHDR*, LRESULT*)
{
    const int nRow = m_List.GetNextItem(-1, LVNI_SELECTED);
    // Also covers the time when nothing is selected, for which GetNextItem gives -1.
    if (nRow < 0 || nRow >= int(m_Functions.size()))
        return;
    const char* szDescription = m_Functions[size_t(nRow)]->m_strDescription.c_str();
    CMainFrame::SendToPane(ID_PANE_DESCRIPTION, UM_SHOW_DESCRIPTION, reinterpret_cast<WPARAM>(szDescription));
}

LRESULT CFunctionListPaneView::OnGetFunctionName(WPARAM nItem, LPARAM pText)
{
    *reinterpret_cast<CString*>(pText) = m_List.GetItemText(int(nItem), 0);
    return 0;
}
