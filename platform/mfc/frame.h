#pragma once
#include "view.h"

class CStatusBar;

/// Shows a document's views. The main frame has bars, panes and a status line around its client view; a child frame
/// is filled by the view of its creation context. It deletes itself with its window.
class CFrameWnd : public CWnd
{
public:
    MESSAGE_MAP;

    ~CFrameWnd() override;

    bool Create(const char* szClass, const char* szTitle, DWORD nStyle, const RECT& rect, CWnd* pParent = nullptr, UINT nID = 0,
                CCreateContext* pContext = nullptr);
    /// The window with title, icon and menu of the resource number.
    bool LoadFrame(UINT nID, DWORD nStyle = WS_OVERLAPPEDWINDOW, CWnd* pParent = nullptr, CCreateContext* pContext = nullptr);
    /// Makes what fills the frame; false ends its creation.
    virtual bool OnCreateClient(CREATESTRUCT* pCreate, CCreateContext* pContext);
    /// A view of the context's class and document as a child of the frame.
    CWnd* CreateView(CCreateContext* pContext, UINT nID = AFX_IDW_PANE_FIRST);

    CView* GetActiveView() const { return m_pActiveView; }
    void SetActiveView(CView* pView, bool bNotify = true);
    /// Gives client view, bars and panes their places now.
    virtual void RecalcLayout();
    /// Tells every view below the frame that its document is there.
    virtual void InitialUpdate();
    /// The menu of the frame's menu bar; null: it has none.
    CMenu* GetMenu() { return m_Menu.m_Items.empty() ? nullptr : &m_Menu; }
    void SetMenu(const CMenu& menu) { m_Menu = menu; }

    /// Text of the first pane of the status line; empty: the idle text.
    void SetMessageText(const char* szText);
    void UpdateTitle();
    /// Refreshes bars and status line; the idle time calls it.
    virtual void UpdateBars();
    /// Asks the route of commands how an item looks; it is disabled when nobody handles it.
    CCmdUI QueryCommand(UINT nID);
    /// Keys that are commands here. `true` when one was carried out.
    virtual bool TranslateFrameKey(MSG* pMsg);

    bool PreCreateWindow(CREATESTRUCT& create) override;
    bool OnCommand(WPARAM wParam, LPARAM lParam) override;
    bool OnCmdMsg(UINT nID, int nCode, void* pExtra) override;
    void PostNcDestroy() override;

    int OnCreate(CREATESTRUCT* pCreate);
    void OnClose();
    LRESULT OnQueryEndSession(WPARAM, LPARAM);
    void OnDestroy();
    void OnSize(UINT nType, int cx, int cy);
    void OnSetFocus(CWnd* pOld);
    void OnDropFiles(HDROP hDrop);

private:
    void OnEditText(UINT nID);
    void OnUpdateEditText(CCmdUI* pUI);

protected:
    friend class CStatusBar;
    friend class CView;

    CMenu m_Menu;
    UINT m_nAccelerators = 0;
    CString m_strTitle;
    CView* m_pActiveView = nullptr;
    CWnd* m_pClient = nullptr;
    CStatusBar* m_pStatusBar = nullptr;
};

/// The status line of a frame: a wide pane for texts, then panes for the lock keys and the program's own.
class CStatusBar : public CWnd
{
public:
    MESSAGE_MAP;

    ~CStatusBar() override;
    bool Create(CFrameWnd* pFrame);
    /// 0 at the front takes the free width; the texts of the others are resources.
    void SetIndicators(const std::vector<UINT>& ids);
    void SetPaneInfo(int nIndex, UINT nID, UINT nStyle, int nWidth);
    void SetPaneText(int nIndex, const char* szText);
    int CommandToIndex(UINT nID) const;   // -1: none
    RECT GetPaneRect(int nIndex) const;
    void ShowBar(bool bShow);
    bool IsShown() const { return m_bShown; }
    /// Shows the lock keys and what the update handlers of the panes say.
    void UpdatePanes();

private:
    void OnPaint();

    struct Pane
    {
        UINT nID;
        CString strText;
        int nWidth;   // 0: the free width
        bool bOn = true;
    };
    std::vector<Pane> m_Panes;
    CFrameWnd* m_pFrame = nullptr;
    bool m_bShown = true;
};
