#include "TwUiSkin.h"

#include "TwUiWindow.h"

bool TwUiSkin::FilterMessage(const TwUiMessage*) { return false; }

bool TwUiSkin::BeginDrag(TwUiWindow*, const TwUiMessage*, intptr_t*, intptr_t*) { return false; }

bool TwUiSkin::UpdateDrag(TwUiWindow*, const TwUiMessage* pMessage)
{
    constexpr int nDragDelay = 100;
    if (!m_Drag.hSource && !m_Drag.hSourceClass)
        return false;
    return m_Drag.bActive || pMessage->dwTime - m_Drag.msgDown.dwTime >= nDragDelay;
}

void TwUiSkin::Drop(TwUiWindow*, const TwUiMessage*) {}

bool TwUiSkin::CanMove(TwUiWindow* pWindow, int, int) { return (pWindow->m_dwStyle & TwUiSTYLE_MOVABLE) && !pWindow->m_pParent; }

int TwUiSkin::HitEdge(TwUiWindow*, int, int) { return -1; }

int TwUiSkin::GetTime() { return 0; }
