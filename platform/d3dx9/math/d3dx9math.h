/*
 * Gives the value types of the maths library with their operators, and the functions that work on
 * them through pointers. The vector, quaternion, plane, colour and matrix types are runs of floats
 * that convert to a float pointer, so they can be handed to interfaces that take raw arrays. Small
 * operations are inline here, and the longer ones are defined in d3dx9math.cpp. Because functions
 * return their result pointer, one call can stand as an argument of another, as in normalising a
 * cross product.
 */
#pragma once
// Vectors, matrices, quaternions and planes: row vectors, translation in row 4, left-handed. Functions take the result
// first and return it; it may also be one of the arguments. Types are plain data: a default-constructed one holds nothing yet.
#include "d3d9types.h"

#include <cmath>

constexpr float D3DX_PI = 3.14159265358979f;

/// Two bytes of a 16-bit floating-point number.
struct D3DXFLOAT16
{
    WORD value;
};

// The components must stay adjacent and in this order, since the pointer conversions expose them
// as an array: v[1] is y.
struct D3DXVECTOR2
{
    float x, y;

    // A plain declaration leaves the components unset, while D3DXVECTOR2() or empty braces set
    // them to 0.
    D3DXVECTOR2() = default;
    constexpr D3DXVECTOR2(float x, float y) : x(x), y(y) {}
    // Explicit, so that a bare pointer does not turn into a vector unnoticed; p must have two
    // floats to read.
    explicit D3DXVECTOR2(const float* p) : x(p[0]), y(p[1]) {}

    operator float*() { return &x; }
    operator const float*() const { return &x; }

    D3DXVECTOR2 operator+() const { return *this; }
    D3DXVECTOR2 operator-() const { return {-x, -y}; }
    D3DXVECTOR2 operator+(const D3DXVECTOR2& v) const { return {x + v.x, y + v.y}; }
    D3DXVECTOR2 operator-(const D3DXVECTOR2& v) const { return {x - v.x, y - v.y}; }
    D3DXVECTOR2 operator*(float f) const { return {x * f, y * f}; }
    D3DXVECTOR2 operator/(float f) const { return {x / f, y / f}; }
    // The compound forms go through the plain operators: the new value is complete before it is
    // assigned, so v += v works.
    D3DXVECTOR2& operator+=(const D3DXVECTOR2& v) { return *this = *this + v; }
    D3DXVECTOR2& operator-=(const D3DXVECTOR2& v) { return *this = *this - v; }
    D3DXVECTOR2& operator*=(float f) { return *this = *this * f; }
    // f is a copy, so v /= v.x divides both components by the old x.
    D3DXVECTOR2& operator/=(float f) { return *this = *this / f; }
    // Exact comparison, without tolerance; a vector holding NaN is unequal to itself.
    bool operator==(const D3DXVECTOR2& v) const { return x == v.x && y == v.y; }
};

// Serves as point, direction, scale and axis alike; which one is meant depends on the function
// called. D3DXVec3TransformCoord applies translation, D3DXVec3TransformNormal does not.
struct D3DXVECTOR3
{
    float x, y, z;

    D3DXVECTOR3() = default;
    constexpr D3DXVECTOR3(float x, float y, float z) : x(x), y(y), z(z) {}
    // Reads three floats, so a pointer into a D3DXVECTOR2 is too short.
    explicit D3DXVECTOR3(const float* p) : x(p[0]), y(p[1]), z(p[2]) {}

    operator float*() { return &x; }
    operator const float*() const { return &x; }

    D3DXVECTOR3 operator+() const { return *this; }
    D3DXVECTOR3 operator-() const { return {-x, -y, -z}; }
    D3DXVECTOR3 operator+(const D3DXVECTOR3& v) const { return {x + v.x, y + v.y, z + v.z}; }
    D3DXVECTOR3 operator-(const D3DXVECTOR3& v) const { return {x - v.x, y - v.y, z - v.z}; }
    D3DXVECTOR3 operator*(float f) const { return {x * f, y * f, z * f}; }
    // No check for 0: dividing by it gives infinities or NaN. D3DXVec3Normalize tests the length
    // itself for that reason.
    D3DXVECTOR3 operator/(float f) const { return {x / f, y / f, z / f}; }
    D3DXVECTOR3& operator+=(const D3DXVECTOR3& v) { return *this = *this + v; }
    D3DXVECTOR3& operator-=(const D3DXVECTOR3& v) { return *this = *this - v; }
    D3DXVECTOR3& operator*=(float f) { return *this = *this * f; }
    D3DXVECTOR3& operator/=(float f) { return *this = *this / f; }
    bool operator==(const D3DXVECTOR3& v) const { return x == v.x && y == v.y && z == v.z; }
};

// Homogeneous vector. The arithmetic treats w like the other components, so adding two points with
// w = 1 gives w = 2.
struct D3DXVECTOR4
{
    float x, y, z, w;

    D3DXVECTOR4() = default;
    constexpr D3DXVECTOR4(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    // Use w = 1 for a point, which row 4 of a matrix then moves, and w = 0 for a direction, which
    // it does not.
    constexpr D3DXVECTOR4(const D3DXVECTOR3& v, float w) : x(v.x), y(v.y), z(v.z), w(w) {}
    explicit D3DXVECTOR4(const float* p) : x(p[0]), y(p[1]), z(p[2]), w(p[3]) {}

    operator float*() { return &x; }
    operator const float*() const { return &x; }

    D3DXVECTOR4 operator+() const { return *this; }
    D3DXVECTOR4 operator-() const { return {-x, -y, -z, -w}; }
    D3DXVECTOR4 operator+(const D3DXVECTOR4& v) const { return {x + v.x, y + v.y, z + v.z, w + v.w}; }
    D3DXVECTOR4 operator-(const D3DXVECTOR4& v) const { return {x - v.x, y - v.y, z - v.z, w - v.w}; }
    D3DXVECTOR4 operator*(float f) const { return {x * f, y * f, z * f, w * f}; }
    D3DXVECTOR4 operator/(float f) const { return {x / f, y / f, z / f, w / f}; }
    D3DXVECTOR4& operator+=(const D3DXVECTOR4& v) { return *this = *this + v; }
    D3DXVECTOR4& operator-=(const D3DXVECTOR4& v) { return *this = *this - v; }
    D3DXVECTOR4& operator*=(float f) { return *this = *this * f; }
    D3DXVECTOR4& operator/=(float f) { return *this = *this / f; }
    bool operator==(const D3DXVECTOR4& v) const { return x == v.x && y == v.y && z == v.z && w == v.w; }
};

// These let the factor stand on the left as well; a member operator needs the vector there.
inline D3DXVECTOR2 operator*(float f, const D3DXVECTOR2& v) { return v * f; }
inline D3DXVECTOR3 operator*(float f, const D3DXVECTOR3& v) { return v * f; }
inline D3DXVECTOR4 operator*(float f, const D3DXVECTOR4& v) { return v * f; }

// Rotation with the vector part in x, y, z and the scalar part in w; (0, 0, 0, 1) turns nothing.
// The functions that read one expect unit length.
struct D3DXQUATERNION
{
    float x, y, z, w;

    D3DXQUATERNION() = default;
    constexpr D3DXQUATERNION(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    explicit D3DXQUATERNION(const float* p) : x(p[0]), y(p[1]), z(p[2]), w(p[3]) {}

    operator float*() { return &x; }
    operator const float*() const { return &x; }

    // Compares components, not rotations: q and its negative turn alike but are unequal.
    bool operator==(const D3DXQUATERNION& q) const { return x == q.x && y == q.y && z == q.z && w == q.w; }
};

/// Points with ax + by + cz + d = 0.
struct D3DXPLANE
{
    float a, b, c, d;

    D3DXPLANE() = default;
    constexpr D3DXPLANE(float a, float b, float c, float d) : a(a), b(b), c(c), d(d) {}
    explicit D3DXPLANE(const float* p) : a(p[0]), b(p[1]), c(p[2]), d(p[3]) {}

    // Gives the coefficients as four floats in the order a, b, c, d.
    operator float*() { return &a; }
    operator const float*() const { return &a; }

    // Compares coefficients. The same plane scaled by 2 holds the same points yet is unequal.
    bool operator==(const D3DXPLANE& p) const { return a == p.a && b == p.b && c == p.c && d == p.d; }
};

/// A colour with parts from 0 to 1; as a DWORD they are clamped and rounded: 0xAARRGGBB.
struct D3DXCOLOR
{
    // In memory red comes first and alpha last, unlike the DWORD form, where alpha is the top
    // byte. The float pointer therefore cannot stand in for the packed colour.
    float r, g, b, a;

    D3DXCOLOR() = default;
    constexpr D3DXCOLOR(float r, float g, float b, float a) : r(r), g(g), b(b), a(a) {}
    explicit D3DXCOLOR(const float* p) : r(p[0]), g(p[1]), b(p[2]), a(p[3]) {}
    // Implicit, so a packed colour can be passed where a D3DXCOLOR is expected. 0x80FF0000 gives r
    // = 1, g = b = 0 and a = 128 / 255, about 0.502.
    D3DXCOLOR(DWORD nArgb)
        : r(float(nArgb >> 16 & 255) / 255), g(float(nArgb >> 8 & 255) / 255), b(float(nArgb & 255) / 255), a(float(nArgb >> 24) / 255)
    {}

    // Byte returns at most 255, so the shifted parts cannot run into each other.
    operator DWORD() const { return Byte(a) << 24 | Byte(r) << 16 | Byte(g) << 8 | Byte(b); }
    operator float*() { return &r; }
    operator const float*() const { return &r; }

    // Sums, differences and products are not clamped. Parts may leave 0 to 1 in between and are
    // cut only on conversion to a DWORD.
    D3DXCOLOR operator+(const D3DXCOLOR& c) const { return {r + c.r, g + c.g, b + c.b, a + c.a}; }
    D3DXCOLOR operator-(const D3DXCOLOR& c) const { return {r - c.r, g - c.g, b - c.b, a - c.a}; }
    D3DXCOLOR operator*(float f) const { return {r * f, g * f, b * f, a * f}; }
    bool operator==(const D3DXCOLOR& c) const { return r == c.r && g == c.g && b == c.b && a == c.a; }

private:
    // Adding 0.5 before the cut rounds to nearest: 0.5 becomes 127.5 + 0.5 = 128. NaN fails both
    // comparisons and gives 0, so it never reaches the integer conversion.
    static DWORD Byte(float fPart) { return fPart >= 1 ? 255 : fPart > 0 ? DWORD(fPart * 255 + 0.5f) : 0; }
};

// Adds constructors and operators to D3DMATRIX but no data, so its pointer can go wherever a
// D3DMATRIX pointer is wanted.
struct D3DXMATRIX : D3DMATRIX
{
    D3DXMATRIX() = default;
    // Implicit, so a plain D3DMATRIX can be used directly in these operators and functions.
    D3DXMATRIX(const D3DMATRIX& matrix) : D3DMATRIX(matrix) {}
    explicit D3DXMATRIX(const float* p);
    D3DXMATRIX(float m11, float m12, float m13, float m14, float m21, float m22, float m23, float m24, float m31, float m32, float m33,
               float m34, float m41, float m42, float m43, float m44);

    // Row and column count from 0 here, while the constructor's names count from 1: m(3, 0) is
    // m41. The indices are not checked.
    float& operator()(UINT nRow, UINT nColumn) { return m[nRow][nColumn]; }
    float operator()(UINT nRow, UINT nColumn) const { return m[nRow][nColumn]; }
    // Row by row, so index 4 * row + column reaches an element; the translation is at 12, 13 and
    // 14.
    operator float*() { return &m[0][0]; }
    operator const float*() const { return &m[0][0]; }

    D3DXMATRIX operator*(const D3DXMATRIX&) const;
    D3DXMATRIX operator+(const D3DXMATRIX&) const;
    D3DXMATRIX operator-(const D3DXMATRIX&) const;
    D3DXMATRIX operator*(float) const;
    D3DXMATRIX operator/(float) const;
    // Appends other: the combined matrix does what this one did and then what other does. Swapping
    // the operands generally gives a different transform.
    D3DXMATRIX& operator*=(const D3DXMATRIX& other) { return *this = *this * other; }
    D3DXMATRIX& operator+=(const D3DXMATRIX& other) { return *this = *this + other; }
    D3DXMATRIX& operator-=(const D3DXMATRIX& other) { return *this = *this - other; }
    D3DXMATRIX& operator*=(float f) { return *this = *this * f; }
    D3DXMATRIX& operator/=(float f) { return *this = *this / f; }
    bool operator==(const D3DXMATRIX&) const;
};

// Same result as with the factor on the right.
inline D3DXMATRIX operator*(float f, const D3DXMATRIX& matrix) { return matrix * f; }

// Matrices. Angles in radians; a positive quarter turn about Z takes x to y, about X y to z, about Y z to x.
D3DXMATRIX* D3DXMatrixIdentity(D3DXMATRIX* pOut);
// pFirst acts before pSecond. Either may also be pOut.
D3DXMATRIX* D3DXMatrixMultiply(D3DXMATRIX* pOut, const D3DXMATRIX* pFirst, const D3DXMATRIX* pSecond);
// For a pure rotation this is also the inverse, and much cheaper than D3DXMatrixInverse.
D3DXMATRIX* D3DXMatrixTranspose(D3DXMATRIX* pOut, const D3DXMATRIX* pMatrix);
/// Null, with `pOut` unchanged, when the determinant is 0. `pDeterminant` may be null.
D3DXMATRIX* D3DXMatrixInverse(D3DXMATRIX* pOut, float* pDeterminant, const D3DXMATRIX* pMatrix);
D3DXMATRIX* D3DXMatrixTranslation(D3DXMATRIX* pOut, float x, float y, float z);
D3DXMATRIX* D3DXMatrixScaling(D3DXMATRIX* pOut, float x, float y, float z);
D3DXMATRIX* D3DXMatrixRotationX(D3DXMATRIX* pOut, float fAngle);
D3DXMATRIX* D3DXMatrixRotationY(D3DXMATRIX* pOut, float fAngle);
D3DXMATRIX* D3DXMatrixRotationZ(D3DXMATRIX* pOut, float fAngle);
// pAxis need not have unit length, but must not be zero.
D3DXMATRIX* D3DXMatrixRotationAxis(D3DXMATRIX* pOut, const D3DXVECTOR3* pAxis, float fAngle);
/// Roll about Z, then pitch about X, then yaw about Y.
D3DXMATRIX* D3DXMatrixRotationYawPitchRoll(D3DXMATRIX* pOut, float fYaw, float fPitch, float fRoll);
// pRotation must have unit length.
D3DXMATRIX* D3DXMatrixRotationQuaternion(D3DXMATRIX* pOut, const D3DXQUATERNION* pRotation);
/// Scales about `pScaleCentre` along the axes turned by `pScaleRotation`, turns about `pRotationCentre`, moves. Null = none.
D3DXMATRIX* D3DXMatrixTransformation(D3DXMATRIX* pOut, const D3DXVECTOR3* pScaleCentre, const D3DXQUATERNION* pScaleRotation,
                                     const D3DXVECTOR3* pScale, const D3DXVECTOR3* pRotationCentre, const D3DXQUATERNION* pRotation,
                                     const D3DXVECTOR3* pTranslation);
// World to view space: the eye goes to the origin, looking along +z.
D3DXMATRIX* D3DXMatrixLookAtLH(D3DXMATRIX* pOut, const D3DXVECTOR3* pEye, const D3DXVECTOR3* at, const D3DXVECTOR3* up);
// fFovY is the full vertical angle and fAspect is width over height. zn and zf must differ, and zn
// should be above 0, since depth is divided by the view-space z.
D3DXMATRIX* D3DXMatrixPerspectiveFovLH(D3DXMATRIX* pOut, float fFovY, float fAspect, float zn, float zf);
// The off-centre form with limits at half the width and height on either side; 640 wide runs from
// -320 to 320.
D3DXMATRIX* D3DXMatrixOrthoLH(D3DXMATRIX* pOut, float fWidth, float fHeight, float zn, float zf);
D3DXMATRIX* D3DXMatrixOrthoOffCenterLH(D3DXMATRIX* pOut, float fLeft, float fRight, float fBottom, float fTop, float zn, float zf);
// Mirrors points at the plane, whose normal may have any length. Mirroring reverses the winding of
// triangles.
D3DXMATRIX* D3DXMatrixReflect(D3DXMATRIX* pOut, const D3DXPLANE* pPlane);

// Vectors.
inline float D3DXVec3Dot(const D3DXVECTOR3* a, const D3DXVECTOR3* b) { return a->x * b->x + a->y * b->y + a->z * b->z; }
// Enough for comparing lengths, and saves the square root.
inline float D3DXVec3LengthSq(const D3DXVECTOR3* v) { return D3DXVec3Dot(v, v); }
inline float D3DXVec3Length(const D3DXVECTOR3* v) { return std::sqrt(D3DXVec3LengthSq(v)); }
// Not commutative: swapping a and b flips the sign. x cross y gives z. The three products are
// complete before the store, so pOut may be a or b.
inline D3DXVECTOR3* D3DXVec3Cross(D3DXVECTOR3* pOut, const D3DXVECTOR3* a, const D3DXVECTOR3* b)
{
    *pOut = {a->y * b->z - a->z * b->y, a->z * b->x - a->x * b->z, a->x * b->y - a->y * b->x};
    return pOut;
}
// s is not clamped; below 0 or above 1 it runs on past a or b.
inline D3DXVECTOR3* D3DXVec3Lerp(D3DXVECTOR3* pOut, const D3DXVECTOR3* a, const D3DXVECTOR3* b, float s)
{
    *pOut = *a + (*b - *a) * s;
    return pOut;
}
/// A zero vector stays zero.
D3DXVECTOR3* D3DXVec3Normalize(D3DXVECTOR3* pOut, const D3DXVECTOR3* v);
/// As a point, divided by w.
D3DXVECTOR3* D3DXVec3TransformCoord(D3DXVECTOR3* pOut, const D3DXVECTOR3* v, const D3DXMATRIX* pMatrix);
/// As a direction: the upper 3 x 3 only.
D3DXVECTOR3* D3DXVec3TransformNormal(D3DXVECTOR3* pOut, const D3DXVECTOR3* v, const D3DXMATRIX* pMatrix);
// Takes v with w = 1 and keeps the resulting w undivided, which suits clip space.
D3DXVECTOR4* D3DXVec3Transform(D3DXVECTOR4* pOut, const D3DXVECTOR3* v, const D3DXMATRIX* pMatrix);
/// To pixels and depth of the viewport; null matrices are left out, a null viewport gives -1 to 1.
D3DXVECTOR3* D3DXVec3Project(D3DXVECTOR3* pOut, const D3DXVECTOR3* v, const D3DVIEWPORT9* pViewport, const D3DXMATRIX* pProjection,
                             const D3DXMATRIX* pView, const D3DXMATRIX* pWorld);
/// Runs from v1 (s = 0) to v2 (s = 1).
D3DXVECTOR3* D3DXVec3CatmullRom(D3DXVECTOR3* pOut, const D3DXVECTOR3* v0, const D3DXVECTOR3* v1, const D3DXVECTOR3* v2,
                                const D3DXVECTOR3* v3, float s);

// Includes w, so the lengths built on it differ from those of the three-part vector unless w is 0.
inline float D3DXVec4Dot(const D3DXVECTOR4* a, const D3DXVECTOR4* b) { return a->x * b->x + a->y * b->y + a->z * b->z + a->w * b->w; }
inline float D3DXVec4LengthSq(const D3DXVECTOR4* v) { return D3DXVec4Dot(v, v); }
inline float D3DXVec4Length(const D3DXVECTOR4* v) { return std::sqrt(D3DXVec4LengthSq(v)); }
D3DXVECTOR4* D3DXVec4Transform(D3DXVECTOR4* pOut, const D3DXVECTOR4* v, const D3DXMATRIX* pMatrix);

// Quaternions and planes.
D3DXQUATERNION* D3DXQuaternionRotationYawPitchRoll(D3DXQUATERNION* pOut, float fYaw, float fPitch, float fRoll);
// The upper 3 x 3 must be a rotation without scaling; row 4 is not read.
D3DXQUATERNION* D3DXQuaternionRotationMatrix(D3DXQUATERNION* pOut, const D3DXMATRIX* pMatrix);
/// The shorter way from a to b.
D3DXQUATERNION* D3DXQuaternionSlerp(D3DXQUATERNION* pOut, const D3DXQUATERNION* a, const D3DXQUATERNION* b, float t);
// The normal has unit length and is the cross product of b - a and c - a, so the order of the
// points decides its side.
D3DXPLANE* D3DXPlaneFromPoints(D3DXPLANE* pOut, const D3DXVECTOR3* a, const D3DXVECTOR3* b, const D3DXVECTOR3* c);

/// Both sides of the triangle; `pDistance` in lengths of `pDirection`, never negative. Hit = p0 + u (p1 - p0) + v (p2 - p0).
/// The last three may be null.
BOOL D3DXIntersectTri(const D3DXVECTOR3* p0, const D3DXVECTOR3* p1, const D3DXVECTOR3* p2, const D3DXVECTOR3* pFrom,
                      const D3DXVECTOR3* pDirection, float* u, float* v, float* pDistance);

// nCount counts floats, and pOut needs room for as many halves. Values too large become infinity,
// and very small ones lose precision or become 0.
D3DXFLOAT16* D3DXFloat32To16Array(D3DXFLOAT16* pOut, const float* in, UINT nCount);
