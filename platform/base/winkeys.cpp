#include "winkeys.h"

#include <algorithm>
#include <atomic>
#include <iterator>

namespace {

std::atomic<bool> keysDown[256];
std::atomic<bool> placesDown[256];
std::atomic<bool> placesTouched[256];   // pressed since WasKeyDown was asked
std::atomic<char> labels[256];          // by place; 0: as on a US keyboard
std::atomic<bool> inputActive = true;

}

SHORT GetAsyncKeyState(int vk) { return vk >= 0 && vk < 256 && keysDown[vk] ? SHORT(0x8000) : 0; }

bool WasKeyDown(int nPlace) { return nPlace >= 0 && nPlace < 256 && (placesTouched[nPlace].exchange(false) || placesDown[nPlace]); }

void ForgetKeyPresses() { std::fill(std::begin(placesTouched), std::end(placesTouched), false); }

void SetKeyDown(int vk, bool bDown, int nPlace)
{
    if (vk < 0 || vk >= 256 || nPlace < 0 || nPlace >= 256)
        return;
    keysDown[vk] = placesDown[nPlace] = bDown;
    if (bDown)
        placesTouched[nPlace] = true;
}

char GetKeyLabel(char cPlace)
{
    const char cLabel = labels[BYTE(cPlace)];
    return cLabel ? cLabel : cPlace;
}

void SetKeyLabel(char cPlace, char cLabel) { labels[BYTE(cPlace)] = cLabel; }

void SetInputActive(bool bActive)
{
    inputActive = bActive;
    if (bActive)
        return;
    for (int vk = 0; vk < 256; ++vk)
        keysDown[vk] = placesDown[vk] = placesTouched[vk] = false;
}

bool IsInputActive() { return inputActive; }
