#pragma once
#include "d3dx9math.h"
#include "wintypes.h"
#include <algorithm>
#include <cstdlib>

// Packed colours are 0x00BBGGRR unless their name says ARGB. Parts above 1 lose their higher bits.

inline D3DXVECTOR4 ColorToFloat4(COLORREF nColor, float fScale = 1)
{
    const float fPart = fScale / 255;
    return {float(GetRValue(nColor)) * fPart, float(GetGValue(nColor)) * fPart, float(GetBValue(nColor)) * fPart, 1};
}

inline COLORREF Float4ToColor(float r, float g, float b) { return RGB(int(r * 255), int(g * 255), int(b * 255)); }

inline COLORREF Vec3ToColor(const D3DXVECTOR3& v, float fScale) { return Float4ToColor(v.x / fScale, v.y / fScale, v.z / fScale); }

inline DWORD Float4ToArgb(float r, float g, float b, float a)
{
    const COLORREF nColor = Float4ToColor(b, g, r);   // blue in the lowest byte
    return DWORD(BYTE(int(a * 255))) << 24 | nColor;
}

/// Whether text of that colour can be read on that background.
inline bool IsReadable(COLORREF nText, COLORREF nGround)
{
    constexpr int nLeastContrast = 1100;
    const auto brightness = [](COLORREF n) { return 3 * GetRValue(n) + 6 * GetGValue(n) + GetBValue(n); };   // to 2550
    return std::abs(brightness(nText) - brightness(nGround)) >= nLeastContrast;
}

/// White, or black on a bright ground.
inline COLORREF GetContrast(COLORREF nGround) { return IsReadable(RGB(255, 255, 255), nGround) ? RGB(255, 255, 255) : RGB(0, 0, 0); }

/// A negative first part counts as 0.
inline float MaxComponent(const D3DXVECTOR4& c) { return std::max({std::max(c.x, 0.0f), c.y, c.z, c.w}); }

/// By how much a bright colour must be divided to fit; 5 at most.
inline int IntensitySteps(const D3DXVECTOR4& c)
{
    constexpr int nMost = 5;
    int nSteps = 1;
    while (nSteps < nMost && MaxComponent(c) / float(nSteps) > 1)
        ++nSteps;
    return nSteps;
}
