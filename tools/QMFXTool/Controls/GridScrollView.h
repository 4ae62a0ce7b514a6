#pragma once
#include "SliderControls.h"

/// Covers frames of one row.
class CGridItem
{
public:
    virtual ~CGridItem() = default;

    int m_nTrack = 0;
    int m_nStart = 0, m_nEnd = 1;   // the end is the frame after the last
    int m_nRow = 0;
    COLORREF m_nFillColor = 0;
    CString m_strLabel;
    COLORREF m_nTextColor = 0;
    bool m_bLocked = false;   // cannot be dragged
    bool m_bRemovable = false;
};

/// Rows of frames below rulers, one ruler for each track. The user adds an item by a double-click, and drags it or its ends. The
/// rulers' thumbs mark the current frame. Derived classes keep what the items stand for in step.
class CGridScrollView : public CScrollView
{
public:
    MESSAGE_MAP;
    enum
    {
        EDGES_MOVE = 2
    };

    bool Create(const RECT& rect, CWnd* pParent, UINT nID);   // as a child window

    CGridItem* AddItem(int nTrack, int nStart, int nEnd, int nRow, COLORREF nTextColor, COLORREF nFillColor, const char* szLabel);
    void RemoveItem(int nItem);
    void RemoveAllItems();   // without OnItemRemoved
    int GetItemCount() const { return int(m_Items.size()); }
    CGridItem* GetItem(int n) const { return n >= 0 && n < GetItemCount() ? m_Items[n].get() : nullptr; }
    CGridItem* GetSelectedItem() const { return GetItem(m_nSelected); }
    int GetSelectedIndex() const { return m_nSelected; }
    void SelectItem(int n);   // without OnItemSelected

    void SetTrackCount(int nCount) { m_nTrackCount = nCount; }
    void SetCellSize(int nPixelsPerFrame, int nRowHeight);
    void SetGridColor(COLORREF nColor) { m_nLineColor = nColor; }
    void SetBackColor(COLORREF nColor) { m_nBackColor = nColor; }
    void SetFlags(int nFlags) { m_nFlags = nFlags; }
    bool SetRowCount(int nRows);   // false: an item lies below
    int GetRowCount() const { return m_nRowCount; }
    CSliderCtrlEx* GetTrackSlider(int nTrack) const;   // null: no such track
    void SetFrameRange(int nFrames);                   // of track 0

    void CreateTrackSliders();
    void LayoutSliders();
    void UpdateScrollSizes();
    bool CanPlaceItem(int nTrack, int nStart, int nEnd, int nRow, bool bSkipSelected) const;
    bool HitCell(POINT point, int& nTrack, int& nFrame, int& nRow) const;
    int HitItem(int nItem, POINT point) const;   // PART_
    RECT GetItemRect(int nItem) const;           // client coordinates

    enum
    {
        PART_NONE = -1,
        PART_LEFT,
        PART_BODY,
        PART_RIGHT
    };

protected:
    virtual std::unique_ptr<CGridItem> CreateItem();   // null: none can be added now
    virtual bool OnItemAdding(CGridItem*) { return true; }
    virtual void OnItemSelected(CGridItem*) {}   // null: a press that hit none
    virtual void OnItemRemoved(CGridItem*) {}
    virtual void OnItemChanged(CGridItem*) {}
    virtual void OnRulerMoved(int /*nFrame*/) {}

    void OnScrolled(POINT old) override;
    int OnCreate(CREATESTRUCT* pCreate);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);

private:
    void OnSize(UINT nType, int cx, int cy);
    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnLButtonDblClk(UINT nFlags, POINT point);
    void OnCaptureChanged(CWnd*) { m_bLeftDown = false; }
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnSetCursor(CWnd* pWnd);

    void Press(POINT point);
    void Drag(POINT point);
    bool MoveItem(CGridItem& item, int nStart, int nEnd, int nRow);
    int GetFrameX(int nTrack, int nFrame) const;
    RECT GetRulerRect(int nTrack) const;
    int GetBandTop() const;   // of row 0, scrolled
    void DrawTrack(CDC& dc, int nTrack) const;
    void DrawItem(CDC& dc, int nItem) const;

    int m_nTrackCount = 1;
    std::vector<std::unique_ptr<CSliderCtrlEx>> m_Rulers;
    int m_nPixelsPerFrame = 16, m_nWidestFrame = 16, m_nRowHeight = 26, m_nRowCount = 5;
    COLORREF m_nLineColor = RGB(100, 100, 100), m_nBackColor = RGB(255, 255, 255);
    int m_nFlags = EDGES_MOVE;
    std::vector<std::unique_ptr<CGridItem>> m_Items;
    int m_nSelected = -1;
    int m_nDragPart = PART_NONE;
    UINT m_nCursor = IDC_ARROW;
    bool m_bLeftDown = false;
    POINT m_Anchor = {0, 0};
};
