/*
 * Shows a table of single numbers as a graph and writes the user's edits back into it. Bind turns
 * the times and values of the table into whole units of the axes and links each graph key to its
 * value; the key handlers turn units back into floats, sort the table and have the scene redrawn.
 * The pane only creates the graph and passes it the table and kind that come by message.
 */
#include "TableGraphPaneView.h"
#include "FXToolManager.h"
#include "messages.h"
#include "resource.h"
#include "twfxtable.h"
#include <cmath>

constexpr float TIME_SCALE = 100;   // units of the axis for a whole life

static int ToUnits(float fValue, float fScale) { return int(std::lround(fValue * fScale)); }

/// What the graph shows as it was keeps the digits that it cannot show.
static void TakeUnits(float& fValue, int nUnits, float fScale)
{
    // With a scale of 100, 0.256 is shown as 26. A key still at 26 keeps 0.256, while one dragged
    // to 30 becomes 0.3.
    if (ToUnits(fValue, fScale) != nUnits)
        fValue = float(nUnits) / fScale;
}

void CTableGraphCtrl::Bind(CTwFXTable* pTable, int nKind)
{
    static const char* const captions[] = {"  Alpha  ", "  Scale  ", "  Custom Table  "};
    m_pTable = pTable;
    // With a table, nKind indexes the captions below and must be one of the three kinds. Without
    // one it is ignored.
    m_nKind = pTable ? nKind : -1;
    ResetKeys(false);
    SetCaption(pTable ? captions[nKind] : "  Not Use  ");
    SetEditable(pTable != nullptr);
    Invalidate();
    if (!pTable)
        return;
    SetRangeY(0, GetRangeOfKind(nKind));
    UpdateScrollSizes();
    for (int i = 0; i < pTable->GetKeyCount(); ++i) {
        CTwFXTableValue& value = *pTable->GetKey(i);
        auto* pKey = static_cast<CBoundGraphKey*>(AddKey(ToUnits(value.m_fTime, TIME_SCALE), ToUnits(*value.GetData(), GetValueScale())));
        if (!pKey)
            break;
        pKey->m_pValue = &value;
        // The ends of the table keep their times, but their values can still be changed.
        pKey->m_bXLocked = value.m_fTime == 0 || value.m_fTime == 1;
        pKey->m_bRemovable = !pKey->m_bXLocked;
    }
    ShowFirstKey();
}

void CTableGraphCtrl::OnTableChanged() { Manager().RedrawScene(); }

void CTableGraphCtrl::OnKeyAdded(CGraphKey* pKey)
{
    if (!m_pTable)
        return;
    // A custom table gets values of the scale type too.
    const int nType = m_nKind == KIND_ALPHA ? FX_VALUE_ALPHA : FX_VALUE_SCALE;
    auto pValue = std::make_unique<CTwFXTableValue>(nType, float(pKey->x) / TIME_SCALE, float(pKey->y) / GetValueScale());
    static_cast<CBoundGraphKey*>(pKey)->m_pValue = pValue.get();
    m_pTable->AddKey(std::move(pValue));
    m_pTable->Sort();
    OnTableChanged();
}

void CTableGraphCtrl::OnKeyRemoved(CGraphKey* pKey)
{
    if (!m_pTable)
        return;
    m_pTable->RemoveKey(static_cast<CBoundGraphKey*>(pKey)->m_pValue);
    OnTableChanged();
}

void CTableGraphCtrl::OnKeyChanged(CGraphKey* pKey)
{
    CTwFXTableValue* pValue = static_cast<CBoundGraphKey*>(pKey)->m_pValue;
    if (!m_pTable || !pValue)
        return;
    // Dragging a key up or down leaves its x alone, so the exact time survives.
    TakeUnits(pValue->m_fTime, pKey->x, TIME_SCALE);
    TakeUnits(*pValue->GetData(), pKey->y, GetValueScale());
    m_pTable->Sort();
    OnTableChanged();
}

const MsgMap& CTableGraphPaneView::Map()
{
    static const MsgMap map{CPaneForm::Map, {Message<&CTableGraphPaneView::OnSetTable>(WM_FX_SET_GRAPH_TABLE)}};
    return map;
}

CTableGraphPaneView::CTableGraphPaneView() : CPaneForm(IDD_TABLE_GRAPH, IDC_GRAPH) {}

void CTableGraphPaneView::SetUp()
{
    m_pGraph = new CTableGraphCtrl;
    m_pGraph->Create({0, 0, 0, 0}, this, IDC_GRAPH);
    m_pGraph->Bind(nullptr, 0);
}

LRESULT CTableGraphPaneView::OnSetTable(WPARAM pTable, LPARAM nKind)
{
    m_pGraph->Bind(reinterpret_cast<CTwFXTable*>(pTable), int(nKind));
    // 1 tells the sender that the graph now has no table.
    return pTable == 0;
}
