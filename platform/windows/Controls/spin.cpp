/*
 * Draws a pair of arrow buttons that step a number, which a buddy window may show. A press
 * captures the mouse, steps once and starts a timer that repeats Step until the capture is lost.
 * Step asks the owner with UDN_DELTAPOS and then hands the result to SetPos, which clamps it and
 * writes it into the buddy if the style asks for that. When the position is read, a number in the
 * buddy's text comes before m_nPos, so typed numbers count.
 */
#include "drawncontrol.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr intptr_t REPEAT_TIMER = -1;

class SpinControl : public DrawnControl
{
public:
    using DrawnControl::DrawnControl;

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        switch (nMessage) {
        case WM_CREATE:
            // The buddy is the window just before this one in the Z order, so it has to exist
            // before the spin is created.
            if (m_Window.nStyle & UDS_AUTOBUDDY)
                m_hBuddy = GetWindow(GetHandle(), GW_HWNDPREV);
            break;
        case WM_GETDLGCODE:
            return DLGC_STATIC;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: {
            const RECT client = ClientRect();
            const bool bFirst = IsHorizontal() ? GET_X_LPARAM(lParam) < client.right / 2 : GET_Y_LPARAM(lParam) < client.bottom / 2;
            // The upper half gives true != false, thus 1; the left half gives true != true, thus
            // -1.
            m_nPressed = bFirst != IsHorizontal() ? 1 : -1;   // up and right lead towards the upper end
            SetCapture(GetHandle());
            SetTimer(GetHandle(), REPEAT_TIMER, 400);
            Invalidate();
            // Comes last, since the owner may destroy the spin while being told; capture and timer
            // are already in place.
            Step(m_nPressed);
            return 0;
        }
        case WM_LBUTTONUP:
            ReleaseCapture();
            return 0;
        case WM_CAPTURECHANGED:
            m_nPressed = 0;
            KillTimer(GetHandle(), REPEAT_TIMER);
            Invalidate();
            return 0;
        case WM_TIMER:
            if (intptr_t(wParam) != REPEAT_TIMER)
                break;
            SetTimer(GetHandle(), REPEAT_TIMER, 60);
            Step(m_nPressed);
            return 0;
        default:
            break;
        }
        return DrawnControl::Process(nMessage, wParam, lParam);
    }

    int GetPos() const
    {
        const CString strText = GetWindowText(m_hBuddy);
        char* pEnd = nullptr;
        // "12 mm" gives 12. Text that does not begin with a number leaves pEnd at the start, and
        // the last stored position is used.
        const long n = strtol(strText.c_str(), &pEnd, 10);
        return pEnd != strText.c_str() ? int(n) : m_nPos;
    }

    void SetPos(int nPos)
    {
        // The range may run backwards, as the default 100 to 0 does, while std::clamp needs its
        // bounds in order.
        m_nPos = std::clamp(nPos, std::min(m_nLower, m_nUpper), std::max(m_nLower, m_nUpper));
        if (m_hBuddy && m_Window.nStyle & UDS_SETBUDDYINT)
            SetWindowTextA(m_hBuddy, std::to_string(m_nPos).c_str());
    }

    /// nDirection 1 leads towards the upper end of the range, -1 towards the lower.
    void Step(int nDirection)
    {
        // In the default range 100 to 0, going towards the upper end lowers the number, so
        // direction 1 becomes a delta of -1.
        NMUPDOWN notice = {{}, GetPos(), m_nUpper >= m_nLower ? nDirection : -nDirection};
        if (NotifyRecord(UDN_DELTAPOS, notice) || !IsAlive())
            return;
        // Taken from the notice again, as the owner may have changed the delta.
        int nPos = notice.iPos + notice.iDelta;
        // Beyond the range it starts again at the end it moves away from: in 0 to 59, a step up
        // from 59 gives 60 and wraps to 0. Without UDS_WRAP, SetPos stops at the end.
        if (m_Window.nStyle & UDS_WRAP && (nPos < std::min(m_nLower, m_nUpper) || nPos > std::max(m_nLower, m_nUpper)))
            nPos = nDirection > 0 ? m_nLower : m_nUpper;
        SetPos(nPos);
    }

    int m_nLower = 100, m_nUpper = 0;
    HWND m_hBuddy = nullptr;

protected:
    void Paint(CDC& dc) override
    {
        const RECT r = ClientRect();
        const bool bWide = IsHorizontal();
        const RECT first = bWide ? RECT{0, 0, r.right / 2, r.bottom} : RECT{0, 0, r.right, r.bottom / 2};
        const RECT second = bWide ? RECT{r.right / 2, 0, r.right, r.bottom} : RECT{0, r.bottom / 2, r.right, r.bottom};
        // The last argument is the direction that a press on this half yields; DrawArrow compares
        // it with m_nPressed to darken the right button.
        DrawArrow(dc, first, -1, bWide ? -1 : 1);
        DrawArrow(dc, second, 1, bWide ? 1 : -1);
    }

private:
    bool IsHorizontal() const { return m_Window.nStyle & UDS_HORZ; }

    /// Draws the arrow of a button. nTip: -1 points up or left, 1 down or right.
    void DrawArrow(CDC& dc, const RECT& r, int nTip, int nStep) const
    {
        dc.FillSolidRect(r, m_nPressed == nStep ? GetSysColor(COLOR_BTNSHADOW) : GetSysColor(COLOR_BTNFACE));
        dc.FrameRect(r, GetSysColor(COLOR_BTNSHADOW));
        const int x = (r.left + r.right - 1) / 2, y = (r.top + r.bottom - 1) / 2;
        for (int i = 0; i < 3; ++i) {
            // Lines of 1, 3 and 5 pixels from the tip to the base make the triangle.
            const int nAt = nTip * (1 - i);
            const RECT line = IsHorizontal() ? RECT{x + nAt, y - i, x + nAt + 1, y + i + 1} : RECT{x - i, y + nAt, x + i + 1, y + nAt + 1};
            dc.FillSolidRect(line, GetSysColor(IsEnabled() ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
        }
    }

    int m_nPos = 0;       // when the buddy has no number
    int m_nPressed = 0;   // direction of the pressed arrow
};

SpinControl* FindSpin(HWND hWnd) { return FindBehaviour<SpinControl>(hWnd); }
}

bool StepSpinOf(HWND hBuddy, int nDirection)
{
    for (HWND h = GetWindow(GetParent(hBuddy), GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
        SpinControl* pSpin = FindSpin(h);
        // The parent may hold several spins; the one tied to this buddy counts, and only if it
        // takes arrow keys.
        if (!pSpin || pSpin->m_hBuddy != hBuddy || !(GetWindowLongPtr(h, GWL_STYLE) & UDS_ARROWKEYS))
            continue;
        // The spin may be gone after this, so the walk through the siblings ends here.
        pSpin->Step(nDirection);
        return true;
    }
    return false;
}

void RegisterSpin() { RegisterControlClass(CLASS_SPIN, MakeBehaviour<SpinControl>); }

void SetSpinRange(HWND hSpin, int nLower, int nUpper)
{
    if (SpinControl* pSpin = FindSpin(hSpin)) {
        // The position is left as it is; the next SetPos brings it into the range.
        pSpin->m_nLower = nLower;
        pSpin->m_nUpper = nUpper;
    }
}

void GetSpinRange(HWND hSpin, int* pLower, int* pUpper)
{
    const SpinControl* pSpin = FindSpin(hSpin);
    *pLower = pSpin ? pSpin->m_nLower : 0;
    *pUpper = pSpin ? pSpin->m_nUpper : 0;
}

int SetSpinPos(HWND hSpin, int nPos)
{
    const int nBefore = GetSpinPos(hSpin);
    if (SpinControl* pSpin = FindSpin(hSpin))
        pSpin->SetPos(nPos);
    return nBefore;
}

int GetSpinPos(HWND hSpin)
{
    const SpinControl* pSpin = FindSpin(hSpin);
    return pSpin ? pSpin->GetPos() : 0;
}

HWND SetSpinBuddy(HWND hSpin, HWND hBuddy)
{
    SpinControl* pSpin = FindSpin(hSpin);
    // Returns the former buddy. The text of the new one stays untouched until the next SetPos.
    return pSpin ? std::exchange(pSpin->m_hBuddy, hBuddy) : nullptr;
}
