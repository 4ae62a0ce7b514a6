#include "MapOverlay.h"
#include "3ddevice.h"
#include <bit>

CTwOverlayPass::CTwOverlayPass(C3DDevice* pDevice, int nLook) : m_pDevice(pDevice)
{
    constexpr DWORD nFaded = 0x50000000;
    const float fNearer = nLook & OVERLAY_ON_WATER ? -2e-6f : -2e-5f;   // in depth, so that what lies on the ground is seen whole
    const bool bDepth = nLook & OVERLAY_DEPTH, bBlend = nLook & OVERLAY_BLEND, bFaded = nLook & OVERLAY_FADED;
    pDevice->PushState();
    pDevice->SetVertexShader(nullptr);
    pDevice->SetPixelShader(nullptr);
    pDevice->SetTexture(0, nullptr);
    pDevice->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE);
    D3DXMATRIX identity;
    pDevice->SetTransform(D3DTS_WORLD, D3DXMatrixIdentity(&identity));

    const struct
    {
        D3DRENDERSTATETYPE state;
        DWORD nValue;
    } states[] = {{D3DRS_ZENABLE, bDepth},
                  {D3DRS_ZWRITEENABLE, bDepth && !bBlend},
                  {D3DRS_DEPTHBIAS, std::bit_cast<DWORD>(fNearer)},
                  {D3DRS_CULLMODE, D3DCULL_NONE},
                  {D3DRS_LIGHTING, FALSE},
                  {D3DRS_FOGENABLE, FALSE},
                  {D3DRS_ALPHATESTENABLE, FALSE},
                  {D3DRS_ALPHABLENDENABLE, bBlend},
                  {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA},
                  {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA},
                  {D3DRS_FILLMODE, DWORD(nLook & OVERLAY_WIREFRAME ? D3DFILL_WIREFRAME : D3DFILL_SOLID)},
                  {D3DRS_TEXTUREFACTOR, nFaded}};
    for (const auto& row : states)
        pDevice->SetRenderState(row.state, row.nValue);
    pDevice->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    pDevice->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_DIFFUSE);
    pDevice->SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    pDevice->SetTextureStageState(0, D3DTSS_ALPHAARG1, bFaded ? D3DTA_TFACTOR : D3DTA_DIFFUSE);
}

CTwOverlayPass::~CTwOverlayPass() { m_pDevice->PopState(); }

static size_t CountPrimitives(D3DPRIMITIVETYPE type, size_t nVertices)
{
    switch (type) {
    case D3DPT_LINELIST:
        return nVertices / 2;
    case D3DPT_LINESTRIP:
        return nVertices < 2 ? 0 : nVertices - 1;
    case D3DPT_TRIANGLELIST:
        return nVertices / 3;
    default:
        return nVertices < 3 ? 0 : nVertices - 2;
    }
}

void CTwOverlayPass::Draw(D3DPRIMITIVETYPE type, const TwOverlayVertex* pVertices, size_t nVertices) const
{
    if (const size_t nPrimitives = CountPrimitives(type, nVertices))
        m_pDevice->DrawPrimitiveUP(type, UINT(nPrimitives), pVertices, sizeof *pVertices);
}

void CTwOverlayPass::DrawTriangles(const std::vector<TwOverlayVertex>& vertices, const std::vector<DWORD>& indices) const
{
    m_pDevice->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, UINT(vertices.size()), UINT(indices.size() / 3), indices.data(),
                                      D3DFMT_INDEX32, vertices.data(), sizeof(TwOverlayVertex));
}
