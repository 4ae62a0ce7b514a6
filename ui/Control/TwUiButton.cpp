/*
 * Turns a press and release on the same button, or the confirm key, into a click that is reported
 * to the parent.
 */
#include "TwUiButton.h"

#include "TwUiKeys.h"
#include "TwUiLoader.h"
#include "TwUiSystem.h"

TwUiButton::TwUiButton(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_BUTTON, hClass, x, y, 100, 30, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE, pParent);
}

bool TwUiButton::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    m_nGroup = item.nGroup;
    m_bChecked = item.nCheck != 0;
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}

intptr_t TwUiButton::ProcessMessage(const TwUiMessage* pMessage)
{
    // Copied while the object surely exists: a click handler may destroy it, and m_hWnd with it.
    const TwUiHandle hWnd = m_hWnd;
    switch (pMessage->nMsg) {
    case TwUiMSG_LBUTTONDOWN:
        TwUiSystem::s_pPressedWnd = this;
        break;
    case TwUiMSG_LBUTTONUP:
        // A release counts only if the press began on this button, so dragging onto it from
        // elsewhere does nothing.
        if (TwUiSystem::s_pPressedWnd == this)
            Click();
        break;
    case TwUiMSG_KEY:
        if (TwUiGetKey(pMessage->dwParam2) == TwUiKEY_CONFIRM)
            Click();
        else
            TwUiSystem::GetInstance()->NotifyWindow(m_hParent, m_hWnd, TwUiMSG_KEY, 0, pMessage->dwParam2);
        break;
    }
    // Who was told of the click may have closed the window.
    return TwUiIsWindow(hWnd) ? TwUiWindow::ProcessMessage(pMessage) : 0;
}

void TwUiButton::Click()
{
    TwUiSystem* pSystem = TwUiSystem::GetInstance();
    TwUiSystem::s_pPressedWnd = nullptr;
    // An unchecked button in mode 1 first has the parent settle the group, then reports the click.
    // One already checked returns without a notice, as do modes other than 0 and 1.
    if (m_nMode == 1 && !m_bChecked)
        pSystem->SendMessage(m_hParent, TwUiMSG_CHECKGROUP, m_hWnd, m_nGroup);
    else if (m_nMode != 0)
        return;
    pSystem->NotifyWindow(m_hParent, m_hWnd, TwUiMSG_CLICKED, 0, 0);
}
