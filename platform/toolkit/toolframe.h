#pragma once
#include "mfc.h"

class CToolFrame;
class CXTPDockingPaneManager;
class QMenu;
class QObject;
class QToolBar;

enum : UINT
{
    ID_VIEW_PANES = 35003,   // this entry of a menu becomes one row for each pane, which brings it back or closes it
};

/// One tool bar: buttons of commands, and controls in place of some of them.
class CToolBar
{
public:
    CToolBar(CToolFrame* pFrame, UINT nID, const char* szTitle);
    ~CToolBar();
    CToolBar(const CToolBar&) = delete;
    CToolBar& operator=(const CToolBar&) = delete;

    void SetButtonSize(int nPixels);
    /// Shows the command's text beside its picture.
    void ShowCaption(UINT nID);
    /// Puts a control in the place of the command's button. The frame stays its parent and owns the object.
    void HostControl(UINT nID, CWnd* pControl, int nWidth, int nHeight);

    UINT GetID() const { return m_nID; }
    CString GetTitle() const { return m_strTitle; }
    bool IsVisible() const;
    void Show(bool bShow);
    RECT GetButtonRect(UINT nID) const;   // on the screen

    // For the customise sheet
    int GetButtonSize() const { return m_nButtonSize; }
    std::vector<UINT> GetCommands() const;   // 0: separator
    void SetCommands(const std::vector<UINT>& commands);

private:
    friend class CCommandBars;
    struct Button;

    Button* FindButton(UINT nID) const;
    void AddButton(UINT nID);
    void Update();

    CToolFrame* m_pFrame;
    UINT m_nID;
    CString m_strTitle;
    int m_nButtonSize = 16;
    std::vector<std::unique_ptr<Button>> m_Buttons;
    QToolBar* m_pBar;
};

/// Menu bar and tool bars of a frame.
class CCommandBars
{
public:
    explicit CCommandBars(CToolFrame* pFrame);
    ~CCommandBars();
    CCommandBars(const CCommandBars&) = delete;
    CCommandBars& operator=(const CCommandBars&) = delete;

    bool SetMenuBar(const char* szTitle, UINT nMenu);   // false: there is no such resource
    /// Docked at the top in a row of its own; null on failure. The frame owns it.
    CToolBar* AddToolBar(UINT nToolBar, const char* szTitle);
    void DockRightOf(CToolBar* pBar, CToolBar* pLeft);
    void Remove(CToolBar* pBar);
    /// Leaves a command out of the menu bar's popups until they are expanded by their last entry.
    void HideCommand(UINT nID);

    // Places and sizes of the bars in the program's settings
    void SaveState(const char* szSection);
    bool LoadState(const char* szSection);

    const std::vector<std::unique_ptr<CToolBar>>& GetToolBars() const { return m_Bars; }
    void UpdateBars();
    /// Opens the popup with that mnemonic; 0: the first.
    bool OpenMenu(UINT nCharacter);
    /// Lets the user show, hide and change the bars.
    void Customize();

private:
    void FillPopup(QMenu* pPopup, const CMenu& menu, bool bExpanded);
    void AddMenuCommand(QMenu* pPopup, const CMenu::Item& item);

    CToolFrame* m_pFrame;
    std::vector<std::unique_ptr<CToolBar>> m_Bars;
    std::vector<UINT> m_Hidden;
    std::unique_ptr<QObject> m_pStatusTips;
};

/// Main frame of a tool: it offers commands to its bars, shows and hides them, and opens their customise sheet by itself.
class CToolFrame : public CFrameWnd
{
public:
    MESSAGE_MAP;

    CToolFrame();
    ~CToolFrame() override;
    CCommandBars& GetCommandBars() { return *m_pBars; }
    CXTPDockingPaneManager* GetPaneManager() const { return m_pPanes; }   // null until one is installed

    LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam) override;
    void RecalcLayout() override;
    void UpdateBars() override;
    bool TranslateFrameKey(MSG* pMsg) override;

private:
    friend class CXTPDockingPaneManager;
    void OnViewToolBar();
    void OnUpdateViewToolBar(CCmdUI* pUI);
    void OnViewStatusBar();
    void OnUpdateViewStatusBar(CCmdUI* pUI);
    void OnCustomize() { m_pBars->Customize(); }
    void OnSysChar(UINT nCharacter, UINT nRepeat, UINT nFlags);
    LRESULT OnPanesChanged(WPARAM, LPARAM);

    std::unique_ptr<CCommandBars> m_pBars;
    CXTPDockingPaneManager* m_pPanes = nullptr;
};
