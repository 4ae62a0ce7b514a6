/*
 * Draws the pictures of the layers and brushes and runs the strength slider, and reports clicks
 * and slider moves to the main window as messages. Painting and hit testing both ask GetPlace, so
 * a subclass that moves a picture moves its clickable area with it. A click leaves m_nCurrent
 * alone; the marked picture changes when SetCurrent is called.
 */
#include "WorkInfo.h"
#include "Brush.h"
#include "TWMapEditView.h"
#include "panemessages.h"

const MsgMap& CTWInfoWnd::Map()
{
    using Wnd = CTWInfoWnd;
    static const MsgMap map{
        CWnd::Map, {Wm<WM_PAINT, &Wnd::OnPaint>(), Wm<WM_ERASEBKGND, &Wnd::OnEraseBkgnd>(), Wm<WM_LBUTTONDOWN, &Wnd::OnLButtonDown>()}};
    return map;
}

bool CTWInfoWnd::Create(CWnd* pParent, UINT nID, UINT nImages, UINT nMessage, COLORREF nGround)
{
    m_nMessage = nMessage;
    m_nGround = nGround;
    m_Images.Create(nImages);
    const char* szClass = AfxRegisterWndClass(CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW);
    return CWnd::Create(szClass, "", WS_CHILD | WS_VISIBLE, {0, 0, 0, 0}, pParent, nID);
}

void CTWInfoWnd::SetCurrent(int nCurrent)
{
    m_nCurrent = nCurrent;
    // No erasing is needed, as OnPaint fills the whole client area before it draws.
    Invalidate(false);
}

POINT CTWInfoWnd::GetMiddle() const
{
    RECT client;
    GetClientRect(&client);
    return {client.right / 2, client.bottom / 2};
}

void CTWInfoWnd::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, m_nGround);
    DrawPictures(dc);
}

void CTWInfoWnd::OnLButtonDown(UINT nFlags, POINT point)
{
    for (int i = 0; i < m_Images.GetImageCount(); ++i) {
        const POINT place = GetPlace(i);
        if (point.x >= place.x && point.y >= place.y && point.x < place.x + SIZE_OF_PICTURE && point.y < place.y + SIZE_OF_PICTURE)
            AfxGetMainWnd()->SendMessage(m_nMessage, WPARAM(i));
    }
    CWnd::OnLButtonDown(nFlags, point);
}

POINT CTWLayerInfoWnd::GetPlace(int i) const
{
    // Four cards take 3 * 20 + 32 = 92 pixels, twice nHalfWidth, so a row of four is centred.
    constexpr int nStep = 20, nHalfWidth = 46;
    const POINT middle = GetMiddle();
    return {middle.x - nHalfWidth + nStep * i, middle.y - (i == m_nCurrent ? 20 : 10)};
}

void CTWLayerInfoWnd::DrawPictures(CDC& dc) const
{
    const auto draw = [&](int i) { m_Images.Draw(dc, i, GetPlace(i).x, GetPlace(i).y); };
    for (int i = 0; i < m_Images.GetImageCount(); ++i)
        if (i != m_nCurrent)
            draw(i);
    // Cards overlap by 32 - 20 = 12 pixels, so the current one has to be drawn after its
    // neighbours.
    draw(m_nCurrent);
}

POINT CTWBrushInfoWnd::GetPlace(int i) const
{
    constexpr int nColumns = 3;
    const POINT middle = GetMiddle();
    // Picture 4 is in column 1 of row 1, which puts its corner at middle.x - 48 + 32 and middle.y
    // - 32 + 32.
    return {middle.x - nColumns * SIZE_OF_PICTURE / 2 + i % nColumns * SIZE_OF_PICTURE,
            middle.y - SIZE_OF_PICTURE + i / nColumns * SIZE_OF_PICTURE};
}

void CTWBrushInfoWnd::DrawPictures(CDC& dc) const
{
    for (int i = 0; i < m_Images.GetImageCount(); ++i)
        m_Images.Draw(dc, i, GetPlace(i).x, GetPlace(i).y, i == m_nCurrent ? ILD_SELECTED : ILD_NORMAL);
}

const MsgMap& CTWBrushSlider::Map()
{
    using Slider = CTWBrushSlider;
    // Windows sends WM_HSCROLL and WM_CTLCOLOR to a slider's parent; the reflected rows let the
    // slider answer them itself.
    static const MsgMap map{CSliderCtrl::Map,
                            {ReflectWm<WM_HSCROLL, &Slider::OnScroll>(), ReflectWm<WM_CTLCOLOR, &Slider::OnCtlColor>(),
                             Wm<WM_KILLFOCUS, &Slider::OnKillFocus>()}};
    return map;
}

bool CTWBrushSlider::Create(CWnd* pParent, UINT nID, CTaskItem* pCaption, COLORREF nGround)
{
    m_pCaption = pCaption;
    // Kept as a member because OnCtlColor hands out its address.
    m_Ground = CBrush(nGround);
    if (!CSliderCtrl::Create(WS_CHILD | WS_VISIBLE | TBS_NOTICKS, {0, 0, 0, 0}, pParent, nID))
        return false;
    SetRange(CTwBrush::WEAKEST, CTwBrush::STRONGEST);
    return true;
}

// The map has first claim on a key; what it leaves, such as the arrows, moves the slider.
bool CTWBrushSlider::PreTranslateMessage(MSG* pMsg) { return CTWMapEditView::TakePaneKey(*pMsg) || CSliderCtrl::PreTranslateMessage(pMsg); }

void CTWBrushSlider::OnScroll(UINT, int, CWnd*)
{
    AfxGetMainWnd()->SendMessage(UWM_BRUSH_STRENGTH, reinterpret_cast<WPARAM>(m_pCaption), GetPos());
}

void CTWBrushSlider::OnKillFocus(CWnd* pNew)
{
    CSliderCtrl::OnKillFocus(pNew);
    // A null caption tells this last report from those of OnScroll.
    AfxGetMainWnd()->SendMessage(UWM_BRUSH_STRENGTH, 0, GetPos());
}
