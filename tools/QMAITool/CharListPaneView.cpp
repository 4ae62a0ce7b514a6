#include "CharListPaneView.h"
#include "AIToolData.h"
#include "MainFrm.h"
#include "QmSOXFile.h"
#include "resource.h"

const MsgMap& CCharListPaneView::Map()
{
    static const MsgMap map{CPaneForm::Map,
                            {Notify<&CCharListPaneView::OnSelChanged>(IDC_TREE, TVN_SELCHANGED),
                             Message<&CCharListPaneView::OnMarkModified>(UM_MARK_MODIFIED)}};
    return map;
}

CCharListPaneView::CCharListPaneView() : CPaneForm(IDD_CHAR_LIST, IDC_TREE) {}

void CCharListPaneView::SetUp()
{
    m_Tree.SubclassDlgItem(IDC_TREE, this);
    m_Tree.EnableMultiSelect();
    CImageList images;
    images.Create(IDB_TREE);
    m_Tree.SetImageList(images);

    const CQmSOXFile table(".\\Data\\SOX\\CharData.sox");
    for (int nRow = 1; nRow <= table.GetRowCount(); ++nRow) {
        const SOX_CELL* pCell = table.FindCell(nRow, "name");
        if (!pCell)
            continue;
        CAIToolData::GetInstance()->AddUnit(pCell->GetText());
        m_Tree.InsertItem(pCell->GetText(), IMAGE_UNIT, IMAGE_UNIT + 1);
    }
}

void CCharListPaneView::OnSelChanged(NMHDR*, LRESULT*)
{
    const std::vector<HTREEITEM> selected = m_Tree.GetSelectedItems();
    const CString strText = selected.size() == 1 ? m_Tree.GetItemText(selected[0]) : "";
    const char* szName = strText.c_str() + (strText[0] == '*');
    CMainFrame::SendToPane(ID_PANE_AI_SETTING, UM_SELECT_UNIT, selected.size() == 1 ? reinterpret_cast<WPARAM>(szName) : 0);
}

LRESULT CCharListPaneView::OnMarkModified(WPARAM bModified, LPARAM)
{
    const std::vector<HTREEITEM> selected = m_Tree.GetSelectedItems();
    if (selected.size() != 1)
        return 0;
    const CString strText = m_Tree.GetItemText(selected[0]);
    const bool bStarred = strText[0] == '*';
    if (bModified && !bStarred)
        m_Tree.SetItemText(selected[0], ('*' + strText).c_str());
    else if (!bModified && bStarred)
        m_Tree.SetItemText(selected[0], strText.c_str() + 1);
    return 0;
}
