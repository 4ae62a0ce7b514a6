#include "TableGraphPaneView.h"
#include "FXToolManager.h"
#include "messages.h"
#include "resource.h"
#include "twfxtable.h"

constexpr float TIME_UNIT = 0.01f;

void CTableGraphCtrl::Bind(CTwFXTable* pTable, int nKind)
{
    static const char* const captions[] = {"  Alpha  ", "  Scale  ", "  Custom Table  "};
    m_pTable = pTable;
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
        auto* pKey = static_cast<CBoundGraphKey*>(
            AddKey(static_cast<int>(value.m_fTime * 100), static_cast<int>(*value.GetData() * GetValueScale())));
        if (!pKey)
            break;
        pKey->m_pValue = &value;
        pKey->m_bXLocked = value.m_fTime == 0 || value.m_fTime == 1;
        pKey->m_bRemovable = !pKey->m_bXLocked;
    }
    ShowFirstKey();
}

void CTableGraphCtrl::OnTableChanged() { CFXToolManager::GetInstance()->RedrawScene(); }

void CTableGraphCtrl::OnKeyAdded(CGraphKey* pKey)
{
    if (!m_pTable)
        return;
    const int nType = m_nKind == KIND_ALPHA ? FX_VALUE_ALPHA : FX_VALUE_SCALE;
    auto pValue = std::make_unique<CTwFXTableValue>(nType, static_cast<float>(pKey->x) * TIME_UNIT,
                                                    static_cast<float>(pKey->y) * (1 / GetValueScale()));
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
    if (!pKey->m_bXLocked)
        pValue->m_fTime = static_cast<float>(pKey->x) * TIME_UNIT;
    *pValue->GetData() = static_cast<float>(pKey->y) * (1 / GetValueScale());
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
    m_pGraph->Bind(reinterpret_cast<CTwFXTable*>(pTable), static_cast<int>(nKind));
    return pTable == 0;
}
