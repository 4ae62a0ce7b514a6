#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInterfaceManager.h"
#include "QmProp.h"
#include "QmWorld.h"
#include "TwLanguage.h"
#include "d3d9window.h"
#include "testing/linkfiles.h"
#include "testing/testfolder.h"
#include "twdebugconsole.h"
#include "twdiagnostics.h"

/// The starter data in a folder of the test's own, where files are missing or damaged before the game starts.
class DataFiles : public TestFolder
{
protected:
    DataFiles()
    {
        char szDirectory[MAX_PATH];
        GetCurrentDirectoryA(MAX_PATH, szDirectory);
        m_OldDirectory = szDirectory;
        LinkFiles(RUN_DIR "/data", Linux("data"));
        for (const char* szCompiled : {"data/Menu/TwUiClassID.txtb", "data/prop/Crate_BR.bin"})   // which a game left there
            std::filesystem::remove(Linux(szCompiled));
        SetCurrentDirectoryA(ToDrivePath(m_Folder).c_str());
        TwResetAsserts();
    }
    ~DataFiles() override { SetCurrentDirectoryA(m_OldDirectory.c_str()); }

    void Remove(const std::string& file) const { ASSERT_TRUE(std::filesystem::remove(Linux("data/" + file))) << file; }

    /// Half of it is lost, and what is left begins wrongly.
    void Damage(const std::string& file) const
    {
        const std::string content = Read("data/" + file);
        Remove(file);
        Write("data/" + file, "#%&(" + content.substr(4, content.size() / 2));
    }

    /// Starts the game and Greyford, breaks a crate, throws a meteor, draws the first moments and pauses. Returns what was printed on the terminal.
    std::string Play(int nUpdates = 60)
    {
        const HWND hWindow = reinterpret_cast<HWND>(1);
        testing::internal::CaptureStderr();
        {
            const CQmGame game(hWindow, false);
            SetGameState(GAME_STATE_STAGE_START, intptr_t("Greyford.twmap"));
            for (int i = 0; i < nUpdates; ++i)
                UpdateGame();
            if (CQmProp* pCrate = CQmWorld::GetInstance()->m_bLoaded ? CQmWorld::GetInstance()->FindProp("Crate1") : nullptr)
                pCrate->AddForce({0, 0, 5});
            if (CQmWorld::GetInstance()->m_bLoaded) {
                const bool bDusk = CQmWorld::GetInstance()->SetFog(2, 1);
                EXPECT_NE(bDusk, CQmWorld::GetInstance()->LacksLightSets()) << "the file alone is named";
                const float fSize = 1;
                const int nMeteor = g_pFXManager->Create(FX_METEOR);
                g_pFXManager->SendFXMessage(nMeteor, FXMSG_INIT, intptr_t(&fSize));
                g_pFXManager->SendFXMessage(nMeteor, FXMSG_PLAY);
            }
            RenderGame();
            m_nState = g_QMGameData.nGameState;
            m_bConsole = CTwDebugConsole::GetInstance()->IsVisible();
            if (m_nState == GAME_STATE_PLAY) {
                SetPause(true);
                UpdateGame();
                UpdateGame();
                RenderGame();
            }
        }
        D3DReleaseWindow(hWindow);
        return testing::internal::GetCapturedStderr();
    }

    static bool IsNamed(const std::string& told, const std::string& file)
    {
        return told.find(file.substr(file.rfind('/') + 1)) != std::string::npos;
    }

    static constexpr const char* SOME_FILES[] = {"AI/Troop/Greyford.vxs",
                                                 "AI/Unit/Spearman_Default.ai",
                                                 "FX/fire.tfx",
                                                 "Material/Foliage.fx",
                                                 "as/RAIDER.info",
                                                 "as/SLINGER.as",
                                                 "char/Kite/Kite.ta",
                                                 "char/Soldier/Captain.dds",
                                                 "char/Soldier/Shield.tm",
                                                 "map/Greyford.twtrg",
                                                 "particle/fall.tpf",
                                                 "prop/Crate_BR.txt",
                                                 "prop/PropAttr.twattr",
                                                 "set/Dusk.light",
                                                 "sky/sky.skin"};

    int m_nState = -1;   // of the game, at the end of Play
    bool m_bConsole = false;

private:
    std::string m_OldDirectory;
};

TEST_F(DataFiles, ThatAreWholeNeedNoWords)
{
    EXPECT_EQ(Play(), "");
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    EXPECT_FALSE(m_bConsole);
}

TEST_F(DataFiles, OfWhichAllWordsAreMadeAreNamedByTheOpenConsole)
{
    for (const std::string file : {"Interface/Font/Font_0_ENG.dds", "Interface/Font/Font_0_ENG.txt", "Material/UIBase.fx"}) {
        const std::string content = Read("data/" + file);
        Remove(file);
        if (file.ends_with(".txt"))
            Write("data/" + file, std::string(content).replace(content.find("13"), 2, "0"));   // a letter without width
        TwResetAsserts();
        const std::string told = Play();
        EXPECT_TRUE(IsNamed(told, file));
        EXPECT_NE(told.find("F2 closes"), std::string::npos) << told;   // else the menus get no keys
        EXPECT_EQ(m_nState, GAME_STATE_PLAY);
        EXPECT_TRUE(m_bConsole) << file;
        Write("data/" + file, content);
    }
}

TEST_F(DataFiles, ThatAreMissingAreNamedAndTheBattleGoesOn)
{
    for (const char* szFile : SOME_FILES)
        Remove(szFile);
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    for (const char* szFile : SOME_FILES)
        EXPECT_TRUE(IsNamed(told, szFile)) << szFile;
    const std::string script = "AI/Unit/Spearman_Default.ai\n";   // of many men
    EXPECT_EQ(told.find(script), told.rfind(script));
}

TEST_F(DataFiles, ThatManyNeedAreNamedOnceAndHaltNothing)
{
    const struct
    {
        std::string file;
        const char* szContent;   // null: missing
    } files[] = {{"AI/Troop/Greyford.vxs", "AIDef Id 1 Name \"Hold\""},
                 {"AI/Unit/Function/HoldPlace.ai_func", ""},
                 {"FX/smokePuff.dds", nullptr},
                 {"Interface/Font/Font_Special.txt", "\"box\" 0 0 36 36\n\"btn_"},
                 {"Interface/TestInterface.dds", nullptr},
                 {"Material/Behind.fxh", "#define SCENE_SAMPLER(Name, Map) samp"},
                 {"Material/Sky.fx", ""},
                 {"Material/Water.fx", nullptr},
                 {"Menu/TwUiClassID.txt", nullptr},
                 {"Menu/UiPause.uit", ""},
                 {"ParticleList.txt", nullptr},
                 {"char/Soldier/Shield.tm", nullptr},
                 {"char/Soldier/SpearmanC.dds", nullptr},
                 {"char/Soldier/Spearman_Ragdoll.txt", ""},
                 {"char/Warden/Warden_Ragdoll.txt", "7"},
                 {"default.cam", nullptr},
                 {"prop/RockA.dds", nullptr},
                 {"text/ENG/TwUiFontAttr_ENG.txt", "ID = 1, Name = \"FA_NORMAL\", EDIT = 1\nAttr = \"@(reset)@(coxor=9,9,9,9)\""}};
    for (const auto& [file, szContent] : files) {
        Remove(file);
        if (szContent)
            Write("data/" + file, szContent);
    }
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    for (const auto& [file, szContent] : files) {
        const std::string name = file.substr(file.rfind('/') + 1);
        EXPECT_NE(told.find(name), std::string::npos) << name;
        EXPECT_EQ(told.find(name), told.rfind(name)) << name;
    }
    EXPECT_EQ(told.find("No Support"), std::string::npos) << told;           // a report that halts the picture asks for a copy of it
    EXPECT_EQ(told.find("the troop AI"), std::string::npos) << told;         // which the damaged script would hold
    EXPECT_EQ(told.find("Captain_Default.ai"), std::string::npos) << told;   // which calls the function
}

TEST_F(DataFiles, WhatADamagedFileLacksGoesWithoutSaying)
{
    for (const char* szFile : {"AI/Unit/Function/HoldPlace.ai_func", "FxList.txt", "Interface/TestPortraitUV.txt", "default.cam",
                               "prop/Crate.tm", "text/ENG/UserTextTable0000_ENG.txt"})
        Damage(szFile);
    const std::string told = Play(600);
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    for (const char* szFollowing : {"which this map doesn't have", "has no effect", "Captain_Default.ai"})
        EXPECT_EQ(told.find(szFollowing), std::string::npos) << told;
}

TEST_F(DataFiles, ADamagedHeaderIsNamedInPlaceOfTheScriptsThatNeedIt)
{
    Remove("AIDef.h");
    Write("data/AIDef.h", "enum ACTION { DO_NOTHING,");
    const std::string header = Read("data/TroopAIDef.h");
    for (const std::string& damaged : {Read("data/PartsTable.txt"), header.substr(0, header.find("TAI_KEEP"))}) {   // these are notes
        Remove("TroopAIDef.h");
        Write("data/TroopAIDef.h", damaged);
        TwResetAsserts();
        Play();
        EXPECT_TRUE(TwHasToldFiles("aidef.h"));
        EXPECT_FALSE(TwHasToldFiles("captain_default.ai"));
        EXPECT_TRUE(TwHasToldFiles("troopaidef.h"));
        EXPECT_FALSE(TwHasToldFiles("greyford.vxs")) << damaged;
    }
}

TEST_F(DataFiles, OfNothingButZerosOrOfAnotherKindAreNamed)
{
    const std::string lost[] = {"FX/blaze.tpf", "particle/fire.tpf", "prop/Bridge_cl.tm", "prop/PropAttr.twattr", "set/Day.light"};
    const struct
    {
        std::string file, content;
    } foreign[] = {{"FX/flag.tm", "prop/RockA.dds"}, {"PhysicsSetting.txt", "prop/RockA.dds"}, {"particle/orb.tpf", "prop/RockA.tm"}};
    for (const std::string& file : lost) {
        const size_t nSize = Read("data/" + file).size();
        Remove(file);
        Write("data/" + file, std::string(nSize, 0));
    }
    for (const auto& [file, content] : foreign) {
        Remove(file);
        Write("data/" + file, Read("data/" + content));
    }
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    for (const std::string& file : lost)
        EXPECT_TRUE(IsNamed(told, file)) << file;
    for (const auto& [file, content] : foreign)
        EXPECT_TRUE(IsNamed(told, file)) << file;
    EXPECT_EQ(told.find(".tfx"), std::string::npos) << told;   // the effects are whole
    EXPECT_EQ(told.find("prop manager"), std::string::npos) << told;   // which allows the bridge
}

TEST_F(DataFiles, ThatBeginLikeAnEmptyListOfTheirKindAreNamed)
{
    const struct
    {
        std::string file, content;
    } files[] = {{"char/Horse/Horse2.skin", "sox/chardata.sox"},
                 {"default.cam", "prop/RockA.skin"},
                 {"prop/PropAttr.twattr", "as/KITE.as"},
                 {"prop/SkinList.dat", "as/KITE.as"},
                 {"set/LightSet.txt", "Interface/TestPortraitUV.txt"}};
    for (const auto& [file, content] : files) {
        Remove(file);
        Write("data/" + file, Read("data/" + content));
    }
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    for (const auto& [file, content] : files)
        EXPECT_TRUE(IsNamed(told, file)) << file;
}

TEST_F(DataFiles, OfTextsAreNamedInLanguagesThatTheGameHas)
{
    Remove("text/ENG/DefaultTextTable0000_ENG.txt");
    const HWND hWindow = reinterpret_cast<HWND>(1);
    {
        const CQmGame game(hWindow, false);
        EXPECT_FALSE(CQmInterfaceManager::GetInstance()->ChooseLanguage(TwLANGUAGE_GER));
        EXPECT_FALSE(TwHasToldFiles());
        EXPECT_FALSE(CQmInterfaceManager::GetInstance()->ChooseLanguage(TwLANGUAGE_ENG));
        EXPECT_TRUE(TwHasToldFiles("DefaultTextTable0000_ENG"));
    }
    D3DReleaseWindow(hWindow);
}

TEST_F(DataFiles, ALanguageWhoseTextsAreEmptyIsRefused)
{
    Remove("text/JPN/DefaultTextTable0000_JPN.txt");
    Write("data/text/JPN/DefaultTextTable0000_JPN.txt", "");
    const HWND hWindow = reinterpret_cast<HWND>(1);
    {
        const CQmGame game(hWindow, false);
        EXPECT_FALSE(CQmInterfaceManager::GetInstance()->ChooseLanguage(TwLANGUAGE_JPN));
        EXPECT_TRUE(CQmInterfaceManager::GetInstance()->ChooseLanguage(TwLANGUAGE_ENG));
    }
    D3DReleaseWindow(hWindow);
}

TEST_F(DataFiles, ACrateWithoutPiecesBreaksAllTheSame)
{
    Remove("prop/Crate_BR.txt");
    const std::string told = Play();
    EXPECT_TRUE(IsNamed(told, "prop/Crate_BR.txt")) << told;
    EXPECT_EQ(told.find("Assert"), std::string::npos) << told;
}

TEST_F(DataFiles, AMeteorWithoutItsRockBurnsAllTheSame)
{
    for (int i = 0; i < 10; ++i)   // of which it draws one
        Remove("FX/METEOR_MDL." + std::to_string(i) + ".skin");
    const std::string told = Play();
    EXPECT_TRUE(IsNamed(told, "FX/METEOR_MDL.")) << told;
    EXPECT_EQ(told.find("Assert"), std::string::npos) << told;
}

TEST_F(DataFiles, OfPropsThatAreDamagedHaltNothing)
{
    const std::string files[] = {"BillboardGrassInfo.bif", "prop/PropAttr.twattr", "prop/SkinList.dat"};
    for (const std::string& file : files)
        Write("data/" + file, "7");
    const std::string told = Play();
    for (const std::string& file : files)
        EXPECT_TRUE(IsNamed(told, file)) << file;
    EXPECT_EQ(told.find("Assert"), std::string::npos) << told;
}

TEST_F(DataFiles, ThatAreDamagedAreNamedAndTheBattleGoesOn)
{
    for (const char* szFile : SOME_FILES)
        Damage(szFile);
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_PLAY);
    for (const char* szFile : SOME_FILES)
        EXPECT_TRUE(IsNamed(told, szFile)) << szFile;
    EXPECT_EQ(told.find("so this battle has no end"), std::string::npos) << "its triggers have been named";
}

TEST_F(DataFiles, WithoutKindsOfUnitsTheMenuComesBackAndNoTroopIsBlamed)
{
    Damage("sox/chardata.sox");
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_MENU);
    EXPECT_TRUE(IsNamed(told, "sox/chardata.sox"));
    EXPECT_EQ(told.find("Vanguard"), std::string::npos) << told;
}

TEST_F(DataFiles, WithoutAMapTheMenuComesBack)
{
    Damage("map/Greyford.twmap");
    Damage("sox/chardata.sox");
    const std::string told = Play();
    EXPECT_EQ(m_nState, GAME_STATE_MENU);
    EXPECT_TRUE(IsNamed(told, "map/Greyford.twmap"));
    EXPECT_TRUE(IsNamed(told, "sox/chardata.sox"));
}
