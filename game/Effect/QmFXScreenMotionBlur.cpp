#include "QmFXScreenMotionBlur.h"

#include "3ddevice.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmUtility.h"

namespace {

struct Vertex
{
    float x, y, u, v;
};
constexpr Vertex QUAD[] = {{-1, 1, 0, 0}, {1, 1, 1, 0}, {-1, -1, 0, 1}, {1, -1, 1, 1}};

const D3DVERTEXELEMENT9 ELEMENTS[] = {{0, 0, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                      {0, 8, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                      D3DDECL_END()};

}

intptr_t CQmFXScreenMotionBlur::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMsg) {
    case FXMSG_INIT:
        Initialize();
        return 1;
    case FXMSG_SET_STRENGTH:
        m_fStrength = *reinterpret_cast<const float*>(p1);
        return 1;
    default:
        return CQmFXSwitchable::ProcessMessage(nMsg, p1, p2, p3);
    }
}

void CQmFXScreenMotionBlur::Initialize()
{
    m_Noise.Load("Noise.dds");
    m_Table.Load("Table.dds");
    m_Material.Load("MotionBlur.fx", "ScreeenMotionBlur Shader Compile Error!!", ELEMENTS);
    if (const CTwMaterial* pMaterial = m_Material.Get()) {
        m_hScene = pMaterial->GetParameterByName("backTexture");
        m_hNoise = pMaterial->GetParameterByName("noiseTexture");
        m_hTable = pMaterial->GetParameterByName("tableTexture");
        m_hTime = pMaterial->GetParameterByName("fTime");
        m_hConst = pMaterial->GetParameterByName("vConst");
    }
    m_pQuad = CreateFXVertices(QUAD, sizeof QUAD);
}

void CQmFXScreenMotionBlur::Process()
{
    const float fReach = (1 - m_fPersistence) * 0.5f;
    m_vShift.x = SeenRandomFloat(0, 2 * fReach) - fReach;
    m_vShift.y = SeenRandomFloat(0, 2 * fReach) - fReach;
}

void CQmFXScreenMotionBlur::Draw(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = m_Material.Get();
    if (m_nState != FX_STATE_RUNNING || !pMaterial)
        return;
    constexpr int nPeriod = 60;
    const D3DXVECTOR4 constants(m_vShift.x, m_vShift.y, m_fStrength, m_fPersistence);
    const CTwMaterialPass pass(*pMaterial, 0);
    const CQmFXBlending blending(*pDevice);
    pMaterial->SetTextureByIndex(m_hScene, GetSceneCopy());
    pMaterial->SetTextureByIndex(m_hNoise, m_Noise.GetSlot());
    pMaterial->SetTextureByIndex(m_hTable, m_Table.GetSlot());
    pMaterial->SetFloat(m_hTime, float(GetFrameCount() % nPeriod) / nPeriod);
    pMaterial->SetVector(m_hConst, &constants);
    pMaterial->CommitChanges();
    m_Material.SetDeclaration();
    pDevice->SetStreamSource(0, m_pQuad.get(), 0, sizeof(Vertex));
    pDevice->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
}
