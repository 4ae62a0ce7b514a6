// The selection of the layout tool.
#include "TwUiSystem.h"

#include <algorithm>

namespace {

bool Contains(const std::vector<TwUiWindow*>& list, const TwUiWindow* pWindow)
{
    return std::find(list.begin(), list.end(), pWindow) != list.end();
}

/// As much of a step as is possible, never a step back.
int Limit(int nStep, int nPossible) { return nStep > 0 ? std::clamp(nPossible, 0, nStep) : std::clamp(nPossible, nStep, 0); }

}

bool TwUiSystem::IsSelected(TwUiWindow* pWindow) const { return Contains(m_selection, pWindow); }

bool TwUiSystem::SelectWindow(TwUiWindow* pWindow)
{
    if (!pWindow)
        return false;
    m_selection.push_back(pWindow);
    SetFocusWindow(pWindow);
    return true;
}

bool TwUiSystem::ToggleSelection(TwUiWindow* pWindow)
{
    if (!pWindow)
        return false;
    // Controls never stand beside a scene other than their own, which would move or go without them.
    const bool bControls = std::all_of(m_selection.begin(), m_selection.end(), [](const TwUiWindow* p) { return p->m_pParent; });
    const auto isForeign = [=](const TwUiWindow* p) {
        return pWindow->m_pParent ? !p->m_pParent && p != pWindow->m_pParent : bControls && p->m_pParent != pWindow;
    };
    if (std::any_of(m_selection.begin(), m_selection.end(), isForeign))
        return false;
    if (IsSelected(pWindow)) {
        RemoveFromSelection(pWindow);
        return true;
    }
    if (!s_pFocusWnd || m_selection.empty() || !pWindow->m_pParent)
        SetFocusWindow(pWindow);
    m_selection.push_back(pWindow);
    for (TwUiWindow* pChild : pWindow->m_children)
        if (!IsSelected(pChild))
            m_selection.push_back(pChild);
    return true;
}

void TwUiSystem::RemoveFromSelection(TwUiWindow* pWindow)
{
    if (pWindow == s_pFocusWnd) {
        const auto next = std::find(m_selection.begin(), m_selection.end(), pWindow) + 1;
        SetFocusWindow(next == m_selection.end() ? m_selection.front() : *next);
    }
    std::erase(m_selection, pWindow);
    for (TwUiWindow* pChild : pWindow->m_children)
        std::erase(m_selection, pChild);
    if (m_selection.empty())
        ClearFocus();
    else if (!IsSelected(s_pFocusWnd))
        SetFocusWindow(m_selection.front());
}

bool TwUiSystem::RectsTouch(int nLeft, int nTop, int nRight, int nBottom, int nLeft2, int nTop2, int nRight2, int nBottom2)
{
    const auto between = [](int n, int nLow, int nHigh) { return n >= nLow && n <= nHigh; };
    return (between(nLeft2, nLeft, nRight) || between(nRight2, nLeft, nRight)) &&
           (between(nTop2, nTop, nBottom) || between(nBottom2, nTop, nBottom));
}

void TwUiSystem::SelectInRect(int nLeft, int nTop, int nRight, int nBottom)
{
    const auto isCaught = [=](const TwUiWindow* p) {
        return RectsTouch(nLeft, nTop, nRight, nBottom, p->m_nX, p->m_nY, p->m_nX + p->m_nWidth, p->m_nY + p->m_nHeight);
    };
    const auto isCrossed = [=](const TwUiWindow* p) {   // a control around the whole frame is only its background
        const int nEndX = p->m_nX + p->m_nWidth, nEndY = p->m_nY + p->m_nHeight;
        const bool bAround = p->m_nX < nLeft && nEndX > nRight && p->m_nY < nTop && nEndY > nBottom;
        return !bAround && p->m_nX <= nRight && nEndX >= nLeft && p->m_nY <= nBottom && nEndY >= nTop;
    };
    m_selection.clear();
    for (TwUiWindow* pWindow : m_windows) {
        if (!isCaught(pWindow))
            continue;
        m_selection.push_back(pWindow);
        m_selection.insert(m_selection.end(), pWindow->m_children.begin(), pWindow->m_children.end());
    }
    for (size_t i = 0; i < m_windows.size() && m_selection.empty(); ++i)
        std::copy_if(m_windows[i]->m_children.begin(), m_windows[i]->m_children.end(), std::back_inserter(m_selection), isCrossed);
    if (!m_selection.empty())
        SetFocusWindow(m_selection.front());
}

void TwUiSystem::MoveSelection(int dx, int dy)
{
    if (dx == 0 && dy == 0)
        return;
    const bool bTopOnly = std::any_of(m_selection.begin(), m_selection.end(), [](const TwUiWindow* p) { return !p->m_pParent; });
    std::vector<TwUiWindow*> moved;
    std::copy_if(m_selection.begin(), m_selection.end(), std::back_inserter(moved),
                 [=](const TwUiWindow* p) { return p != s_pPressedWnd && !(bTopOnly && p->m_pParent); });
    int nStepX = dx, nStepY = dy;   // all of them go as far as the first that meets its parent's edge
    for (const TwUiWindow* p : moved) {
        const POINT end = p->KeepInside(p->m_nX + dx, p->m_nY + dy, p->m_nWidth, p->m_nHeight);
        nStepX = Limit(nStepX, end.x - p->m_nX);
        nStepY = Limit(nStepY, end.y - p->m_nY);
    }
    for (TwUiWindow* p : moved)
        p->SetPos(p->m_nX + nStepX, p->m_nY + nStepY);
    if (IsSelected(s_pPressedWnd))   // it went ahead
        s_pPressedWnd->SetPos(s_pPressedWnd->m_nX + nStepX - dx, s_pPressedWnd->m_nY + nStepY - dy);
}

void TwUiSystem::ResizeSelection(int nEdge, int dx, int dy)
{
    if (nEdge == TwUiEDGE_NONE)
        return;
    const bool bLeft = TwUiIsLeftEdge(nEdge), bTop = TwUiIsTopEdge(nEdge);
    for (TwUiWindow* p : m_selection)
        if (p != s_pPressedWnd)
            p->ResizeEdge(nEdge, bLeft ? p->m_nX - dx : p->m_nX + p->m_nWidth + dx, bTop ? p->m_nY - dy : p->m_nY + p->m_nHeight + dy);
}

bool TwUiSystem::ChangeZOrder(TwUiWindow* pWindow, int nCode)
{
    return pWindow && pWindow->m_pParent && Contains(m_windows, pWindow->m_pParent) && pWindow->m_pParent->ChangeChildOrder(pWindow, nCode);
}
