#include "d3dx9math.h"

#include <cstring>
#include <utility>
#include <xmmintrin.h>

D3DXMATRIX::D3DXMATRIX(const float* p) { std::memcpy(&m[0][0], p, sizeof(m)); }

D3DXMATRIX::D3DXMATRIX(float m11, float m12, float m13, float m14, float m21, float m22, float m23, float m24, float m31, float m32,
                       float m33, float m34, float m41, float m42, float m43, float m44)
{
    const float rows[16] = {m11, m12, m13, m14, m21, m22, m23, m24, m31, m32, m33, m34, m41, m42, m43, m44};
    std::memcpy(&m[0][0], rows, sizeof(m));
}

namespace {

template <typename Operation>
D3DXMATRIX EachElement(Operation operation)
{
    D3DXMATRIX out;
    for (UINT row = 0; row < 4; row++)
        for (UINT column = 0; column < 4; column++)
            out(row, column) = operation(row, column);
    return out;
}

}

D3DXMATRIX D3DXMATRIX::operator*(const D3DXMATRIX& other) const
{
    D3DXMATRIX out;
    D3DXMatrixMultiply(&out, this, &other);
    return out;
}

D3DXMATRIX D3DXMATRIX::operator+(const D3DXMATRIX& other) const
{
    return EachElement([&](UINT row, UINT column) { return (*this)(row, column) + other(row, column); });
}

D3DXMATRIX D3DXMATRIX::operator-(const D3DXMATRIX& other) const
{
    return EachElement([&](UINT row, UINT column) { return (*this)(row, column) - other(row, column); });
}

D3DXMATRIX D3DXMATRIX::operator*(float f) const
{
    return EachElement([&](UINT row, UINT column) { return (*this)(row, column) * f; });
}

D3DXMATRIX D3DXMATRIX::operator/(float f) const
{
    return EachElement([&](UINT row, UINT column) { return (*this)(row, column) / f; });
}

bool D3DXMATRIX::operator==(const D3DXMATRIX& other) const
{
    for (UINT row = 0; row < 4; row++)
        for (UINT column = 0; column < 4; column++)
            if ((*this)(row, column) != other(row, column))
                return false;
    return true;
}

D3DXMATRIX* D3DXMatrixIdentity(D3DXMATRIX* out) { return D3DXMatrixScaling(out, 1, 1, 1); }

D3DXMATRIX* D3DXMatrixMultiply(D3DXMATRIX* out, const D3DXMATRIX* first, const D3DXMATRIX* second)
{
    const __m128 row0 = _mm_loadu_ps(second->m[0]), row1 = _mm_loadu_ps(second->m[1]);
    const __m128 row2 = _mm_loadu_ps(second->m[2]), row3 = _mm_loadu_ps(second->m[3]);
    for (int row = 0; row < 4; row++) {
        const float* f = first->m[row];
        const __m128 xy = _mm_add_ps(_mm_mul_ps(_mm_set1_ps(f[0]), row0), _mm_mul_ps(_mm_set1_ps(f[1]), row1));
        const __m128 zw = _mm_add_ps(_mm_mul_ps(_mm_set1_ps(f[2]), row2), _mm_mul_ps(_mm_set1_ps(f[3]), row3));
        _mm_storeu_ps(out->m[row], _mm_add_ps(xy, zw));
    }
    return out;
}

D3DXMATRIX* D3DXMatrixTranspose(D3DXMATRIX* out, const D3DXMATRIX* matrix)
{
    *out = EachElement([&](UINT row, UINT column) { return (*matrix)(column, row); });
    return out;
}

D3DXMATRIX* D3DXMatrixInverse(D3DXMATRIX* out, float* determinant, const D3DXMATRIX* matrix)
{
    const auto& m = matrix->m;
    // The 2 x 2 determinants of the upper and of the lower two rows.
    const auto upper = [&](int a, int b) { return m[0][a] * m[1][b] - m[0][b] * m[1][a]; };
    const auto lower = [&](int a, int b) { return m[2][a] * m[3][b] - m[2][b] * m[3][a]; };
    const float u01 = upper(0, 1), u02 = upper(0, 2), u03 = upper(0, 3), u12 = upper(1, 2), u13 = upper(1, 3), u23 = upper(2, 3);
    const float l01 = lower(0, 1), l02 = lower(0, 2), l03 = lower(0, 3), l12 = lower(1, 2), l13 = lower(1, 3), l23 = lower(2, 3);
    const float det = u01 * l23 - u02 * l13 + u03 * l12 + u12 * l03 - u13 * l02 + u23 * l01;
    if (determinant)
        *determinant = det;
    if (det == 0)
        return nullptr;

    const D3DXMATRIX adjoint(m[1][1] * l23 - m[1][2] * l13 + m[1][3] * l12, -m[0][1] * l23 + m[0][2] * l13 - m[0][3] * l12,
                             m[3][1] * u23 - m[3][2] * u13 + m[3][3] * u12, -m[2][1] * u23 + m[2][2] * u13 - m[2][3] * u12,
                             -m[1][0] * l23 + m[1][2] * l03 - m[1][3] * l02, m[0][0] * l23 - m[0][2] * l03 + m[0][3] * l02,
                             -m[3][0] * u23 + m[3][2] * u03 - m[3][3] * u02, m[2][0] * u23 - m[2][2] * u03 + m[2][3] * u02,
                             m[1][0] * l13 - m[1][1] * l03 + m[1][3] * l01, -m[0][0] * l13 + m[0][1] * l03 - m[0][3] * l01,
                             m[3][0] * u13 - m[3][1] * u03 + m[3][3] * u01, -m[2][0] * u13 + m[2][1] * u03 - m[2][3] * u01,
                             -m[1][0] * l12 + m[1][1] * l02 - m[1][2] * l01, m[0][0] * l12 - m[0][1] * l02 + m[0][2] * l01,
                             -m[3][0] * u12 + m[3][1] * u02 - m[3][2] * u01, m[2][0] * u12 - m[2][1] * u02 + m[2][2] * u01);
    *out = adjoint * (1 / det);
    return out;
}

D3DXMATRIX* D3DXMatrixTranslation(D3DXMATRIX* out, float x, float y, float z)
{
    *out = D3DXMATRIX(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixScaling(D3DXMATRIX* out, float x, float y, float z)
{
    *out = D3DXMATRIX(x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixRotationX(D3DXMATRIX* out, float angle)
{
    const float s = std::sin(angle), c = std::cos(angle);
    *out = D3DXMATRIX(1, 0, 0, 0, 0, c, s, 0, 0, -s, c, 0, 0, 0, 0, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixRotationY(D3DXMATRIX* out, float angle)
{
    const float s = std::sin(angle), c = std::cos(angle);
    *out = D3DXMATRIX(c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0, 0, 0, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixRotationZ(D3DXMATRIX* out, float angle)
{
    const float s = std::sin(angle), c = std::cos(angle);
    *out = D3DXMATRIX(c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixRotationAxis(D3DXMATRIX* out, const D3DXVECTOR3* axis, float angle)
{
    D3DXVECTOR3 n;
    D3DXVec3Normalize(&n, axis);
    const float s = std::sin(angle), c = std::cos(angle), t = 1 - c;
    *out = D3DXMATRIX(t * n.x * n.x + c, t * n.x * n.y + s * n.z, t * n.x * n.z - s * n.y, 0, t * n.x * n.y - s * n.z, t * n.y * n.y + c,
                      t * n.y * n.z + s * n.x, 0, t * n.x * n.z + s * n.y, t * n.y * n.z - s * n.x, t * n.z * n.z + c, 0, 0, 0, 0, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixRotationYawPitchRoll(D3DXMATRIX* out, float yaw, float pitch, float roll)
{
    D3DXMATRIX x, y, z;
    D3DXMatrixRotationX(&x, pitch);
    D3DXMatrixRotationY(&y, yaw);
    D3DXMatrixRotationZ(&z, roll);
    *out = z * x * y;
    return out;
}

D3DXMATRIX* D3DXMatrixRotationQuaternion(D3DXMATRIX* out, const D3DXQUATERNION* rotation)
{
    const auto [x, y, z, w] = *rotation;
    *out = D3DXMATRIX(1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w), 0, 2 * (x * y - z * w), 1 - 2 * (x * x + z * z),
                      2 * (y * z + x * w), 0, 2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y), 0, 0, 0, 0, 1);
    return out;
}

D3DXMATRIX* D3DXMatrixTransformation(D3DXMATRIX* out, const D3DXVECTOR3* scaleCentre, const D3DXQUATERNION* scaleRotation,
                                     const D3DXVECTOR3* scale, const D3DXVECTOR3* rotationCentre, const D3DXQUATERNION* rotation,
                                     const D3DXVECTOR3* translation)
{
    D3DXMATRIX result, part;
    D3DXMatrixIdentity(&result);
    const auto move = [&](const D3DXVECTOR3& by) { result *= *D3DXMatrixTranslation(&part, by.x, by.y, by.z); };

    if (scale) {
        if (scaleCentre)
            move(-*scaleCentre);
        D3DXMATRIX axes;
        if (scaleRotation) {
            D3DXMatrixRotationQuaternion(&axes, scaleRotation);
            result *= *D3DXMatrixTranspose(&part, &axes);
        }
        result *= *D3DXMatrixScaling(&part, scale->x, scale->y, scale->z);
        if (scaleRotation)
            result *= axes;
        if (scaleCentre)
            move(*scaleCentre);
    }
    if (rotation) {
        if (rotationCentre)
            move(-*rotationCentre);
        result *= *D3DXMatrixRotationQuaternion(&part, rotation);
        if (rotationCentre)
            move(*rotationCentre);
    }
    if (translation)
        move(*translation);
    *out = result;
    return out;
}

D3DXMATRIX* D3DXMatrixLookAtLH(D3DXMATRIX* out, const D3DXVECTOR3* eye, const D3DXVECTOR3* at, const D3DXVECTOR3* up)
{
    D3DXVECTOR3 x, y, z = *at - *eye;
    D3DXVec3Normalize(&z, &z);
    D3DXVec3Normalize(&x, D3DXVec3Cross(&x, up, &z));
    D3DXVec3Cross(&y, &z, &x);
    *out = D3DXMATRIX(x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0, -D3DXVec3Dot(&x, eye), -D3DXVec3Dot(&y, eye),
                      -D3DXVec3Dot(&z, eye), 1);
    return out;
}

D3DXMATRIX* D3DXMatrixPerspectiveFovLH(D3DXMATRIX* out, float fovY, float aspect, float zn, float zf)
{
    const float yScale = 1 / std::tan(fovY / 2), depth = zf / (zf - zn);
    *out = D3DXMATRIX(yScale / aspect, 0, 0, 0, 0, yScale, 0, 0, 0, 0, depth, 1, 0, 0, -zn * depth, 0);
    return out;
}

D3DXMATRIX* D3DXMatrixOrthoLH(D3DXMATRIX* out, float width, float height, float zn, float zf)
{
    return D3DXMatrixOrthoOffCenterLH(out, -width / 2, width / 2, -height / 2, height / 2, zn, zf);
}

D3DXMATRIX* D3DXMatrixOrthoOffCenterLH(D3DXMATRIX* out, float left, float right, float bottom, float top, float zn, float zf)
{
    *out = D3DXMATRIX(2 / (right - left), 0, 0, 0, 0, 2 / (top - bottom), 0, 0, 0, 0, 1 / (zf - zn), 0, (left + right) / (left - right),
                      (top + bottom) / (bottom - top), zn / (zn - zf), 1);
    return out;
}

D3DXMATRIX* D3DXMatrixReflect(D3DXMATRIX* out, const D3DXPLANE* plane)
{
    const float length = std::sqrt(plane->a * plane->a + plane->b * plane->b + plane->c * plane->c);
    const float scale = length == 0 ? 0 : 1 / length;
    const float a = plane->a * scale, b = plane->b * scale, c = plane->c * scale, d = plane->d * scale;
    *out = D3DXMATRIX(1 - 2 * a * a, -2 * b * a, -2 * c * a, 0, -2 * a * b, 1 - 2 * b * b, -2 * c * b, 0, -2 * a * c, -2 * b * c,
                      1 - 2 * c * c, 0, -2 * a * d, -2 * b * d, -2 * c * d, 1);
    return out;
}

D3DXVECTOR3* D3DXVec3Normalize(D3DXVECTOR3* out, const D3DXVECTOR3* v)
{
    const float length = D3DXVec3Length(v);
    *out = length == 0 ? D3DXVECTOR3(0, 0, 0) : *v / length;
    return out;
}

D3DXVECTOR3* D3DXVec3TransformCoord(D3DXVECTOR3* out, const D3DXVECTOR3* v, const D3DXMATRIX* matrix)
{
    D3DXVECTOR4 point;
    D3DXVec3Transform(&point, v, matrix);
    *out = D3DXVECTOR3(point.x, point.y, point.z) / point.w;
    return out;
}

D3DXVECTOR3* D3DXVec3TransformNormal(D3DXVECTOR3* out, const D3DXVECTOR3* v, const D3DXMATRIX* matrix)
{
    const auto& m = matrix->m;
    *out = {v->x * m[0][0] + v->y * m[1][0] + v->z * m[2][0], v->x * m[0][1] + v->y * m[1][1] + v->z * m[2][1],
            v->x * m[0][2] + v->y * m[1][2] + v->z * m[2][2]};
    return out;
}

D3DXVECTOR4* D3DXVec3Transform(D3DXVECTOR4* out, const D3DXVECTOR3* v, const D3DXMATRIX* matrix)
{
    const D3DXVECTOR4 point(*v, 1);
    return D3DXVec4Transform(out, &point, matrix);
}

D3DXVECTOR3* D3DXVec3Project(D3DXVECTOR3* out, const D3DXVECTOR3* v, const D3DVIEWPORT9* viewport, const D3DXMATRIX* projection,
                             const D3DXMATRIX* view, const D3DXMATRIX* world)
{
    D3DXMATRIX all;
    D3DXMatrixIdentity(&all);
    for (const D3DXMATRIX* matrix : {world, view, projection})
        if (matrix)
            all *= *matrix;
    D3DXVec3TransformCoord(out, v, &all);
    if (viewport) {
        out->x = float(viewport->X) + (1 + out->x) * float(viewport->Width) / 2;
        out->y = float(viewport->Y) + (1 - out->y) * float(viewport->Height) / 2;
        out->z = viewport->MinZ + out->z * (viewport->MaxZ - viewport->MinZ);
    }
    return out;
}

D3DXVECTOR3* D3DXVec3CatmullRom(D3DXVECTOR3* out, const D3DXVECTOR3* v0, const D3DXVECTOR3* v1, const D3DXVECTOR3* v2,
                                const D3DXVECTOR3* v3, float s)
{
    const float s2 = s * s, s3 = s2 * s;
    *out = (*v0 * (2 * s2 - s3 - s) + *v1 * (3 * s3 - 5 * s2 + 2) + *v2 * (4 * s2 - 3 * s3 + s) + *v3 * (s3 - s2)) * 0.5f;
    return out;
}

D3DXVECTOR4* D3DXVec4Transform(D3DXVECTOR4* out, const D3DXVECTOR4* v, const D3DXMATRIX* matrix)
{
    const __m128 xy =
        _mm_add_ps(_mm_mul_ps(_mm_set1_ps(v->x), _mm_loadu_ps(matrix->m[0])), _mm_mul_ps(_mm_set1_ps(v->y), _mm_loadu_ps(matrix->m[1])));
    const __m128 zw =
        _mm_add_ps(_mm_mul_ps(_mm_set1_ps(v->z), _mm_loadu_ps(matrix->m[2])), _mm_mul_ps(_mm_set1_ps(v->w), _mm_loadu_ps(matrix->m[3])));
    _mm_storeu_ps(&out->x, _mm_add_ps(xy, zw));
    return out;
}

D3DXQUATERNION* D3DXQuaternionRotationYawPitchRoll(D3DXQUATERNION* out, float yaw, float pitch, float roll)
{
    const float sy = std::sin(yaw / 2), cy = std::cos(yaw / 2), sp = std::sin(pitch / 2), cp = std::cos(pitch / 2);
    const float sr = std::sin(roll / 2), cr = std::cos(roll / 2);
    *out = {cy * sp * cr + sy * cp * sr, sy * cp * cr - cy * sp * sr, cy * cp * sr - sy * sp * cr, cy * cp * cr + sy * sp * sr};
    return out;
}

D3DXQUATERNION* D3DXQuaternionRotationMatrix(D3DXQUATERNION* out, const D3DXMATRIX* matrix)
{
    const auto& m = matrix->m;
    const float trace = m[0][0] + m[1][1] + m[2][2];
    if (trace > 0) {
        const float s = 2 * std::sqrt(trace + 1);
        *out = {(m[1][2] - m[2][1]) / s, (m[2][0] - m[0][2]) / s, (m[0][1] - m[1][0]) / s, s / 4};
        return out;
    }
    // Built around the largest part, so that nothing small divides.
    const int i = m[0][0] >= m[1][1] && m[0][0] >= m[2][2] ? 0 : m[1][1] >= m[2][2] ? 1 : 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const float s = 2 * std::sqrt(std::fmax(1 + m[i][i] - m[j][j] - m[k][k], 1e-12f));
    float q[4];
    q[i] = s / 4;
    q[j] = (m[i][j] + m[j][i]) / s;
    q[k] = (m[i][k] + m[k][i]) / s;
    q[3] = (m[j][k] - m[k][j]) / s;
    *out = D3DXQUATERNION(q);
    return out;
}

D3DXQUATERNION* D3DXQuaternionSlerp(D3DXQUATERNION* out, const D3DXQUATERNION* a, const D3DXQUATERNION* b, float t)
{
    const float dot = a->x * b->x + a->y * b->y + a->z * b->z + a->w * b->w;
    const float side = dot < 0 ? -1.0f : 1.0f;
    float fromA = 1 - t, fromB = t;
    if (const float cosine = dot * side; cosine < 0.9999f) {
        const float angle = std::acos(cosine), sine = std::sin(angle);
        fromA = std::sin(fromA * angle) / sine;
        fromB = std::sin(fromB * angle) / sine;
    }
    fromB *= side;
    *out = {a->x * fromA + b->x * fromB, a->y * fromA + b->y * fromB, a->z * fromA + b->z * fromB, a->w * fromA + b->w * fromB};
    return out;
}

D3DXPLANE* D3DXPlaneFromPoints(D3DXPLANE* out, const D3DXVECTOR3* a, const D3DXVECTOR3* b, const D3DXVECTOR3* c)
{
    const D3DXVECTOR3 toB = *b - *a, toC = *c - *a;
    D3DXVECTOR3 normal;
    D3DXVec3Normalize(&normal, D3DXVec3Cross(&normal, &toB, &toC));
    *out = {normal.x, normal.y, normal.z, -D3DXVec3Dot(&normal, a)};
    return out;
}

BOOL D3DXIntersectTri(const D3DXVECTOR3* p0, const D3DXVECTOR3* p1, const D3DXVECTOR3* p2, const D3DXVECTOR3* from,
                      const D3DXVECTOR3* direction, float* u, float* v, float* distance)
{
    const D3DXVECTOR3 edge1 = *p1 - *p0, edge2 = *p2 - *p0, toFrom = *from - *p0;
    D3DXVECTOR3 p, q;
    D3DXVec3Cross(&p, direction, &edge2);
    const float determinant = D3DXVec3Dot(&edge1, &p);
    if (determinant == 0)
        return FALSE;
    const float hitU = D3DXVec3Dot(&toFrom, &p) / determinant;
    D3DXVec3Cross(&q, &toFrom, &edge1);
    const float hitV = D3DXVec3Dot(direction, &q) / determinant;
    const float hitDistance = D3DXVec3Dot(&edge2, &q) / determinant;
    if (!(hitU >= 0 && hitV >= 0 && hitU + hitV <= 1 && hitDistance >= 0))
        return FALSE;
    if (u)
        *u = hitU;
    if (v)
        *v = hitV;
    if (distance)
        *distance = hitDistance;
    return TRUE;
}

D3DXFLOAT16* D3DXFloat32To16Array(D3DXFLOAT16* out, const float* in, UINT count)
{
    for (UINT i = 0; i < count; i++) {
        DWORD bits;
        std::memcpy(&bits, &in[i], sizeof(bits));
        const DWORD sign = bits >> 16 & 0x8000, size = bits & 0x7FFFFFFF;
        DWORD half;
        if (size > 0x7F800000) {
            half = 0x7E00;   // not a number
        } else if (size >= 0x477FF000) {
            half = 0x7C00;   // rounds beyond the largest
        } else if (size < 0x38800000) {
            half = DWORD(std::nearbyint(std::fabs(in[i]) * 16777216.0f));   // steps of 2^-24
        } else {
            half = (size - 0x38000000 + 0xFFF + (size >> 13 & 1)) >> 13;
        }
        out[i].value = WORD(sign | half);
    }
    return out;
}
