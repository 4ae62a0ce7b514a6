#pragma once

#include "TwUiHandle.h"
#include "TwUiWindow.h"
#include "singleton.h"

#include <deque>

class TwUiLayer;
class TwUiLoader;
class TwUiSkin;
class TwUiStore;
class TwUiView;

/// All windows of the 2D interface: their order, the focus, input and messages. It owns the objects that it is initialised with.
class TwUiSystem : public CSingleton<TwUiSystem>
{
public:
    TwUiSystem() = default;
    ~TwUiSystem() override;

    void SetMode(TwUiMode mode) { m_nMode = mode; }   // TwUiMODE_TOOL at first
    TwUiMode GetMode() const { return m_nMode; }
    bool Initialize(TwUiSkin* pSkin, TwUiView* pView, TwUiLoader* pLoader, int nWidth, int nHeight);
    bool InitializeWithStore(TwUiSkin* pSkin, TwUiView* pView, TwUiLoader* pLoader, TwUiStore* pStore, int nWidth, int nHeight);
    bool LoadFile(const char* szPath);

    // Messages
    void PostMessage(TwUiHandle hWnd, int nMsg, intptr_t dwParam1, intptr_t dwParam2);
    intptr_t SendMessage(TwUiHandle hWnd, int nMsg, intptr_t dwParam1, intptr_t dwParam2);
    /// Tells a window, mostly a parent, of something that happened to another one.
    intptr_t NotifyWindow(TwUiHandle hTarget, TwUiHandle hSource, int nMsg, intptr_t dwParam1, intptr_t dwParam2);
    intptr_t DispatchMessage(TwUiMessage* pMessage);
    /// Pointer and keys come in here. Keys go to the focus window.
    intptr_t SendInputMessage(int nMsg, intptr_t dwParam1, intptr_t dwParam2, POINT point);

    // Once a frame
    void Update();
    void RenderAll();

    /// A window that the system knows nothing of; without a parent it is the caller's. null: there is no such type.
    static TwUiWindow* NewWindow(int nType, int hClass, int x, int y, TwUiWindow* pParent);

    // Windows; handle 0: nothing was made
    TwUiHandle CreateWindowByType(int nType, int hClass, int x, int y, TwUiWindow* pParent);
    TwUiHandle CreateWindowFromClass(int hClass, int x, int y);                     // -1, -1: where the class says
    TwUiHandle BuildWindowFromClass(TwUiLayer* pLayer, int hClass, int x, int y);   // takes the new layer over
    bool RegisterWindow(TwUiWindow* pWindow);
    void UnregisterWindow(TwUiWindow* pWindow);
    bool CloseWindow(TwUiHandle hWnd);
    void DestroyWindow(TwUiHandle hWnd);
    void DestroyAllWindows();

    // Focus
    intptr_t SetFocusWindow(TwUiWindow* pWindow);   // null: none
    intptr_t SetFocusByClass(int hClass) { return SetFocusWindow(FindWindowByClass(hClass)); }
    TwUiWindow* GetFocusWindow() const { return s_pFocusWnd; }

    TwUiWindow* FindWindowByClass(int hClass);   // top-level windows and their children
    TwUiWindow* WindowFromPoint(POINT point);    // the pressed window holds the pointer
    void BringToFront(TwUiWindow* pWindow);
    std::vector<TwUiWindow*> CopyWindowList() const { return m_windows; }
    int GetWidth() const { return m_nWidth; }   // of the screen
    int GetHeight() const { return m_nHeight; }

    // Selection of the layout tool
    bool IsSelected(TwUiWindow* pWindow) const;
    bool SelectWindow(TwUiWindow* pWindow);
    bool ToggleSelection(TwUiWindow* pWindow);   // with its children
    void SelectInRect(int nLeft, int nTop, int nRight, int nBottom);
    void MoveSelection(int dx, int dy);   // as the pressed window moved
    void ResizeSelection(int nEdge, int dx, int dy);
    bool ChangeZOrder(TwUiWindow* pWindow, int nCode);
    /// Whether a corner of the second rectangle lies in the first.
    static bool RectsTouch(int nLeft, int nTop, int nRight, int nBottom, int nLeft2, int nTop2, int nRight2, int nBottom2);

    static inline TwUiWindow* s_pFocusWnd = nullptr;
    static inline TwUiWindow* s_pPressedWnd = nullptr;   // holds the pointer

    std::vector<TwUiWindow*> m_windows;     // top-level, the frontmost first
    std::vector<TwUiWindow*> m_selection;   // in the order of selecting; empty it when you destroy windows
    TwUiLoader* pLoader = nullptr;
    TwUiStore* pStore = nullptr;
    TwUiView* pView = nullptr;
    TwUiSkin* pSkin = nullptr;

private:
    void ClearFocus();
    void RemoveFromSelection(TwUiWindow* pWindow);

    TwUiMode m_nMode = TwUiMODE_TOOL;
    std::deque<TwUiMessage> m_messages;
    int m_nWidth = 0, m_nHeight = 0;
};
