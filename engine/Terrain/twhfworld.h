#pragma once

#include "d3d9.h"
#include "d3dx9.h"
#include "twcomptr.h"

#include <array>
#include <vector>

class C3DDevice;
class CTwMaterial;

constexpr float TW_CELL_SIZE = 200;

struct TW_TERRAIN_VERTEX
{
    D3DXVECTOR3 vPosition, vNormal;   // x and z from the corner of the zone
    DWORD nColor, nAttribute;
    float u, v;   // over the whole world
};

class CTwWorldBase
{
public:
    virtual ~CTwWorldBase() = default;
    virtual void Render(C3DDevice* pDevice) = 0;
};

/// A terrain over a grid of heights, which stays the caller's. Answers heights, and draws the zones of cells in view.
class CTwHFWorld : public CTwWorldBase
{
public:
    CTwHFWorld(int nZoneCellsX, int nZoneCellsZ);
    ~CTwHFWorld() override;
    CTwHFWorld(const CTwHFWorld&) = delete;
    CTwHFWorld& operator=(const CTwHFWorld&) = delete;

    void Render(C3DDevice* pDevice) override;
    virtual void ReleaseResources();
    /// Width and height count cells; heights, colours and attributes have one value per grid corner, row by row.
    virtual void Create(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char* szLightMap,
                        const DWORD* pColors, const DWORD* pAttributes);
    virtual void RestoreDeviceObjects();
    virtual bool IsZoneVisible(int nZone);

    /// On the triangle that is drawn there; outside the world, of its edge.
    float GetHeight(float x, float z) const;
    float GetHeightAndNormal(float x, float z, D3DXVECTOR3* pNormal) const;   // the normal of the cell's lower corner
    D3DXVECTOR3 ComputeVertexNormal(int x, int z) const;
    int GetCellsPerRow() const { return m_nWidth; }
    int GetCellsPerColumn() const { return m_nHeight; }
    const short* GetHeights() const { return m_pHeights; }

protected:
    enum
    {
        BLEND_TEXTURE = 5,   // behind the layers
        textureCount = 6,
        zoneBufferCount = 200,
    };
    struct Bounds
    {
        float fLowest, fHighest;
    };
    struct Parameters   // of the terrain's effect
    {
        D3DXHANDLE hLightDir, hLightDiffuse, hLightSpecular, hLightAmbient, hFogFactor, hFogColor, hTexture[textureCount], hShadowMap,
            hWorldViewProj, hWorldView, hWorldViewInverseTranspose, hShadowAll;
    };

    void SetGrid(int nWidth, int nHeight, const short* pHeights, const DWORD* pColors, const DWORD* pAttributes);
    void CountZones(int nZonesX, int nZonesZ);
    void MeasureZone(int nZone);
    void CreateEffect();
    void ReleaseEffect();
    void LoadTextures(const char* const szTextures[6]);
    TwComPtr<IDirect3DVertexBuffer9> CreateZoneVertices(int nStep = 1) const;
    static TwComPtr<IDirect3DIndexBuffer9> CreateIndices(const std::vector<WORD>& indices);
    void FillZone(IDirect3DVertexBuffer9* pBuffer, int nZone, int nStep = 1) const;
    void SetSceneParameters(CTwMaterial& material) const;
    void SetZoneParameters(CTwMaterial& material, int nZone) const;
    /// Of a step of so many cells from vertex to vertex.
    int GetZoneVertexCount(int nStep = 1) const { return (m_nZoneCellsX / nStep + 1) * (m_nZoneCellsZ / nStep + 1); }
    int GetCameraZone() const;

    int m_nWidth = 0, m_nHeight = 0;
    const short* m_pHeights = nullptr;
    const DWORD* m_pColors = nullptr;
    const DWORD* m_pAttributes = nullptr;
    int m_nZoneCellsX, m_nZoneCellsZ;
    int m_nZonesX = 0, m_nZonesZ = 0;
    std::vector<Bounds> m_Bounds;       // one per zone
    CTwMaterial* GetMaterial() const;   // null: the effect is missing
    int m_nMaterial = -1;
    int m_nVertexDecl = -1;
    std::array<int, textureCount> m_nTextures;
    Parameters m_Parameters{};

private:
    struct ZoneBuffer
    {
        TwComPtr<IDirect3DVertexBuffer9> pVertices;
        int nZone = -1;
        bool bVisible = false;
        int nUses = 0;   // grows while it is drawn, shrinks while not
    };

    void CreateZoneBuffers();
    void UpdateVisibleZones();
    void AssignZone(int nZone);
    int FindFreeBuffer() const;

    std::array<ZoneBuffer, zoneBufferCount> m_ZoneBuffers;
    TwComPtr<IDirect3DIndexBuffer9> m_pZoneIndices;
};
