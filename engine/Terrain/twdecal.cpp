/*
 * Lays textured marks over the terrain by copying the ground's own cells and drawing them slightly
 * above it. A new mark takes its cells from a cache shared between marks and keeps the formula for
 * its texture coordinates. While there is a camera, an update ages the marks, drops the expired
 * ones and merges those in view into batches by texture and blending; rendering then draws
 * whatever batches the last update left. A mark therefore shows only after the update that follows
 * its creation.
 */
#include "twdecal.h"
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twlodworld.h"
#include "twmaterial.h"
#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Keeps the 16-bit indices in range: a patch has at most 4 vertices for every 6 indices, so 30000
// indices mean at most 20000 vertices, below 65536.
constexpr size_t MAX_INDICES = 30000;   // of a batch
constexpr int FLUSH_INTERVAL = 2048;    // updates
constexpr float ABOVE_GROUND = 2;

}

CTwDecalMgr::CTwDecalMgr()
{
    CTwKernel& kernel = Kernel();
    m_nMaterialIndex = CTwMaterial::LoadFromDataFolder("Decal.fx", false);
    if (TwAssert(m_nMaterialIndex != -1, "m_nMaterialIndex >= 0 && \"Decal Shader Compile Error!!\"")) {
        const CTwMaterial* pMaterial = kernel.GetMaterial(m_nMaterialIndex);
        m_hViewProjection = pMaterial->GetParameterByName("viewProjectionCustom");
        m_hTexture = pMaterial->GetParameterByName("diffuseTexture");
    }
    // The offsets follow Vertex: 12 bytes of position, 8 of texture coordinates, then the colour
    // at 20. Both must change together.
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 {0, 20, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                                 D3DDECL_END()};
    m_nVertexDeclaration = kernel.CreateVertexDeclaration(elements);
    const CTwFolder folder("data", "particle");
    m_nGlowTexture = kernel.LoadTexture("glow256.dds", 0);
}

CTwDecalMgr::~CTwDecalMgr()
{
    CTwKernel& kernel = Kernel();
    kernel.ReleaseMaterial(m_nMaterialIndex);
    kernel.ReleaseVertexDeclaration(m_nVertexDeclaration);
    kernel.ReleaseTexture(m_nGlowTexture);
}

void CTwDecalMgr::AddDecal(float x, float z, int nTexture, float fRadius, int nLife, float fRotation, DWORD nColor, int nBlend)
{
    // Truncation gives the first cell, and the + 1 below makes the far end exclusive: a square
    // from 2.3 to 4.1 cells asks for 2 to 5, that is cells 2, 3 and 4.
    const auto toCell = [](float f) { return int(f / TW_CELL_SIZE); };
    TW_DECAL decal{nTexture, nColor, {}, nLife, m_nUpdates, nBlend, {}, {}};
    decal.pPatch = GetPatch(toCell(x - fRadius), toCell(z - fRadius), toCell(x + fRadius) + 1, toCell(z + fRadius) + 1);
    if (!decal.pPatch || fRadius <= 0)
        return;
    // The square around the point becomes 0..1, turned about its middle.
    const float fAngle = fRotation * 3.14159265f / 180, fScale = 1 / (2 * fRadius);
    const float fSin = std::sin(fAngle) * fScale, fCos = std::cos(fAngle) * fScale;
    // With x = 100, radius 50 and no rotation, fCos is 0.01 and u = 0.01 x - 0.5: 0 at x = 50 and
    // 1 at x = 150.
    const float u[] = {fCos, -fSin, 0.5f - fCos * x + fSin * z}, v[] = {fSin, fCos, 0.5f - fSin * x - fCos * z};
    std::copy_n(u, 3, decal.fU);
    std::copy_n(v, 3, decal.fV);
    m_Decals.push_back(std::move(decal));
}

std::shared_ptr<const CTwDecalMgr::TW_DECAL_PATCH> CTwDecalMgr::GetPatch(int nLeft, int nTop, int nRight, int nBottom)
{
    const CTwLODWorld* pWorld = Kernel().GetWorld();
    if (!pWorld)
        return nullptr;
    nLeft = std::max(nLeft, 0);
    nTop = std::max(nTop, 0);
    const int nColumns = std::min(nRight, pWorld->GetCellsPerRow()) - nLeft, nRows = std::min(nBottom, pWorld->GetCellsPerColumn()) - nTop;
    // At most 5000 cells: 70 x 70 fit, 71 x 71 do not. A larger patch would not fit even into an
    // empty batch, so AddDecal drops the mark.
    if (nColumns <= 0 || nRows <= 0 || size_t(nColumns) * nRows * 6 > MAX_INDICES)
        return nullptr;
    // The key holds top, left, rows and columns in 16 bits each, so all four must stay below
    // 65536. They are taken after clipping to the map.
    const auto pack = [](int n0, int n1) { return uint64_t(n0) << 16 | uint64_t(n1); };
    // The lookup inserts an empty entry, which is filled at the end through this reference; a
    // std::map keeps it valid meanwhile.
    std::shared_ptr<const TW_DECAL_PATCH>& pCached = m_Patches[pack(nTop, nLeft) << 32 | pack(nRows, nColumns)];
    if (pCached)
        return pCached;

    const auto pPatch = std::make_shared<TW_DECAL_PATCH>();
    AABB bounds;
    bounds.Reset();
    for (int i = 0; i <= nRows; ++i)
        for (int j = 0; j <= nColumns; ++j) {
            const int nSample = nLeft + j + (nTop + i) * (pWorld->GetCellsPerRow() + 1);
            const D3DXVECTOR3 point((nLeft + j) * TW_CELL_SIZE, pWorld->GetHeights()[nSample] + ABOVE_GROUND, (nTop + i) * TW_CELL_SIZE);
            bounds.AddPoint(point.x, point.y, point.z);
            pPatch->Positions.push_back(point);
        }
    for (int i = 0; i < nRows; ++i)
        for (int j = 0; j < nColumns; ++j) {
            // With 2 columns a row has 3 vertices, so the first cell gives the triangles 0, 3, 4
            // and 0, 4, 1.
            const int a = i * (nColumns + 1) + j, nBelow = a + nColumns + 1;
            for (const int nVertex : {a, nBelow, nBelow + 1, a, nBelow + 1, a + 1})
                pPatch->Indices.push_back(WORD(nVertex));
        }
    const D3DXVECTOR3 extent = bounds.GetExtent();
    pPatch->Box.vCenter = bounds.GetCenter();
    std::copy_n(&extent.x, 3, pPatch->Box.fExtent);
    pPatch->Box.ComputeCorners();
    pCached = pPatch;
    return pCached;
}

// Several batches can share texture and blending once the first is full. The reference lasts only
// until the next call, because a new batch may move the vector's elements.
CTwDecalMgr::TW_DECAL_BATCH& CTwDecalMgr::FindBatch(const TW_DECAL& decal)
{
    for (TW_DECAL_BATCH& batch : m_Batches)
        if (batch.nTexture == decal.nTexture && batch.nBlend == decal.nBlend &&
            batch.Indices.size() + decal.pPatch->Indices.size() <= MAX_INDICES)
            return batch;
    return m_Batches.emplace_back(TW_DECAL_BATCH{decal.nTexture, decal.nBlend, {}, {}});
}

/// fAge runs from 0 to 1 over the decal's life.
void CTwDecalMgr::AddToBatch(const TW_DECAL& decal, float fAge)
{
    const float fFadeIn = 0.1f, fFadeOut = 0.15f;
    float fAlpha = 1;
    // Age 0.05 gives alpha 0.5 on the way in, and age 0.925 gives 0.5 on the way out. Marks of a
    // single frame skip the fading, or they would be invisible at age 0.
    if (decal.nLife != 0)
        fAlpha = fAge > 1 - fFadeOut ? 1 - (fAge - (1 - fFadeOut)) / fFadeOut : fAge < fFadeIn ? fAge / fFadeIn : 1;
    const D3DCOLOR nColor = (decal.nColor & 0xFFFFFF) | DWORD(fAlpha * 255) << 24;

    TW_DECAL_BATCH& batch = FindBatch(decal);
    const WORD nFirst = WORD(batch.Vertices.size());
    for (const D3DXVECTOR3& point : decal.pPatch->Positions)
        batch.Vertices.push_back({point, decal.fU[0] * point.x + decal.fU[1] * point.z + decal.fU[2],
                                  decal.fV[0] * point.x + decal.fV[1] * point.z + decal.fV[2], nColor});
    for (const WORD nIndex : decal.pPatch->Indices)
        batch.Indices.push_back(nFirst + nIndex);
}

/// By any camera: all of them draw the same batches.
static bool IsSeen(const TwOBB& box)
{
    CTwKernel& kernel = Kernel();
    for (int i = 0; kernel.GetCameraIndex(i) != -1; ++i)
        if (kernel.IsBoxInCamera(kernel.GetCameraIndex(i), box))
            return true;
    return false;
}

void CTwDecalMgr::Update()
{
    // Counted even without a camera, so that marks go on ageing; the early return then leaves the
    // old batches as they are.
    ++m_nUpdates;
    if (Kernel().GetCameraIndex(0) == -1)
        return;
    for (TW_DECAL_BATCH& batch : m_Batches) {
        batch.Vertices.clear();
        batch.Indices.clear();
    }
    // The predicate also fills the batches, which works because it runs once for each mark. A mark
    // of life 0 is batched first and then erased, which gives it its one frame.
    std::erase_if(m_Decals, [&](const TW_DECAL& decal) {
        // With life 60 and creation at update 100, the age is 0.25 at update 115; the mark goes at
        // 161, when the age first exceeds 1.
        const float fAge = decal.nLife == 0 ? 0 : float(m_nUpdates - decal.nCreated) / decal.nLife;
        if (fAge > 1)
            return true;
        if (IsSeen(decal.pPatch->Box))
            AddToBatch(decal, fAge);
        return decal.nLife == 0;
    });
    // Patches nobody asks for again and batches without marks would otherwise pile up. Batches may
    // be erased only here, after filling, when empty ones are known to be unused.
    if (m_nUpdates % FLUSH_INTERVAL == 0) {
        m_Patches.clear();   // those in use stay with their decals
        std::erase_if(m_Batches, [](const TW_DECAL_BATCH& batch) { return batch.Vertices.empty(); });
    }
}

void CTwDecalMgr::Render(C3DDevice* pDevice)
{
    const auto isEmpty = [](const TW_DECAL_BATCH& batch) { return batch.Vertices.empty(); };
    if (m_nMaterialIndex == -1 || std::all_of(m_Batches.begin(), m_Batches.end(), isEmpty))
        return;
    CTwKernel& kernel = Kernel();
    CTwMaterial* pMaterial = kernel.GetMaterial(m_nMaterialIndex);
    const auto setAddress = [&](DWORD nAddress) {
        pDevice->SetSamplerState(0, D3DSAMP_ADDRESSU, nAddress);
        pDevice->SetSamplerState(0, D3DSAMP_ADDRESSV, nAddress);
    };
    {
        const CTwMaterialPass pass(*pMaterial, 0);
        kernel.SetVertexDeclaration(m_nVertexDeclaration);
        pMaterial->SetMatrix(m_hViewProjection, kernel.GetViewProjectionMatrix());
        const float fBias = -0.2f;
        DWORD nBiasBits;
        // The device takes the float's bit pattern in a DWORD; a plain conversion would turn -0.2
        // into 0.
        memcpy(&nBiasBits, &fBias, sizeof nBiasBits);
        pDevice->SetRenderState(D3DRS_SLOPESCALEDEPTHBIAS, nBiasBits);
        pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
        pDevice->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
        pDevice->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
        pDevice->SetRenderState(D3DRS_ALPHAREF, 1);
        pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        // A patch consists of whole cells and reaches beyond the mark's square, where u and v
        // leave 0..1. The border colour, transparent black, keeps the picture from repeating
        // there.
        setAddress(D3DTADDRESS_BORDER);
        pDevice->SetSamplerState(0, D3DSAMP_BORDERCOLOR, 0);
        for (const TW_DECAL_BATCH& batch : m_Batches) {
            if (isEmpty(batch))
                continue;
            pMaterial->SetTexture(m_hTexture, kernel.GetTexture(batch.nTexture == -1 ? m_nGlowTexture : batch.nTexture));
            pDevice->SetRenderState(D3DRS_DESTBLEND, batch.nBlend == 1 ? D3DBLEND_ONE : D3DBLEND_INVSRCALPHA);
            pMaterial->CommitChanges();
            pDevice->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, UINT(batch.Vertices.size()), UINT(batch.Indices.size() / 3),
                                            batch.Indices.data(), D3DFMT_INDEX16, batch.Vertices.data(), sizeof(Vertex));
        }
    }
    // These are fixed defaults, not the values found on entry. A state newly changed above needs
    // its counterpart here, or it leaks into later drawing.
    pDevice->SetRenderState(D3DRS_SLOPESCALEDEPTHBIAS, 0);
    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    pDevice->SetRenderState(D3DRS_ALPHAREF, pDevice->GetAlphaRef());
    pDevice->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    setAddress(D3DTADDRESS_WRAP);
}

void CTwDecalMgr::Clear()
{
    // Cached patches hold copies of the heights, so after a change of ground they have to go along
    // with the marks.
    m_Batches.clear();
    m_Patches.clear();
    m_Decals.clear();
}
