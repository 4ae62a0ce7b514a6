#pragma once

#include "d3d9.h"
#include "d3dx9math.h"

class C3DDevice;
class CTwMaterial;

/// Stencil shadow volumes: builds them from triangles, counts them, and darkens what lies in them.
class CTwShadowVolumeMgr
{
public:
    /// Source vertex of a skinned volume.
    struct SkinnedVertex
    {
        D3DXVECTOR3 vPosition;
        D3DXVECTOR3 vNormal;   // not read
        int nBone;
    };

    CTwShadowVolumeMgr() = default;
    virtual ~CTwShadowVolumeMgr();
    CTwShadowVolumeMgr(const CTwShadowVolumeMgr&) = delete;
    CTwShadowVolumeMgr& operator=(const CTwShadowVolumeMgr&) = delete;

    int Create();
    CTwMaterial* GetShadowMaterial() const;   // null without the effect
    void SetVertexDeclaration(int nTechnique);
    // Around the draw of each volume.
    void BeginStencil(C3DDevice* pDevice);
    void EndStencil(C3DDevice* pDevice);
    void Render(C3DDevice* pDevice);

    /// Volume vertices are a position and a normal, followed by a bone number when skinned. The buffers become the
    /// caller's. False: the mesh has no volume.
    static bool BuildShadowVolume(const D3DXVECTOR3* pPositions, const WORD* pFaces, int nVertices, int nFaces,
                                  IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices, int* pTriangles);
    static bool BuildSkinnedShadowVolume(const SkinnedVertex* pVertices, const WORD* pFaces, int nVertices, int nFaces,
                                         IDirect3DVertexBuffer9** ppVertices, IDirect3DIndexBuffer9** ppIndices, int* pTriangles);

private:
    int m_nDeclarations[3] = {-1, -1, -1};
    int m_nQuadDeclaration = -1;
    int m_nMaterial = -1;
};
