#pragma once

#include "TwUiWindow.h"

/// A push button, or in mode 1 a check button: of a group one is checked.
class TwUiButton : public TwUiWindow
{
public:
    TwUiButton() = default;
    TwUiButton(int hClass, int x, int y, TwUiWindow* pParent);

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
    intptr_t ProcessMessage(const TwUiMessage* pMessage) override;
    void Click();

    int m_nMode = 0;
    bool m_bChecked = false;
    int m_nGroup = -1;
};
