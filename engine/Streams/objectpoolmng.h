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
    explicit CObjectPoolMng(int size)
    {
        for (int i = 0; i < size; ++i)
            AddEntry();
    }

    int Alloc()
    {
        if (m_Free.empty())
            AddEntry();
        const int index = m_Free.back();
        m_Free.pop_back();
        return m_Handles[index];
    }

    /// A handle that is not in use is ignored.
    void Free(int handle)
    {
        const int index = handle & 0xFFFF;
        if (GetUsedCount() == 0 || index >= GetSize() || m_Handles[index] != handle)
            return;
        m_Handles[index] = int((DWORD(handle) + 0x10000) & 0x7FFFFFFF);   // negative numbers are no handles
        m_Free.push_back(index);
    }

    int GetHandle(int index) const { return m_Handles[index]; }
    T* GetObject(int index) const { return m_Objects[index].get(); }
    int GetSize() const { return int(m_Objects.size()); }
    int GetUsedCount() const { return GetSize() - int(m_Free.size()); }

private:
    void AddEntry()
    {
        const int index = GetSize();
        m_Objects.push_back(std::make_unique<T>());
        m_Handles.push_back(index);
        m_Free.push_back(index);
    }

    std::vector<std::unique_ptr<T>> m_Objects;
    std::vector<int> m_Handles;
    std::vector<int> m_Free;
};
