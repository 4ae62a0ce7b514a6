/*
 * Shows the items of a parameter group as a scrolling column, each with a label and the control
 * that suits its kind. AddRow creates the windows without a size and Layout places them; ShowItem
 * and ReadItem carry values between an item and its row. Controls report by message, and the
 * parent is told the number of the changed row, upon which it can read the item. Colours and
 * graphs have views of their own, which lie outside ShowItem and ReadItem; the colour picker and
 * the colour table are kept in step here.
 */
#include "ParticlePropertyCtrl.h"
#include "FXPropertyHost.h"
#include "NotifyingControls.h"
#include "ParticleTableCtrls.h"
#include "PropertyGridItemVector.h"
#include "SliderControls.h"
#include "messages.h"
#include <algorithm>

namespace {

constexpr int LEFT = 6, RIGHT = 6, TOP = 10, GAP = 10;   // of the rows in the column
constexpr int LABEL_HEIGHT = 20, INSET = 5;
constexpr int COLOR_TABLE_HEIGHT = 55;
// A table gets at least this height, and the column scrolls if the pane is lower.
constexpr int LOWEST_TABLE = 230;

// The height of a whole row, label included. Link rows fall under the default here, but GetRowRect
// gives them their real height.
int GetHeight(int nKind)
{
    switch (nKind) {
    case FXITEM_VECTOR:
        return 130;
    case FXITEM_CHECK:
        return 50;
    case FXITEM_CHOICE:
        return 50;
    default:
        return 65;
    }
}

}

// Owns the label and, through pControl, ordinary controls. Exactly one of pControl and pView is
// set once AddRow is done, so GetControl has a window to give.
struct CParticlePropertyCtrl::Row
{
    int nKind;
    CString strName;
    CStatic Label;
    std::unique_ptr<CWnd> pControl;   // null: a table's view, which deletes itself
    CWnd* pView = nullptr;
    CXTPPropertyGridItemVector* pVector = nullptr;   // the grid's

    CWnd* GetControl() const { return pControl ? pControl.get() : pView; }
};

const MsgMap& CParticlePropertyCtrl::Map()
{
    using Ctrl = CParticlePropertyCtrl;
    // Sliders, buttons and combo boxes share one handler, as each notice carries the window handle
    // of its sender.
    static const MsgMap map{CScrollView::Map,
                            {Wm<WM_SIZE, &Ctrl::OnSize>(), Wm<WM_PAINT, &Ctrl::OnPaint>(), Message<&Ctrl::OnControl>(WM_FX_SLIDER_VALUE),
                             Message<&Ctrl::OnControl>(WM_FX_BUTTON_CLICKED), Message<&Ctrl::OnControl>(WM_FX_COMBO_SELCHANGE),
                             Message<&Ctrl::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY), Message<&Ctrl::OnPickerColor>(WM_FX_PICKER_COLOR),
                             Message<&Ctrl::OnKeySelected>(WM_FX_COLOR_KEY_SELECTED)}};
    return map;
}

// Defined here, where Row is complete, because destroying the rows needs its full definition.
CParticlePropertyCtrl::CParticlePropertyCtrl() = default;
CParticlePropertyCtrl::~CParticlePropertyCtrl() = default;

bool CParticlePropertyCtrl::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create(AfxRegisterWndClass(0, IDC_ARROW, COLOR_BTNFACE + 1), "", WS_CHILD | WS_VISIBLE, rect, pParent, nID);
}

// Rows

void CParticlePropertyCtrl::AddRow(const CFXPropertyItem& item)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE;
    constexpr RECT none = {0, 0, 0, 0};
    m_Rows.push_back(std::make_unique<Row>());
    Row& row = *m_Rows.back();
    row.nKind = item.m_nKind;
    row.strName = item.m_strName;
    // The description of a choice is the list of its choices, so the label shows the name. The
    // other kinds, links aside, have the description as their label.
    const bool bNamed = item.m_nKind == FXITEM_CHOICE || item.m_nKind == FXITEM_LINK;
    row.Label.Create((bNamed ? item.m_strName : item.m_strDescription).c_str(), nStyle, none, this);
    switch (item.m_nKind) {
    case FXITEM_VECTOR: {
        auto pGrid = std::make_unique<CXTPPropertyGrid>();
        pGrid->Create(none, this, 0);
        CXTPPropertyGridItem* pCategory = pGrid->AddCategory("Parameter");
        // Handed over to the grid, which owns it; the row keeps the pointer only to read, write
        // and recognise it.
        row.pVector = new CXTPPropertyGridItemVector(item.m_strName.c_str(), 0, 0, 0);
        row.pVector->m_bNormalize = true;
        pCategory->AddChildItem(row.pVector);
        pCategory->Expand();
        row.pVector->Expand();
        row.pControl = std::move(pGrid);
        break;
    }
    case FXITEM_CHECK: {
        auto pButton = std::make_unique<CButtonEx>();
        pButton->Create(item.m_strName.c_str(), nStyle | BS_AUTOCHECKBOX, none, this, 0);
        row.pControl = std::move(pButton);
        break;
    }
    case FXITEM_SLIDER: {
        auto pSlider = std::make_unique<CSliderNumCtrlEx>();
        pSlider->Create(none, this, 0);
        row.pControl = std::move(pSlider);
        break;
    }
    case FXITEM_RANGE: {
        auto pSlider = std::make_unique<CSliderMinMaxNumCtrlEx>();
        pSlider->Create(none, this, 0);
        row.pControl = std::move(pSlider);
        break;
    }
    case FXITEM_CHOICE: {
        auto pCombo = std::make_unique<CComboExt>();
        // The height of a drop-down combo box includes its opened list, hence 122 in a row of 50.
        pCombo->Create(nStyle | CBS_DROPDOWNLIST | WS_VSCROLL, {0, 0, 100, 122}, this, 0);
        // Choices are added in order until GetChoiceText gives null. The box does not sort, so the
        // place of a choice is the number in m_nValue.
        for (int i = 0; const char* szChoice = GetChoiceText(i, item.m_strDescription.c_str()); ++i)
            pCombo->AddString(szChoice);
        row.pControl = std::move(pCombo);
        break;
    }
    default:
        // The colour row has two windows, but only the picker counts as its control; Layout puts
        // the table below it. There is one pointer for each sort of view, so a group may have no
        // more than one colour row and one graph.
        if (item.m_nProperty == FXPROPERTY_COLORS) {
            m_pPicker = new CPtcColorPicker;
            m_pPicker->Create(none, this, 0);
            m_pColorTable = new CPtcCtrlTableColor;
            m_pColorTable->SetMargins(20, 4);
            m_pColorTable->Create(none, this, 0);
            row.pView = m_pPicker;
        } else {
            m_pGraph = new CPtcCtrlTableGraph;
            m_pGraph->Create(none, this, 0);
            row.pView = m_pGraph;
        }
    }
    row.Label.SetFont(GetParent()->GetFont());
    row.GetControl()->SetFont(GetParent()->GetFont());
    // Only now, as Layout moves the control of every row and the new one has to exist.
    Layout();
}

void CParticlePropertyCtrl::RemoveAllRows()
{
    // These views delete themselves with their windows, so they are destroyed and not deleted. The
    // pointers are cleared at once, and the rows go before Layout, which would otherwise move
    // windows that are gone.
    for (CWnd* pView : {static_cast<CWnd*>(m_pGraph), static_cast<CWnd*>(m_pPicker), static_cast<CWnd*>(m_pColorTable)})
        if (pView)
            pView->DestroyWindow();
    m_pGraph = nullptr;
    m_pPicker = nullptr;
    m_pColorTable = nullptr;
    m_Rows.clear();
    Layout();
    Invalidate();
}

CWnd* CParticlePropertyCtrl::GetControl(int nRow) const { return m_Rows[nRow]->GetControl(); }

RECT CParticlePropertyCtrl::GetRowRect(int nRow) const
{
    RECT client;
    GetClientRect(&client);
    // Rows above are added up by GetHeight, which knows nothing of a table's real height, so a
    // link row has to be the last. A slider followed by a check box gives 10 to 75 and 85 to 135.
    int nTop = TOP;
    for (int i = 0; i < nRow; ++i)
        nTop += GetHeight(m_Rows[i]->nKind) + GAP;
    // A table takes what is left of the pane: with a client height of 400 and a top of 10 it gets
    // 380, with 200 it gets 230.
    const int nHeight =
        m_Rows[nRow]->nKind == FXITEM_LINK ? std::max<int>(LOWEST_TABLE, client.bottom - nTop - GAP) : GetHeight(m_Rows[nRow]->nKind);
    return {LEFT, nTop, std::max<LONG>(LEFT + 2 * INSET, GetVisibleSize().cx - RIGHT), nTop + nHeight};
}

void CParticlePropertyCtrl::Layout()
{
    if (!m_hWnd)
        return;
    // The scroll sizes are set before the position is read, since a shorter column can move the
    // position. GetRowRect knows no scrolling, so the offset is taken off below.
    SetScrollSizes(MM_TEXT, {0, m_Rows.empty() ? 0 : GetRowRect(GetRowCount() - 1).bottom + GAP / 2});
    const POINT scroll = GetScrollPosition();
    for (int i = 0; i < GetRowCount(); ++i) {
        Row& row = *m_Rows[i];
        const RECT rect = GetRowRect(i);
        const int nTop = rect.top - scroll.y, nWidth = rect.right - rect.left - 2 * INSET;
        int nHeight = rect.bottom - rect.top - LABEL_HEIGHT - INSET;
        row.Label.MoveWindow(rect.left, nTop, rect.right - rect.left, LABEL_HEIGHT);
        // Without the first test, ordinary rows would pass while there is no picker, as both
        // pointers are null then.
        if (row.pView && row.pView == m_pPicker) {
            // The picker gives up 55 pixels for the table and grows no higher than its content
            // with a scroll bar. The table follows directly below.
            nHeight = std::min(nHeight - COLOR_TABLE_HEIGHT, CColorPickerView::HEIGHT + GetSystemMetrics(SM_CYHSCROLL));
            m_pColorTable->MoveWindow(rect.left + INSET, nTop + LABEL_HEIGHT + nHeight, nWidth, COLOR_TABLE_HEIGHT);
        }
        row.GetControl()->MoveWindow(rect.left + INSET, nTop + LABEL_HEIGHT, nWidth, row.nKind == FXITEM_CHOICE ? 122 : nHeight);
    }
}

void CParticlePropertyCtrl::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    Layout();
}

void CParticlePropertyCtrl::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, ::GetSysColor(COLOR_ACTIVEBORDER));
}

// Values

void CParticlePropertyCtrl::ShowItem(int nRow, const CFXPropertyItem& item)
{
    // The casts find out which control the row has; those that do not fit give null. A link row
    // fits none of them and is left alone.
    const Row& row = *m_Rows[nRow];
    CWnd* pControl = row.GetControl();
    if (row.pVector)
        row.pVector->SetVector(item.m_Vector[0], item.m_Vector[1], item.m_Vector[2]);
    if (auto* pButton = dynamic_cast<CButtonEx*>(pControl))
        pButton->SetCheck(item.m_bValue);
    if (auto* pCombo = dynamic_cast<CComboExt*>(pControl))
        pCombo->SetCurSel(item.m_nValue);
    if (auto* pSlider = dynamic_cast<CSliderNumCtrlEx*>(pControl)) {
        // Bounds first, so that the value meets the range it belongs to.
        pSlider->SetRange(item.m_nMin, item.m_nMax);
        pSlider->SetPos(item.m_nValue);
    }
    if (auto* pSlider = dynamic_cast<CSliderMinMaxNumCtrlEx*>(pControl)) {
        pSlider->SetRange(item.m_nMin, item.m_nMax);
        pSlider->SetValues(item.m_nValue, item.m_nSecond);
    }
}

void CParticlePropertyCtrl::ReadItem(int nRow, CFXPropertyItem& item) const
{
    // Fills in only the values that the control holds; the item's kind, bounds and texts stay.
    const Row& row = *m_Rows[nRow];
    CWnd* pControl = row.GetControl();
    if (row.pVector)
        std::copy_n(row.pVector->GetParts().begin(), 3, item.m_Vector);
    if (const auto* pButton = dynamic_cast<CButtonEx*>(pControl))
        item.m_bValue = pButton->GetCheck() != 0;
    // A box without a selection gives -1, which is read as the first choice.
    if (const auto* pCombo = dynamic_cast<CComboExt*>(pControl))
        item.m_nValue = std::max(0, pCombo->GetCurSel());
    if (const auto* pSlider = dynamic_cast<CSliderNumCtrlEx*>(pControl))
        item.m_nValue = pSlider->GetPos();
    if (const auto* pSlider = dynamic_cast<CSliderMinMaxNumCtrlEx*>(pControl)) {
        item.m_nValue = pSlider->GetLower();
        item.m_nSecond = pSlider->GetUpper();
    }
}

// Notices

void CParticlePropertyCtrl::Tell(int nRow) { GetParent()->SendMessage(WM_FX_PARAM_ROW_CHANGED, nRow); }

LRESULT CParticlePropertyCtrl::OnControl(WPARAM hControl, LPARAM)
{
    // A handle that belongs to no row is passed over without telling the parent.
    for (int i = 0; i < GetRowCount(); ++i) {
        if (m_Rows[i]->GetControl()->m_hWnd != reinterpret_cast<HWND>(hControl))
            continue;
        Tell(i);
        break;
    }
    return 0;
}

LRESULT CParticlePropertyCtrl::OnGridNotify(WPARAM nCode, LPARAM pItem)
{
    for (int i = 0; nCode == GRID_VALUE_CHANGED && i < GetRowCount(); ++i) {
        // The test for null keeps a notice without an item from matching a row that has no vector.
        if (!m_Rows[i]->pVector || m_Rows[i]->pVector != reinterpret_cast<CXTPPropertyGridItem*>(pItem))
            continue;
        Tell(i);
        break;
    }
    return 0;
}

LRESULT CParticlePropertyCtrl::OnPickerColor(WPARAM nColor, LPARAM)
{
    // The picker's colour goes to the table, and OnKeySelected takes the other direction.
    if (m_pColorTable)
        m_pColorTable->SetCurrentColor(COLORREF(nColor));
    return 0;
}

LRESULT CParticlePropertyCtrl::OnKeySelected(WPARAM pKey, LPARAM)
{
    // No key leaves the picker's colour as it is. The picker needs no test, because AddRow creates
    // it before the table.
    if (pKey)
        m_pPicker->SetColor(reinterpret_cast<const CColorKey*>(pKey)->m_nColor);
    return 0;
}
