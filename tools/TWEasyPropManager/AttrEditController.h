#pragma once
#include "toolkit.h"

class CTWEasyPropManagerDoc;

/// Turns mouse and wheel of a 3D view into moves of its camera. Answers tell whether the view has to be drawn anew.
class CViewController
{
public:
    explicit CViewController(CTWEasyPropManagerDoc* pDoc) : m_pDoc(pDoc) {}
    virtual ~CViewController() = default;

    virtual bool OnLButtonDown(UINT, POINT) { return false; }
    virtual void PaintStroke(CWnd*, POINT, UINT) {}   // runs until the button comes up
    virtual bool OnKeyDown(UINT) { return false; }    // true: the key was used
    bool OnMouseMove(UINT nFlags, POINT delta);
    bool OnMouseWheel(UINT nFlags, int nDelta);

protected:
    CTWEasyPropManagerDoc* m_pDoc;
};

/// Paints the cells of the prop that is shown. Shift empties them, Control fills an area.
class CAttrEditController : public CViewController
{
public:
    using CViewController::CViewController;

    bool OnLButtonDown(UINT nFlags, POINT point) override;
    void PaintStroke(CWnd* pView, POINT point, UINT nFlags) override;
    bool OnKeyDown(UINT nKey) override;

private:
    BYTE GetBrush(UINT nFlags) const { return nFlags & MK_SHIFT ? 0 : m_nBrush; }
    /// false: there is no cell.
    bool PaintCell(POINT point, BYTE nValue, bool bFill);
    void PaintLine(POINT from, POINT to, BYTE nValue);

    BYTE m_nBrush = 1;   // 1 or 2
};
