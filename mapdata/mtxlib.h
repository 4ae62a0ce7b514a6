/*
 * Small float vectors for the mesh geometry: vector2 for work on the ground and vector3 for places
 * in the world. Both are plain values, and the compound operators build on the simple ones.
 * Lengths and products are in float, so callers that need finer results compute in double
 * themselves.
 */
#pragma once

#include "twdiagnostics.h"

#include <cmath>

/// A place or direction on the ground: the world's x and z.
struct vector2
{
    float x = 0, y = 0;

    vector2() = default;
    vector2(float x, float y) : x(x), y(y) {}

    // An index of 0, or one for which TwAssert yields false, selects x, so no other memory is
    // reached.
    float& operator[](int i) { return *(TwAssert(i >= 0 && i < 2, "i<2") && i ? &y : &x); }
    // Borrows the checked version above; the cast does no harm because the value is only read.
    float operator[](int i) const { return const_cast<vector2&>(*this)[i]; }

    vector2& operator+=(const vector2& v) { return *this = *this + v; }
    vector2& operator-=(const vector2& v) { return *this = *this - v; }
    vector2& operator*=(float f) { return *this = *this * f; }
    vector2 operator+(const vector2& v) const { return {x + v.x, y + v.y}; }
    vector2 operator-(const vector2& v) const { return {x - v.x, y - v.y}; }
    vector2 operator*(float f) const { return {x * f, y * f}; }

    float length() const { return std::sqrt(x * x + y * y); }

    /// A zero vector stays zero.
    void normalize()
    {
        const float fLength = length();
        *this *= fLength > 0 ? 1 / fLength : 0;
    }
};

inline vector2 operator*(float f, const vector2& v) { return v * f; }
inline float DotProduct(const vector2& a, const vector2& b) { return a.x * b.x + a.y * b.y; }

/// Laid out like D3DXVECTOR3.
struct vector3
{
    float x = 0, y = 0, z = 0;

    vector3() = default;
    vector3(float x, float y, float z) : x(x), y(y), z(z) {}

    float& operator[](int i) { return *(TwAssert(i >= 0 && i < 3, "i<3") && i ? (i == 1 ? &y : &z) : &x); }
    float operator[](int i) const { return const_cast<vector3&>(*this)[i]; }

    vector3& operator-=(const vector3& v) { return *this = *this - v; }
    vector3& operator*=(float f) { return *this = {x * f, y * f, z * f}; }
    vector3 operator-(const vector3& v) const { return {x - v.x, y - v.y, z - v.z}; }
    // Compares the floats exactly, without a tolerance, which is what NavigationCell::FindEdge
    // relies on for shared corners.
    bool operator==(const vector3&) const = default;

    float length() const { return std::sqrt(x * x + y * y + z * z); }

    /// A zero vector stays zero.
    void normalize()
    {
        const float fSize = length();
        *this *= fSize > 0 ? 1 / fSize : 0;
    }
};

inline float DotProduct(const vector3& a, const vector3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

// The order matters, as swapping a and b flips the sign: (0, 0, 1) with (1, 0, 0) gives (0, 1, 0),
// the reverse gives (0, -1, 0).
inline vector3 CrossProduct(const vector3& a, const vector3& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
