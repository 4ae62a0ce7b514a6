/*
 * Shows the properties of what the current editing mode edits in a grid and hands the user's
 * changes back. UWM_SHOW_PROPERTIES picks a property source for the mode and builds the grid from
 * its table. A grid notification goes the other way, to the source, after which the values and
 * rules are read again. Grid items are matched with table rows by position, so the grid, m_pSource
 * and m_Expanded have to be replaced together.
 */
#include "CtrlPropertyView.h"
#include "ControlTypeView.h"
#include "SpinNumberItem.h"
#include "TwUiFontAttrManager.h"
#include "TwUiSystem.h"
#include "resource.h"

const MsgMap& CCtrlPropertyView::Map()
{
    static const MsgMap map{CPaneForm::Map,
                            {Message<&CCtrlPropertyView::OnShowProperties>(UWM_SHOW_PROPERTIES),
                             Message<&CCtrlPropertyView::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY)}};
    return map;
}

CCtrlPropertyView::CCtrlPropertyView() : CPaneForm(IDD_PROPERTY, IDC_PROPERTY_GRID) {}

void CCtrlPropertyView::SetUp()
{
    RECT client;
    GetClientRect(&client);
    m_Grid.Create(client, this, IDC_PROPERTY_GRID);
    m_Grid.ShowHelp(true);
    m_Grid.SetCustomColors(RGB(200, 200, 200), 0, RGB(182, 210, 189), RGB(247, 243, 233), 0, ::GetSysColor(COLOR_GRAYTEXT));
}

void ShowWarning(const CString& strText) { AfxGetMainWnd()->MessageBox(strText.c_str(), "Warning!!", MB_OK | MB_ICONWARNING); }

// The mode decides how wParam is read: as a window handle, as a pointer to a font look, or not at
// all for textures. Null leaves the grid empty.
static std::unique_ptr<CPropertySource> MakeSource(WPARAM wParam)
{
    switch (CControlTypeView::GetMode()) {
    case EDITMODE_TOOLBOX: {
        TwUiWindow* pWindow = TwUiGetWindow(static_cast<TwUiHandle>(wParam));
        if (!pWindow)
            return nullptr;
        // With several windows selected the handle only proves that its window exists; the
        // properties come from the selection.
        return TwUiSystem::GetInstance()->m_selection.size() > 1 ? MakeSelectionProperties() : MakeWindowProperties(*pWindow);
    }
    case EDITMODE_FONT:
        return wParam ? MakeFontProperties(reinterpret_cast<const TwUiFontAttrInfo*>(wParam)->nID) : nullptr;
    case EDITMODE_TEXTURE:
        return MakeTextureProperties();
    default:
        return nullptr;
    }
}

LRESULT CCtrlPropertyView::OnShowProperties(WPARAM wParam, LPARAM)
{
    m_Grid.ResetContent();
    m_pSource = MakeSource(wParam);
    m_Expanded.clear();
    if (!m_pSource)
        return 0;
    for (const PropertyCategory& category : m_pSource->GetTable()) {
        CXTPPropertyGridItem* pCategory = m_Grid.AddCategory(category.szCaption);
        pCategory->SetDescription(category.szDescription);
        for (const PropertyRow& row : category.rows)
            AddPropertyItem(row, pCategory);
        // Remembers what the rule said, not what the user does later, so that Refresh can tell
        // when the rule itself changes.
        m_Expanded.push_back(m_pSource->IsExpanded(category));
        pCategory->Expand(m_Expanded.back());
    }
    // The new items have only captions, ids and choices so far; values, read-only state and item
    // descriptions come from here.
    Refresh();
    return 0;
}

void CCtrlPropertyView::AddPropertyItem(const PropertyRow& row, CXTPPropertyGridItem* pCategory)
{
    CXTPPropertyGridItem* pItem;
    int nMin, nMax;
    switch (row.nKind) {
    case PROPERTY_CHECK:
        pItem = new CXTPPropertyGridItemBool(row.szCaption);
        break;
    case PROPERTY_NUMBER:
        // The range is asked for and filled in for numbers alone; the other kinds must not read
        // nMin and nMax.
        m_pSource->GetRange(row.nID, &nMin, &nMax);
        pItem = new CSpinNumberItem(row.szCaption, nMin, nMax);
        break;
    case PROPERTY_COLOR:
        pItem = new CXTPPropertyGridItemColor(row.szCaption);
        break;
    default:
        pItem = new CXTPPropertyGridItem(row.szCaption);
        break;
    }
    if (row.nKind == PROPERTY_CHOICE) {
        pItem->Constraints() = m_pSource->GetChoices(row.nID);
        pItem->SetFlags(ITEM_HAS_COMBO_BUTTON);
    } else if (row.nKind == PROPERTY_BUTTON) {
        pItem->SetFlags(ITEM_HAS_BROWSE_BUTTON);
    }
    // OnGridNotify gets this id back and names the changed property to the source with it.
    pItem->SetID(UINT(row.nID));
    pCategory->AddChildItem(pItem);
}

void CCtrlPropertyView::Refresh()
{
    const PropertyTable& table = m_pSource->GetTable();
    for (size_t i = 0; i < table.size(); ++i) {
        // Works only while the table keeps the order and size it had when OnShowProperties built
        // the grid.
        CXTPPropertyGridItem* pCategory = m_Grid.GetCategories()[i].get();
        for (size_t k = 0; k < table[i].rows.size(); ++k) {
            const PropertyRow& row = table[i].rows[k];
            CXTPPropertyGridItem* pItem = pCategory->GetChildren()[k].get();
            const CString strValue = m_pSource->GetValue(row.nID);
            if (pItem->GetValue() != strValue)
                pItem->SetValue(strValue.c_str());
            pItem->SetReadOnly(m_pSource->IsReadOnly(row.nID));
            pItem->SetDescription(m_pSource->GetDescription(row).c_str());
        }
        const bool bExpanded = m_pSource->IsExpanded(table[i]);
        // If the rule stays true after the user closed a category, true meets true and it stays
        // closed; once the rule turns false, it is collapsed.
        if (bExpanded != m_Expanded[i])   // else it stays as the user left it
            pCategory->Expand(bExpanded);
        m_Expanded[i] = bExpanded;
    }
}

LRESULT CCtrlPropertyView::OnGridNotify(WPARAM nCode, LPARAM lItem)
{
    const std::shared_ptr<CPropertySource> pSource = m_pSource;   // a change may make the grid show something else
    if (!pSource || (nCode != GRID_VALUE_CHANGED && nCode != GRID_VALUE_CONFIRMED && nCode != GRID_BUTTON))
        return 0;
    const auto* pItem = reinterpret_cast<const CXTPPropertyGridItem*>(lItem);
    const int nID = int(pItem->GetID());
    if (nCode == GRID_BUTTON) {
        if (!pItem->IsReadOnly())
            pSource->OnButton(nID);
    } else if (pItem->GetValue() != pSource->GetValue(nID) || pSource->ShowsOneOfSeveral(nID)) {
        // The value is copied first, because setting it may rebuild the grid and destroy pItem.
        pSource->SetValue(nID, CString(pItem->GetValue()));
    }
    // If the source was replaced meanwhile, OnShowProperties has already filled the grid for the
    // new one, or left it empty with no source to read.
    if (m_pSource == pSource)
        Refresh();
    return 0;
}
