#include "QmCameraObject.h"
#include "QmCorrelation.h"
#include "QmGameData.h"
#include "QmGameObject.h"
#include "QmAIAction.h"
#include "QmAISearch.h"
#include "QmTroopManager.h"
#include "QmUnitAI.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "TWGroundCell.h"
#include "battlefield.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <random>

class Throng : public Battlefield
{
protected:
    /// Two armies of the same kind of men, who march against each other. nMen: of both together.
    void Muster(int nMen)
    {
        constexpr int nColumns = 5, nRows = 4, nTroopsAside = 5, nAttack = 1;
        constexpr float fPitch = 1200, fMiddle = 12000, fFront = 1500;
        m_TroopAI =
            "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"+\" F_GROUND 40000 Fight: TAI_KEEP AIDefEnd";
        const int nTroops = nMen / 2 / (nColumns * nRows);
        for (int nSide = 0; nSide < 2; ++nSide)
            for (int i = 0; i < nTroops; ++i) {
                const float fBack = fFront + fPitch * float(i / nTroopsAside);
                const float x = fMiddle + fPitch * (float(i % nTroopsAside) - float(std::min(nTroops, nTroopsAside) - 1) / 2);
                TWMapTroop& troop = AddTroop((std::to_string(nSide) + '_' + std::to_string(i)).c_str(), RAIDER, nSide, x,
                                             nSide == FRIENDS ? fMiddle - fBack : fMiddle + fBack);
                troop.nColumns = nColumns;
                troop.nRows = nRows;
                troop.nTroopAI = nAttack;
            }
        Start();
    }

    static std::vector<CQmGameObject*> GetLiving()
    {
        std::vector<CQmGameObject*> living;
        for (int i = 0; i < CQmWorld::GetInstance()->GetTroopCount(); ++i)
            for (const CSmartPtr& hUnit : ToTroop(CQmWorld::GetInstance()->GetTroop(i))->m_UnitList)
                if (!ToUnit(hUnit)->IsDead())
                    living.push_back(ToUnit(hUnit));
        return living;
    }

    /// The share of men who have another one that close, in percent.
    static float GetCrowded(float fDistance)
    {
        const std::vector<CQmGameObject*> men = GetLiving();
        const auto isClose = [=](const CQmGameObject* pMan, const CQmGameObject* pOther) {
            const D3DXVECTOR3 way = pOther->m_Cross.GetPosition() - pMan->m_Cross.GetPosition();
            return pMan != pOther && std::hypot(way.x, way.z) < fDistance;
        };
        const auto nCrowded = std::count_if(men.begin(), men.end(), [&](const CQmGameObject* pMan) {
            return std::any_of(men.begin(), men.end(), [&](const CQmGameObject* pOther) { return isClose(pMan, pOther); });
        });
        return 100 * float(nCrowded) / float(men.size());
    }
};

TEST_F(Throng, MenStandApartAndEqualArmiesFareAlike)
{
    constexpr int nMen = 400, nSeconds = 80, nSample = 10;
    constexpr float fInside = 45;   // of bodies of 70
    Muster(nMen);
    float fCrowded = 0;
    for (int i = nSample; i <= nSeconds; i += nSample) {
        Run(60 * nSample);
        fCrowded += GetCrowded(fInside) * nSample / nSeconds;
    }
    EXPECT_LT(fCrowded, 6);
    int nLiving[2] = {};
    for (const CQmGameObject* pMan : GetLiving())
        ++nLiving[pMan->m_nForce];
    EXPECT_LT(nLiving[0] + nLiving[1], nMen * 95 / 100);
    EXPECT_LT(std::abs(nLiving[0] - nLiving[1]), nMen / 20);
}

TEST_F(Throng, TroopsBehindOneAnotherWaitForTheirTurn)
{
    constexpr int nDeep = 16, nSeconds = 20;
    constexpr float fPitch = 450, fFront = 1200, fInside = 45;
    m_TroopAI =
        "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 Fight: TAI_KEEP AIDefEnd";
    for (int i = 0; i < 2 * nDeep; ++i) {
        const int nSide = i % 2;
        const float fBack = fFront + fPitch * float(i / 2);
        TWMapTroop& troop = AddTroop("", RAIDER, nSide, 12000, nSide == FRIENDS ? 12000 - fBack : 12000 + fBack);
        troop.nColumns = 4;
        troop.nRows = 3;
        troop.nSpacing = troop.nTroopAI = 1;
    }
    Start();
    const auto getHealth = [] {
        int nSum = 0;
        for (const CQmGameObject* pMan : GetLiving())
            nSum += pMan->m_nHP;
        return nSum;
    };
    const int nBefore = getHealth();
    Run(60 * nSeconds);
    EXPECT_LT(GetCrowded(fInside), 10);
    EXPECT_LT(getHealth(), nBefore);
}

/// The enemy turns to the troop before him, while its friends stand closer behind him.
TEST_F(Throng, NobodyRunsAwayFromHisFriends)
{
    constexpr float fMiddle = 12000;
    const struct
    {
        const char* szName;
        int nSide;
        float z;
    } troops[] = {{"Company", FRIENDS, fMiddle - 1500}, {"Reserve", FRIENDS, fMiddle + 100}, {"Hillmen", ENEMIES, fMiddle}};
    for (const auto& [szName, nSide, z] : troops) {
        TWMapTroop& troop = AddTroop(szName, nSide == FRIENDS ? SPEARMAN : RAIDER, nSide, fMiddle, z);
        troop.nColumns = 5;
        troop.nRows = 4;
    }
    Start();
    Run(60 * 10);
    for (const auto& troop : troops)
        EXPECT_LT(Troop(troop.szName).GetDistance({fMiddle, fMiddle}), 2000) << troop.szName;
    EXPECT_LT(Troop("Hillmen").GetHPPercent(), 100);
}

/// Crates on both sides of a road and one in its middle: the map tool's navigation mesh leaves out such narrow gaps.
TEST_F(Throng, ThreeCratesDontStopAWar)
{
    for (int x = 0; x < 24; ++x)
        m_Walls.insert({x, 12});
    constexpr int nRow = 124;
    for (int x = 0; x < m_Map.m_nAttrWidth; ++x) {
        const bool bGap = (x >= 112 && x < 119) || (x >= 121 && x < 128);   // 7 m each
        m_Map.m_vecAttrCell[size_t(nRow) * m_Map.m_nAttrWidth + x] = bGap ? GROUND_OPEN : GROUND_BLOCKED;
        m_Map.m_vecAttrCell[size_t(nRow + 1) * m_Map.m_nAttrWidth + x] = bGap ? GROUND_OPEN : GROUND_BLOCKED;
    }
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 11900);
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 13100);
    Start();
    Run(60 * 30);
    EXPECT_TRUE(Troop("Company").HasMeleeTargets());
    EXPECT_TRUE(Troop("Hillmen").HasMeleeTargets());
    EXPECT_LT(Troop("Company").GetHPPercent(), 100);
    EXPECT_LT(Troop("Hillmen").GetHPPercent(), 100);
}

/// Whose troop stands in the water can neither fight nor be brought back to it.
TEST_F(Throng, TroopsStayOnACausewayWhenTheyMakeRoomForFriends)
{
    const auto isWay = [](int x) { return x >= 118 && x < 122; };
    for (int z = 90; z < 150; ++z)
        for (int x = 0; x < m_Map.m_nAttrWidth; ++x)
            m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = isWay(x) ? GROUND_OPEN : GROUND_BLOCKED;
    m_TroopAI =
        "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 Fight: TAI_KEEP AIDefEnd";
    for (int i = 0; i < 4; ++i) {
        TWMapTroop& troop =
            AddTroop(("Company" + std::to_string(i)).c_str(), SPEARMAN, FRIENDS, 11850 + 100.0f * float(i), 10500 + 100.0f * float(i));
        troop.nColumns = troop.nRows = 4;
        troop.nTroopAI = 1;
    }
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 13000);
    Start();
    for (const CSmartPtr& hMan : Troop("Hillmen").m_UnitList)
        ToUnit(hMan)->m_nHP = 100000;
    for (int nSecond = 0; nSecond < 60; ++nSecond) {
        Run(60);
        for (int i = 0; i < 4; ++i) {
            const D3DXVECTOR3& place = Troop(("Company" + std::to_string(i)).c_str()).m_Pos;
            ASSERT_TRUE(isWay(int(place.x / 100))) << "troop " << i << " at " << place.x << ", " << place.z << " after " << nSecond << " s";
        }
    }
    EXPECT_TRUE(Troop("Hillmen").HasMeleeTargets());
}

/// Also those who stand on high ground.
TEST_F(Throng, KitesHitWhomTheySwoopAt)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 TAI_KEEP AIDefEnd";
    for (const short nHeight : {0, 2000}) {
        std::fill(m_Map.m_Height.vecHeight.begin(), m_Map.m_Height.vecHeight.end(), nHeight);
        m_Map.m_vecTroop.resize(1);
        AddTroop("Company", SPEARMAN, FRIENDS, 12000, 11000);
        TWMapTroop& kites = AddTroop("Kites", KITE, ENEMIES, 12000, 16000);
        kites.nColumns = 3;
        kites.nRows = kites.nTroopAI = 1;
        Start();
        CQmCameraObject::GetCamera(0)->SetTarget(Troop("Company").GetUnit(0));
        Run(60 * 60 * 4);
        EXPECT_LT(Troop("Company").GetHPPercent(), 100) << nHeight;
    }
}

/// He has no men on whom they could come down.
TEST_F(Throng, KitesStrikeALoneHeroWhoStandsStill)
{
    constexpr int nStrike = 12;
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_ATTACK \"+\" F_OTHER_SIDE 40000 TAI_KEEP AIDefEnd";
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 12000;
    TWMapTroop& kites = AddMan("Kite", KITE, ENEMIES, 9000, 19000);
    kites.nTroopAI = 1;
    Start();
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    const CQmGameObject& kite = *ToUnit(Troop("Kite").GetUnit(0));
    hero.m_nHP = hero.m_nMaxHP = 1000000;
    int nStrikes = 0, nHits = 0;
    for (int i = 0; i < 60 * 60 * 5; ++i) {
        const int nHealth = hero.m_nHP;
        const bool bStruck = kite.GetCurAniType() == nStrike;
        Run(1);
        nStrikes += !bStruck && kite.GetCurAniType() == nStrike;
        nHits += hero.m_nHP < nHealth;
    }
    EXPECT_GT(nStrikes, 5);
    EXPECT_GT(nHits, nStrikes / 2);
}

/// Out of everybody's reach they would never end the battle; nor if they circled round a place that they cannot turn to.
TEST_F(Throng, KitesComeBackFromTheEdgeOfTheMap)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 TAI_KEEP AIDefEnd";
    for (const float x : {1500.0f, 3000.0f, 4500.0f}) {
        m_Map.m_vecTroop.resize(1);
        AddTroop("Company", SPEARMAN, FRIENDS, x, 12000).nTotalHP = 100000;
        TWMapTroop& kites = AddTroop("Kites", KITE, ENEMIES, 12000, 16000);
        kites.nColumns = 3;
        kites.nRows = kites.nTroopAI = 1;
        Start();
        CQmCameraObject::GetCamera(0)->SetTarget(Troop("Company").GetUnit(0));
        Run(60 * 60 * 5);
        constexpr int nStrike = 12;
        std::set<int> striking;
        for (int i = 0; i < 60 * 60 * 3; ++i) {
            Run(1);
            for (const CSmartPtr& hKite : Troop("Kites").m_UnitList)
                if (ToUnit(hKite)->GetCurAniType() == nStrike)
                    striking.insert(hKite.nHandle);
        }
        EXPECT_EQ(striking.size(), 3u) << x;
    }
}

/// They walk: nobody may see them leap to his side.
TEST_F(Throng, SlingersRunAfterAHeroWhoLeavesTheMelee)
{
    TWMapTroop& record = AddTroop("Slingers", SLINGER, ENEMIES, 1500, 500);
    record.nColumns = 6;
    record.nTotalHP = 100000;
    Start();
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    hero.m_nHP = hero.m_nMaxHP = 1000000;
    Run(120);
    for (int i = 0; i < 420; ++i) {
        hero.PlaceOnWorld(hero.m_Cross.m_Position.x, hero.m_Cross.m_Position.z + 9);
        Run(1);
    }
    const CQmTroopObject& slingers = Troop("Slingers");
    EXPECT_LT(slingers.GetDistance({hero.m_Cross.m_Position.x, hero.m_Cross.m_Position.z}), 500);
    for (const CSmartPtr& hMan : slingers.m_UnitList)
        EXPECT_LT(slingers.GetDistance({ToUnit(hMan)->m_Cross.m_Position.x, ToUnit(hMan)->m_Cross.m_Position.z}), 2000);
}

TEST_F(Throng, EnemiesLeaveAFallenHeroForTheLiving)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 1000, 1000).nTroopAI = 1;
    AddTroop("Company", SPEARMAN, FRIENDS, 9000, 9000);
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    Start();
    Run(60);
    ASSERT_TRUE(Troop("Hillmen").HasMeleeTargets());
    const CSmartPtr hHero = CQmWorld::GetInstance()->GetPlayerHandle(0);
    ToUnit(hHero)->ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    Run(60 * 10);
    EXPECT_GT(Troop("Hillmen").m_Pos.x, 1500);
    CQmWorld::GetInstance()->CreatePlayer(0, 0, 0, 0, 0);   // the console brings another hero
    Run(60);
    EXPECT_FALSE(ToTroop(ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0))->GetTroopHandle())->IsEliminated());
}

/// His place is far from there, but he doesn't run back to it between two blows.
TEST_F(Throng, WhoComesForAHeroBehindTheMeleeStrikesHim)
{
    constexpr float fBehind = 900;
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 11600);
    TWMapTroop& raiders = AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 13000);
    raiders.nColumns = 6;
    raiders.nRows = 4;
    Start();
    for (const CSmartPtr& hMan : Troop("Company").m_UnitList)
        ToUnit(hMan)->m_nHP = 100000;
    Run(60 * 10);
    CQmGameObject& hero = *ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0));
    const vector2 melee = (Troop("Company").GetPositionXZ() + Troop("Hillmen").GetPositionXZ()) * 0.5f;
    hero.PlaceOnWorld(melee.x, melee.y - fBehind);
    Run(60 * 30);
    EXPECT_LT(hero.m_nHP, hero.m_nMaxHP);
}

TEST_F(Throng, LastMenFarApartInTheirTroopsStillMeet)
{
    constexpr float fAway = 400;   // from the middle of his troop
    for (const int nSide : {FRIENDS, ENEMIES})
        AddMan(nSide ? "Hillmen" : "Company", nSide ? RAIDER : SPEARMAN, nSide, 12000, nSide ? 12400 : 12000);
    Start();
    Run(120);
    CQmTroopObject &company = Troop("Company"), &hillmen = Troop("Hillmen");
    CQmGameObject &man = *ToUnit(company.GetUnit(0)), &enemy = *ToUnit(hillmen.GetUnit(0));
    man.m_vTroopOffset = {0, -fAway};
    man.PlaceOnWorld(company.m_Pos.x, company.m_Pos.z - fAway);
    enemy.m_vTroopOffset = {0, fAway};
    enemy.PlaceOnWorld(hillmen.m_Pos.x, hillmen.m_Pos.z + fAway);
    enemy.ChangeAnimation(1, 0, 256, false);   // he stands
    ToUnitAI(enemy.GetAIObject())->SetEnabled(false);
    man.m_nHP = enemy.m_nHP = 100;
    Run(60 * 30);
    EXPECT_LT(man.m_nHP + enemy.m_nHP, 200);
}

TEST_F(Throng, MenOnABridgeStayWithATroopAtItsRailing)
{
    constexpr float fRailing = 11750;
    for (int z = 107; z < 133; ++z)
        for (int x = 0; x < m_Map.m_nAttrWidth; ++x)
            m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = x >= 118 && x < 122 ? GROUND_PASSAGE : GROUND_BLOCKED;
    constexpr int nBridge = 18, nGate = 13;                                                                // of the starter data
    for (const auto& [nType, z] : {std::pair(nGate, 9000.0f), {nBridge, 12000.0f}, {nGate, 15000.0f}}) {   // the gates are closed
        TWMapProp& prop = m_Map.m_vecProp.emplace_back();
        prop.nID = int(m_Map.m_vecProp.size());
        prop.nTypeID = nType;
        prop.x = 12000;
        prop.z = z;
    }
    AddTroop("Company", SPEARMAN, FRIENDS, fRailing, 12000);
    Start();
    Troop("Company").m_Pos.x = fRailing;   // it began on the bridge
    Run(120);
    for (const CSmartPtr& hMan : Troop("Company").m_UnitList) {
        const vector2 offset = ToUnit(hMan)->m_vTroopOffset, place = Troop("Company").GetPositionXZ() + offset;
        EXPECT_LT(std::hypot(offset.x, offset.y), 600);
        EXPECT_TRUE(IsWalkable(CQmWorld::GetInstance()->GetAttribute(place.x, place.y))) << place.x << ", " << place.y;
    }
}

/// Friends in a hurry push a troop off its way, until a corner stands between it and the next point of its route.
TEST_F(Throng, NoTroopIsLeftBehindACorner)
{
    constexpr float fCorner = 12000;
    m_Map.SetTroopAIScript("Greyford.vxs");
    m_Walls = {{12, 12}};
    for (int z = 120; z < 130; ++z)
        std::fill_n(&m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + 120], 10, BYTE(GROUND_BLOCKED));
    const struct
    {
        float fEnemy;
        vector2 friends[4];
    } cases[] = {{12865, {{9099, 10745}, {8725, 11812}, {10895, 12913}, {8631, 11247}}},
                 {12559, {{8758, 11738}, {11020, 11234}, {9357, 10775}, {9150, 11554}}}};
    for (const auto& c : cases) {
        m_Map.m_vecTroop.resize(1);
        for (const vector2& place : c.friends) {
            TWMapTroop& troop = AddTroop("", SPEARMAN, FRIENDS, place.x, place.y);
            troop.nColumns = troop.nRows = 4;
            troop.nTroopAI = 10;
        }
        AddTroop("Hillmen", RAIDER, ENEMIES, 14500, c.fEnemy);
        Start();
        Run(60 * 30);
        for (int i = 1; i < World().GetTroopCount(); ++i)
            EXPECT_GT(ToTroop(World().GetTroop(i))->GetDistance({fCorner, fCorner}), 100) << i;
        EXPECT_TRUE(Troop("Hillmen").HasMeleeTargets());
    }
}

/// Who rides has his place where his horse has it, and on this side of the river.
TEST_F(Throng, RidersDontWaitForThemselvesAtABridge)
{
    constexpr int nBridge = 18;   // of the starter data
    TWMapProp& bridge = m_Map.m_vecProp.emplace_back();
    bridge.nTypeID = nBridge;
    bridge.x = bridge.z = 12000;
    TWMapTroop& riders = AddTroop("Riders", RIDER, FRIENDS, 12600, 16000);
    riders.nHorse[0] = HORSE;
    const struct
    {
        int nFirstRow, nLastRow;   // of the ground on both sides of the way
        int nRows;
        vector2 goals[2];
    } cases[] = {{98, 133, 5, {{12600, 13400}, {12600, 16400}}}, {20, 150, 8, {{12000, 14000}, {12000, 11000}}}};
    for (const auto& c : cases) {
        for (int z = c.nFirstRow; z < c.nLastRow; ++z)
            for (int x = 0; x < m_Map.m_nAttrWidth; ++x)
                if (x < 118 || x >= 122)
                    m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
        m_Map.m_vecTroop.back().nColumns = 5;
        m_Map.m_vecTroop.back().nRows = c.nRows;
        Start();
        for (const vector2& goal : c.goals) {
            Troop("Riders").MoveToPoint(goal.x, goal.y);
            Run(60 * 20);
            EXPECT_LT(Troop("Riders").GetDistance(goal), 20) << c.nRows;
        }
    }
}

/// Behind a rock they would circle round him for ever, and after a kite they would leave the battle.
TEST_F(Throng, RidersNoLongerTurnToTheFallenNorToKites)
{
    AddTroop("Riders", RIDER, FRIENDS, 12000, 11000).nHorse[0] = HORSE;
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 14000);
    AddTroop("Kites", KITE, ENEMIES, 12000, 14000);
    for (const char* szEnemy : {"Hillmen", "Kites"}) {
        Start();
        g_QMGameData.bUnitAI = false;
        CQmGameObject& horse = *ToUnit(Troop("Riders").GetUnit(1));
        horse.ActOnTarget(Troop(szEnemy).GetUnit(0));
        Run(10);
        Troop("Hillmen").KillAllUnits();
        const D3DXVECTOR3 goal = horse.m_vMoveTarget;
        horse.PlaceOnWorld(12800, 11000);
        Run(10);
        g_QMGameData.bUnitAI = true;
        EXPECT_EQ(horse.m_vMoveTarget.x, goal.x) << szEnemy;
    }
}

/// They ride: nobody may see them leap to it.
TEST_F(Throng, RidersRideAfterTheirTroopWhenItHasFollowedAnEnemy)
{
    constexpr float fBehind = 4000;
    AddTroop("Riders", RIDER, FRIENDS, 12000, 14000).nHorse[0] = HORSE;
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 14500);
    Start();
    Run(60);
    for (const CSmartPtr& hMan : Troop("Hillmen").m_UnitList)
        ToUnit(hMan)->m_bEnable = false;   // out of sight
    CQmGameObject& horse = *ToUnit(Troop("Riders").GetUnit(1));
    horse.m_vMoveTarget = {12000, 0, 14000 - fBehind};
    horse.PlaceOnWorld(12000, 14000 - fBehind);
    horse.ChangeAnimation(ANI_STAND, 0, 0, true);
    Run(200);
    EXPECT_EQ(Troop("Riders").m_State.nState, TROOP_MELEE_ATTACK);
    EXPECT_LT(Troop("Riders").GetDistance({horse.m_Cross.m_Position.x, horse.m_Cross.m_Position.z}), fBehind - 1000);
}

/// Weak men of all kinds among rocks: nobody is left whom the others don't reach or strike.
TEST_F(Throng, BattlesOnBrokenGroundEnd)
{
    constexpr int nLongest = 300;   // seconds
    constexpr int nKinds[] = {SPEARMAN, ARCHER, RAIDER, SLINGER, RIDER, CAPTAIN};
    const size_t nPlayers = m_Map.m_vecTroop.size();
    const std::vector<BYTE> meadow = m_Map.m_vecAttrCell;
    m_TroopAI =
        "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 Fight: TAI_KEEP AIDefEnd";
    for (const unsigned nBattle : {6, 9, 13}) {
        std::mt19937 random(nBattle);
        const auto pick = [&](int nFirst, int n) { return nFirst + int(random() % unsigned(n)); };
        m_Map.m_vecTroop.resize(nPlayers);
        m_Map.m_vecAttrCell = meadow;
        for (int nRocks = pick(5, 40); nRocks > 0; --nRocks) {
            const int nWidth = pick(1, 8), nDepth = pick(1, 8), nLeft = pick(70, 100), nFront = pick(80, 80);
            const BYTE nGround = pick(0, 4) ? GROUND_BLOCKED : GROUND_ROUGH;
            for (int z = nFront; z < nFront + nDepth; ++z)
                std::fill_n(&m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + nLeft], nWidth, nGround);
        }
        for (const int nSide : {FRIENDS, ENEMIES})
            for (int i = pick(0, 4); i >= 0; --i) {
                const int nUnit = nKinds[pick(0, int(std::size(nKinds)))];
                TWMapTroop& troop = AddTroop("", nUnit, nSide, 8000 + 2200.0f * float(i), nSide == FRIENDS ? 6500 : 17500);
                if (nUnit == RIDER)
                    troop.nHorse[0] = HORSE;
                troop.nColumns = pick(2, 4);
                troop.nRows = pick(1, 4);
                troop.nTroopAI = 1;
            }
        Start();
        for (CQmGameObject* pMan : GetLiving())
            pMan->m_nHP = std::max(pMan->m_nHP / 6, 1);
        int nSeconds = 0;
        for (bool bBoth = true; bBoth && nSeconds < nLongest; ++nSeconds) {
            int nLiving[2] = {};
            for (const CQmGameObject* pMan : GetLiving())
                if (pMan->m_nUnitKind != UNIT_HORSE && pMan->m_nUnitKind != UNIT_HERO && nLiving[pMan->m_nForce]++ == 0)
                    CQmCameraObject::GetCamera(0)->SetTarget(pMan->GetHandle());   // far from the camera they think seldom
            bBoth = nLiving[0] > 0 && nLiving[1] > 0;
            Run(60);
        }
        EXPECT_LT(nSeconds, nLongest) << nBattle;
    }
}

TEST_F(Throng, ScatteredShootersAmongEachOtherStillFight)
{
    for (const int nSide : {FRIENDS, ENEMIES}) {
        TWMapTroop& archers = AddTroop(nSide == FRIENDS ? "Bowmen" : "Hunters", ARCHER, nSide, 8000 + 500.0f * float(nSide), 8000);
        archers.nRows = 1;
        archers.nSpacing = 10;
    }
    Start();
    CQmCameraObject::GetCamera(0)->SetTarget(Troop("Bowmen").GetUnit(0));
    Run(60 * 60);
    EXPECT_LT(Troop("Bowmen").GetHPPercent() + Troop("Hunters").GetHPPercent(), 200);
}

/// Nobody brings him back to his place while he fights.
TEST_F(Throng, WhoHasRunFarToAnEnemyStaysThere)
{
    constexpr float fLeap = 500, fFar = 1500;
    for (const int nSide : {FRIENDS, ENEMIES}) {
        TWMapTroop& troop = AddTroop(nSide == FRIENDS ? "Company" : "Hunter", nSide == FRIENDS ? SPEARMAN : ARCHER, nSide, 12000, 12000);
        troop.nColumns = troop.nRows = nSide == FRIENDS ? 2 : 1;
        troop.nSpacing = nSide == FRIENDS ? 1 : 40;   // he stands half as far from the middle
        troop.nTotalHP = 1000000;
    }
    Start();
    const std::vector<CQmGameObject*> men = GetLiving();
    CQmCameraObject::GetCamera(0)->SetTarget(men[0]->GetHandle());
    float fFarthest = 0;
    for (int i = 0; i < 60 * 90; ++i) {
        std::vector<vector2> before;
        for (const CQmGameObject* pMan : men)
            before.emplace_back(pMan->m_Cross.m_Position.x, pMan->m_Cross.m_Position.z);
        Run(1);
        for (size_t n = 0; n < men.size(); ++n) {
            const vector2 here(men[n]->m_Cross.m_Position.x, men[n]->m_Cross.m_Position.z), step = here - before[n];
            ASSERT_LT(std::hypot(step.x, step.y), fLeap) << "update " << i;
            if (men[n]->m_nForce == FRIENDS)
                fFarthest = std::max(fFarthest, Troop("Company").GetDistance(here));
        }
    }
    EXPECT_GT(fFarthest, fFar);
}

/// On the far wings of troops among each other nobody is in their sight.
TEST_F(Throng, TheLastMenOfScatteredTroopsComeTogether)
{
    for (const int nSide : {FRIENDS, ENEMIES}) {
        TWMapTroop& troop = AddMan(nSide == FRIENDS ? "Bowman" : "Hunter", ARCHER, nSide, 12000, 12000);
        troop.nSpacing = 50;
        troop.nDirection = 4 * nSide;
    }
    Start();
    CQmCameraObject::GetCamera(0)->SetTarget(Troop("Bowman").GetUnit(0));
    Run(60 * 100);
    EXPECT_LT(Troop("Bowman").GetHPPercent() + Troop("Hunter").GetHPPercent(), 200);
}

/// He never goes far from his place, and the last enemy may stand beyond that.
TEST_F(Throng, ACaptainGoesToTheLastEnemy)
{
    AddMan("Captain", CAPTAIN, FRIENDS, 12000, 12000);
    AddMan("Hunter", ARCHER, ENEMIES, 12000, 12200);
    Start();
    Run(60);
    CQmGameObject& hunter = *ToUnit(Troop("Hunter").GetUnit(0));
    ToUnitAI(hunter.GetAIObject())->SetEnabled(false);
    hunter.m_vTroopOffset = {0, 2200};
    hunter.PlaceOnWorld(12000, 14400);
    CQmCameraObject::GetCamera(0)->SetTarget(Troop("Captain").GetUnit(0));
    Run(60 * 60);
    EXPECT_LT(hunter.m_nHP, hunter.m_nMaxHP);
}

/// They went on to whomever they were looking for.
TEST_F(Throng, MenWhoLookForTheLastEnemyFollowAnOrder)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 12000, 12000);
    AddTroop("Hunter", ARCHER, ENEMIES, 12000, 12200).nColumns = 1;
    Start();
    Run(60);
    CQmTroopObject& company = Troop("Company");
    CQmCameraObject::GetCamera(0)->SetTarget(company.GetUnit(0));
    for (const CSmartPtr& hMan : Troop("Hunter").m_UnitList) {
        ToUnitAI(ToUnit(hMan)->GetAIObject())->SetEnabled(false);
        ToUnit(hMan)->m_vTroopOffset = {0, 2200};
        ToUnit(hMan)->PlaceOnWorld(12000, 14400);
    }
    for (int i = 0; i < 60 * 40 && !company.SeeksOpponents(); ++i)
        Run(1);
    ASSERT_TRUE(company.SeeksOpponents());
    company.MoveToPoint(12000, 9000);
    Run(60 * 20);
    for (const CSmartPtr& hMan : company.m_UnitList)
        EXPECT_LT(ToUnit(hMan)->m_Cross.m_Position.z, 10500);
}

/// Beside its railing the navigation mesh is open, and no man can stand there.
TEST_F(Throng, MenFindTheirWayPastTheRailingOntoABridge)
{
    constexpr int nSeconds = 25;
    constexpr float fLeap = 250;
    StartGreyford();
    CQmTroopObject& company = Troop("Company");
    for (int i = 0; i < World().GetTroopCount(); ++i)
        ToTroop(World().GetTroop(i))->SetEnable(ToTroop(World().GetTroop(i)) == &company);
    for (const auto& [start, goal] : {std::pair(vector2(6050, 10250), vector2(6750, 13400)), {vector2(6500, 12650), vector2(6750, 9300)}}) {
        company.m_Pos = {goal.x, 0, goal.y};
        for (int i = 0; i < company.GetUnitCount(); ++i) {
            CQmGameObject& man = *ToUnit(company.GetUnit(i));
            const vector2 place = World().GetOpenPlace(start + vector2(120 * float(i % 6), 90 * float(i / 6)));
            man.m_Cross.SetPosition(place.x, 0, place.y);
            man.PlaceOnWorld(place.x, place.y);
        }
        CQmCameraObject::GetCamera(0)->SetTarget(company.GetUnit(0));
        std::map<CQmGameObject*, vector2> places;
        for (int i = 0; i < 60 * nSeconds; ++i) {
            Run(1);
            for (CQmGameObject* pMan : GetLiving()) {
                const vector2 here(pMan->m_Cross.m_Position.x, pMan->m_Cross.m_Position.z),
                    step = here - places.emplace(pMan, here).first->second;
                ASSERT_LT(std::hypot(step.x, step.y), fLeap) << "from " << places[pMan].x << ", " << places[pMan].y;
                places[pMan] = here;
            }
        }
        for (const CSmartPtr& hMan : company.m_UnitList) {
            const D3DXVECTOR4& place = ToUnit(hMan)->m_Cross.m_Position;
            EXPECT_LT(company.GetDistance({place.x, place.z}), 1300) << place.x << ", " << place.z;
        }
    }
}

/// It is faster than they run, and would get so far ahead that they are fetched.
TEST_F(Throng, ATroopWaitsForItsMenOnALongMarch)
{
    constexpr float fLeap = 100;
    AddTroop("Company", SPEARMAN, FRIENDS, 1500, 2000);
    Start();
    Troop("Company").MoveToPoint(22500, 22000);
    const CQmGameObject& man = *ToUnit(Troop("Company").GetUnit(0));
    CQmCameraObject::GetCamera(0)->SetTarget(man.GetHandle());
    for (int i = 0; i < 60 * 70; ++i) {
        const D3DXVECTOR3 before = man.m_Cross.GetPosition();
        Run(1);
        const D3DXVECTOR3 step = man.m_Cross.GetPosition() - before;
        ASSERT_LT(std::hypot(step.x, step.z), fLeap) << "update " << i;
    }
    EXPECT_LT(Troop("Company").GetDistance({man.m_Cross.m_Position.x, man.m_Cross.m_Position.z}), 500);
    EXPECT_GT(man.m_Cross.m_Position.z, 20000);
}

/// As when a gate closes behind him.
TEST_F(Throng, WhoIsShutInWhileHeLooksForTheLastEnemiesIsBroughtBack)
{
    constexpr int nFirst = 140, nLast = 146, nWall = nLast - nFirst;
    for (int i = 0; i <= nWall; ++i)
        for (const auto& [x, z] : {std::pair(nFirst + i, nFirst), {nFirst + i, nLast}, {nFirst, nFirst + i}, {nLast, nFirst + i}})
            m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    for (const int nSide : {FRIENDS, ENEMIES}) {
        TWMapTroop& troop = AddMan(nSide == FRIENDS ? "Guard" : "Intruder", SPEARMAN, nSide, 12000, 12000);
        troop.nSpacing = 32;
        troop.nDirection = 4 * nSide;
    }
    Start();
    CQmCameraObject::GetCamera(0)->SetTarget(Troop("Guard").GetUnit(0));
    Run(60 * 25);
    ASSERT_TRUE(Troop("Guard").SeeksOpponents());
    ToUnit(Troop("Guard").GetUnit(0))->PlaceOnWorld(14350, 14350);
    Run(60 * 40);
    EXPECT_LT(Troop("Guard").GetHPPercent() + Troop("Intruder").GetHPPercent(), 200);
}

/// Nobody walks to his place again when the others have pushed him away.
TEST_F(Throng, MenWhosePlacesLieOnOneSpotComeToRestAroundIt)
{
    for (const int nUnit : {SPEARMAN, HORSE}) {
        m_Map.m_vecTroop.resize(1);
        TWMapTroop& troop = AddTroop("Company", nUnit, FRIENDS, 12000, 12000);
        troop.nColumns = troop.nRows = 4;
        troop.nSpacing = 0;
        Start();
        CQmCameraObject::GetCamera(0)->SetTarget(Troop("Company").GetUnit(0));
        Run(60 * 20);
        const std::vector<CQmGameObject*> men = GetLiving();
        EXPECT_TRUE(std::none_of(men.begin(), men.end(), [](CQmGameObject* pMan) { return pMan->IsMovingType(); })) << nUnit;
    }
}

/// Their script names a longer reach than that of their blades.
TEST_F(Throng, MenAtTheEndOfTheirReachStepCloser)
{
    std::string script = Read("data/AI/Unit/Archer_Default.ai");
    constexpr std::string_view reach = "BattleMelee_Type1 400 90";
    Write("data/AI/Unit/Archer_Default.ai", script.replace(script.find(reach), reach.size(), "BattleMelee_Type1 400 160"));
    for (const int nSide : {FRIENDS, ENEMIES})
        AddMan(nSide == FRIENDS ? "Bowman" : "Hunter", ARCHER, nSide, 8000, 8000);
    Start();
    CQmGameObject &bowman = *ToUnit(Troop("Bowman").GetUnit(0)), &hunter = *ToUnit(Troop("Hunter").GetUnit(0));
    CQmCameraObject::GetCamera(0)->SetTarget(bowman.GetHandle());
    bowman.PlaceOnWorld(8000, 8000);
    hunter.PlaceOnWorld(8159, 8000);
    Run(60 * 60);
    EXPECT_LT(bowman.m_nHP + hunter.m_nHP, bowman.m_nMaxHP + hunter.m_nMaxHP);
}

TEST_F(Throng, RidersHitWhomTheyRidePast)
{
    TWMapTroop& riders = AddTroop("Riders", RIDER, FRIENDS, 8000, 9000);
    riders.nHorse[0] = HORSE;
    riders.nColumns = riders.nRows = riders.nTroopAI = 1;
    AddMan("Hillmen", RAIDER, ENEMIES, 8000, 11000);
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    Start();
    CQmGameObject& man = *ToUnit(Troop("Hillmen").GetUnit(0));
    CQmCameraObject::GetCamera(0)->SetTarget(man.GetHandle());
    ToUnit(Troop("Riders").GetUnit(0))->m_nHP = 100000;
    Run(60 * 60 * 3);
    EXPECT_LT(man.m_nHP, man.m_nMaxHP / 2);
}

/// While they waited for a good moment he would be gone.
TEST_F(Throng, FootSoldiersStrikeAtRidersWhoPassThem)
{
    TWMapTroop& company = AddTroop("Company", SPEARMAN, FRIENDS, 12000, 11000);
    company.nColumns = 6;
    company.nRows = 4;
    company.nTotalHP = 24000000;
    TWMapTroop& riders = AddTroop("Riders", RIDER, ENEMIES, 12000, 12500);
    riders.nHorse[0] = HORSE;
    riders.nTotalHP = 4000000;
    Start();
    int nBlows = 0;
    for (int i = 0; i < 60 * 60; ++i) {
        const int nHealth = Troop("Riders").GetTotalHP();
        Run(1);
        nBlows += Troop("Riders").GetTotalHP() < nHealth;
    }
    EXPECT_GT(nBlows, 10);
}

/// While they waited for a good moment he would be gone.
TEST_F(Throng, FootSoldiersStrikeAtAHeroWhoRunsThroughThem)
{
    constexpr int nLeg = 240;   // updates
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    m_Map.m_vecTroop[0].x0 = m_Map.m_vecTroop[0].x1 = m_Map.m_vecTroop[0].z0 = m_Map.m_vecTroop[0].z1 = 12000;
    AddTroop("Hillmen", RAIDER, ENEMIES, 12000, 13500).nTroopAI = 1;
    Start();
    SetInputActive(true);
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    hero.m_nHP = hero.m_nMaxHP = 1000000;
    int nBlows = 0;
    for (int i = 0; i < 60 * 60; ++i) {
        SetKeyDown('W', i / nLeg % 2 == 0);
        SetKeyDown('S', i / nLeg % 2 == 1);
        const int nHealth = hero.m_nHP;
        Run(1);
        nBlows += hero.m_nHP < nHealth;
    }
    SetKeyDown('S', false);
    SetInputActive(false);
    EXPECT_GT(nBlows, 5);
}

/// Each struck at the edge of a crate that lay between them, for ever.
TEST_F(Throng, MenGoRoundTheCornerOfACrate)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    m_Map.m_vecAttrCell[size_t(121) * m_Map.m_nAttrWidth + 121] = GROUND_BLOCKED;
    AddMan("Spearman", SPEARMAN, FRIENDS, 12200, 12150).nTroopAI = 1;
    AddMan("Raider", RAIDER, ENEMIES, 12184, 12081).nTroopAI = 1;
    Start();
    CQmGameObject &spearman = *ToUnit(Troop("Spearman").GetUnit(0)), &raider = *ToUnit(Troop("Raider").GetUnit(0));
    spearman.PlaceOnWorld(12200, 12150);
    raider.PlaceOnWorld(12184, 12081);
    CQmCameraObject::GetCamera(0)->SetTarget(spearman.GetHandle());
    Run(60 * 30);
    EXPECT_LT(spearman.m_nHP, spearman.m_nMaxHP);
    EXPECT_LT(raider.m_nHP, raider.m_nMaxHP);
}

/// From the place beside the hero that he goes to, the corner may still be in the way of his blows.
TEST_F(Throng, AManStrikesAHeroWhoStandsBehindTheCornerOfACrate)
{
    m_TroopAI = "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE 40000 Fight: TAI_KEEP AIDefEnd";
    m_Map.m_vecAttrCell[size_t(121) * m_Map.m_nAttrWidth + 121] = GROUND_BLOCKED;
    AddMan("Raider", RAIDER, ENEMIES, 11860, 12400).nTroopAI = 1;
    Start();
    CQmGameObject &hero = *ToUnit(World().GetPlayerHandle(0)), &raider = *ToUnit(Troop("Raider").GetUnit(0));
    hero.m_nHP = hero.m_nMaxHP = 1000000;
    for (const vector2& place : {vector2(12123, 12074), vector2(12175, 12050)}) {
        hero.PlaceOnWorld(place.x, place.y);
        raider.PlaceOnWorld(11860, 12400);
        const int nHealth = hero.m_nHP;
        Run(60 * 25);
        EXPECT_LT(hero.m_nHP, nHealth) << place.x;
    }
}

/// The gap between two tents is too narrow for the navigation mesh, which led round them in turn to the left and to the right.
TEST_F(Throng, MenReachAHeroBetweenTwoTents)
{
    StartGreyford();
    for (int i = 0; i < World().GetTroopCount(); ++i)
        ToTroop(World().GetTroop(i))->SetEnable(false);
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    hero.m_nHP = hero.m_nMaxHP = 1000000;
    hero.PlaceOnWorld(11400, 2350);
    for (const float x : {10130.0f, 10390.0f, 10910.0f, 11560.0f}) {
        const std::string name = "Hillman" + std::to_string(int(x));
        TWMapTroop& record = AddMan(name.c_str(), RAIDER, ENEMIES, x, 4000);
        record.nTroopAI = 10;
        World().m_pTroopManager->CreateTroop(&World(), record);
        const int nHealth = hero.m_nHP;
        Run(60 * 30);
        EXPECT_LT(hero.m_nHP, nHealth) << x;
        Troop(name.c_str()).SetEnable(false);
    }
}

/// Far from the camera men think more seldom, but strike as often.
TEST_F(Throng, WhoWinsDoesntDependOnWhoWatches)
{
    constexpr int nMen = 20, nSeconds = 240;
    for (const float fPlace : {2000.0f, 9000.0f}) {   // the hero stands in the corner
        m_Map.m_vecTroop.resize(1);
        for (const int nSide : {FRIENDS, ENEMIES}) {
            TWMapTroop& troop = AddTroop(nSide == FRIENDS ? "Company" : "Hillmen", nSide == FRIENDS ? SPEARMAN : RAIDER, nSide, fPlace,
                                         fPlace + 1500 * float(nSide));
            troop.nColumns = 5;
            troop.nRows = nMen / 5;
            troop.nTotalHP = nMen * (nSide == FRIENDS ? 350 : 170);
        }
        Start();
        Run(60 * nSeconds);
        EXPECT_GT(Troop("Company").GetLiveUnitCount(), nMen / 2) << fPlace;
        EXPECT_EQ(Troop("Hillmen").GetLiveUnitCount(), 0) << fPlace;
    }
}

/// Also those of archers, whose blades are short, and of who runs up to his enemy.
TEST_F(Throng, FirstBlowsHit)
{
    constexpr int nBlow = 12, nRunningBlow = 14, nLongest = 60 * 20, nLengthOfBlow = 60;
    for (const int nUnit : {ARCHER, SLINGER})
        for (float fAway = 515; fAway < 800; fAway += 25) {
            m_Map.m_vecTroop.resize(1);
            AddMan("Man", nUnit, FRIENDS, 8000, 8000);
            AddMan("Dummy", RAIDER, ENEMIES, 8000, 8000 + fAway);
            Start();
            SetRandomSeed(unsigned(fAway));
            const CQmGameObject &man = *ToUnit(Troop("Man").GetUnit(0)), &dummy = *ToUnit(Troop("Dummy").GetUnit(0));
            ToUnitAI(dummy.GetAIObject())->SetEnabled(false);
            CQmCameraObject::GetCamera(0)->SetTarget(man.GetHandle());
            for (int i = 0; i < nLongest && man.GetCurAniType() != nBlow && man.GetCurAniType() != nRunningBlow; ++i)
                Run(1);
            Run(nLengthOfBlow);
            EXPECT_LT(dummy.m_nHP, dummy.m_nMaxHP) << "unit " << nUnit << " from " << fAway;
        }
}

/// In a corner there is room for one beside him. Four others had chosen him and waited for theirs, and he might not.
TEST_F(Throng, WhoFindsNoPlaceBesideAnEnemyLeavesHimToOthers)
{
    constexpr int nColumn = 120, nFirst = 117, nLast = 130;   // of a dead end one cell wide
    for (int z = nFirst; z < nLast; ++z)
        for (const int x : {nColumn - 1, nColumn, nColumn + 1})
            if (x != nColumn || z == nFirst)
                m_Map.m_vecAttrCell[size_t(z) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    constexpr float fMiddle = 100 * nColumn + 50;
    AddMan("Last man", SPEARMAN, FRIENDS, fMiddle, 12000).nTotalHP = 1000000;
    TWMapTroop& hillmen = AddTroop("Hillmen", RAIDER, ENEMIES, fMiddle, 12400);
    hillmen.nColumns = 1;
    hillmen.nRows = 5;
    hillmen.nSpacing = 1;
    Start();
    CQmGameObject& last = *ToUnit(Troop("Last man").GetUnit(0));
    ToUnitAI(last.GetAIObject())->SetEnabled(false);
    Run(60);
    ASSERT_TRUE(Troop("Hillmen").HasMeleeTargets());
    last.PlaceOnWorld(fMiddle, 11850);
    for (int i = 0; i < 5; ++i) {
        CQmGameObject& man = *ToUnit(Troop("Hillmen").GetUnit(i));
        man.PlaceOnWorld(fMiddle, 11960 + 90 * float(i));
        ToUnitAI(man.GetAIObject())->GetMemory().Set(CQmUnitAIMemory::ENEMY, i > 0 ? last.GetHandle() : CSmartPtr());
        SetEngaged(man, last.GetHandle(), i > 0);
    }
    CQmCameraObject::GetCamera(0)->SetTarget(last.GetHandle());
    const int nHealth = last.m_nHP;
    Run(60 * 30);
    EXPECT_LT(last.m_nHP, nHealth);
}

TEST_F(Throng, RidersDontChargeAtWhomAWallPartsFromThem)
{
    constexpr int nWall = 100;
    for (int x = 0; x < m_Map.m_nAttrWidth; ++x)
        m_Map.m_vecAttrCell[size_t(nWall) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    TWMapTroop& riders = AddMan("Riders", RIDER, FRIENDS, 8000, 9500);
    riders.nHorse[0] = HORSE;
    AddMan("Beyond", RAIDER, ENEMIES, 8000, 10700);
    AddMan("Near", RAIDER, ENEMIES, 8000, 8700);
    Start();
    CQmGameObject& horse = *ToUnit(ToUnit(Troop("Riders").GetUnit(0))->m_Horse);
    horse.ActOnTarget(Troop("Beyond").GetUnit(0));
    EXPECT_FALSE(horse.IsMovingType());
    horse.ActOnTarget(Troop("Near").GetUnit(0));
    EXPECT_TRUE(horse.IsMovingType());
}

/// Who rides to and fro past the last men doesn't strike at the same wrong moment each time.
TEST_F(Throng, RidersFinishABattleThatNobodyWatches)
{
    m_TroopAI =
        "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 Fight: TAI_KEEP AIDefEnd";
    for (const int nEnemy : {SPEARMAN, SLINGER, RAIDER})
        for (const float fPlace : {12000.0f, 20000.0f}) {
            m_Map.m_vecTroop.resize(1);
            TWMapTroop& riders = AddTroop("Riders", RIDER, FRIENDS, fPlace, fPlace - 2000);
            riders.nHorse[0] = HORSE;
            AddTroop("Hillmen", nEnemy, ENEMIES, fPlace, fPlace + 2000);
            for (int i : {1, 2}) {
                m_Map.m_vecTroop[i].nTroopAI = 1;
                m_Map.m_vecTroop[i].nTotalHP = 400;
            }
            Start();
            for (int i = 0; i < 600 && !Troop("Riders").m_bAnnihilated && !Troop("Hillmen").m_bAnnihilated; ++i)
                Run(60);
            EXPECT_TRUE(Troop("Riders").m_bAnnihilated || Troop("Hillmen").m_bAnnihilated) << nEnemy << ' ' << fPlace;
        }
}

/// The rider doesn't strike at the same moment of each ride, which may be a wrong one, and the man strikes before he is beside him.
TEST_F(Throng, ASingleRiderAndASingleManHitEachOtherWhereverTheyMeet)
{
    for (const float z : {11060.0f, 11240.0f, 11600.0f, 11900.0f}) {
        m_Map.m_vecTroop.resize(1);
        AddMan("Rider", RIDER, FRIENDS, 12000, 11000).nHorse[0] = HORSE;
        AddMan("Hillman", RAIDER, ENEMIES, 12000, z);
        for (int i : {1, 2})
            m_Map.m_vecTroop[i].nTotalHP = 100000;
        Start();
        const CQmGameObject& man = *ToUnit(Troop("Hillman").GetUnit(0));
        CQmCameraObject::GetCamera(0)->SetTarget(man.GetHandle());
        Run(60 * 120);
        EXPECT_LT(man.m_nHP, man.m_nMaxHP - 50) << z;
        EXPECT_LT(ToUnit(Troop("Rider").GetUnit(0))->m_nHP, 100000 - 50) << z;
    }
}

/// Each begins his blow early enough for one who rides as fast towards him.
TEST_F(Throng, TwoRidersHitEachOther)
{
    m_TroopAI =
        "AIDef Id 1 Name \"Attack\" TAI_IF_MELEE 1 Fight TAI_ATTACK \"+\" F_OTHER_SIDE \"-\" F_PLAYER 40000 Fight: TAI_KEEP AIDefEnd";
    for (const float z : {11200.0f, 11700.0f, 12300.0f}) {
        m_Map.m_vecTroop.resize(1);
        AddMan("Rider", RIDER, FRIENDS, 12000, 11000);
        AddMan("Enemy", RIDER, ENEMIES, 12000, z);
        for (int i : {1, 2}) {
            m_Map.m_vecTroop[i].nHorse[0] = HORSE;
            m_Map.m_vecTroop[i].nTroopAI = 1;
            m_Map.m_vecTroop[i].nTotalHP = 100000;
        }
        Start();
        Run(60 * 120);
        for (const char* szTroop : {"Rider", "Enemy"})
            EXPECT_LT(Troop(szTroop).GetTotalHP(), 100000 - 50) << szTroop << ' ' << z;
    }
}

/// Level shots would end in it.
TEST_F(Throng, ArchersShootOverTheHillBetweenThem)
{
    auto& map = m_Map.m_Height;
    for (size_t i = 0; i < map.vecHeight.size(); ++i)
        map.vecHeight[i] = short(std::max(10 - std::abs(int(i / (map.nCellsX + 1)) - 60), 0) * 150);   // its ridge lies at 12000
    AddTroop("Company", ARCHER, FRIENDS, 12000, 10000);
    AddTroop("Hillmen", ARCHER, ENEMIES, 12000, 14000);
    Start();
    Run(60 * 60);
    EXPECT_LT(Troop("Company").GetHPPercent(), 100);
    EXPECT_LT(Troop("Hillmen").GetHPPercent(), 100);
}

TEST_F(Throng, ArchersShootInATroopThatFightsHandToHand)
{
    constexpr int nShoots = 7;
    TWMapTroop& company = AddTroop("Company", ARCHER, FRIENDS, 8000, 8000);
    company.nType = TROOPTYPE_MELEE;
    company.nSpacing = 10;   // not all have an enemy at hand
    AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 9500);
    Start();
    bool bShoots = false;
    for (int i = 0; i < 300; ++i, Run(1))
        for (const CSmartPtr& hArcher : Troop("Company").m_UnitList)
            bShoots |= ToUnit(hArcher)->GetCurAniType() == nShoots;
    EXPECT_TRUE(bShoots);
}

TEST_F(Throng, ArchersShootAtRidersAndNotAtTheHorsesOfTheFallen)
{
    AddTroop("Archers", ARCHER, FRIENDS, 8000, 8000);
    AddTroop("Riders", RIDER, ENEMIES, 8000, 12000).nHorse[0] = HORSE;
    Start();
    CQmTroopObject& riders = Troop("Riders");
    for (const int nRider : {0, 2}) {   // their horses follow them in the list
        ToUnit(riders.GetUnit(nRider))->Dismount();
        ToUnit(riders.GetUnit(nRider))->ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    }
    CQmCameraObject::GetCamera(0)->SetTarget(Troop("Archers").GetUnit(0));
    const int nHP = riders.GetTotalHP();
    Run(60 * 20);
    EXPECT_LT(riders.GetTotalHP(), nHP);
}

TEST_F(Throng, WhoDismountsFightsOnFoot)
{
    AddTroop("Riders", RIDER, FRIENDS, 8000, 8000).nHorse[0] = HORSE;
    AddTroop("Hillmen", RAIDER, ENEMIES, 8000, 9500);
    Start();
    CQmTroopObject &riders = Troop("Riders"), &hillmen = Troop("Hillmen");
    for (int i = 0; i < riders.GetUnitCount(); ++i)
        ToUnit(riders.GetUnit(i))->Dismount();
    const int nHP = hillmen.GetTotalHP();
    Run(60 * 20);
    EXPECT_LT(hillmen.GetTotalHP(), nHP);
}

/// Those behind the wall are looked at first, and nobody gets to them.
TEST_F(Throng, MenSeeTheEnemyOnTheirSideOfAWall)
{
    for (int x = 10; x < 230; ++x)
        m_Map.m_vecAttrCell[size_t(80) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    TWMapTroop& behind = AddTroop("Behind", RAIDER, ENEMIES, 7950, 7990);
    behind.nColumns = 8;
    behind.nRows = 1;
    behind.nSpacing = 1;
    for (const auto& [szTroop, nSide, z] : {std::tuple("Guard", FRIENDS, 8300.0f), std::tuple("Intruder", ENEMIES, 8650.0f)}) {
        TWMapTroop& single = AddMan(szTroop, SPEARMAN, nSide, 8000, z);
        single.nTotalHP = 100000;
    }
    Start();
    const CQmGameObject& guard = *ToUnit(Troop("Guard").GetUnit(0));
    CQmCameraObject::GetCamera(0)->SetTarget(guard.GetHandle());
    Run(180);
    EXPECT_EQ(ToUnitAI(guard.GetAIObject())->GetMemory().Get(0), Troop("Intruder").GetUnit(0));
}

/// Others who can get at him need their places.
TEST_F(Throng, MenLeaveAnEnemyWhoHasGotBehindAWall)
{
    for (int x = 10; x < 230; ++x)
        m_Map.m_vecAttrCell[size_t(80) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    for (const auto& [szTroop, nSide, z] : {std::tuple("Guard", FRIENDS, 8300.0f), std::tuple("Intruder", ENEMIES, 8650.0f)}) {
        TWMapTroop& single = AddMan(szTroop, SPEARMAN, nSide, 8000, z);
        single.nTotalHP = 100000;
    }
    Start();
    const CQmGameObject& guard = *ToUnit(Troop("Guard").GetUnit(0));
    CQmGameObject& intruder = *ToUnit(Troop("Intruder").GetUnit(0));
    const CQmUnitAIMemory& memory = ToUnitAI(guard.GetAIObject())->GetMemory();
    CQmCameraObject::GetCamera(0)->SetTarget(guard.GetHandle());
    Run(180);
    ASSERT_EQ(memory.Get(0), intruder.GetHandle());
    intruder.PlaceOnWorld(8000, 7700);
    Run(120);
    EXPECT_EQ(memory.Get(0), CSmartPtr());
}

/// Who had turned to the wrong side in a corner of the valley ran there on the spot for ever.
TEST_F(Throng, MenComeOutOfACorner)
{
    constexpr int nSeconds = 8;
    constexpr float fOnTheSpot = 150;
    StartGreyford();
    for (int i = 0; i < World().GetTroopCount(); ++i)
        ToTroop(World().GetTroop(i))->SetEnable(false);
    CQmGameObject& hero = *ToUnit(World().GetPlayerHandle(0));
    hero.m_nHP = hero.m_nMaxHP = 1000000;
    hero.PlaceOnWorld(1850, 1150);
    for (int i = 0; i < 4; ++i) {
        TWMapTroop& record = AddTroop(("Hillmen" + std::to_string(i)).c_str(), SPEARMAN, ENEMIES, 2400 + 150.0f * float(i), 2800);
        record.nColumns = record.nRows = 4;
        record.nTroopAI = 10;
        World().m_pTroopManager->CreateTroop(&World(), record);
    }
    std::map<CQmGameObject*, std::pair<vector2, int>> runs;   // where each began to run, and for how many seconds he has been there
    for (int i = 0; i < 40; ++i) {
        Run(60);
        for (CQmGameObject* pMan : GetLiving()) {
            auto& [from, nTime] = runs[pMan];
            const vector2 here(pMan->m_Cross.m_Position.x, pMan->m_Cross.m_Position.z), way = here - from;
            nTime = pMan->IsMovingType() && std::hypot(way.x, way.y) < fOnTheSpot ? nTime + 1 : 0;
            if (nTime == 0)
                from = here;
            ASSERT_LT(nTime, nSeconds) << here.x << ", " << here.y;
        }
    }
    EXPECT_LT(hero.m_nHP, hero.m_nMaxHP);
}

/// The order is none that his troop can follow; the mission waits for the fight.
TEST_F(Throng, AHeroWhomAMissionSendsSomewhereStillMeetsHisEnemies)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 1000, 1000).bEnable = false;
    Start();
    Troop("Player").MoveToArea(9000, 9000);
    Troop("Hillmen").SetEnable(true);
    Run(60);
    EXPECT_TRUE(Troop("Player").HasMeleeTargets());
}

/// He saw the wall behind his goal, and ran round that for ever.
TEST_F(Throng, AManReachesAPlaceCloseBeforeAWall)
{
    for (int x = 100; x < 140; ++x)
        m_Map.m_vecAttrCell[size_t(120) * m_Map.m_nAttrWidth + x] = GROUND_BLOCKED;
    AddMan("Scout", SPEARMAN, FRIENDS, 12000, 11000);
    Start();
    g_QMGameData.bUnitAI = false;
    CQmGameObject& man = *ToUnit(Troop("Scout").GetUnit(0));
    for (const vector2& goal : {vector2(12050, 11996), vector2(23996, 11050)})
        for (const float fAside : {-300.0f, -80.0f, 0.0f, 130.0f}) {
            Troop("Scout").m_Pos = {goal.x, 0, goal.y};
            man.m_Cross.SetPosition(goal.x - 400, 0, goal.y - 300 + fAside);
            man.PlaceOnWorld(goal.x - 400, goal.y - 300 + fAside);
            for (int i = 0; i < 20; ++i) {
                man.MoveTo(goal.x, goal.y, -1, ANI_RUN, 0);
                Run(15);
            }
            EXPECT_LT(std::hypot(man.m_Cross.m_Position.x - goal.x, man.m_Cross.m_Position.z - goal.y), 20) << goal.x << ' ' << fAside;
        }
    g_QMGameData.bUnitAI = true;
}

TEST_F(Throng, TheDeadEngageNobody)
{
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5000);
    AddTroop("Hillmen", RAIDER, ENEMIES, 5000, 9000);
    Start();
    const CSmartPtr hTarget = Troop("Company").GetUnit(0);
    for (int i = 0; i < 3; ++i)
        SetEngaged(*ToUnit(Troop("Hillmen").GetUnit(i)), hTarget, true);
    EXPECT_EQ(GetEngagedCount(hTarget), 3);
    CQmGameObject& fallen = *ToUnit(Troop("Hillmen").GetUnit(1));
    fallen.StartRagdoll();   // its AI runs no more, and never takes leave
    fallen.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
    EXPECT_EQ(GetEngagedCount(hTarget), 2);
}

TEST_F(Throng, ThrownMenKeepTheirMouthsShut)
{
    AddMan("Hillman", RAIDER, ENEMIES, 5000, 5000);
    Start();
    CQmGameObject& thrown = *ToUnit(Troop("Hillman").GetUnit(0));
    const auto getPlace = [&](const char* szBone) {
        return *reinterpret_cast<const D3DXMATRIX*>(
            Kernel().SendObjectMessage(thrown.m_nObjectIndex, ANIMSG_GET_BONE_MATRIX_BY_NAME, reinterpret_cast<intptr_t>(szBone)));
    };
    const auto getJaw = [&] {   // beside the head
        D3DXMATRIX toHead = getPlace("Bip01 Head");
        D3DXMatrixInverse(&toHead, nullptr, &toHead);
        return getPlace("B_M_Root") * toHead;
    };
    Run(2);
    const D3DXMATRIX shut = getJaw();
    thrown.StartRagdoll();
    for (int i = 0; i < 10; ++i) {
        Run(15);
        const D3DXMATRIX jaw = getJaw();
        for (int n = 0; n < 12; ++n)
            EXPECT_NEAR(jaw.m[n / 3][n % 3], shut.m[n / 3][n % 3], 0.02f) << i;
    }
    EXPECT_LT(getPlace("Bip01 Head")._42, 60) << "he fell";
}

TEST_F(Throng, HorsesNeitherKeepATroopAliveNorStayWhereMenFight)
{
    constexpr float fMelee = 500;
    AddTroop("Riders", RIDER, FRIENDS, 5000, 5000).nHorse[0] = HORSE;
    AddTroop("Company", SPEARMAN, FRIENDS, 5000, 5200);
    AddTroop("Hillmen", RAIDER, ENEMIES, 5000, 5400);
    Start();
    CQmTroopObject& riders = Troop("Riders");
    CQmGameObject& horse = *ToUnit(riders.GetUnit(1));
    ASSERT_EQ(horse.m_nUnitKind, UNIT_HORSE);
    for (const CSmartPtr& hUnit : riders.m_UnitList)
        if (CQmGameObject& unit = *ToUnit(hUnit); unit.m_nUnitKind != UNIT_HORSE) {
            unit.Dismount();
            unit.ApplyDamage(CQmGameObject::DEADLY_ATTACK);
        }
    EXPECT_EQ(riders.GetLiveUnitCount(), 0);
    EXPECT_EQ(riders.GetHPPercent(), 0);
    Run(600);
    EXPECT_TRUE(riders.IsEliminated());
    for (const CSmartPtr& hMan : Troop("Hillmen").m_UnitList) {
        const D3DXVECTOR3 way = ToUnit(hMan)->m_Cross.GetPosition() - horse.m_Cross.GetPosition();
        EXPECT_GT(std::hypot(way.x, way.z), fMelee * 0.8f);
    }
}
