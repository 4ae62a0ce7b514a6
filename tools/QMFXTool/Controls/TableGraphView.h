#pragma once
#include "toolkit.h"

/// A point of the graph, in units of its axes.
class CGraphKey
{
public:
    virtual ~CGraphKey() = default;

    int x = 0, y = 0;
    bool m_bRemovable = true;
    bool m_bXLocked = false, m_bYLocked = false;   // cannot be dragged that way
};

/// Keys over a chart. The user adds them by a double-click, drags them, and removes them by a double-click of the right button.
/// Derived classes keep what the keys stand for in step.
class CTableGraphView : public CScrollView
{
public:
    MESSAGE_MAP;

    CTableGraphView() { ResetKeys(true); }
    bool Create(const RECT& rect, CWnd* pParent, UINT nID);   // as a child window

    CGraphKey* AddKey(int x, int y);   // null: there is no room for more
    void ResetKeys(bool bAddDefaults);
    void SetRangeY(int nMin, int nMax);
    void SetMaxKeyCount(int nCount) { m_nMaxKeys = nCount; }
    void SetCaption(const char* szCaption) { m_strCaption = szCaption; }
    void SetEditable(bool bEditable) { m_bEditable = bEditable; }
    int GetKeyCount() const { return int(m_Keys.size()); }
    CGraphKey* GetKey(int n) const { return m_Keys[n].get(); }
    void UpdateScrollSizes();
    void ShowFirstKey();   // scrolls to it

    bool CanPlaceKey(int x, int y) const;   // the selected one
    bool PointToValue(POINT point, POINT& value) const;
    RECT GetKeyRect(int n) const;   // edges belong to it

protected:
    virtual std::unique_ptr<CGraphKey> CreateKey() { return std::make_unique<CGraphKey>(); }
    virtual void OnKeyAdded(CGraphKey*) {}
    virtual void OnKeyRemoved(CGraphKey*) {}
    virtual void OnKeyChanged(CGraphKey*) {}

private:
    void OnPaint();
    void OnSize(UINT nType, int cx, int cy);
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void OnRButtonDblClk(UINT nFlags, POINT point);
    void OnRemove();
    void OnCaptureChanged(CWnd*) { m_bDragging = false; }
    bool OnSetCursor(CWnd* pWnd);
    bool OnEraseBkgnd(CDC*) { return true; }

    int GetWidth() const { return (m_nMaxX - m_nMinX) * m_nPixelsPerX; }
    int GetHeight() const { return (m_nMaxY - m_nMinY) * m_nPixelsPerY; }
    POINT GetOrigin() const;
    int GetShownX(const CGraphKey& key) const;
    int GetShownY(const CGraphKey& key) const;
    POINT GetKeyCentre(int n) const;
    int HitTest(POINT point) const;   // -1: no key
    void DrawGrid(CDC& dc) const;
    void DrawKeys(CDC& dc) const;
    void DragKey(POINT point);
    void SortKeys();

    int m_nMinX = 0, m_nMinY = 0, m_nMaxX = 100, m_nMaxY = 300;
    int m_nGridStepX = 5, m_nGridStepY = 10;
    int m_nPixelsPerX = 4, m_nPixelsPerY = 1;
    bool m_bEditable = true;
    CString m_strCaption = "  Graph  ";
    int m_nMaxKeys = 20;
    std::vector<std::unique_ptr<CGraphKey>> m_Keys;   // by x
    UINT m_nCursor = IDC_ARROW;
    bool m_bDragging = false;
    int m_nSelected = -1;
    POINT m_Anchor = {0, 0};
};
