#pragma once

#include "TwUiWindow.h"

/// The top-level window of a screen.
class TwUiLayer : public TwUiWindow
{
public:
    TwUiLayer() = default;
    TwUiLayer(int hClass, int x, int y, TwUiWindow* pParent);

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
};
