/*
 * Passes the mouse, keys and size of the window on to the controller and the document's preview
 * and asks for a repaint when something changed. The controller comes into being in the first
 * update, and the size handed over after it starts the engine. Drawing goes through the preview
 * alone.
 */
#include "TWAttrEditView.h"
#include "EngineReport.h"
#include "TWEasyPropManagerDoc.h"

const MsgMap& CTWAttrEditView::Map()
{
    using View = CTWAttrEditView;
    static const MsgMap map{CView::Map,
                            {Wm<WM_SIZE, &View::OnSize>(), Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(),
                             Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(), Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(),
                             Wm<WM_RBUTTONDOWN, &View::OnRButtonDown>(), Wm<WM_MOUSEMOVE, &View::OnMouseMove>(),
                             Wm<WM_MOUSEWHEEL, &View::OnMouseWheel>(), Wm<WM_KEYDOWN, &View::OnKeyDown>()}};
    return map;
}

void CTWAttrEditView::OnInitialUpdate()
{
    CView::OnInitialUpdate();
    if (m_pController)
        return;
    m_pController = std::make_unique<CAttrEditController>(CTWEasyPropManagerDoc::Get());
    RECT client;
    GetClientRect(&client);
    // A size message that came before the controller existed was ignored, so the current size is
    // handed over here.
    OnSize(SIZE_RESTORED, client.right, client.bottom);
}

void CTWAttrEditView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    if (!m_pController || cx == 0 || cy == 0)
        return;
    CTWEasyPropManagerDoc::Get()->GetPreview().CreateEngineDevice(m_hWnd, cx, cy);
    Invalidate(false);
}

void CTWAttrEditView::OnDraw(CDC*)
{
    const CEngineReport report;
    CTWEasyPropManagerDoc::Get()->GetPreview().RenderScene();
}

void CTWAttrEditView::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    if (m_pController->OnLButtonDown(nFlags, point))
        return;
    m_LastPoint = point;
    // With the right button held too, the press starts no stroke.
    if (!(nFlags & MK_RBUTTON))
        m_pController->PaintStroke(this, point, nFlags);
    Invalidate(false);
}

void CTWAttrEditView::OnRButtonDown(UINT, POINT point)
{
    SetFocus();
    m_LastPoint = point;
}

void CTWAttrEditView::OnMouseMove(UINT nFlags, POINT point)
{
    const POINT delta = {point.x - m_LastPoint.x, point.y - m_LastPoint.y};
    // The last point stays when the controller makes no use of the move, so the next difference is
    // measured from the same place.
    if (!m_pController->OnMouseMove(nFlags, delta))
        return;
    m_LastPoint = point;
    Invalidate(false);
}

bool CTWAttrEditView::OnMouseWheel(UINT nFlags, int nDelta, POINT)
{
    if (m_pController->OnMouseWheel(nFlags, nDelta))
        Invalidate(false);
    return true;
}

void CTWAttrEditView::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    if (!m_pController->OnKeyDown(nKey))
        CView::OnKeyDown(nKey, nRepeat, nFlags);
}
