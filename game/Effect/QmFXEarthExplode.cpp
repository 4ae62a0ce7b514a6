#include "QmFXEarthExplode.h"

#include "3ddevice.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "QmWorld.h"
#include "twmesh.h"
#include "twstream.h"
#include "twsubmesh.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr int SINGLE_KEYS = 25, LONG_STEP = 5;   // a key each frame, then one in five

int GetKeyTime(int nKey) { return nKey < SINGLE_KEYS ? nKey : SINGLE_KEYS + (nKey - SINGLE_KEYS) * LONG_STEP; }
int GetMeshNumber(int nKey) { return nKey < SINGLE_KEYS ? nKey + 1 : GetKeyTime(nKey); }

const D3DVERTEXELEMENT9 ELEMENTS[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                      {1, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                      {2, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TANGENT, 0},
                                      {3, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 1},
                                      {4, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 1},
                                      {5, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TANGENT, 1},
                                      D3DDECL_END()};

/// Sets the vertices of a shape: position, normal and, in the tangent's place, the position again.
void SetShape(C3DDevice& device, const CTwStream& shape, UINT nFirstStream)
{
    for (const int nUsage : {D3DDECLUSAGE_POSITION, D3DDECLUSAGE_NORMAL, D3DDECLUSAGE_POSITION}) {
        const CTwStream::Element* pElement = shape.GetStreamElement(nUsage);
        device.SetStreamSource(nFirstStream++, pElement ? pElement->pBuffer.get() : nullptr, 0, pElement ? pElement->nStride : 0);
    }
}

}

CQmFXEarthExplode::CQmFXEarthExplode()
{
    m_nState = FX_STATE_RUNNING;
    std::fill_n(m_nMeshes, KEY_COUNT, -1);
    Initialize();
}

CQmFXEarthExplode::~CQmFXEarthExplode()
{
    for (const int nMesh : m_nMeshes)
        if (nMesh != -1)
            Kernel().DeleteMesh(nMesh);
}

void CQmFXEarthExplode::Initialize()
{
    m_Material.Load("MeshMorph.fx", "nEffect != -1", ELEMENTS);
    if (const CTwMaterial* pMaterial = m_Material.Get()) {
        m_hWorldViewProj = pMaterial->GetParameterByName("worldViewProj");
        m_hWorld = pMaterial->GetParameterByName("world");
        m_hTexture = pMaterial->GetParameterByName("diffuseTexture");
        m_hInterpolate = pMaterial->GetParameterByName("fInterpolate");
        m_hTime = pMaterial->GetParameterByName("fTime");
    }
    m_Dust.Load("dust.dds");
    m_Earth.Load("table2.dds");
    const CTwFolder folder("FX");
    for (int nKey = 0; nKey < KEY_COUNT; ++nKey) {
        if (m_nMeshes[nKey] != -1)
            continue;
        char szName[64];
        snprintf(szName, sizeof szName, "fx_earth_boom.%d.tm", GetMeshNumber(nKey));
        m_nMeshes[nKey] = Kernel().LoadMesh(-1, szName);
    }
}

intptr_t CQmFXEarthExplode::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMsg) {
    case FXMSG_INIT:
        Initialize();
        return 1;
    default:
        return CQmFXSwitchable::ProcessMessage(nMsg, p1, p2, p3);
    }
}

void CQmFXEarthExplode::Process()
{
    const int nTime = GetFrameCount() % GetKeyTime(KEY_COUNT - 1);
    m_nKey = nTime < SINGLE_KEYS ? nTime : SINGLE_KEYS + (nTime - SINGLE_KEYS) / LONG_STEP;
    const int nStart = GetKeyTime(m_nKey);
    m_fWeight = float(nTime - nStart) / (GetKeyTime(m_nKey + 1) - nStart);
}

void CQmFXEarthExplode::Draw(C3DDevice* pDevice)
{
    constexpr float fSize = 2000, fAbove = 100, fTimeStep = 0.008333334f;
    const CQmGameObject* pHero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0));
    CTwMaterial* pMaterial = m_Material.Get();
    const CTwMesh *pFrom = Kernel().GetMesh(m_nMeshes[m_nKey]), *pTo = Kernel().GetMesh(m_nMeshes[m_nKey + 1]);
    if (m_nState != FX_STATE_RUNNING || !pHero || !pMaterial || !pFrom || !pTo || pFrom->GetSubMeshCount() != pTo->GetSubMeshCount())
        return;
    D3DXMATRIX world;
    D3DXMatrixScaling(&world, fSize, fSize, fSize);
    const D3DXVECTOR3 place = pHero->m_Cross.GetPosition();
    world._41 = place.x;
    world._42 = place.y + fAbove;
    world._43 = place.z;
    const D3DXMATRIX all = world * *Kernel().GetViewProjectionMatrix();
    pMaterial->SetMatrix(m_hWorld, &world);
    pMaterial->SetMatrix(m_hWorldViewProj, &all);
    pMaterial->SetFloat(m_hInterpolate, m_fWeight);
    pMaterial->SetFloat(m_hTime, GetFrameCount() * fTimeStep);

    const CQmFXBlending blending(*pDevice);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CW);
    pDevice->SetRenderState(D3DRS_POINTSPRITEENABLE, TRUE);
    m_Material.SetDeclaration();
    for (int i = 0; i < pFrom->GetSubMeshCount(); ++i)
        DrawSubMesh(*pDevice, *pMaterial, *pFrom, *pTo, i);
    pDevice->SetRenderState(D3DRS_POINTSPRITEENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
}

/// The dust, a sprite at each vertex, then the clods.
void CQmFXEarthExplode::DrawSubMesh(C3DDevice& device, CTwMaterial& material, const CTwMesh& from, const CTwMesh& to, int nSubMesh) const
{
    const CTwStream *pFrom = from.GetSubMesh(nSubMesh)->GetStream(0), *pTo = to.GetSubMesh(nSubMesh)->GetStream(0);
    IDirect3DVertexBuffer9* pVertices = nullptr;
    IDirect3DIndexBuffer9* pIndices = nullptr;
    if (!pFrom || !pTo || pFrom->GetVertexCount() != pTo->GetVertexCount() ||
        !pFrom->GetVertexBuffer(D3DDECLUSAGE_POSITION, &pVertices, &pIndices))
        return;
    SetShape(device, *pFrom, 0);
    SetShape(device, *pTo, 3);
    device.SetIndices(pIndices);
    device.SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    {
        const CTwMaterialPass dust(material, 0);
        material.SetTextureByIndex(m_hTexture, m_Dust.GetSlot());
        material.CommitChanges();
        device.DrawPrimitive(D3DPT_POINTLIST, 0, pFrom->GetVertexCount());
    }
    device.SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    const CTwMaterialPass clods(material, 1);
    material.SetTextureByIndex(m_hTexture, m_Earth.GetSlot());
    material.CommitChanges();
    device.DrawIndexedPrimitive(D3DPRIMITIVETYPE(pTo->GetPrimitiveType()), pFrom->GetVertexCount(), pTo->GetPrimitiveCount(), 0, 0);
}
