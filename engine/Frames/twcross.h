#pragma once
#include "d3dx9math.h"
#include "twbox.h"
#include "twfrustum.h"
#include "twsintable.h"

/// A coordinate frame that is at the same time a world matrix. Angles are steps of 1/1024 turn.
class CTwCross
{
public:
    CTwCross() { Reset(); }
    CTwCross(const D3DXMATRIX& matrix) { *this = matrix; }
    CTwCross& operator=(const D3DXMATRIX& matrix);

    void Reset();
    void SetPosition(float x, float y, float z);
    D3DXVECTOR3 GetPosition() const { return D3DXVECTOR3(m_Position.x, m_Position.y, m_Position.z); }

    /// The frame itself, seen as a matrix.
    D3DXMATRIX& GetMatrix() { return *reinterpret_cast<D3DXMATRIX*>(this); }
    const D3DXMATRIX& GetMatrix() const { return *reinterpret_cast<const D3DXMATRIX*>(this); }
    void GetViewMatrix(D3DXMATRIX& out) const;

    void CopyAxes(const CTwCross* pOther);
    /// The other frame turned a quarter turn about its right axis: its up becomes the front.
    void SetUpFromFront(const CTwCross& other);

    // About the frame's own axes.
    void RotateYaw(int nSteps);
    void RotatePitch(int nSteps);
    void RotateRoll(int nSteps);
    // About the world's Y, X and Z axis.
    void RotateYawMatrix(int nSteps);
    void RotatePitchMatrix(int nSteps);
    void RotateRollMatrix(int nSteps);

    // Square up the axes, keeping the front, up or right one.
    void Orthonormalize();
    void OrthonormalizeUp();
    void OrthonormalizeRight();

    /// Faces the target; pUp, when given, is the rough up direction. A target closer than 0.01 changes nothing.
    void LookAt(const D3DXVECTOR3& target, const D3DXVECTOR3* pUp);

    D3DXVECTOR4 m_XVector;   // right
    D3DXVECTOR4 m_YVector;   // up
    D3DXVECTOR4 m_ZVector;   // front
    D3DXVECTOR4 m_Position;
};

/// out = a x b; out may be a or b.
void Vec3Cross(D3DXVECTOR3& out, const D3DXVECTOR3& a, const D3DXVECTOR3& b);

/// Normalises the matrix's three axes and returns their former lengths. An axis without length stays.
D3DXVECTOR3 RemoveScale(D3DXMATRIX& matrix);
