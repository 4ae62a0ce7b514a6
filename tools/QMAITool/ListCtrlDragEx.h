#pragma once
#include "toolkit.h"

/// A list whose rows can be dragged to other windows, which get UM_DROP_FUNCTION.
class CListCtrlDragEx : public CListCtrl
{
public:
    MESSAGE_MAP;

    void EnableDrag(bool bEnable = true) { m_bDragEnabled = bEnable; }

private:
    void OnBeginDrag(NMHDR* pHeader, LRESULT* pResult);
    void OnMouseMove(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    LRESULT OnCaptureChanged(WPARAM, LPARAM);

    bool m_bDragEnabled = false;
    int m_nDragItem = -1;   // -1: no drag is under way
};
