#pragma once

#include "QmMenuManager.h"
#include "TwUiTypes.h"

class TwUiListBox;
class TwUiWindow;

enum MENU_KEY
{
    KEY_CONFIRM = 0,
    KEY_BACK = 1,
    KEY_UP = 6,
    KEY_DOWN = 7,
    KEY_LEFT = 8,
    KEY_RIGHT = 9
};

/// A page of the menus: a window of its layout file, and what its keys and buttons lead to.
class CQmMenuScreen
{
public:
    explicit CQmMenuScreen(int nScreenID) : m_nScreenID(nScreenID) {}
    virtual ~CQmMenuScreen();
    CQmMenuScreen(const CQmMenuScreen&) = delete;
    CQmMenuScreen& operator=(const CQmMenuScreen&) = delete;

    virtual void Update() {}   // once a frame
    /// A question of this screen was answered. What had the focus gets it back, unless the answer is yes.
    virtual void OnMessageBox(int nType, TwUiHandle hFocusWindow, int nAnswer);
    virtual void SetParam(int /* n */) {}   // where the player came from: the control that leads there gets the focus

    // From a control of the screen; keys also from its layer.
    virtual void OnClick(TwUiWindow& button) { OnKey(button, KEY_CONFIRM); }   // a button that the layout added to a page
    virtual void OnKey(TwUiWindow& /* from */, int /* nKey */) {}

    /// From one frame to the next a page leads on once, and not past its own question: what is pressed after that was meant for the
    /// page that follows.
    bool HasLedOn() const { return m_bHasLedOn; }
    void BeginFrame() { m_bHasAsked = m_bHasLedOn = false; }

    int GetScreenID() const { return m_nScreenID; }
    void TakeFocus();   // where it was last
    bool HasFocus() const;
    void NameLayout(const char* szFile) const;   // which is damaged, above what is left of the page

protected:
    virtual void OnYes(int /* nType */, TwUiWindow* /* pAsked */) {}

    /// A window that takes input and gets the focus; empty when no layout file describes the class.
    TwUiHandle CreateLayer(int hLayer);
    static void DestroyWindow(TwUiHandle& hWindow);
    void Push(int nCommand, intptr_t dwParam1 = 0);
    void Ask(int nType, const TwUiWindow& from);

    // Controls by their class; those that the layout lacks are ignored.
    TwUiWindow* FindControl(int hClass) const;
    bool CanFocus(int hClass) const;
    void FocusControl(int hClass);
    void SetControlText(int hClass, const char* szText) const;
    /// While two players have no controller, that control says so in place of its own text. Controllers come and go: once a frame.
    void TellMissingController(int hClass) const;
    void AddToList(int hList, const char* szText, int nData) const;
    void FillList(int hList, const char* szName, int nCount) const;   // "NAME1" ...

    /// Moves the focus among controls with consecutive classes; it stops at the ends.
    void StepFocus(const TwUiWindow& from, int nKey, int hFirst, int nCount);

    const int m_nScreenID;
    TwUiHandle m_hWindow = 0;

private:
    int m_hFocused = 0;   // class of the control that had the focus last; 0: the layout's first one
    bool m_bHasAsked = false, m_bHasLedOn = false;
};

/// Shows a picture for a time, in updates, and then goes on.
class CQmMenuTimedScreen : public CQmMenuScreen
{
public:
    CQmMenuTimedScreen(int nScreenID, int hLayer, int nUpdates, int nNextCommand);
    void Update() override;

private:
    const int m_nEnd;   // on the interface's clock
    bool m_bDone = false;
    const int m_nNextCommand;
};

/// A page to read, with at most one list. Confirm and back lead on.
class CQmMenuPage : public CQmMenuScreen
{
public:
    struct List
    {
        int hClass = 0;
        const char* szName = "";
        int nCount = 0;
    };

    CQmMenuPage(int nScreenID, int hLayer, int nConfirmCommand, int nBackCommand, const List& list);
    CQmMenuPage(int nScreenID, int hLayer, int nConfirmCommand, int nBackCommand)
        : CQmMenuPage(nScreenID, hLayer, nConfirmCommand, nBackCommand, List())
    {}
    void OnKey(TwUiWindow& from, int nKey) override;

private:
    const int m_nConfirmCommand, m_nBackCommand;
};
