/*
 * Draws a slider and turns mouse, keys and timer into a new position plus a WM_HSCROLL or
 * WM_VSCROLL message to the owner. A press on the thumb starts a drag and a press beside it pages
 * towards the pointer; both run under mouse capture, and losing the capture ends them. ToPixel and
 * ToValue convert between values and places along the slider, and Across lets one set of
 * coordinates serve both orientations. User input goes through MoveTo, which tells the owner,
 * whereas the setter functions at the end go through Set and stay silent.
 */
#include "drawncontrol.h"

#include <algorithm>

namespace {

constexpr int FIRST_TICK = 13;   // from the left or upper edge; the last one lies 14 before the other
constexpr int LAST_TICK = 14;
// Odd, so the thumb has a middle pixel with five on either side.
constexpr int THUMB = 11;
constexpr intptr_t REPEAT_TIMER = -1;

class SliderControl : public DrawnControl
{
public:
    using DrawnControl::DrawnControl;

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        const int nAt = IsVertical() ? GET_Y_LPARAM(lParam) : GET_X_LPARAM(lParam);
        switch (nMessage) {
        case WM_GETDLGCODE:
            return DLGC_WANTARROWS;
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            Invalidate();
            return 0;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            SetFocus(GetHandle());
            // The change of focus may have led someone to destroy the slider.
            if (IsAlive())
                Press(nAt);
            return 0;
        case WM_MOUSEMOVE:
            if (m_bDragging && GetCapture() == GetHandle())
                MoveTo(ToValue(nAt - m_nGrip), TB_THUMBTRACK);
            m_nPointer = nAt;
            return 0;
        case WM_LBUTTONUP:
            Release();
            return 0;
        // ReleaseCapture leads here too, so a drag and the paging timer end in this place however
        // the capture is lost.
        case WM_CAPTURECHANGED:
            m_bDragging = false;
            KillTimer(GetHandle(), REPEAT_TIMER);
            return 0;
        case WM_TIMER:
            if (intptr_t(wParam) != REPEAT_TIMER)
                break;
            // The first repeat came after 400 ms, later ones come after 60. Set before Page, since
            // an owner that ends the capture while being told would otherwise have the KillTimer
            // above undone.
            SetTimer(GetHandle(), REPEAT_TIMER, 60);
            Page();
            return 0;
        case WM_KEYDOWN:
            if (!PressKey(UINT(wParam)))
                break;
            return 0;
        case WM_KEYUP:
            // The codes from Page Up to the down arrow are the eight keys that PressKey handles.
            if (wParam < VK_PRIOR || wParam > VK_DOWN)
                break;
            Tell(TB_ENDTRACK);
            return 0;
        default:
            break;
        }
        return DrawnControl::Process(nMessage, wParam, lParam);
    }

    int ToPixel(int nValue) const
    {
        const RECT client = ClientRect();
        const int nLength = (IsVertical() ? client.bottom : client.right) - FIRST_TICK - LAST_TICK;
        const int nRange = std::max(1, m_nMax - m_nMin);
        // Rounded to the nearest pixel, in 64 bits because the product may exceed an int. In a
        // client 227 long, 200 pixels lie between the end ticks, so 25 of 0 to 100 gives 13 + (25
        // * 200 + 50) / 100 = 63.
        return FIRST_TICK + int((int64_t(nValue - m_nMin) * std::max(0, nLength) + nRange / 2) / nRange);
    }

    int ToValue(int nPixel) const
    {
        const RECT client = ClientRect();
        const int nLength = std::max(1, int(IsVertical() ? client.bottom : client.right) - FIRST_TICK - LAST_TICK);
        // The reverse of ToPixel, doubled so that half a step can be added in whole numbers. With
        // 200 pixels for 0 to 100, pixel 64 gives (51 * 100 * 2 + 200) / 400 = 26. Places before
        // the first tick count as the minimum.
        const int64_t nScaled = int64_t(nPixel - FIRST_TICK) * (m_nMax - m_nMin) * 2 + nLength;
        return Clamp(m_nMin + int(nScaled < 0 ? 0 : nScaled / (2 * nLength)));
    }

    // std::clamp needs its bounds in order; with a maximum below the minimum, the result is the
    // minimum.
    int Clamp(int nValue) const { return std::clamp(nValue, m_nMin, std::max(m_nMin, m_nMax)); }
    // At least 1, or a range below 5 could not be paged.
    int PageSize() const { return m_nPage ? m_nPage : std::max(1, (m_nMax - m_nMin) / 5); }

    RECT ThumbRect() const
    {
        const int nAt = ToPixel(m_nPos);
        return Across(nAt - THUMB / 2, nAt + THUMB / 2 + 1, 2, 20);
    }
    RECT ChannelRect() const
    {
        const RECT client = ClientRect();
        return Across(8, (IsVertical() ? client.bottom : client.right) - 8, 9, 13);
    }

    // nMember is one of the fields below, perhaps m_nPos itself. Clamping after the store
    // therefore covers a new position as well as new bounds.
    void Set(int& nMember, int nValue)
    {
        nMember = nValue;
        m_nPos = Clamp(m_nPos);
        Invalidate();
    }

    int m_nMin = 0, m_nMax = 100, m_nPos = 0;
    int m_nPage = 0, m_nTickStep = 1;   // page 0: a fifth of the range
    int m_nSelMin = 0, m_nSelMax = 0;

protected:
    void Paint(CDC& dc) override
    {
        const RECT client = ClientRect(), channel = ChannelRect(), thumb = ThumbRect();
        dc.FillSolidRect(channel, GetSysColor(COLOR_WINDOW));
        dc.FrameRect(channel, GetSysColor(COLOR_BTNSHADOW));
        if (m_Window.nStyle & TBS_ENABLESELRANGE && m_nSelMax > m_nSelMin)
            dc.FillSolidRect(Across(ToPixel(m_nSelMin), ToPixel(m_nSelMax) + 1, 10, 12), GetSysColor(COLOR_HIGHLIGHT));
        DrawTicks(dc);
        if (!(m_Window.nStyle & TBS_NOTHUMB)) {
            dc.FillSolidRect(thumb, IsEnabled() ? GetSysColor(COLOR_WINDOW) : GetSysColor(COLOR_BTNFACE));
            dc.FrameRect(thumb, m_bDragging ? GetSysColor(COLOR_HIGHLIGHT) : GetSysColor(COLOR_3DDKSHADOW));
        }
        if (HasFocus())
            dc.DrawFocusRect(client);

        // The owner is offered the parts after the standard picture is complete, so what it draws
        // lies on top.
        CustomDraw custom(GetHandle(), dc, client);
        if (!custom.WantsItems() || !IsAlive())
            return;
        custom.DrawItem(channel, TBCD_CHANNEL, 0, 0);
        custom.DrawItem(Across(FIRST_TICK, ToPixel(m_nMax), 21, 25), TBCD_TICS, 0, 0);
        custom.DrawItem(thumb, TBCD_THUMB, 0, 0);
    }

private:
    bool IsVertical() const { return m_Window.nStyle & TBS_VERT; }

    /// Turns places along and across the slider into a rectangle of the window, whichever way the slider lies.
    RECT Across(int nFrom, int nTo, int nTop, int nBottom) const
    {
        // RECT lists left, top, right, bottom: a channel from 8 to 92 becomes {8, 9, 92, 13} lying
        // and {9, 8, 13, 92} standing.
        return IsVertical() ? RECT{nTop, nFrom, nBottom, nTo} : RECT{nFrom, nTop, nTo, nBottom};
    }

    void DrawTicks(CDC& dc) const
    {
        if (m_Window.nStyle & TBS_NOTICKS)
            return;
        const COLORREF nColor = GetSysColor(COLOR_3DDKSHADOW);
        const auto draw = [&](int nValue, int nLength) {
            const int nAt = ToPixel(nValue);
            dc.FillSolidRect(Across(nAt, nAt + 1, 21, 21 + nLength), nColor);
        };
        // The end ticks are drawn even without TBS_AUTOTICKS and are one pixel longer than those
        // between.
        draw(m_nMin, 4);
        draw(m_nMax, 4);
        // ticks that would touch one another only blacken the ruler
        const bool bRoom = ToPixel(m_nMin + m_nTickStep) - ToPixel(m_nMin) >= 2;
        // Steps of 1 in 0 to 100 need 150 pixels to lie 2 apart; at 149 the first gap rounds to 1
        // and none are drawn between the ends.
        for (int n = m_nMin + m_nTickStep; m_Window.nStyle & TBS_AUTOTICKS && bRoom && n < m_nMax; n += m_nTickStep)
            draw(n, 3);
    }

    void Tell(int nCode, int nPos = 0) const
    {
        const UINT nMessage = IsVertical() ? WM_VSCROLL : WM_HSCROLL;
        SendMessage(GetNoticeOwner(GetHandle()), nMessage, MakeScroll(nCode, nPos), LPARAM(GetHandle()));
    }

    /// Moves to a value and then tells the owner, with this code.
    void MoveTo(int nValue, int nCode)
    {
        nValue = Clamp(nValue);
        // A drag reports changes of value only; other codes go out even at the end of the range,
        // where the value stays.
        if (nCode == TB_THUMBTRACK && nValue == m_nPos)
            return;
        m_nPos = nValue;
        Invalidate();
        // The position is stored before this, so the owner reads the new one. The owner may
        // destroy the slider during the call, so nothing follows it.
        Tell(nCode, nCode == TB_THUMBTRACK || nCode == TB_THUMBPOSITION ? nValue : 0);
    }

    void Press(int nAt)
    {
        m_nPointer = nAt;
        SetCapture(GetHandle());
        // Where the press lands fixes the mode: 0 drags, -1 or 1 pages that way until the capture
        // ends.
        m_nPagingSide = GetPointerSide();
        m_bDragging = m_nPagingSide == 0;
        if (m_bDragging) {
            // Pressed 3 pixels right of its middle, the thumb stays 3 pixels behind the pointer
            // and does not jump on the first move.
            m_nGrip = nAt - ToPixel(m_nPos);
            Invalidate();
            return;
        }
        SetTimer(GetHandle(), REPEAT_TIMER, 400);
        Page();
    }

    /// On which side of the thumb the pointer is; 0: on the thumb.
    int GetPointerSide() const
    {
        const RECT thumb = ThumbRect();
        if (m_nPointer < (IsVertical() ? thumb.top : thumb.left))
            return -1;
        return m_nPointer >= (IsVertical() ? thumb.bottom : thumb.right) ? 1 : 0;
    }

    /// One page towards the pointer. The thumb stops once it has reached it, in place of going to and fro.
    void Page()
    {
        // In a client 227 long with a page of 20 and the pointer at the place of 50, the position
        // goes from 20 to 40 to 60. Then the pointer lies on the other side and further repeats do
        // nothing.
        if (GetPointerSide() == m_nPagingSide)
            MoveTo(m_nPos + m_nPagingSide * PageSize(), m_nPagingSide < 0 ? TB_PAGEUP : TB_PAGEDOWN);
    }

    void Release()
    {
        if (GetCapture() != GetHandle())
            return;
        // ReleaseCapture brings WM_CAPTURECHANGED, which clears m_bDragging, so it is copied
        // first.
        const bool bDragged = m_bDragging;
        ReleaseCapture();
        Invalidate();
        if (bDragged)
            Tell(TB_THUMBPOSITION, m_nPos);
        if (IsAlive())
            Tell(TB_ENDTRACK);
    }

    bool PressKey(UINT nKey)
    {
        switch (nKey) {
        case VK_LEFT:
        case VK_UP:
            MoveTo(m_nPos - 1, TB_LINEUP);
            return true;
        case VK_RIGHT:
        case VK_DOWN:
            MoveTo(m_nPos + 1, TB_LINEDOWN);
            return true;
        case VK_PRIOR:
            MoveTo(m_nPos - PageSize(), TB_PAGEUP);
            return true;
        case VK_NEXT:
            MoveTo(m_nPos + PageSize(), TB_PAGEDOWN);
            return true;
        case VK_HOME:
            MoveTo(m_nMin, TB_TOP);
            return true;
        case VK_END:
            MoveTo(m_nMax, TB_BOTTOM);
            return true;
        default:
            return false;
        }
    }

    bool m_bDragging = false;
    int m_nGrip = 0;      // pointer from the thumb's middle
    int m_nPointer = 0;   // along the slider
    // -1 towards the minimum, 1 towards the maximum, 0 for a drag
    int m_nPagingSide = 0;
};

SliderControl* FindSlider(HWND hWnd) { return FindBehaviour<SliderControl>(hWnd); }

int GetMember(HWND hSlider, int SliderControl::*pfnMember)
{
    const SliderControl* pSlider = FindSlider(hSlider);
    return pSlider ? pSlider->*pfnMember : 0;
}

void SetMember(HWND hSlider, int SliderControl::*pfnMember, int nValue)
{
    if (SliderControl* pSlider = FindSlider(hSlider))
        pSlider->Set(pSlider->*pfnMember, nValue);
}
}

void RegisterSlider() { RegisterControlClass(CLASS_SLIDER, MakeBehaviour<SliderControl>); }

int GetSliderPos(HWND hSlider) { return GetMember(hSlider, &SliderControl::m_nPos); }
void SetSliderPos(HWND hSlider, int nPos) { SetMember(hSlider, &SliderControl::m_nPos, nPos); }
int GetSliderMin(HWND hSlider) { return GetMember(hSlider, &SliderControl::m_nMin); }
int GetSliderMax(HWND hSlider) { return GetMember(hSlider, &SliderControl::m_nMax); }
void SetSliderPageSize(HWND hSlider, int nStep) { SetMember(hSlider, &SliderControl::m_nPage, nStep); }
// A step of 0 would keep the loop in DrawTicks from advancing.
void SetSliderTicFreq(HWND hSlider, int nStep) { SetMember(hSlider, &SliderControl::m_nTickStep, std::max(1, nStep)); }

void SetSliderRange(HWND hSlider, int nMin, int nMax)
{
    if (SliderControl* pSlider = FindSlider(hSlider)) {
        // Both bounds are in place before Set clamps: 50 in 0 to 100 becomes 200 in 200 to 300.
        pSlider->m_nMax = nMax;
        pSlider->Set(pSlider->m_nMin, nMin);
    }
}

int GetSliderTicPos(HWND hSlider, int i)
{
    const SliderControl* pSlider = FindSlider(hSlider);
    // Tick 0 is the first after the minimum: with 0 to 100 in steps of 10, tick 2 stands at 30.
    return pSlider ? pSlider->ToPixel(pSlider->m_nMin + (i + 1) * pSlider->m_nTickStep) : 0;
}

void SetSliderSelection(HWND hSlider, int nMin, int nMax)
{
    // Paint shows a selection only if its maximum is above its minimum, so two equal values take
    // it away.
    SetMember(hSlider, &SliderControl::m_nSelMin, nMin);
    SetMember(hSlider, &SliderControl::m_nSelMax, nMax);
}

void GetSliderSelection(HWND hSlider, int* pMin, int* pMax)
{
    *pMin = GetMember(hSlider, &SliderControl::m_nSelMin);
    *pMax = GetMember(hSlider, &SliderControl::m_nSelMax);
}
