/*
 * Checks how unit scripts are loaded, edited and saved, using real files in a temporary start
 * folder. Most tests write a script, load it into a CAIElementData, change something and compare
 * the file or a second, freshly loaded element with what is expected. The central rule is that
 * saving changes only what the user changed: comments, macros, unknown calls and line ends stay as
 * their author wrote them. Others check that names, failed disk operations and unreadable scripts
 * cost no file and no text.
 */
#include "AIToolData.h"
#include "QmParamVariable.h"
#include "fixture.h"
#include "filesave.h"
#include "testing/savedfile.h"
#include <climits>
#include <limits>

/// A unit "Spearman" in a folder with one more function, which has a parameter of each type.
class Script : public StartFolder
{
protected:
    Script()
    {
        // The tool's paths, such as .\Data\AI\Unit, are relative, so the current folder has to be
        // the start folder.
        std::filesystem::current_path(m_Folder);
        // Eight parameters with the types 0 to 7, described in the same order. The description
        // mixes quoted and bare text to show how both are joined.
        std::ofstream("Data/AI/Unit/Function/All.ai_func") << R"(
AI_DESCRIPTION
    "Two lines," bare
    "the second"
AI_DESCRIPTION_END
AI_PARAMETER_DESCRIPTION "int" "real" "char" "text" "vector" "pointer" "yes" "pair" AI_PARAMETER_DESCRIPTION_END
AI_FUNCTION_PARAMETER n 0 f 1 c 2 s 3 v 4 p 5 b 6 r 7 AI_FUNCTION_PARAMETER_END
)";
    }

    // The temporary stream closes at the end of the statement, so the file is complete before a
    // test loads it.
    void Write(const char* szText) { std::ofstream("Data/AI/Unit/Spearman_Test.ai") << szText; }
    std::string Read() { return ReadText(".\\Data\\AI\\Unit\\Spearman_Test.ai"); }

    // Stands before m_Element, which holds its address: it is built first and destroyed last.
    CAIUnitData m_Unit{"Spearman"};
    CAIElementData m_Element{&m_Unit};
};

TEST_F(Script, KeepsForeignLinesAndRewritesItsOwn)
{
    // Holds what a save must not disturb: an include whose file does not exist, notes, a second
    // element with calls of its own, and text after AI_END.
    Write(R"(#include "AIDef.h"
#include "AnimType.h"

#include_ai "Function\All.ai_func"
#include_ai "Function\BattleIdle.ai_func"
#include_ai "Function\Gone.ai_func"
//IncludeFunction

AI_DESCRIPTION
	"old"
AI_DESCRIPTION_END
// a note
AI_ELEMENT
	AI_FUNC
		All -3, 1.5, 65, "a b", (1 2.5 -3), 0, TRUE, (4 5)
		BattleIdle 400 6 240
	AI_FUNC_END
AI_ELEMENT_END
AI_ELEMENT
	AI_FUNC
		BattleIdle 1 2 3
	AI_FUNC_END
AI_ELEMENT_END
AI_END
what follows is the author's
)");
    ASSERT_TRUE(m_Element.Load("Spearman_Test.ai")) << m_Element.GetError();
    EXPECT_EQ(m_Element.m_strName, "Test");
    EXPECT_EQ(m_Element.m_strDescription, "old");
    // Only the first AI_FUNC block counts. The BattleIdle call of the second element is no third
    // function.
    ASSERT_EQ(m_Element.m_Functions.size(), 2u);
    const CAIFunctionData& all = *m_Element.m_Functions[0];
    // Quoted and bare text on one line are joined without the blank between them, and each line
    // gets a line end.
    EXPECT_EQ(all.m_strDescription, "Two lines,bare\r\nthe second\r\n");
    // What the grid would show: the character 65 is A, the text loses its quotes, and the types
    // without an editor give an empty text.
    const char* const shown[] = {"-3", "1.500000", "A", "a b", "1.000000; 2.500000; -3.000000", "", "", ""};
    ASSERT_EQ(all.m_Parameters.size(), 8u);
    for (size_t i = 0; i < 8; ++i)
        EXPECT_EQ(all.m_Parameters[i].value.Format(), shown[i]) << i;

    // Moves BattleIdle before All. The saved script below has both the calls and their includes in
    // the new order, while the missing Gone keeps its place and the values keep their commas and
    // spelling.
    m_Element.MoveFunction(m_Element.FindFunction("BattleIdle.ai_func"), -1);
    m_Element.m_strDescription = "says \"new\"";
    ASSERT_TRUE(m_Element.Save());
    EXPECT_EQ(Read(), R"(#include "AIDef.h"
#include "AnimType.h"

#include_ai "Function\BattleIdle.ai_func"
#include_ai "Function\All.ai_func"
#include_ai "Function\Gone.ai_func"
//IncludeFunction

AI_DESCRIPTION
	"says 'new'"
AI_DESCRIPTION_END
// a note
AI_ELEMENT
	AI_FUNC
		BattleIdle 400 6 240
		All -3, 1.5, 65, "a b", (1 2.5 -3), 0, TRUE, (4 5)
	AI_FUNC_END
AI_ELEMENT_END
AI_ELEMENT
	AI_FUNC
		BattleIdle 1 2 3
	AI_FUNC_END
AI_ELEMENT_END
AI_END
what follows is the author's
)");

    // what the tool writes itself reads back the same
    Write(("#include_ai \"Function\\All.ai_func\"\nAI_FUNC All" +
           [&] {
               // Each value gets a blank before it, so that the name and the values stay separate
               // words.
               std::string values;
               for (const auto& parameter : all.m_Parameters)
                   values += ' ' + parameter.value.GetScriptText();
               return values;
           }() +
           " AI_FUNC_END")
              .c_str());
    CAIElementData again(&m_Unit);
    ASSERT_TRUE(again.Load("Spearman_Test.ai"));
    for (size_t i = 0; i < 8; ++i)
        EXPECT_EQ(again.m_Functions[0]->m_Parameters[i].value.GetScriptText(), all.m_Parameters[i].value.GetScriptText()) << i;
}

// Guards the file format: a script kept from an earlier save has to load into the same description
// and values as the element built here.
TEST_F(Script, OpensWhatWasSavedBefore)
{
    CAIUnitData unit("Scout");
    ASSERT_TRUE(unit.CreateElement("Night", "살핀다\r\nand waits"));
    CAIElementData& element = *unit.FindElement("Night");
    ASSERT_TRUE(element.AddFunction("All.ai_func"));
    int nNumber = 0;
    // Fills every kind of value whatever the parameter's type is. The counter runs on, so values
    // differ and a mix-up would show: the first parameter gets 1, 2.0 and 'd', and its vector
    // starts with 4 / 2 = 2.0.
    for (auto& parameter : element.m_Functions[0]->m_Parameters) {
        CAIParamData& value = parameter.value;
        value.m_nValue = ++nNumber;
        value.m_fValue = float(++nNumber);
        value.m_cValue = char('a' + ++nNumber);
        value.m_strValue = value.GetType() == ScriptType::STRING ? "깃발 7" : "0";
        for (float& f : value.m_Vector)
            f = float(++nNumber) / 2;
        value.m_bValue = true;
        value.m_nLow = short(++nNumber);
        value.m_nHigh = short(++nNumber);
    }
    ASSERT_TRUE(element.Save());
    const std::string path = UNIT_FOLDER + std::string("Scout_Night.ai");
    // The callback puts the kept script in the place of the new one and loads it with an element
    // that knows nothing of the first.
    ExpectSavedFileOpens("tools/QMAITool/tests/saved/Scout_Night.ai", ReadText(path), [&](const std::string& saved) {
        WriteBytes(path, saved);
        CAIElementData loaded(&unit);
        EXPECT_TRUE(loaded.Load("Scout_Night.ai")) << loaded.GetError();
        EXPECT_EQ(loaded.m_strDescription, element.m_strDescription);
        for (size_t i = 0; i < element.m_Functions[0]->m_Parameters.size(); ++i)
            EXPECT_EQ(loaded.m_Functions.at(0)->m_Parameters.at(i).value.GetScriptText(),
                      element.m_Functions[0]->m_Parameters[i].value.GetScriptText());
        return saved;
    });
}

/// A script, the calls that the tool shows, and the script after the value of one has become 7.
TEST_F(Script, CallsKeepWhatTheToolDoesNotUnderstand)
{
    const auto writeFunction = [](const char* szName, const char* szText) {
        std::ofstream(std::string("Data/AI/Unit/Function/") + szName + ".ai_func") << szText;
    };
    // Three integers but only one description: the number of parameters must come from the
    // parameter list.
    writeFunction(
        "Ask", "AI_PARAMETER_DESCRIPTION \"one\" AI_PARAMETER_DESCRIPTION_END AI_FUNCTION_PARAMETER a 0 b 0 c 0 AI_FUNCTION_PARAMETER_END");
    // An integer and a real without any description.
    writeFunction("Plain", "AI_FUNCTION_PARAMETER a 0 b 1 AI_FUNCTION_PARAMETER_END");
    // A description without a parameter list, so the values of its calls cannot be understood and
    // must be kept as text.
    writeFunction("Odd", "AI_PARAMETER_DESCRIPTION \"one\" AI_PARAMETER_DESCRIPTION_END");
    // A call that was not changed keeps its text, even with a surplus value as in Ask 1 2 3 4. One
    // with too few values is filled up: Ask 1 2 becomes Ask 1 2 0. In a changed call only the
    // changed value is replaced, so Ask 1 FORD 3 becomes Ask 7 FORD 3 and keeps the macro and its
    // comment. Two calls on one line count as two, and the second one is moved to a line of its
    // own.
    const struct
    {
        const char *szCalls, *szChanged, *szAfter;
        std::vector<int> numbers;   // first values
    } cases[] = {
        // one more parameter than when the call was written
        {"Ask 1 2\n\t\tPlain 3 4.5", "Plain", "\t\tAsk 1 2 0 \n\t\tPlain 7 4.5 \n", {1, 3}},
        // one fewer
        {"Ask 1 2 3 4\n\t\tPlain 3 4.5", "Plain", "\t\tAsk 1 2 3 4\n\t\tPlain 7 4.5 \n", {1, 3}},
        // no file, no parameters known, not included
        {"Gone 1 \"a b\" (2 3) // why\n\t\tOdd 5 FORD\n\t\tNobody 6\n\t\tPlain 3 4",
         "Plain",
         "\t\tGone 1 \"a b\" (2 3) // why\n\t\tOdd 5 FORD\n\t\tNobody 6\n\t\tPlain 7 4 \n",
         {0, 0, 0, 3}},
        // macros and comments; the same function twice
        {"// calls\n\t\tPlain FORD 1 /* first */\n\t\t// Plain 0 0\n\t\tAsk 1 FORD 3 // last",
         "Ask",
         "\t\t// calls\n\t\tPlain FORD 1 /* first */\n\t\t// Plain 0 0\n\t\tAsk 7 FORD 3  // last\n",
         {600, 1}},
        {"Plain 1 2 Plain 3 4", "Plain", "\t\tPlain 7 2 \n\t\tPlain 3 4\n", {1, 3}},
    };
    // FORD is 600 when read but has to stay FORD in the script. Nobody, which one case calls, is
    // deliberately not included here.
    const std::string head =
        "enum PLACE { FORD = 600 }\n#include_ai \"Function\\Ask.ai_func\" // mine\n#include_ai \"Function\\Plain.ai_func\"\n"
        "#include_ai \"Function\\Odd.ai_func\"\n#include_ai \"Function\\Gone.ai_func\"\nAI_ELEMENT\n\tAI_FUNC";
    const std::string tail = "\tAI_FUNC_END\nAI_ELEMENT_END\nAI_END\n";
    for (const auto& c : cases) {
        Write((head + "\n\t\t" + c.szCalls + '\n' + tail).c_str());
        CAIElementData element(&m_Unit);
        ASSERT_TRUE(element.Load("Spearman_Test.ai")) << element.GetError();
        std::vector<int> numbers;
        // A call whose parameters are not known counts as 0, which tells it from a call that was
        // left out.
        for (const auto& pFunction : element.m_Functions)
            numbers.push_back(pFunction->m_Parameters.empty() ? 0 : pFunction->m_Parameters[0].value.m_nValue);
        EXPECT_EQ(numbers, c.numbers) << c.szCalls;
        // Finds the first call of that name: of Plain 1 2 and Plain 3 4 only the first becomes 7
        // 2.
        element.FindFunction((std::string(c.szChanged) + ".ai_func").c_str())->m_Parameters[0].value.m_nValue = 7;
        ASSERT_TRUE(element.Save()) << c.szCalls;
        const std::string script = Read();
        // The block is compared from AI_FUNC to the end of the script, so a lost or doubled line
        // would show.
        EXPECT_NE(script.find("AI_FUNC\n" + std::string(c.szAfter) + tail), std::string::npos) << script;
        // Includes stay with their comments, also the one whose file is missing.
        for (const char* szInclude : {"Ask.ai_func\" // mine\n", "Plain.ai_func\"\n", "Odd.ai_func\"\n", "Gone.ai_func\"\n"})
            EXPECT_NE(script.find(szInclude), std::string::npos) << script;
    }
}

// A UTF-8 script is shown in the program's own encoding and saved as UTF-8 again, both the new
// description and the untouched comment.
TEST_F(Script, WhatATextEditorWroteStaysReadableThere)
{
    Write(ToUtf8("AI_DESCRIPTION\n\"앞\"\nAI_DESCRIPTION_END\n// 물러남\nAI_ELEMENT\nAI_FUNC\nAI_FUNC_END\nAI_ELEMENT_END\n").c_str());
    ASSERT_TRUE(m_Element.Load("Spearman_Test.ai"));
    EXPECT_EQ(m_Element.m_strDescription, "앞");
    m_Element.m_strDescription = "뒤";
    ASSERT_TRUE(m_Element.Save());
    EXPECT_NE(Read().find(ToUtf8("\t\"뒤\"\nAI_DESCRIPTION_END\n// 물러남\n")), std::string::npos) << Read();
}

TEST_F(Script, CallsOnlyFunctionsWhoseNameIsOneWord)
{
    for (const char* szName : {"Cheer", "물러남", "Step_Back2"})
        EXPECT_TRUE(IsFunctionName(szName)) << szName;
    // A blank, dash or dot would split the name, 12 would read as a value and AI_END as a keyword
    // of the script.
    for (const char* szName : {"Step Back", "Step-Back", "Step.Back", "12", "AI_END", ""})
        EXPECT_FALSE(IsFunctionName(szName)) << szName;
}

TEST_F(Script, TakesNoFunctionThatCannotBeRead)
{
    // The header it includes does not exist, so reading the function fails. The element must then
    // stay without it.
    std::ofstream("Data/AI/Unit/Function/Broken.ai_func") << "#include \"Gone.h\"\nAI_END\n";
    EXPECT_FALSE(m_Element.AddFunction("Broken.ai_func"));
    EXPECT_TRUE(m_Element.m_Functions.empty());
}

TEST_F(Script, ADescriptionCanReturnToWhatItWas)
{
    ASSERT_TRUE(m_Unit.CreateElement("Night", "one"));
    CAIElementData& element = *m_Unit.FindElement("Night");
    // Goes from "one" through other texts back to "one", and to empty twice. A save that compared
    // only with the first text would miss the way back.
    for (const char* szText : {"", "two", "one", ""}) {
        element.m_strDescription = szText;
        ASSERT_TRUE(element.Save());
        // A new element reads the file, so the test does not merely see what is in memory.
        CAIElementData again(&m_Unit);
        ASSERT_TRUE(again.Load("Spearman_Night.ai"));
        EXPECT_EQ(again.m_strDescription, szText);
    }
}

TEST_F(Script, LongDescriptionsAndOddEndsComeBack)
{
    ASSERT_TRUE(m_Unit.CreateElement("Night", ""));
    CAIElementData& element = *m_Unit.FindElement("Night");
    std::string words;
    // Makes one long line without breaks, which the script can hold only in several pieces.
    for (int i = 0; i < 300; ++i)
        words += "한낮 " + std::to_string(i) + ' ';
    for (const std::string& text : {words, std::string("in C:\\data\\\r\nthe rest")}) {
        element.m_strDescription = text;
        ASSERT_TRUE(element.Save());
        CAIElementData again(&m_Unit);
        ASSERT_TRUE(again.Load("Spearman_Night.ai"));
        std::string read = again.m_strDescription;
        // Saving splits the long text, and loading shows each split as a line end. These are
        // removed before the comparison, since the text had none.
        for (size_t nBreak; text == words && (nBreak = read.find("\r\n")) != std::string::npos;)
            read.erase(nBreak, 2);
        // In the other text a blank is put after the backslash at the end of the first line, which
        // keeps it apart from the closing quote. It is taken out again here.
        if (text != words)
            read.erase(read.find(" \r\n"), 1);
        EXPECT_EQ(read, text);
    }
}

TEST_F(Script, SavingKeepsTheLinesOfADescription)
{
    // One line, empty lines between and after others, and a single empty line.
    for (const char* szLines : {"\t\"one\"\n", "\t\"one\"\n\t\"\"\n\t\"three\"\n\t\"\"\n", "\t\"\"\n"}) {
        const std::string script = std::string("AI_DESCRIPTION\n") + szLines + "AI_DESCRIPTION_END\nAI_FUNC\nAI_FUNC_END\nAI_END\n";
        Write(script.c_str());
        // Saves twice without a change, so a line end added or lost on each save would show.
        for (int i = 0; i < 2; ++i) {
            CAIElementData element(&m_Unit);
            ASSERT_TRUE(element.Load("Spearman_Test.ai"));
            ASSERT_TRUE(element.Save());
        }
        // Reads the bytes as they are, because text reading could hide a difference in line ends.
        EXPECT_EQ(ReadBytes(Drive("Data/AI/Unit/Spearman_Test.ai")), script);   // line ends, too
    }
}

TEST_F(Script, CutCallsAndMissingPlacesDoNoHarm)
{
    // AI_FUNC has no end here. The one call can be loaded, but saving must refuse and leave the
    // file as it was.
    Write("#include_ai \"Function\\All.ai_func\"\nAI_FUNC All 1 2.0");
    ASSERT_TRUE(m_Element.Load("Spearman_Test.ai"));
    ASSERT_EQ(m_Element.m_Functions.size(), 1u);
    EXPECT_FALSE(m_Element.Save());   // the calls would be lost
    EXPECT_EQ(Read(), "#include_ai \"Function\\All.ai_func\"\nAI_FUNC All 1 2.0");
    EXPECT_FALSE(m_Element.Load("Spearman_None.ai"));
    Write("#include \"Half.h\"");
    // Names the base class because Script::Write hides its function of that name.
    TestFolder::Write("Data/Half.h", "enum ACTION { DO_NOTHING,");
    EXPECT_FALSE(m_Element.Load("Spearman_Test.ai"));
    EXPECT_EQ(m_Element.GetError().find("Half.h: "), 0u) << m_Element.GetError();   // else the script is blamed

    const std::string good = ReadText(".\\Data\\AI\\Unit\\Spearman_Default.ai");
    // Each of these leaves something open: nothing extra, a text, a comment, a bracket or a
    // directive.
    for (const char* szEnd : {"", "\"", " /*", "(", "#"})
        for (size_t nLength = 0; nLength < good.size(); nLength += 23) {
            // Cuts at 0, 23, 46 and so on. At an odd length the rest of the script follows the
            // inserted piece, as at 23; at an even one the script ends there, as at 46.
            Write((good.substr(0, nLength) + szEnd + (nLength % 2 ? good.substr(nLength) : "")).c_str());
            CAIElementData damaged(&m_Unit);
            // Whether it loads does not matter. What was taken from the damaged script must still
            // give a call text, and nothing may crash.
            damaged.Load("Spearman_Test.ai");
            for (const auto& pFunction : damaged.m_Functions)
                EXPECT_FALSE(pFunction->GetCallText().empty());
        }
}

TEST_F(Script, NamesNeverCostAnotherFile)
{
    m_Unit.LoadElements();
    const std::string original = ReadText(".\\Data\\AI\\Unit\\Spearman_Default.ai");
    ASSERT_EQ(m_Unit.m_Elements.size(), 1u);
    // The names that follow would hit an existing script, lead to another unit's file or be empty.
    // Each must be refused.
    EXPECT_FALSE(m_Unit.CreateElement("Default", ""));
    EXPECT_FALSE(m_Unit.CreateElement("default", ""));   // the same file
    EXPECT_FALSE(m_Unit.CreateElement("..\\Archer_Default", ""));
    EXPECT_FALSE(m_Unit.CreateElement("", ""));
    ASSERT_TRUE(m_Unit.CreateElement("Night", "one\r\ntwo"));
    EXPECT_NE(ReadText(".\\Data\\AI\\Unit\\Spearman_Night.ai").find("AI_DESCRIPTION\n\t\"one\"\n\t\"two\"\nAI_DESCRIPTION_END\n"),
              std::string::npos);
    // Renaming onto an existing script is refused too, and that script's text is compared
    // afterwards.
    EXPECT_FALSE(m_Unit.FindElement("Night")->SetName("Default"));
    EXPECT_EQ(ReadText(".\\Data\\AI\\Unit\\Spearman_Default.ai"), original);
    // The file changes behind the tool's back. Renaming has to succeed, yet the new file must
    // still count as unseen, so that the foreign line is not overwritten without a question.
    const std::string changed = ReadText(".\\Data\\AI\\Unit\\Spearman_Night.ai") + "// by somebody else\n";
    std::ofstream("Data/AI/Unit/Spearman_Night.ai") << changed;
    ASSERT_TRUE(m_Unit.FindElement("Night")->SetName("Day"));
    // _access returns nonzero when the file is not there, so the old name must be gone.
    EXPECT_NE(_access(".\\Data\\AI\\Unit\\Spearman_Night.ai", 0), 0);
    EXPECT_TRUE(IsFileUnseen(".\\Data\\AI\\Unit\\Spearman_Day.ai"));   // saving still asks
    ASSERT_TRUE(m_Unit.RemoveElement("Day"));
    EXPECT_NE(_access(".\\Data\\AI\\Unit\\Spearman_Day.ai", 0), 0);
}

TEST_F(Script, IsSavedWholeAlsoWhenItsFileWentAway)
{
    m_Unit.LoadElements();
    CAIElementData& element = *m_Unit.FindElement("Default");
    const std::string original = ReadText(element.m_strPath);
    // The file vanishes before each save, so the element has to write the whole script from
    // memory, not only its description. The second round shows that the first save did not lose
    // that text.
    for (const char* szDescription : {"first", "second"}) {
        std::filesystem::remove("Data/AI/Unit/Spearman_Default.ai");
        element.m_strDescription = szDescription;
        EXPECT_TRUE(element.Save());
    }
    const std::string saved = ReadText(element.m_strPath), end = "AI_DESCRIPTION_END";
    EXPECT_NE(saved.find("\"second\""), std::string::npos);
    // From the end of the description on, the script must equal the original.
    EXPECT_EQ(saved.substr(saved.find(end)), original.substr(original.find(end)));
}

TEST_F(Script, ANewOneKeepsWhatItsUnitDoesWithoutFunctions)
{
    const std::string variables = "AI_GLOBAL_VARIABLE \"comes\" 0 0 AI_GLOBAL_VARIABLE_END\n";
    const std::string element = "AI_ELEMENT\n\tAI_ACTION\n\t\tDO_SET_INT \"comes\" 1\n\tAI_ACTION_END\nAI_ELEMENT_END\n";
    // The default script has global variables, an element with an empty AI_FUNC block and one that
    // only has an action.
    Write((variables + "AI_ELEMENT\nAI_FUNC\nAI_FUNC_END\nAI_ELEMENT_END\n" + element + "AI_END\n").c_str());
    // Replaces the default script that the fixture copied.
    std::filesystem::rename("Data/AI/Unit/Spearman_Test.ai", "Data/AI/Unit/Spearman_Default.ai");
    ASSERT_TRUE(m_Unit.CreateElement("Night", ""));
    const std::string script = ReadText(".\\Data\\AI\\Unit\\Spearman_Night.ai");
    // The new script starts with its own element for calls. Variables and the element without
    // AI_FUNC are taken over from the default script; the element with AI_FUNC is not copied as
    // well.
    EXPECT_TRUE(script.ends_with("\tAI_FUNC\n\tAI_FUNC_END\nAI_ELEMENT_END\n\n" + variables + '\n' + element + "\nAI_END\n")) << script;
}

TEST_F(Script, KnowsTheGameAndTheMapsThatUseIt)
{
    std::filesystem::create_directory("Data/Map");
    // Each zero is written as a single character, since a string literal would be cut off there.
    // Maps hold script names that end with such a byte.
    std::ofstream("Data/Map/Ford.twmap") << "troop" << '\0' << "Spearman_Night.ai" << '\0' << "more";
    // A longer name that begins the same way must not count as a use of Night.
    std::ofstream("Data/Map/Hill.twmap") << "Spearman_Nightwatch.ai" << '\0';
    // Night is used by one map, Day by nobody and Prop by the game itself.
    for (const auto& [szName, szUsers] :
         {std::pair{"Night", ".\\Data\\Map\\Ford.twmap\n"}, {"Day", ""}, {"Prop", "the game, for each Spearman\n"}}) {
        ASSERT_TRUE(m_Unit.CreateElement(szName, ""));
        EXPECT_EQ(m_Unit.FindElement(szName)->GetUsers(), szUsers);
    }
}

TEST_F(Script, WhatTheDiskRefusesIsNotDone)
{
    namespace fs = std::filesystem;
    ASSERT_TRUE(m_Unit.CreateElement("Night", ""));
    fs::remove("Data/AI/Unit/Spearman_Night.ai");
    // A folder with content takes the file's place, so deleting it fails. The element must then
    // stay in the unit.
    fs::create_directories("Data/AI/Unit/Spearman_Night.ai/kept");   // cannot be deleted as a file
    EXPECT_FALSE(m_Unit.RemoveElement("Night"));
    EXPECT_TRUE(m_Unit.FindElement("Night"));

    ASSERT_TRUE(m_Unit.CreateElement("Dawn", ""));
    // The old file cannot be deleted, so renaming has to fail and must not leave a copy under the
    // new name.
    SetFileAttributesA(".\\Data\\AI\\Unit\\Spearman_Dawn.ai", FILE_ATTRIBUTE_READONLY);
    EXPECT_FALSE(m_Unit.FindElement("Dawn")->SetName("Dusk"));
    EXPECT_TRUE(fs::exists("Data/AI/Unit/Spearman_Dawn.ai"));
    EXPECT_FALSE(fs::exists("Data/AI/Unit/Spearman_Dusk.ai"));   // it would be a second script

    // Without its folder the script cannot be written, so no element may appear in memory either.
    fs::rename("Data/AI/Unit", "Data/AI/Away");
    EXPECT_FALSE(m_Unit.CreateElement("Day", ""));
    EXPECT_FALSE(m_Unit.FindElement("Day"));
}

TEST_F(Script, ValuesOfACallComeBack)
{
    ASSERT_TRUE(m_Unit.CreateElement("Night", ""));
    CAIElementData& element = *m_Unit.FindElement("Night");
    ASSERT_TRUE(element.AddFunction("All.ai_func"));
    std::vector<CAIFunctionData::Parameter>& parameters = element.m_Functions[0]->m_Parameters;
    // Asked before the other values get their long forms below. A text of exactly this length must
    // still fit into the line together with them.
    const int nLimit = element.m_Functions[0]->GetTextLimit(parameters[3]);
    EXPECT_GT(nLimit, 400);
    // A text of full length, one with commas, quotes and comment marks, one that ends with a
    // backslash, and an empty one.
    for (const std::string& text :
         {std::string(nLimit, 'x'), std::string("뒤로, \t2.5 // \"멀리\" /*"), std::string("C:\\data\\"), std::string()}) {
        // These values are long when written out or, like the double quote as a character, could
        // be taken for syntax.
        parameters[0].value.m_nValue = INT_MIN;
        parameters[1].value.m_fValue = -std::numeric_limits<float>::max();
        parameters[2].value.m_cValue = '"';
        parameters[3].value.m_strValue = text;
        std::fill_n(parameters[4].value.m_Vector, 3, -std::numeric_limits<float>::denorm_min());
        ASSERT_TRUE(element.Save());
        CAIElementData again(&m_Unit);
        ASSERT_TRUE(again.Load("Spearman_Night.ai")) << text;
        ASSERT_EQ(again.m_Functions.size(), 1u) << text;
        // Compares the script form and not the raw values, because a double quote in a text is
        // saved as a single one.
        for (size_t i = 0; i < parameters.size(); ++i)
            EXPECT_EQ(again.m_Functions[0]->m_Parameters[i].value.GetScriptText(), parameters[i].value.GetScriptText()) << text << i;
    }
}

TEST_F(Script, NamesFitIntoMaps)
{
    // The limit is on the whole file name in bytes: Spearman_ has 9 and .ai has 3, so 19 letters
    // make 31 and fit, while 20 make 32 and do not. Eight Korean syllables of two bytes each take
    // 16 and fit; ten take 20 and do not.
    const struct
    {
        const char* szName;
        bool bFits;
    } cases[] = {
        {"abcdefghijklmnopqrs", true}, {"abcdefghijklmnopqrst", false}, {"한밤의기습작전반", true}, {"한밤의기습작전반격군", false}};
    for (const auto& c : cases) {
        EXPECT_EQ(m_Unit.CreateElement(c.szName, ""), c.bFits) << c.szName;
        // A refused name must not leave a file behind, and an accepted one must have its file.
        EXPECT_EQ(_access((UNIT_FOLDER + ("Spearman_" + std::string(c.szName)) + ".ai").c_str(), 0) == 0, c.bFits) << c.szName;
    }
    // Renaming keeps to the same limit as creating.
    EXPECT_FALSE(m_Unit.FindElement(cases[0].szName)->SetName(cases[1].szName));
}

TEST_F(Script, OneThatCannotBeReadKeepsItsNameAndItsText)
{
    // The missing header keeps the script from being read, although its text is otherwise
    // complete.
    const char* szScript = "#include \"Gone.h\"\nAI_FUNC\nBattleIdle 1 2 3\nAI_FUNC_END\n";
    Write(szScript);
    m_Unit.LoadElements();
    // LoadElements still lists it, so the user can rename or remove it.
    CAIElementData* pElement = m_Unit.FindElement("Test");
    ASSERT_TRUE(pElement);
    EXPECT_FALSE(pElement->AddFunction("BattleIdle.ai_func"));   // saving it would lose the calls
    EXPECT_TRUE(pElement->SetName("Other"));
    // Renaming carries over the text of the file as it is, since nothing of it could be read.
    EXPECT_EQ(ReadText(".\\Data\\AI\\Unit\\Spearman_Other.ai"), szScript);
    EXPECT_TRUE(m_Unit.RemoveElement("Other"));
}

TEST_F(Script, IncludesStayOutOfComments)
{
    // The include inside the comment is no real one, so BattleIdle still needs its own line, and a
    // new line placed after this one would have no effect.
    const std::string note = "/* Night watch\n   of spearmen\n   who wait\n#include_ai \"Function\\BattleIdle.ai_func\"\n*/\n";
    const std::string script = "AI_ELEMENT\n\tAI_FUNC\n\tAI_FUNC_END\nAI_ELEMENT_END\n";
    Write((note + script).c_str());
    ASSERT_TRUE(m_Element.Load("Spearman_Test.ai"));
    std::string includes;
    // Both includes must come after the end of the comment and in the order in which they were
    // added, each checked after its own save.
    for (const std::string file : {"HoldPlace.ai_func", "BattleIdle.ai_func"}) {
        ASSERT_TRUE(m_Element.AddFunction(file.c_str()));
        ASSERT_TRUE(m_Element.Save());
        includes += "#include_ai \"Function\\" + file + "\"\n";
        EXPECT_TRUE(Read().starts_with(note + includes + "AI_ELEMENT\n")) << Read();
    }
}
