#pragma once

#include "TwUiWindow.h"

class TwUiText : public TwUiWindow
{
public:
    TwUiText() = default;
    TwUiText(int hClass, int x, int y, TwUiWindow* pParent);

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
    intptr_t ProcessMessage(const TwUiMessage* pMessage) override;
};
