#include "QmAbilityMeteorShower.h"

#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "twkernel.h"

#include <algorithm>

namespace {

constexpr size_t meteorCount = 20;
constexpr int spawnInterval = 180, longestFall = 1200, afterExplosion = 800;   // updates
constexpr float spawnHeight = 10000, innerDistance = 6000, outerDistance = 10000;
constexpr float targetSpread = 1000, targetDistance = 5000;
constexpr float fallSpeed = 85;   // per update
constexpr float meteorSize = 50;

float GroundAt(float x, float z) { return CTwKernel::GetInstance()->GetWorldHeight(x, z); }

/// Far from the target, on either side of it.
float SpawnCoordinate(float target)
{
    const float r = RandomFloat(innerDistance - outerDistance, outerDistance - innerDistance);
    return target + r + (r > 0 ? innerDistance : -innerDistance);
}

}

CQmAbilityMeteorShower::CQmAbilityMeteorShower() : CQmAbility(CQmWorld::GetInstance()->GetPlayerHandle(0)) {}

void CQmAbilityMeteorShower::Start()
{
    m_Meteors.clear();
    m_nSpawnCountdown = 0;
    m_nEndCountdown = longestFall;
    if (const CQmGameObject* pCaster = ToUnit(m_hCaster)) {
        const D3DXVECTOR4& front = pCaster->m_Cross.m_ZVector;
        m_vTarget = pCaster->m_Cross.GetPosition() + D3DXVECTOR3(front.x, front.y, front.z) * targetDistance;
    }
    m_vTarget.y = GroundAt(m_vTarget.x, m_vTarget.z);
}

void CQmAbilityMeteorShower::Stop() { m_Meteors.clear(); }

void CQmAbilityMeteorShower::Process()
{
    if (m_Meteors.size() < meteorCount) {
        if (m_nSpawnCountdown > 0) {
            m_nSpawnCountdown--;
        } else {
            m_nSpawnCountdown = spawnInterval;
            SpawnMeteor();
        }
    }
    if (m_Meteors.size() == meteorCount) {
        if (m_nEndCountdown > 0)
            m_nEndCountdown--;
        else
            m_bFinished = std::all_of(m_Meteors.begin(), m_Meteors.end(), [](const Meteor& meteor) { return meteor.bExploded; });
    }
    for (Meteor& meteor : m_Meteors)
        MoveMeteor(meteor);
}

void CQmAbilityMeteorShower::SpawnMeteor()
{
    Meteor meteor{};
    meteor.vPosition.x = SpawnCoordinate(m_vTarget.x);
    meteor.vPosition.z = SpawnCoordinate(m_vTarget.z);
    meteor.vPosition.y = spawnHeight;
    D3DXVECTOR3 impact;
    impact.x = m_vTarget.x + RandomFloat(-targetSpread, targetSpread);
    impact.z = m_vTarget.z + RandomFloat(-targetSpread, targetSpread);
    impact.y = GroundAt(impact.x, impact.z);
    const D3DXVECTOR3 way = impact - meteor.vPosition;
    D3DXVec3Normalize(&meteor.vDirection, &way);
    meteor.nFX = g_pFXManager->CreateDeferred(FX_METEOR);
    g_pFXManager->PostFXMessage(meteor.nFX, FXMSG_INIT, intptr_t(&meteorSize));
    g_pFXManager->PostFXMessage(meteor.nFX, FXMSG_PLAY);
    m_Meteors.push_back(meteor);
}

void CQmAbilityMeteorShower::MoveMeteor(Meteor& meteor)
{
    if (GroundAt(meteor.vPosition.x, meteor.vPosition.z) <= meteor.vPosition.y) {
        meteor.vPosition += meteor.vDirection * fallSpeed;
        g_pFXManager->SendFXMessage(meteor.nFX, FXMSG_SET_PLACE, intptr_t(&meteor.vDirection), intptr_t(&meteor.vPosition),
                                    intptr_t(&fallSpeed));
    } else if (!meteor.bExploded) {
        g_pFXManager->SendFXMessage(meteor.nFX, FXMSG_EXPLODE);
        g_pFXManager->SendFXMessage(meteor.nFX, FXMSG_FINISH);
        meteor.bExploded = true;
        m_nEndCountdown = afterExplosion;
    }
}
