#pragma once
#include "toolkit.h"

/// A colour on the bar.
class CColorKey
{
public:
    virtual ~CColorKey() = default;

    float m_fPosition = 0;   // 0 left, 1 right
    COLORREF m_nColor = 0;
    bool m_bRemovable = true;
    bool m_bLocked = false;   // cannot be dragged
};

/// A bar that runs from colour to colour. The user adds keys by a double-click, drags them, and removes them by a double-click of
/// the right button. The parent learns by WM_FX_COLOR_KEY_SELECTED which key was clicked.
class CTableColorView : public CScrollView
{
public:
    MESSAGE_MAP;

    CTableColorView() { ResetKeys(true); }
    bool Create(const RECT& rect, CWnd* pParent, UINT nID);   // as a child window

    CColorKey* AddKey(float fPosition, COLORREF nColor);
    void ResetKeys(bool bAddDefaults);
    void SetMargins(int nLeft, int nTop);
    void SetEditable(bool bEditable) { m_bEditable = bEditable; }
    void SetCurrentColor(COLORREF nColor);   // of new keys, and of the selected one
    int GetKeyCount() const { return int(m_Keys.size()); }
    CColorKey* GetKey(int n) const { return m_Keys[n].get(); }
    bool CanMoveKey(float fPosition) const;   // the selected one
    RECT GetKeyRect(int n) const;             // edges belong to it

protected:
    virtual std::unique_ptr<CColorKey> CreateKey() { return std::make_unique<CColorKey>(); }
    virtual void OnKeyAdded(CColorKey*) {}
    virtual void OnKeySelected(CColorKey*) {}
    virtual void OnKeyRemoved(CColorKey*) {}
    virtual void OnKeyChanged(CColorKey*) {}

private:
    void OnPaint();
    void OnSize(UINT nType, int cx, int cy);
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void OnRButtonDblClk(UINT nFlags, POINT point);
    void OnRemove();
    void OnCaptureChanged(CWnd*) { m_bDragging = false; }
    bool OnSetCursor(CWnd* pWnd);

    RECT GetBarRect() const;
    int HitTest(POINT point) const;   // -1: no key
    void SortKeys();                  // the selection follows its key
    void DrawGradient(CDC& dc) const;

    int m_nLeftMargin = 20, m_nTopMargin = 20;
    int m_nBarWidth = 300, m_nBarHeight = 20;
    int m_nSelected = -1;
    UINT m_nCursor = IDC_ARROW;
    bool m_bEditable = true;
    bool m_bDragging = false;
    int m_nDragX = 0;
    COLORREF m_nCurrentColor = RGB(255, 255, 255);
    std::vector<std::unique_ptr<CColorKey>> m_Keys;   // by position
};
