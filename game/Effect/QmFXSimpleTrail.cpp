#include "QmFXSimpleTrail.h"

#include "3ddevice.h"
#include "QmFXManager.h"
#include "QmGame.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int SEGMENT_COUNT = 600;
constexpr int MOST_PIECES = 10;
constexpr float PIECES_PER_UNIT = 0.05f;

struct Vertex
{
    D3DXVECTOR3 vPosition, vColor;
    float fTime, fAcross;   // 0 at the base of the blade, 1 at its tip
};

const D3DVERTEXELEMENT9 ELEMENTS[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                      {0, 12, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                      {0, 24, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                      D3DDECL_END()};

}

intptr_t CQmFXSimpleTrail::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMsg) {
    case FXMSG_INIT:
        Initialize(p1 ? reinterpret_cast<const char*>(p1) : "SwordTrail.dds");
        return 1;
    case FXMSG_SET_COLOR:
        m_vColor = *reinterpret_cast<const D3DXVECTOR3*>(p1);
        return 1;
    case FXMSG_SET_VALUE:
        m_fLife = *reinterpret_cast<const float*>(p1);
        return 1;
    case FXMSG_ADD_SEGMENT:
        AddKey(reinterpret_cast<const D3DXVECTOR3*>(p1));
        return 1;
    default:
        return CQmFXBase::ProcessMessage(nMsg, p1, p2, p3);
    }
}

void CQmFXSimpleTrail::Initialize(const char* szMask)
{
    m_Mask.Load(szMask);
    m_Material.Load("SimpleTrail.fx", "SimpleTrail Shader Compile Error!!", ELEMENTS);
    if (const CTwMaterial* pMaterial = m_Material.Get()) {
        m_hViewProj = pMaterial->GetParameterByName("ViewProj");
        m_hMask = pMaterial->GetParameterByName("maskTexture");
        m_hScene = pMaterial->GetParameterByName("envTexture");
        m_hTime = pMaterial->GetParameterByName("curTime");
        m_hLife = pMaterial->GetParameterByName("life");
        m_hRcpLife = pMaterial->GetParameterByName("lifeRsq");
    }
    m_Trail.Create(SEGMENT_COUNT, sizeof(Vertex));
}

void CQmFXSimpleTrail::AddKey(const D3DXVECTOR3* pBlade)
{
    m_NextKey = {pBlade[0], pBlade[1], float(GetFrameCount())};
    m_bNextKey = true;
    m_nState = FX_STATE_RUNNING;
    m_fEndTime = m_NextKey.fTime + m_fLife;
}

void CQmFXSimpleTrail::Process()
{
    if (std::exchange(m_bNextKey, false)) {
        std::copy(m_Keys + 1, m_Keys + 3, m_Keys);
        m_Keys[2] = m_NextKey;
        if (m_nKeys++ == 0)
            m_fStartTime = m_NextKey.fTime;
        if (m_nKeys > 2)
            AddCurve();
        else if (m_nKeys == 2)
            AddSegment(m_Keys[1], m_Keys[2]);
    } else {
        m_nKeys = 0;   // the stroke is over
    }
    m_fTime = float(GetFrameCount());
    if (m_fTime > m_fEndTime)
        m_nState = FX_STATE_IDLE;
}

/// From the last place of the blade to the present one, on a curve that passes through the one before.
void CQmFXSimpleTrail::AddCurve()
{
    const auto& [oldest, last, newest] = m_Keys;
    const D3DXVECTOR3 way = newest.vBase - last.vBase;
    const int nPieces = std::min(1 + int(PIECES_PER_UNIT * D3DXVec3Length(&way)), MOST_PIECES);
    Key from = last;
    for (int i = 1; i <= nPieces; ++i) {
        const float s = float(i) / nPieces;
        Key to;
        D3DXVec3CatmullRom(&to.vBase, &oldest.vBase, &last.vBase, &newest.vBase, &newest.vBase, s);
        D3DXVec3CatmullRom(&to.vTip, &oldest.vTip, &last.vTip, &newest.vTip, &newest.vTip, s);
        to.fTime = from.fTime + (newest.fTime - last.fTime) / nPieces;
        AddSegment(from, to);
        from = to;
    }
}

void CQmFXSimpleTrail::AddSegment(const Key& from, const Key& to)
{
    const auto base = [this](const Key& key) { return Vertex{key.vBase, m_vColor, key.fTime, 0}; };
    const auto tip = [this](const Key& key) { return Vertex{key.vTip, m_vColor, key.fTime, 1}; };
    const D3DXVECTOR3 baseWay = m_Keys[2].vBase - m_Keys[1].vBase, tipWay = m_Keys[2].vTip - m_Keys[1].vTip;
    if (D3DXVec3Dot(&baseWay, &tipWay) > 0) {
        const Vertex vertices[] = {base(to), tip(to), tip(from), tip(from), base(from), base(to)};
        m_Trail.Add(vertices, to.fTime);
    } else {   // the blade turns about its middle
        const Vertex vertices[] = {base(from), tip(to), tip(from), base(from), tip(from), base(to)};
        m_Trail.Add(vertices, to.fTime);
    }
}

void CQmFXSimpleTrail::Draw(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = m_Material.Get();
    if (m_nState != FX_STATE_RUNNING || !pMaterial)
        return;
    const CTwMaterialPass pass(*pMaterial, 0);
    const CQmFXBlending blending(*pDevice);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    constexpr float fDelay = 1;   // since the newest place that is drawn
    const float fNow = m_fTime - fDelay, fAge = fNow - m_fStartTime, fLife = fAge > 0 ? std::min(fAge, m_fLife) : 1;
    pMaterial->SetFloat(m_hTime, fNow);
    pMaterial->SetFloat(m_hLife, fLife);
    pMaterial->SetFloat(m_hRcpLife, 1 / fLife);
    pMaterial->SetMatrix(m_hViewProj, Kernel().GetViewProjectionMatrix());
    pMaterial->SetTextureByIndex(m_hScene, GetSceneCopy());
    pMaterial->SetTextureByIndex(m_hMask, m_Mask.GetSlot());
    pMaterial->CommitChanges();
    m_Material.SetDeclaration();
    m_Trail.Draw(*pDevice, fNow - fLife);
}
