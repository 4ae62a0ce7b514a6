/*
 * Computes the transforms, camera matrices, rotations and intersection tests that the header
 * declares. Vectors are rows, so in a product the left matrix acts first, and the composite
 * functions chain their factors in that order. Larger functions are built from smaller ones: the
 * matrix product and the point transform carry the composed transforms and the projection, while
 * normalising and the cross product carry the view matrix and the plane. Inputs are read before
 * the store that could overwrite them, which lets pOut name an argument as well. No state is kept
 * between calls.
 */
#include "d3dx9math.h"

#include <cstring>
#include <utility>
#include <xmmintrin.h>

// Takes 16 floats row by row; p must have that many to read.
D3DXMATRIX::D3DXMATRIX(const float* p) { std::memcpy(&m[0][0], p, sizeof(m)); }

// Arguments are named by row and column counted from 1, so m41, m42 and m43 hold the translation
// and land in m[3][0] to m[3][2].
D3DXMATRIX::D3DXMATRIX(float m11, float m12, float m13, float m14, float m21, float m22, float m23, float m24, float m31, float m32,
                       float m33, float m34, float m41, float m42, float m43, float m44)
{
    const float rows[16] = {m11, m12, m13, m14, m21, m22, m23, m24, m31, m32, m33, m34, m41, m42, m43, m44};
    std::memcpy(&m[0][0], rows, sizeof(m));
}

namespace {

// Builds a matrix by asking operation for each element. The result is a separate object, so
// operation may read a matrix that the caller overwrites afterwards; transposing in place depends
// on this.
template <typename Operation>
D3DXMATRIX EachElement(Operation operation)
{
    D3DXMATRIX out;
    for (UINT nRow = 0; nRow < 4; ++nRow)
        for (UINT nColumn = 0; nColumn < 4; ++nColumn)
            out(nRow, nColumn) = operation(nRow, nColumn);
    return out;
}

}

// The left operand acts first on a row vector: v * (A * B) equals (v * A) * B.
D3DXMATRIX D3DXMATRIX::operator*(const D3DXMATRIX& other) const
{
    D3DXMATRIX out;
    D3DXMatrixMultiply(&out, this, &other);
    return out;
}

D3DXMATRIX D3DXMATRIX::operator+(const D3DXMATRIX& other) const
{
    return EachElement([&](UINT nRow, UINT nColumn) { return (*this)(nRow, nColumn) + other(nRow, nColumn); });
}

D3DXMATRIX D3DXMATRIX::operator-(const D3DXMATRIX& other) const
{
    return EachElement([&](UINT nRow, UINT nColumn) { return (*this)(nRow, nColumn) - other(nRow, nColumn); });
}

D3DXMATRIX D3DXMATRIX::operator*(float f) const
{
    return EachElement([&](UINT nRow, UINT nColumn) { return (*this)(nRow, nColumn) * f; });
}

// Divides element by element; an f of 0 gives infinities or NaN rather than an error.
D3DXMATRIX D3DXMATRIX::operator/(float f) const
{
    return EachElement([&](UINT nRow, UINT nColumn) { return (*this)(nRow, nColumn) / f; });
}

// Compares exactly, without tolerance. As floats rather than bytes, 0 equals -0, and a matrix
// holding NaN is not equal even to itself.
bool D3DXMATRIX::operator==(const D3DXMATRIX& other) const
{
    for (UINT nRow = 0; nRow < 4; ++nRow)
        for (UINT nColumn = 0; nColumn < 4; ++nColumn)
            if ((*this)(nRow, nColumn) != other(nRow, nColumn))
                return false;
    return true;
}

D3DXMATRIX* D3DXMatrixIdentity(D3DXMATRIX* pOut) { return D3DXMatrixScaling(pOut, 1, 1, 1); }

// Row n of the product is the sum of the rows of pSecond, weighted by the four elements of row n
// of pFirst. This needs no column access, so four floats are handled at once.
D3DXMATRIX* D3DXMatrixMultiply(D3DXMATRIX* pOut, const D3DXMATRIX* pFirst, const D3DXMATRIX* pSecond)
{
    // The whole second matrix is loaded before the first store, so pOut may be pSecond. The
    // unaligned loads ask for no 16-byte alignment.
    const __m128 row0 = _mm_loadu_ps(pSecond->m[0]), row1 = _mm_loadu_ps(pSecond->m[1]);
    const __m128 row2 = _mm_loadu_ps(pSecond->m[2]), row3 = _mm_loadu_ps(pSecond->m[3]);
    for (int nRow = 0; nRow < 4; ++nRow) {
        // A row of pFirst is used up before the same row of pOut is written, and later rows are
        // still untouched then, so pOut may be pFirst too.
        const float* f = pFirst->m[nRow];
        const __m128 xy = _mm_add_ps(_mm_mul_ps(_mm_set1_ps(f[0]), row0), _mm_mul_ps(_mm_set1_ps(f[1]), row1));
        const __m128 zw = _mm_add_ps(_mm_mul_ps(_mm_set1_ps(f[2]), row2), _mm_mul_ps(_mm_set1_ps(f[3]), row3));
        _mm_storeu_ps(pOut->m[nRow], _mm_add_ps(xy, zw));
    }
    return pOut;
}

D3DXMATRIX* D3DXMatrixTranspose(D3DXMATRIX* pOut, const D3DXMATRIX* pMatrix)
{
    *pOut = EachElement([&](UINT nRow, UINT nColumn) { return (*pMatrix)(nColumn, nRow); });
    return pOut;
}

// Expands by 2 x 2 determinants: the twelve below serve both the determinant and the 16 cofactors,
// which are then divided by the determinant. For a scaling by 2, 4 and 5, u01 is 8 and l23 is 5,
// the other products vanish, and fDet is 40.
D3DXMATRIX* D3DXMatrixInverse(D3DXMATRIX* pOut, float* pDeterminant, const D3DXMATRIX* pMatrix)
{
    const auto& m = pMatrix->m;
    // The 2 x 2 determinants of the upper and of the lower two rows.
    const auto upper = [&](int a, int b) { return m[0][a] * m[1][b] - m[0][b] * m[1][a]; };
    const auto lower = [&](int a, int b) { return m[2][a] * m[3][b] - m[2][b] * m[3][a]; };
    const float u01 = upper(0, 1), u02 = upper(0, 2), u03 = upper(0, 3), u12 = upper(1, 2), u13 = upper(1, 3), u23 = upper(2, 3);
    const float l01 = lower(0, 1), l02 = lower(0, 2), l03 = lower(0, 3), l12 = lower(1, 2), l13 = lower(1, 3), l23 = lower(2, 3);
    const float fDet = u01 * l23 - u02 * l13 + u03 * l12 + u12 * l03 - u13 * l02 + u23 * l01;
    // Stored before the test, so the caller gets the 0 of a singular matrix as well.
    if (pDeterminant)
        *pDeterminant = fDet;
    // Only an exact 0 is turned away; a nearly singular matrix passes and gives very large
    // elements.
    if (fDet == 0)
        return nullptr;

    // The cofactors are already transposed here: each row mixes elements of one column of m. They
    // go to a local because pOut may be pMatrix.
    const D3DXMATRIX adjoint(m[1][1] * l23 - m[1][2] * l13 + m[1][3] * l12, -m[0][1] * l23 + m[0][2] * l13 - m[0][3] * l12,
                             m[3][1] * u23 - m[3][2] * u13 + m[3][3] * u12, -m[2][1] * u23 + m[2][2] * u13 - m[2][3] * u12,
                             -m[1][0] * l23 + m[1][2] * l03 - m[1][3] * l02, m[0][0] * l23 - m[0][2] * l03 + m[0][3] * l02,
                             -m[3][0] * u23 + m[3][2] * u03 - m[3][3] * u02, m[2][0] * u23 - m[2][2] * u03 + m[2][3] * u02,
                             m[1][0] * l13 - m[1][1] * l03 + m[1][3] * l01, -m[0][0] * l13 + m[0][1] * l03 - m[0][3] * l01,
                             m[3][0] * u13 - m[3][1] * u03 + m[3][3] * u01, -m[2][0] * u13 + m[2][1] * u03 - m[2][3] * u01,
                             -m[1][0] * l12 + m[1][1] * l02 - m[1][2] * l01, m[0][0] * l12 - m[0][1] * l02 + m[0][2] * l01,
                             -m[3][0] * u12 + m[3][1] * u02 - m[3][2] * u01, m[2][0] * u12 - m[2][1] * u02 + m[2][2] * u01);
    *pOut = adjoint * (1 / fDet);
    return pOut;
}

D3DXMATRIX* D3DXMatrixTranslation(D3DXMATRIX* pOut, float x, float y, float z)
{
    *pOut = D3DXMATRIX(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1);
    return pOut;
}

D3DXMATRIX* D3DXMatrixScaling(D3DXMATRIX* pOut, float x, float y, float z)
{
    *pOut = D3DXMATRIX(x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1);
    return pOut;
}

// Row 2 is where the y axis goes: (0, c, s). At a quarter turn that is (0, 0, 1), so y becomes z.
D3DXMATRIX* D3DXMatrixRotationX(D3DXMATRIX* pOut, float fAngle)
{
    const float s = std::sin(fAngle), c = std::cos(fAngle);
    *pOut = D3DXMATRIX(1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1);
    return pOut;
}

// The signs of s are the other way round than about X and Z, because here the turn runs from z to
// x: row 3 is (s, 0, c).
D3DXMATRIX* D3DXMatrixRotationY(D3DXMATRIX* pOut, float fAngle)
{
    const float s = std::sin(fAngle), c = std::cos(fAngle);
    *pOut = D3DXMATRIX(c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1);
    return pOut;
}

D3DXMATRIX* D3DXMatrixRotationZ(D3DXMATRIX* pOut, float fAngle)
{
    const float s = std::sin(fAngle), c = std::cos(fAngle);
    *pOut = D3DXMATRIX(c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
    return pOut;
}

// Rodrigues' formula, written out for row vectors. The axis may have any length but 0: a zero axis
// stays zero when normalised, and only the cosine would be left on the diagonal.
D3DXMATRIX* D3DXMatrixRotationAxis(D3DXMATRIX* pOut, const D3DXVECTOR3* pAxis, float fAngle)
{
    D3DXVECTOR3 n;
    D3DXVec3Normalize(&n, pAxis);
    const float s = std::sin(fAngle), c = std::cos(fAngle), t = 1 - c;
    *pOut = D3DXMATRIX(t * n.x * n.x + c, t * n.x * n.y + s * n.z, t * n.x * n.z - s * n.y, 0, t * n.x * n.y - s * n.z, t * n.y * n.y + c,
                       t * n.y * n.z + s * n.x, 0, t * n.x * n.z + s * n.y, t * n.y * n.z - s * n.x, t * n.z * n.z + c, 0, 0, 0, 0, 1);
    return pOut;
}

// The order of the product is the order of the turns, so z * x * y must not be rearranged.
// D3DXQuaternionRotationYawPitchRoll gives the same rotation as a quaternion.
D3DXMATRIX* D3DXMatrixRotationYawPitchRoll(D3DXMATRIX* pOut, float fYaw, float fPitch, float fRoll)
{
    D3DXMATRIX x, y, z;
    D3DXMatrixRotationX(&x, fPitch);
    D3DXMatrixRotationY(&y, fYaw);
    D3DXMatrixRotationZ(&z, fRoll);
    *pOut = z * x * y;
    return pOut;
}

// Expects unit length and does not normalise; another length would distort the matrix. For a
// quarter turn about Z, z and w are both 0.7071, so row 1 becomes (1 - 2 * 0.5, 2 * 0.5, 0), which
// is the y axis.
D3DXMATRIX* D3DXMatrixRotationQuaternion(D3DXMATRIX* pOut, const D3DXQUATERNION* pRotation)
{
    const auto [x, y, z, w] = *pRotation;
    *pOut = D3DXMATRIX(1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w), 0, 2 * (x * y - z * w), 1 - 2 * (x * x + z * z),
                       2 * (y * z + x * w), 0, 2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y), 0, 0, 0, 0, 1);
    return pOut;
}

// Appends one step after another to result, each acting after those before it. The scale centre
// and scale rotation count only when pScale is given, and the rotation centre only when pRotation
// is.
D3DXMATRIX* D3DXMatrixTransformation(D3DXMATRIX* pOut, const D3DXVECTOR3* pScaleCentre, const D3DXQUATERNION* pScaleRotation,
                                     const D3DXVECTOR3* pScale, const D3DXVECTOR3* pRotationCentre, const D3DXQUATERNION* pRotation,
                                     const D3DXVECTOR3* pTranslation)
{
    D3DXMATRIX result, part;
    D3DXMatrixIdentity(&result);
    // part is scratch space that each step overwrites; its value is multiplied into result at
    // once.
    const auto move = [&](const D3DXVECTOR3& by) { result *= *D3DXMatrixTranslation(&part, by.x, by.y, by.z); };

    if (pScale) {
        // The centre is moved to the origin and back afterwards. Doubling about (1, 0, 0) takes x
        // = 3 to 2, then 4, then 5, while the centre itself stays put.
        if (pScaleCentre)
            move(-*pScaleCentre);
        // Kept apart from part, because the rotation is needed again after the scaling has
        // overwritten part.
        D3DXMATRIX axes;
        if (pScaleRotation) {
            D3DXMatrixRotationQuaternion(&axes, pScaleRotation);
            // For a rotation the transpose is the inverse. It turns the scale axes onto the
            // coordinate axes, where a diagonal matrix can scale, and axes turns them back.
            result *= *D3DXMatrixTranspose(&part, &axes);
        }
        result *= *D3DXMatrixScaling(&part, pScale->x, pScale->y, pScale->z);
        if (pScaleRotation)
            result *= axes;
        if (pScaleCentre)
            move(*pScaleCentre);
    }
    if (pRotation) {
        if (pRotationCentre)
            move(-*pRotationCentre);
        result *= *D3DXMatrixRotationQuaternion(&part, pRotation);
        if (pRotationCentre)
            move(*pRotationCentre);
    }
    if (pTranslation)
        move(*pTranslation);
    *pOut = result;
    return pOut;
}

// Builds the camera's axes and sets them as columns, so that transforming a point takes its dot
// product with each. The last row brings pEye to the origin. pEye and at must differ, and up must
// not run along the line of sight, or axes come out as zero vectors.
D3DXMATRIX* D3DXMatrixLookAtLH(D3DXMATRIX* pOut, const D3DXVECTOR3* pEye, const D3DXVECTOR3* at, const D3DXVECTOR3* up)
{
    D3DXVECTOR3 x, y, z = *at - *pEye;
    D3DXVec3Normalize(&z, &z);
    // x must come from up and z first; y is then the cross product of two perpendicular unit
    // vectors and needs no normalising. up itself need not be perpendicular to z.
    D3DXVec3Normalize(&x, D3DXVec3Cross(&x, up, &z));
    D3DXVec3Cross(&y, &z, &x);
    *pOut = D3DXMATRIX(x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0, -D3DXVec3Dot(&x, pEye), -D3DXVec3Dot(&y, pEye),
                       -D3DXVec3Dot(&z, pEye), 1);
    return pOut;
}

D3DXMATRIX* D3DXMatrixPerspectiveFovLH(D3DXMATRIX* pOut, float fFovY, float fAspect, float zn, float zf)
{
    // fDepth maps zn to 0 and zf to 1 once divided by w, which is the view-space z. With zn = 1
    // and zf = 101 it is 1.01: z = 101 gives 101 * 1.01 - 1.01 = 101, and divided by 101 that is
    // 1.
    const float yScale = 1 / std::tan(fFovY / 2), fDepth = zf / (zf - zn);
    *pOut = D3DXMATRIX(yScale / fAspect, 0, 0, 0, 0, yScale, 0, 0, 0, 0, fDepth, 1, 0, 0, -zn * fDepth, 0);
    return pOut;
}

D3DXMATRIX* D3DXMatrixOrthoLH(D3DXMATRIX* pOut, float fWidth, float fHeight, float zn, float zf)
{
    return D3DXMatrixOrthoOffCenterLH(pOut, -fWidth / 2, fWidth / 2, -fHeight / 2, fHeight / 2, zn, zf);
}

// Maps fLeft to -1, fRight to 1, fBottom to -1, fTop to 1, and depth zn to 0, zf to 1. w stays 1,
// so distance does not shrink anything. The two limits of a pair must differ, since their
// difference divides.
D3DXMATRIX* D3DXMatrixOrthoOffCenterLH(D3DXMATRIX* pOut, float fLeft, float fRight, float fBottom, float fTop, float zn, float zf)
{
    *pOut = D3DXMATRIX(2 / (fRight - fLeft), 0, 0, 0, 0, 2 / (fTop - fBottom), 0, 0, 0, 0, 1 / (zf - zn), 0,
                       (fLeft + fRight) / (fLeft - fRight), (fTop + fBottom) / (fBottom - fTop), zn / (zn - zf), 1);
    return pOut;
}

D3DXMATRIX* D3DXMatrixReflect(D3DXMATRIX* pOut, const D3DXPLANE* pPlane)
{
    const float fLength = std::sqrt(pPlane->a * pPlane->a + pPlane->b * pPlane->b + pPlane->c * pPlane->c);
    // All four coefficients are scaled together, so the plane need not be normalised. With a zero
    // normal the scale is 0 and the result is the identity.
    const float fScale = fLength == 0 ? 0 : 1 / fLength;
    const float a = pPlane->a * fScale, b = pPlane->b * fScale, c = pPlane->c * fScale, d = pPlane->d * fScale;
    *pOut = D3DXMATRIX(1 - 2 * a * a, -2 * b * a, -2 * c * a, 0, -2 * a * b, 1 - 2 * b * b, -2 * c * b, 0, -2 * a * c, -2 * b * c,
                       1 - 2 * c * c, 0, -2 * a * d, -2 * b * d, -2 * c * d, 1);
    return pOut;
}

// The length is taken before the store, so pOut may be v.
D3DXVECTOR3* D3DXVec3Normalize(D3DXVECTOR3* pOut, const D3DXVECTOR3* v)
{
    const float fLength = D3DXVec3Length(v);
    *pOut = fLength == 0 ? D3DXVECTOR3(0, 0, 0) : *v / fLength;
    return pOut;
}

// Meant for matrices with a projection, where w differs from 1. A point whose w comes out as 0 has
// no finite result.
D3DXVECTOR3* D3DXVec3TransformCoord(D3DXVECTOR3* pOut, const D3DXVECTOR3* v, const D3DXMATRIX* pMatrix)
{
    D3DXVECTOR4 point;
    D3DXVec3Transform(&point, v, pMatrix);
    *pOut = D3DXVECTOR3(point.x, point.y, point.z) / point.w;
    return pOut;
}

// Leaves out row 4, so translation has no effect, and does not normalise the result. Surface
// normals under uneven scaling need the inverse transpose as pMatrix.
D3DXVECTOR3* D3DXVec3TransformNormal(D3DXVECTOR3* pOut, const D3DXVECTOR3* v, const D3DXMATRIX* pMatrix)
{
    const auto& m = pMatrix->m;
    *pOut = {v->x * m[0][0] + v->y * m[1][0] + v->z * m[2][0], v->x * m[0][1] + v->y * m[1][1] + v->z * m[2][1],
             v->x * m[0][2] + v->y * m[1][2] + v->z * m[2][2]};
    return pOut;
}

D3DXVECTOR4* D3DXVec3Transform(D3DXVECTOR4* pOut, const D3DXVECTOR3* v, const D3DXMATRIX* pMatrix)
{
    const D3DXVECTOR4 point(*v, 1);
    return D3DXVec4Transform(pOut, &point, pMatrix);
}

D3DXVECTOR3* D3DXVec3Project(D3DXVECTOR3* pOut, const D3DXVECTOR3* v, const D3DVIEWPORT9* pViewport, const D3DXMATRIX* pProjection,
                             const D3DXMATRIX* pView, const D3DXMATRIX* pWorld)
{
    D3DXMATRIX all;
    D3DXMatrixIdentity(&all);
    // World, view, projection is the order in which a point passes through them.
    for (const D3DXMATRIX* pMatrix : {pWorld, pView, pProjection})
        if (pMatrix)
            all *= *pMatrix;
    D3DXVec3TransformCoord(pOut, v, &all);
    if (pViewport) {
        // From -1 to 1 across the viewport: x = 0 in a viewport 640 wide at X = 0 gives 320. y is
        // subtracted because pixel rows count downwards, so y = 1 is the top edge.
        pOut->x = float(pViewport->X) + (1 + pOut->x) * float(pViewport->Width) / 2;
        pOut->y = float(pViewport->Y) + (1 - pOut->y) * float(pViewport->Height) / 2;
        pOut->z = pViewport->MinZ + pOut->z * (pViewport->MaxZ - pViewport->MinZ);
    }
    return pOut;
}

// The weights add up to 1 after the final halving. At s = 0.5 they are -0.0625, 0.5625, 0.5625 and
// -0.0625; v0 and v3 only shape the tangents at the two ends.
D3DXVECTOR3* D3DXVec3CatmullRom(D3DXVECTOR3* pOut, const D3DXVECTOR3* v0, const D3DXVECTOR3* v1, const D3DXVECTOR3* v2,
                                const D3DXVECTOR3* v3, float s)
{
    const float s2 = s * s, s3 = s2 * s;
    *pOut = (*v0 * (2 * s2 - s3 - s) + *v1 * (3 * s3 - 5 * s2 + 2) + *v2 * (4 * s2 - 3 * s3 + s) + *v3 * (s3 - s2)) * 0.5f;
    return pOut;
}

// Adds up the matrix rows weighted by x, y, z and w, the same scheme as one row of
// D3DXMatrixMultiply.
D3DXVECTOR4* D3DXVec4Transform(D3DXVECTOR4* pOut, const D3DXVECTOR4* v, const D3DXMATRIX* pMatrix)
{
    const __m128 xy =
        _mm_add_ps(_mm_mul_ps(_mm_set1_ps(v->x), _mm_loadu_ps(pMatrix->m[0])), _mm_mul_ps(_mm_set1_ps(v->y), _mm_loadu_ps(pMatrix->m[1])));
    const __m128 zw =
        _mm_add_ps(_mm_mul_ps(_mm_set1_ps(v->z), _mm_loadu_ps(pMatrix->m[2])), _mm_mul_ps(_mm_set1_ps(v->w), _mm_loadu_ps(pMatrix->m[3])));
    _mm_storeu_ps(&pOut->x, _mm_add_ps(xy, zw));
    return pOut;
}

// Multiplies out the three half-angle quaternions for roll, pitch and yaw, applied in that order.
D3DXQUATERNION* D3DXQuaternionRotationYawPitchRoll(D3DXQUATERNION* pOut, float fYaw, float fPitch, float fRoll)
{
    const float sy = std::sin(fYaw / 2), cy = std::cos(fYaw / 2), sp = std::sin(fPitch / 2), cp = std::cos(fPitch / 2);
    const float sr = std::sin(fRoll / 2), cr = std::cos(fRoll / 2);
    *pOut = {cy * sp * cr + sy * cp * sr, sy * cp * cr - cy * sp * sr, cy * cp * sr - sy * sp * cr, cy * cp * cr + sy * sp * sr};
    return pOut;
}

// Expects a pure rotation in the upper 3 x 3; scaling has to be removed beforehand. A quaternion
// and its negative mean the same rotation, and either may come out.
D3DXQUATERNION* D3DXQuaternionRotationMatrix(D3DXQUATERNION* pOut, const D3DXMATRIX* pMatrix)
{
    const auto& m = pMatrix->m;
    const float fTrace = m[0][0] + m[1][1] + m[2][2];
    if (fTrace > 0) {
        // For a unit quaternion the trace is 4 * w * w - 1, so s is 4w. Differences such as
        // m[1][2] - m[2][1] are 4xw, and dividing by s leaves x.
        const float s = 2 * std::sqrt(fTrace + 1);
        *pOut = {(m[1][2] - m[2][1]) / s, (m[2][0] - m[0][2]) / s, (m[0][1] - m[1][0]) / s, s / 4};
        return pOut;
    }
    // Built around the largest part, so that nothing small divides.
    const int i = m[0][0] >= m[1][1] && m[0][0] >= m[2][2] ? 0 : m[1][1] >= m[2][2] ? 1 : 2;
    // j and k follow i cyclically, which keeps the sign of the w term right for each choice of i.
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    // s is four times the largest part. A half turn about X has the diagonal 1, -1, -1: i is 0,
    // the root is of 4, s is 4 and the result (1, 0, 0, 0). The lower bound keeps rounding from
    // giving the root of a negative number or a division by 0.
    const float s = 2 * std::sqrt(std::fmax(1 + m[i][i] - m[j][j] - m[k][k], 1e-12f));
    float q[4];
    q[i] = s / 4;
    q[j] = (m[i][j] + m[j][i]) / s;
    q[k] = (m[i][k] + m[k][i]) / s;
    q[3] = (m[j][k] - m[k][j]) / s;
    *pOut = D3DXQUATERNION(q);
    return pOut;
}

// Weights both ends by sines, for an even turning speed. Both are expected to have unit length,
// and t is not clamped.
D3DXQUATERNION* D3DXQuaternionSlerp(D3DXQUATERNION* pOut, const D3DXQUATERNION* a, const D3DXQUATERNION* b, float t)
{
    const float fDot = a->x * b->x + a->y * b->y + a->z * b->z + a->w * b->w;
    // b and its negative are the same rotation; with a negative dot product the negated one is
    // nearer.
    const float fSide = fDot < 0 ? -1.0f : 1.0f;
    float fFromA = 1 - t, fFromB = t;
    // Close to 1 the sine nears 0 and would divide badly, so the plain weights 1 - t and t stay.
    // This also keeps acos from a cosine that rounding has pushed above 1.
    if (const float fCosine = fDot * fSide; fCosine < 0.9999f) {
        const float fAngle = std::acos(fCosine), fSine = std::sin(fAngle);
        fFromA = std::sin(fFromA * fAngle) / fSine;
        fFromB = std::sin(fFromB * fAngle) / fSine;
    }
    fFromB *= fSide;
    *pOut = {a->x * fFromA + b->x * fFromB, a->y * fFromA + b->y * fFromB, a->z * fFromA + b->z * fFromB, a->w * fFromA + b->w * fFromB};
    return pOut;
}

D3DXPLANE* D3DXPlaneFromPoints(D3DXPLANE* pOut, const D3DXVECTOR3* a, const D3DXVECTOR3* b, const D3DXVECTOR3* c)
{
    const D3DXVECTOR3 toB = *b - *a, toC = *c - *a;
    D3DXVECTOR3 normal;
    // The order of the points picks the side: (0, 0, 0), (0, 1, 0), (1, 0, 0) gives the normal (0,
    // 0, -1), and swapping b and c turns it round. Points on one line give a plane of zeros.
    D3DXVec3Normalize(&normal, D3DXVec3Cross(&normal, &toB, &toC));
    *pOut = {normal.x, normal.y, normal.z, -D3DXVec3Dot(&normal, a)};
    return pOut;
}

// Solves for u, v and the distance with Cramer's rule, known as the Möller-Trumbore method. The
// outputs are written only on a hit.
BOOL D3DXIntersectTri(const D3DXVECTOR3* p0, const D3DXVECTOR3* p1, const D3DXVECTOR3* p2, const D3DXVECTOR3* pFrom,
                      const D3DXVECTOR3* pDirection, float* u, float* v, float* pDistance)
{
    const D3DXVECTOR3 edge1 = *p1 - *p0, edge2 = *p2 - *p0, toFrom = *pFrom - *p0;
    D3DXVECTOR3 p, q;
    D3DXVec3Cross(&p, pDirection, &edge2);
    const float fDeterminant = D3DXVec3Dot(&edge1, &p);
    // Zero when the ray runs parallel to the triangle or the triangle has no area. Either sign is
    // accepted, which makes both sides count.
    if (fDeterminant == 0)
        return FALSE;
    const float fHitU = D3DXVec3Dot(&toFrom, &p) / fDeterminant;
    D3DXVec3Cross(&q, &toFrom, &edge1);
    const float fHitV = D3DXVec3Dot(pDirection, &q) / fDeterminant;
    const float fHitDistance = D3DXVec3Dot(&edge2, &q) / fDeterminant;
    // Points on an edge or corner count as hits. Written as a negated condition so that NaN, which
    // fails each comparison, is a miss.
    if (!(fHitU >= 0 && fHitV >= 0 && fHitU + fHitV <= 1 && fHitDistance >= 0))
        return FALSE;
    if (u)
        *u = fHitU;
    if (v)
        *v = fHitV;
    if (pDistance)
        *pDistance = fHitDistance;
    return TRUE;
}

// Rounds to the nearest half, with ties going to the even value. The sign is split off first, so
// the branches compare sizes as integers; the bit patterns of positive floats sort like their
// values.
D3DXFLOAT16* D3DXFloat32To16Array(D3DXFLOAT16* pOut, const float* in, UINT nCount)
{
    for (UINT i = 0; i < nCount; ++i) {
        DWORD nBits;
        std::memcpy(&nBits, &in[i], sizeof(nBits));
        const DWORD nSign = nBits >> 16 & 0x8000, nSize = nBits & 0x7FFFFFFF;
        DWORD nHalf;
        if (nSize > 0x7F800000) {
            // NaN keeps its sign, but its other bits are replaced by one fixed pattern.
            nHalf = 0x7E00;   // not a number
        } else if (nSize >= 0x477FF000) {
            // 0x477FF000 is 65520, midway between the largest half, 65504, and 65536. Infinity
            // takes this branch too.
            nHalf = 0x7C00;   // rounds beyond the largest
        } else if (nSize < 0x38800000) {
            // Below 2^-14 a half has no leading one bit and simply counts steps. Rounding up to
            // 1024 gives 0x400, which is rightly the smallest normal half.
            nHalf = DWORD(std::nearbyint(std::fabs(in[i]) * 16777216.0f));   // steps of 2^-24
        } else {
            // Moves the exponent bias from 127 to 15 and drops 13 mantissa bits. The added 0xFFF
            // plus the lowest kept bit rounds ties to even, and a carry runs on into the exponent.
            // For 1.0, 0x3F800000 becomes 0x07800000 and then 0x3C00.
            nHalf = (nSize - 0x38000000 + 0xFFF + (nSize >> 13 & 1)) >> 13;
        }
        pOut[i].value = WORD(nSign | nHalf);
    }
    return pOut;
}
