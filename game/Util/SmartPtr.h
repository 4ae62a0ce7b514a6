#pragma once

#include <vector>

/// Names an object of a pool. It may outlive the object: look it up with ToObject, ToUnit or ToTroop at each use.
struct CSmartPtr
{
    int nHandle = 0;   // slot in the low 16 bits, generation in the high ones
    void* pObject = nullptr;

    bool operator==(const CSmartPtr&) const = default;
    explicit operator bool() const { return pObject != nullptr; }
};

/// A pool that hands out the pairs by which objects refer to each other. It does not own the objects.
class CSmartPtrList
{
public:
    explicit CSmartPtrList(int nReserved);

    CSmartPtr& Register(void* pObject);
    void Unregister(int nHandle);
    CSmartPtr GetAt(int i) const { return m_SmartPtrList[i]; }   // null pointer: a free slot
    int GetSize() const { return int(m_SmartPtrList.size()); }   // slots, free ones too
    void Reset();

    /// The object, or null when it has been deleted.
    void* Find(const CSmartPtr& ptr) const
    {
        const unsigned nSlot = ptr.nHandle & 0xffff;
        return nSlot < m_SmartPtrList.size() && m_SmartPtrList[nSlot] == ptr ? ptr.pObject : nullptr;
    }

    /// By the handle alone, which takes a quarter of a pair's room.
    void* Find(int nHandle) const
    {
        const unsigned nSlot = nHandle & 0xffff;
        return nSlot < m_SmartPtrList.size() && m_SmartPtrList[nSlot].nHandle == nHandle ? m_SmartPtrList[nSlot].pObject : nullptr;
    }

    /// Calls the function with the objects that exist when it starts; they may delete themselves and each other.
    template <class T, class Function>
    void ForEach(Function function) const
    {
        int nEnd = GetSize();
        while (nEnd > 0 && !m_SmartPtrList[nEnd - 1].pObject)   // free slots: how many there are depends on the stages before
            --nEnd;
        for (int i = 0; i < nEnd; ++i)
            if (void* pObject = m_SmartPtrList[i].pObject)
                function(*static_cast<T*>(pObject));
    }

private:
    int nCount = 0;
    int nFreeHead = 0;
    std::vector<CSmartPtr> m_SmartPtrList;   // a free slot's handle has the next free slot in place of its own
};
