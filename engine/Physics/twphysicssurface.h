#pragma once

#include "d3dx9math.h"
#include "wintypes.h"

#include <vector>

class NxActor;
class NxScene;
class NxTriangleMesh;

/// A surface that stays where it is and holds what falls on it: a piece of the ground, or the deck of a bridge.
class CTwPhysicsSurface
{
public:
    explicit CTwPhysicsSurface(const std::vector<D3DXVECTOR3>& corners);   // three of each triangle
    /// In that scene. A triangle is three places in the list of corners. fSolidDownTo: how far below what is under the surface is
    /// lifted out of it, 0: not at all.
    CTwPhysicsSurface(const std::vector<D3DXVECTOR3>& corners, const std::vector<UINT>& triangles, float fSolidDownTo, NxScene* pScene);
    ~CTwPhysicsSurface();
    CTwPhysicsSurface(const CTwPhysicsSurface&) = delete;
    CTwPhysicsSurface& operator=(const CTwPhysicsSurface&) = delete;

    NxActor* GetActor() const { return m_pActor; }   // null: there was nothing to build

private:
    NxTriangleMesh* m_pMesh;
    NxActor* m_pActor = nullptr;
};
