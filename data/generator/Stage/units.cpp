// The table of unit types, and for each what it does in its animations and what it carries.
#include <algorithm>
#include <map>

#include "QmSOXFile.h"
#include "maker.h"
#include "motion.h"
#include "numbers.h"
#include "ASSignals.h"
#include "physicstext.h"
#include "script.h"

namespace {

constexpr int HIDDEN_PARTS = PARTS_SHOWN + 1;
constexpr int DEATH = 11;           // type of its motions
constexpr int MAN = 0, HORSE = 2;   // types of units

/// As programs write paths.
std::string GetPath(std::string name, const char* szExtension)
{
    std::replace(name.begin(), name.end(), '/', '\\');
    return name + szExtension;
}

std::string Upper(std::string text)
{
    for (char& nLetter : text)
        nLetter = char(toupper(nLetter));
    return text;
}

class Unit
{
public:
    Unit(const std::string& name, Script& script, const std::filesystem::path& source);

    std::vector<SOX_CELL> GetRow() const;
    void Write(Output& output) const;

private:
    void ReadPart(Script& script, int nChoice, int nGroup, int nKind);
    ASData GetInfo() const;
    ASSignalData GetSignals() const;
    int FindNext(const Motion& motion) const;
    std::string GetFile(const char* szEnding) const { return m_Folder + "/" + m_Name + szEnding; }

    std::string m_Name, m_Folder;
    const MotionSet* m_pMotions = nullptr;
    int m_nSkins = 1, m_nHealth = 1, m_nAttack = 0, m_nDefense = 0, m_nType = 0, m_nSize = 0, m_nOrbs = 25;
    int m_nDeath = 0;   // which of the deaths among its motions
    std::vector<ASData::PartList> m_Parts;
};

const MotionSet& GetMotionSet(const std::filesystem::path& source, const std::string& name)
{
    static std::map<std::string, MotionSet> sets;
    return sets.try_emplace(name, source / "motions" / (name + ".motion"), source).first->second;
}

Unit::Unit(const std::string& name, Script& script, const std::filesystem::path& source) : m_Name(name)
{
    const std::pair<const char*, int*> numbers[] = {
        {"skins", &m_nSkins}, {"health", &m_nHealth}, {"attack", &m_nAttack}, {"defense", &m_nDefense},
        {"type", &m_nType},   {"size", &m_nSize},     {"orbs", &m_nOrbs},     {"dies", &m_nDeath},
    };
    int nGroup = HIDDEN_PARTS;
    for (;;) {
        const auto pNumber =
            std::find_if(std::begin(numbers), std::end(numbers), [&](const auto& entry) { return script.Accept(entry.first); });
        if (pNumber != std::end(numbers))
            *pNumber->second = script.GetInt();
        else if (script.Accept("folder"))
            m_Folder = script.GetText();
        else if (script.Accept("motions"))
            m_pMotions = &GetMotionSet(source, script.GetText());
        else if (script.Accept("weapon"))
            ReadPart(script, PART_BY_SIGNAL, PARTS_SHOWN, PART_RIGID);
        else if (script.Accept("missile"))
            ReadPart(script, PART_BY_SIGNAL, HIDDEN_PARTS, PART_RIGID);
        else if (script.Accept("wears"))
            ReadPart(script, PART_WORN, ++nGroup, PART_RIGID);
        else if (script.Accept("cape"))
            m_Parts.push_back({"", {GetPath(script.GetText(), ".skin")}, PART_WORN, ++nGroup, PART_CLOTH});
        else
            break;
    }
    if (!m_pMotions)
        script.Fail(m_Name + " has no motions");
    if (m_nType == MAN)
        m_Parts.push_back({"", {GetPath(GetFile("_Body"), ".txt")}, PART_WORN, ++nGroup, PART_COLLISION_MESH});
    if (m_nType != HORSE)
        m_Parts.push_back({"", {GetPath(GetFile("_Ragdoll"), ".txt")}, PART_WORN, ++nGroup, PART_RAGDOLL});
}

void Unit::ReadPart(Script& script, int nChoice, int nGroup, int nKind)
{
    ASData::PartList& part = m_Parts.emplace_back();
    part.boneName = "Bip01 " + script.GetText();
    if (m_pMotions->GetSkeleton().Find(part.boneName) == -1)
        script.Fail("no " + part.boneName);
    while (script.IsText())
        part.partNames.push_back(GetPath(script.GetText(), ".skin"));
    part.nSelection = nChoice;
    part.nGroup = nGroup;
    part.nKind = nKind;
}

std::vector<SOX_CELL> Unit::GetRow() const
{
    const std::string upper = Upper(m_Name);
    return {m_Name.c_str(),
            GetPath(m_Folder, "\\").c_str(),
            m_Name.c_str(),
            m_nSkins,
            "",
            GetPath(m_pMotions->GetFile(), "").c_str(),
            m_nHealth,
            m_nAttack,
            m_nDefense,
            m_nType,
            m_nOrbs,
            m_nSize,
            (upper + ".as").c_str(),
            (upper + ".info").c_str(),
            -1};
}

int Unit::FindNext(const Motion& motion) const
{
    const auto& motions = m_pMotions->GetMotions();
    if (motion.nNext[0] == -1)
        return 0;
    const auto find = [&](int nIndex, int nAttribute) {
        return std::find_if(motions.begin(), motions.end(), [=, nType = motion.nNext[0]](const Motion& other) {
            return other.nType == nType && other.nIndex == nIndex && other.nAttribute == nAttribute;
        });
    };
    auto next = find(motion.nNext[1], motion.nNext[2]);
    if (next == motions.end())
        next = find(0, 0);   // heroes borrow motions of soldiers, but have no guard
    if (next == motions.end())
        throw std::runtime_error(m_pMotions->GetFile() + ": a motion names one that there is not");
    return int(next - motions.begin()) + 1;
}

ASData Unit::GetInfo() const
{
    ASData info;
    for (const Motion& motion : m_pMotions->GetMotions()) {
        constexpr int nBlendFrames = 8;
        int nIndex = motion.nIndex;
        if (motion.nType == DEATH && motion.nAttribute == 0 && (nIndex == 0 || nIndex == m_nDeath))
            nIndex = m_nDeath - nIndex;   // the game asks for the first one
        info.m_AniList.push_back({motion.nType, nIndex, FindNext(motion), nBlendFrames, motion.nStep, 0, motion.nAttribute});
    }
    info.m_PartLists = m_Parts;
    return info;
}

/// The signals of all animations, and where the weapon is while it strikes.
ASSignalData Unit::GetSignals() const
{
    ASSignalData data;
    const Skeleton& skeleton = m_pMotions->GetSkeleton();
    const int nBone = skeleton.Find(m_Parts.empty() ? "Bip01" : m_Parts[0].boneName);
    for (const Motion& motion : m_pMotions->GetMotions()) {
        ASSignalList& list = data.m_SignalLists.emplace_back();
        std::map<std::pair<int, int>, int> windows;   // blow and trail share theirs
        for (ASSignal signal : motion.Signals) {
            if (signal.m_nType == SIGNAL_WEAPON_HIT || signal.m_nType == SIGNAL_TRAIL) {
                const int nLength = signal.GetInt(SIGNAL_FRAMES);
                const auto [window, bNew] = windows.emplace(std::pair(signal.m_nFrame, nLength), int(data.m_Matrices.size()));
                signal.m_Param[signal.m_nType == SIGNAL_WEAPON_HIT ? HIT_MATRIX : int(TRAIL_MATRIX)] = window->second;
                for (int nFrame = 0; bNew && nFrame < nLength; ++nFrame) {
                    const Pose pose = motion.GetPose(float(signal.m_nFrame + nFrame));
                    D3DXMATRIX& matrix = data.m_Matrices.emplace_back(pose.GetWorld(nBone));
                    matrix._41 -= pose.GetRootPlace().x;   // the unit itself moves along the ground
                    matrix._43 -= pose.GetRootPlace().z;
                }
            }
            list.m_pSignal.push_back(signal);
        }
    }
    return data;
}

void Unit::Write(Output& output) const
{
    const std::string name = "data/as/" + Upper(m_Name);
    const auto put = [&](const char* szExtension, const auto& data) {
        output.Put(name + szExtension, [&](CTwDataStream* pStream) {
            data.Write(*pStream);
            return true;
        });
    };
    put(".info", GetInfo());
    put(".as", GetSignals());
    PhysicsText body, ragdoll;
    if (m_nType == MAN) {
        body.AddBody(m_pMotions->GetSkeleton());
        output.PutText("data/" + GetFile("_Body.txt"), body.Get());
    }
    if (m_nType != HORSE) {
        ragdoll.AddRagdoll(m_pMotions->GetSkeleton());
        output.PutText("data/" + GetFile("_Ragdoll.txt"), ragdoll.Get());
    }
}

void MakeUnits(const std::filesystem::path& source, Output& output)
{
    CQmSOXFile table;
    for (const char* szText : {"name", "unit folder", "skin name"})
        table.AddColumn(szText, SOX_CELL::TEXT);
    table.AddColumn("skin variation num", SOX_CELL::NUMBER);
    for (const char* szText : {"shadow skin name", "ani name"})
        table.AddColumn(szText, SOX_CELL::TEXT);
    for (const char* szNumber : {"mhp", "attack point", "defense point", "unit type", "Orb spark", "unit size"})
        table.AddColumn(szNumber, SOX_CELL::NUMBER);
    for (const char* szText : {"AS file", "Parts file"})
        table.AddColumn(szText, SOX_CELL::TEXT);
    table.AddColumn("Second Job Index", SOX_CELL::NUMBER);

    const CQmSOXFile earlier("data\\sox\\chardata.sox");
    NumberNames before, now;
    for (int nRow = 0; nRow < earlier.GetRowCount(); ++nRow)
        if (const SOX_CELL* pName = earlier.FindCell(nRow + 1, "name"))
            before[nRow] = pName->GetText();

    Script script(source / "units.txt");
    std::vector<std::string> names;
    while (!script.IsEnd()) {
        if (!script.Accept("unit"))
            script.Fail("unit is missing");
        const Unit unit(script.GetNumbered(0, names), script, source);
        now[int(names.size()) - 1] = names.back();
        table.AddRow(int(names.size()), unit.GetRow());
        unit.Write(output);
    }
    TellNewNames("units.txt", before, now, HasUnit);
    output.Put("data/sox/chardata.sox", [&](CTwDataStream* pStream) { return table.Save(*pStream); });
}

const Maker UNITS("units", MakeUnits);

}
