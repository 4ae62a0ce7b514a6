/*
 * Carries a row's picture with the mouse and reports the drop to the window below. The drag lives
 * as long as the mouse capture: OnBeginDrag takes it, OnLButtonUp releases it, and
 * OnCaptureChanged cleans up however it was lost. m_nDragItem tells the handlers whether a drag is
 * under way.
 */
#include "ListCtrlDragEx.h"
#include "resource.h"

const MsgMap& CListCtrlDragEx::Map()
{
    static const MsgMap map{CListCtrl::Map,
                            {ReflectNotify<&CListCtrlDragEx::OnBeginDrag>(LVN_BEGINDRAG), Wm<WM_MOUSEMOVE, &CListCtrlDragEx::OnMouseMove>(),
                             Wm<WM_LBUTTONUP, &CListCtrlDragEx::OnLButtonUp>(),
                             Message<&CListCtrlDragEx::OnCaptureChanged>(WM_CAPTURECHANGED)}};
    return map;
}

void CListCtrlDragEx::OnBeginDrag(NMHDR* pHeader, LRESULT*)
{
    if (!m_bDragEnabled)
        return;
    const int nItem = reinterpret_cast<const NMLISTVIEW*>(pHeader)->iItem;
    POINT hot = {0, 0};
    const CBitmap picture = CreateDragImage(nItem, &hot);
    const SIZE size = picture.GetSize();
    CImageList images;
    images.Create(size.cx, size.cy);
    images.Add(picture);
    SetCapture();
    // Set after SetCapture, because a capture change during that call would reset it to -1.
    m_nDragItem = nItem;
    POINT pointer;
    ::GetCursorPos(&pointer);
    images.BeginDrag(0, 0, 0);
    CImageList::DragEnter(nullptr, pointer);
}

void CListCtrlDragEx::OnMouseMove(UINT nFlags, POINT point)
{
    if (m_nDragItem < 0)
        return CListCtrl::OnMouseMove(nFlags, point);
    // DragEnter got no window, so the picture moves in screen coordinates.
    ClientToScreen(&point);
    CImageList::DragMove(point);
}

void CListCtrlDragEx::OnLButtonUp(UINT nFlags, POINT point)
{
    if (m_nDragItem < 0)
        return CListCtrl::OnLButtonUp(nFlags, point);
    // Kept here, since releasing the capture resets m_nDragItem.
    const int nItem = m_nDragItem;
    ::ReleaseCapture();   // ends the drag
    ClientToScreen(&point);
    const HWND hTarget = ::WindowFromPoint(point);
    // The pointer may be over a control inside a pane, so its parent gets the message too, with
    // the point in its own coordinates.
    for (const HWND hWnd : {hTarget, ::GetParent(hTarget)}) {
        POINT client = point;
        ::ScreenToClient(hWnd, &client);
        ::SendMessage(hWnd, UM_DROP_FUNCTION, nItem, MAKELONG(client.y, client.x));
    }
}

LRESULT CListCtrlDragEx::OnCaptureChanged(WPARAM, LPARAM)
{
    if (std::exchange(m_nDragItem, -1) >= 0)
        CImageList::EndDrag();
    return Default();
}
