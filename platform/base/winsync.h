#pragma once

#include "wintypes.h"

// Both give the new value.
inline LONG InterlockedIncrement(volatile LONG* pValue) { return __atomic_add_fetch(pValue, 1, __ATOMIC_SEQ_CST); }
inline LONG InterlockedDecrement(volatile LONG* pValue) { return __atomic_sub_fetch(pValue, 1, __ATOMIC_SEQ_CST); }

constexpr DWORD INFINITE = 0xFFFFFFFF;
constexpr DWORD WAIT_OBJECT_0 = 0;
constexpr DWORD WAIT_TIMEOUT = 258;
constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

/// An event stays set until it is reset (manual) or until one wait has seen it. CloseHandle frees it.
HANDLE CreateEventA(void* pSecurity, BOOL bManual, BOOL bSet, const char* szName);
BOOL SetEvent(HANDLE hEvent);
BOOL ResetEvent(HANDLE hEvent);
DWORD WaitForSingleObject(HANDLE hEvent, DWORD ms);
BOOL CloseHandle(HANDLE hHandle);
