/*
 * Checks how scripts become typed tokens, in two layers. The Tokenizer tests send a string through
 * the first pass alone, while the Scripts tests write main.txt and inc.txt into a test folder and
 * run parsing, header inclusion and macro replacement in that order. Join turns the resulting list
 * into one line of text to compare. The fixture keeps the parser, the list and the captured error
 * output, so that a test can look at places and messages after Parse.
 */
#include "Parser.h"
#include "testing/testfolder.h"
#include "twdiagnostics.h"

#include <random>
#include <sstream>

namespace {

// The separator can also occur inside a token, as in "Variable: a|b".
std::string Join(const CTokenList& list)
{
    std::string text;
    for (const CToken& token : list)
        text += (text.empty() ? "" : "|") + std::string(token.ToString());
    return text;
}

std::string Tokenize(const std::string& text, int nCodePage = CP_KOREAN)
{
    CParser parser;
    parser.Initialize(true);
    parser.SetCodePage(nCodePage);
    CTokenList list;
    std::istringstream stream(text);
    EXPECT_TRUE(parser.ParseStream(stream, list));
    return Join(list);
}

class Scripts : public TestFolder
{
protected:
    Scripts() { m_Parser.Initialize(true); }

    /// Runs all passes; "?" and the parser's last error when one fails.
    std::string Parse(const std::string& main, const std::string& included = "")
    {
        // The added line moves everything in main.txt down by one, which the expected line numbers
        // reckon with.
        Write("main.txt", included.empty() ? main : "#include \"inc.txt\"\n" + main);
        Write("inc.txt", included);
        // Parser and list outlive the call, so both must drop what the last case left.
        m_List.Clear();
        m_Parser.ClearMacros();
        testing::internal::CaptureStderr();
        const bool bDone =
            m_Parser.ParseFile(Drive("").c_str(), "main.txt", m_List) && m_Parser.ProcessHeaders(m_List) && m_Parser.ProcessMacros(m_List);
        // Needed on failure too, since it also ends the capture that the next call starts anew.
        m_Traces = testing::internal::GetCapturedStderr();
        return bDone ? Join(m_List) : "?" + std::string(m_Parser.GetLastError());
    }

    CParser m_Parser;
    CTokenList m_List;
    std::string m_Traces;
};

}

TEST(Tokenizer, CutsLinesIntoTypedTokens)
{
    const struct
    {
        std::string text, tokens;
    } cases[] = {
        {"x=-1.5e-3;", "Variable: x|Operator: =|Real: -0.001500000013|Operator: ;"},
        {"a-b", "Variable: a|Operator: -|Variable: b"},
        {"a-1 3-5", "Variable: a-1|Variable: 3-5"},
        {"<<= -> a|b", "Operator: <<|Operator: =|Operator: -|Operator: >|Variable: a|b"},
        {"0x1F 0X1f 0x 0xFFFFFFFF", "Integer: 31|Integer: 31|Variable: 0x|Integer: -1"},
        {"1e5 1e-5 .5 1.2.3 -7 4294967295", "Variable: 1e5|Real: 9.999999747e-06|Real: 0.5|Real: 1.200000048|Integer: -7|Integer: -1"},
        {"true false include", "Boolean: true|Boolean: false|Keyword: include"},
        {"a/nb", "Variable: a|Operator: <newline>|Variable: b"},
        {"abc/* c */def", "Variable: abc|Variable: def"},
        {"a /* b\nc\n*/ d", "Variable: a|Variable: d"},
        {"a /* // */ b\n*/ c", "Variable: a|Variable: c"},
        {"a /* 5\" */ b", "Variable: a|Variable: b"},
        {"a // b", "Variable: a"},
        {"\"\" \"a b\\\"c\" \"open", "String: |String: a b\\\"c"},
        {"ab\"cd\"ef", "Variable: ab|String: cd|Variable: ef"},
        {"가나=\"다 라\"", "Variable: 가나|Operator: =|String: 다 라"},
        {"", ""},
        {"\r\n\n\ra", "Variable: a"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Tokenize(c.text), c.tokens) << c.text;
}

// Taken byte by byte, the backslash would escape the closing quote, and the string would not end
// there.
TEST(Tokenizer, ReadsWholeJapaneseCharacters)
{
    // The second byte of this character is a backslash.
    EXPECT_EQ(Tokenize("\"\x95\x5C\" a", CP_JAPANESE), "String: \x95\x5C|Variable: a");
}

TEST(Tokenizer, ReadsWhatTextEditorsWrite)
{
    const struct
    {
        std::string text;
        int nCodePage;
    } cases[] = {{"\"물러남 100%\"", CP_KOREAN}, {"\"병사\"", CP_KOREAN}, {"\"책\"", CP_KOREAN}, {"\"\x95\x5C\"", CP_JAPANESE}};
    for (const auto& c : cases) {
        EXPECT_EQ(Tokenize(ToUtf8(c.text, c.nCodePage), c.nCodePage), Tokenize(c.text, c.nCodePage));
        EXPECT_EQ(Tokenize("\xEF\xBB\xBF" + ToUtf8(c.text, c.nCodePage), c.nCodePage), Tokenize(c.text, c.nCodePage));
        // Equal results could still be equally wrong, so the text between the quotes must turn up
        // in them unchanged.
        EXPECT_NE(Tokenize(c.text, c.nCodePage).find(c.text.substr(1, c.text.find('"', 1) - 1)), std::string::npos) << c.text;
    }
}

// The first piece holds 1023 characters, 1020 spaces and "abc"; the rest starts a new one, which
// splits the name in two.
TEST(Tokenizer, LongLinesGoOnAsTheNext) { EXPECT_EQ(Tokenize(std::string(1020, ' ') + "abcdef"), "Variable: abc|Variable: def"); }

// Tokens of an included file take the place of the #include, and each keeps its own file and line.
TEST_F(Scripts, CarryTheirPlaces)
{
    Write("sub.txt", "x\n\ny");
    EXPECT_EQ(Parse("b", "a\n#include \"sub.txt\"\nc"), "Variable: a|Variable: x|Variable: y|Variable: c|Variable: b");
    std::string places;
    for (auto token = m_List.begin(); token != m_List.end(); ++token)
        places += m_List.GetTokenText(token).substr(10) + ",";
    EXPECT_EQ(places, "a at line 1 in file inc.txt,x at line 1 in file sub.txt,y at line 3 in file sub.txt,"
                      "c at line 3 in file inc.txt,b at line 2 in file main.txt,");
}

TEST_F(Scripts, ReplaceMacros)
{
    // The first definition of a name stays: A gives 7 and not 9. G(1) becomes H, which takes its
    // argument from the text behind the call, so "(2)" is used up and 2 remains. Enum values count
    // on from the last one given, so Y = 5 makes Z 6. A #define in the first file itself stays as
    // plain tokens.
    const struct
    {
        std::string included, main, tokens;
    } cases[] = {
        {"#define N 5", "N", "Integer: 5"},
        {"#define N 5", "N /* ends with its file", "Integer: 5"},
        {"#define F(a,b) a b", "F(1,2)", "Integer: 1|Integer: 2"},
        {"#define A B\n#define B 7\n#define A 9", "A", "Integer: 7"},
        {"#define L 1 \\\n 2\nx", "L", "Variable: x|Integer: 1|Integer: 2"},
        {"#define E\n#define T E E y", "T z", "Variable: y|Variable: z"},
        {"#define G(a) H\n#define H(a) a", "G(1)(2) 3", "Integer: 2|Integer: 3"},
        {"#pragma once\nx", "y", "Variable: x|Variable: y"},
        {"", "enum E { X, Y = 5, Z }; X Y Z a", "Integer: 0|Integer: 5|Integer: 6|Variable: a"},
        {"enum\n{\nX = -1,\nY,\n}\nX Y", "", "Integer: -1|Integer: 0"},
        {"", "DEFINE_GUID(I, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11); I", "Guid: {00000001-0002-0003-0405-060708090a0b}"},
        {"", "#define N 5\nN", "Operator: #|Keyword: define|Variable: N|Integer: 5|Variable: N"},   // never ends in the first file
    };
    for (const auto& c : cases)
        EXPECT_EQ(Parse(c.main, c.included), c.tokens) << c.included << c.main;
}

TEST_F(Scripts, ReportMistakes)
{
    // The field error is the parser's last error, inner a part of what was traced on the way; an
    // empty one is found in any trace. A macro argument is a single token, hence "x+1" lacks its
    // comma.
    const struct
    {
        std::string included, main, error, inner;
    } cases[] = {
        {"#define F(a,b) a b", "F(x+1,2)", "Could not expand macro", "Missing comma in macro definition"},
        {"#define F(a) a", "F", "Could not expand macro", "Unable to find opening paren"},
        {"#define F(a) a", "F(1 2)", "Could not expand macro", "Unable to find closing paren"},
        {"#define G() 1", "", "Missing argument in macro.\n", ""},
        {"#define H (1)", "", "Incorrect syntax for macro variable.\n", ""},
        {"#define H(a b)", "", "Missing comma operator between macro arguments.\n", ""},
        {"#define H(a,\n", "", "Syntax error in header macro.\n", ""},
        {"#define 5 1", "", "Illegal syntax in macro.\n", "inc.txt(1): "},
        {"#define A B\n#define B A", "\nA", "Could not expand macro", "inc.txt(2): Macro A leads back to itself"},   // endless
        {"#include \"inc.txt\"", "", "Was unable to process header files.\n", "Could not parse include file inc.txt."},
        {"#include \"none.txt\"", "", "Was unable to process header files.\n", "inc.txt(1): Could not parse include file none.txt."},
        {"", "enum { 5 }", "Enum syntax error\n", "main.txt(1): "},
        {"", "enum { A", "Enum syntax error\n", ""},
        {"", "DEFINE_GUID(I, 1, x", "Unable to parse GUID definition", "Error in GUID value."},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Parse(c.main, c.included), "?" + c.error) << c.included << c.main;
        EXPECT_NE(m_Traces.find(c.inner), std::string::npos) << m_Traces;
    }
    // Calls ParseFile directly, as Parse would first write the file that has to be absent here.
    CTokenList list;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(m_Parser.ParseFile("c:\\none\\", "x.txt", list));
    testing::internal::GetCapturedStderr();
    EXPECT_STREQ(m_Parser.GetLastError(), "ERROR: file x.txt can't be opened for parsing.\n");
}

// A file with nothing but a comment gives no tokens, yet the diagnostics must not name it.
TEST_F(Scripts, MayIncludeNotes)
{
    TwResetAsserts();
    EXPECT_EQ(Parse("7", "// How to write scripts\n"), "Integer: 7");
    EXPECT_FALSE(TwHasToldFiles("inc.txt"));
}

TEST_F(Scripts, MayLieDeep)
{
    // Three folders of 101 characters each make a path longer than the 260 that Windows grants by
    // default.
    std::string folder;
    for (int i = 0; i < 3; ++i)
        folder += std::string(100, 'x') + '/';
    Write(folder + "main.txt", "#include \"inc.txt\"");
    Write(folder + "inc.txt", "7");
    EXPECT_TRUE(m_Parser.ParseFile(Drive(folder).c_str(), "main.txt", m_List) && m_Parser.ProcessHeaders(m_List))
        << m_Parser.GetLastError();
    EXPECT_EQ(Join(m_List).find("Integer: 7"), 0u);
}

TEST_F(Scripts, SurviveAnyDamage)
{
    const std::string good = "#define F(a,b) a b\n#define A F(1,2) \\\n x\nenum E { X, Y = 5, Z };\n"
                             "DEFINE_GUID(I, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11);\nA Y \"text\" /* c */ I 1.5e-3\n";
    const std::string spice = "#\\\n\"(){},;=/*AFXYZ 1.-\0";
    // The fixed seed brings the same damage in every run, so that a failure can be repeated. No
    // result is compared; each round only has to come back.
    std::mt19937 random(1);
    for (int nRound = 0; nRound < 500; ++nRound) {
        std::string text = good;
        for (int i = 0; i < 3; ++i)
            text[random() % text.size()] = spice[random() % spice.size()];
        Parse(text, text);
    }
}

TEST_F(Scripts, TextsWithoutEndAreRefused)
{
    // Each macro names the one before it twice: M0 gives 2 tokens, M1 gives 4 and M39 would give 2
    // to the power of 40, so the parser has to give up early.
    std::string macros = "#define M0 x x\n";
    for (int i = 1; i < 40; ++i) {
        const std::string inner = " M" + std::to_string(i - 1);
        macros += "#define M" + std::to_string(i) + inner + inner + "\n";
    }
    EXPECT_TRUE(Parse("M39", macros).starts_with("?"));
    EXPECT_NE(m_Traces.find("The text is too long"), std::string::npos) << m_Traces.substr(0, 1000);

    // The same with files: each includes the next twice, which would open f30.txt 2 to the power
    // of 30 times.
    for (int i = 0; i < 30; ++i) {
        const std::string next = "#include \"f" + std::to_string(i + 1) + ".txt\"\n";
        Write("f" + std::to_string(i) + ".txt", next + next);
    }
    Write("f30.txt", "");
    EXPECT_TRUE(Parse("#include \"f0.txt\"").starts_with("?"));
    EXPECT_NE(m_Traces.find("Too many files"), std::string::npos) << m_Traces.substr(0, 1000);
}
