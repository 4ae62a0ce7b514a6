/*
 * Start fixes a place on the ground ahead of the caster. Process then spawns meteors around it one
 * by one, moves them and lets each strike where it meets the ground. Exploded meteors stay in
 * m_Meteors, so its size tells how many have been spawned. The shower finishes once all have
 * exploded and a pause has passed; until the second explodes, a player who cast it has his camera
 * turned to the place.
 */
#include "QmAbilityMeteorShower.h"

#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "twkernel.h"

#include <algorithm>

namespace {

constexpr size_t METEOR_COUNT = 20;
constexpr size_t SHOWN_METEORS = 2;   // then the caster's camera rises again, since it loses him in a throng
constexpr int SPAWN_INTERVAL = 180, LONGEST_FALL = 1200, AFTER_EXPLOSION = 800;   // updates
constexpr float SPAWN_HEIGHT = 10000, INNER_DISTANCE = 6000, OUTER_DISTANCE = 10000;
constexpr float TARGET_SPREAD = 1000, TARGET_DISTANCE = 5000;
constexpr float FALL_SPEED = 85;   // per update
constexpr float METEOR_SIZE = 50;

float GroundAt(float x, float z) { return Kernel().GetWorldHeight(x, z); }

/// Far from the target, on either side of it.
float SpawnCoordinate(float fTarget)
{
    // r lies between -4000 and 4000 and its sign picks the side: 1000 ends 7000 beyond the target,
    // -1000 ends 7000 before it.
    const float r = RandomFloat(INNER_DISTANCE - OUTER_DISTANCE, OUTER_DISTANCE - INNER_DISTANCE);
    return fTarget + r + (r > 0 ? INNER_DISTANCE : -INNER_DISTANCE);
}

}

void CQmAbilityMeteorShower::Start()
{
    m_Meteors.clear();
    m_nSpawnCountdown = 0;
    m_nEndCountdown = LONGEST_FALL;
    if (const CQmGameObject* pCaster = ToUnit(m_hCaster)) {
        const D3DXVECTOR4& front = pCaster->m_Cross.m_ZVector;
        m_vTarget = pCaster->m_Cross.GetPosition() + D3DXVECTOR3(front.x, front.y, front.z) * TARGET_DISTANCE;
    }
    // Replaces the height that came from the caster's direction. If he is gone, x and z stay as
    // they were.
    m_vTarget.y = GroundAt(m_vTarget.x, m_vTarget.z);
}

void CQmAbilityMeteorShower::Stop() { m_Meteors.clear(); }

void CQmAbilityMeteorShower::Process()
{
    if (m_Meteors.size() < METEOR_COUNT) {
        if (m_nSpawnCountdown > 0) {
            --m_nSpawnCountdown;
        } else {
            // The update that spawns doesn't count down, so meteors come 181 updates apart: in the
            // 1st, the 182nd and so on.
            m_nSpawnCountdown = SPAWN_INTERVAL;
            SpawnMeteor();
        }
    }
    if (m_Meteors.size() == METEOR_COUNT) {
        // Each explosion sets this to 800 again. After the last one, 800 updates count it down and
        // the next finishes the shower.
        if (m_nEndCountdown > 0)
            --m_nEndCountdown;
        else
            m_bFinished = std::all_of(m_Meteors.begin(), m_Meteors.end(), [](const Meteor& meteor) { return meteor.bExploded; });
    }
    for (Meteor& meteor : m_Meteors)
        MoveMeteor(meteor);
    const bool bShows = m_Meteors.size() < SHOWN_METEORS || !m_Meteors[SHOWN_METEORS - 1].bExploded;
    for (int nPlayer = 0; nPlayer < 2 && bShows; ++nPlayer)
        if (CQmCameraObject* pCamera = World().GetPlayerHandle(nPlayer) == m_hCaster ? CQmCameraObject::GetCamera(nPlayer) : nullptr)
            pCamera->LookAhead(m_vTarget);
}

void CQmAbilityMeteorShower::SpawnMeteor()
{
    Meteor meteor{};
    meteor.vPosition.x = SpawnCoordinate(m_vTarget.x);
    meteor.vPosition.z = SpawnCoordinate(m_vTarget.z);
    meteor.vPosition.y = m_vTarget.y + SPAWN_HEIGHT;
    D3DXVECTOR3 impact;
    impact.x = m_vTarget.x + RandomFloat(-TARGET_SPREAD, TARGET_SPREAD);
    impact.z = m_vTarget.z + RandomFloat(-TARGET_SPREAD, TARGET_SPREAD);
    impact.y = GroundAt(impact.x, impact.z);
    const D3DXVECTOR3 way = impact - meteor.vPosition;
    D3DXVec3Normalize(&meteor.vDirection, &way);
    meteor.nFX = g_pFXManager->CreateDeferred(FX_METEOR);
    // A posted message may be read after this call, so the address must outlast it: that of
    // METEOR_SIZE does, a local's wouldn't.
    g_pFXManager->PostFXMessage(meteor.nFX, FXMSG_INIT, intptr_t(&METEOR_SIZE));
    g_pFXManager->PostFXMessage(meteor.nFX, FXMSG_PLAY);
    m_Meteors.push_back(meteor);
}

void CQmAbilityMeteorShower::MoveMeteor(Meteor& meteor)
{
    // The ground below the meteor decides, not the chosen impact, so a hill in its way is struck
    // first. Afterwards it stays under ground, and bExploded keeps it from striking again.
    if (GroundAt(meteor.vPosition.x, meteor.vPosition.z) <= meteor.vPosition.y) {
        meteor.vPosition += meteor.vDirection * FALL_SPEED;
        g_pFXManager->SendFXMessage(meteor.nFX, FXMSG_SET_PLACE, intptr_t(&meteor.vDirection), intptr_t(&meteor.vPosition),
                                    intptr_t(&FALL_SPEED));
    } else if (!meteor.bExploded) {
        g_pFXManager->SendFXMessage(meteor.nFX, FXMSG_EXPLODE);
        g_pFXManager->SendFXMessage(meteor.nFX, FXMSG_FINISH);
        Strike(meteor.vPosition);
        meteor.bExploded = true;
        m_nEndCountdown = AFTER_EXPLOSION;
    }
}

void CQmAbilityMeteorShower::Strike(const D3DXVECTOR3& place)
{
    constexpr float fReach = 500, fStrength = 0.5f;
    m_Caught.CollectEnemies({place.x, GroundAt(place.x, place.z), place.z}, fReach, fStrength);
    m_Caught.UpdateCaught();
}
