#include "QmFXManager.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmGateProp.h"
#include "QmHeroObject.h"
#include "QmInput.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "battlefield.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "winkeys.h"

#include <algorithm>
#include <bit>
#include <random>

/// Greyford, played by the same hand, with all that physics moves.
class SameBattle : public Battlefield
{
protected:
#ifdef __SANITIZE_ADDRESS__
    static constexpr int UPDATES = 2000;   // ten times slower
#else
    static constexpr int UPDATES = 6000;
#endif
    static constexpr int UPDATES_PER_LOOK = 250;

    SameBattle()
    {
        SetInputActive(true);
        g_QMGameData.bGod = true;
        for (const char* szFile : {"Greyford.twmap", "Greyford.twtrg"})
            std::filesystem::copy(std::string(RUN_DIR "/data/map/") + szFile, Linux(std::string("data/map/") + szFile));
    }
    ~SameBattle() override
    {
        g_QMGameData.bGod = false;
        SetInputActive(false);
    }

    /// The battle as it stands now and then, while one frame in so many is drawn; 0: none.
    std::vector<std::string> Play(int nUpdatesPerFrame)
    {
        constexpr int nSeed = 7;
        std::vector<std::string> looks;
        m_Hand.seed(nSeed);
        SetRandomSeed(nSeed);
        SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
        for (int i = 0; i < UPDATES; ++i) {
            MoveHand(i);
            UpdateGame();
            if (i == 0)
                m_hBoulder = FindBoulder();
            Interfere(i);
            RenderGame(nUpdatesPerFrame == 0 || i % nUpdatesPerFrame != 0);
            if ((i + 1) % UPDATES_PER_LOOK == 0)
                looks.push_back(GetBattle() + GetBodies());
        }
        return looks;
    }

    static CQmWorld& World() { return *CQmWorld::GetInstance(); }
    static CQmGrabHeroObject& Hero() { return *static_cast<CQmGrabHeroObject*>(ToUnit(World().GetPlayerHandle(0))); }

    static CQmProp* FindBoulder()
    {
        const auto& props = World().m_pPropManager->GetActiveProps();
        return std::find_if(props.begin(), props.end(), [](const auto& prop) { return prop->IsDynamic(); })->get();
    }

    void MoveHand(int nUpdate)
    {
        constexpr int nUpdatesPerKey = 20;
        const std::string keys = "WWWWASDJJJIKKLCEU";
        if (nUpdate % nUpdatesPerKey == 0)
            SetKeyDown(m_nKey = keys[m_Hand() % keys.size()], true);
        else if (nUpdate % nUpdatesPerKey == nUpdatesPerKey - 1)
            SetKeyDown(m_nKey, false);
    }

    /// What keys alone would need too long for.
    void Interfere(int nUpdate)
    {
        const D3DXVECTOR3 hero = Hero().m_Cross.GetPosition();
        switch (nUpdate) {
        case 300:
            World().FindProp("Crate1")->AddForce({4, 3, 1});
            m_hBoulder->AddForce({9, 0, -4});
            break;
        case 600:
            static_cast<CQmGateProp*>(World().FindProp("Gate"))->Open();
            break;
        case 1200:
            if (const D3DXVECTOR4& horse = ToUnit(Troop("Horses").GetUnit(0))->m_Cross.m_Position; !Hero().IsMounted())
                Hero().PlaceOnWorld(horse.x + 80, horse.z);
            Hero().ProcessMessage(BUTTON_CONFIRM, 0, 0, 0);
            m_bRode = Hero().IsMounted();
            break;
        case 1800:
            Hero().ProcessMessage(BUTTON_CONFIRM, 0, 0, 0);
            m_hBoulder->AddForce({-12, 2, 3});
            break;
        case 2400:   // throws one of the enemies off
            if (CQmGameObject* pRaider = ToUnit(Troop("Vanguard").GetUnit(0))) {
                pRaider->PlaceOnWorld(hero.x + 100, hero.z);
                Hero().OnHitTarget(pRaider->GetHandle());
            }
            break;
        case 3000:
            World().StartAbility(0, World().GetPlayerHandle(0));
            break;
        case 3600:   // falls onto the crates
            Troop("Kites").SetEnable(true);
            ToUnit(Troop("Kites").GetUnit(0))->PlaceOnWorld(13030, 2980);
            ToUnit(Troop("Kites").GetUnit(0))->m_Cross.m_Position.y += 1500;
            ToUnit(Troop("Kites").GetUnit(0))->ApplyDamage(-1);
            break;
        case 4800:
            static_cast<CQmGateProp*>(World().FindProp("Gate"))->Close();
            m_hBoulder->AddForce({6, 0, 12});
            break;
        }
    }

    /// What physics moves, and what it broke.
    static std::string GetBodies()
    {
        std::string bodies;
        for (const auto& prop : World().m_pPropManager->GetActiveProps()) {
            char szLine[64];
            snprintf(szLine, sizeof szLine, "prop %08X %08X %08X %d\n", std::bit_cast<unsigned>(prop->m_vPos.x),
                     std::bit_cast<unsigned>(prop->m_vPos.y), std::bit_cast<unsigned>(prop->m_vPos.z), prop->IsBroken());
            bodies += szLine;
        }
        CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([&](CQmBaseObject& object) {
            const auto* pUnit = dynamic_cast<CQmGameObject*>(&object);
            if (!pUnit || pUnit->m_nRagdollState == 0)
                return;
            D3DXVECTOR3 place(0, 0, 0);
            Kernel().SendObjectMessage(pUnit->m_nObjectIndex, ANIMSG_GET_RAGDOLL_STATE, intptr_t(&place));
            char szLine[64];
            snprintf(szLine, sizeof szLine, "body %08X %08X %08X\n", std::bit_cast<unsigned>(place.x), std::bit_cast<unsigned>(place.y),
                     std::bit_cast<unsigned>(place.z));
            bodies += szLine;
        });
        return bodies;
    }

    bool m_bRode = false;

private:
    std::mt19937 m_Hand;
    int m_nKey = 'W';
    CQmProp* m_hBoulder = nullptr;
};

TEST_F(SameBattle, WhateverFramesAreDrawn)
{
    Kernel().ResetDevice(Window(), 160, 90, true, false);   // small pictures do
    const std::vector<std::string> battle = Play(0);
    EXPECT_TRUE(m_bRode);
    EXPECT_TRUE(World().FindProp("Crate1")->IsBroken());
    for (const int nUpdatesPerFrame : {3, 9}) {
        const std::vector<std::string> again = Play(nUpdatesPerFrame);
        for (size_t i = 0; i < battle.size(); ++i)
            ASSERT_EQ(again[i], battle[i]) << "one frame in " << nUpdatesPerFrame << ", update " << (i + 1) * UPDATES_PER_LOOK;
    }
}
