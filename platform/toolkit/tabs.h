#pragma once
#include "mfc.h"

/// The row of tabs that CXTTabView and CPageTabs share.
class CTabStrip
{
public:
    struct Tab
    {
        CString strCaption;
        int nImage;
        RECT rect;
    };

    /// Places the tabs in the strip's rectangle.
    void Layout(CWnd* pWnd, const RECT& rect, bool bBelow);
    void Draw(CDC& dc, int nActive) const;
    int HitTest(POINT point) const;   // -1: none
    static int GetHeight() { return 24; }

    std::vector<Tab> m_Tabs;
    CImageList m_Images;

private:
    RECT m_Rect = {0, 0, 0, 0};
    bool m_bBelow = false;
};

/// A view of several pages that share the document. The page that is shown is the frame's active view and has the focus.
class CXTTabView : public CView
{
public:
    MESSAGE_MAP;
    enum : DWORD
    {
        TABS_BELOW = 2
    };

    explicit CXTTabView(DWORD nTabStyle = TABS_BELOW) : m_nTabStyle(nTabStyle) {}

    /// Makes a view of the class as the last page; null on failure.
    CWnd* AddView(const char* szCaption, const CRuntimeClass* pClass, int nImage = -1);
    void SetActivePage(int nPage);
    int GetActivePage() const { return m_nActive; }   // -1: none
    int GetPageCount() const { return int(m_Pages.size()); }
    CWnd* GetPage(int nPage) const;   // null: none
    void ClosePage(int nPage);
    void RemoveAll();
    void SetImages(const CImageList& images);
    RECT GetTabRect(int nPage) const;

    virtual void OnPageChanged(int, int) {}   // old and new page

    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnPaint();
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnSetFocus(CWnd* pOld);

protected:
    int HitTestTabs(POINT point) const { return m_Strip.HitTest(point); }

private:
    void Layout();

    DWORD m_nTabStyle;
    CTabStrip m_Strip;
    std::vector<CWnd*> m_Pages;
    int m_nActive = -1;
    CCreateContext m_Context;
};

/// Tabs that show one of several plain windows; TCN_SELCHANGE tells the owner.
class CPageTabs : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(const RECT& rect, CWnd* pParent, UINT nID);
    /// The window becomes a child of the tabs.
    int AddPage(const char* szCaption, CWnd* pPage, int nImage = -1);
    int GetCurSel() const { return m_nCurSel; }
    void SetCurSel(int nPage);
    int GetPageCount() const { return int(m_Pages.size()); }
    CWnd* GetPage(int nPage) const;
    void SetImages(const CImageList& images);
    RECT GetTabRect(int nPage) const;

private:
    void Layout();
    void OnSize(UINT, int, int);
    void OnPaint();
    void OnLButtonDown(UINT, POINT point);

    CTabStrip m_Strip;
    std::vector<CWnd*> m_Pages;
    int m_nCurSel = -1;
};

/// Views side by side and below one another, with bars between them that the user drags.
class CXTSplitterWnd : public CWnd
{
public:
    MESSAGE_MAP;

    bool CreateStatic(CWnd* pParent, int nRows, int nColumns, UINT nID = AFX_IDW_PANE_FIRST);
    bool CreateView(int nRow, int nColumn, const CRuntimeClass* pClass, SIZE size, CCreateContext* pContext);
    CWnd* GetPane(int nRow, int nColumn) const;
    void SetRowHeight(int nRow, int nHeight);
    void SetColumnWidth(int nColumn, int nWidth);
    void RecalcLayout();

private:
    RECT GetCellRect(int nRow, int nColumn) const;
    int HitTestBar(const std::vector<int>& sizes, int nAt) const;
    void OnSize(UINT, int, int);
    void OnPaint();
    bool OnSetCursor(CWnd* pWnd);
    void OnLButtonDown(UINT, POINT point);
    void OnMouseMove(UINT, POINT point);
    void OnLButtonUp(UINT, POINT) { ::ReleaseCapture(); }
    void OnCaptureChanged(CWnd*) { m_nDragColumn = m_nDragRow = -1; }

    std::vector<int> m_Rows, m_Columns;   // sizes; the last ones fill the window
    std::vector<CWnd*> m_Panes;
    int m_nDragRow = -1, m_nDragColumn = -1;
};
