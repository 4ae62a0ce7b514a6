// What Qt does not tell of the X display.
#include "application.h"
#include "winkeys.h"

// Xlib has a type of the same name as the layer's record of a window
#define Window XWindow
#include <X11/XKBlib.h>
#undef Window

/// Null: there is none. Qt has the interface for pictures without a screen, too.
static Display* GetDisplay()
{
    const auto* pX11 = qApp ? qApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return pX11 ? pX11->display() : nullptr;
}

bool IsLockOn(int nVirtualKey)
{
    const unsigned nMask = nVirtualKey == VK_CAPITAL ? 1 : nVirtualKey == VK_NUMLOCK ? 2 : nVirtualKey == VK_SCROLL ? 4 : 0;
    Display* pDisplay = nMask ? GetDisplay() : nullptr;
    unsigned nLights = 0;
    return pDisplay && XkbGetIndicatorState(pDisplay, XkbUseCoreKbd, &nLights) == 0 && nLights & nMask;
}

void ReadKeyLabels()
{
    Display* pDisplay = GetDisplay();
    XkbStateRec state;
    if (!pDisplay || XkbGetState(pDisplay, XkbUseCoreKbd, &state) != 0)
        return;
    XkbDescPtr pKeys = XkbGetMap(pDisplay, XkbKeyTypesMask | XkbKeySymsMask, XkbUseCoreKbd);
    if (!pKeys)
        return;
    for (int nKey = pKeys->min_key_code; nKey <= pKeys->max_key_code; ++nKey) {
        const UINT nPlace = KeyFromPlace(quint32(nKey));
        const int nLayouts = XkbKeyNumGroups(pKeys, nKey);
        if (nPlace < 'A' || nPlace > 'Z' || nLayouts == 0)
            continue;
        const KeySym nSign = XkbKeySymEntry(pKeys, nKey, 0, state.group % nLayouts);
        const bool bLatin = nSign > ' ' && nSign < 127;   // other keyboards have the US letters too
        SetKeyLabel(char(nPlace), bLatin ? char(toupper(int(nSign))) : char(nPlace));
    }
    XkbFreeKeyboard(pKeys, 0, True);
}

bool HasXDisplay()
{
    Display* pDisplay = XOpenDisplay(nullptr);
    if (pDisplay)
        XCloseDisplay(pDisplay);
    return pDisplay;
}
