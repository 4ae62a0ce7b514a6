#pragma once

#include "twgroundlayers.h"
#include "twhfworld.h"
#include "twpatchindices.h"

#include <array>
#include <vector>

struct TwFrustum;

/// The terrain that programs draw: patches of 40 x 40 cells, coarser with distance, joined without cracks.
class CTwLODWorld : public CTwHFWorld
{
public:
    CTwLODWorld(int nPatchCellsX, int nPatchCellsZ);   // always 40, 40
    ~CTwLODWorld() override;

    void Render(C3DDevice* pDevice) override;
    void ReleaseResources() override;
    void Create(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char* szLightMap,
                const DWORD* pColors, const DWORD* pAttributes) override;
    void RestoreDeviceObjects() override {}

    /// Whether the active camera sees the ground wherever it looks, so that nothing behind it shows.
    bool FillsView() const;
    void RefreshPatch(int nPatch);   // after a change of the heights, colours or attributes
    int SetLightmap(const char* szFile);
    int GetLightmap() const { return m_nLightmap; }
    float GetRcpWorldSizeX() const { return m_fRcpSizeX; }
    float GetRcpWorldSizeZ() const { return m_fRcpSizeZ; }

    // Takes a reference and drops the old one. Layers 0 to 4, 5 the blend texture.
    void SetTextureSlot(int nLayer, int nSlot);
    void SetAttributeTexture(int nSlot);
    void SetTechnique(int nTechnique) { m_nTechnique = nTechnique; }   // 2 at start, 4 shows the attributes
    int GetTechnique() const { return m_nTechnique; }
    void SetFillMode(DWORD nFillMode) { m_nFillMode = nFillMode; }   // of the terrain alone

private:
    struct TW_LOD_INDEX_BUFFER
    {
        TwComPtr<IDirect3DIndexBuffer9> pBuffer;
        int nTriangles = 0;
    };
    struct TW_LOD_PATCH
    {
        std::array<TwComPtr<IDirect3DVertexBuffer9>, PATCH_LEVELS> Vertices;   // each is made when it is drawn first
        D3DXVECTOR3 vCenter;
        int nIndex;
        bool bVisible = false;
        int nLevel = 0;   // 3 the finest
        float fDistance = 0;
        bool bByLayers = false;                                 // in this frame
        TW_LOD_INDEX_BUFFER Sorted;                             // the finest level, by the layers that show; made when it is drawn first
        std::array<int, ALL_GROUND_LAYERS + 2> LayerStarts{};   // its first triangle of each set of layers, and its end
    };

    bool IsEdgeOpen(const TwFrustum& view, int nFirstX, int nFirstZ, int nLastX, int nLastZ) const;
    void BuildIndexBuffers();
    void ForgetLayers();
    bool SortByLayers(TW_LOD_PATCH& patch) const;   // false: the cells' layers cannot be told
    void UpdateVisiblePatches();
    void PreparePatch(TW_LOD_PATCH& patch);
    const TW_LOD_PATCH* FindCoarserNeighbour(const TW_LOD_PATCH& patch, int nSide) const;   // in view; null: none
    bool IsDrawnByLayers(const TW_LOD_PATCH& patch) const;
    void DrawLayers(C3DDevice* pDevice, CTwMaterial& material, int nLayers) const;
    void DrawPatch(C3DDevice* pDevice, const TW_LOD_PATCH& patch) const;

    std::vector<TW_LOD_PATCH> m_Patches;
    std::vector<const TW_LOD_PATCH*> m_Visible;                              // nearest first
    TW_LOD_INDEX_BUFFER m_Main[PATCH_LEVELS][1 << PATCH_SIDES];              // by the sides that a strip replaces
    TW_LOD_INDEX_BUFFER m_Strips[PATCH_LEVELS][PATCH_SIDES][PATCH_LEVELS];   // by side and the neighbour's level
    bool m_bHasLayers = false;   // the effect and the blend texture allow to draw layer by layer
    int m_nTechnique = 2;
    DWORD m_nFillMode = D3DFILL_SOLID;
    int m_nLightmap = -1;
    int m_nAttributeTexture = -1;
    D3DXHANDLE m_hLightmap = nullptr;
    D3DXHANDLE m_hAttribute[2] = {};
    float m_fRcpSizeX = 0, m_fRcpSizeZ = 0;
};
