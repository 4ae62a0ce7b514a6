#pragma once
#include "AttrEditController.h"

/// The prop on its grid of cells, which are painted with the mouse.
class CTWAttrEditView : public CView
{
public:
    MESSAGE_MAP;

    void OnInitialUpdate() override;
    void OnDraw(CDC* pDC) override;

private:
    void OnSize(UINT nType, int cx, int cy);
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT screen);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);

    std::unique_ptr<CViewController> m_pController;   // from the first update on
    POINT m_LastPoint = {0, 0};
};
