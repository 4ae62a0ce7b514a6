#pragma once

#include "d3dx9math.h"
#include "wintypes.h"

#include <vector>

class NxActor;
class NxTriangleMesh;

/// Vertices are physics units, three floats each. fSolidDownTo: how far below what is under the surface is lifted out of it, 0: not
/// at all. Null: there is nothing to build.
NxTriangleMesh* TwMakeTriangleMesh(const std::vector<float>& vertices, const std::vector<UINT>& triangles, float fSolidDownTo);

/// A surface that stays where it is and holds what falls on it, as the deck of a bridge does.
class CTwPhysicsSurface
{
public:
    explicit CTwPhysicsSurface(const std::vector<D3DXVECTOR3>& corners);   // three of each triangle
    ~CTwPhysicsSurface();
    CTwPhysicsSurface(const CTwPhysicsSurface&) = delete;
    CTwPhysicsSurface& operator=(const CTwPhysicsSurface&) = delete;

private:
    NxTriangleMesh* m_pMesh;
    NxActor* m_pActor = nullptr;
};
