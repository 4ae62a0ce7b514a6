/*
 * Switches tabs when the pointer rests on one, and runs the commands for the active page or the
 * one last right-clicked. Mouse moves and drags both end in OnMouseMove, which notes the place and
 * starts a timer. OnTimer then activates the tab under the pointer if the pointer is still there.
 * The close commands refuse to remove the last page.
 */
#include "PageTabView.h"

constexpr intptr_t HOVER_TIMER = 20;
constexpr UINT HOVER_TIME = 2500;   // milliseconds

const MsgMap& CPageTabView::Map()
{
    using View = CPageTabView;
    static const MsgMap map{CXTTabView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_MOUSEMOVE, &View::OnMouseMove>(), Wm<WM_TIMER, &View::OnTimer>(),
                             Wm<WM_RBUTTONDOWN, &View::OnRButtonDown>(), Command<&View::OnActivateContextPage>(ID_ACTIVATE_PAGE),
                             Command<&View::OnCloseContextPage>(ID_CLOSE_CONTEXT_PAGE), Command<&View::OnCloseActivePage>(ID_CLOSE_PAGE)}};
    return map;
}

int CPageTabView::OnCreate(CREATESTRUCT* pCreate)
{
    m_DropTarget.Register(this);
    return CXTTabView::OnCreate(pCreate);
}

bool CPageTabView::ActivatePage(int nPage)
{
    if (nPage == GetActivePage())
        return false;
    SetActivePage(nPage);
    return true;
}

UINT CPageTabView::DropTarget::OnDragOver(CWnd* pWnd, COleDataObject*, UINT nKeyFlags, POINT point)
{
    static_cast<CPageTabView*>(pWnd)->OnMouseMove(nKeyFlags, point);
    return DROPEFFECT_NONE;
}

void CPageTabView::OnMouseMove(UINT, POINT)
{
    // A drag reports a resting pointer again and again. Setting the timer each time would restart
    // it, and it would never run out.
    const POINT before = m_RestPoint;
    ::GetCursorPos(&m_RestPoint);
    if (before.x != m_RestPoint.x || before.y != m_RestPoint.y)
        SetTimer(HOVER_TIMER, HOVER_TIME);
}

void CPageTabView::OnTimer(intptr_t nID, int nPeriods)
{
    if (nID != HOVER_TIMER)
        return CXTTabView::OnTimer(nID, nPeriods);
    // A window timer repeats until it is killed; one rest switches once at most.
    KillTimer(HOVER_TIMER);
    POINT point;
    ::GetCursorPos(&point);
    // The pointer may have left this window without a further move being reported here.
    if (point.x != m_RestPoint.x || point.y != m_RestPoint.y)
        return;
    ScreenToClient(&point);
    if (const int nPage = HitTestTabs(point); nPage >= 0)
        ActivatePage(nPage);
}

void CPageTabView::OnRButtonDown(UINT, POINT point) { m_nContextPage = HitTestTabs(point); }

void CPageTabView::CloseOrRefuse(int nPage)
{
    if (GetPageCount() <= 1)
        AfxMessageBox("Close Error");
    else
        ClosePage(nPage);
}
