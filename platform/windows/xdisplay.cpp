// What Qt does not tell of the X display.
#include "application.h"
#include "winkeys.h"

// Xlib has a type of the same name as the layer's record of a window
#define Window XWindow
#include <X11/XKBlib.h>
#undef Window

bool IsLockOn(int nVirtualKey)
{
    const unsigned nMask = nVirtualKey == VK_CAPITAL ? 1 : nVirtualKey == VK_NUMLOCK ? 2 : nVirtualKey == VK_SCROLL ? 4 : 0;
    const auto* pX11 = nMask && qApp ? qApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    unsigned nLights = 0;
    return pX11 && XkbGetIndicatorState(pX11->display(), XkbUseCoreKbd, &nLights) == 0 && nLights & nMask;
}

bool HasXDisplay()
{
    Display* pDisplay = XOpenDisplay(nullptr);
    if (pDisplay)
        XCloseDisplay(pDisplay);
    return pDisplay;
}
