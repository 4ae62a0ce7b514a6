#include "winkeys.h"

#include <atomic>

namespace {

std::atomic<bool> keysDown[256];
std::atomic<bool> keysTouched[256];   // pressed since WasKeyDown was asked
std::atomic<bool> inputActive = true;

}

SHORT GetAsyncKeyState(int vk) { return vk >= 0 && vk < 256 && keysDown[vk] ? SHORT(0x8000) : 0; }

bool WasKeyDown(int vk) { return vk >= 0 && vk < 256 && (keysTouched[vk].exchange(false) || keysDown[vk]); }

void SetKeyDown(int vk, bool bDown)
{
    if (vk < 0 || vk >= 256)
        return;
    keysDown[vk] = bDown;
    if (bDown)
        keysTouched[vk] = true;
}

void SetInputActive(bool bActive)
{
    inputActive = bActive;
    if (bActive)
        return;
    for (int vk = 0; vk < 256; ++vk)
        keysDown[vk] = keysTouched[vk] = false;
}

bool IsInputActive() { return inputActive; }
