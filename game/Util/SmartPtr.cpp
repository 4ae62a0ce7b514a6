/*
 * Keeps a pool of object slots whose free ones form a list that runs through their own handles,
 * from nFreeHead on. Register takes the head, adding a slot when the list has run past the end,
 * and raises the slot's generation by one; Unregister puts the slot back at the head. When the
 * last object leaves, Reset links all slots in order again.
 */
#include "SmartPtr.h"

#include "twdiagnostics.h"

namespace {
constexpr int SLOT_MASK = 0xffff;
constexpr int GENERATION = 0x10000;

// A free slot's handle keeps the generation above the next free slot's number.
CSmartPtr FreeSlot(int nGenerations, int nNext) { return {(nGenerations & ~SLOT_MASK) | nNext, nullptr}; }
}

CSmartPtrList::CSmartPtrList(int nReserved) : m_SmartPtrList(nReserved) { Reset(); }

CSmartPtr& CSmartPtrList::Register(void* pObject)
{
    TwAssert(pObject != nullptr, "pInstance");
    if (nFreeHead >= GetSize())
        m_SmartPtrList.push_back(FreeSlot(0, nFreeHead + 1));
    const int nSlot = nFreeHead;
    CSmartPtr& ptr = m_SmartPtrList[nSlot];
    nFreeHead = ptr.nHandle & SLOT_MASK;
    // Slot 3, free with generation 0 and slot 4 next, goes from 0x00004 to 0x10003. The sum is
    // unsigned so that the highest generation wraps round.
    ptr.nHandle = int((unsigned(ptr.nHandle) & ~unsigned(SLOT_MASK)) + GENERATION) | nSlot;
    ptr.pObject = pObject;
    ++nCount;
    return ptr;
}

void CSmartPtrList::Unregister(int nHandle)
{
    const int nSlot = nHandle & SLOT_MASK;
    if (!TwAssert(nSlot < GetSize() && m_SmartPtrList[nSlot].pObject && m_SmartPtrList[nSlot].nHandle == nHandle,
                  "nHandle == m_SmartPtrList[ nHandle & 0xffff ].GetHandle()"))
        return;
    m_SmartPtrList[nSlot] = FreeSlot(nHandle, nFreeHead);
    nFreeHead = nSlot;
    if (--nCount <= 0)
        Reset();
}

void CSmartPtrList::Reset()
{
    for (int nSlot = 0; nSlot < GetSize(); ++nSlot)
        m_SmartPtrList[nSlot] = FreeSlot(0, nSlot + 1);
    nFreeHead = 0;
    nCount = 0;
}
