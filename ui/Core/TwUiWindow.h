#pragma once

#include "TwUiTypes.h"

#include <string>
#include <vector>

/// An element of the 2D interface: a layer or a control. Positions are pixels of the screen, also those of children. A window
/// owns its children; the first one lies lowest.
class TwUiWindow
{
public:
    TwUiWindow() = default;
    virtual ~TwUiWindow();
    TwUiWindow(const TwUiWindow&) = delete;
    TwUiWindow& operator=(const TwUiWindow&) = delete;

    virtual intptr_t ProcessMessage(const TwUiMessage* pMessage);
    virtual void Update();
    virtual void Render();
    /// Drags a TwUiEdge to the point.
    virtual void ResizeEdge(int nEdge, int x, int y);
    virtual int GetStateFontAttr() const;

    /// Sets the window up; looks, text and fonts come from its class, where the loader knows it.
    bool Create(int nType, int hClass, int x, int y, int nWidth, int nHeight, DWORD dwStyle, TwUiWindow* pParent);
    TwUiHandle GetHWnd() const { return m_hWnd; }
    bool IsWindow() const;
    bool TakesKeys() const;   // as the player sees it

    void SetStyle(DWORD dwMask, bool bOn);   // a single bit
    void SetText(const char* szText);        // null: none
    /// The text of the view's text table; an id that it lacks changes nothing. -1: no text.
    void SetTextID(int nID);
    /// Stores the three as they are.
    void SetLabel(int nTextID, const char* szText, intptr_t nValue);

    void Post(int nMsg, intptr_t dwParam1, intptr_t dwParam2);
    intptr_t Send(int nMsg, intptr_t dwParam1, intptr_t dwParam2);

    /// Children move along; the window stays inside its parent unless it has TwUiSTYLE_NOCLAMP.
    void SetRect(int x, int y, int nWidth, int nHeight);
    void SetPos(int x, int y) { SetRect(x, y, m_nWidth, m_nHeight); }
    /// Where a window of that size comes to stand that is put at (x, y): its parent may keep it inside.
    POINT KeepInside(int x, int y, int nWidth, int nHeight) const;
    TwUiWindow* ChildFromPoint(POINT point);   // itself where no child is, null outside

    TwUiWindow* FindChildByClass(int hClass);   // 0: the first child
    TwUiWindow* FindByClass(int hClass);        // may answer itself
    void FocusChild(int hClass);

    // Both throw TwUiException for a child that is there already, or no window.
    void AddChild(TwUiWindow* pChild);
    void RemoveChild(TwUiWindow* pChild);
    std::vector<TwUiWindow*> CopyChildList() const { return m_children; }

    /// nCode: 0 first, 1 earlier, 2 later, 3 last. false: refused.
    bool ChangeChildOrder(TwUiWindow* pChild, int nCode);
    bool MoveChildFirst(TwUiWindow* pChild);
    bool MoveChildEarlier(TwUiWindow* pChild);
    bool MoveChildLater(TwUiWindow* pChild);
    bool MoveChildLast(TwUiWindow* pChild);

    int GetUVState() const;   // a TwUiState
    int GetStateUV() const { return m_nUV[GetUVState()]; }
    int GetStateBlock() const { return m_nBlock[GetUVState()]; }

    TwUiHandle m_hWnd = 0;
    int m_hClass = 0;
    int m_nType = TwUiTYPE_LAYER;
    int m_nX = 0, m_nY = 0, m_nWidth = 0, m_nHeight = 0;
    std::vector<TwUiWindow*> m_children;
    std::vector<TwUiWindow*> m_groupChildren;   // those with TwUiSTYLE_GROUP
    TwUiWindow* m_pParent = nullptr;
    TwUiHandle m_hParent = 0;
    DWORD m_dwStyle = 0;
    bool m_bMoving = false;
    int m_nDragX = 0, m_nDragY = 0;   // pointer offset while moving or resizing
    int m_nResizeEdge = TwUiEDGE_NONE;
    int m_nTextID = -1;
    char* m_pszText = nullptr;   // set through SetText
    int m_nFontAttr[TwUiSTATE_COUNT] = {-1, -1, -1};
    int m_nTextPosX = 0, m_nTextPosY = 0;
    int m_nImageMode = 0;   // 0 plain frame, 1 UV picture, 2 block, 3 picture file
    int m_nUV[TwUiSTATE_COUNT] = {-1, -1, -1};
    int m_nBlock[TwUiSTATE_COUNT] = {-1, -1, -1};
    float m_color[4] = {1, 1, 1, 1};
    intptr_t m_nUserValue = 0;               // the program's own
    TwUiWindow* m_pFocusPartner = nullptr;   // while that one has the focus, this one looks focused too

private:
    void OnPress(const TwUiMessage& message);
    void OnRelease(const TwUiMessage& message);
    void OnPointerMove(const TwUiMessage& message);
    void OnClose(const TwUiMessage& message);
    void CheckGroup(const TwUiMessage& message);

    std::string m_Text;   // behind m_pszText
};

/// Puts a window at the front of a list: behind those that are pinned to the front, unless it is pinned there itself.
void TwUiInsertAtFront(std::vector<TwUiWindow*>& list, TwUiWindow* pWindow);
