/*
 * Shows a small popup window with a wrapped text and, if given, a title in its own font above it.
 * Create must come first, since measuring and showing use its window; SetTitle, SetText and
 * SetMaxWidth just store values that the next Show measures. Measure and Paint have to agree on
 * fonts, margins and flags, or the text will not fit. ShowRefusal builds on this with a single
 * shared tip that replaces its predecessor and goes away after four seconds or on HideRefusal.
 */
#include "controls.h"
#include "qtwindow.h"

#include <QTimer>
#include <algorithm>
#include <memory>

namespace {
constexpr const char* CLASS_TIP = "ToolTip";
constexpr int MARGIN = 4;
}

CToolTip::~CToolTip()
{
    if (m_hWnd)   // one that outlives its owner may also outlive all windows
        DestroyWindow(m_hWnd);
}

bool CToolTip::Create(WindowArg owner)
{
    const CBrush ground(GetSysColor(COLOR_INFOBK));
    WNDCLASSEX tip;
    tip.style = CS_HREDRAW | CS_VREDRAW;
    tip.hbrBackground = intptr_t(&ground);
    tip.lpszClassName = CLASS_TIP;
    RegisterClassEx(&tip);
    // The size is provisional, as Show sets the real one. Passing this ties the tip to the window,
    // so that TipProc can get it back.
    m_hWnd = CreateWindowFor({0, 0, 10, 10, WS_POPUP | WS_BORDER, WS_EX_NOACTIVATE | WS_EX_TRANSPARENT, "", CLASS_TIP, 0, owner, nullptr},
                             TipProc, this);
    return m_hWnd;
}

LRESULT CToolTip::TipProc(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    CToolTip* pTip = static_cast<CToolTip*>(GetWindowObject(hWnd));
    if (nMessage == WM_PAINT && pTip) {
        CPaintDC dc(hWnd);
        pTip->Paint(dc);
        return 0;
    }
    // The window can go together with its owner; clearing the handle keeps the destructor from
    // destroying it again.
    if (nMessage == WM_NCDESTROY && pTip)
        pTip->m_hWnd = nullptr;
    return DefWindowProc(hWnd, nMessage, wParam, lParam);
}

void CToolTip::SetTitle(const char* szTitle) { m_strTitle = szTitle; }
void CToolTip::SetText(const char* szText) { m_strText = szText; }
void CToolTip::SetMaxWidth(int nPixels) { m_nMaxWidth = nPixels; }

static const CFont& TitleFont()
{
    static const CFont font("", 11, true);
    return font;
}

SIZE CToolTip::Measure(CDC& dc) const
{
    RECT text = {0, 0, m_nMaxWidth, 0}, title = {0, 0, 0, 0};
    dc.DrawText(m_strText.c_str(), &text, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    if (!m_strTitle.empty()) {
        title.right = m_nMaxWidth;
        dc.SetFont(TitleFont());
        dc.DrawText(m_strTitle.c_str(), &title, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
        dc.SetFont(DefaultGuiFont());
        title.bottom += MARGIN;
    }
    // A margin of 4 and one pixel of border on either side: a text of 100 by 30 without title
    // needs 110 by 40.
    return {std::max(text.right, title.right) + 2 * MARGIN + 2, text.bottom + title.bottom + 2 * MARGIN + 2};
}

void CToolTip::Paint(CDC& dc)
{
    RECT client;
    GetClientRect(m_hWnd, &client);
    RECT rest = {MARGIN, MARGIN, client.right - MARGIN, client.bottom};
    dc.SetBkMode(TRANSPARENT);
    if (!m_strTitle.empty()) {
        dc.SetFont(TitleFont());
        // DrawText returns the height used, so the text starts one margin below the title, as
        // Measure reckoned.
        rest.top += dc.DrawText(m_strTitle.c_str(), rest, DT_WORDBREAK | DT_NOPREFIX) + MARGIN;
        dc.SetFont(DefaultGuiFont());
    }
    dc.DrawText(m_strText.c_str(), rest, DT_WORDBREAK | DT_NOPREFIX);
}

void CToolTip::ShowAbove(int x, int y)
{
    CDC dc(m_hWnd);
    Show(x, y - Measure(dc).cy);
}

void CToolTip::Show(int x, int y)
{
    CDC dc(m_hWnd);
    const SIZE size = Measure(dc);
    const RECT screen = GetScreenAround({x, y});
    // The left and upper edges win if the tip is larger than the screen. On a screen 1920 wide, a
    // tip of 110 asked for at 1900 moves to 1810.
    x = std::max(screen.left, std::min(x, screen.right - size.cx));
    y = std::max(screen.top, std::min(y, screen.bottom - size.cy));
    SetWindowPos(m_hWnd, HWND_TOP, x, y, size.cx, size.cy, SWP_SHOWWINDOW | SWP_NOACTIVATE);
    // A new text of the same size would not cause a repaint by itself.
    InvalidateRect(m_hWnd, nullptr);
    UpdateWindow(m_hWnd);
}

void CToolTip::Hide() { ShowWindow(m_hWnd, SW_HIDE); }
bool CToolTip::IsShown() const { return IsWindowVisible(m_hWnd); }

static std::unique_ptr<CToolTip> s_pRefusal;   // until the next value is given

void ShowRefusal(HWND hWnd, const RECT& field, const CString& strReason)
{
    constexpr int nShowTime = 4000;
    s_pRefusal = std::make_unique<CToolTip>();
    CToolTip* pTip = s_pRefusal.get();
    pTip->Create(hWnd);
    pTip->SetText(strReason.c_str());
    POINT place = {field.left, field.top};
    ClientToScreen(hWnd, &place);
    pTip->ShowAbove(place.x, place.y);   // the next value goes into the row below
    // pTip is compared, not followed, as the tip may have been replaced or hidden meanwhile. With
    // the widget as context, Qt drops the call when the widget goes.
    QTimer::singleShot(nShowTime, GetWidget(hWnd), [pTip] {
        if (s_pRefusal.get() == pTip)
            s_pRefusal.reset();
    });
}

void HideRefusal() { s_pRefusal.reset(); }
