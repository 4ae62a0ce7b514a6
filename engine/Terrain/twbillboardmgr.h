#pragma once

#include <cfloat>
#include <memory>
#include <vector>
#include "d3d9.h"
#include "d3dx9.h"
#include "singleton.h"
#include "twbox.h"
#include "twcomptr.h"

class C3DDevice;
class CTwMaterial;

/// A picture of the atlas, in texture coordinates.
struct TW_BILLBOARD_ITEM
{
    int nId;   // 1 or more
    float fLeft, fTop, fRight, fBottom;
};

/// Very many small quads standing on the ground, kept in square zones that are turned into vertices once.
class CTwBillboardGrid
{
public:
    static const int MAX_BILLBOARDS = 15000;   // drawn in one frame
    static const int ZONE_SIZE = 2000;

    CTwBillboardGrid() = default;
    virtual ~CTwBillboardGrid() { Release(); }
    CTwBillboardGrid(const CTwBillboardGrid&) = delete;
    CTwBillboardGrid& operator=(const CTwBillboardGrid&) = delete;
    virtual void Render(C3DDevice* pDevice);

    /// World size in units; szTexture lies in "prop\" of the kernel's directory. 0: all was made.
    int Initialize(float fWorldX, float fWorldZ, const char* szTexture, int nItems, const TW_BILLBOARD_ITEM* pItems);
    void Release();
    /// Seen once its zone is built.
    void AddZoneBillboard(float x, float y, float z, float fWidth, float fHeight, int nItem);
    void BuildAllZones();
    void BuildZone(int nColumn, int nRow);
    void BuildZoneAt(float x, float y, float z);
    void ClearZone(int nColumn, int nRow);
    int FillVertexBuffer();
    int GetLastDrawnCount() const { return m_nLastDrawn; }
    int GetZoneColumns() const { return m_nZonesX; }
    int GetZoneRows() const { return m_nZonesZ; }

private:
    enum Parameter
    {
        TEX0,
        INVERSE_VIEW,
        VIEW_PROJECTION,
        COMMON,
        FOG_FACTOR,
        FOG_COLOR,
        LIGHT_AMBIENT,
        RCP_WORLD_X,
        RCP_WORLD_Z,
        LIGHTMAP,
        PARAMETERS
    };
    struct TW_BILLBOARD
    {
        D3DXVECTOR3 vBase;
        float fWidth, fHeight;
        int nItem;
    };
    struct Vertex
    {
        D3DXVECTOR3 vBase;
        float u, v;
        float fOffset, fHeight;   // of the corner, from the base point
    };
    struct TW_BILLBOARD_ZONE
    {
        std::vector<TW_BILLBOARD> Billboards;
        std::vector<Vertex> Vertices;
        TwOBB Box;
        float fHighest = -FLT_MAX;
        float fLowest = FLT_MAX;
    };

    TW_BILLBOARD_ZONE* FindZone(int nColumn, int nRow);
    void BuildVertices(TW_BILLBOARD_ZONE& zone);
    CTwMaterial* GetMaterial() const;   // null without the effect
    void SetParameters(CTwMaterial& material) const;

    int m_nMaterial = -1;
    D3DXHANDLE m_hParameters[PARAMETERS]{};
    int m_nBillboardVertexDeclIndex = -1;
    std::vector<TW_BILLBOARD_ZONE> m_Zones;   // row by row
    std::vector<int> m_ActiveZones;           // in the order of building
    int m_nZonesX = 0;
    int m_nZonesZ = 0;
    int m_nTexture = -1;
    TwComPtr<IDirect3DVertexBuffer9> m_pVertexBuffer;
    std::vector<TW_BILLBOARD_ITEM> m_Items;
    int m_nLastDrawn = 0;
    bool m_bBuilt = false;
};

/// The billboards of the kernel. Billboards of props have records of their own, of which this system makes none.
class CTwBillboardMgr : public CTwBillboardGrid, public CSingleton<CTwBillboardMgr>
{
public:
    int AddBillboard(int, int, int, int, int) { return -1; }
    int SetBillboardData(int, int, float, int, int) { return -1; }
    void SetDrawRange(float fRange) { m_fDrawRange = fRange; }   // of the props' billboards

private:
    float m_fDrawRange = 5000;
};
