#pragma once

#include "TwUiTypes.h"

class TwUiWindow;

/// A drag and drop under way.
struct TwUiDragInfo
{
    bool bActive = false;
    TwUiHandle hSource = 0;
    int hSourceClass = 0;
    TwUiHandle hTarget = 0;   // 0: dropped outside every window
    int hTargetClass = 0;
    TwUiMessage msgDown{};
    TwUiMessage msgDrop{};
    intptr_t dwData1 = 0;   // the skin's own values
    intptr_t dwData2 = 0;
};

/// Decides how the pointer moves and resizes windows and what it drags. This one moves top-level windows and nothing else.
class TwUiSkin
{
public:
    virtual ~TwUiSkin() = default;

    virtual bool FilterMessage(const TwUiMessage* pMessage);   // true: nobody else gets it
    virtual bool BeginDrag(TwUiWindow* pWindow, const TwUiMessage* pMessage, intptr_t* pData1, intptr_t* pData2);
    virtual bool UpdateDrag(TwUiWindow* pWindow, const TwUiMessage* pMessage);
    virtual void Drop(TwUiWindow* pWindow, const TwUiMessage* pMessage);   // null: outside every window
    virtual bool CanMove(TwUiWindow* pWindow, int x, int y);
    virtual int HitEdge(TwUiWindow* pWindow, int x, int y);   // a TwUiEdge
    virtual int GetTime();                                    // stamps messages

    TwUiDragInfo m_Drag;
};
