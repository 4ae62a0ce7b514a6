#include "TwUiText.h"

#include "TwUiLoader.h"
#include "TwUiSystem.h"

TwUiText::TwUiText(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_TEXT, hClass, x, y, 100, 30, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE | TwUiSTYLE_DISABLED, pParent);
}

bool TwUiText::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}

intptr_t TwUiText::ProcessMessage(const TwUiMessage* pMessage)
{
    if (pMessage->nMsg == TwUiMSG_LBUTTONDOWN)
        TwUiSystem::s_pPressedWnd = this;
    return TwUiWindow::ProcessMessage(pMessage);
}
