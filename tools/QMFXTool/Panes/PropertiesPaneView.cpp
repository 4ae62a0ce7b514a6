/*
 * Shows a page of effect properties in a grid and writes the user's edits back. OnShowPage makes a
 * grid item for each property and derives its id from the index. OnSetValue and OnEnableItem find
 * the grid item through that id when a message brings a new value or state, and OnGridNotify goes
 * the other way, from grid item to property. Some grid items write to the property directly; the
 * others are read by ReadItem before the page's host is told. The view only points to the page,
 * which must live as long as it is shown.
 */
#include "PropertiesPaneView.h"
#include "CustomItems.h"
#include "FXPropertyHost.h"
#include "NotifyingControls.h"
#include "PaneLink.h"
#include "PropertyGridItemVector.h"
#include "messages.h"
#include "resource.h"
#include <cstdlib>

constexpr UINT FIRST_ITEM = 1000;   // id of the page's first item; categories and parts of vectors have 0

const MsgMap& CPropertiesPaneView::Map()
{
    using View = CPropertiesPaneView;
    static const MsgMap map{CPaneForm::Map,
                            {Message<&View::OnShowPage>(WM_FX_SHOW_PAGE), Message<&View::OnSetValue>(WM_FX_SET_PROPERTY_VALUE),
                             Message<&View::OnEnableItem>(WM_FX_ENABLE_PROPERTY), Message<&View::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY)}};
    return map;
}

CPropertiesPaneView::CPropertiesPaneView() : CPaneForm(IDD_PROPERTIES, IDC_GRID) {}

void CPropertiesPaneView::SetUp()
{
    m_Grid.Create({0, 0, 0, 0}, this, IDC_GRID);
    m_Grid.SetCustomColors(RGB(200, 200, 200), RGB(0, 0, 0), RGB(182, 210, 189), RGB(247, 243, 233), RGB(0, 0, 0),
                           ::GetSysColor(COLOR_GRAYTEXT));
    m_Grid.ShowHelp(true);
}

// Property 2 has the id 1002. OnGridNotify subtracts FIRST_ITEM again.
CXTPPropertyGridItem* CPropertiesPaneView::FindGridItem(int nItem) const { return m_Grid.FindItem(FIRST_ITEM + nItem); }

static CXTPPropertyGridItem* MakeGridItem(CFXPropertyItem& item)
{
    const char* szName = item.m_strName.c_str();
    switch (item.m_nKind) {
    case FXITEM_NUMBER:
        // Gets the address of the property's value and writes edits there by itself, as the
        // vector, colour and check items do. The property must therefore outlive the grid item.
        return new CXTPPropertyGridItemNumber(szName, item.m_nValue, &item.m_nValue);
    case FXITEM_FLOAT:
        return new CCustomItemReal(szName, item.GetText().c_str());
    case FXITEM_VECTOR:
        return new CXTPPropertyGridItemVector(szName, item.m_Vector[0], item.m_Vector[1], item.m_Vector[2], item.m_Vector);
    case FXITEM_COLOR:
        // The mask keeps the three colour bytes and leaves the top byte out of the colour shown.
        return new CXTPPropertyGridItemColor(szName, item.m_nColor & 0xFFFFFF, &item.m_nColor);
    case FXITEM_CHECK:
        return new CXTPPropertyGridItemBool(szName, item.m_bValue, &item.m_bValue);
    case FXITEM_CHOICE: {
        auto* pItem = new CXTPPropertyGridItem(szName, item.GetText().c_str());
        pItem->SetFlags(ITEM_HAS_COMBO_BUTTON);
        // A choice keeps its texts in the description; GetChoiceText ends the list with null.
        for (int i = 0; const char* szChoice = GetChoiceText(i, item.m_strDescription.c_str()); ++i)
            pItem->Constraints().push_back(szChoice);
        return pItem;
    }
    case FXITEM_FILE: {
        auto* pItem = new CXTPPropertyGridItemFile(szName, item.m_strValue.c_str());
        pItem->SetFileExtension("skin");
        return pItem;
    }
    default:
        return new CXTPPropertyGridItem(szName, item.GetText().c_str());
    }
}

LRESULT CPropertiesPaneView::OnShowPage(WPARAM pPage, LPARAM lKeep)
{
    // With lKeep at -1 the present page is built again and pPage is ignored. With other values
    // pPage becomes the page, and null leaves the grid empty.
    if (lKeep != -1)
        m_pPage = reinterpret_cast<CFXPropertyPage*>(pPage);
    const CXTPPropertyGridItem* pSelected = m_Grid.GetSelectedItem();
    // The caption is copied because ResetContent does away with the selected grid item. The
    // selection is then found again by name.
    const CString strSelected = lKeep == -1 && pSelected ? pSelected->GetCaption() : CString();
    m_Grid.ResetContent();
    if (!m_pPage)
        return 1;
    CXTPPropertyGridItem* pCategory = m_Grid.AddCategory("Parameter");
    for (int i = 0; i < m_pPage->GetItemCount(); ++i) {
        CFXPropertyItem& item = *m_pPage->GetItem(i);
        // The host brings the property up to date first, since the grid item is made from its
        // value.
        m_pPage->m_pHost->UpdateProperty(m_pPage->m_nIndex, i);
        CXTPPropertyGridItem* pItem = MakeGridItem(item);
        pItem->SetID(FIRST_ITEM + i);
        // The description of a choice is its list of texts, not help for the user.
        if (item.m_nKind != FXITEM_CHOICE)
            pItem->SetDescription(item.m_strDescription.c_str());
        pCategory->AddChildItem(pItem);
        pItem->SetReadOnly(!item.m_bEditable || item.m_nKind == FXITEM_LINK);
        if (item.m_strName == strSelected)
            m_Grid.SelectItem(pItem);
    }
    pCategory->Expand();
    if (lKeep == -1)
        SendToPane(ID_PANE_KEY_CONTROL, WM_FX_KEY_MOVED);   // shows the selected key again
    return 0;
}

LRESULT CPropertiesPaneView::OnSetValue(WPARAM nItem, LPARAM lValue)
{
    CFXPropertyItem* pItem = m_pPage ? m_pPage->GetItem(int(nItem)) : nullptr;
    if (!pItem)
        return 1;
    CXTPPropertyGridItem* pGridItem = FindGridItem(int(nItem));
    // What lValue is depends on the property's kind: the address of three floats, of one float or
    // of a text, or else the number itself. The sender has to know the kind.
    if (pItem->m_nKind == FXITEM_VECTOR) {
        const auto* pVector = reinterpret_cast<const float*>(lValue);
        static_cast<CXTPPropertyGridItemVector*>(pGridItem)->SetVector(pVector[0], pVector[1], pVector[2]);   // and the item's own
    } else if (pItem->m_nKind == FXITEM_FLOAT) {
        pItem->m_fValue = *reinterpret_cast<const float*>(lValue);
        pGridItem->SetValue(pItem->GetText().c_str());
    } else if (pItem->m_nKind == FXITEM_TEXT || pItem->m_nKind == FXITEM_FILE) {
        pItem->m_strValue = reinterpret_cast<const char*>(lValue);
        pGridItem->SetValue(pItem->m_strValue.c_str());
    } else {
        pItem->m_nValue = int(lValue);
        pGridItem->SetValue(pItem->GetText().c_str());
    }
    pGridItem->Invalidate();
    return 0;
}

LRESULT CPropertiesPaneView::OnEnableItem(WPARAM nItem, LPARAM bEnable)
{
    if (!m_pPage || !m_pPage->GetItem(int(nItem)))
        return 1;
    // Changes the grid item alone. m_bEditable stays as it is, and the next OnShowPage starts from
    // it again.
    FindGridItem(int(nItem))->SetReadOnly(!bEnable);
    return 0;
}

/// Takes the values that the grid item does not write by itself.
void CPropertiesPaneView::ReadItem(CFXPropertyItem& item, const CXTPPropertyGridItem& gridItem) const
{
    // Text that is not a number gives 0 for a float. A character goes through BYTE so that it is
    // stored as 0 to 255: a signed char of -28 becomes 228.
    const CString& strText = gridItem.GetValue();
    if (item.m_nKind == FXITEM_FLOAT)
        item.m_fValue = float(atof(strText.c_str()));
    else if (item.m_nKind == FXITEM_CHAR)
        item.m_nValue = BYTE(strText[0]);
    else if (item.m_nKind == FXITEM_TEXT || item.m_nKind == FXITEM_FILE)
        item.m_strValue = strText;
    if (item.m_nKind != FXITEM_CHOICE)
        return;
    // Text that matches no choice counts as the first one. If a text occurs twice, the later index
    // wins.
    item.m_nValue = 0;
    for (int i = 0; const char* szChoice = GetChoiceText(i, item.m_strDescription.c_str()); ++i)
        if (strText == szChoice)
            item.m_nValue = i;
}

LRESULT CPropertiesPaneView::OnGridNotify(WPARAM nCode, LPARAM lItem)
{
    const auto* pGridItem = reinterpret_cast<const CXTPPropertyGridItem*>(lItem);
    if (!m_pPage || !pGridItem || pGridItem->IsCategory())
        return 0;
    // A vector's parts have the id 0, which would give the index -1000; the vector above them has
    // the right one.
    if (pGridItem->GetParentItem() && !pGridItem->GetParentItem()->IsCategory())
        pGridItem = pGridItem->GetParentItem();   // one number of a vector
    const int nItem = int(pGridItem->GetID() - FIRST_ITEM);
    CFXPropertyPage& page = *m_pPage;
    if (nCode == GRID_SELECTION_CHANGED) {
        page.m_pHost->PageSelected(page.m_nIndex, nItem);
    } else if (nCode == GRID_VALUE_CHANGED) {
        // The property must hold the new value before the host is told, as the host gets only page
        // and index.
        ReadItem(*page.GetItem(nItem), *pGridItem);
        page.m_pHost->PropertyChanged(page.m_nIndex, nItem);
    }
    return 0;
}
