#pragma once

#include "winfile.h"

/// What a HANDLE points to. Handles of packed files are odd and belong to somebody else.
struct SystemObject
{
    virtual ~SystemObject() = default;
};

template <class T>
T* FromHandle(HANDLE handle)
{
    const bool foreign = handle == nullptr || handle == INVALID_HANDLE_VALUE || (uintptr_t(handle) & 1);
    return foreign ? nullptr : dynamic_cast<T*>(static_cast<SystemObject*>(handle));
}

inline HANDLE ToHandle(SystemObject* object) { return object; }

/// Sets the last error and gives what a failed call returns.
template <class T>
T Fail(DWORD error, T result)
{
    SetLastError(error);
    return result;
}

/// Why the first bytes of an open file were lost in writing, since it was emptied; 0: it is whole.
int GetWriteError(int fd);
/// The file is new or begins anew.
void ForgetWriteError(int fd);

/// Linux paths; the target is emptied or made.
bool CopyBytes(const std::string& from, const std::string& to);
