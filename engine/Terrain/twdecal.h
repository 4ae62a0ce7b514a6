#pragma once

#include <deque>
#include <map>
#include <memory>
#include <vector>
#include "d3d9.h"
#include "d3dx9.h"
#include "twbox.h"

class C3DDevice;

/// Marks on the ground that follow its shape and fade after their time.
class CTwDecalMgr
{
public:
    CTwDecalMgr();
    virtual ~CTwDecalMgr();
    CTwDecalMgr(const CTwDecalMgr&) = delete;
    CTwDecalMgr& operator=(const CTwDecalMgr&) = delete;

    /// nTexture -1: a glow. nLife in frames, 0 for one frame; degrees; nBlend 1 adds its colour.
    void AddDecal(float x, float z, int nTexture, float fRadius, int nLife, float fRotation, DWORD nColor, int nBlend);
    void Update();
    void Render(C3DDevice* pDevice);
    void Clear();
    int GetDecalCount() const { return int(m_Decals.size()); }

private:
    struct TW_DECAL_PATCH
    {
        std::vector<D3DXVECTOR3> Positions;
        std::vector<WORD> Indices;
        TwOBB Box;
    };
    struct TW_DECAL
    {
        int nTexture;
        DWORD nColor;
        std::shared_ptr<const TW_DECAL_PATCH> pPatch;
        int nLife;
        int nCreated;
        int nBlend;
        float fU[3], fV[3];   // u = fU[0] x + fU[1] z + fU[2]
    };
    struct Vertex
    {
        D3DXVECTOR3 vPosition;
        float u, v;
        D3DCOLOR color;
    };
    struct TW_DECAL_BATCH
    {
        int nTexture;
        int nBlend;
        std::vector<Vertex> Vertices;
        std::vector<WORD> Indices;
    };

    /// Cells; null when none of them lies on the map.
    std::shared_ptr<const TW_DECAL_PATCH> GetPatch(int nLeft, int nTop, int nRight, int nBottom);
    TW_DECAL_BATCH& FindBatch(const TW_DECAL& decal);
    void AddToBatch(const TW_DECAL& decal, float fAge);

    std::deque<TW_DECAL> m_Decals;   // oldest first
    std::vector<TW_DECAL_BATCH> m_Batches;
    std::map<uint64_t, std::shared_ptr<const TW_DECAL_PATCH>> m_Patches;
    D3DXHANDLE m_hViewProjection = nullptr;
    D3DXHANDLE m_hTexture = nullptr;
    int m_nVertexDeclaration = -1;
    int m_nMaterialIndex = -1;
    int m_nUpdates = 0;
    int m_nGlowTexture = -1;
};
