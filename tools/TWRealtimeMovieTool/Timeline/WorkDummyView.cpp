/*
 * Keeps one cursor, counted in frames, and shows it on three stacked strips that share it. A new
 * position goes through SetFrame, which wraps it, tells the frame strip and repaints all three at
 * once. SeekToCursor adds a range check and then has the document show the movie there. Keys that
 * arrive here are passed on to the frame strip.
 */
#include "WorkDummyView.h"
#include "TWRealtimeMovieToolDoc.h"

constexpr int STRIP_HEIGHT = 20;

const MsgMap& CWorkDummyView::Map()
{
    using View = CWorkDummyView;
    static const MsgMap map{CScrollView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Wm<WM_PAINT, &View::OnPaint>(),
                             Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(), Wm<WM_SETFOCUS, &View::OnSetFocus>(),
                             Wm<WM_KEYDOWN, &View::OnKeyDown>()}};
    return map;
}

int CWorkDummyView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CScrollView::OnCreate(pCreate) == -1)
        return -1;
    UINT nID = 0;
    for (CGridProgressWnd* pStrip : {&m_Minutes, &m_Seconds, &m_Frames})
        if (!pStrip->Create(++nID))
            return -1;
    return 0;
}

void CWorkDummyView::OnSize(UINT nType, int cx, int cy)
{
    CScrollView::OnSize(nType, cx, cy);
    m_Minutes.MoveWindow(0, 0, cx, STRIP_HEIGHT);
    m_Seconds.MoveWindow(0, STRIP_HEIGHT, cx, STRIP_HEIGHT);
    // In a window lower than two strips the remaining height would be negative, so it is cut to 0.
    m_Frames.MoveWindow(0, 2 * STRIP_HEIGHT, cx, std::max(cy - 2 * STRIP_HEIGHT, 0));
}

void CWorkDummyView::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // Packed as WM_KEYDOWN expects it: repeat count in the low word, flags in the high word.
    m_Frames.SendMessage(WM_KEYDOWN, nKey, LPARAM(nRepeat | nFlags << 16));
    CScrollView::OnKeyDown(nKey, nRepeat, nFlags);
}

void CWorkDummyView::SetFrame(int nFrame)
{
    // The second addition is for negative frames, whose remainder is negative in C++: -1 becomes
    // LENGTH - 1, and LENGTH becomes 0.
    const int nOldFrame = std::exchange(m_nFrame, (nFrame % LENGTH + LENGTH) % LENGTH);
    m_Frames.OnPageTurned(nOldFrame, m_nFrame);
    for (CGridProgressWnd* pStrip : {&m_Minutes, &m_Seconds, &m_Frames}) {
        pStrip->Invalidate(false);
        pStrip->UpdateWindow();   // at once: a playing movie leaves no idle time
    }
}

void CWorkDummyView::SeekToCursor(int nFrame)
{
    if (nFrame < 0 || nFrame >= LENGTH)
        return;
    SetFrame(nFrame);
    CTWRealtimeMovieToolDoc::Get()->SeekToCursor();
}
