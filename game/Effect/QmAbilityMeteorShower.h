/*
 * Holds one shower's state between updates: the place, the meteors spawned so far and two
 * countdowns, one to the next meteor and one to the end.
 */
#pragma once

#include "QmAbilityManager.h"
#include "QmCatchList.h"
#include "d3dx9math.h"

#include <vector>

/// Rains meteors on a place ahead of the caster, and on the enemies there.
class CQmAbilityMeteorShower : public CQmAbility
{
public:
    explicit CQmAbilityMeteorShower(const CSmartPtr& hCaster) : CQmAbility(hCaster) {}
    void Start() override;
    void Stop() override;
    void Process() override;

private:
    struct Meteor
    {
        int nFX;
        bool bExploded;
        D3DXVECTOR3 vPosition, vDirection;
    };

    void SpawnMeteor();
    void MoveMeteor(Meteor& meteor);
    void Strike(const D3DXVECTOR3& place);

    std::vector<Meteor> m_Meteors;
    // Shared by all meteors, so an enemy caught by one isn't caught again by another.
    CQmCatchList m_Caught{m_hCaster};
    int m_nSpawnCountdown = 0;
    int m_nEndCountdown = 0;
    D3DXVECTOR3 m_vTarget{0, 0, 0};
};
