#pragma once
#include "toolframe.h"

class QDockWidget;

enum : UINT
{
    /// To the frame. wParam 1: the pane lParam becomes visible and has no window, attach one. 2: the user closes it, 0 refuses.
    XTPWM_DOCKINGPANE_NOTIFY = 35302,
};
enum
{
    PANE_SHOWING = 1,
    PANE_CLOSING = 2
};
enum
{
    DOCK_LEFT,
    DOCK_RIGHT,
    DOCK_TOP,
    DOCK_BOTTOM
};

/// A pane of a main frame: docked, tabbed with others, floating or closed.
class CDockingPane
{
public:
    UINT GetID() const { return m_nID; }
    void SetTitle(const char* szTitle);
    CString GetTitle() const;
    /// Moves the window into the pane. Its parent and owner stay as they were created.
    void Attach(CWnd* pWnd);
    CWnd* GetWindow() const { return CWnd::FromHandle(m_hWnd); }
    bool IsClosed() const;
    bool IsFloating() const;
    void Float(bool bFloat);

private:
    friend class CXTPDockingPaneManager;
    CDockingPane() = default;

    UINT m_nID = 0;
    HWND m_hWnd = nullptr;
    SIZE m_Size = {0, 0};
    int m_nSide = 0;
    bool m_bAtFrame = false;   // docked to the frame itself, not to a pane
    QDockWidget* m_pDock = nullptr;
};

/// The panes around a main frame's client view, and their layout in the program's settings.
class CXTPDockingPaneManager
{
public:
    CXTPDockingPaneManager() = default;
    ~CXTPDockingPaneManager();
    CXTPDockingPaneManager(const CXTPDockingPaneManager&) = delete;
    CXTPDockingPaneManager& operator=(const CXTPDockingPaneManager&) = delete;

    bool Install(CToolFrame* pFrame);
    bool IsInstalled() const { return m_pFrame != nullptr; }

    /// At one side of the frame or of the neighbour. The manager owns the pane.
    CDockingPane* CreatePane(UINT nID, SIZE size, int nSide, CDockingPane* pNeighbour = nullptr);
    void AttachPane(CDockingPane* pPane, CDockingPane* pOnto);   // as a tab
    void ShowPane(UINT nID);
    void ClosePane(UINT nID);
    bool IsPaneClosed(UINT nID) const;
    bool IsPaneCovered(UINT nID) const;   // another tab is shown in its place
    CDockingPane* FindPane(UINT nID) const;
    const std::vector<std::unique_ptr<CDockingPane>>& GetPanes() const { return m_Panes; }
    /// Pictures of the strip go to the panes in the order of their ids.
    void SetIcons(UINT nImageRes, const UINT* pIDs, int nCount);

    void SaveLayout(const char* szName);
    bool LoadLayout(const char* szName);   // and applies it; false: none is stored

    /// Gives the panes their sizes and asks for the windows of those that are visible.
    void Layout();
    /// Gives the tabs their pictures, which take the place of the texts where there is no room for all.
    void ShowTabIcons();

private:
    friend class CToolFrame;
    friend class PaneDock;
    void ShareCorners();
    void ApplySizes();
    void MakeRoom(const CDockingPane& pane);
    void RequestWindows();
    void ReleaseFocus();

    CToolFrame* m_pFrame = nullptr;
    std::vector<std::unique_ptr<CDockingPane>> m_Panes;
    bool m_bLaidOut = false;
    bool m_bRestored = false;   // places and sizes come from the settings
};
