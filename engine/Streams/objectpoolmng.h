#pragma once

#include "wintypes.h"

#include <memory>
#include <vector>

/// Objects made in advance and handed out by handle: the entry's index in the low 16 bits and, above, a generation that
/// grows when the entry is given back, so that an old handle never names a new use.
template <class T>
class CObjectPoolMng
{
public:
    explicit CObjectPoolMng(int nSize)
    {
        for (int i = 0; i < nSize; ++i)
            AddEntry();
    }

    int Alloc()
    {
        if (m_Free.empty())
            AddEntry();
        const int nIndex = m_Free.back();
        m_Free.pop_back();
        return m_Handles[nIndex];
    }

    /// A handle that is not in use is ignored.
    void Free(int nHandle)
    {
        const int nIndex = nHandle & 0xFFFF;
        if (GetUsedCount() == 0 || nIndex >= GetSize() || m_Handles[nIndex] != nHandle)
            return;
        m_Handles[nIndex] = int((DWORD(nHandle) + 0x10000) & 0x7FFFFFFF);   // negative numbers are no handles
        m_Free.push_back(nIndex);
    }

    int GetHandle(int nIndex) const { return m_Handles[nIndex]; }
    T* GetObject(int nIndex) const { return m_Objects[nIndex].get(); }
    int GetSize() const { return int(m_Objects.size()); }
    int GetUsedCount() const { return GetSize() - int(m_Free.size()); }

private:
    void AddEntry()
    {
        const int nIndex = GetSize();
        m_Objects.push_back(std::make_unique<T>());
        m_Handles.push_back(nIndex);
        m_Free.push_back(nIndex);
    }

    std::vector<std::unique_ptr<T>> m_Objects;
    std::vector<int> m_Handles;
    std::vector<int> m_Free;
};
