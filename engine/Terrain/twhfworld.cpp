/*
 * Draws a height field in rectangular zones, using a fixed pool of vertex buffers that is handed
 * from zone to zone as the camera moves. Creation stores the grid and measures each zone's height
 * range before making device objects, since the visibility test needs those ranges. Each rendering
 * first hides zones out of view, then finds or fills buffers for those in view, and finally draws
 * them with one shared index buffer. Height and normal queries bypass all this and read the grid
 * directly.
 */
#include "twhfworld.h"

#include "3ddevice.h"
#include "twbox.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twdiagnostics.h"
#include "twshadowmgr.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>

// The -1 marks a slot without a texture, so that releasing before any loading skips it.
CTwHFWorld::CTwHFWorld(int nZoneCellsX, int nZoneCellsZ) : m_nZoneCellsX(nZoneCellsX), m_nZoneCellsZ(nZoneCellsZ) { m_nTextures.fill(-1); }
CTwHFWorld::~CTwHFWorld() { CTwHFWorld::ReleaseResources(); }

// Heights

float CTwHFWorld::GetHeight(float x, float z) const
{
    if (m_nWidth <= 0 || m_nHeight <= 0)
        return 0;
    // Points outside the map get the height of its nearest edge.
    const double fGridX = std::min(std::max(0.0, double(x) / TW_CELL_SIZE), double(m_nWidth));
    const double fGridZ = std::min(std::max(0.0, double(z) / TW_CELL_SIZE), double(m_nHeight));
    // On the far edge the point still belongs to the last cell: at 10 in a grid 10 wide, the
    // column is 9 and fx is 1. Without the limit the corners would be read past the row.
    const int nColumn = std::min(int(fGridX), m_nWidth - 1), nRow = std::min(int(fGridZ), m_nHeight - 1);
    const float fx = float(fGridX - nColumn), fz = float(fGridZ - nRow);
    const short* pCorner = m_pHeights + nColumn + size_t(nRow) * (m_nWidth + 1);
    const float h00 = pCorner[0], h11 = pCorner[m_nWidth + 2];
    // The cell is split along the same diagonal as in CreateZoneBuffers, so the result lies on the
    // drawn triangle. With fx = 0.75 and fz = 0.25 the weights are 0.25, 0.5 and 0.25.
    if (fx > fz)
        return h00 * (1 - fx) + pCorner[1] * (fx - fz) + h11 * fz;
    return h00 * (1 - fz) + pCorner[m_nWidth + 1] * (fz - fx) + h11 * fx;
}

float CTwHFWorld::GetHeightAndNormal(float x, float z, D3DXVECTOR3* pNormal) const
{
    // The normal is that of the grid corner at or before the point, not a blend of the surrounding
    // ones, so it jumps from cell to cell while the height is continuous.
    if (pNormal && m_nWidth > 0 && m_nHeight > 0)
        *pNormal = ComputeVertexNormal(int(std::min(std::max(0.0f, x / TW_CELL_SIZE), float(m_nWidth))),
                                       int(std::min(std::max(0.0f, z / TW_CELL_SIZE), float(m_nHeight))));
    else if (pNormal)
        *pNormal = D3DXVECTOR3(0, 1, 0);
    return GetHeight(x, z);
}

D3DXVECTOR3 CTwHFWorld::ComputeVertexNormal(int x, int z) const
{
    const short* pHeight = m_pHeights + x + size_t(z) * (m_nWidth + 1);
    // Inside the grid the difference spans two cells; on an edge the missing neighbour is replaced
    // by the corner itself and the span is one cell. A height of 10 before and 30 after gives a
    // negative value, which tilts the normal away from the rise.
    const auto slope = [=](int n, int nLast, int nStep) {
        const int nBefore = n > 0 ? -nStep : 0, nAfter = n < nLast ? nStep : 0;
        return (pHeight[nBefore] - pHeight[nAfter]) / (nBefore && nAfter ? 2 * TW_CELL_SIZE : TW_CELL_SIZE);
    };
    D3DXVECTOR3 normal(slope(x, m_nWidth, 1), 2, slope(z, m_nHeight, m_nWidth + 1));
    return *D3DXVec3Normalize(&normal, &normal);
}

void CTwHFWorld::SetGrid(int nWidth, int nHeight, const short* pHeights, const DWORD* pColors, const DWORD* pAttributes)
{
    // Only the pointers are kept, so the arrays must outlive their use here. Each has (nWidth + 1)
    // * (nHeight + 1) entries, one for each corner; colours and attributes may be null.
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_pHeights = pHeights;
    m_pColors = pColors;
    m_pAttributes = pAttributes;
}

void CTwHFWorld::CountZones(int nZonesX, int nZonesZ)
{
    m_nZonesX = nZonesX;
    m_nZonesZ = nZonesZ;
    m_Bounds.resize(size_t(nZonesX) * nZonesZ);
}

/// Corners between two zones belong to both.
void CTwHFWorld::MeasureZone(int nZone)
{
    // The range starts inside out, so that the first height replaces both ends.
    Bounds& bounds = m_Bounds[nZone] = {FLT_MAX, -FLT_MAX};
    // With 4 zones in a row and 16 x 16 cells in each, zone 6 is column 2 of row 1 and starts at
    // cell 32, 16.
    const int nFirstX = nZone % m_nZonesX * m_nZoneCellsX, nFirstZ = nZone / m_nZonesX * m_nZoneCellsZ;
    for (int z = nFirstZ; z <= std::min(nFirstZ + m_nZoneCellsZ, m_nHeight); ++z)
        for (int x = nFirstX; x <= std::min(nFirstX + m_nZoneCellsX, m_nWidth); ++x) {
            const float fHeight = m_pHeights[x + size_t(z) * (m_nWidth + 1)];
            bounds.fLowest = std::min(bounds.fLowest, fHeight);
            bounds.fHighest = std::max(bounds.fHighest, fHeight);
        }
}

bool CTwHFWorld::IsZoneVisible(int nZone)
{
    // The box has the full size of a zone even where the map cuts the zone short, so such a zone
    // may count as visible a little too often, but not too seldom.
    const float fWidth = m_nZoneCellsX * TW_CELL_SIZE, fDepth = m_nZoneCellsZ * TW_CELL_SIZE;
    const Bounds& bounds = m_Bounds[nZone];
    TwOBB box;
    box.vCenter =
        D3DXVECTOR3((nZone % m_nZonesX + 0.5f) * fWidth, (bounds.fHighest + bounds.fLowest) / 2, (nZone / m_nZonesX + 0.5f) * fDepth);
    box.fExtent[0] = fWidth / 2;
    box.fExtent[1] = std::fabs(bounds.fHighest - bounds.fLowest) / 2;
    box.fExtent[2] = fDepth / 2;
    box.ComputeCorners();
    return Kernel().IsBoxInActiveCameraFar(box);
}

int CTwHFWorld::GetCameraZone() const
{
    const D3DXMATRIX& camera = *Kernel().GetActiveCameraMatrix();
    // For a camera outside the map this need not be the number of a real zone. Compare with it,
    // but don't use it as an index.
    return int(camera._41 / TW_CELL_SIZE / m_nZoneCellsX) + int(camera._43 / TW_CELL_SIZE / m_nZoneCellsZ) * m_nZonesX;
}

// Effect

CTwMaterial* CTwHFWorld::GetMaterial() const { return m_nMaterial == -1 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

void CTwHFWorld::CreateEffect()
{
    // The layout must match TW_TERRAIN_VERTEX, whose size Render passes as the stride.
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                                 {0, 24, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                                 {0, 28, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 1},
                                                 {0, 32, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 D3DDECL_END()};
    m_nVertexDecl = Kernel().CreateVertexDeclaration(elements);
    m_nMaterial = CTwMaterial::LoadFromDataFolder("Terrain_PC.fx", false);
    const CTwMaterial* pMaterial = GetMaterial();
    // Without the effect the handles remain unset; Render checks for the material before it uses
    // them.
    if (!pMaterial)
        return;
    // The order is that of m_nTextures, because SetSceneParameters pairs handles and textures by
    // index.
    static const char* const szTextures[textureCount] = {"Layer0texture", "Layer1texture", "Layer2texture",
                                                         "Layer3texture", "Layer4texture", "BlendTexture"};
    for (int i = 0; i < textureCount; ++i)
        m_Parameters.hTexture[i] = pMaterial->GetParameterByName(szTextures[i]);
    m_Parameters.hLightDir = pMaterial->GetParameterByName("lightDir");
    m_Parameters.hLightDiffuse = pMaterial->GetParameterByName("lightDiffuse");
    m_Parameters.hLightSpecular = pMaterial->GetParameterByName("lightSpecular");
    m_Parameters.hLightAmbient = pMaterial->GetParameterByName("lightAmbient");
    m_Parameters.hFogFactor = pMaterial->GetParameterByName("fogFactor");
    m_Parameters.hFogColor = pMaterial->GetParameterByName("fogColor");
    m_Parameters.hShadowMap = pMaterial->GetParameterByName("ShadowMap");
    m_Parameters.hWorldViewProj = pMaterial->GetParameterByName("worldViewProj");
    m_Parameters.hWorldView = pMaterial->GetParameterByName("WorldView");
    m_Parameters.hWorldViewInverseTranspose = pMaterial->GetParameterByName("worldviewInverseTranspose");
    m_Parameters.hShadowAll = pMaterial->GetParameterByName("shadowAll");
}

void CTwHFWorld::ReleaseEffect()
{
    if (m_nMaterial != -1)
        Kernel().ReleaseMaterial(m_nMaterial);
    if (m_nVertexDecl != -1)
        Kernel().ReleaseVertexDeclaration(m_nVertexDecl);
    // Back at -1, a second call releases nothing.
    m_nMaterial = m_nVertexDecl = -1;
}

void CTwHFWorld::LoadTextures(const char* const szTextures[6])
{
    for (int i = 0; i < textureCount; ++i) {
        const char* szFile = szTextures[i] ? szTextures[i] : "";
        m_nTextures[i] = !*szFile ? -1 : i == BLEND_TEXTURE ? Kernel().LoadOwnTexture(szFile, 0) : Kernel().LoadTexture(szFile, 0);
    }
}

void CTwHFWorld::SetSceneParameters(CTwMaterial& material) const
{
    // Without a directional light it is noon.
    const auto vectorOr = [](const float* p, const D3DXVECTOR4& other) { return p ? D3DXVECTOR4(p) : other; };
    const D3DXVECTOR4 diffuse = vectorOr(Kernel().GetLightDiffuse(), {1, 1, 1, 1}),
                      specular = vectorOr(Kernel().GetLightSpecular(), {0, 0, 0, 0}),
                      ambient = vectorOr(Kernel().GetLightAmbient(), {0.5f, 0.5f, 0.5f, 1});
    D3DXVECTOR4 direction = vectorOr(Kernel().GetLightDirection(), {0, -1, 0, 0});
    // The light is given in view space, like the normals that the zone matrices produce. The
    // fallback's w of 0 keeps the camera's position out of the result.
    D3DXVec4Transform(&direction, &direction, Kernel().GetViewMatrix());
    material.SetVector(m_Parameters.hLightDir, &direction);
    material.SetVector(m_Parameters.hLightDiffuse, &diffuse);
    material.SetVector(m_Parameters.hLightSpecular, &specular);
    material.SetVector(m_Parameters.hLightAmbient, &ambient);
    material.SetVector(m_Parameters.hFogFactor, Kernel().GetFogFactor());
    material.SetVector(m_Parameters.hFogColor, Kernel().GetFogColor());
    for (int i = 0; i < textureCount; ++i)
        material.SetTexture(m_Parameters.hTexture[i], Kernel().GetTexture(m_nTextures[i]));
    if (const CTwShadowMgr* pShadow = Kernel().GetShadowMgr())
        material.SetTexture(m_Parameters.hShadowMap, pShadow->GetShadowTexture());
}

void CTwHFWorld::SetZoneParameters(CTwMaterial& material, int nZone) const
{
    D3DXMATRIX place, inverse;
    // FillZone writes positions relative to the zone's first corner; this moves them to their
    // place in the world. With row vectors the placement stands on the left and is applied first.
    D3DXMatrixTranslation(&place, float(nZone % m_nZonesX * m_nZoneCellsX) * TW_CELL_SIZE, 0,
                          float(nZone / m_nZonesX * m_nZoneCellsZ) * TW_CELL_SIZE);
    const D3DXMATRIX worldView = place * *Kernel().GetViewMatrix(), worldViewProjection = place * *Kernel().GetViewProjectionMatrix();
    // Normals need the inverse transpose, which keeps them perpendicular even under uneven
    // scaling.
    D3DXMatrixInverse(&inverse, nullptr, &worldView);
    D3DXMatrixTranspose(&inverse, &inverse);
    material.SetMatrix(m_Parameters.hWorldViewProj, &worldViewProjection);
    material.SetMatrix(m_Parameters.hWorldView, &worldView);
    material.SetMatrix(m_Parameters.hWorldViewInverseTranspose, &inverse);
    if (const CTwShadowMgr* pShadow = Kernel().GetShadowMgr()) {
        const D3DXMATRIX toShadowMap = place * pShadow->GetLightTextureMatrix();
        material.SetMatrix(m_Parameters.hShadowAll, &toShadowMap);
    }
}

// Vertices

TwComPtr<IDirect3DVertexBuffer9> CTwHFWorld::CreateZoneVertices(int nStep) const
{
    // Stays null if no buffer is made; FillZone and Render both test for that.
    IDirect3DVertexBuffer9* pBuffer = nullptr;
    Kernel().CreateVertexBuffer(GetZoneVertexCount(nStep) * sizeof(TW_TERRAIN_VERTEX), D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED, &pBuffer);
    return TwComPtr<IDirect3DVertexBuffer9>(pBuffer);
}

void CTwHFWorld::FillZone(IDirect3DVertexBuffer9* pBuffer, int nZone, int nStep) const
{
    void* pData;
    if (!pBuffer || FAILED(pBuffer->Lock(0, 0, &pData, 0)))
        return;
    TW_TERRAIN_VERTEX* pVertex = static_cast<TW_TERRAIN_VERTEX*>(pData);
    const int nFirstX = nZone % m_nZonesX * m_nZoneCellsX, nFirstZ = nZone / m_nZonesX * m_nZoneCellsZ;
    // nStep must divide the zone's cells in both directions, or the last row or column is left out
    // and the zone ends short of its neighbour. With 32 cells and a step of 4, a row has 9
    // vertices.
    for (int nRow = 0; nRow <= m_nZoneCellsZ; nRow += nStep)
        for (int nColumn = 0; nColumn <= m_nZoneCellsX; nColumn += nStep, ++pVertex) {
            // Beyond the world the zone ends: its last vertices lie on the edge.
            const int x = std::min(nFirstX + nColumn, m_nWidth), z = std::min(nFirstZ + nRow, m_nHeight);
            const size_t n = x + size_t(z) * (m_nWidth + 1);
            // In a map 40 wide with zones of 32, the second zone starts at 32 and its columns 8 to
            // 32 all fall on 40. The triangles there have no area, so cut zones can use the common
            // indices.
            pVertex->vPosition = D3DXVECTOR3((x - nFirstX) * TW_CELL_SIZE, m_pHeights[n], (z - nFirstZ) * TW_CELL_SIZE);
            pVertex->vNormal = ComputeVertexNormal(x, z);
            pVertex->nColor = m_pColors ? m_pColors[n] : 0xFFFFFFFF;
            pVertex->nAttribute = m_pAttributes ? m_pAttributes[n] : 0;
            pVertex->u = float(x) / m_nWidth;
            // Texture coordinates span the whole map, not the zone, and v is turned over: z = 0 is
            // the picture's bottom edge.
            pVertex->v = 1 - float(z) / m_nHeight;
        }
    pBuffer->Unlock();
}

// The zone renderer

void CTwHFWorld::Create(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char*, const DWORD* pColors,
                        const DWORD* pAttributes)
{
    SetGrid(nWidth, nHeight, pHeights, pColors, pAttributes);
    // Rounds up, so a remainder gets a zone of its own: 40 cells in zones of 32 give (40 + 31) /
    // 32 = 2.
    CountZones((nWidth + m_nZoneCellsX - 1) / m_nZoneCellsX, (nHeight + m_nZoneCellsZ - 1) / m_nZoneCellsZ);
    for (int i = 0; i < int(m_Bounds.size()); ++i)
        MeasureZone(i);
    CreateZoneBuffers();
    CreateEffect();
    LoadTextures(szTextures);
}

void CTwHFWorld::CreateZoneBuffers()
{
    // Each buffer is marked as holding no zone, so the next Render fills it anew.
    // RestoreDeviceObjects depends on this.
    for (ZoneBuffer& buffer : m_ZoneBuffers) {
        buffer.pVertices = CreateZoneVertices();
        buffer.nZone = -1;
        buffer.bVisible = false;
    }
    std::vector<WORD> indices;
    // Here a row is counted in vertices. With 32 cells it has 33, and the first cell gives the
    // triangles 0, 34, 1 and 0, 33, 34. The indices are WORDs, so a zone can have no more than
    // 65536 vertices.
    const int nRow = m_nZoneCellsX + 1;
    for (int z = 0; z < m_nZoneCellsZ; ++z)
        for (int x = 0; x < m_nZoneCellsX; ++x)
            for (int n : {0, nRow + 1, 1, 0, nRow, nRow + 1})
                indices.push_back(WORD(z * nRow + x + n));
    m_pZoneIndices = CreateIndices(indices);
}

TwComPtr<IDirect3DIndexBuffer9> CTwHFWorld::CreateIndices(const std::vector<WORD>& indices)
{
    IDirect3DIndexBuffer9* pBuffer = nullptr;
    const UINT nBytes = UINT(indices.size() * sizeof(WORD));
    void* pData;
    if (SUCCEEDED(Kernel().CreateIndexBuffer(nBytes, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_MANAGED, &pBuffer)) &&
        SUCCEEDED(pBuffer->Lock(0, 0, &pData, 0))) {
        std::copy(indices.begin(), indices.end(), static_cast<WORD*>(pData));
        pBuffer->Unlock();
    }
    return TwComPtr<IDirect3DIndexBuffer9>(pBuffer);
}

void CTwHFWorld::UpdateVisibleZones()
{
    constexpr int nZoneRadius = 16;
    const int nCameraZone = GetCameraZone();
    // Hiding comes before assigning, so that buffers of zones just gone out of view can be taken
    // for new ones. The camera's own zone is kept whatever the box test says.
    for (ZoneBuffer& buffer : m_ZoneBuffers)
        if (buffer.bVisible && buffer.nZone != nCameraZone && !IsZoneVisible(buffer.nZone))
            buffer.bVisible = false;

    const D3DXMATRIX& camera = *Kernel().GetActiveCameraMatrix();
    const int nColumn = int(camera._41 / TW_CELL_SIZE / m_nZoneCellsX), nRow = int(camera._43 / TW_CELL_SIZE / m_nZoneCellsZ);
    // Looks at up to 33 x 33 zones around the camera, clipped to the map. The radius limits only
    // which zones are taken in; one already shown stays as long as its box is in view.
    for (int nNearRow = std::max(nRow - nZoneRadius, 0); nNearRow <= std::min(nRow + nZoneRadius, m_nZonesZ - 1); ++nNearRow)
        for (int nNearColumn = std::max(nColumn - nZoneRadius, 0); nNearColumn <= std::min(nColumn + nZoneRadius, m_nZonesX - 1);
             ++nNearColumn) {
            const int nZone = nNearColumn + nNearRow * m_nZonesX;
            if (nZone == nCameraZone || IsZoneVisible(nZone))
                AssignZone(nZone);
        }
}

void CTwHFWorld::AssignZone(int nZone)
{
    // A hidden buffer still holds its zone's vertices, so a zone that returns is shown again
    // without filling. Heights changed in the meantime would not appear.
    const auto pFound = std::find_if(m_ZoneBuffers.begin(), m_ZoneBuffers.end(), [=](const ZoneBuffer& b) { return b.nZone == nZone; });
    if (pFound != m_ZoneBuffers.end()) {
        pFound->bVisible = true;
        return;
    }
    // When every buffer is visible there is none to give, and the zone is missing from this frame.
    const int nBuffer = FindFreeBuffer();
    if (!TwAssert(nBuffer != -1, "0"))
        return;
    ZoneBuffer& buffer = m_ZoneBuffers[nBuffer];
    FillZone(buffer.pVertices.get(), nZone);
    buffer.nZone = nZone;
    buffer.bVisible = true;
    buffer.nUses = 0;
}

int CTwHFWorld::FindFreeBuffer() const
{
    int nBest = -1;
    for (int i = 0; i < zoneBufferCount; ++i) {
        const ZoneBuffer& buffer = m_ZoneBuffers[i];
        if (buffer.nZone == -1)
            return i;
        // Visible buffers are never taken, since their zones are still to be drawn. Among hidden
        // ones with 40, 3 and 12 uses, the one with 3 goes.
        if (!buffer.bVisible && (nBest == -1 || buffer.nUses < m_ZoneBuffers[nBest].nUses))
            nBest = i;
    }
    return nBest;
}

void CTwHFWorld::Render(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = GetMaterial();
    if (!pMaterial || m_Bounds.empty())
        return;
    UpdateVisibleZones();
    pMaterial->BeginMaterial(0, 0);
    pMaterial->BeginPass(0);
    SetSceneParameters(*pMaterial);
    int nDrawn = 0;
    for (ZoneBuffer& buffer : m_ZoneBuffers) {
        if (!buffer.bVisible || !buffer.pVertices) {
            // Uses rise with each drawn frame and fall with each hidden one, not below 0. A zone
            // drawn 100 times and then hidden for 30 frames has 70 left, and so outlasts one that
            // was seen briefly.
            buffer.nUses = std::max(buffer.nUses - 1, 0);
            continue;
        }
        SetZoneParameters(*pMaterial, buffer.nZone);
        // The zone's matrices change inside an open pass, so they must be committed before the
        // draw call.
        pMaterial->CommitChanges();
        pDevice->SetStreamSourceStride(0, buffer.pVertices.get(), sizeof(TW_TERRAIN_VERTEX));
        pDevice->SetIndices(m_pZoneIndices.get());
        Kernel().SetVertexDeclaration(m_nVertexDecl);
        pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, GetZoneVertexCount(), m_nZoneCellsX * m_nZoneCellsZ * 2, 0, 0);
        ++buffer.nUses;
        ++nDrawn;
    }
    char szText[32];
    std::snprintf(szText, sizeof szText, "Render Zone : %d", nDrawn);
    Kernel().AddDebugText(100, 400, szText, 0xFFFFFFFF);
    pMaterial->EndPass();
    pMaterial->EndMaterial();
}

void CTwHFWorld::RestoreDeviceObjects()
{
    CreateZoneBuffers();
    // The old effect goes first, because CreateEffect overwrites its indices and they could no
    // longer be released. Heights, bounds and texture indices are kept.
    ReleaseEffect();
    CreateEffect();
}

void CTwHFWorld::ReleaseResources()
{
    for (ZoneBuffer& buffer : m_ZoneBuffers)
        buffer = {};
    m_pZoneIndices.reset();
    // Empty bounds make Render return early. The grid pointers remain, so height queries still
    // read the caller's arrays until SetGrid replaces them.
    m_Bounds.clear();
    ReleaseEffect();
    for (int& nTexture : m_nTextures) {
        if (nTexture != -1)
            Kernel().ReleaseTexture(nTexture);
        nTexture = -1;
    }
}
