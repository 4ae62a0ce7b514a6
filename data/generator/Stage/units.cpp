// The table of unit types, and for each what it does in its animations and what it carries.
#include <algorithm>
#include <map>

#include "QmSOXFile.h"
#include "maker.h"
#include "motion.h"
#include "ASSignals.h"
#include "physicstext.h"
#include "script.h"

namespace {

constexpr int hiddenParts = PARTS_SHOWN + 1;

/// As programs write paths.
std::string GetPath(std::string name, const char* extension)
{
    std::replace(name.begin(), name.end(), '/', '\\');
    return name + extension;
}

std::string Upper(std::string text)
{
    for (char& letter : text)
        letter = char(toupper(letter));
    return text;
}

class Unit
{
public:
    Unit(Script& script, const std::filesystem::path& source);

    std::vector<SOX_CELL> GetRow() const;
    void Write(Output& output) const;

private:
    void ReadPart(Script& script, int choice, int group, int kind);
    ASData GetInfo() const;
    ASSignalData GetSignals() const;
    int FindNext(const Motion& motion) const;
    std::string GetFile(const char* ending) const { return m_Folder + "/" + m_Name + ending; }

    std::string m_Name, m_Folder;
    const MotionSet* m_pMotions = nullptr;
    int m_nSkins = 1, m_nHealth = 1, m_nAttack = 0, m_nDefense = 0, m_nType = 0, m_nSize = 0, m_nOrbs = 25;
    std::vector<ASData::PartList> m_Parts;
};

const MotionSet& GetMotionSet(const std::filesystem::path& source, const std::string& name)
{
    static std::map<std::string, MotionSet> sets;
    return sets.try_emplace(name, source / "motions" / (name + ".motion"), source).first->second;
}

Unit::Unit(Script& script, const std::filesystem::path& source) : m_Name(script.GetText())
{
    const std::pair<const char*, int*> numbers[] = {
        {"skins", &m_nSkins}, {"health", &m_nHealth}, {"attack", &m_nAttack}, {"defense", &m_nDefense},
        {"type", &m_nType},   {"size", &m_nSize},     {"orbs", &m_nOrbs},
    };
    int group = hiddenParts;
    for (;;) {
        const auto number =
            std::find_if(std::begin(numbers), std::end(numbers), [&](const auto& entry) { return script.Accept(entry.first); });
        if (number != std::end(numbers))
            *number->second = script.GetInt();
        else if (script.Accept("folder"))
            m_Folder = script.GetText();
        else if (script.Accept("motions"))
            m_pMotions = &GetMotionSet(source, script.GetText());
        else if (script.Accept("weapon"))
            ReadPart(script, PART_BY_SIGNAL, PARTS_SHOWN, PART_RIGID);
        else if (script.Accept("missile"))
            ReadPart(script, PART_BY_SIGNAL, hiddenParts, PART_RIGID);
        else if (script.Accept("wears"))
            ReadPart(script, PART_WORN, ++group, PART_RIGID);
        else if (script.Accept("cape"))
            m_Parts.push_back({"", {GetPath(script.GetText(), ".skin")}, PART_WORN, ++group, PART_CLOTH});
        else
            break;
    }
    if (!m_pMotions)
        script.Fail(m_Name + " has no motions");
    if (m_nType == 0) {
        m_Parts.push_back({"", {GetPath(GetFile("_Body"), ".txt")}, PART_WORN, ++group, PART_COLLISION_MESH});
        m_Parts.push_back({"", {GetPath(GetFile("_Ragdoll"), ".txt")}, PART_WORN, ++group, PART_RAGDOLL});
    }
}

void Unit::ReadPart(Script& script, int choice, int group, int kind)
{
    ASData::PartList& part = m_Parts.emplace_back();
    part.boneName = "Bip01 " + script.GetText();
    if (m_pMotions->GetSkeleton().Find(part.boneName) == -1)
        script.Fail("no " + part.boneName);
    while (script.IsText())
        part.partNames.push_back(GetPath(script.GetText(), ".skin"));
    part.nSelection = choice;
    part.nGroup = group;
    part.nKind = kind;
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
        return std::find_if(motions.begin(), motions.end(), [=, type = motion.nNext[0]](const Motion& other) {
            return other.nType == type && other.nIndex == nIndex && other.nAttribute == nAttribute;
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
        const bool quick = motion.nType == 6 || (motion.nType >= 9 && motion.nType <= 17);
        info.m_AniList.push_back({motion.nType, motion.nIndex, FindNext(motion), quick ? 4 : 8, motion.nStep, 0, motion.nAttribute});
    }
    info.m_PartLists = m_Parts;
    return info;
}

/// The signals of all animations, and where the weapon is while it strikes.
ASSignalData Unit::GetSignals() const
{
    ASSignalData data;
    const Skeleton& skeleton = m_pMotions->GetSkeleton();
    const int bone = skeleton.Find(m_Parts.empty() ? "Bip01" : m_Parts[0].boneName);
    for (const Motion& motion : m_pMotions->GetMotions()) {
        ASSignalList& list = data.m_SignalLists.emplace_back();
        std::map<std::pair<int, int>, int> windows;   // blow and trail share theirs
        for (ASSignal signal : motion.Signals) {
            if (signal.m_nType == SIGNAL_WEAPON_HIT || signal.m_nType == SIGNAL_TRAIL) {
                const int length = signal.GetInt(SIGNAL_FRAMES);
                const auto [window, bNew] = windows.emplace(std::pair(signal.m_nFrame, length), int(data.m_Matrices.size()));
                signal.m_Param[signal.m_nType == SIGNAL_WEAPON_HIT ? HIT_MATRIX : int(TRAIL_MATRIX)] = window->second;
                for (int frame = 0; bNew && frame < length; frame++) {
                    const Pose pose = motion.GetPose(float(signal.m_nFrame + frame));
                    D3DXMATRIX& matrix = data.m_Matrices.emplace_back(pose.GetWorld(bone));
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
    const auto put = [&](const char* extension, const auto& data) {
        output.Put(name + extension, [&](CTwDataStream* stream) {
            data.Write(*stream);
            return true;
        });
    };
    put(".info", GetInfo());
    put(".as", GetSignals());
    if (m_nType != 0)
        return;
    for (const bool hits : {true, false}) {
        PhysicsText text;
        text.AddBody(m_pMotions->GetSkeleton(), hits);
        output.PutText("data/" + GetFile(hits ? "_Body.txt" : "_Ragdoll.txt"), text.Get());
    }
}

void MakeUnits(const std::filesystem::path& source, Output& output)
{
    CQmSOXFile table;
    for (const char* text : {"name", "unit folder", "skin name"})
        table.AddColumn(text, SOX_CELL::TEXT);
    table.AddColumn("skin variation num", SOX_CELL::NUMBER);
    for (const char* text : {"shadow skin name", "ani name"})
        table.AddColumn(text, SOX_CELL::TEXT);
    for (const char* number : {"mhp", "attack point", "defense point", "unit type", "Orb spark", "unit size"})
        table.AddColumn(number, SOX_CELL::NUMBER);
    for (const char* text : {"AS file", "Parts file"})
        table.AddColumn(text, SOX_CELL::TEXT);
    table.AddColumn("Second Job Index", SOX_CELL::NUMBER);

    Script script(source / "units.txt");
    for (int key = 1; !script.IsEnd(); key++) {
        if (!script.Accept("unit"))
            script.Fail("unit is missing");
        const Unit unit(script, source);
        table.AddRow(key, unit.GetRow());
        unit.Write(output);
    }
    output.Put("data/sox/chardata.sox", [&](CTwDataStream* stream) { return table.Save(*stream); });
}

const Maker Units("units", MakeUnits);

}
