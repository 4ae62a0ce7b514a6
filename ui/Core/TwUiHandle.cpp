#include "TwUiHandle.h"

#include "twdiagnostics.h"

#include <vector>

namespace {

/// A handle is the generation in the high half, and slot + 1 in the low one.
struct Slot
{
    DWORD nGeneration = 0;
    bool bUsed = false;
    TwUiDesc desc;
};
std::vector<Slot> TwUi_descVector;
std::vector<size_t> s_FreeSlots;

Slot* FindSlot(TwUiHandle hWnd)
{
    const size_t nSlot = DWORD(hWnd) - 1u;
    if (nSlot >= TwUi_descVector.size())
        return nullptr;
    Slot& slot = TwUi_descVector[nSlot];
    return slot.bUsed && slot.nGeneration == DWORD(hWnd >> 32) ? &slot : nullptr;
}

}

TwUiHandle TwUiCreateHandle(TwUiWindow* pWindow, int hClass, TwUiHandle hParent)
{
    if (s_FreeSlots.empty()) {
        s_FreeSlots.push_back(TwUi_descVector.size());
        TwUi_descVector.emplace_back();
    }
    const size_t nSlot = s_FreeSlots.back();
    s_FreeSlots.pop_back();
    Slot& slot = TwUi_descVector[nSlot];
    slot.bUsed = true;
    slot.desc = {hClass, hParent, pWindow, TwUiGetWindow(hParent)};
    return TwUiHandle(slot.nGeneration) << 32 | TwUiHandle(nSlot + 1);
}

void TwUiDestroyHandle(TwUiHandle hWnd)
{
    Slot* pSlot = FindSlot(hWnd);
    if (!pSlot)
        return;
    pSlot->bUsed = false;
    pSlot->nGeneration = (pSlot->nGeneration + 1) & 0x7FFFFFFF;
    s_FreeSlots.push_back(size_t(pSlot - TwUi_descVector.data()));
}

TwUiWindow* TwUiGetWindow(TwUiHandle hWnd)
{
    const Slot* pSlot = FindSlot(hWnd);
    return pSlot && pSlot->desc.hClass ? pSlot->desc.pWindow : nullptr;
}

bool TwUiIsWindow(TwUiHandle hWnd) { return TwUiGetWindow(hWnd) != nullptr; }

int TwUiGetClassID(TwUiHandle hWnd)
{
    const Slot* pSlot = FindSlot(hWnd);
    return pSlot ? pSlot->desc.hClass : 0;
}

void TwUiCheckHandles() { TwAssert(s_FreeSlots.size() == TwUi_descVector.size(), "TwUi_descVector.size() == 0"); }
