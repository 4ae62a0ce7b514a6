#include "scriptbaker.h"
#include "AIScriptWords.h"
#include "Parser.h"
#include "TokenArray.h"
#include "winfile.h"
#include "wintext.h"

#include <algorithm>
#include <cstdio>

namespace {

/// Besides those that the game knows.
const char* const MoreUnitWords[] = {"AI_SEARCH_PROP",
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
const char* const TroopWords[] = {"AIDef", "Id", "Name", "AIDefEnd"};

bool Contains(const std::string& text, const char* part) { return text.find(part) != std::string::npos; }

void Print(const char* format, const std::string& name) { printf(format, ToUtf8(name).c_str()); }

/// The output's extension tells which words the script knows.
void AddKeywords(CParser& parser, const std::string& output)
{
    const bool isFunction = Contains(output, "ai_funcb");
    if (isFunction || Contains(output, "aib")) {
        parser.AddKeywords(AIScriptWords);
        parser.AddKeywords(MoreUnitWords);
    }
    if (isFunction)
        parser.AddKeywords(AIFunctionWords);
    if (Contains(output, "vxsb"))
        parser.AddKeywords(TroopWords);
}

}

ScriptBaker::ScriptBaker() : m_Data(GetCurrentFolder() + "\\data\\") {}

void ScriptBaker::Run(const std::vector<std::string>& arguments)
{
    const auto isChosen = [&](const char* option) {
        const auto names = [&](const std::string& argument) { return !argument.empty() && _stricmp(argument.c_str() + 1, option) == 0; };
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

void ScriptBaker::BakeFolder(const char* folder, const char* pattern, const char* binaryMark, const char* extension)
{
    std::vector<std::string> names;
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA((m_Data + folder + pattern).c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return;
    do
        if (!(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) && found.cFileName[0] != '.')
            names.push_back(found.cFileName);
    while (FindNextFileA(search, &found));
    FindClose(search);

    for (const std::string& name : names) {
        const bool isBinary = binaryMark && Contains(name, binaryMark);
        if (!isBinary && _stricmp(name.c_str(), "skinlist.txt") != 0)
            BakeFile(folder + name, m_Data + folder + name.substr(0, name.rfind('.')) + extension);
    }
}

void ScriptBaker::BakePartsTables()
{
    std::string table;
    if (!ReadTextFile((m_Data + "PartsTable.txt").c_str(), table)) {
        printf(" Invalid Working Folder!!");
        return;
    }
    for (size_t start = 0; start < table.size();) {
        const size_t end = std::min(table.find('\n', start), table.size());
        const std::string line = table.substr(start, end - start);
        start = end + 1;
        const auto has = [&](const char* part) { return Contains(line, part); };
        if (!has("PH_PARTS") && !has("PH_Parts") && !has(".txt") && !has(".TXT"))
            continue;
        const size_t open = line.find('"');
        const size_t close = open == std::string::npos ? open : line.find('"', open + 1);
        const std::string name = close == std::string::npos ? "" : line.substr(open + 1, close - open - 1);
        const size_t dot = name.rfind('.');
        if (dot == std::string::npos) {
            printf("something error");
            continue;
        }
        BakeFile(name.substr(0, dot) + ".txt", m_Data + name.substr(0, dot) + ".bin");
    }
}

void ScriptBaker::BakeFile(const std::string& name, const std::string& output)
{
    if (_access(output.c_str(), 0) == 0 && _access(output.c_str(), 2) != 0)
        return;   // kept by hand
    CParser parser;
    parser.Initialize(true);
    parser.EnableBlockComments(true);
    AddKeywords(parser, output);

    CTokenList tokens;
    if (!parser.ParseFile(m_Data.c_str(), name.c_str(), tokens)) {
        Print("[%s] file Not Found!!!\n", name);
        return;
    }
    if (Contains(name, "Briefing"))
        parser.SetIncludeDirectory((m_Data + "Briefing\\").c_str());
    const bool included = parser.ProcessHeaders(tokens);
    parser.SetIncludeDirectory(m_Data.c_str());
    if (!included) {
        Print("[%s] ProcessHeader Failed!!!\n", name);
        return;
    }
    if (!parser.ProcessMacros(tokens)) {
        Print("[%s] ProcessMacros Failed!!!\n", name);
        return;
    }
    CTokenArray array;
    array.Build(tokens);
    const std::string file = output.substr(output.rfind('\\') + 1);
    Print(array.SaveBinary(output.c_str(), 0) ? "Generate... [%s] \n" : "[%s] cannot be written!!!\n", file);
}
