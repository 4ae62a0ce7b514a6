#include "winkeys.h"

#include <atomic>

namespace {

std::atomic<bool> keysDown[256];
std::atomic<bool> inputActive = true;

}

SHORT GetAsyncKeyState(int vk) { return vk >= 0 && vk < 256 && keysDown[vk] ? SHORT(0x8000) : 0; }

void SetKeyDown(int vk, bool down)
{
    if (vk >= 0 && vk < 256)
        keysDown[vk] = down;
}

void SetInputActive(bool active)
{
    inputActive = active;
    if (active)
        return;
    for (auto& down : keysDown)
        down = false;
}

bool IsInputActive() { return inputActive; }
