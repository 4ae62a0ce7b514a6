#include "proptable.h"

#include <algorithm>

#include "TWMapTypes.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include "maker.h"
#include "script.h"
#include "wintext.h"

namespace {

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
                while (script.IsText())
                    kind.Cells.push_back(script.GetText());
            else
                break;
        }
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

/// The map tool sets the middle of a prop into the middle of a cell, so an even number leaves half a cell open.
template <class Cells>
void MakeOdd(Cells& cells)
{
    if (cells.size() % 2 == 0)
        cells.insert(cells.begin() + cells.size() / 2, cells[cells.size() / 2]);
}

TWPropAttrFile MakeCells(const std::vector<PropKind>& kinds)
{
    TWPropAttrFile file;
    for (PropKind kind : kinds) {
        if (kind.Cells.empty())
            continue;
        const bool bOpens = kind.nType == PROP_TYPE_GATE || !kind.Broken.empty();
        if (!bOpens) {   // what opens fits the ground that it covers in Greyford
            MakeOdd(kind.Cells);
            std::for_each(kind.Cells.begin(), kind.Cells.end(), MakeOdd<std::string>);
        }
        TWPropAttrRecord& record = file.m_vecRecord.emplace_back();
        CopyText(record.szName, sizeof record.szName, (kind.Name + ".skin").c_str());
        record.nType = kind.nType;
        record.nWidth = kind.GetWidth();
        record.nHeight = int(kind.Cells.size());
        record.nLeft = record.nWidth / 2;
        record.nRight = record.nWidth - 1 - record.nLeft;
        record.nBottom = record.nHeight / 2;
        record.nTop = record.nHeight - 1 - record.nBottom;
        for (const std::string& row : kind.Cells)
            for (const char nDigit : row)
                record.vecCell.push_back(BYTE(nDigit - '0'));
    }
    return file;
}

void MakeProps(const std::filesystem::path& source, Output& output)
{
    const std::vector<PropKind>& kinds = GetPropKinds(source);
    const TWSkinList list = MakeList(kinds);
    output.PutSaved("data/prop/SkinList.txt", [&](const char* szPath) { return list.WriteText(szPath); });
    output.PutSaved("data/prop/SkinList.dat", [&](const char* szPath) { return list.WriteBinary(szPath); });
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
