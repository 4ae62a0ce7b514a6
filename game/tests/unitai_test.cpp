#include "QmCameraObject.h"
#include "QmGameObject.h"
#include "QmTroopAIScript.h"
#include "QmUnitAI.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "battlefield.h"

#include <algorithm>
#include <random>

class Scripts : public Battlefield
{
protected:
    static constexpr char INCLUDES[] = "#include \"AIDef.h\"\n#include \"AnimType.h\"\n";

    void StartWithSpearman()
    {
        AddTroop("Company", SPEARMAN, FRIENDS, 2000, 2000);
        Start();
        TakeConsole();   // that there are no triggers
    }

    /// The unit lives by the script from now on; false: it cannot.
    bool Load(const std::string& script)
    {
        const std::string name = "Test" + std::to_string(m_nScript++) + ".ai";   // each file is read once
        Write("data/AI/Unit/" + name, script);
        return GetAI().Load(name.c_str(), Troop("Company").GetUnit(0));
    }

    static CQmUnitAI& GetAI() { return *ToUnitAI(ToUnit(Troop("Company").GetUnit(0))->GetAIObject()); }

    /// Text with one mistake somewhere.
    static std::string Damage(std::string text, std::mt19937& random)
    {
        const size_t nPlace = random() % text.size(), nLength = random() % 40;
        if (random() % 2)
            text.erase(nPlace, nLength);
        else
            text[nPlace] = char(random());
        return text;
    }

private:
    int m_nScript = 0;
};

TEST_F(Scripts, OfTroopsGiveCommandsWithParameters)
{
    TROOP_AI_DEFINITIONS definitions;
    Write("data/AI/Troop/A.vxs", "#include \"TroopAIDef.h\"\n 5 \"skipped\" AIDef Id 3 Name \"Guards\" -899995 \"+\" 2 3000 Attack "
                                 "Attack: TAI_ATTACK \"+\" 2 3000 AIDefEnd AIDef Id 4 Name \"Cut\" -900484");
    EXPECT_FALSE(LoadTroopAIScript("A.vxs", definitions));
    ASSERT_EQ(definitions.size(), 1u);   // the file ends within the second one
    EXPECT_EQ(definitions[0]->nId, 3);
    EXPECT_EQ(definitions[0]->name, "Guards");
    std::string commands;
    for (const TROOP_AI_COMMAND& command : definitions[0]->commands) {
        commands += std::to_string(command.nKind) + ' ' + std::to_string(command.nCode);
        for (const CQmParamVariable& param : command.params)
            commands += ' ' + (param.m_nType == ScriptType::INT ? std::to_string(param.GetInt()) : param.GetString());
        commands += '\n';
    }
    EXPECT_EQ(commands, "0 -899995 + 2 3000 Attack\n2 -1 Attack\n1 -900499 + 2 3000\n");
    EXPECT_FALSE(LoadTroopAIScript("Missing.vxs", definitions));
    const struct
    {
        std::string command;
        bool bSound;
    } cases[] = {
        {"TAI_ATTACK \"+\" F_MELEE 3000", true}, {"TAI_ATTACK \"+\" F_MELLEE 3000", false}, {"TAI_KEEP", true}, {"TAI_KEPT", false}};
    for (const auto& c : cases) {
        Write("data/AI/Troop/A.vxs", "#include \"TroopAIDef.h\"\nAIDef Id 1 Name \"A\" " + c.command + " AIDefEnd");
        EXPECT_EQ(LoadTroopAIScript("A.vxs", definitions), c.bSound) << c.command;
    }
}

TEST_F(Scripts, OfUnitsDecideByTheirConditions)
{
    StartWithSpearman();
    const struct
    {
        const char* szCondition;
        bool bHolds;
    } cases[] = {
        {"", true},
        {"IF_SELF_ALIVE", true},
        {"IF_SELF_DEAD", false},
        {"IF_TARGET_ALIVE", false},
        {"IF_ENEMIES_NEAR 1000 0 OP_EQUAL", true},
        {"IF_COMPARE (5 + 2 * 3) 21 OP_EQUAL", true},   // from left to right
        {"IF_COMPARE 21 (5 + 2 * 3) OP_EQUAL", true},
        {"IF_COMPARE (\"range\" + 10) 15 OP_EQUAL", true},
        {"IF_COMPARE 2, 2.5, OP_BELOW", true},
        {"IF_COMPARE _GetUnitAttackAmount 2 OP_EQUAL", true},
        {"IF_COMPARE _GetUnitAttackAmount _GetUnitHorseAttackAmount OP_EQUAL", false},
        {"IF_VAR_INT \"large\" 16777217 OP_EQUAL", true},
        {"IF_VAR_BOOLEAN \"brave\" TRUE OP_EQUAL", true},
        {"IF_VAR_BOOLEAN \"brave\" FALSE OP_EQUAL", false},
        {"IF_VAR_INT \"number\" 7 OP_AT_LEAST", true},
        {"IF_VAR_INT \"number\" 7 OP_ABOVE", false},
        {"IF_VAR_INT \"nobody's\" 0 OP_EQUAL", false},
        {"IF_VAR_STRING \"word\" \"ford\" OP_EQUAL", true},
        {"IF_COMPARE \"number\" 7 OP_EQUAL", true},
        {"IF_TROOP_STATE 0 OP_EQUAL", true},
        {"IF_TROOP_FLAGS 2 OP_EQUAL", false},
        {"IF_PLACE_DISTANCE 10 OP_BELOW", true},
        {"IF_SELF_ANI 0 ANI_STAND 0 OP_EQUAL", true},
        {"IF_NOT_ANI -1 -1 0", false},
        {"IF_NO_MEMORY 3", true},
        {"IF_SELF_ALIVE IF_SELF_DEAD", false},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(Load(std::string(INCLUDES) +
                         "AI_GLOBAL_VARIABLE \"number\" 0 7 \"word\" 3 \"ford\" \"large\" 0 16777217 \"brave\" 6 TRUE \"range\" 7 5 6 "
                         "AI_GLOBAL_VARIABLE_END AI_ELEMENT AI_CON " +
                         c.szCondition +
                         " AI_CON_END AI_ACTION DO_PRINT \"yes\" AI_ACTION_END AI_ACTION_ELSE DO_PRINT \"no\" AI_ACTION_ELSE_END "
                         "AI_ELEMENT_END"))
            << c.szCondition << TakeConsole();
        TakeConsole();
        Run(GetAI().GetInterval());
        EXPECT_EQ(TakeConsole(), c.bHolds ? "yes\n" : "no\n") << c.szCondition;
    }
}

TEST_F(Scripts, OfUnitsFindTargetsAndRemember)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 2000, 3500);
    StartWithSpearman();
    ASSERT_TRUE(Load(std::string(INCLUDES) + R"(
AI_GLOBAL_VARIABLE "seen" 5 0 "count" 0 0 AI_GLOBAL_VARIABLE_END
AI_ELEMENT AI_SEARCH 1 400 AI_SEARCH_END AI_CON IF_TARGET_ENEMY AI_CON_END AI_ACTION DO_PRINT "near" AI_ACTION_END AI_ELEMENT_END
AI_ELEMENT AI_SEARCH 1 3000 768 AI_SEARCH_END
    AI_CON IF_TARGET_ENEMY IF_TARGET_DISTANCE 1000 OP_ABOVE AI_CON_END
    AI_ACTION DO_KEEP_TARGET "seen" DO_REMEMBER 5 DO_ENGAGE 1 DO_SET_INT "count" 3 DO_PRINT "found" AI_ACTION_END AI_ELEMENT_END
AI_ELEMENT AI_SEARCH 3 "seen" AI_SEARCH_END AI_CON IF_TARGET_CROWD 1 OP_EQUAL IF_MEMORY 5 AI_CON_END
    AI_ACTION DO_PRINT "engaged" DO_STOP_RUN AI_ACTION_END AI_ELEMENT_END
AI_ELEMENT AI_ACTION DO_PRINT "never" AI_ACTION_END AI_ELEMENT_END
)")) << TakeConsole();
    TakeConsole();
    Run(GetAI().GetInterval());
    EXPECT_EQ(TakeConsole(), "found\nengaged\n");

    // What it knew of a unit that is gone is forgotten.
    for (int i = 0; i < 4; ++i)
        ToUnit(Troop("Hillmen").GetUnit(i))->m_bDelete = true;
    Run(1);
    EXPECT_FALSE(GetAI().GetMemory().Get(5));
    Run(GetAI().GetInterval());
    EXPECT_EQ(TakeConsole(), "never\n");
}

TEST_F(Scripts, OfThoseWhoShootTakeAManOnATowerForAnEnemy)
{
    AddMan("Slinger", SLINGER, ENEMIES, 2000, 3500);
    const struct
    {
        int nUnit;
        const char* szPrinted;
    } cases[] = {{ARCHER, "enemy\n"}, {SPEARMAN, ""}};
    for (const auto& c : cases) {
        m_Map.m_vecTroop.resize(2);
        AddTroop("Company", c.nUnit, FRIENDS, 2000, 2000);
        Start();
        CQmGameObject& slinger = *ToUnit(Troop("Slinger").GetUnit(0));
        slinger.m_bGravity = false;
        slinger.m_Cross.m_Position.y = 1000;
        ASSERT_TRUE(Load(std::string(INCLUDES) + "AI_ELEMENT AI_SEARCH 1 3000 AI_SEARCH_END AI_CON IF_TARGET_ENEMY AI_CON_END "
                                                 "AI_ACTION DO_PRINT \"enemy\" AI_ACTION_END AI_ELEMENT_END"));
        TakeConsole();
        Run(GetAI().GetInterval());
        EXPECT_EQ(TakeConsole(), c.szPrinted) << c.nUnit;
    }
}

TEST_F(Scripts, OfUnitsNeverTakeTheUnitItselfAsItsTarget)
{
    StartWithSpearman();
    ToUnit(Troop("Company").GetUnit(0))->PlaceOnWorld(2000, 500);   // alone
    ASSERT_TRUE(Load(std::string(INCLUDES) + "AI_ELEMENT AI_SEARCH 1 300 AI_SEARCH_TICK 60 AI_SEARCH_END AI_CON IF_TARGET_ALIVE AI_CON_END "
                                             "AI_ACTION DO_PRINT \"found\" AI_ACTION_END AI_ELEMENT_END"));
    Run(300);
    EXPECT_EQ(TakeConsole(), "");
}

/// A kite used to hang in the air for ever before a single man: its draws fell on itself and on him in turn.
TEST_F(Scripts, OfUnitsDrawOneOfTheOthers)
{
    constexpr int nSeconds = 8, nThoughts = 2 * (nSeconds - 1);
    AddMan("Company", SPEARMAN, FRIENDS, 2000, 2000);
    AddMan("Hillman", RAIDER, ENEMIES, 2000, 3000);
    Start();
    TakeConsole();
    ASSERT_TRUE(Load(std::string(INCLUDES) + "AI_ELEMENT AI_SEARCH 1 1200 256 AI_SEARCH_TICK 60 AI_SEARCH_END AI_CON IF_TARGET_ENEMY "
                                             "AI_CON_END AI_ACTION DO_PRINT \"x\" AI_ACTION_END AI_ELEMENT_END"));
    Run(60 * nSeconds);
    const std::string console = TakeConsole();
    EXPECT_GE(std::count(console.begin(), console.end(), 'x'), nThoughts);
}

TEST_F(Scripts, OfUnitsCount)
{
    StartWithSpearman();
    ASSERT_TRUE(Load(std::string(INCLUDES) +
                     "AI_GLOBAL_VARIABLE \"runs\" 0 0 AI_GLOBAL_VARIABLE_END AI_ELEMENT AI_ACTION DO_SET_INT \"runs\" (\"runs\" + 1) "
                     "AI_ACTION_END AI_ELEMENT_END AI_ELEMENT AI_CON IF_VAR_INT \"runs\" 4 OP_EQUAL AI_CON_END AI_ACTION DO_PRINT \"4\" "
                     "AI_ACTION_END AI_ELEMENT_END"));
    Run(200);
    EXPECT_EQ(TakeConsole(), "4\n");
}

TEST_F(Scripts, OfUnitsCallFunctionsWithTheirParameters)
{
    StartWithSpearman();
    Write("data/AI/Unit/Function/Ask.ai_func",
          std::string(INCLUDES) +
              "AI_FUNCTION_PARAMETER nLeft 0 fRight 1 AI_FUNCTION_PARAMETER_END AI_ELEMENT AI_CON IF_COMPARE nLeft fRight "
              "OP_BELOW AI_CON_END AI_ACTION DO_PRINT \"less\" AI_ACTION_END AI_ACTION_ELSE DO_PRINT \"more\" "
              "AI_ACTION_ELSE_END AI_ELEMENT_END");
    ASSERT_TRUE(Load("#include_ai \"Function\\Ask.ai_func\"\nAI_ELEMENT AI_FUNC Ask 1 1.5 Ask 2 1.5 AI_FUNC_END AI_ELEMENT_END"))
        << TakeConsole();
    Run(GetAI().GetInterval());
    EXPECT_EQ(TakeConsole(), "less\nmore\n");

    // A text may be printed, or name a variable of the function.
    Write("data/AI/Unit/Function/Count.ai_func",
          std::string(INCLUDES) +
              "AI_FUNCTION_PARAMETER szWhat 3 AI_FUNCTION_PARAMETER_END AI_GLOBAL_VARIABLE \"foes\" 0 5 AI_GLOBAL_VARIABLE_END AI_ELEMENT "
              "AI_CON IF_VAR_INT szWhat 5 OP_EQUAL AI_CON_END AI_ACTION DO_PRINT szWhat DO_SET_INT szWhat 6 AI_ACTION_END "
              "AI_ACTION_ELSE DO_PRINT \"none\" AI_ACTION_ELSE_END AI_ELEMENT_END");
    ASSERT_TRUE(Load("#include_ai \"Function\\Count.ai_func\"\nAI_ELEMENT AI_FUNC Count \"foes\" Count \"friends\" Count \"foes\" "
                     "AI_FUNC_END AI_ELEMENT_END"))
        << TakeConsole();
    Run(GetAI().GetInterval());
    EXPECT_EQ(TakeConsole(), "foes\nnone\nnone\n");
}

TEST_F(Scripts, OfUnitsNameTheirMistakes)
{
    StartWithSpearman();
    Write("data/AI/Unit/Function/Needs2.ai_func", "AI_FUNCTION_PARAMETER a 0 b 0 AI_FUNCTION_PARAMETER_END");
    const struct
    {
        const char *szScript, *szError, *szEnd = "\n";
    } cases[] = {
        {"AI_ELEMENT\nAI_CON 30 AI_CON_END", "Integer: 30 at line 2 in file "},
        {"AI_ELEMENT AI_ACTION\n\n27 AI_ACTION_END", "Integer: 27 at line 3 in file "},
        {"AI_ELEMENT AI_CON 2 AI_CON_END AI_CON 6 ,, 1 AI_CON_END", "Operator: , at line 1 in file "},
        {"AI_ELEMENT AI_FUNC Nobody 1 AI_FUNC_END", "Variable: Nobody at line 1 in file "},
        {"include_ai 5", "Integer: 5 at line 1 in file "},
        {"AI_CON_END", "Keyword: AI_CON_END at line 1 in file "},
        {"AI_ELEMENT AI_CON", "unexpected end of file "},
        {"#include \"AIDef.h\"\nAI_ELEMENT AI_ACTION\nDO_ANI 1 2 3\nAI_ACTION_END", "Keyword: AI_ACTION_END at line 4 in file ",
         ": DO_ANI takes 4 values\n"},
        {"#include \"AIDef.h\"\n#include \"AnimType.h\"\nAI_ELEMENT AI_ACTION DO_FACE\nDO_WAIT 5 ATTR_BATTLE AI_ACTION_END",
         "Integer: 256 at line 4 in file ", ": DO_WAIT takes 1 value\n"},
        {"#include \"AIDef.h\"\nAI_ELEMENT AI_ACTION\nDO_WAIT\nDO_ANI 1 2 3 4 AI_ACTION_END", "Integer: ", ": DO_WAIT takes 1 value\n"},
        {"#include_ai \"Function\\Needs2.ai_func\"\nAI_ELEMENT AI_FUNC\nNeeds2 5\nNeeds2 5 6 AI_FUNC_END",
         "Variable: Needs2 at line 4 in file ", ": Needs2 takes 2 values\n"},
    };
    for (const auto& c : cases) {
        TakeConsole();
        EXPECT_FALSE(Load(c.szScript)) << c.szScript;
        const std::string message = TakeConsole();
        EXPECT_TRUE(message.starts_with(c.szError) && message.find(c.szEnd) != std::string::npos) << message;
    }
    TakeConsole();
    EXPECT_TRUE(Load("#include \"AIDef.h\"\nAI_ELEMENT AI_CON IF_VAR_INT \"late\" 0 OP_EQUAL AI_CON_END\n"
                     "AI_ACTION DO_SET_INT \"none\" 1 AI_ACTION_END AI_ELEMENT_END\n"
                     "AI_GLOBAL_VARIABLE \"late\" 0 0 AI_GLOBAL_VARIABLE_END"));
    EXPECT_TRUE(TakeConsole().ends_with(": AI_GLOBAL_VARIABLE has no \"none\"\n"));
    for (const char* szOpen : {"AI_ELEMENT AI_CON AI_CON_END\nAI_END", "AI_ELEMENT\nAI_ELEMENT AI_ELEMENT_END", "AI_ELEMENT"}) {
        EXPECT_TRUE(Load(szOpen));
        EXPECT_TRUE(TakeConsole().ends_with(": the AI_ELEMENT before has no AI_ELEMENT_END\n")) << szOpen;
    }
    EXPECT_TRUE(Load(""));
    EXPECT_TRUE(TakeConsole().ends_with(" is empty\n"));
    EXPECT_TRUE(Load("AI_ELEMENT AI_ELEMENT_END AI_END 5 nonsense"));
    EXPECT_EQ(TakeConsole(), "");
}

TEST_F(Scripts, SurviveDamage)
{
    AddTroop("Hillmen", RAIDER, ENEMIES, 2000, 2500);
    StartWithSpearman();
    Troop("Company").AddMeleeTarget(Troop("Hillmen").m_hSelf);
    std::mt19937 random(1);
    testing::internal::CaptureStderr();
    for (const char* szScript : {"Captain_Default.ai", "Horse_Default.ai", "Kite_Default.ai"}) {
        const std::string good = Read(std::string("data/AI/Unit/") + szScript);
        for (int i = 0; i < 150; ++i) {
            Load(Damage(good, random));
            Run(GetAI().GetInterval());
        }
    }
    const std::string good = Read("data/AI/Troop/Greyford.vxs");
    for (int i = 0; i < 300; ++i) {
        TROOP_AI_DEFINITIONS definitions;
        Write("data/AI/Troop/Damaged.vxs", Damage(good, random));
        LoadTroopAIScript("Damaged.vxs", definitions);
    }
    testing::internal::GetCapturedStderr();
    EXPECT_TRUE(CQmWorld::GetInstance()->m_bLoaded);
}

TEST_F(Scripts, WaitNoLongerFarFromTheCamera)
{
    constexpr int nWait = 150, nWaits = 40;
    AddTroop("Company", SPEARMAN, FRIENDS, 9000, 9000);
    Start();
    ASSERT_TRUE(Load(std::string(INCLUDES) + "AI_ELEMENT AI_ACTION DO_PRINT \"!\" DO_WAIT " + std::to_string(nWait) +
                     " AI_ACTION_END AI_ELEMENT_END"));
    TakeConsole();
    Run(nWait * nWaits);
    const std::string console = TakeConsole();
    EXPECT_NEAR(std::count(console.begin(), console.end(), '!'), nWaits, 2);
}

TEST_F(Scripts, WaitOnceForAllWhomTheyFound)
{
    constexpr int nWait = 60, nWaits = 10, nOthers = 3;
    StartWithSpearman();
    ASSERT_TRUE(Load(std::string(INCLUDES) +
                     "AI_ELEMENT AI_SEARCH 1 900 768 AI_SEARCH_TICK 60 AI_SEARCH_END AI_CON IF_TARGET_DEAD "
                     "AI_CON_END AI_ACTION_ELSE DO_PRINT \"!\" DO_WAIT " +
                     std::to_string(nWait) + " AI_ACTION_ELSE_END AI_ELEMENT_END"));
    TakeConsole();
    Run(nWait * nWaits);
    const std::string console = TakeConsole();
    EXPECT_NEAR(std::count(console.begin(), console.end(), '!'), nWaits * nOthers, nOthers);
}

TEST_F(Scripts, RunAsOftenNearTheSecondPlayer)
{
    StartWithSpearman();
    CQmGameObject& spearman = *ToUnit(Troop("Company").GetUnit(0));
    spearman.PlaceOnWorld(9000, 9000);
    Run(300);
    EXPECT_GT(spearman.m_nAIStep, 1);
    CQmWorld::GetInstance()->m_hCamera[1] = CreateGameObject<CQmCameraObject>(nullptr);
    CQmCameraObject::GetCamera(1)->Create(1, true, 1);
    CQmCameraObject::GetCamera(1)->SetTarget(spearman.GetHandle());
    Run(300);
    EXPECT_EQ(spearman.m_nAIStep, 1);
}

TEST_F(Scripts, RunAsOftenWhenTheCameraShakes)   // it does so by the clock
{
    StartWithSpearman();
    Run(60);
    const CQmGameObject& spearman = *ToUnit(Troop("Company").GetUnit(0));
    const int nStep = spearman.m_nAIStep;
    constexpr float fFarAway = 30000;
    CQmCameraObject::GetCamera(0)->Shake(100000, fFarAway, 1);
    for (int i = 0; i < 60; ++i) {
        Run(1);
        ASSERT_EQ(spearman.m_nAIStep, nStep) << i;
    }
}
