/*
 * Lays out the choice of tracks, the zoom buttons and the ruler above the window with the bars,
 * and lets the user drag the play marker. It keeps no zoom, scroll position or marker of its own
 * but asks the item window, so ruler and bars can't disagree. A new marker frame goes to the item
 * window first, which limits it, and then the ruler is repainted. Focus is handed down to the item
 * window, and keys that it has no use for come back here.
 */
#include "PanelWnd.h"
#include "DragLoop.h"
#include <algorithm>

namespace {

// The buttons and the ruler share the strip from 23 to 43; the item window begins right below.
constexpr UINT IDC_TRACKS = 1, IDC_ZOOM_IN = 2, IDC_ZOOM_OUT = 3, IDC_ITEMS = 4;
constexpr int RULER_TOP = 23, RULER_BOTTOM = 43;
constexpr int LABEL_WIDTH = CPanelItemWnd::LABEL_WIDTH;

}

const MsgMap& CPanelWnd::Map()
{
    using Wnd = CPanelWnd;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &Wnd::OnCreate>(), Wm<WM_SIZE, &Wnd::OnSize>(), Wm<WM_PAINT, &Wnd::OnPaint>(),
                             Wm<WM_ERASEBKGND, &Wnd::OnEraseBkgnd>(), Wm<WM_SETFOCUS, &Wnd::OnSetFocus>(),
                             Wm<WM_LBUTTONDOWN, &Wnd::OnLButtonDown>(), Wm<WM_KEYDOWN, &Wnd::OnKeyDown>(),
                             Control<&Wnd::OnTracksChanged>(IDC_TRACKS, CBN_SELCHANGE), Control<&Wnd::OnZoomIn>(IDC_ZOOM_IN, BN_CLICKED),
                             Control<&Wnd::OnZoomOut>(IDC_ZOOM_OUT, BN_CLICKED)}};
    return map;
}

bool CPanelWnd::Create(CWnd* pParent, UINT nID)
{
    return CWnd::Create(AfxRegisterWndClass(CS_HREDRAW | CS_VREDRAW), "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, {}, pParent, nID);
}

int CPanelWnd::OnCreate(CREATESTRUCT* pCreate)
{
    // The height of a combo box includes its opened list.
    constexpr int nListHeight = 150;
    if (CWnd::OnCreate(pCreate) == -1 ||
        !m_Tracks.Create(WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST, {0, 0, LABEL_WIDTH, nListHeight}, this, IDC_TRACKS) ||
        !m_ZoomIn.Create("+", WS_CHILD | WS_VISIBLE, {150, RULER_TOP, 175, RULER_BOTTOM}, this, IDC_ZOOM_IN) ||
        !m_ZoomOut.Create("-", WS_CHILD | WS_VISIBLE, {175, RULER_TOP, 200, RULER_BOTTOM}, this, IDC_ZOOM_OUT) ||
        !m_Items.Create(IDC_ITEMS))
        return -1;
    // The position in the list is passed on as the index of the track, so the order has to be that
    // of the item window's tables, with "All" at 4. The style doesn't sort, which would break
    // this.
    for (const char* szTrack : {"Action", "Lip", "Face", "Bone", "All"})
        m_Tracks.AddString(szTrack);
    // Sends no notice of a change; it matches the first track, with which the item window starts.
    m_Tracks.SetCurSel(0);
    return 0;
}

void CPanelWnd::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    m_Items.MoveWindow(0, RULER_BOTTOM, cx, std::max(cy - RULER_BOTTOM, 0));
}

void CPanelWnd::OnTracksChanged() { m_Items.ShowTracks(m_Tracks.GetCurSel()); }

RECT CPanelWnd::GetMarkerRect() const
{
    constexpr int nWidth = 28, nHeight = 13;
    // The left edge marks the frame. It can lie left of the ruler when scrolled; the clipping in
    // OnPaint hides it there.
    const int x = LABEL_WIDTH + m_Items.ToPixels(m_Items.GetMarker()) - m_Items.GetScroll();
    return {x, RULER_BOTTOM - nHeight, x + nWidth, RULER_BOTTOM};
}

void CPanelWnd::OnPaint()
{
    constexpr int nTickTop = 28, nDivisor = 40;
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, RGB(255, 255, 255));
    const RECT ruler = {LABEL_WIDTH, RULER_TOP, client.right, RULER_BOTTOM};
    dc.FrameRect(ruler, GetSysColor(COLOR_GRAYTEXT));
    dc.IntersectClipRect(ruler);
    dc.SetBkMode(TRANSPARENT);
    dc.SetFont(DefaultGuiFont());
    // At zoom 20 a scroll of 50 gives second 2 with 10 pixels cut off: its tick falls on 190 and
    // is clipped, that of second 3 is at 210.
    const int nZoom = m_Items.GetZoom(), nFirst = m_Items.GetScroll() / nZoom, nRest = m_Items.GetScroll() % nZoom;
    const int nLabelEvery = nZoom < 40 ? 2 : 1;   // else the labels would overlap
    for (int i = 0; i <= (client.right - LABEL_WIDTH + nRest) / nZoom; ++i) {
        const int x = LABEL_WIDTH - nRest + i * nZoom, nSecond = nFirst + i;
        // Goes by the second and not by i, so that the labels stay with their ticks while the
        // ruler scrolls.
        const bool bLabel = nSecond % nLabelEvery == 0;
        dc.MoveTo(x, RULER_BOTTOM);
        dc.LineTo(x, bLabel ? nTickTop : nTickTop + 8);
        if (bLabel)
            dc.TextOut(x + 2, RULER_TOP + 1, (std::to_string(nSecond / nDivisor) + ':' + std::to_string(nSecond % nDivisor) + 's').c_str());
    }
    const RECT marker = GetMarkerRect();
    dc.FillSolidRect(marker, RGB(255, 225, 240));
    dc.FrameRect(marker, RGB(255, 105, 180));
    dc.DrawText(std::to_string(m_Items.GetMarker()).c_str(), marker, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

void CPanelWnd::SetMarker(int nFrame)
{
    // First, as GetMarkerRect reads the limited frame back from there.
    m_Items.SetMarker(nFrame);
    Invalidate(false);
    UpdateWindow();   // at once: a playing movie leaves no idle time
}

void CPanelWnd::OnLButtonDown(UINT, POINT point)
{
    constexpr int nEdge = 50, nStep = 2;
    m_Items.SetFocus();
    if (point.x < LABEL_WIDTH || point.y < RULER_TOP)
        return;
    const RECT marker = GetMarkerRect();
    const bool bMarker = point.x >= marker.left && point.x < marker.right && point.y >= marker.top;
    // Keeps the flag under the mouse where it was gripped: pressed 10 pixels from its left edge,
    // it follows 10 pixels behind and doesn't jump.
    const int nGrip = bMarker ? point.x - marker.left : 0;
    if (!bMarker)
        SetMarker(m_Items.GetFrameAt(point.x));
    RunDragLoop(this, [&](const MSG& msg) {
        RECT client;
        GetClientRect(&client);
        const int x = msgmap::PointOf(msg.lParam).x;
        // Near the right edge or over the labels, each mouse message scrolls by 2 pixels. This
        // comes before SetMarker, which then takes the frame from the new position.
        if (x > client.right - nEdge || x < LABEL_WIDTH)
            m_Items.ScrollTo(m_Items.GetScroll() + (x < LABEL_WIDTH ? -nStep : nStep), -1);
        SetMarker(m_Items.GetFrameAt(x - nGrip));
        return true;
    });
}

void CPanelWnd::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // The frames of one pixel; zoomed in so far that this rounds to 0, the marker still moves by
    // one.
    const int nStep = std::max(m_Items.ToFrames(1), 1);
    if (nKey == VK_LEFT || nKey == VK_RIGHT)
        SetMarker(m_Items.GetMarker() + (nKey == VK_LEFT ? -nStep : nStep));
    else
        CWnd::OnKeyDown(nKey, nRepeat, nFlags);
}
