/*
 * Converts text scripts and tables below the data folder into binary token files. Run maps the
 * options to folders and tables; BakeFolder and BakePartsTables turn these into pairs of a source
 * name, relative to m_Data, and a full output path. Both end in BakeFile, which parses one source,
 * resolves its headers and macros and saves the tokens. Failures are printed, and the work goes on
 * with the next file.
 */
#include "scriptbaker.h"
#include "AIScriptWords.h"
#include "Parser.h"
#include "TokenArray.h"
#include "TwLanguage.h"
#include "packdriver.h"
#include "winfile.h"
#include "wintext.h"

#include <algorithm>
#include <cstdio>

namespace {

/// Words that scripts may hold besides those that the game itself knows.
const char* const MORE_UNIT_WORDS[] = {"AI_SEARCH_PROP",
                                       "iflevel",
                                       "endlevel",
                                       "_GetUnitAttackAmount",
                                       "_GetUnitRunAttackAmount",
                                       "_GetUnitBattleStandAmount",
                                       "_GetUnitVictoryAmount",
                                       "_GetUnitBattleRunAmount",
                                       "_GetUnitHorseAttackAmount",
                                       "_GetUnitStandAmount",
                                       "_GetUnitRunAmount",
                                       "_GetUnitWalkAmount",
                                       "_GetUnitBattleWalkAmount",
                                       "_GetUnitNoneAttackAmount",
                                       "_GetTroopRange",
                                       "_GetUnitMoveAmount",
                                       "_GetOptimumTargetingRange",
                                       "_GetTroopRangeAttackRadius"};
const char* const TROOP_WORDS[] = {"AIDef", "Id", "Name", "AIDefEnd"};

bool Contains(const std::string& text, const char* szPart) { return text.find(szPart) != std::string::npos; }

void Print(const char* szFormat, const std::string& name) { PackPrint(szFormat, name.c_str()); }

/// The output's extension tells which words the script knows.
void AddKeywords(CParser& parser, const std::string& output)
{
    // Only the end of the path is compared, since a folder such as "kaibo" also holds the letters
    // "aib". The path must have a dot, or substr throws; the callers here append an extension.
    const std::string extension = output.substr(output.rfind('.'));
    const bool bIsFunction = extension == ".ai_funcb";
    if (bIsFunction || extension == ".aib") {
        parser.AddKeywords(AI_SCRIPT_WORDS);
        parser.AddKeywords(MORE_UNIT_WORDS);
    }
    if (bIsFunction)
        parser.AddKeywords(AI_FUNCTION_WORDS);
    if (extension == ".vxsb")
        parser.AddKeywords(TROOP_WORDS);
}

}

// The current folder is read here once, so changing it later does not move the work of this
// object.
ScriptBaker::ScriptBaker() : m_Data(GetCurrentFolder() + "\\data\\") {}

void ScriptBaker::Run(const std::vector<std::string>& arguments)
{
    // The first character of an argument is skipped, whatever it is, and case is ignored: "-ai"
    // and "/AI" both choose "ai", but a bare "ai" is compared as "i" and chooses nothing. An empty
    // argument has no character to skip.
    const auto isChosen = [&](const char* szOption) {
        const auto names = [&](const std::string& argument) { return !argument.empty() && _stricmp(argument.c_str() + 1, szOption) == 0; };
        return arguments.empty() || std::any_of(arguments.begin(), arguments.end(), names);
    };
    if (isChosen("ai")) {
        BakeFolder("ai\\unit\\", "*.ai", nullptr, ".aib");
        BakeFolder("ai\\unit\\function\\", "*.ai_func", "ai_funcb", ".ai_funcb");
        BakeFolder("ai\\troop\\", "*.vxs", "vxsb", ".vxsb");
    }
    if (isChosen("brief"))
        BakeFolder("Briefing\\", "*.txt", "txtb", ".txtb");
    if (isChosen("menu")) {
        BakeFolder("Menu\\", "*.uit", "uitb", ".uitb");
        BakeFolder("Menu\\", "*.txt", "txtb", ".txtb");
    }
    if (isChosen("prop")) {
        BakeFolder("prop\\", "*.txt", nullptr, ".bin");
        BakeFile("BillboardGrassInfo.bif", m_Data + "BillboardGrassInfo.bifb");
    }
    if (isChosen("parts"))
        BakePartsTables();
}

// The names are collected and the search is closed before the first file is baked, because the
// outputs land in the folder that is being searched. A folder that is missing or has no match is
// passed over silently.
void ScriptBaker::BakeFolder(const char* szFolder, const char* szPattern, const char* szBinaryMark, const char* szExtension)
{
    std::vector<std::string> names;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA((m_Data + szFolder + szPattern).c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE)
        return;
    do
        if (!(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) && found.cFileName[0] != '.')
            names.push_back(found.cFileName);
    while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);

    for (const std::string& name : names) {
        // The mark keeps outputs of an earlier run from being baked again if the pattern finds
        // them: "Day.txtb" contains "txtb". Without a mark nothing is held back here.
        const bool bIsBinary = szBinaryMark && Contains(name, szBinaryMark);
        if (!bIsBinary && _stricmp(name.c_str(), "skinlist.txt") != 0)
            BakeFile(szFolder + name, m_Data + szFolder + name.substr(0, name.rfind('.')) + szExtension);
    }
}

void ScriptBaker::BakePartsTables()
{
    std::string table;
    if (!ReadTextFile((m_Data + "PartsTable.txt").c_str(), table)) {
        printf(" Invalid Working Folder!!");
        return;
    }
    for (size_t nStart = 0; nStart < table.size();) {
        // A last line without a line break gives npos, which min turns into the end of the text.
        const size_t nEnd = std::min(table.find('\n', nStart), table.size());
        const std::string line = table.substr(nStart, nEnd - nStart);
        nStart = nEnd + 1;
        const auto has = [&](const char* szPart) { return Contains(line, szPart); };
        // One of these parts is enough for a line to count as an entry; other lines are skipped
        // without a message.
        if (!has("PH_PARTS") && !has("PH_Parts") && !has(".txt") && !has(".TXT"))
            continue;
        // Takes the first quoted text of the line. If a quote is missing, the name stays empty,
        // has no dot and is reported below.
        const size_t nOpen = line.find('"');
        const size_t nClose = nOpen == std::string::npos ? nOpen : line.find('"', nOpen + 1);
        const std::string name = nClose == std::string::npos ? "" : line.substr(nOpen + 1, nClose - nOpen - 1);
        const size_t nDot = name.rfind('.');
        if (nDot == std::string::npos) {
            printf("something error");
            continue;
        }
        // The table's own extension does not matter: "Sword.dat" bakes Sword.txt into Sword.bin.
        BakeFile(name.substr(0, nDot) + ".txt", m_Data + name.substr(0, nDot) + ".bin");
    }
}

void ScriptBaker::BakeFile(const std::string& name, const std::string& output)
{
    // Mode 0 asks whether the output exists, mode 2 whether it can be written. A write-protected
    // output is left alone without a message.
    if (_access(output.c_str(), 0) == 0 && _access(output.c_str(), 2) != 0)
        return;   // kept by hand
    CParser parser;
    parser.Initialize(true);
    parser.EnableBlockComments(true);
    // The code page must be known before parsing: in Japanese text the second byte of a letter can
    // be 0x5C, which would otherwise read as a backslash.
    parser.SetCodePage(CTwLanguage::GetFileCodePage(name.c_str()));
    AddKeywords(parser, output);

    CTokenList tokens;
    if (!parser.ParseFile(m_Data.c_str(), name.c_str(), tokens)) {
        Print("[%s] file Not Found!!!\n", name);
        return;
    }
    // Briefings find their headers in their own folder. The result is kept in a variable so that
    // the data folder is set again whether or not this succeeds.
    if (Contains(name, "Briefing"))
        parser.SetIncludeDirectory((m_Data + "Briefing\\").c_str());
    const bool bIncluded = parser.ProcessHeaders(tokens);
    parser.SetIncludeDirectory(m_Data.c_str());
    if (!bIncluded) {
        Print("[%s] ProcessHeader Failed!!!\n", name);
        return;
    }
    if (!parser.ProcessMacros(tokens)) {
        Print("[%s] ProcessMacros Failed!!!\n", name);
        return;
    }
    CTokenArray array;
    array.Build(tokens);
    // Messages about the output show its bare name: "data\\Menu\\Day.txtb" is printed as
    // "Day.txtb".
    const std::string file = output.substr(output.rfind('\\') + 1);
    Print(array.SaveBinary(output.c_str(), 0) ? "Generate... [%s] \n" : "[%s] cannot be written!!!\n", file);
}
