/*
 * Turns, squares up and aims a coordinate frame whose rows are the axes and the position of a
 * world matrix. Axes are read through Axis and written through SetAxis, which leaves the fourth
 * number of a row alone, so that the frame stays usable as a matrix. A turn computes one or two
 * axes and derives the next by a cross product: right = up x front, up = front x right, front =
 * right x up. Swapped factors would mirror the frame.
 */
#include "twcross.h"
#include <cstring>
#include "twdiagnostics.h"

namespace {

constexpr int STEPS = 1024;

D3DXVECTOR3 Axis(const D3DXVECTOR4& row) { return D3DXVECTOR3(row.x, row.y, row.z); }

void SetAxis(D3DXVECTOR4& row, const D3DXVECTOR3& v)
{
    row.x = v.x;
    row.y = v.y;
    row.z = v.z;
}

D3DXVECTOR3 Normalized(const D3DXVECTOR3& v)
{
    D3DXVECTOR3 out;
    D3DXVec3Normalize(&out, &v);
    return out;
}

D3DXVECTOR3 UnitCross(const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    D3DXVECTOR3 out;
    Vec3Cross(out, a, b);
    return Normalized(out);
}

// In Orthonormalize and OrthonormalizeUp right is up x front, which has no length if those two are
// parallel. The negated comparison is also true for NaN.
void CheckAxes(const CTwCross& frame)
{
    const D3DXVECTOR3 right = Axis(frame.m_XVector);
    if (!(D3DXVec3LengthSq(&right) > 0))
        TwDebugPrint("CTwCross : the axes are parallel\n");
}

// The tables hold steps 0 to 1023. The mask brings negative steps there too: -1 becomes 1023, 1024
// becomes 0.
int WrapSteps(int nSteps) { return nSteps & (STEPS - 1); }

D3DXMATRIX Rotation(int nSteps, D3DXMATRIX* (*pfnRotation)(D3DXMATRIX*, float))
{
    D3DXMATRIX matrix;
    // Steps to degrees to radians: 256 * 360 / 1024 = 90, which is 1.5708. D3DX takes any angle,
    // so nothing is wrapped.
    pfnRotation(&matrix, nSteps * 360.0f / STEPS * 0.017453292f);
    return matrix;
}

void TurnByMatrix(CTwCross& frame, const D3DXMATRIX& rotation)
{
    D3DXVECTOR3 front = Axis(frame.m_ZVector), right = Axis(frame.m_XVector), up;
    D3DXVec3TransformNormal(&front, &front, &rotation);
    D3DXVec3TransformNormal(&right, &right, &rotation);
    front = Normalized(front);
    right = Normalized(right);
    // Up is derived instead of turned; it has length 1 only if front and right are at a right
    // angle.
    Vec3Cross(up, front, right);
    SetAxis(frame.m_ZVector, front);
    SetAxis(frame.m_XVector, right);
    SetAxis(frame.m_YVector, up);
}

}

void Vec3Cross(D3DXVECTOR3& out, const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    out = D3DXVECTOR3(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);
}

CTwCross& CTwCross::operator=(const D3DXMATRIX& matrix)
{
    GetMatrix() = matrix;
    return *this;
}

void CTwCross::Reset() { D3DXMatrixIdentity(&GetMatrix()); }

void CTwCross::SetPosition(float x, float y, float z) { SetAxis(m_Position, D3DXVECTOR3(x, y, z)); }

void CTwCross::GetViewMatrix(D3DXMATRIX& out) const
{
    const D3DXVECTOR3 eye = GetPosition(), at = eye + Axis(m_ZVector), up = Axis(m_YVector);
    D3DXMatrixLookAtLH(&out, &eye, &at, &up);
}

void CTwCross::CopyAxes(const CTwCross* pOther)
{
    if (!pOther)
        return;
    SetAxis(m_XVector, Axis(pOther->m_XVector));
    SetAxis(m_YVector, Axis(pOther->m_YVector));
    SetAxis(m_ZVector, Axis(pOther->m_ZVector));
}

void CTwCross::SetUpFromFront(const CTwCross& other)
{
    // Both are copied before anything is written, so that other may be this frame. An upright
    // frame gets up (0, 0, 1) and front (0, -1, 0).
    const D3DXVECTOR3 up = Axis(other.m_ZVector), front = -Axis(other.m_YVector);
    SetAxis(m_XVector, Axis(other.m_XVector));
    SetAxis(m_YVector, up);
    SetAxis(m_ZVector, front);
    SetAxis(m_Position, other.GetPosition());
}

void CTwCross::RotateYaw(int nSteps)
{
    const float s = g_pSinTable[WrapSteps(nSteps)], c = g_pCosTable[WrapSteps(nSteps)];
    // At 256 steps s is 1 and c is 0: front becomes -right, and right, rebuilt as up x front,
    // becomes the old front.
    const D3DXVECTOR3 front = Normalized(Axis(m_ZVector) * c - Axis(m_XVector) * s);
    SetAxis(m_ZVector, front);
    SetAxis(m_XVector, UnitCross(Axis(m_YVector), front));
}

void CTwCross::RotatePitch(int nSteps)
{
    const float s = g_pSinTable[WrapSteps(nSteps)], c = g_pCosTable[WrapSteps(nSteps)];
    const D3DXVECTOR3 front = Normalized(Axis(m_ZVector) * c - Axis(m_YVector) * s);
    SetAxis(m_ZVector, front);
    SetAxis(m_YVector, UnitCross(front, Axis(m_XVector)));
}

void CTwCross::RotateRoll(int nSteps)
{
    const float s = g_pSinTable[WrapSteps(nSteps)], c = g_pCosTable[WrapSteps(nSteps)];
    const D3DXVECTOR3 up = Normalized(Axis(m_YVector) * c + Axis(m_XVector) * s);
    SetAxis(m_YVector, up);
    SetAxis(m_XVector, UnitCross(up, Axis(m_ZVector)));
}

// The signs make positive steps turn an upright frame the same way as RotateYaw, RotatePitch and
// RotateRoll do.
void CTwCross::RotateYawMatrix(int nSteps) { TurnByMatrix(*this, Rotation(-nSteps, D3DXMatrixRotationY)); }
void CTwCross::RotatePitchMatrix(int nSteps) { TurnByMatrix(*this, Rotation(nSteps, D3DXMatrixRotationX)); }
void CTwCross::RotateRollMatrix(int nSteps) { TurnByMatrix(*this, Rotation(-nSteps, D3DXMatrixRotationZ)); }

void CTwCross::Orthonormalize()
{
    // Right comes first, because the new up is built from it. Front keeps its length, so LookAt
    // normalises it beforehand.
    SetAxis(m_XVector, UnitCross(Axis(m_YVector), Axis(m_ZVector)));
    SetAxis(m_YVector, UnitCross(Axis(m_ZVector), Axis(m_XVector)));
    CheckAxes(*this);
}

void CTwCross::OrthonormalizeUp()
{
    SetAxis(m_XVector, UnitCross(Axis(m_YVector), Axis(m_ZVector)));
    SetAxis(m_ZVector, UnitCross(Axis(m_XVector), Axis(m_YVector)));
    CheckAxes(*this);
}

void CTwCross::OrthonormalizeRight()
{
    SetAxis(m_YVector, UnitCross(Axis(m_ZVector), Axis(m_XVector)));
    SetAxis(m_ZVector, UnitCross(Axis(m_XVector), Axis(m_YVector)));
    CheckAxes(*this);
}

void CTwCross::LookAt(const D3DXVECTOR3& target, const D3DXVECTOR3* pUp)
{
    const D3DXVECTOR3 direction = target - GetPosition();
    if (D3DXVec3Length(&direction) < 0.01f)
        return;
    SetAxis(m_ZVector, Normalized(direction));
    if (pUp)
        SetAxis(m_YVector, *pUp);
    Orthonormalize();
}

D3DXVECTOR3 RemoveScale(D3DXMATRIX& matrix)
{
    D3DXVECTOR3 scale;
    for (int nAxis = 0; nAxis < 3; ++nAxis) {
        // A row (3, 4, 0) has the length 5 and becomes (0.6, 0.8, 0). Lengths have no sign, so a
        // mirrored matrix stays mirrored.
        const D3DXVECTOR3 row(matrix.m[nAxis]);
        scale[nAxis] = D3DXVec3Length(&row);
        for (int i = 0; i < 3 && scale[nAxis] > 0; ++i)
            matrix.m[nAxis][i] /= scale[nAxis];
    }
    return scale;
}
