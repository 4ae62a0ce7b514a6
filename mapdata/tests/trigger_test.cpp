/*
 * Exercises the trigger manager and its helpers against real files written into a temporary
 * folder. The fixture writes parameter definitions and a list of conditions and actions, which a
 * manager constructed with true turns into templates and captions; the tests that construct one
 * with false work without them. From there the tests save and load the binary format, write the
 * readable listing, edit triggers and variables, and check that numbers and names referring to
 * them are adjusted. The current directory and the collected messages are shared state, so a test
 * takes the messages of its setup before it compares those of the step it examines.
 */
#include "TWTriggerComboData.h"
#include "TWTriggerManager.h"
#include "TWTriggerTypes.h"
#include "maphelpers.h"
#include "testing/savedfile.h"

namespace {

// Builds an integer parameter. The definition index decides whether an edit treats the number as a
// reference: Value(1, 7) is followed when variables move, because 7 is VariableID in the fixture's
// list, while Value(1, 8) stays 1. The default of -1 ties the value to no definition.
TWTriggerDefaultData Value(int n, int nDefinition = -1)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_INT);
    value.SetInt(n);
    value.m_nDefIndex = nDefinition;
    return value;
}

// The text counterpart. A literal 0 still picks the integer overload, since that is an exact match
// and a pointer would need a conversion.
TWTriggerDefaultData Value(const char* szText, int nDefinition = -1)
{
    TWTriggerDefaultData value;
    value.SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
    value.SetString(szText);
    value.m_nDefIndex = nDefinition;
    return value;
}

// Gives type and template the same number, so a test that needs them to differ must change one
// afterwards. Group -1 leaves a condition on its own, and conditions with an equal group number
// belong together.
template <class Item>
Item MakeItem(int nType, const std::vector<TWTriggerDefaultData>& params, int nGroup = -1)
{
    Item item;
    item.m_nType = item.m_nTemplate = nType;
    item.m_nGroup = nGroup;
    for (const TWTriggerDefaultData& param : params)
        item.AddParam(param);
    return item;
}

/// A folder with definitions, captions and lists, which is the current directory.
class Triggers : public TestFolder
{
protected:
    // Enters the new folder before any manager exists, so that a manager constructed in a test
    // body finds these lists through the current directory.
    Triggers()
    {
        GetCurrentDirectoryA(sizeof m_szOldFolder, m_szOldFolder);
        std::filesystem::create_directories(Linux("data"));
        SetCurrentDirectoryA(Drive("").c_str());
        std::string definitions;
        // The place in this list is the definition index the tests rely on: TroopID is 0, AreaID
        // 2, VariableID 7, Compare 8, and VariableDesc to VariableVal are 11 to 14. The names such
        // as A1 only fill places, so inserting or removing one would shift the numbers used
        // further down.
        for (const char* szName : {"TroopID", "A1", "AreaID", "A3", "A4", "A5", "A6", "VariableID", "Compare", "A9", "A10", "VariableDesc",
                                   "VariableName", "VariableType", "VariableVal"}) {
            const std::string name = szName;
            const bool bText = name == "TroopID" || name == "AreaID" || name == "VariableDesc" || name == "VariableName";
            const bool bChoice = name == "VariableID" || name == "Compare" || name == "VariableType";
            definitions += "PARAMETER_NAME " + name + " PARAMETER_CAPTION \"The " + name + "\" PARAMETER_DAYA_TYPE " +
                           (bText ? "TW_TG_TYPE_STRING" : "TW_TG_TYPE_INT") + " PARAMETER_CTRL_TYPE " +
                           (bChoice ? "TW_TG_CTRL_COMBOBOX" : "TW_TG_CTRL_EDIT") + "\n";
        }
        Write("data/TWTriggerParameter.txt", definitions);
        // The sentences carry the odd cases on purpose: Nowhere has no definition, one condition
        // has no caption, and "Always [" opens a bracket without closing it.
        Write("data/TWConditionActionList_KOR.txt", "START_CONDITIONS\n"
                                                    "CON_INPUTSTICK_A \"[TroopID] in [Nowhere] or [AreaID]\" CAPTION \"Place\"\n"
                                                    "CON_INPUTSTICK_LEFT \"Always [\"\n"
                                                    "START_ACTIONS ACT_AI_DISABLE \"[VariableID] is [Compare]\"\n");
    }
    // Runs before the base class is torn down, so the process has already left the test folder by
    // then, and the next test starts from the original directory.
    ~Triggers() override { SetCurrentDirectoryA(m_szOldFolder); }

    // Each call overwrites the same t.twtrg, so a test may load that file right after calling
    // this. A failed save is recorded but does not stop the test, and the read still follows.
    std::string SaveAndRead(TWTriggerManager& manager)
    {
        EXPECT_TRUE(manager.SaveBinary(Drive("t.twtrg").c_str()));
        return Read("t.twtrg");
    }

    const Reports m_Reports;
    char m_szOldFolder[MAX_PATH];
};

}

// Follows the fixture's lists into templates, captions, sentences and combo box choices.
TEST_F(Triggers, TemplatesComeFromTheCaptionFile)
{
    TWTriggerManager manager(true);
    EXPECT_EQ(Reports::Take(), "(Nowhere) This Parameter didn't register.");
    ASSERT_EQ(manager.m_ConditionTemplates.size(), 2u);
    ASSERT_EQ(manager.m_ActionTemplates.size(), 1u);
    const CTwTriggerCondition& place = *manager.m_ConditionTemplates[0];
    EXPECT_STREQ(place.m_szCaption, "Place");
    // Three names stand in brackets, but the unregistered one is reported and skipped. That leaves
    // TroopID at 0 and AreaID at 1, the latter with definition index 2.
    ASSERT_EQ(place.m_Params.size(), 2u);
    EXPECT_EQ(place.m_Params[1].m_nDefIndex, 2);
    EXPECT_TRUE(place.m_Params[1].IsString());
    // The unclosed bracket yields no parameter.
    EXPECT_TRUE(manager.m_ConditionTemplates[1]->m_Params.empty());
    EXPECT_EQ(manager.m_ActionTemplates[0]->m_Params.at(0).GetCtrlType(), TWTriggerDefaultData::TW_TG_CTRL_COMBOBOX);
    EXPECT_STREQ(manager.GetParamCaption(8), "The Compare");
    // An index beyond the definitions gives an empty string, not null.
    EXPECT_STREQ(manager.GetParamName(99), "");

    char szSentence[1024];
    // The text must land in the place of AreaID although the skipped Nowhere stands before it in
    // the sentence, so counting brackets alone would hit the wrong one.
    FormatTriggerSentenceParam(szSentence, place.m_szText, &manager.m_ConditionTemplates[0]->m_Params[0], 2, "Ford");
    EXPECT_STREQ(szSentence, "[TroopID] in [Nowhere] or [Ford]");

    manager.AddVariableDefault();
    manager.m_Variables[0]->m_Values[CTwTriggerVariable::NAME].SetString("stage");
    TWTriggerComboData choices;
    choices.SetManager(&manager);
    Reports::Take();
    int nIndex = -1;
    EXPECT_EQ(choices.GetComboCount("TEAM"), 3);
    // Index -2 falls back to the first entry and reports 0 through the pointer, whereas 7, beyond
    // the end, gives null.
    EXPECT_STREQ(choices.GetComboItemEx("TroopType", -2, &nIndex)->szText, "TROOPTYPE_GUARDIAN");
    EXPECT_EQ(nIndex, 0);
    EXPECT_EQ(choices.GetComboItemEx("TroopType", 7, &nIndex), nullptr);
    // The choices for VariableID are the names of the manager's variables, so a single variable
    // gives one entry and then null.
    EXPECT_STREQ(choices.GetComboItem("VariableID", 0)->szText, "stage");
    EXPECT_EQ(choices.GetComboItem("VariableID", 1), nullptr);
}

// An entry is found by the type its name stands for, wherever it is in the list: CON_VAR is found
// at place 0. An unknown name is reported but keeps its entry, which is then found by its place;
// without it CON_INPUTSTICK_A would move from 2 to 1.
TEST_F(Triggers, NamesTellWhatAListDescribes)
{
    // ACT_HA ends the file without a sentence, as in a list that was cut off, and must still be
    // reported.
    Write("data/TWConditionActionList_KOR.txt", "START_CONDITIONS CON_VAR \"Value\" CON_VRA \"Misspelt\" CON_INPUTSTICK_A \"Button\" "
                                                "START_ACTIONS ACT_DELAY \"Wait\" ACT_NEW \"New\" ACT_HA");
    const TWTriggerManager manager(true);
    EXPECT_EQ(Reports::Take(), "The list of conditions and actions has unknown names: CON_VRA ACT_NEW ACT_HA");
    EXPECT_EQ(FindTemplate(manager.m_ConditionTemplates, CON_VAR), 0);
    EXPECT_EQ(FindTemplate(manager.m_ConditionTemplates, 1), 1);   // by its place
    EXPECT_EQ(FindTemplate(manager.m_ConditionTemplates, CON_INPUTSTICK_A), 2);
    EXPECT_EQ(FindTemplate(manager.m_ConditionTemplates, CON_COMPARE_ORB), -1);
    EXPECT_EQ(FindTemplate(manager.m_ActionTemplates, ACT_DELAY), 0);
}

// Each choice list has its own rule for the number it stores, so the expected strings show text
// and value together.
TEST_F(Triggers, ChoicesComeFromTheGamesLists)
{
    Write("data/Interface/Portrait/PortraitUV.txt", "0 WARDEN 0 0 128 160 0\n6 CAPTAIN 0 0 128 160 0\n");
    Write("data/FxList.txt", "0 \"smoke.tfx\" 1 \"burst.tfx\"");
    Write("data/Sound/RKV_SoundCues.txt", "10 HORN\n11 AMB_RIVER LOUD\n12 DRUM\n13 AMB_CROW");
    // The stage is matched regardless of case, and its waves are spread over two blocks. Numbering
    // starts again in the second, which is why flute gets 0 and not 2, and that block needs no
    // END.
    Write("data/Sound/QmMissionWaveList.txt", "\"OTHER\" \"x\" END \"greyford\" \"horn\" \"drum\" END \"z\" \"GREYFORD\" \"flute\"");
    // Both names in the first definition share its Id 3, and the words KEEP 5 between them are
    // passed over. The keyword Id is accepted in either case, the last definition needs no
    // AIDefEnd, and the include that does not exist causes no message.
    Write("data/AI/Troop/a.vxs",
          "#include \"missing.h\"\nAIDef Id 3 Name \"Hold\" KEEP 5 Name \"Hold too\" AIDefEnd AIDef id 10 Name \"Attack\"");
    TWTriggerComboData choices;
    choices.SetStageName("Greyford");
    choices.LoadWaveList();
    choices.LoadAIList("a.vxs");
    const auto list = [&](const char* szKey) {
        std::string all;
        for (int i = 0; i < choices.GetComboCount(szKey); ++i)
            all += std::string(choices.GetComboItem(szKey, i)->szText) + "=" + std::to_string(choices.GetComboItem(szKey, i)->nValue) + " ";
        return all;
    };
    EXPECT_EQ(list("PortraitID"), "WARDEN=0 CAPTAIN=6 ");
    EXPECT_EQ(list("FXID"), "smoke.tfx=0 burst.tfx=1 ");
    // The value is the line's position in the file, not the cue number before the name: AMB_RIVER
    // LOUD is 1 and AMB_CROW 3, because HORN and DRUM are counted though not listed.
    EXPECT_EQ(list("AmbiSoundID"), "AMB_RIVER LOUD=1 AMB_CROW=3 ");
    EXPECT_EQ(list("BGM_ID"), "horn=0 drum=1 flute=0 ");
    EXPECT_EQ(list("AI_ID"), "Hold=3 Hold too=3 Attack=10 ");
    EXPECT_EQ(Reports::Take(), "");
    choices.LoadAIList("b.vxs");
    choices.LoadAIList("b.vxs");
    EXPECT_EQ(Reports::Take(), "Couldn't find AI File : b.vxs");   // once
    // The failed load also empties the list, so entries of the previous file do not linger.
    EXPECT_EQ(list("AI_ID"), "");
}

// Checks a round trip of the current format, then a hand-written file of version 1000.
TEST_F(Triggers, FilesOfEveryVersionLoad)
{
    TWTriggerManager manager(false);
    EXPECT_EQ(SaveAndRead(manager).size(), 48u);
    manager.AddTrigger("Flank");
    manager.m_Triggers[0]->AddCondition(MakeItem<CTwTriggerCondition>(0, {Value("Vanguard"), Value(30)}, 4));
    manager.m_Triggers[0]->AddAction(MakeItem<CTwTriggerAction>(0, {Value("")}));
    manager.m_Triggers[0]->m_Conditions[0]->m_nDisabled = 1;
    manager.m_Events[1]->AddAction(MakeItem<CTwTriggerAction>(0, {}));
    const std::string newest = SaveAndRead(manager);
    // This manager has templates and the one that saved had none, so the sentence checked below
    // can only come from the list and not from the file.
    TWTriggerManager loaded(true);
    Reports::Take();
    ASSERT_TRUE(loaded.LoadBinary(Drive("t.twtrg").c_str()));
    const CTwTriggerCondition& condition = *loaded.m_Triggers.at(0)->m_Conditions.at(0);
    EXPECT_STREQ(condition.m_Params.at(0).GetString(), "Vanguard");
    EXPECT_EQ(condition.m_nGroup, 4);
    EXPECT_EQ(condition.m_nDisabled, 1);
    EXPECT_STREQ(condition.m_szText, "[TroopID] in [Nowhere] or [AreaID]");
    // Equal bytes show that loading with templates neither drops nor adds anything that is saved.
    EXPECT_EQ(SaveAndRead(loaded), newest);

    // Version 1000: no disabled flags, events with their name, and a number where a text is now.
    std::string old = ToString(Written([&](CTwDataStream& stream) {
        const auto put = [&](std::initializer_list<int> words) {
            for (const int n : words)
                stream.WriteValue(n);
        };
        // The rest of the array is zero, so the same buffer serves for the 128-byte trigger name
        // and the 508-byte event name.
        const char szName[508] = "Old";
        put({1000, 1});
        stream.Write(szName, 128, 0);
        // The number 55 is stored under TEXT_DEFINITION, whose value is a text in the current
        // format. After loading, the parameter has the string type but a null string, so callers
        // of GetString must allow for null.
        put({1, 0, 1, 0, 0, TEXT_DEFINITION, 55, 0, -1, 0});
        put({2, 0});
        stream.Write(szName, 508, 0);
        put({0, 0, 0});
        put({-1, 1, 0, 0, 0});
    }));
    Write("t.twtrg", old);
    ASSERT_TRUE(loaded.LoadBinary(Drive("t.twtrg").c_str()));
    const TWTriggerDefaultData& text = loaded.m_Triggers.at(0)->m_Conditions.at(0)->m_Params.at(0);
    EXPECT_TRUE(text.IsString());
    EXPECT_EQ(text.GetString(), nullptr);
    EXPECT_TRUE(loaded.m_Triggers[0]->IsActive());
    EXPECT_STREQ(loaded.m_Events.at(1)->GetName(), "Activated when mission ends.");
}

// Fills a manager with as many variants as it can: integer, text and float values, Korean names,
// groups, a disabled condition, an event action and variables. A change to the format that affects
// one of them then shows up against the stored file.
TEST_F(Triggers, FilesSavedBeforeOpen)
{
    TWTriggerDefaultData share;
    share.SetType(TWTriggerDefaultData::TW_TG_TYPE_FLOAT);
    share.SetFloat(0.25f);
    share.SetCtrlType(TWTriggerDefaultData::TW_TG_CTRL_COMBOBOX);
    TWTriggerManager manager(false);
    manager.AddTrigger("Flank");
    manager.AddTrigger("여울을 건너다");
    CTwTrigger& ford = *manager.m_Triggers[1];
    ford.AddCondition(MakeItem<CTwTriggerCondition>(CON_VAR, {Value(2, VARIABLE_DEFINITION), Value("선봉대", 0), share}, 4));
    ford.AddCondition(MakeItem<CTwTriggerCondition>(CON_INPUTSTICK_A, {}));
    // Type and template differ here, so mixing up the two numbers when saving or loading would
    // show.
    ford.m_Conditions[0]->m_nTemplate = 5;
    ford.m_Conditions[1]->m_nDisabled = 1;
    ford.AddAction(MakeItem<CTwTriggerAction>(ACT_DELAY, {Value(30, 9), Value("")}));
    manager.m_Events[1]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_RESET, {Value(1)}));
    for (const char* szName : {"stage", "단계"}) {
        CTwTriggerVariable& variable = *manager.m_Variables.emplace_back(new CTwTriggerVariable);
        // A variable's values are added in the order name, type, value, description, each with its
        // own definition index.
        for (const TWTriggerDefaultData& value : {Value(szName, 12), Value(1, 13), Value(7, 14), Value("몇 번째", TEXT_DEFINITION)})
            variable.AddValue(value);
    }

    // The callback loads the given bytes into a fresh manager and returns what that manager
    // writes, so the result holds only what loading kept.
    ExpectSavedFileOpens("mapdata/tests/saved/all.twtrg", SaveAndRead(manager), [this](const std::string& saved) {
        Write("saved.twtrg", saved);
        TWTriggerManager loaded(false);
        EXPECT_TRUE(loaded.LoadBinary(Drive("saved.twtrg").c_str()));
        return SaveAndRead(loaded);
    });
}

// A file that fails to load must leave the manager as it was. The test covers shortened files,
// zeroed content and altered bytes.
TEST_F(Triggers, DamageChangesNothing)
{
    TWTriggerManager manager(false);
    manager.AddTrigger("Flank");
    manager.m_Triggers[0]->AddCondition(MakeItem<CTwTriggerCondition>(0, {Value("Vanguard"), Value(30)}));
    manager.m_Variables.emplace_back(new CTwTriggerVariable);
    const std::string good = SaveAndRead(manager);
    const auto loads = [&](const std::string& content) {
        Write("t.twtrg", content);
        return TWTriggerManager(false).LoadBinary(Drive("t.twtrg").c_str());
    };
    // Tries each shorter length from the empty file to one byte less than the whole, and prints
    // the length when one is accepted.
    for (size_t nSize = 0; nSize < good.size(); ++nSize)
        EXPECT_FALSE(loads(good.substr(0, nSize))) << nSize;
    constexpr size_t nHead = 8;
    // Keeps the first eight bytes and the full length but zeroes the rest, so that neither the
    // beginning nor the size gives the damage away.
    EXPECT_FALSE(loads(good.substr(0, nHead) + std::string(good.size() - nHead, 0)));
    int nRefused = 0;
    ForEachDamage(ToBytes(good), 1000, [&](const Bytes& damaged) {
        Write("t.twtrg", ToString(damaged));
        TWTriggerManager loaded(false);
        // This trigger is the witness: if a refused load had already cleared or replaced the
        // triggers, the name would be gone.
        loaded.AddTrigger("Kept");
        if (!loaded.LoadBinary(Drive("t.twtrg").c_str())) {
            ++nRefused;
            EXPECT_STREQ(loaded.m_Triggers.at(0)->m_szName, "Kept");
        }
    });
    // Some damage only changes a value and still gives a readable file, so the test asks for a
    // minimum of refusals rather than for all.
    EXPECT_GT(nRefused, 300);
    EXPECT_NE(Reports::Take().find("The trigger file " + Drive("t.twtrg") + " is damaged."), std::string::npos);

    EXPECT_FALSE(manager.SaveBinary(Drive("missing/t.twtrg").c_str()));
}

// Covers the renumbering that keeps condition groups, variable references and trigger references
// right when items are inserted, moved, deleted or pasted.
TEST_F(Triggers, EditingKeepsGroupsAndReferences)
{
    TWTriggerManager manager(true);
    CTwTrigger trigger;
    for (const int nGroup : {-1, 3, -1, 3})
        trigger.AddCondition(MakeItem<CTwTriggerCondition>(0, {}, nGroup));
    // The new condition brings group 3, which is already used by others. They move to 4 and the
    // new one keeps 3, so it does not join them by accident, while the two old members stay
    // together.
    trigger.InsertCondition(1, MakeItem<CTwTriggerCondition>(0, {}, 3));
    std::vector<int> groups;
    for (const auto& pCondition : trigger.m_Conditions)
        groups.push_back(pCondition->m_nGroup);
    EXPECT_EQ(groups, (std::vector<int>{-1, 3, 4, -1, 4}));

    for (int i = 0; i < 4; ++i)
        manager.AddVariableDefault();
    manager.InsertTrigger(0, trigger);
    // Four references to variables 0 to 3, then a Compare value of 1 that must stay as it is
    // through all the steps below.
    manager.m_Triggers[0]->AddAction(MakeItem<CTwTriggerAction>(0, {Value(0, 7), Value(1, 7), Value(2, 7), Value(3, 7), Value(1, 8)}));
    const auto references = [&] {
        std::string all;
        for (const TWTriggerDefaultData& param : manager.m_Triggers[0]->m_Actions[0]->m_Params)
            all += std::to_string(param.GetInt()) + " ";
        return all;
    };
    manager.MoveVariable(0, 2);
    // Variable 0 went to place 2, so 1 and 2 moved down by one and 3 kept its place.
    EXPECT_EQ(references(), "2 0 1 3 1 ");
    manager.MoveVariable(2, 0);
    EXPECT_EQ(references(), "0 1 2 3 1 ");
    manager.InsertVariable(1, CTwTriggerVariable(*manager.m_Variables[0]));
    EXPECT_EQ(references(), "0 2 3 4 1 ");
    manager.DeleteVariable(2);
    // The reference to the deleted variable becomes -1 and those above it drop by one, so 0 2 3 4
    // turns into 0 -1 2 3.
    EXPECT_EQ(references(), "0 -1 2 3 1 ");

    manager.Clear();
    for (const char* szName : {"a", "b", "c", "d"})
        manager.AddTrigger(szName);
    manager.m_Events[0]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_RESET, {Value(3)}));
    manager.m_Triggers[1]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_ACTIVATE, {Value(2)}));
    manager.m_Triggers[1]->AddAction(MakeItem<CTwTriggerAction>(ACT_DELAY, {Value(2)}));   // seconds
    const auto triggers = [&] {                                                            // the event's, then those of the trigger "b"
        std::string all = std::to_string(manager.m_Events[0]->m_Actions[0]->m_Params[0].GetInt());
        for (const auto& pTrigger : manager.m_Triggers)
            for (const auto& pAction : pTrigger->m_Actions)
                all += " " + std::to_string(pAction->m_Params[0].GetInt());
        return all;
    };
    // The copy is taken while "b" points at trigger 2, which is "c". The move and the deletion
    // that follow must be applied to the copy as well, or the paste would point at another
    // trigger.
    manager.CopyTriggers({1});
    manager.MoveTrigger(3, 0);
    // Moving "d" to the front makes it 0 for the event and pushes "c" from 2 to 3. The delay also
    // holds a 2 but counts seconds, so it stays.
    EXPECT_EQ(triggers(), "0 3 2");
    manager.DeleteTrigger(0);
    EXPECT_EQ(triggers(), "-1 2 2");
    EXPECT_EQ(manager.PasteTriggers(0), 1);   // the copy refers to the same one
    // The paste goes in front of trigger 0 and pushes "c" to 3, so the original and the copy both
    // show 3.
    EXPECT_EQ(triggers(), "-1 3 2 3 2");

    // Copied, deleted and pasted elsewhere, two still start each other; what they know of others stays, too.
    manager.Clear();
    for (const int nNext : {1, 2, 1, 0}) {
        manager.AddTrigger("");
        manager.m_Triggers.back()->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_ACTIVATE, {Value(nNext)}));
    }
    manager.m_Events[0]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_RESET, {Value(3)}));
    manager.m_Triggers[2]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_ACTIVATE, {Value(3)}));
    manager.CopyTriggers({1, 2});
    manager.DeleteTrigger(2);
    manager.DeleteTrigger(1);
    // The event's trigger 3 has become 1, the first trigger lost its target and has -1, and the
    // last still points at 0.
    EXPECT_EQ(triggers(), "1 -1 0");
    manager.PasteTriggers(2);
    // The copies land at 2 and 3 and point at each other there, not at the places they were copied
    // from. The extra reference of the second copy follows the former trigger 3 to place 1.
    EXPECT_EQ(triggers(), "1 -1 0 3 2 1");
    manager.PasteTriggers(0);
    // A second paste in front gives a new pair at 0 and 1, again pointing at each other.
    // Everything older moves up by two: the event from 1 to 3, the first pasted pair from 3 and 2
    // to 5 and 4.
    EXPECT_EQ(triggers(), "3 1 0 3 -1 2 5 4 3");
}

// The same text can name a troop, an area or a mere description, so searching and renaming must go
// by the parameter's definition and not by the text alone.
TEST_F(Triggers, NamesAreFollowedByTheirKind)
{
    // Places of these definitions in the list the fixture writes.
    enum
    {
        TROOP = 0,
        AREA = 2,
        DESCRIPTION = 11
    };
    TWTriggerManager manager(true);
    manager.AddTrigger("Opening");
    manager.AddTrigger("Flank");
    manager.m_Triggers[1]->AddCondition(
        MakeItem<CTwTriggerCondition>(0, {Value("Gate", TROOP), Value("Gate", AREA), Value("gate", AREA), Value("Gate", DESCRIPTION)}));
    manager.m_Events[0]->AddAction(MakeItem<CTwTriggerAction>(0, {Value("Gate", AREA), Value("", AREA)}));
    manager.SetEditCondition(*manager.m_Triggers[1]->m_Conditions[0]);   // its page is open
    // The clipboard now holds a copy as well, so a rename has to reach the triggers, the events,
    // the open page and the clipboard.
    manager.CopyTriggers({1});
    const auto texts = [](const CTwTriggerItem& item) {
        std::string all;
        for (const TWTriggerDefaultData& param : item.m_Params)
            all += std::string(param.GetString() ? param.GetString() : "") + " ";
        return all;
    };
    const std::vector<std::string> names = {"Gate", "Weir"};
    const std::vector<std::string> users = {"1 - Flank", "Activated when hero dies."};
    // A trigger is shown with its index and name, an event with its name alone, and the triggers
    // come first.
    EXPECT_EQ(manager.FindUsers(REFERENCE_AREA, names), users);
    EXPECT_EQ(manager.FindUsers(REFERENCE_TROOP, names), std::vector<std::string>{"1 - Flank"});
    EXPECT_EQ(manager.FindUsers(REFERENCE_PROP, names), std::vector<std::string>());

    EXPECT_EQ(manager.RenameReferences(999, "Gate", "Weir"), 0);
    EXPECT_EQ(manager.RenameReferences(REFERENCE_AREA, "Gate", "Weir"), 1);
    // An empty old name must not match parameters that are still empty, or each unset area would
    // become Weir.
    EXPECT_EQ(manager.RenameReferences(REFERENCE_AREA, "", "Weir"), 1);   // named nothing
    // Only the area parameter with the exact spelling changed; the troop, the lower-case name and
    // the description kept theirs.
    EXPECT_EQ(texts(*manager.m_Triggers[1]->m_Conditions[0]), "Gate Weir gate Gate ");
    EXPECT_EQ(texts(*manager.m_Events[0]->m_Actions[0]), "Weir  ");
    manager.PasteTriggers(0);
    EXPECT_EQ(texts(*manager.m_Triggers[0]->m_Conditions[0]), "Gate Weir gate Gate ");
    // The paste in front moved this trigger from 1 to 2. Applying the page writes its copy over
    // the condition, which would bring back the old name if the rename had missed the page.
    manager.ApplyEditCondition(manager.m_Triggers[2].get(), 0);
    EXPECT_EQ(texts(*manager.m_Triggers[2]->m_Conditions[0]), "Gate Weir gate Gate ");

    manager.m_Triggers[0]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_RESET, {Value(2)}));
    manager.m_Triggers[2]->AddAction(MakeItem<CTwTriggerAction>(ACT_TRIGGER_RESET, {Value(2)}));   // goes with it
    EXPECT_EQ(manager.FindUsers(REFERENCE_TRIGGER, std::vector{2}), std::vector<std::string>{"0 - Flank"});
}

// Choosing template 1 for condition 0 replaces the kind but must keep group 1, or the condition
// would drop out of its set of alternatives.
TEST_F(Triggers, AnotherKindOfConditionStaysAnAlternative)
{
    TWTriggerManager manager(true);
    manager.AddTrigger("Flank");
    manager.m_Triggers[0]->AddCondition(MakeItem<CTwTriggerCondition>(0, {}, 1));
    manager.CopyConditionTemplate(manager.m_Triggers[0].get(), 1, 0);
    EXPECT_EQ(manager.m_Triggers[0]->m_Conditions[0]->m_nTemplate, 1);
    EXPECT_EQ(manager.m_Triggers[0]->m_Conditions[0]->m_nGroup, 1);
}

TEST_F(Triggers, MissingListsGiveOneMessage)
{
    TWTriggerManager manager(true);
    manager.AddTrigger("Flank");
    for (int i = 0; i < 20; ++i) {
        // The types alternate between 1 and 2. The list has conditions at places 0 and 1 only, so
        // 2 is missing, as is action 5; twenty uses of each still give one mention.
        manager.m_Triggers[0]->AddCondition(MakeItem<CTwTriggerCondition>(1 + i % 2, {}));
        manager.m_Triggers[0]->AddAction(MakeItem<CTwTriggerAction>(5, {}));
    }
    ASSERT_TRUE(manager.SaveBinary(Drive("t.twtrg").c_str()));
    // Drops the message from constructing the manager, so that the next check sees only what
    // loading reports.
    Reports::Take();
    EXPECT_TRUE(manager.LoadBinary(Drive("t.twtrg").c_str()));
    EXPECT_EQ(Reports::Take(), "Not found in the lists of kinds: action 5, condition 2");
    std::filesystem::remove(Linux("data/TWConditionActionList_KOR.txt"));
    TWTriggerManager other(true);
    Reports::Take();
    EXPECT_TRUE(other.LoadBinary(Drive("t.twtrg").c_str()));
    EXPECT_EQ(Reports::Take(), "");   // it was told when the list was read
}

// Pins the whole text of the listing, including line ends, because it is meant for reading and
// comparing. The comparison value 2 appears as its sign, and a value without a definition is shown
// with -1.
TEST_F(Triggers, ListingIsReadable)
{
    TWTriggerManager manager(true);
    manager.AddTrigger("Flank");
    manager.m_Triggers[0]->AddCondition(MakeItem<CTwTriggerCondition>(CON_VAR, {Value(2, COMPARE_DEFINITION), Value("Ford")}));
    manager.AddVariableDefault();
    manager.m_Variables[0]->m_Values[CTwTriggerVariable::NAME].SetString("stage");
    ASSERT_TRUE(manager.SaveText(Drive("t.txt").c_str()));
    EXPECT_EQ(Read("t.txt"), "QUILLMARROW_TRIGGER_DATA\r\nFILE_VERSION 1200\r\n\r\nTRIGGER_COUNT\t1\r\n"
                             "TRIGGER_NAME\t\"Flank\"\r\nCONDITION_COUNT\t1\r\n"
                             "CON_VAR 18 PARAM_COUNT 2 18 -1\r\n\"\"\r\n8 EDIT_BOX INT <\r\n-1 EDIT_BOX STRING \"Ford\"\r\n\r\n"
                             "ACTION_COUNT\t0\r\n\r\nEVENT_COUNT\t2\r\n"
                             "EVENT_NAME\t\"Activated when hero dies.\"\r\nEVENT_HANDLE\t0\r\nCONDITION_COUNT\t0\r\nACTION_COUNT\t0\r\n"
                             "EVENT_NAME\t\"Activated when mission ends.\"\r\nEVENT_HANDLE\t1\r\nCONDITION_COUNT\t0\r\nACTION_COUNT\t0\r\n"
                             "\r\nVARIABLE_COUNT\t1\r\n\"stage\" -1 \"Desc : \" INT -1\r\n");
    // Without write permission the existing file cannot be replaced, and the call must report
    // that.
    std::filesystem::permissions(Linux("t.txt"), std::filesystem::perms::owner_read);
    EXPECT_FALSE(manager.SaveText(Drive("t.txt").c_str()));
}

// An action is flattened into one block of memory and rebuilt from it. The text of 128 characters
// must come back whole, and FromBlock returns the number of bytes it used.
TEST(TriggerBlocks, CarryTextsAndRefuseDamage)
{
    const CTwTriggerAction action = MakeItem<CTwTriggerAction>(5, {Value(7), Value(std::string(128, 'x').c_str()), Value("Ford")});
    Bytes block(action.GetBlockSize());
    EXPECT_EQ(block.size(), 2504u);
    action.ToBlock(block.data());
    CTwTriggerAction pasted;
    EXPECT_EQ(pasted.FromBlock(block.data(), block.size()), 2504);
    EXPECT_EQ(pasted.m_Params.at(0).GetInt(), 7);
    EXPECT_EQ(strlen(pasted.m_Params.at(1).GetString()), 128u);
    EXPECT_STREQ(pasted.m_Params.at(2).GetString(), "Ford");
    // Nothing is compared here: damaged blocks may or may not be accepted, but reading them must
    // not bring the program down.
    ForEachDamage(block, 2000, [](const Bytes& damaged) { CTwTriggerAction().FromBlock(damaged.data(), damaged.size()); });
    // One byte too few gives 0, so 0 is the sign of refusal.
    EXPECT_EQ(pasted.FromBlock(block.data(), block.size() - 1), 0);
}

// The sentence must be split by characters and not by bytes, or the second byte of the long vowel
// mark would count as an opening bracket and TroopID would not be found as the single parameter.
TEST_F(Triggers, JapaneseSentencesAreShownAsTheyAre)
{
    constexpr const char* szSentence = "リーダー[TroopID]";   // in their file the second byte of a letter is a bracket
    Write("data/TWConditionActionList_JPN.txt",
          "START_CONDITIONS CON_VAR \"" + FromUtf8(ToUtf8(szSentence), CP_JAPANESE) + "\" START_ACTIONS\n");
    // The environment belongs to the whole process, so the language is set only while the manager
    // reads its lists and removed before the checks, which could end the test early.
    setenv("TARNWELL_LANGUAGE", "JPN", 1);
    const TWTriggerManager manager(true);
    unsetenv("TARNWELL_LANGUAGE");
    ASSERT_EQ(manager.m_ConditionTemplates.size(), 1u);
    EXPECT_STREQ(manager.m_ConditionTemplates[0]->m_szText, szSentence);
    EXPECT_EQ(manager.m_ConditionTemplates[0]->m_Params.size(), 1u);
}
