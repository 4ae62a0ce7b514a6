#pragma once

#include "wintypes.h"

/// What a pad reports. Axes run from -32767 to 32767, down positive; a button that is down is 0x80.
struct DIJOYSTATE2
{
    LONG lX, lY;     // left stick
    LONG lZ;         // right stick, sideways
    LONG lRx, lRy;   // always 0
    LONG lRz;        // right stick, up and down
    BYTE rgbButtons[128];
};

/// A game pad. All calls succeed; an unplugged pad and one whose window is not active are at rest.
struct IDirectInputDevice8
{
    virtual ~IDirectInputDevice8() = default;
    virtual HRESULT Acquire() = 0;
    virtual HRESULT Poll() = 0;
    virtual HRESULT GetDeviceState(DWORD nBytes, DIJOYSTATE2* pState) = 0;
};

/// Pad 0 is the first controller, or the keyboard while none is attached. Pad 1 is the second controller; null: there is none
/// now. The pads belong to the layer.
IDirectInputDevice8* OpenGamePad(int nIndex);
/// As of the last poll.
bool HasController(int nIndex);
