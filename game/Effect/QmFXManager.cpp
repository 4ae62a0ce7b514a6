#include "QmFXManager.h"

#include "QmFXEarthExplode.h"
#include "QmFXLensFlare.h"
#include "QmFXMeteor.h"
#include "QmFXScreenMotionBlur.h"
#include "QmFXScreenWaterDrop.h"
#include "QmFXSimplePlay.h"
#include "QmFXSimpleTrail.h"
#include "QmFXTidalWave.h"
#include "QmGame.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <utility>

static constexpr size_t POOL_SIZE = 400;

/// Null for an unknown kind.
static std::unique_ptr<CQmFXBase> CreateEffect(int nKind)
{
    switch (nKind) {
    case FX_SIMPLE_TRAIL:
        return std::make_unique<CQmFXSimpleTrail>();
    case FX_SCREEN_WATER_DROP:
        return std::make_unique<CQmFXScreenWaterDrop>();
    case FX_LENS_FLARE:
        return std::make_unique<CQmFXLensFlare>();
    case FX_TIDAL_WAVE:
        return std::make_unique<CQmFXTidalWave>();
    case FX_SCREEN_MOTION_BLUR:
        return std::make_unique<CQmFXScreenMotionBlur>();
    case FX_METEOR:
        return std::make_unique<CQmFXMeteor>();
    case FX_METEOR_SMALL:
        return std::make_unique<CQmFXMeteorSmall>();
    case FX_SIMPLE_PLAY:
        return std::make_unique<CQmFXSimplePlay>();
    case FX_EARTH_EXPLODE:
        return std::make_unique<CQmFXEarthExplode>();
    default:
        return nullptr;
    }
}

CQmFXManager::CQmFXManager() : m_Pool(POOL_SIZE) { Kernel().SetRenderCallback(this); }

CQmFXManager::~CQmFXManager()
{
    for (auto& pEffect : m_Pool)
        pEffect.reset();
    Kernel().ClearRenderCallback();
}

int CQmFXManager::FindFreeSlot() const
{
    const auto found = std::find(m_Pool.begin(), m_Pool.end(), nullptr);
    return TwAssert(found != m_Pool.end(), "Pool 부족") ? int(found - m_Pool.begin()) : -1;
}

int CQmFXManager::Create(int nKind)
{
    const int nSlot = FindFreeSlot();
    if (nSlot != -1)
        m_Pool[nSlot] = CreateEffect(nKind);
    return nSlot;
}

int CQmFXManager::CreateDeferred(int nKind)
{
    const int nSlot = FindFreeSlot();
    if (nSlot != -1) {
        m_Pool[nSlot] = std::make_unique<CQmFXBase>();   // keeps the place
        m_Creations.push_back({nKind, nSlot});
    }
    return nSlot;
}

intptr_t CQmFXManager::SendFXMessage(int nIndex, int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    if (nIndex < 0 || nIndex >= int(m_Pool.size()) || !m_Pool[nIndex])
        return 0;
    return m_Pool[nIndex]->ProcessMessage(nMsg, p1, p2, p3);
}

int CQmFXManager::PostFXMessage(int nIndex, int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    m_Messages.push_back({nIndex, nMsg, p1, p2, p3});
    return 0;
}

void CQmFXManager::Update()
{
    for (const Creation& creation : std::exchange(m_Creations, {}))
        if (auto pEffect = CreateEffect(creation.nKind))
            m_Pool[creation.nIndex] = std::move(pEffect);
    for (const Message& message : std::exchange(m_Messages, {}))
        SendFXMessage(message.nIndex, message.nMsg, message.p1, message.p2, message.p3);
    const bool bRunning = std::exchange(m_nLastFrame, GetFrameCount()) != GetFrameCount();   // not while the game pauses
    for (auto& pEffect : m_Pool) {
        if (!pEffect)
            continue;
        if (pEffect->m_nState == FX_STATE_FINISHED)
            pEffect.reset();
        else if (bRunning && pEffect->IsActive())
            pEffect->Process();
    }
}

void CQmFXManager::Render()
{
    for (const auto& pEffect : m_Pool)
        if (pEffect && pEffect->IsActive())
            pEffect->Render();
}

void CQmFXManager::Draw(C3DDevice* pDevice)
{
    for (const auto& pEffect : m_Pool)
        if (pEffect && pEffect->IsActive())
            pEffect->Draw(pDevice);
}

int CQmFXManager::GetWaveDrops()
{
    if (m_nWaveDrops == -1) {
        m_nWaveDrops = Create(FX_SCREEN_WATER_DROP);
        SendFXMessage(m_nWaveDrops, FXMSG_INIT);
    }
    return m_nWaveDrops;
}
