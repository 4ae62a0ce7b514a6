#pragma once

#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmHeroObject.h"
#include "QmItem.h"
#include "QmTroopObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "navigationmesh.h"
#include "winkeys.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <deque>
#include <random>
#include <vector>

/// Plays a battle with nothing but keys, as a person does: from what he sees to the key it takes him half a second, and he sees only
/// what is in the picture. Of all else he knows what the map shows. Update is called before each update of the game.
class KeyPlayer
{
public:
    enum Skill
    {
        IDLE,        // leaves the keys alone
        BEGINNER,    // stays beside his men and presses both cuts as they come
        GOOD,        // links blows, cuts heavily, dodges, sends the guardians, rides, heals and uses his orbs
        BYSTANDER,   // walks into the melee and stands there
        LIGHT,       // like the beginner, but presses only the light cut, as fast as he can
        HEAVY,       // only the heavy one
        RUNNER       // like the beginner, but runs ahead of his men
    };

    KeyPlayer(Skill skill, unsigned nSeed) : m_Skill(skill), m_Random(nSeed) {}

    void Update()
    {
        const CQmHeroObject* pHero = GetHero();
        if (m_Skill == IDLE || !pHero)
            return;
        if (m_nTick++ % UPDATES_PER_THOUGHT == 0) {
            m_Seen.push_back(Look(*pHero));
            if (m_Seen.size() > REACTION_THOUGHTS) {
                Think(*pHero, m_Seen.front());
                m_Seen.pop_front();
            }
        }
        for (Tap& tap : m_Taps)
            if (tap.nUpdates > 0)
                SetKeyDown(tap.nKey, --tap.nUpdates > 0);
        m_nLeastHP = std::min(m_nLeastHP, pHero->m_nHP);
        if (m_nLeastHP < pHero->m_nMaxHP && m_nFirstWound < 0)
            m_nFirstWound = GetFrameCount();
        if (pHero->m_nOrbLevel < m_nOrbLevel)
            (m_nOrbLevel - pHero->m_nOrbLevel > 1 ? m_nAbilities : m_nBursts)++;
        if (pHero->m_nOrbLevel > 0 && m_nFirstOrbs < 0)
            m_nFirstOrbs = GetFrameCount();
        m_nOrbLevel = pHero->m_nOrbLevel;
    }

    static CQmHeroObject* GetHero() { return static_cast<CQmHeroObject*>(ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0))); }

    int GetLeastHealth() const { return m_nLeastHP * 100 / GetHero()->m_nMaxHP; }   // percent

    int m_nBursts = 0, m_nAbilities = 0;
    // Updates in which he was first struck, and in which the first level of orbs was full
    int m_nFirstWound = -1, m_nFirstOrbs = -1;

private:
    static constexpr int UPDATES_PER_THOUGHT = 6, REACTION_THOUGHTS = 5;
    static constexpr float NOWHERE = 1e9f;

    struct Tap
    {
        int nKey, nUpdates;
    };

    using Places = std::vector<D3DXVECTOR3>;

    /// What a picture of the game shows.
    struct Picture
    {
        Places Enemies, Men, Items;
        int nHealth = 100;   // percent
        int nOrbLevel = 0;
    };

    static CQmWorld& World() { return *CQmWorld::GetInstance(); }

    /// The nearest of them; here if there is none, with NOWHERE as its distance.
    static D3DXVECTOR3 FindNearest(const Places& places, const D3DXVECTOR3& here, float* pDistance)
    {
        D3DXVECTOR3 nearest = here;
        *pDistance = NOWHERE;
        for (const D3DXVECTOR3& place : places)
            if (GetGroundDistance(place, here) < *pDistance) {
                *pDistance = GetGroundDistance(place, here);
                nearest = place;
            }
        return nearest;
    }

    static int Count(const Places& places, const D3DXVECTOR3& here, float fRadius)
    {
        return int(std::count_if(places.begin(), places.end(),
                                 [&](const D3DXVECTOR3& place) { return GetGroundDistance(place, here) < fRadius; }));
    }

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

    // What he knows

    static bool IsInPicture(const D3DXVECTOR3& place)
    {
        constexpr float fHalfWidth = 0.36f, fHalfHeight = 0.2f, fFog = 6000, fChest = 120;
        const CTwCross& camera = CQmCameraObject::GetCamera(0)->m_Cross;
        const D3DXVECTOR3 way = place + D3DXVECTOR3(0, fChest, 0) - camera.GetPosition();
        const auto along = [&](const D3DXVECTOR4& axis) { return way.x * axis.x + way.y * axis.y + way.z * axis.z; };
        const float fDepth = along(camera.m_ZVector);
        return fDepth > 0 && fDepth < fFog && std::abs(along(camera.m_XVector)) < fDepth * fHalfWidth &&
               std::abs(along(camera.m_YVector)) < fDepth * fHalfHeight;
    }

    static Picture Look(const CQmHeroObject& hero)
    {
        Picture picture;
        picture.nHealth = hero.m_nHP * 100 / hero.m_nMaxHP;
        picture.nOrbLevel = hero.m_nOrbLevel;
        CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([&](CQmBaseObject& object) {
            const D3DXVECTOR3 place = object.m_Cross.GetPosition();
            if (dynamic_cast<CQmHPItem*>(&object) && IsInPicture(place))
                picture.Items.push_back(place);
        });
        constexpr float fWorthTheWay = 700;   // to shooters, who run away
        ForEachTroop([&](const CQmTroopObject& troop) {
            for (int i = 0; i < troop.GetUnitCount(); ++i) {
                CQmGameObject* pUnit = ToUnit(troop.GetUnit(i));
                const D3DXVECTOR3 place = pUnit ? pUnit->m_Cross.GetPosition() : D3DXVECTOR3();
                const bool bFar = GetGroundDistance(place, hero.m_Cross.GetPosition()) > fWorthTheWay;
                if (pUnit && !pUnit->IsDead() && IsInPicture(place) && (troop.m_nType == TROOPTYPE_MELEE || !bFar))
                    (troop.m_nSide == 0 ? picture.Men : picture.Enemies).push_back(place);
            }
        });
        return picture;
    }

    /// Who fights on the ground.
    template <class Function>
    static void ForEachTroop(Function function)
    {
        for (int i = 0; i < World().GetTroopCount(); ++i) {
            const CQmTroopObject& troop = *ToTroop(World().GetTroop(i));
            if (troop.m_bEnable && !troop.IsCrew() && !troop.IsEliminated() && troop.m_nType != TROOPTYPE_FLYING &&
                troop.GetUnitCount() > 0)
                function(troop);
        }
    }

    /// The enemies who fight hand to hand, or the Company.
    static Places ReadMap(int nSide)
    {
        Places places;
        ForEachTroop([&](const CQmTroopObject& troop) {
            if (troop.m_nSide == nSide && troop.m_nType == TROOPTYPE_MELEE && (nSide != 0 || std::strcmp(troop.m_szName, "Company") == 0))
                places.push_back({troop.m_Pos.x, 0, troop.m_Pos.z});
        });
        return places;
    }

    /// The free horses of the camp, which he remembers.
    static Places FindHorses()
    {
        Places places;
        for (int i = 0; i < World().GetTroopCount(); ++i) {
            const CQmTroopObject& troop = *ToTroop(World().GetTroop(i));
            for (int n = 0; n < troop.GetUnitCount() && std::strcmp(troop.m_szName, "Horses") == 0; ++n)
                if (CQmGameObject* pHorse = ToUnit(troop.GetUnit(n)); pHorse && !pHorse->IsDead())
                    places.push_back(pHorse->m_Cross.GetPosition());
        }
        return places;
    }

    // What he does

    void Think(const CQmHeroObject& hero, const Picture& seen)
    {
        const D3DXVECTOR3 here = hero.m_Cross.GetPosition();
        if (WalkAround(here) || (m_Skill == GOOD && PlayWell(hero, here, seen)))
            return;
        constexpr float fBlade = 190;
        float fDistance;
        const D3DXVECTOR3 there = ChooseGoal(here, seen, &fDistance);
        if (m_Skill == BYSTANDER) {
            Go(here, fDistance > 400 ? there : here);
            return;
        }
        Go(here, fDistance > fBlade * 0.6f ? there : here);
        if (fDistance > fBlade)
            return;
        if (m_Skill == GOOD)
            Press(Count(seen.Enemies, here, 300) <= 1 || !IsHeavyCut(hero) ? 'I' : 'J');   // in a throng he whirls round after it
        else if (m_Skill == LIGHT || m_Skill == HEAVY)
            Press(m_Skill == LIGHT ? 'J' : 'I');
        else if (Chance(50))
            Press(Chance(40) ? 'I' : 'J');
    }

    /// An enemy, or his men while none of them is beside the enemy. pDistance: to the enemy.
    D3DXVECTOR3 ChooseGoal(const D3DXVECTOR3& here, const Picture& seen, float* pDistance) const
    {
        constexpr float fBeside = 700, fAtHand = 350;
        float fMen, fUnused;
        const D3DXVECTOR3 men = FindNearest(ReadMap(0), here, &fMen), enemy = FindNearest(ReadMap(1), here, &fUnused);
        const D3DXVECTOR3 nearest = FindNearest(seen.Enemies, here, pDistance);
        if (m_Skill == RUNNER || fMen == NOWHERE || *pDistance < fAtHand)
            return *pDistance < NOWHERE ? nearest : enemy;
        Places beside;
        std::copy_if(seen.Enemies.begin(), seen.Enemies.end(), std::back_inserter(beside),
                     [&](const D3DXVECTOR3& place) { return Count(seen.Men, place, fBeside) > 0; });
        const D3DXVECTOR3 fought = FindNearest(beside, here, pDistance);
        if (*pDistance < NOWHERE)
            return fought;
        return fMen > fBeside ? men : enemy;
    }

    /// What the good player does besides fighting. false: nothing now.
    bool PlayWell(const CQmHeroObject& hero, const D3DXVECTOR3& here, const Picture& seen)
    {
        const int nNear = Count(seen.Enemies, here, 300), nCrowd = Count(seen.Enemies, here, 900);
        const bool bHurt = seen.nHealth < m_nHealth;
        m_nHealth = seen.nHealth;
        float fItem;
        const D3DXVECTOR3 item = FindNearest(seen.Items, here, &fItem);
        if (seen.nHealth < 80 && nNear == 0 && !hero.IsMounted() && fItem < 2500) {
            Go(here, item);
            return true;
        }
        if (Ride(hero, here))
            return true;
        if (nCrowd >= 3)
            SendGuardians();
        if (seen.nOrbLevel >= ABILITY_LEVELS ? nCrowd >= 5 : seen.nOrbLevel > 0 && seen.nHealth < 40 && nNear >= 2) {
            Press('L');
            return true;
        }
        if (bHurt && nNear >= 3 && m_nDodge == 0) {   // out of the throng, and back
            m_nDodge = 8;
            float fEnemy;
            Steer(FindNearest(seen.Enemies, here, &fEnemy), here);
            Press('C');
            return true;
        }
        if (m_nDodge > 0)
            --m_nDodge;
        return m_nDodge > 0;
    }

    static bool IsHeavyCut(const CQmHeroObject& hero)
    {
        constexpr int nCut = 12, nHeavy = 4;
        return hero.GetCurAniType() == nCut && hero.GetCurAniIndex() == nHeavy;
    }

    /// Wherever the way is long. He fights on foot. false: he has nothing to do with horses now.
    bool Ride(const CQmHeroObject& hero, const D3DXVECTOR3& here)
    {
        constexpr float fLongWay = 2500, fReach = 140, fNearEnough = 900;
        float fFight, fHorse;
        const D3DXVECTOR3 fight = FindNearest(ReadMap(1), here, &fFight);
        if (hero.IsMounted()) {
            const bool bArrived = fFight < fNearEnough || fFight == NOWHERE;
            Go(here, bArrived ? here : fight);
            if (bArrived)
                Press('K');   // gets off as soon as the horse stands
            return true;
        }
        const D3DXVECTOR3 horse = FindNearest(FindHorses(), here, &fHorse);
        if (fFight < 2 * fLongWay || fHorse > fLongWay || World().GetVariable(0) < 2)
            return false;
        Go(here, fHorse > fReach * 0.7f ? horse : here);
        if (fHorse < fReach)
            Press('K');
        return true;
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
        const bool bStuck = m_bWalks && GetGroundDistance(here, m_vLast) < 100;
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

    /// Walks there round what is in the way.
    void Go(const D3DXVECTOR3& here, const D3DXVECTOR3& there)
    {
        if (GetGroundDistance(here, there) < 1) {
            Steer(here, here);
            return;
        }
        const vector3 next = World().m_pNavigationMesh->GetNextPoint({here.x, 0, here.z}, {there.x, 0, there.z});
        Steer(here, {next.x, 0, next.z});
    }

    /// Holds the direction keys that lead there as the camera looks now, none when it is at hand; turns the view when it isn't ahead.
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
        const bool bBehind = m_bWalks && fFront < 0.5f && (m_nOrder == 0 || m_nOrder > ORDER_THOUGHTS);
        SetKeyDown(VK_RIGHT, bBehind && fRight >= 0);
        SetKeyDown(VK_LEFT, bBehind && fRight < 0);
    }

    static constexpr int ORDER_THOUGHTS = 6, ABILITY_LEVELS = 3;

    int m_nLeastHP = 1 << 30;
    Skill m_Skill;
    std::mt19937 m_Random;
    std::deque<Picture> m_Seen;
    std::vector<Tap> m_Taps;
    D3DXVECTOR3 m_vLast{0, 0, 0};
    bool m_bWalks = false;
    int m_nThoughts = 0, m_nAside = 0, m_nDodge = 0, m_nHealth = 100;
    int m_nTick = 0, m_nOrder = 0, m_nOrbLevel = 0;
};
