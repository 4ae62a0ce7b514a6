// players_bench PLAYER SEED [SECONDS]: a whole battle of Greyford without drawing, and how it ends. PLAYER: 0 idle, 1 a beginner, 2 a
// good one, 3 a bystander, 4 who only cuts lightly, 5 only heavily, 6 who runs ahead of his men. With SECONDS also how the troops stand
// each time these have passed. Started in run/.
#include "../tests/keyplayer.h"
#include "QmCameraObject.h"
#include "QmFXManager.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmUtility.h"
#include "d3d9window.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr int DECIDED = 4;   // the stage of the battle after the last phase

/// How a phase of the battle looks to who stands in it.
class Phase
{
public:
    void Watch()
    {
        const CQmGameObject& hero = *KeyPlayer::GetHero();
        constexpr int nPeriod = 15;
        constexpr float fBeside = 400;
        ++m_nUpdates;
        bool bSeesEnemy = false, bSeesBlow = false;
        for (CQmGameObject* pUnit : FindNear(hero, fBeside)) {
            const int nType = pUnit->GetCurAniType();
            const bool bBusy = nType >= 6 && nType <= 14;   // strikes, is struck, or gets up
            bSeesEnemy |= pUnit->m_nForce != hero.m_nForce;
            bSeesBlow |= bBusy;
        }
        const bool bPeace = bSeesEnemy && !bSeesBlow && !hero.IsMounted();
        m_nHidden = IsHidden(hero) ? m_nHidden + 1 : 0;
        m_nLongestHidden = std::max(m_nLongestHidden, m_nHidden);
        m_nPeace = bPeace ? m_nPeace + 1 : 0;
        m_nLongestPeace = std::max(m_nLongestPeace, m_nPeace);
        if (m_nUpdates % nPeriod == 0)
            CountCrowded();
    }

    void Print(int nStage) const
    {
        if (m_nCounts > 0)
            std::printf("  phase %d: %.1f min, inside each other %.1f on average, at most %d; enemies beside him left him alone for %.1f s "
                        "at most, others hid him for %.1f s\n",
                        nStage, m_nUpdates / 3600.0, double(m_nCrowded) / m_nCounts, m_nMostCrowded, m_nLongestPeace / 60.0,
                        m_nLongestHidden / 60.0);
    }

private:
    /// Living men and horses; a man and his horse are one.
    static std::vector<CQmGameObject*> FindNear(const CQmGameObject& unit, float fDistance)
    {
        static std::vector<CSmartPtr> found;
        found.clear();
        const D3DXVECTOR3 here = unit.m_Cross.GetPosition();
        CQmWorld::GetInstance()->GetUnitsInRange(here, fDistance, found);
        std::vector<CQmGameObject*> near;
        for (const CSmartPtr& hUnit : found) {
            CQmGameObject* pUnit = ToUnit(hUnit);
            const D3DXVECTOR3 there = pUnit->m_Cross.GetPosition();
            if (pUnit != &unit && !pUnit->IsDead() && pUnit->m_bEnable && !pUnit->IsMounted() && pUnit->m_nUnitKind != UNIT_FLYING &&
                std::hypot(there.x - here.x, there.z - here.z) < fDistance)
                near.push_back(pUnit);
        }
        return near;
    }

    /// Whether the player sees neither his head nor his chest for those who stand before him.
    static bool IsHidden(const CQmGameObject& hero)
    {
        constexpr float fReach = 700, fHalfWidth = 25;
        const CQmCameraObject& camera = *CQmCameraObject::GetCamera(0);
        static std::vector<CSmartPtr> found;
        found.clear();
        if (!hero.IsMounted() && !camera.IsEventControlled())
            CQmWorld::GetInstance()->GetUnitsInRange(hero.m_Cross.GetPosition(), fReach, found);
        const auto isCovered = [&](float fHeight) {
            const D3DXVECTOR3 place = hero.m_Cross.GetPosition() + D3DXVECTOR3(0, fHeight, 0), way = camera.m_Cross.GetPosition() - place;
            const float fLength = std::hypot(way.x, way.z);
            return std::any_of(found.begin(), found.end(), [&](const CSmartPtr& hUnit) {
                CQmGameObject& unit = *ToUnit(hUnit);
                const D3DXVECTOR3 there = unit.m_Cross.GetPosition() - place;
                const float fBefore = (there.x * way.x + there.z * way.z) / fLength, fView = way.y * fBefore / fLength;
                return &unit != &hero && !unit.IsDead() && fBefore > fHalfWidth && fView > there.y && fView < there.y + unit.m_vBoxSize.y &&
                       std::abs(there.x * way.z - there.z * way.x) / fLength < fHalfWidth;
            });
        };
        return isCovered(165) && isCovered(120);
    }

    void CountCrowded()
    {
        constexpr float fInside = 45;   // of bodies of 70
        int nCrowded = 0;
        for (int i = 0; i < CQmWorld::GetInstance()->GetTroopCount(); ++i) {
            const CQmTroopObject& troop = *ToTroop(CQmWorld::GetInstance()->GetTroop(i));
            for (int n = 0; n < troop.GetUnitCount() && !troop.IsCrew(); ++n) {
                CQmGameObject& unit = *ToUnit(troop.GetUnit(n));
                nCrowded += !unit.IsDead() && unit.m_bEnable && !unit.IsMounted() && unit.m_nUnitKind != UNIT_FLYING &&
                            !FindNear(unit, fInside).empty();
            }
        }
        m_nCrowded += nCrowded;
        m_nMostCrowded = std::max(m_nMostCrowded, nCrowded);
        ++m_nCounts;
    }

    int m_nUpdates = 0, m_nPeace = 0, m_nLongestPeace = 0;
    int m_nHidden = 0, m_nLongestHidden = 0;
    int m_nCounts = 0, m_nCrowded = 0, m_nMostCrowded = 0;
};

}

static void PrintTroops()
{
    std::printf("%d s, hero %d HP, %d kills, %s\n", GetFrameCount() / UPDATES_PER_SECOND, KeyPlayer::GetHero()->m_nHP,
                KeyPlayer::GetHero()->m_nKillCount, KeyPlayer::GetHero()->IsMounted() ? "rides" : "on foot");
    for (int i = 0; i < CQmWorld::GetInstance()->GetTroopCount(); ++i) {
        const CQmTroopObject& troop = *ToTroop(CQmWorld::GetInstance()->GetTroop(i));
        if (!troop.IsCrew())
            std::printf("  %-14s %2d alive %3d %% at %5.0f %5.0f state %d melee %d%s\n", troop.m_szName, troop.GetLiveUnitCount(),
                        troop.GetHPPercent(), troop.m_Pos.x, troop.m_Pos.z, troop.m_State.nState, troop.GetMeleeCount(),
                        troop.m_bEnable ? "" : " waits");
    }
}

int main(int argc, char** argv)
{
    constexpr int nLongest = 20 * 60 * UPDATES_PER_SECOND;
    if (argc < 3)
        return 1;
    const int nSkill = std::atoi(argv[1]), nSeed = std::atoi(argv[2]), nLog = argc > 3 ? std::atoi(argv[3]) * UPDATES_PER_SECOND : 0;
    D3DSetWindowHost(nullptr);
    const CQmGame game(reinterpret_cast<HWND>(1), false);
    g_QMGameData.nGameState = GAME_STATE_MENU;
    SetInputActive(true);
    SetRandomSeed(nSeed);
    SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
    UpdateGame();
    KeyPlayer player(KeyPlayer::Skill(nSkill), nSeed);
    Phase phases[DECIDED + 1];
    const int& nResult = CQmWorld::GetInstance()->m_nMissionResult;
    while (nResult == MISSION_RUNS && GetFrameCount() < nLongest) {
        player.Update();
        UpdateGame();
        phases[std::clamp(CQmWorld::GetInstance()->GetVariable(0), 0, DECIDED)].Watch();
        if (nLog && GetFrameCount() % nLog == 0)
            PrintTroops();
    }
    const CQmGameObject& hero = *KeyPlayer::GetHero();
    const char* const szResult = nResult == MISSION_WON ? "won" : nResult == MISSION_LOST ? "lost" : "undecided";
    std::printf("player %d seed %d %s %.1f min, %d kills, %d bursts, %d abilities, first orbs after %d s, first struck after %d s, "
                "health %d %%, at worst %d %%\n",
                nSkill, nSeed, szResult, GetFrameCount() / 3600.0, hero.m_nKillCount, player.m_nBursts, player.m_nAbilities,
                player.m_nFirstOrbs / UPDATES_PER_SECOND, player.m_nFirstWound / UPDATES_PER_SECOND, hero.m_nHP * 100 / hero.m_nMaxHP,
                player.GetLeastHealth());
    for (int nStage = 1; nStage < DECIDED; ++nStage)
        phases[nStage].Print(nStage);
}
