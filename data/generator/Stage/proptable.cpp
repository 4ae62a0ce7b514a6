#include "proptable.h"

#include <algorithm>
#include <cstdio>

#include "TWMapTypes.h"
#include "TWSkinList.h"
#include "maker.h"
#include "numbers.h"
#include "script.h"
#include "winpath.h"
#include "wintext.h"

namespace {

/// A row each from +z to -z, a digit each from -x to +x.
void ReadCells(Script& script, TWPropAttrRecord& ground)
{
    for (; script.IsText(); ++ground.nHeight) {
        const std::string row = script.GetText();
        if (ground.nHeight > 0 && int(row.size()) != ground.nWidth)
            script.Fail("the rows of cells differ in length");
        ground.nWidth = int(row.size());
        for (const char nDigit : row)
            ground.vecCell.push_back(BYTE(nDigit - '0'));
    }
    ground.nLeft = ground.nWidth / 2;
    ground.nRight = ground.nWidth - 1 - ground.nLeft;
    ground.nBottom = ground.nHeight / 2;
    ground.nTop = ground.nHeight - 1 - ground.nBottom;
}

std::vector<PropKind> ReadKinds(const std::filesystem::path& path)
{
    Script script(path);
    std::vector<PropKind> kinds;
    std::vector<std::string> names;
    std::string group;
    while (!script.IsEnd()) {
        if (script.Accept("group")) {
            group = script.GetText();
            continue;
        }
        if (!script.Accept("prop"))
            script.Fail("prop is missing");
        PropKind& kind = kinds.emplace_back();
        kind.Name = script.GetNumbered(1, names);
        kind.Group = group;
        kind.nID = int(kinds.size());
        for (;;) {
            if (script.Accept("kind"))
                kind.nType = script.GetInt();
            else if (script.Accept("breaks"))
                kind.Broken = script.GetText();
            else if (script.Accept("effect"))
                kind.nEffect = script.GetInt();
            else if (script.Accept("fades"))
                kind.bFades = true;
            else if (script.Accept("rolls"))
                kind.bRolls = true;
            else if (script.Accept("solid"))
                kind.bSolid = true;
            else if (script.Accept("wall"))
                kind.bWall = true;
            else if (script.Accept("shadow"))
                kind.bShadow = true;
            else if (script.Accept("cells"))
                ReadCells(script, kind.Ground);
            else
                break;
        }
        CopyText(kind.Ground.szName, sizeof kind.Ground.szName, (kind.Name + ".skin").c_str());
        kind.Ground.nType = kind.nType;
    }
    return kinds;
}

int FindKind(const std::vector<PropKind>& kinds, const std::string& name)
{
    const auto found = std::find_if(kinds.begin(), kinds.end(), [&](const PropKind& kind) { return kind.Name == name; });
    return found == kinds.end() ? -1 : found->nID;
}

TWSkinList MakeList(const std::vector<PropKind>& kinds)
{
    TWSkinList list;
    std::string group;
    for (const PropKind& kind : kinds) {
        if (kind.Group != group) {
            TWSkinListLine& line = list.m_vecLine.emplace_back();
            line.bGroup = true;
            CopyText(line.szName, sizeof line.szName, kind.Group.c_str());
            group = kind.Group;
        }
        TWSkinListLine& line = list.m_vecLine.emplace_back();
        line.nDepth = 1;
        CopyText(line.szName, sizeof line.szName, (kind.Name + ".skin").c_str());
        line.nBufferIndex = kind.nID;
        line.nBroken = !kind.Broken.empty();
        line.nLinkID = FindKind(kinds, kind.Broken);
        line.nClimb = kind.bSolid;
        line.nDynamic = kind.bRolls;
        line.nPropType = kind.nType;
        line.nAlphaBlock = kind.bFades;
        line.nFxIndex = kind.nEffect;
        line.nShadowType = kind.bShadow;
    }
    return list;
}

TWPropAttrFile MakeCells(const std::vector<PropKind>& kinds)
{
    TWPropAttrFile file;
    for (const PropKind& kind : kinds)
        file.m_vecRecord.push_back(kind.Ground);
    return file;
}

NumberNames GetNames(const TWSkinList& list)
{
    NumberNames names;
    for (const TWSkinListLine& line : list.m_vecLine)
        if (!line.bGroup)
            names.emplace(line.nBufferIndex, line.szName);
    return names;
}

/// Of the game's table, as the start folder has it.
NumberNames ReadNames(const std::string& table)
{
    TWSkinList list;
    if (std::filesystem::exists(table))
        list.ReadBinary(ToDrivePath(std::filesystem::absolute(table).string()).c_str());
    return GetNames(list);
}

/// Two people may have added a prop each.
void TellSharedNumbers(const TWSkinList& list, NumberNames names)
{
    for (const TWSkinListLine& line : list.m_vecLine) {
        const auto name = names.emplace(line.nBufferIndex, line.szName).first;
        if (!line.bGroup && line.nBufferIndex != -1 && name->second != line.szName)
            std::printf(
                "SkinList.txt: %s has the number %d of %s: give it another one in the prop manager, and choose it again in its maps\n",
                line.szName, line.nBufferIndex, name->second.c_str());
    }
}

void MakeProps(const std::filesystem::path& source, Output& output)
{
    const std::string text = "data/prop/SkinList.txt", table = "data/prop/SkinList.dat";
    const std::vector<PropKind>& kinds = GetPropKinds(source);
    TWSkinList list = MakeList(kinds);
    output.PutSaved(text, [&](const char* szPath) { return list.WriteText(szPath); });
    if (const auto saved = source / "prop/SkinList.txt"; std::filesystem::exists(saved)) {
        const NumberNames written = GetNames(list);   // which the text of a map means
        list.ReadText(ToDrivePath(saved.string()).c_str());
        TellSharedNumbers(list, written);
    }
    const NumberNames before = ReadNames(table);
    output.PutFollower(table, text, [&](const char* szPath) { return list.WriteBinary(szPath); });
    TellNewNames("SkinList.txt", before, ReadNames(table), HasProp);
    const TWPropAttrFile cells = MakeCells(kinds);
    output.PutSaved("data/prop/PropAttr.twattr", [&](const char* szPath) { return cells.Write(szPath); });
}

const Maker PROPS("props", MakeProps);

}

const std::vector<PropKind>& GetPropKinds(const std::filesystem::path& source)
{
    static const std::vector<PropKind> kinds = ReadKinds(source / "props.txt");
    return kinds;
}
