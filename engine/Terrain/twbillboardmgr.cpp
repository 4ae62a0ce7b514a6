/*
 * Keeps billboards in a grid of square zones and draws the near, visible ones in one call.
 * Initialize makes the device resources and empty zones, AddZoneBillboard files each billboard
 * under its zone and fits the zone's box to the heights, and building turns a zone's billboards
 * into vertices and marks it active. Render then copies vertices from the active zones into one
 * shared buffer each time. A billboard added after its zone was built stays unseen until the zone
 * is built again.
 */
#include "twbillboardmgr.h"
#include "3ddevice.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

namespace {

constexpr float DRAW_DISTANCE = 5000;
// One zone per 2000 units: x = 4500 gives 2.25, so column 2. It must agree with ZONE_SIZE, which
// sizes the grid and places the boxes.
constexpr float ZONES_PER_UNIT = 0.0005f;
constexpr int VERTICES = 6;   // per billboard

// Rounds up so that a strip at the border has a zone too: two and a half zones make 3, and a size
// of 0 makes 1.
int CountZones(float fSize) { return std::max(int(std::ceil(fSize / CTwBillboardGrid::ZONE_SIZE)), 1); }

}

int CTwBillboardGrid::Initialize(float fWorldX, float fWorldZ, const char* szTexture, int nItems, const TW_BILLBOARD_ITEM* pItems)
{
    CTwKernel& kernel = Kernel();
    // An index other than -1 means the grid is still set up, so its resources are released before
    // new ones replace them.
    if (!TwAssert(m_nBillboardVertexDeclIndex == -1, "m_nBillboardVertexDeclIndex < 0 && \"Duplicated Index!!\""))
        Release();
    // Must match the layout of Vertex: 12 bytes of base position, 8 of texture coordinates and 8
    // of corner offset, 28 in all.
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 {0, 20, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 1},
                                                 D3DDECL_END()};
    m_nBillboardVertexDeclIndex = kernel.CreateVertexDeclaration(elements);
    m_nMaterial = CTwMaterial::LoadFromDataFolder("billboard.fx", false);
    const CTwMaterial* pMaterial = GetMaterial();
    if (!pMaterial)
        return E_FAIL;
    // The order must follow the enumerators that index m_hParameters, since the position alone
    // ties a name to its handle.
    static const char* const names[PARAMETERS] = {"Tex0",     "matInvV",      "matVP",          "vCommon",        "fogFactor",
                                                  "fogColor", "lightAmbient", "fRcpWorldXSize", "fRcpWorldZSize", "lightmapTexture"};
    for (int i = 0; i < PARAMETERS; ++i)
        m_hParameters[i] = pMaterial->GetParameterByName(names[i]);
    if (FAILED(kernel.CreateVertexBuffer(MAX_BILLBOARDS * VERTICES * sizeof(Vertex), D3DUSAGE_DYNAMIC, 0, D3DPOOL_MANAGED,
                                         TwReceive(m_pVertexBuffer))))
        return E_FAIL;

    m_nZonesX = CountZones(fWorldX);
    m_nZonesZ = CountZones(fWorldZ);
    m_Zones.assign(size_t(m_nZonesX) * m_nZonesZ, {});
    for (size_t i = 0; i < m_Zones.size(); ++i) {
        TwOBB& box = m_Zones[i].Box;
        const float fHalf = ZONE_SIZE / 2;
        // Zones lie row by row along x. With 4 columns, index 6 is column 2 of row 1, so its
        // center is 2.5 zones along x and 1.5 along z.
        box.vCenter = D3DXVECTOR3(float(i % m_nZonesX) * ZONE_SIZE + fHalf, 0, float(i / m_nZonesX) * ZONE_SIZE + fHalf);
        box.fExtent[0] = box.fExtent[2] = fHalf;
        box.ComputeCorners();
    }
    // Having no items is not a failure: the zones exist, but no texture is loaded.
    if (nItems <= 0)
        return 0;
    m_Items.assign(pItems, pItems + nItems);
    m_nTexture = kernel.LoadTexture((std::string("prop\\") + (szTexture ? szTexture : "")).c_str(), 0);
    return m_nTexture == -1 ? E_FAIL : 0;
}

void CTwBillboardGrid::Release()
{
    CTwKernel& kernel = Kernel();
    m_pVertexBuffer.reset();
    kernel.ReleaseTexture(m_nTexture);
    kernel.ReleaseMaterial(m_nMaterial);
    kernel.ReleaseVertexDeclaration(m_nBillboardVertexDeclIndex);
    m_nTexture = m_nMaterial = m_nBillboardVertexDeclIndex = -1;
    m_Zones.clear();
    m_ActiveZones.clear();
    m_Items.clear();
    m_nZonesX = m_nZonesZ = 0;
    m_bBuilt = false;
}

CTwBillboardGrid::TW_BILLBOARD_ZONE* CTwBillboardGrid::FindZone(int nColumn, int nRow)
{
    const bool bInside = nColumn >= 0 && nColumn < m_nZonesX && nRow >= 0 && nRow < m_nZonesZ;
    return bInside ? &m_Zones[nColumn + nRow * m_nZonesX] : nullptr;
}

void CTwBillboardGrid::AddZoneBillboard(float x, float y, float z, float fWidth, float fHeight, int nItem)
{
    // Negative coordinates are sorted out before the cast, which rounds toward zero: x = -100
    // gives -0.05 and would land in column 0.
    TW_BILLBOARD_ZONE* pZone = x < 0 || z < 0 ? nullptr : FindZone(int(x * ZONES_PER_UNIT), int(z * ZONES_PER_UNIT));
    if (!pZone)
        return;
    pZone->Billboards.push_back({D3DXVECTOR3(x, y, z), fWidth, fHeight, nItem});
    pZone->fHighest = std::max(pZone->fHighest, y);
    pZone->fLowest = std::min(pZone->fLowest, y);
    // With fHighest at 30 and fLowest at 10, the center is at 20 and the extent, half the height,
    // is 10.
    pZone->Box.vCenter.y = (pZone->fHighest + pZone->fLowest) / 2;
    pZone->Box.fExtent[1] = (pZone->fHighest - pZone->fLowest) / 2;
    pZone->Box.ComputeCorners();
}

void CTwBillboardGrid::BuildVertices(TW_BILLBOARD_ZONE& zone)
{
    zone.Vertices.clear();
    zone.Vertices.reserve(zone.Billboards.size() * VERTICES);
    for (const TW_BILLBOARD& billboard : zone.Billboards) {
        // The first item with the id supplies the texture rectangle. A billboard whose id is not
        // in the list gets no vertices.
        const auto item =
            std::find_if(m_Items.begin(), m_Items.end(), [&](const TW_BILLBOARD_ITEM& i) { return i.nId == billboard.nItem; });
        if (item == m_Items.end())
            continue;
        const float fHalf = billboard.fWidth / 2;
        // The corners share the base position and differ in texture coordinates and offset. A
        // width of 4 and a height of 10 give the offsets (-2, 10), (2, 10), (-2, 0) and (2, 0).
        const Vertex topLeft = {billboard.vBase, item->fLeft, item->fTop, -fHalf, billboard.fHeight};
        const Vertex topRight = {billboard.vBase, item->fRight, item->fTop, fHalf, billboard.fHeight};
        const Vertex bottomLeft = {billboard.vBase, item->fLeft, item->fBottom, -fHalf, 0};
        const Vertex bottomRight = {billboard.vBase, item->fRight, item->fBottom, fHalf, 0};
        // Two triangles that share the diagonal from top right to bottom left. Their six vertices
        // must equal VERTICES, by which FillVertexBuffer counts billboards.
        zone.Vertices.insert(zone.Vertices.end(), {topLeft, topRight, bottomLeft, topRight, bottomRight, bottomLeft});
    }
}

void CTwBillboardGrid::BuildZone(int nColumn, int nRow)
{
    TW_BILLBOARD_ZONE* pZone = FindZone(nColumn, nRow);
    if (!pZone)
        return;
    const int nZone = int(pZone - m_Zones.data());
    // A zone may be built again, but listed twice it would also be copied and drawn twice.
    if (std::find(m_ActiveZones.begin(), m_ActiveZones.end(), nZone) == m_ActiveZones.end())
        m_ActiveZones.push_back(nZone);
    BuildVertices(*pZone);
}

void CTwBillboardGrid::BuildZoneAt(float x, float, float z)
{
    if (x >= 0 && z >= 0)
        BuildZone(int(x * ZONES_PER_UNIT), int(z * ZONES_PER_UNIT));
}

void CTwBillboardGrid::BuildAllZones()
{
    for (int i = 0; i < int(m_Zones.size()); ++i)
        if (!m_Zones[i].Billboards.empty())
            BuildZone(i % m_nZonesX, i / m_nZonesX);
    // Render draws nothing before this is set, and BuildZone alone does not set it.
    m_bBuilt = true;
}

void CTwBillboardGrid::ClearZone(int nColumn, int nRow)
{
    TwAssert(!m_Zones.empty(), "m_pZoneList");
    if (TW_BILLBOARD_ZONE* pZone = FindZone(nColumn, nRow)) {
        // The zone stays in m_ActiveZones, where FillVertexBuffer passes over it for want of
        // vertices. Its box keeps its heights.
        pZone->Billboards.clear();
        pZone->Vertices.clear();
    }
}

/// Returns how many billboards are near and in view.
int CTwBillboardGrid::FillVertexBuffer()
{
    CTwKernel& kernel = Kernel();
    const D3DXMATRIX& camera = *kernel.GetActiveCameraMatrix();
    // This matrix is the inverse of the view matrix, so its fourth row is the eye's position in
    // the world.
    const D3DXVECTOR3 eye(camera._41, camera._42, camera._43);
    int nCount = 0;
    for (const int nZone : m_ActiveZones) {
        const TW_BILLBOARD_ZONE& zone = m_Zones[nZone];
        // The distance is taken to the center of the zone's box, so a zone comes into view or
        // drops out as a whole.
        const D3DXVECTOR3 gap = zone.Box.vCenter - eye;
        if (zone.Vertices.empty() || D3DXVec3Length(&gap) > DRAW_DISTANCE || !kernel.IsBoxInActiveCamera(zone.Box))
            continue;
        // Cuts a zone that no longer fits: with room for 10 billboards and 25 waiting, 10 are
        // taken, and the next visible zone gets 0 and ends the loop.
        const int nTaken = std::min(int(zone.Vertices.size()) / VERTICES, MAX_BILLBOARDS - nCount);
        const UINT nBillboardBytes = VERTICES * sizeof(Vertex);
        void* pMemory = nullptr;
        if (nTaken == 0 || FAILED(m_pVertexBuffer->Lock(nCount * nBillboardBytes, nTaken * nBillboardBytes, &pMemory, 0)))
            break;
        memcpy(pMemory, zone.Vertices.data(), nTaken * nBillboardBytes);
        m_pVertexBuffer->Unlock();
        nCount += nTaken;
    }
    return nCount;
}

CTwMaterial* CTwBillboardGrid::GetMaterial() const { return m_nMaterial == -1 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

void CTwBillboardGrid::SetParameters(CTwMaterial& material) const
{
    CTwKernel& kernel = Kernel();
    const float fFadeStart = 3000;
    const D3DXVECTOR4 common(kernel.GetBufferTick() / 30.0f, fFadeStart, 1, 1);
    material.SetVector(m_hParameters[COMMON], &common);
    material.SetVector(m_hParameters[FOG_FACTOR], kernel.GetFogFactor());
    material.SetVector(m_hParameters[FOG_COLOR], kernel.GetFogColor());
    // Without an ambient color the parameter keeps its earlier value.
    if (const float* pAmbient = kernel.GetLightAmbient())
        material.SetVector(m_hParameters[LIGHT_AMBIENT], reinterpret_cast<const D3DXVECTOR4*>(pAmbient));
    const int nLightMap = kernel.GetWorldLightMap();
    material.SetTexture(m_hParameters[LIGHTMAP], kernel.GetTexture(nLightMap == -1 ? kernel.GetBlankTexture() : nLightMap));
    material.SetFloat(m_hParameters[RCP_WORLD_X], kernel.GetWorldSizeX());
    material.SetFloat(m_hParameters[RCP_WORLD_Z], kernel.GetWorldSizeZ());
    material.SetMatrix(m_hParameters[INVERSE_VIEW], kernel.GetActiveCameraMatrix());
    material.SetMatrix(m_hParameters[VIEW_PROJECTION], kernel.GetViewProjectionMatrix());
    material.SetTexture(m_hParameters[TEX0], kernel.GetTexture(m_nTexture));
}

void CTwBillboardGrid::Render(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = GetMaterial();
    if (!m_bBuilt || !pMaterial)
        return;
    // Filled before the pass begins, so that with nothing in view no device state is touched.
    const int nCount = FillVertexBuffer();
    if (nCount == 0)
        return;
    const CTwMaterialPass pass(*pMaterial, 0);
    SetParameters(*pMaterial);
    // Must stay between SetParameters and the draw: an effect hands values changed within a pass
    // to the device only on this call.
    pMaterial->CommitChanges();
    Kernel().SetVertexDeclaration(m_nBillboardVertexDeclIndex);
    pDevice->SetStreamSourceStride(0, m_pVertexBuffer.get(), sizeof(Vertex));
    // Drops pixels whose alpha is below the reference, so the empty parts of a billboard don't
    // cover what is behind them.
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    pDevice->SetRenderState(D3DRS_ALPHAREF, pDevice->GetAlphaRef());
    // Counts triangles, not vertices: 50 billboards are 100 triangles from 300 vertices.
    pDevice->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 2 * nCount);
    m_nLastDrawn = nCount;
}
