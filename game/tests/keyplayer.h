#pragma once

#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmHeroObject.h"
#include "QmItem.h"
#include "QmTroopObject.h"
#include "QmWorld.h"
#include "navigationmesh.h"
#include "winkeys.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>
#include <vector>

/// Plays a battle with nothing but keys. Update is called before each update of the game.
class KeyPlayer
{
public:
    enum Skill
    {
        IDLE,        // leaves the keys alone
        BEGINNER,    // walks to the nearest enemy and presses both cuts as they come
        GOOD,        // links blows, cuts heavily, dodges, sends the guardians, rides, saves the orbs for when they count
        BYSTANDER,   // walks into the melee and stands there
        LIGHT,       // like the beginner, but presses only the light cut
        HEAVY        // only the heavy one
    };

    KeyPlayer(Skill skill, unsigned nSeed) : m_Skill(skill), m_Random(nSeed) {}

    void Update()
    {
        const CQmHeroObject* pHero = GetHero();
        if (m_Skill == IDLE || !pHero)
            return;
        if (m_nTick++ % UPDATES_PER_THOUGHT == 0)
            Think(*pHero);
        for (Tap& tap : m_Taps)
            if (tap.nUpdates > 0)
                SetKeyDown(tap.nKey, --tap.nUpdates > 0);
        m_nLeastHP = std::min(m_nLeastHP, pHero->m_nHP);
        if (pHero->m_nOrbLevel < m_nOrbLevel)
            (m_nOrbLevel - pHero->m_nOrbLevel > 1 ? m_nAbilities : m_nBursts)++;
        if (pHero->m_nOrbLevel > 0 && m_nFirstOrbs < 0)
            m_nFirstOrbs = GetFrameCount();
        m_nOrbLevel = pHero->m_nOrbLevel;
    }

    static CQmHeroObject* GetHero() { return static_cast<CQmHeroObject*>(ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0))); }

    int GetLeastHealth() const { return m_nLeastHP * 100 / GetHero()->m_nMaxHP; }   // percent

    int m_nBursts = 0, m_nAbilities = 0;
    int m_nFirstOrbs = -1;   // update in which the first level was full

private:
    static constexpr int UPDATES_PER_THOUGHT = 6;   // ten thoughts a second
    struct Tap
    {
        int nKey, nUpdates;
    };

    static CQmWorld& World() { return *CQmWorld::GetInstance(); }

    bool Chance(int nPercent) { return int(m_Random() % 100) < nPercent; }

    void Press(int nKey)
    {
        constexpr int nUpdates = 4;
        SetKeyDown(nKey, true);
        for (Tap& tap : m_Taps)
            if (tap.nKey == nKey || tap.nUpdates == 0) {
                tap = {nKey, nUpdates};
                return;
            }
        m_Taps.push_back({nKey, nUpdates});
    }

    void Think(const CQmHeroObject& hero)
    {
        const D3DXVECTOR3 here = hero.m_Cross.GetPosition();
        const CQmGameObject* pEnemy = FindEnemy(here);
        if (!pEnemy) {
            Steer(here, here);
            return;
        }
        constexpr float fBlade = 190;
        const D3DXVECTOR3 there = pEnemy->m_Cross.GetPosition();
        if (WalkAround(here))
            return;
        const float fDistance = std::hypot(there.x - here.x, there.z - here.z);
        if (m_Skill == BYSTANDER) {
            Steer(here, fDistance > 400 ? FindWay(here, there) : here);
            return;
        }
        if (m_Skill != GOOD) {
            Steer(here, fDistance > fBlade * 0.6f ? FindWay(here, there) : here);
            if (fDistance < fBlade && Chance(50))
                Press(m_Skill == HEAVY || (m_Skill == BEGINNER && Chance(40)) ? 'I' : 'J');
            return;
        }
        PlayWell(hero, here, there, fDistance);
    }

    void PlayWell(const CQmHeroObject& hero, const D3DXVECTOR3& here, const D3DXVECTOR3& there, float fDistance)
    {
        constexpr float fBlade = 200;
        const int nNear = CountEnemies(here, 300), nCrowd = CountEnemies(here, 900), nHealth = hero.m_nHP * 100 / hero.m_nMaxHP;
        const bool bHurt = nHealth < m_nHealth;
        m_nHealth = nHealth;
        D3DXVECTOR3 item;
        if (nHealth < 80 && nNear == 0 && !hero.IsMounted() && FindItem(here, &item)) {
            Steer(here, FindWay(here, item));
            return;
        }
        if (Ride(hero, here, there, fDistance))
            return;
        if (nCrowd >= 3)
            SendGuardians();
        if (hero.m_nOrbLevel >= ABILITY_LEVELS ? nCrowd >= 8 : hero.m_nOrbLevel > 0 && nHealth < 40 && nNear >= 2) {
            Press('L');
            return;
        }
        if (bHurt && nNear >= 3 && m_nDodge == 0) {   // out of the throng, and back
            m_nDodge = 8;
            Steer(there, here);
            Press('C');
            return;
        }
        if (m_nDodge > 0) {
            --m_nDodge;
            return;
        }
        Steer(here, fDistance > fBlade * 0.6f ? FindWay(here, there) : here);
        if (fDistance < fBlade)
            Press(nNear <= 1 || !IsHeavyCut(hero) ? 'I' : 'J');   // in a throng he whirls round after it
    }

    static bool IsHeavyCut(const CQmHeroObject& hero)
    {
        constexpr int nCut = 12, nHeavy = 4;
        return hero.GetCurAniType() == nCut && hero.GetCurAniIndex() == nHeavy;
    }

    /// Over the bridge and through the slingers at their backs; later wherever the way is long. In a throng he fights on foot.
    /// false: he has nothing to do with horses now.
    bool Ride(const CQmHeroObject& hero, const D3DXVECTOR3& here, const D3DXVECTOR3& there, float fDistance)
    {
        constexpr float fLongWay = 2500, fReach = 140;
        const D3DXVECTOR3 bridge[] = {{6750, 0, 9800}, {6750, 0, 13400}};
        const CQmGameObject* pSlinger = m_bFlank ? FindEnemy(here, "Slingers") : nullptr;
        m_bFlank = pSlinger != nullptr;
        if (!hero.IsMounted()) {
            const CQmGameObject* pHorse = m_bFlank || fDistance > fLongWay ? FindHorse(here) : nullptr;
            const D3DXVECTOR3 horse = pHorse ? pHorse->m_Cross.GetPosition() : D3DXVECTOR3();
            const float fWay = std::hypot(horse.x - here.x, horse.z - here.z);
            if (!pHorse || fWay > fLongWay)
                return false;
            Steer(here, fWay > fReach * 0.7f ? FindWay(here, horse) : here);
            if (fWay < fReach)
                Press('K');
            return true;
        }
        if (m_bFlank && m_nLeg < int(std::size(bridge))) {
            const D3DXVECTOR3& goal = bridge[m_nLeg];
            Steer(here, FindWay(here, goal));
            m_nLeg += std::hypot(goal.x - here.x, goal.z - here.z) < 500;
        } else if (m_bFlank) {
            Charge(here, pSlinger->m_Cross.GetPosition());
        } else {
            const CQmGameObject* pMan = FindMan(here);   // he fights where his men do
            const CQmGameObject* pEnemy = pMan ? FindEnemy(pMan->m_Cross.GetPosition()) : nullptr;
            const D3DXVECTOR3 goal = pEnemy ? pEnemy->m_Cross.GetPosition() : there;
            const bool bArrived = std::hypot(goal.x - here.x, goal.z - here.z) < 900;
            Steer(here, bArrived ? here : FindWay(here, goal));
            if (bArrived)
                Press('K');   // gets off as soon as the horse stands
        }
        return true;
    }

    /// Gallops past the enemy with cuts to both sides, and turns beyond him.
    void Charge(const D3DXVECTOR3& here, const D3DXVECTOR3& there)
    {
        constexpr float fBeyond = 600, fTurn = 200, fClose = 2000;
        constexpr int nLongest = 40;
        if (std::hypot(m_vCharge.x - here.x, m_vCharge.z - here.z) < fTurn || --m_nCharge < 0) {
            const float fDistance = std::max(std::hypot(there.x - here.x, there.z - here.z), 1.0f);
            const float fPast = fDistance < fClose ? fBeyond / fDistance : 0;
            m_vCharge = {there.x + (there.x - here.x) * fPast, 0, there.z + (there.z - here.z) * fPast};
            m_nCharge = fDistance < fClose ? nLongest : 5;
        }
        Steer(here, FindWay(here, m_vCharge));
        if (CountEnemies(here, 300) > 0)
            Press('J');
    }

    static bool FindItem(const D3DXVECTOR3& here, D3DXVECTOR3* pItem)
    {
        float fNearest = 2500;
        bool bFound = false;
        CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([&](CQmBaseObject& object) {
            if (!dynamic_cast<CQmHPItem*>(&object))
                return;
            const D3DXVECTOR3 place = object.m_Cross.GetPosition();
            const float fDistance = std::hypot(place.x - here.x, place.z - here.z);
            if (fDistance >= fNearest || fDistance < 1)
                return;
            fNearest = fDistance;
            *pItem = place;
            bFound = true;
        });
        return bFound;
    }

    /// Whoever runs against something and comes no further tries it to one side.
    bool WalkAround(const D3DXVECTOR3& here)
    {
        constexpr int nThoughtsOfTry = 10;
        if (m_nAside > 0) {
            --m_nAside;
            return true;
        }
        if (++m_nThoughts % nThoughtsOfTry != 0)
            return false;
        const bool bStuck = m_bWalks && std::hypot(here.x - m_vLast.x, here.z - m_vLast.z) < 100;
        m_vLast = here;
        if (!bStuck)
            return false;
        const char szKeys[] = {'W', 'D', 'S', 'A'};
        const int nWay = int(m_Random() % 4);
        for (int i = 0; i < 4; ++i)
            SetKeyDown(szKeys[i], i == nWay);
        m_nAside = nThoughtsOfTry;
        return true;
    }

    /// Holds the key for orders and points upwards.
    void SendGuardians()
    {
        if (m_nOrder > ORDER_THOUGHTS)
            return;
        SetKeyDown('E', m_nOrder < ORDER_THOUGHTS);
        SetKeyDown(VK_UP, m_nOrder > 1 && m_nOrder < ORDER_THOUGHTS);
        ++m_nOrder;
    }

    /// The nearest one on the ground; of that troop if it is named.
    static CQmGameObject* FindEnemy(const D3DXVECTOR3& here, const char* szTroop = nullptr)
    {
        return FindUnit(here, [=](const CQmTroopObject& troop) {
            return troop.m_nSide != 0 && troop.m_nType != TROOPTYPE_FLYING && (!szTroop || std::strcmp(troop.m_szName, szTroop) == 0);
        });
    }

    /// The nearest man of the Company.
    static CQmGameObject* FindMan(const D3DXVECTOR3& here)
    {
        return FindUnit(here, [](const CQmTroopObject& troop) { return std::strcmp(troop.m_szName, "Company") == 0; });
    }

    static CQmGameObject* FindHorse(const D3DXVECTOR3& here)
    {
        return FindUnit(here, [](const CQmTroopObject& troop) { return std::strcmp(troop.m_szName, "Horses") == 0; });
    }

    template <class Wanted>
    static CQmGameObject* FindUnit(const D3DXVECTOR3& here, Wanted isWanted)
    {
        CQmGameObject* pNearest = nullptr;
        float fNearest = 0;
        for (int i = 0; i < World().GetTroopCount(); ++i) {
            const CQmTroopObject& troop = *ToTroop(World().GetTroop(i));
            if (!troop.m_bEnable || troop.IsCrew() || !isWanted(troop))
                continue;
            for (int n = 0; n < troop.GetUnitCount(); ++n) {
                CQmGameObject* pUnit = ToUnit(troop.GetUnit(n));
                if (!pUnit || pUnit->IsDead())
                    continue;
                const D3DXVECTOR3 way = pUnit->m_Cross.GetPosition() - here;
                const float fDistance = way.x * way.x + way.z * way.z;
                if (pNearest && fDistance >= fNearest)
                    continue;
                pNearest = pUnit;
                fNearest = fDistance;
            }
        }
        return pNearest;
    }

    static int CountEnemies(const D3DXVECTOR3& here, float fRadius)
    {
        std::vector<CSmartPtr> units;
        World().GetEnemyUnitsInRange(0, here, fRadius, units);
        return int(std::count_if(units.begin(), units.end(), [](const CSmartPtr& hUnit) { return !ToUnit(hUnit)->IsDead(); }));
    }

    static D3DXVECTOR3 FindWay(const D3DXVECTOR3& here, const D3DXVECTOR3& there)
    {
        const vector3 next = World().m_pNavigationMesh->GetNextPoint({here.x, 0, here.z}, {there.x, 0, there.z});
        return {next.x, 0, next.z};
    }

    /// Holds the direction keys that lead there as the camera looks now; none when it is at hand.
    void Steer(const D3DXVECTOR3& here, const D3DXVECTOR3& there)
    {
        constexpr float fAside = 0.38f;   // a quarter of a right angle
        float fRight = 0, fFront = 0;
        const CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
        const float x = there.x - here.x, z = there.z - here.z, fDistance = std::hypot(x, z);
        if (pCamera && fDistance > 1) {
            const float cx = pCamera->m_Cross.m_ZVector.x, cz = pCamera->m_Cross.m_ZVector.z, fLength = std::hypot(cx, cz) * fDistance;
            fFront = (x * cx + z * cz) / fLength;
            fRight = (x * cz - z * cx) / fLength;
        }
        m_bWalks = fDistance > 1;
        SetKeyDown('W', fFront > fAside);
        SetKeyDown('S', fFront < -fAside);
        SetKeyDown('D', fRight > fAside);
        SetKeyDown('A', fRight < -fAside);
    }

    static constexpr int ORDER_THOUGHTS = 6, ABILITY_LEVELS = 3;

    int m_nLeastHP = 1 << 30;
    Skill m_Skill;
    std::mt19937 m_Random;
    std::vector<Tap> m_Taps;
    D3DXVECTOR3 m_vLast{0, 0, 0};
    D3DXVECTOR3 m_vCharge{0, 0, 0};
    int m_nCharge = 0, m_nLeg = 0;
    bool m_bFlank = true;
    bool m_bWalks = false;
    int m_nThoughts = 0, m_nAside = 0, m_nDodge = 0, m_nHealth = 100;
    int m_nTick = 0, m_nOrder = 0, m_nOrbLevel = 0;
};
