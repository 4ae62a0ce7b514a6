#pragma once

#include "winfile.h"

/// What a HANDLE points to. Handles of packed files are odd and belong to somebody else.
struct SystemObject
{
    virtual ~SystemObject() = default;
};

template <class T>
T* FromHandle(HANDLE hHandle)
{
    const bool bForeign = hHandle == nullptr || hHandle == INVALID_HANDLE_VALUE || (uintptr_t(hHandle) & 1);
    return bForeign ? nullptr : dynamic_cast<T*>(static_cast<SystemObject*>(hHandle));
}

inline HANDLE ToHandle(SystemObject* pObject) { return pObject; }

/// Sets the last error and gives what a failed call returns.
template <class T>
T Fail(DWORD nError, T result)
{
    SetLastError(nError);
    return result;
}

/// Why the first bytes of an open file were lost in writing, since it was emptied; 0: it is whole.
int GetWriteError(int fd);
/// The file is new or begins anew.
void ForgetWriteError(int fd);

/// Linux paths; the target is emptied or made.
bool CopyBytes(const std::string& from, const std::string& to);
