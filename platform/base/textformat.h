#pragma once
// How text is drawn, in windows and on 3D pictures alike.
#include "wintypes.h"

constexpr UINT DT_LEFT = 0;
constexpr UINT DT_TOP = 0;
constexpr UINT DT_CENTER = 1;
constexpr UINT DT_RIGHT = 2;
constexpr UINT DT_VCENTER = 4;
constexpr UINT DT_BOTTOM = 8;
constexpr UINT DT_WORDBREAK = 16;
constexpr UINT DT_SINGLELINE = 32;
constexpr UINT DT_NOCLIP = 256;
constexpr UINT DT_CALCRECT = 1024;
constexpr UINT DT_NOPREFIX = 2048;
constexpr UINT DT_END_ELLIPSIS = 0x8000;
