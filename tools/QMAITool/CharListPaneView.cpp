/*
 * Fills the tree with one row per named unit of the game's table and registers those units in
 * CAIToolData. A selected row goes to the AI Setting pane as a bare unit name; UM_MARK_MODIFIED
 * comes back and adds or removes the star. The row text thus carries both name and state, so
 * readers have to strip the star.
 */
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
    CImageList images;
    images.Create(IDB_TREE);
    m_Tree.SetImageList(images);

    const CQmSOXFile table(".\\Data\\SOX\\CharData.sox");
    const std::vector<std::string> scripts = FindUnitScripts();
    for (int nRow = 1; nRow <= table.GetRowCount(); ++nRow) {
        const SOX_CELL* pCell = table.FindCell(nRow, "name");
        if (!pCell)
            continue;
        CAIToolData::GetInstance()->AddUnit(pCell->GetText(), scripts);
        m_Tree.InsertItem(pCell->GetText(), IMAGE_UNIT, IMAGE_UNIT + 1);
    }
    CAIToolData::GetInstance()->OfferMissingValues();
}

void CCharListPaneView::OnSelChanged(NMHDR*, LRESULT*)
{
    const CString strText = m_Tree.GetItemText(m_Tree.GetSelectedItem());
    // Skips a leading star, so "*Archer" is sent as "Archer". The pointer leads into the local
    // strText and is valid only during this call.
    CMainFrame::SendToPane(ID_PANE_AI_SETTING, UM_SELECT_UNIT, reinterpret_cast<WPARAM>(strText.c_str() + (strText[0] == '*')));
}

LRESULT CCharListPaneView::OnMarkModified(WPARAM bModified, LPARAM szUnit)
{
    const CString strUnit = reinterpret_cast<const char*>(szUnit);
    for (HTREEITEM hItem = m_Tree.GetRootItem(); hItem; hItem = m_Tree.GetNextSiblingItem(hItem)) {
        const CString strText = m_Tree.GetItemText(hItem), strWanted = (bModified ? "*" : "") + strUnit;
        // Compares whole texts, so "Archer" does not touch a longer name that starts with it. A
        // row that already shows the wanted text is left alone.
        if ((strText == strUnit || strText == '*' + strUnit) && strText != strWanted)
            m_Tree.SetItemText(hItem, strWanted.c_str());
    }
    return 0;
}
