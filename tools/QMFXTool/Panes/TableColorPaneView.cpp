/*
 * Shows the colour table of an effect element as a bar of keys and writes the user's edits
 * straight back into it. A table arrives by message, and Bind makes one bar key for each table
 * key, linked by a raw pointer to its value. Later adding, removing or changing a bar key goes
 * through that pointer, and the scene is redrawn. The pane carries colours both ways between
 * picker and bar.
 */
#include "TableColorPaneView.h"
#include "FXToolManager.h"
#include "messages.h"
#include "resource.h"
#include "twfxtable.h"
#include <algorithm>

static void SetValue(CTwFXTableValue& value, const CColorKey& key)
{
    const float color[3] = {float(GetRValue(key.m_nColor)) * (1 / 255.0f), float(GetGValue(key.m_nColor)) * (1 / 255.0f),
                            float(GetBValue(key.m_nColor)) * (1 / 255.0f)};
    value.Set(color);
    value.m_fTime = key.m_fPosition;
}

void CTableColorCtrl::Bind(CTwFXTable* pTable)
{
    m_pTable = pTable;
    ResetKeys(false);
    SetEditable(pTable != nullptr);
    Invalidate();
    // The keys point into the table, so a table that is going away has to be replaced here first,
    // with null if there is no other.
    for (int i = 0; pTable && i < pTable->GetKeyCount(); ++i) {
        CTwFXTableValue& value = *pTable->GetKey(i);
        // Clamping comes first, so a component outside 0 to 1 still fits a byte. The fraction is
        // cut off: 0.5 gives 127.5 and so 127.
        const auto toByte = [&](int n) { return int(std::clamp(value.GetData()[n], 0.0f, 1.0f) * 255); };
        auto* pKey = static_cast<CBoundColorKey*>(AddKey(value.m_fTime, RGB(toByte(0), toByte(1), toByte(2))));
        pKey->m_pValue = &value;
        // The keys at exactly 0 and 1 are the ends of the table and stay. One at 0.5 can be moved
        // and removed.
        pKey->m_bLocked = value.m_fTime == 0 || value.m_fTime == 1;
        pKey->m_bRemovable = !pKey->m_bLocked;
    }
}

void CTableColorCtrl::OnTableChanged() { Manager().RedrawScene(); }

void CTableColorCtrl::OnKeyAdded(CColorKey* pKey)
{
    if (!m_pTable)
        return;
    std::unique_ptr<CTwFXTableValue> pValue = CreateTableValue(FX_VALUE_COLOR);
    SetValue(*pValue, *pKey);
    // The pointer is taken before the move below empties pValue. From then on the table owns the
    // value.
    static_cast<CBoundColorKey*>(pKey)->m_pValue = pValue.get();
    m_pTable->AddKey(std::move(pValue));
    m_pTable->Sort();
    OnTableChanged();
}

void CTableColorCtrl::OnKeyRemoved(CColorKey* pKey)
{
    if (!m_pTable)
        return;
    m_pTable->RemoveKey(static_cast<CBoundColorKey*>(pKey)->m_pValue);
    OnTableChanged();
}

void CTableColorCtrl::OnKeyChanged(CColorKey* pKey)
{
    CTwFXTableValue* pValue = static_cast<CBoundColorKey*>(pKey)->m_pValue;
    // A key from CreateKey has no value until Bind or OnKeyAdded gives it one.
    if (!m_pTable || !pValue)
        return;
    SetValue(*pValue, *pKey);
    m_pTable->Sort();
    OnTableChanged();
}

const MsgMap& CTableColorPaneView::Map()
{
    using View = CTableColorPaneView;
    static const MsgMap map{CFormView::Map,
                            {Message<&View::OnSetTable>(WM_FX_SET_COLOR_TABLE), Message<&View::OnPickerColor>(WM_FX_PICKER_COLOR),
                             Message<&View::OnKeySelected>(WM_FX_COLOR_KEY_SELECTED)}};
    return map;
}

CTableColorPaneView::CTableColorPaneView() : CFormView(IDD_TABLE_COLOR) {}

void CTableColorPaneView::OnInitialUpdate()
{
    constexpr int nWidth = 350, nPickerHeight = CColorPickerView::HEIGHT, nHeight = nPickerHeight + 42;
    CFormView::OnInitialUpdate();
    // A repeated call must not create the two child windows again.
    if (m_pPicker)
        return;
    m_pPicker = new CColorPickerView;
    m_pPicker->Create({0, 0, nWidth, nPickerHeight}, this, IDC_PICKER);
    m_pTable = new CTableColorCtrl;
    m_pTable->SetMargins(20, 4);
    m_pTable->Create({0, nPickerHeight, nWidth, nHeight}, this, IDC_COLOR_TABLE);
    m_pTable->Bind(nullptr);
    SetScrollSizes(MM_TEXT, {nWidth, nHeight});
}

LRESULT CTableColorPaneView::OnSetTable(WPARAM pTable, LPARAM)
{
    m_pTable->Bind(reinterpret_cast<CTwFXTable*>(pTable));
    return pTable == 0;
}

LRESULT CTableColorPaneView::OnPickerColor(WPARAM nColor, LPARAM)
{
    // Still null while the picker is being created, so a colour sent that early is dropped.
    if (m_pTable)
        m_pTable->SetCurrentColor(COLORREF(nColor));
    return 0;
}

LRESULT CTableColorPaneView::OnKeySelected(WPARAM pKey, LPARAM)
{
    if (pKey)
        m_pPicker->SetColor(reinterpret_cast<const CColorKey*>(pKey)->m_nColor);
    return 0;
}
