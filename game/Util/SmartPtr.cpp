#include "SmartPtr.h"

#include "twdiagnostics.h"

namespace {
constexpr int slotMask = 0xffff;
constexpr int generation = 0x10000;

// A free slot's handle keeps the generation above the next free slot's number.
CSmartPtr FreeSlot(int nGenerations, int nNext) { return {(nGenerations & ~slotMask) | nNext, nullptr}; }
}

CSmartPtrList::CSmartPtrList(int nReserved) : m_SmartPtrList(nReserved) { Reset(); }

CSmartPtr& CSmartPtrList::Register(void* pObject)
{
    TwAssert(pObject != nullptr, "pInstance");
    if (nFreeHead >= GetSize())
        m_SmartPtrList.push_back(FreeSlot(0, nFreeHead + 1));
    const int slot = nFreeHead;
    CSmartPtr& ptr = m_SmartPtrList[slot];
    nFreeHead = ptr.nHandle & slotMask;
    ptr.nHandle = int((unsigned(ptr.nHandle) & ~unsigned(slotMask)) + generation) | slot;
    ptr.pObject = pObject;
    nCount++;
    return ptr;
}

void CSmartPtrList::Unregister(int nHandle)
{
    const int slot = nHandle & slotMask;
    if (!TwAssert(slot < GetSize() && m_SmartPtrList[slot].pObject && m_SmartPtrList[slot].nHandle == nHandle,
                  "nHandle == m_SmartPtrList[ nHandle & 0xffff ].GetHandle()"))
        return;
    m_SmartPtrList[slot] = FreeSlot(nHandle, nFreeHead);
    nFreeHead = slot;
    if (--nCount <= 0)
        Reset();
}

void CSmartPtrList::Reset()
{
    for (int slot = 0; slot < GetSize(); slot++)
        m_SmartPtrList[slot] = FreeSlot(0, slot + 1);
    nFreeHead = 0;
    nCount = 0;
}
