/*
 * Carries the skin list between m_vecLine and two file forms: comma-separated text with groups,
 * and a binary table of skins alone. Both readers fill a local vector and move it into m_vecLine
 * only once the whole input has passed, so a failure changes nothing. A text line is split at its
 * commas, has its name put together again and is then read by position. ListNumbers sets the order
 * of the whole numbers for reading and writing the table. The table holds no groups, depths,
 * bAroundStamp, fSearchDistance or nExport, so a list that went through it comes back flat and
 * with defaults there.
 */
#include "TWSkinList.h"
#include "Parser.h"
#include "TWMapReport.h"
#include "filesave.h"
#include "twfilestream.h"
#include "winfile.h"
#include "wintext.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

namespace {

// 4 bytes of type id, 64 of name and 9 numbers of 4 bytes make 104. The full record adds a tenth
// number and two names of 32 bytes: 104 + 4 + 64 = 172.
constexpr size_t SHORT_RECORD_SIZE = 104;   // older files: without shadow type and effect names
constexpr size_t RECORD_SIZE = 172;
// Upper bound for nBufferIndex and nLinkID in ReadBinary; the lower one is -1, for none.
constexpr int HIGHEST_TYPE = 0xFFFF;

// Empty fields are kept, as ReadSkin goes by position: "a,,b" gives three fields, and a line
// without commas gives one.
std::vector<std::string> SplitFields(const std::string& line)
{
    std::vector<std::string> fields;
    const char* szField = line.c_str();
    while (const char* szComma = FindChar(szField, ',')) {
        fields.emplace_back(szField, szComma);
        szField = szComma + 1;
    }
    fields.emplace_back(szField);
    return fields;
}

// Empty or non-numeric text gives 0, which ReadSkin relies on for fields that a line lacks.
int ToInt(const std::string& field) { return int(strtol(field.c_str(), nullptr, 10)); }

// In the text, 0 or an empty field stands for no index, which is -1 in memory. A -1 that WriteText
// wrote stays -1.
int ToIndex(const std::string& field)
{
    const int n = ToInt(field);
    return n == 0 ? -1 : n;
}

/// The whole numbers among a skin's properties, in the order in which the game's table holds them.
template <class Line>
auto ListNumbers(Line& line)
{
    // The order is the file format. nShadowType must stay last, because ReadBinary drops the last
    // pointer for short records. As a template it serves const lines when writing and changeable
    // ones when reading; the pointers are good only while the line lives.
    return std::vector{&line.nClipType, &line.nBroken, &line.nClimb,      &line.nRecvShadow, &line.nDynamic,
                       &line.nPropType, &line.nLinkID, &line.nAlphaBlock, &line.nFxIndex,    &line.nShadowType};
}

/// Names of files may hold commas, too: a skin's ends with its extension.
void JoinName(std::vector<std::string>& fields)
{
    const auto isEnd = [](const std::string& field) {
        constexpr size_t nLength = 5;
        return field.size() >= nLength && _stricmp(field.c_str() + field.size() - nLength, ".skin") == 0;
    };
    // With "5,a,b.skin,2" the fields are 5 | a | b.skin | 2 and end is at "b.skin"; the loop makes
    // field 1 "a,b.skin" and the erase leaves 5 | a,b.skin | 2. If field 1 already has the
    // extension, loop and erase do nothing. If no field has it, the fields stay as they are. At
    // least two fields are required.
    const auto end = std::find_if(fields.begin() + 1, fields.end(), isEnd);
    for (auto field = fields.begin() + 2; end != fields.end() && field <= end; ++field)
        fields[1] += ',' + *field;
    if (end != fields.end())
        fields.erase(fields.begin() + 2, end + 1);
}

bool ReadSkin(const std::string& text, TWSkinListLine& line)
{
    std::vector<std::string> fields = SplitFields(text);
    if (fields.size() < 2)
        return false;
    // Must come before the fields are taken by position, since each comma in the name shifts the
    // later ones.
    JoinName(fields);
    // Pads a line with fewer properties, so that the fixed positions up to 16 exist; the added
    // ones read as 0, -1 or an empty name. Fields beyond the seventeenth are ignored.
    fields.resize(std::max<size_t>(fields.size(), 17));
    line.nBufferIndex = ToInt(fields[0]);
    CopyText(line.szName, sizeof line.szName, fields[1].c_str());
    line.nClipType = ToInt(fields[2]);
    line.bAroundStamp = ToInt(fields[3]) != 0;
    line.fSearchDistance = strtof(fields[4].c_str(), nullptr);
    line.nBroken = ToInt(fields[5]);
    line.nClimb = ToInt(fields[6]);
    line.nRecvShadow = ToInt(fields[7]);
    line.nDynamic = ToInt(fields[8]);
    line.nPropType = ToInt(fields[9]);
    line.nLinkID = ToIndex(fields[10]);
    line.nAlphaBlock = ToInt(fields[11]);
    line.nFxIndex = ToIndex(fields[12]);
    line.nShadowType = ToInt(fields[13]);
    line.nExport = ToInt(fields[14]);
    for (int i = 0; i < 2; ++i)
        CopyText(line.szFxName[i], sizeof line.szFxName[i], fields[15 + i].c_str());
    return true;
}

}

bool TWSkinList::ReadText(const char* szPath)
{
    std::string text;
    if (!ReadTextFile(szPath, text)) {
        MapReport("The skin list %s cannot be opened.", szPath);
        return false;
    }
    text = FromEditor(text);
    std::vector<TWSkinListLine> lines;
    // nBase is the depth of the first group, -1 until one is read. nGroupDepth starts at -1 so
    // that skins before any group get depth 0.
    int nBase = -1, nGroupDepth = -1;   // depths count from the first group
    size_t nStart = text.find('\n');    // the count of skins stands for people
    while (nStart != std::string::npos) {
        // The increment steps over the line break that nStart points to. A last line without a
        // break gives npos, which takes the rest of the text and ends the loop.
        const size_t nEnd = text.find('\n', ++nStart);
        const std::string line = text.substr(nStart, nEnd == std::string::npos ? nEnd : nEnd - nStart);
        nStart = nEnd;
        if (line.empty())
            continue;
        TWSkinListLine read;
        if (line[0] == ';') {
            // The last comma counts, as a group's name may hold commas itself.
            const size_t nComma = line.rfind(',');
            const int nDepth = nComma == std::string::npos ? 0 : ToInt(line.substr(nComma + 1));
            nBase = nBase < 0 ? nDepth : nBase;
            // If the first group has depth 1, it becomes 0, a later group of depth 2 becomes 1 and
            // the skins in that one get 2. A group above the first one is held at 0.
            nGroupDepth = std::max(nDepth - nBase, 0);
            read.bGroup = true;
            read.nDepth = nGroupDepth;
            // For ";Trees,2" the comma is at 6, so 5 characters from position 1 give "Trees".
            CopyText(read.szName, sizeof read.szName, line.substr(1, nComma == std::string::npos ? nComma : nComma - 1).c_str());
        } else {
            read.nDepth = nGroupDepth + 1;
            if (!ReadSkin(line, read)) {
                MapReport("The skin list %s is damaged: %s", szPath, line.c_str());
                // One line without a comma rejects the whole file, and the lines read so far are
                // dropped.
                return false;
            }
        }
        lines.push_back(read);
    }
    m_vecLine = std::move(lines);
    return true;
}

bool TWSkinList::WriteText(const char* szPath) const
{
    FileSave save(szPath);
    {
        // The inner block closes the file before Commit is called on it.
        const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenTextFile(save.GetPath(), "w"), fclose);
        if (!file)
            return false;
        fprintf(file.get(), "%d\n", int(std::count_if(m_vecLine.begin(), m_vecLine.end(), [](const auto& line) { return !line.bGroup; })));
        // The order of the fields must match the positions in ReadSkin. The depth of a skin is not
        // written, because ReadText derives it from the group above.
        for (const TWSkinListLine& line : m_vecLine)
            if (line.bGroup)
                fprintf(file.get(), ";%s,%d\n", line.szName, line.nDepth);
            else
                fprintf(file.get(), "%d,%s,%d,%d,%f,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d,%s,%s\n", line.nBufferIndex, line.szName, line.nClipType,
                        line.bAroundStamp, line.fSearchDistance, line.nBroken, line.nClimb, line.nRecvShadow, line.nDynamic, line.nPropType,
                        line.nLinkID, line.nAlphaBlock, line.nFxIndex, line.nShadowType, line.nExport, line.szFxName[0], line.szFxName[1]);
    }
    return save.Commit();
}

bool TWSkinList::ReadBinary(const char* szPath)
{
    CTwFileStream stream(szPath);
    int nSkins = 0;
    if (!stream.IsValid()) {
        MapReport("The skin list %s cannot be opened.", szPath);
        return false;
    }
    const bool bCounted = stream.ReadValue(nSkins) && nSkins >= 0;
    const size_t nSize = stream.GetLeft();
    // The size alone tells the two layouts apart: 10 skins take 1040 bytes in the short one and
    // 1720 in the full one.
    const bool bShort = nSize == nSkins * SHORT_RECORD_SIZE;
    bool bGood = bCounted && (bShort || nSize == nSkins * RECORD_SIZE);
    // Room is made only after the count has been matched with the bytes left, so a damaged count
    // cannot ask for a huge list.
    std::vector<TWSkinListLine> lines(bGood ? nSkins : 0);
    for (TWSkinListLine& line : lines) {
        stream.ReadValue(line.nBufferIndex);
        stream.Read(line.szName, sizeof line.szName, 0);
        // The file may fill all 64 bytes, so the end is set here.
        line.szName[sizeof line.szName - 1] = 0;
        std::vector<int*> numbers = ListNumbers(line);
        // bShort counts as 1 and takes off nShadowType, which keeps its default 0.
        numbers.resize(numbers.size() - bShort);
        for (int* pNumber : numbers)
            stream.ReadValue(*pNumber);
        for (auto& szName : line.szFxName) {
            if (!bShort)
                stream.Read(szName, sizeof szName, 0);
            szName[sizeof szName - 1] = 0;
        }
        bGood = bGood && std::max(line.nBufferIndex, line.nLinkID) <= HIGHEST_TYPE && std::min(line.nBufferIndex, line.nLinkID) >= -1;
    }
    if (!bGood) {
        MapReport("The skin list %s is damaged.", szPath);
        return false;
    }
    m_vecLine = std::move(lines);
    return true;
}

bool TWSkinList::WriteBinary(const char* szPath) const
{
    // Records are written in the full layout, also when the list was read from a short one. The
    // count leaves out groups, as ReadBinary compares it with the size.
    return TwSaveStream(szPath, [&](CTwDataStream& stream) {
        stream.WriteValue(int(std::count_if(m_vecLine.begin(), m_vecLine.end(), [](const auto& line) { return !line.bGroup; })));
        for (const TWSkinListLine& line : m_vecLine) {
            if (line.bGroup)
                continue;
            stream.WriteValue(line.nBufferIndex);
            stream.Write(line.szName, sizeof line.szName, 0);
            for (const int* pNumber : ListNumbers(line))
                stream.WriteValue(*pNumber);
            for (const auto& szName : line.szFxName)
                stream.Write(szName, sizeof szName, 0);
        }
    });
}
