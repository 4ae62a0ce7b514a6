#include "AttrEditController.h"
#include "DragLoop.h"
#include "GroundCamera.h"
#include "TWEasyPropManagerDoc.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

/// What is dragged stays about under the mouse, and large props are soon seen whole.
static CGroundCamera GetMoves(const CTwCross& camera)
{
    constexpr float fLowest = 50;
    CGroundCamera moves(fLowest);
    moves.m_fSpeed = std::max(camera.m_Position.y, 300.0f) / 6000;
    moves.m_bSlides = false;
    moves.m_nBothButtons = CViewCamera::BOTH_TURN;
    return moves;
}

bool CViewController::OnMouseMove(UINT nFlags, POINT delta)
{
    CPropPreview& preview = m_pDoc->GetPreview();
    return GetMoves(preview.m_Camera).OnMouseMove(preview.m_Camera, preview.m_Light, nFlags, delta) != CViewCamera::NOTHING;
}

bool CViewController::OnMouseWheel(UINT nFlags, int nDelta)
{
    CTwCross& camera = m_pDoc->GetPreview().m_Camera;
    GetMoves(camera).OnMouseWheel(camera, nFlags, nDelta);
    return true;
}

bool CAttrEditController::PaintCell(POINT point, BYTE nValue, bool bFill)
{
    int nColumn, nRow;
    CPropPreview& preview = m_pDoc->GetPreview();
    if (!preview.PickCell(point.x, point.y, &nColumn, &nRow))
        return false;
    PropAttrGrid& grid = preview.GetProp()->grid;
    if (grid.At(nColumn, nRow) == nValue)
        return true;
    if (bFill)
        grid.FloodFill(nColumn, nRow, nValue);
    else
        grid.At(nColumn, nRow) = nValue;
    m_pDoc->SetModifiedFlag();
    return true;
}

bool CAttrEditController::OnLButtonDown(UINT nFlags, POINT point)
{
    if (nFlags & MK_CONTROL)
        PaintCell(point, GetBrush(nFlags), true);
    return false;
}

/// A fast mouse skips cells, so the way between two of its places is painted, too.
void CAttrEditController::PaintLine(POINT from, POINT to, BYTE nValue)
{
    constexpr int nStep = 4;   // pixels
    const int nSteps = std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), nStep}) / nStep;
    for (int i = 1; i <= nSteps; ++i)
        PaintCell({from.x + (to.x - from.x) * i / nSteps, from.y + (to.y - from.y) * i / nSteps}, nValue, false);
}

void CAttrEditController::PaintStroke(CWnd* pView, POINT point, UINT nFlags)
{
    if (!PaintCell(point, GetBrush(nFlags), false))
        return;
    pView->Invalidate(false);
    RunDragLoop(pView, [&](const MSG& msg) {
        const UINT nNow = UINT(msg.wParam);
        if (nNow & MK_RBUTTON)
            return false;
        const POINT to = {GET_X_LPARAM(msg.lParam), GET_Y_LPARAM(msg.lParam)};
        PaintLine(std::exchange(point, to), to, GetBrush(nNow));
        pView->Invalidate(false);
        return true;
    });
}

bool CAttrEditController::OnKeyDown(UINT nKey)
{
    if (nKey == VK_SPACE)
        m_nBrush = m_nBrush == 1 ? 2 : 1;
    return nKey == VK_SPACE || nKey == 'N';
}
