/*
 * Draws numbers on a ruler, lets a slider select a span with Shift, and joins sliders with number
 * fields into single controls. CNumberSlider creates and sizes the window and its end labels,
 * while the derived classes supply the parts and their layout. A movement by the user updates the
 * fields and then goes to the parent as WM_FX_SLIDER_VALUE; values set by code are shown but not
 * reported.
 */
#include "SliderControls.h"
#include "messages.h"
#include <algorithm>
#include <cstdlib>

constexpr UINT IDC_NUMBER = 1000;

// Ruler

const MsgMap& CSliderCtrlEx::Map()
{
    static const MsgMap map{CSliderCtrl::Map, {ReflectNotify<&CSliderCtrlEx::OnCustomDraw>(NM_CUSTOMDRAW)}};
    return map;
}

void CSliderCtrlEx::OnCustomDraw(NMHDR* pHeader, LRESULT*)
{
    const auto* pDraw = reinterpret_cast<const NMCUSTOMDRAW*>(pHeader);
    // Other drawing stages are passed over, so the numbers are drawn once for each painting.
    if (pDraw->dwDrawStage != CDDS_PREPAINT)
        return;
    CDC& dc = *pDraw->pDC;
    dc.SetFont(DefaultGuiFont());
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(::GetSysColor(IsWindowEnabled() ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT));
    // as many as have room; the ruler may be far longer than what its parent shows of it
    constexpr int nLeastWidth = 40;
    const int nRange = GetRangeMax() - GetRangeMin(), nWidth = std::max(1, GetTicPos(m_nLabelStep - 1) - GetTicPos(-1));
    // Rounds up to as many label steps as fill 40 pixels: if a step of 1 is 16 pixels wide, (40 +
    // 15) / 16 = 3, and every third number is drawn. The width is at least 1, so the division
    // holds.
    const int nStep = m_nLabelStep * ((nLeastWidth + nWidth - 1) / nWidth);
    POINT start = {0, 0};
    // Gives the parent's left edge in the ruler's own coordinates. With the ruler at -500 in its
    // parent, start.x is 500, and a parent 800 wide shows numbers from 460 to 1340.
    GetParent()->ClientToScreen(&start);
    ScreenToClient(&start);
    RECT seen;
    GetParent()->GetClientRect(&seen);
    for (int i = 0; i <= nRange; i += nStep) {
        const int x = i == 0 ? 13 : i == nRange ? pDraw->rc.right - 14 : GetTicPos(i - 1);
        if (x < start.x - nLeastWidth || x > start.x + seen.right + nLeastWidth)
            continue;
        const CString strNumber = std::to_string(i);
        // Moves the text left by 3 pixels a digit to centre it roughly on its tick: 9 pixels for
        // 120.
        dc.TextOut(x - 3 * int(strNumber.size()), pDraw->rc.bottom - 15, strNumber.c_str());
    }
}

// Range

const MsgMap& CRangeSliderCtrl::Map()
{
    static const MsgMap map{CSliderCtrl::Map,
                            {ReflectWm<WM_HSCROLL, &CRangeSliderCtrl::OnScroll>(), ReflectWm<WM_VSCROLL, &CRangeSliderCtrl::OnScroll>()}};
    return map;
}

void CRangeSliderCtrl::SetPosAndAnchor(int nAnchor, int nPos)
{
    SetPos(nPos);
    // Remembered so that the next movement with Shift starts its span here. An anchor equal to the
    // position counts as none, -1.
    m_nLastPos = nPos;
    m_bSelecting = false;
    m_nAnchor = nAnchor == nPos ? -1 : nAnchor;
    SetSelection(std::min(nAnchor, nPos), std::max(nAnchor, nPos));
}

void CRangeSliderCtrl::OnScroll(UINT nCode, int, CWnd*)
{
    const int nPos = GetPos();
    // The slider has already moved when the message comes, so the place it left is known only from
    // m_nLastPos.
    const int nBefore = std::exchange(m_nLastPos, nPos);
    const bool bShift = ::GetKeyState(VK_SHIFT) < 0;
    if (nCode == TB_ENDTRACK) {
        m_bSelecting = false;
        // With Shift still held the anchor stays, and the next movement extends the same span.
        if (!bShift)
            m_nAnchor = -1;
        return;
    }
    // Shift matters when a movement begins; letting go of it halfway does not drop the span.
    if (!m_bSelecting && !bShift) {
        m_nAnchor = -1;
        return SetSelection(0, 0);
    }
    if (!m_bSelecting) {
        m_bSelecting = true;
        if (m_nAnchor == -1)
            m_nAnchor = nBefore;
    }
    // With Shift from 20 to 35 the anchor is 20 and the span 20 to 35; going back to 10 turns it
    // into 10 to 20.
    SetSelection(std::min(nPos, m_nAnchor), std::max(nPos, m_nAnchor));
}

// Sliders with fields

const MsgMap& CNumberSlider::Map()
{
    static const MsgMap map{
        CWnd::Map,
        {Wm<WM_CREATE, &CNumberSlider::OnCreate>(), Wm<WM_SIZE, &CNumberSlider::OnSize>(), Message<&CNumberSlider::OnSetFont>(WM_SETFONT)}};
    return map;
}

bool CNumberSlider::Create(const RECT& rect, CWnd* pParent, UINT nID)
{
    return CWnd::Create(AfxRegisterWndClass(0, IDC_ARROW, COLOR_BTNFACE + 1), "", WS_CHILD | WS_VISIBLE, rect, pParent, nID);
}

int CNumberSlider::OnCreate(CREATESTRUCT* pCreate)
{
    if (CWnd::OnCreate(pCreate) == -1)
        return -1;
    // Calls the derived class, whose parts must exist before the first WM_SIZE lays them out. The
    // labels 0 and 1 match the range that the parts start with.
    CreateParts();
    m_MinLabel.Create("0", WS_CHILD | WS_VISIBLE, {0, 0, 0, 0}, this);
    m_MaxLabel.Create("1", WS_CHILD | WS_VISIBLE, {0, 0, 0, 0}, this);
    return 0;
}

void CNumberSlider::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    Layout(cx, cy);
}

LRESULT CNumberSlider::OnSetFont(WPARAM wParam, LPARAM lParam)
{
    SendMessageToDescendants(WM_SETFONT, wParam, lParam);
    return Default();
}

void CNumberSlider::Report(int nValue) { GetParent()->SendMessage(WM_FX_SLIDER_VALUE, reinterpret_cast<WPARAM>(m_hWnd), nValue); }

void CNumberSlider::SetNumber(CWnd& field, int nValue) { field.SetWindowText(std::to_string(nValue)); }

void CNumberSlider::SetLabels(int nMin, int nMax)
{
    SetNumber(m_MinLabel, nMin);
    SetNumber(m_MaxLabel, nMax);
    RECT client;
    GetClientRect(&client);
    // The labels' places depend on the length of their text, so they are laid out again.
    Layout(client.right, client.bottom);
}

/// Puts the least and greatest value below the ends of the slider.
void CNumberSlider::PlaceLabels(int nLeft, int nRight, int nBottom)
{
    constexpr int nWidth = 40;
    const auto place = [=](CStatic& label, int x) {
        const int nLength = int(label.GetWindowText().size());
        label.MoveWindow(std::max(0, x - 3 * nLength), FIELD_HEIGHT, nWidth, std::max(0, nBottom - FIELD_HEIGHT));
    };
    place(m_MinLabel, nLeft + 13);
    place(m_MaxLabel, nRight - 14);
}

void CNumberSlider::HideLabels()
{
    for (CStatic* pLabel : {&m_MinLabel, &m_MaxLabel})
        pLabel->MoveWindow(0, 0, 0, 0);
}

const MsgMap& CSliderNumCtrlEx::Map()
{
    static const MsgMap map{CNumberSlider::Map,
                            {Wm<WM_HSCROLL, &CSliderNumCtrlEx::OnHScroll>(), Control<&CSliderNumCtrlEx::OnTyped>(IDC_NUMBER, EN_UPDATE)}};
    return map;
}

void CSliderNumCtrlEx::CreateParts()
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE;
    m_Slider.Create(nStyle, {0, 0, 0, 0}, this, 0);
    m_Slider.SetRange(0, 1);
    m_Edit.Create(nStyle | WS_BORDER | WS_TABSTOP | ES_NUMBER | ES_AUTOHSCROLL | ES_RIGHT, {0, 0, 0, 0}, this, IDC_NUMBER);
    m_Spin.Create(nStyle | UDS_ARROWKEYS | UDS_SETBUDDYINT, {0, 0, 0, 0}, this, 0);
    m_Spin.SetBuddy(&m_Edit);
}

void CSliderNumCtrlEx::Layout(int cx, int cy)
{
    const int nSlider = cx - FIELD_WIDTH - SPIN_WIDTH;
    // Too narrow for one row: the slider takes the full width and the fields go below it, where
    // the labels would be, so these are hidden.
    if (cx < NARROW) {
        m_Slider.MoveWindow(0, 0, cx, FIELD_HEIGHT);
        m_Edit.MoveWindow(nSlider, FIELD_HEIGHT, FIELD_WIDTH, FIELD_HEIGHT);
        m_Spin.MoveWindow(cx - SPIN_WIDTH, FIELD_HEIGHT, SPIN_WIDTH, FIELD_HEIGHT);
        return HideLabels();
    }
    m_Slider.MoveWindow(0, 0, nSlider, FIELD_HEIGHT);
    m_Edit.MoveWindow(nSlider, 0, FIELD_WIDTH, FIELD_HEIGHT);
    m_Spin.MoveWindow(cx - SPIN_WIDTH, 0, SPIN_WIDTH, FIELD_HEIGHT);
    PlaceLabels(0, nSlider, cy);
}

void CSliderNumCtrlEx::SetRange(int nMin, int nMax)
{
    m_Slider.SetRange(nMin, nMax);
    m_Spin.SetRange(nMin, nMax);
    SetLabels(nMin, nMax);
}

void CSliderNumCtrlEx::SetPos(int nValue)
{
    m_Slider.SetPos(nValue);
    // Writing the text raises EN_UPDATE at once; the flag keeps OnTyped from taking it for input
    // and reporting it.
    m_bWriting = true;
    SetNumber(m_Edit, nValue);
    m_bWriting = false;
}

void CSliderNumCtrlEx::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    if (pBar == &m_Slider) {
        SetPos(m_Slider.GetPos());
        Report(m_Slider.GetPos());
    }
    CNumberSlider::OnHScroll(nCode, nPosition, pBar);
}

/// The arrows change the text, so they come here as well.
void CSliderNumCtrlEx::OnTyped()
{
    if (m_bWriting)
        return;
    // An empty field reads as 0. If the range allows 0, the field stays empty and 0 is reported;
    // otherwise the nearest limit is written in.
    const int nTyped = atoi(m_Edit.GetWindowText().c_str());
    const int nValue = std::clamp(nTyped, m_Slider.GetRangeMin(), m_Slider.GetRangeMax());
    if (nValue != nTyped) {
        SetPos(nValue);
        const int nEnd = int(m_Edit.GetWindowText().size());
        // In a range of 1 to 120, an emptied field becomes a selected 1, while 500 becomes 120
        // with the caret at its end.
        m_Edit.SetSel(nTyped < nValue ? 0 : nEnd, nEnd);   // the next digit replaces what stands for an empty field
    }
    m_Slider.SetPos(nValue);
    Report(nValue);
}

const MsgMap& CSliderMinMaxNumCtrlEx::Map()
{
    static const MsgMap map{CNumberSlider::Map, {Wm<WM_HSCROLL, &CSliderMinMaxNumCtrlEx::OnHScroll>()}};
    return map;
}

void CSliderMinMaxNumCtrlEx::CreateParts()
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE;
    m_Slider.Create(nStyle | TBS_ENABLESELRANGE, {0, 0, 0, 0}, this, 0);
    m_Slider.SetRange(0, 1);
    // The fields are disabled and serve for display, so the message map has no entry for typing
    // and writing them needs no flag.
    for (CEdit* pField : {&m_Upper, &m_Lower})
        pField->Create(nStyle | WS_BORDER | WS_DISABLED | ES_AUTOHSCROLL | ES_RIGHT, {0, 0, 0, 0}, this, IDC_NUMBER);
}

void CSliderMinMaxNumCtrlEx::Layout(int cx, int cy)
{
    constexpr int nSide = FIELD_WIDTH + SPIN_WIDTH;
    if (cx < NARROW) {
        m_Slider.MoveWindow(0, 0, cx, FIELD_HEIGHT);
        m_Lower.MoveWindow(0, FIELD_HEIGHT, FIELD_WIDTH, FIELD_HEIGHT);
        m_Upper.MoveWindow(cx - FIELD_WIDTH, FIELD_HEIGHT, FIELD_WIDTH, FIELD_HEIGHT);
        return HideLabels();
    }
    // Both sides are equally wide, the lower value on the left and the upper on the right, and the
    // labels follow the slider's ends.
    m_Slider.MoveWindow(nSide, 0, cx - 2 * nSide, FIELD_HEIGHT + 3);
    m_Lower.MoveWindow(0, 0, nSide - 6, FIELD_HEIGHT);
    m_Upper.MoveWindow(cx - nSide + 6, 0, nSide - 6, FIELD_HEIGHT);
    PlaceLabels(nSide, cx - nSide, cy);
}

void CSliderMinMaxNumCtrlEx::SetRange(int nMin, int nMax)
{
    m_Slider.SetRange(nMin, nMax);
    SetLabels(nMin, nMax);
}

void CSliderMinMaxNumCtrlEx::SetValues(int nAnchor, int nPos)
{
    m_Slider.SetPosAndAnchor(nAnchor, nPos);
    m_nFirst = nAnchor;
    m_nSecond = nPos;
    ShowValues();
}

void CSliderMinMaxNumCtrlEx::ShowValues()
{
    SetNumber(m_Lower, GetLower());
    SetNumber(m_Upper, GetUpper());
}

void CSliderMinMaxNumCtrlEx::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    CNumberSlider::OnHScroll(nCode, nPosition, pBar);   // the slider learns of its span
    // At the end of a drag the slider has already stopped selecting. Going on would set both
    // values to the thumb's position and lose the span.
    if (pBar != &m_Slider || nCode == TB_ENDTRACK)
        return;
    m_nSecond = m_Slider.GetPos();
    // Without Shift both values are the same. The message carries just the moving end, so the
    // parent has to ask for the other.
    m_nFirst = m_Slider.IsSelecting() ? m_Slider.GetAnchor() : m_nSecond;
    ShowValues();
    Report(m_nSecond);
}
