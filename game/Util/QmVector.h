#pragma once

#include "d3dx9math.h"

#include <cmath>

inline bool IsZero(const D3DXVECTOR3& v) { return v.x == 0 && v.y == 0 && v.z == 0; }

/// An axis of a frame.
inline D3DXVECTOR3 Axis(const D3DXVECTOR4& row) { return {row.x, row.y, row.z}; }

inline float GetDistance(const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    const D3DXVECTOR3 way = b - a;
    return D3DXVec3Length(&way);
}

/// Whatever their heights.
inline float GetGroundDistance(const D3DXVECTOR3& a, const D3DXVECTOR3& b) { return std::hypot(a.x - b.x, a.z - b.z); }

/// A zero vector stays zero.
inline D3DXVECTOR3 UnitVector(const D3DXVECTOR3& v)
{
    D3DXVECTOR3 unit;
    D3DXVec3Normalize(&unit, &v);
    return unit;
}

/// The level direction in which the vector leads.
inline D3DXVECTOR3 GroundDirection(const D3DXVECTOR3& v) { return UnitVector({v.x, 0, v.z}); }
