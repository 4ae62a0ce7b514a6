/*
 * Defines the Windows base types, result codes and small helpers for a Linux build. The integer
 * types have fixed widths because long has 64 bits on 64-bit Linux, while LONG and DWORD must keep
 * 32.
 */
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using ULONG = uint32_t;
using SHORT = int16_t;
using LONG = int32_t;
using INT = int32_t;
using BOOL = int32_t;
using HRESULT = int32_t;
using LONGLONG = int64_t;
using ULONGLONG = uint64_t;

// Wide enough for a pointer.
using WPARAM = uintptr_t;
using UINT_PTR = uintptr_t;
using DWORD_PTR = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;
using INT_PTR = intptr_t;
using LONG_PTR = intptr_t;

using HANDLE = void*;
using HWND = struct WindowHandle*;
using HINSTANCE = struct InstanceHandle*;

// Macros, since picture libraries define the same two names unless they exist.
#ifndef TRUE
#define TRUE 1
#endif
#ifndef FALSE
#define FALSE 0
#endif

constexpr int MAX_PATH = 260;

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
// The cast makes the value negative, and that sign is what SUCCEEDED and FAILED test. S_FALSE is
// positive and so counts as success.
constexpr HRESULT E_FAIL = HRESULT(0x80004005);
constexpr HRESULT E_OUTOFMEMORY = HRESULT(0x8007000E);
constexpr HRESULT E_INVALIDARG = HRESULT(0x80070057);
constexpr HRESULT CO_E_NOTINITIALIZED = HRESULT(0x800401F0);

constexpr bool SUCCEEDED(HRESULT hr) { return hr >= 0; }
constexpr bool FAILED(HRESULT hr) { return hr < 0; }

struct POINT
{
    LONG x, y;
};

struct SIZE
{
    LONG cx, cy;
};

struct RECT
{
    LONG left, top, right, bottom;
};

/// Whether the point lies in the rectangle, to which its right and bottom edge don't belong.
inline bool IsInside(const RECT& rect, POINT point)
{
    // A rectangle from 0 to 10 holds x = 9 but not x = 10, so neighbours that share an edge never
    // both hold a point.
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom;
}

struct SYSTEMTIME
{
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;   // day of week: 0 is Sunday
};

struct GUID
{
    DWORD Data1;
    WORD Data2, Data3;
    BYTE Data4[8];

    bool operator==(const GUID&) const = default;
};

using COLORREF = DWORD;   // 0x00BBGGRR

constexpr WORD LOWORD(uintptr_t n) { return WORD(n & 0xFFFF); }
// The result is unsigned; a negative coordinate packed in here needs a cast to SHORT.
constexpr WORD HIWORD(uintptr_t n) { return WORD((n >> 16) & 0xFFFF); }
// Cutting each half to 16 bits first keeps a negative low half out of the high one: MAKELONG(-1,
// 2) is 0x0002FFFF.
constexpr LONG MAKELONG(int nLow, int nHigh) { return LONG(DWORD(WORD(nLow)) | DWORD(WORD(nHigh)) << 16); }
// Red lies in the lowest byte: RGB(255, 128, 0) is 0x000080FF. Each part is cut to 8 bits, so 256
// becomes 0.
constexpr COLORREF RGB(int nRed, int nGreen, int nBlue) { return BYTE(nRed) | DWORD(BYTE(nGreen)) << 8 | DWORD(BYTE(nBlue)) << 16; }
constexpr BYTE GetRValue(COLORREF nColor) { return BYTE(nColor); }
constexpr BYTE GetGValue(COLORREF nColor) { return BYTE(nColor >> 8); }
constexpr BYTE GetBValue(COLORREF nColor) { return BYTE(nColor >> 16); }
