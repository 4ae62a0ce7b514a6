#include "QmFXMeteor.h"

#include "QmFXManager.h"
#include "QmGame.h"
#include "QmUtility.h"
#include "twfolder.h"
#include "twfxloadobject.h"
#include "twfxobject.h"
#include "twkernel.h"

#include <cmath>
#include <cstdio>
#include <string>

namespace {

constexpr int EXPLOSION_FRAMES = 250, FRAGMENT_END_FRAMES = 300;
constexpr float FLAME_SIZE = 4, EXPLOSION_SIZE = 3, FRAGMENT_FLAME_SIZE = 0.2f;
constexpr float BOTTOM = -1000;   // below it nobody sees a fragment

/// A matrix that stands at the place, faces the direction and enlarges by the scale.
D3DXMATRIX Facing(const D3DXVECTOR3& vFront, const CTwCross& place, float fScale)
{
    CTwCross frame;
    D3DXVECTOR3 front;
    D3DXVec3Normalize(&front, &vFront);
    frame.m_ZVector = {front.x, front.y, front.z, 0};
    frame.m_Position = place.m_Position;
    if (std::abs(front.y) > 0.999f)   // falls straight down
        frame.m_YVector = {0, 0, 1, 0};
    frame.Orthonormalize();
    D3DXMATRIX scaling;
    D3DXMatrixScaling(&scaling, fScale, fScale, fScale);
    return scaling * frame.GetMatrix();
}

void Step(const CQmFXObjectPtr& pObject)
{
    if (!pObject)
        return;
    pObject->SetShow(true);
    pObject->UpdateLinks(0);
}

}

void CQmFXObjectRelease::operator()(CTwFXObject* pObject) const
{
    pObject->Release();
    delete pObject;
}

CQmFXMeteor::~CQmFXMeteor()
{
    Kernel().DeleteObject(m_nObject);
    for (const int nTemplate : m_Templates)
        Kernel().ReleaseFXTemplate(nTemplate);
}

intptr_t CQmFXMeteor::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMsg) {
    case FXMSG_INIT:
        Init(*reinterpret_cast<const float*>(p1));
        return 1;
    case FXMSG_PLAY:
        m_nState = FX_STATE_RUNNING;
        return 1;
    case FXMSG_FINISH:
        m_nState = FX_STATE_ENDING;
        m_nCountdown = EXPLOSION_FRAMES;
        for (int i = 0; m_pFlame && i < m_pFlame->GetElementCount(); ++i)
            m_pFlame->GetElement(i)->EndAt(m_pFlame->GetCurrentFrame());   // what burns in the air burns out
        return 1;
    case FXMSG_SET_PLACE: {
        const auto& position = *reinterpret_cast<const D3DXVECTOR3*>(p2);
        m_vDirection = *reinterpret_cast<const D3DXVECTOR3*>(p1);
        m_Rock.SetPosition(position.x, position.y, position.z);
        if (p3)
            m_fSpeed = *reinterpret_cast<const float*>(p3);
        return 1;
    }
    case FXMSG_EXPLODE:
        Explode();
        return 1;
    default:
        return CQmFXBase::ProcessMessage(nMsg, p1, p2, p3);
    }
}

void CQmFXMeteor::LoadRock(const char* szSkinFormat)
{
    char szName[64];
    snprintf(szName, sizeof szName, szSkinFormat, SeenRandomRange(0, 9));
    const CTwFolder folder("FX");
    const int nSkin = Kernel().ShareSkin(szName);
    Kernel().DeleteObject(m_nObject);
    m_nObject = Kernel().CreateStaticObjectFromSkin(nSkin);
    Kernel().ReleaseSkin(nSkin);   // the object holds it from now on
}

int CQmFXMeteor::LoadTemplate(const char* szFile)
{
    const CTwFolder folder("particle");
    m_Templates.push_back(Kernel().LoadFXTemplate(-1, (std::string(Kernel().GetCurrentDirectory()) + szFile).c_str()));
    return m_Templates.back();
}

CQmFXObjectPtr CQmFXMeteor::Play(int nTemplate)
{
    if (nTemplate == -1)
        return nullptr;
    CQmFXObjectPtr pObject(new CTwFXObject);
    pObject->CreateElements(Kernel().GetFXTemplate(nTemplate));
    pObject->SetPlayState(FX_PLAY, 0);
    pObject->SetShow(true);
    return pObject;
}

void CQmFXMeteor::Init(float fSize)
{
    m_fSize = fSize;
    LoadRock("METEOR_MDL.%d.skin");
    m_nExplosion[0] = LoadTemplate("fx_meteor_explode_debris.tfx");
    m_nExplosion[1] = LoadTemplate("fx_meteor_explode_dust.tfx");
    m_nExplosion[2] = LoadTemplate("fx_meteor_explode_flame_01.tfx");
    m_pFlame = Play(LoadTemplate("fx_meteor_flame_01.tfx"));
}

bool CQmFXMeteor::CountDown()
{
    if (m_nState != FX_STATE_ENDING)
        return false;
    if (--m_nCountdown <= 0)
        m_nState = FX_STATE_FINISHED;
    return true;
}

void CQmFXMeteor::Process()
{
    constexpr int nTumble = 20, nFragmentDraw = 96;   // of 101
    if (CountDown())
        return;
    m_Rock.RotatePitch(nTumble);
    if (SeenRandomRange(0, 100) >= nFragmentDraw)
        ThrowFragment();
}

void CQmFXMeteor::ThrowFragment()
{
    constexpr float fSlowest = 0.1f, fSizeShare = 0.33f, fSpeedShare = 0.3f, fScatter = 0.05f;
    if (m_fSpeed <= fSlowest)
        return;
    const float fSize = m_fSize * fSizeShare, fSpeed = m_fSpeed * fSpeedShare;
    D3DXVECTOR3 offset, aside, direction;
    offset.x = SeenRandomFloat(-m_fSize, m_fSize);
    offset.y = SeenRandomFloat(-m_fSize, m_fSize);
    offset.z = SeenRandomFloat(-m_fSize, m_fSize);
    const D3DXVECTOR3 position = m_Rock.GetPosition() + offset;
    D3DXVec3Normalize(&aside, &offset);
    direction = m_vDirection + aside * fScatter;
    D3DXVec3Normalize(&direction, &direction);
    const int nFragment = g_pFXManager->Create(FX_METEOR_SMALL);
    g_pFXManager->SendFXMessage(nFragment, FXMSG_INIT, intptr_t(&fSize));
    g_pFXManager->SendFXMessage(nFragment, FXMSG_PLAY);
    g_pFXManager->SendFXMessage(nFragment, FXMSG_SET_PLACE, intptr_t(&direction), intptr_t(&position), intptr_t(&fSpeed));
}

void CQmFXMeteor::RenderBurning(float fFlameSize)
{
    if (m_nState != FX_STATE_RUNNING) {
        Step(m_pFlame);
        return;
    }
    D3DXMATRIX scaling;
    D3DXMatrixScaling(&scaling, m_fSize, m_fSize, m_fSize);
    const D3DXMATRIX rock = scaling * m_Rock.GetMatrix();
    if (m_nObject != -1)
        Kernel().UpdateObject(m_nObject, &rock);
    if (!m_pFlame)
        return;
    const D3DXMATRIX flame = Facing(m_vDirection, m_Rock, fFlameSize);
    m_pFlame->SetObjectMatrix(&flame);
    Step(m_pFlame);
}

void CQmFXMeteor::Render()
{
    RenderBurning(FLAME_SIZE);
    for (const CQmFXObjectPtr& pPart : m_pExplosion)
        Step(pPart);
}

void CQmFXMeteor::Explode()
{
    const D3DXMATRIX place = Facing({m_vDirection.x, 0, m_vDirection.z}, m_Rock, EXPLOSION_SIZE);
    for (int i = 0; i < EXPLOSION_PARTS; ++i) {
        m_pExplosion[i] = Play(m_nExplosion[i]);
        if (m_pExplosion[i])
            m_pExplosion[i]->SetObjectMatrix(&place);
    }
}

void CQmFXMeteorSmall::Init(float fSize)
{
    m_fSize = SeenRandomFloat(0, fSize);
    m_fDamping = 1 - m_fSize * 0.1f * 0.02f;
    LoadRock("METEOR_MDL_SMALL.%d.skin");
    m_pFlame = Play(LoadTemplate("fx_meteor_flame_small_01.tfx"));
}

void CQmFXMeteorSmall::Process()
{
    constexpr int nTumble = 10;
    if (CountDown())
        return;
    m_Rock.RotatePitch(nTumble);
    m_vDirection.x *= m_fDamping;
    m_vDirection.z *= m_fDamping;
    D3DXVec3Normalize(&m_vDirection, &m_vDirection);
    const D3DXVECTOR3 position = m_Rock.GetPosition() + m_vDirection * m_fSpeed;
    m_Rock.SetPosition(position.x, position.y, position.z);
    if (position.y < BOTTOM) {
        m_pFlame.reset();
        m_nState = FX_STATE_ENDING;
        m_nCountdown = FRAGMENT_END_FRAMES;
    }
}

void CQmFXMeteorSmall::Render() { RenderBurning(m_fSize * FRAGMENT_FLAME_SIZE); }
