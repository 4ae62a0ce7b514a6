/*
 * Shows the pieces of the current texture page in a list and keeps the selected row equal to the
 * manager's selected piece. UWM_REFRESH_UV_LIST rebuilds the list and chooses a piece, while a
 * user's click arrives in OnItemChanged; both end by telling the property pane. m_bFilling mutes
 * OnItemChanged during a rebuild, as inserting and selecting rows sends notifications too.
 */
#include "ImageUVProperty.h"
#include "LayoutReferences.h"
#include "MainFrm.h"
#include "TwUiToolView.h"
#include "TwUiUVManager.h"
#include "resource.h"
#include <algorithm>

const MsgMap& CImageUVProperty::Map()
{
    static const MsgMap map{
        CPaneForm::Map,
        {Message<&CImageUVProperty::OnRefresh>(UWM_REFRESH_UV_LIST), Notify<&CImageUVProperty::OnItemChanged>(IDC_LIST, LVN_ITEMCHANGED)}};
    return map;
}

CImageUVProperty::CImageUVProperty() : CPaneForm(IDD_UV_LIST, IDC_LIST) {}

CImageUVProperty* CImageUVProperty::Get() { return static_cast<CImageUVProperty*>(CMainFrame::Get()->GetPaneView(ID_PANE_UV_LIST)); }

void CImageUVProperty::SetUp()
{
    m_List.SubclassDlgItem(IDC_LIST, this);
    m_List.SetExtendedStyle(LVS_EX_FULLROWSELECT | LVS_EX_GRIDLINES);
    m_List.InsertColumn(0, "Index", LVCFMT_RIGHT, 60);
    m_List.InsertColumn(1, "Name", LVCFMT_LEFT, 200);
    int nColumn = 2;
    for (const char* szEdge : {"U1", "V1", "U2", "V2"})
        m_List.InsertColumn(nColumn++, szEdge, LVCFMT_RIGHT, 50);
}

// Column 0, the id, is set when the row is inserted and is left alone here.
static void ShowRow(CListCtrl& list, int nRow, const TwUiUV& uv)
{
    list.SetItemText(nRow, 1, uv.Name.c_str());
    int nColumn = 2;
    for (const int nEdge : {uv.left, uv.top, uv.right, uv.bottom})
        list.SetItemText(nRow, nColumn++, std::to_string(nEdge).c_str());
}

void CImageUVProperty::UpdateSelectedRow()
{
    const TwUiUV* pUV = g_UiUV.FindUV(g_UiUV.m_nSelectedUV);
    const int nRow = pUV ? m_List.FindItemData(-1, pUV->nID) : -1;
    if (nRow != -1)
        ShowRow(m_List, nRow, *pUV);
}

// pUV is null or points to the id to select. The pointer lets a caller ask for -1, no piece, which
// differs from giving no wish at all.
LRESULT CImageUVProperty::OnRefresh(WPARAM pUV, LPARAM)
{
    m_bFilling = true;
    m_List.DeleteAllItems();
    int nSelected = -1;
    if (const std::vector<TwUiUV>* pList = g_UiUV.GetUVList(g_UiUV.m_nCurTexture)) {
        for (const TwUiUV& uv : *pList) {
            const int nRow = m_List.InsertItem(m_List.GetItemCount(), std::to_string(uv.nID).c_str(), -1, uv.nID);
            ShowRow(m_List, nRow, uv);
            // Without a wish the last piece of the page ends up selected, or none if the page is
            // empty.
            nSelected = uv.nID;
        }
    }
    if (pUV)
        nSelected = *reinterpret_cast<const int*>(pUV);
    // Called directly, since the row's own notification is ignored while filling.
    g_UiUV.SelectUV(nSelected);
    const int nRow = nSelected == -1 ? -1 : m_List.FindItemData(-1, nSelected);
    if (nRow != -1) {
        m_List.SetItemState(nRow, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
        m_List.EnsureVisible(nRow);
    }
    m_bFilling = false;
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES);
    return 1;
}

void CImageUVProperty::OnItemChanged(NMHDR* pHeader, LRESULT*)
{
    const auto* pChange = reinterpret_cast<const NMLISTVIEW*>(pHeader);
    if (m_bFilling || pChange->uNewState == pChange->uOldState)
        return;
    // A row that gains the selection gives its piece, one that loses it gives -1, and a change of
    // the focus alone does nothing.
    if (pChange->uNewState & LVIS_SELECTED)
        g_UiUV.SelectUV(int(m_List.GetItemData(pChange->iItem)));
    else if (pChange->uOldState & LVIS_SELECTED)
        g_UiUV.SelectUV(-1);
    else
        return;
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES);
    CTwUiToolView::Redraw();
}

void CImageUVProperty::DeleteSelectedUV()
{
    const int nUV = g_UiUV.m_nSelectedUV;
    if (nUV == -1)
        return;
    const CString strText = "It eliminates the UV it is selected?" + DescribeUsers(REFERENCE_PIECE, {std::to_string(nUV)});
    if (AfxGetMainWnd()->MessageBox(strText.c_str(), "Warning!!", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    // This is a reference to the manager's own list, so it is shorter after DeleteUV; the place
    // has to be found before that.
    const std::vector<TwUiUV>& pieces = *g_UiUV.GetUVList(g_UiUV.m_nCurTexture);
    const size_t nPlace = std::find_if(pieces.begin(), pieces.end(), [=](const TwUiUV& uv) { return uv.nID == nUV; }) - pieces.begin();
    g_UiUV.DeleteUV(nUV);
    // Selects the piece that moved up, or the new last one. From 4, 7, 9, deleting 7 at place 1
    // selects 9; deleting 9 at place 2 gives min(2, 1) and selects 7.
    const int nNext = pieces.empty() ? -1 : pieces[std::min(nPlace, pieces.size() - 1)].nID;
    // nNext is a local variable, so the message must be handled before this call returns.
    CMainFrame::SendToPane(ID_PANE_UV_LIST, UWM_REFRESH_UV_LIST, reinterpret_cast<WPARAM>(&nNext));
    CTwUiToolView::Redraw();
}

bool CImageUVProperty::PreTranslateMessage(MSG* pMsg)
{
    if (pMsg->message != WM_KEYDOWN || pMsg->wParam != VK_DELETE)
        return CPaneForm::PreTranslateMessage(pMsg);
    DeleteSelectedUV();
    return true;
}
