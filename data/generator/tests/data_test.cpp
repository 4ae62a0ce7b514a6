// The files of the start folder as programs will read them.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <queue>
#include <set>

#include "ASData.h"
#include "ASSignals.h"
#include "QmUnitTable.h"
#include "TWFileManager.h"
#include "TWGroundCell.h"
#include "TWMapTypes.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include "TWTriggerManager.h"
#include "navigationmesh.h"
#include "twani.h"
#include "twfilestream.h"
#include "twmeshfile.h"
#include "twparticlefile.h"
#include "twskinfile.h"
#include "winpath.h"

namespace {

namespace fs = std::filesystem;

const fs::path DATA = fs::path(RUN_DIR) / "data";

std::string Lower(std::string text)
{
    std::transform(text.begin(), text.end(), text.begin(), [](unsigned char c) { return tolower(c); });
    return text;
}

/// As programs name it: below data, in any letter case, with backslashes.
std::string GetPath(std::string name)
{
    std::replace(name.begin(), name.end(), '\\', '/');
    return ToDrivePath((DATA / name).string());
}

bool Exists(const std::string& name) { return CTwFileStream(GetPath(name).c_str()).IsValid(); }

std::string ReadBytes(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

std::vector<fs::path> ListFiles()
{
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(DATA))
        if (entry.is_regular_file())
            files.push_back(entry.path());
    return files;
}

template <class File>
bool Load(File& file, bool (File::*pfnRead)(CTwDataStream*), const fs::path& path)
{
    CTwFileStream stream(ToDrivePath(path.string()).c_str());
    return stream.IsValid() && (file.*pfnRead)(&stream);
}

}

TEST(StarterData, SkinsHaveAllThatTheyName)
{
    int nSkins = 0;
    for (const fs::path& path : ListFiles()) {
        if (Lower(path.extension().string()) != ".skin" && !path.filename().string().ends_with("_dy.tm"))
            continue;
        ++nSkins;
        SCOPED_TRACE(path.string());
        const std::string folder = path.parent_path().lexically_relative(DATA).string() + "/";
        TwSkinFile skin;
        TwMeshFile mesh;
        ASSERT_TRUE(Load(skin, &TwSkinFile::Read, path));
        ASSERT_TRUE(Load(mesh, &TwMeshFile::Read, path.parent_path() / skin.MeshFile));
        for (const TwMeshLevel& level : mesh.Levels)
            EXPECT_EQ(std::count_if(level.SubMeshes.begin(), level.SubMeshes.end(), [](const auto& s) { return s.bMaterial; }),
                      skin.SubMeshes.size());
        for (const TwSkinFileSubMesh& subMesh : skin.SubMeshes) {
            EXPECT_TRUE(Exists("Material/" + subMesh.EffectFile)) << subMesh.EffectFile;
            for (const std::string& texture : subMesh.Textures)
                EXPECT_TRUE(Exists(folder + texture)) << texture;
        }
    }
    EXPECT_GT(nSkins, 60);
}

// A loaded file is found again by its bare name.
TEST(StarterData, FilesOfOneNameAreAlike)
{
    const std::set<std::string> shared = {".dds", ".tm", ".ta", ".skin", ".fx", ".tpf", ".tfx", ".txt"};
    std::map<std::string, fs::path> first;
    for (const fs::path& path : ListFiles()) {
        if (!shared.count(Lower(path.extension().string())))
            continue;
        const auto [other, bIsNew] = first.emplace(Lower(path.filename().string()), path);
        EXPECT_TRUE(bIsNew || ReadBytes(path) == ReadBytes(other->second)) << path << " " << other->second;
    }
}

TEST(StarterData, UnitsHaveTheirFilesAndAnimations)
{
    CTwFileStream stream(GetPath("sox/chardata.sox").c_str());
    CQmUnitTable table;
    ASSERT_TRUE(table.Load(stream));
    ASSERT_EQ(table.GetCount(), 11);
    for (int id = 0; id < table.GetCount(); ++id) {
        const UNIT_RECORD& unit = *table.GetUnit(id);
        SCOPED_TRACE(unit.szName);
        for (int nSkin = 1; nSkin <= unit.nSkinVariation; ++nSkin)
            EXPECT_TRUE(Exists(std::string(unit.szFolder) + unit.szSkin + std::to_string(nSkin) + ".skin"));
        CTwAni ani;
        CTwFileStream aniStream(GetPath(unit.szAni).c_str());
        ASSERT_TRUE(aniStream.IsValid() && ani.Load(&aniStream, false));
        ASData info;
        ASSignalData signals;
        ASSERT_TRUE(info.Load(GetPath(std::string("as/") + unit.szInfoFile).c_str()));
        signals.Load(GetPath(std::string("as/") + unit.szSignalFile).c_str());
        EXPECT_EQ(int(info.m_AniList.size()), ani.GetAniCount());
        EXPECT_EQ(signals.m_SignalLists.size(), info.m_AniList.size());
        for (const int nType : {1, 3, 9, 11})
            EXPECT_NE(info.FindAni(nType, 0, 0), -1) << nType;
        for (const ASData::PartList& part : info.m_PartLists)
            for (const std::string& name : part.partNames)
                EXPECT_TRUE(Exists(name)) << name;
        for (const ASSignalList& list : signals.m_SignalLists)
            for (const ASSignal& signal : list.m_pSignal)
                EXPECT_TRUE(signal.m_nType != SIGNAL_WEAPON_HIT ||
                            signal.GetInt(HIT_MATRIX) + signal.GetInt(SIGNAL_FRAMES) <= int(signals.m_Matrices.size()));
    }
}

TEST(StarterData, HeroesStayInTheSaddle)
{
    constexpr int nRiding = 1024;
    const struct { int nType, nIndex; } motions[] = {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {12, 0}, {15, 0}, {15, 1}, {15, 2}};
    for (const std::string unit : {"WARDEN", "DUELIST"}) {
        ASData info;
        ASSERT_TRUE(info.Load(GetPath("as/" + unit + ".info").c_str()));
        for (const auto& motion : motions) {
            const int nAni = info.FindAni(motion.nType, motion.nIndex, nRiding);   // another one, if this is missing
            ASSERT_NE(nAni, -1);
            EXPECT_TRUE(info.GetAniAttr(nAni) == nRiding && info.GetAniIndex(nAni) == motion.nIndex)
                << unit << " " << motion.nType << " " << motion.nIndex;
        }
    }
}

/// The place of a node of a weapon, as its blows move it.
D3DXVECTOR3 GetNode(const TwMeshFile& mesh, const char* szName)
{
    for (const TwSubMeshData& subMesh : mesh.Levels[0].SubMeshes)
        if (subMesh.NodeName == szName)
            return D3DXVECTOR3(subMesh.NodeMatrix.m[3]);
    ADD_FAILURE() << "no " << szName;
    return {0, 0, 0};
}

TEST(StarterData, BlowsReachWhoStandsInFront)
{
    for (const std::string unit : {"WARDEN", "DUELIST", "SPEARMAN", "RAIDER", "SLINGER", "RIDER", "CAPTAIN", "WARLORD"}) {
        ASData info;
        ASSignalData signals;
        TwMeshFile weapon;
        ASSERT_TRUE(info.Load(GetPath("as/" + unit + ".info").c_str()));
        signals.Load(GetPath("as/" + unit + ".as").c_str());
        std::string mesh = info.m_PartLists[0].partNames[0];
        std::replace(mesh.begin(), mesh.end(), '\\', '/');
        ASSERT_TRUE(Load(weapon, &TwMeshFile::Read, (DATA / mesh).replace_extension(".tm")));
        const D3DXVECTOR3 tip = GetNode(weapon, "collision1");
        int nBlows = 0;
        for (size_t nAni = 0; nAni < info.m_AniList.size(); ++nAni)
            for (const ASSignal& signal : signals.GetSignals(int(nAni)).m_pSignal) {
                if (signal.m_nType != SIGNAL_WEAPON_HIT)
                    continue;
                ++nBlows;
                float fReach = 0;
                D3DXVECTOR3 before{};
                for (int nFrame = 0; nFrame < signal.GetInt(SIGNAL_FRAMES); ++nFrame) {
                    D3DXVECTOR3 now;
                    D3DXVec3TransformCoord(&now, &tip, &signals.m_Matrices[signal.GetInt(HIT_MATRIX) + nFrame]);
                    for (float t = nFrame ? 0.1f : 1; t < 1.05f; t += 0.1f) {
                        const D3DXVECTOR3 place = before + (now - before) * t;
                        if (std::abs(place.x) < 40 && place.y > 0 && place.y < 180)
                            fReach = std::max(fReach, place.z);
                    }
                    before = now;
                }
                EXPECT_GT(fReach, 105) << unit << " " << info.m_AniList[nAni].nType << " " << info.m_AniList[nAni].nIndex;
            }
        EXPECT_GT(nBlows, 3);
    }
}

class Greyford : public testing::Test
{
protected:
    void SetUp() override { ASSERT_TRUE(m_Map.LoadMap(GetPath("map/Greyford.twmap").c_str())); }

    bool HasPlace(const std::string& name) const
    {
        const auto is = [&](const auto& place) { return name == place.szName; };
        return std::any_of(m_Map.m_vecTroop.begin(), m_Map.m_vecTroop.end(), is) ||
               std::any_of(m_Map.m_vecArea.begin(), m_Map.m_vecArea.end(), is) ||
               std::any_of(m_Map.m_vecPath.begin(), m_Map.m_vecPath.end(), is) ||
               std::any_of(m_Map.m_vecProp.begin(), m_Map.m_vecProp.end(), is);
    }

    TWFileManager m_Map;
};

TEST_F(Greyford, NamesFilesThatExist)
{
    TWSkinList list;
    ASSERT_TRUE(list.ReadBinary(GetPath("prop/SkinList.dat").c_str()));
    for (const TWSkinListLine& line : list.m_vecLine)
        EXPECT_TRUE(Exists(std::string("prop/") + line.szName)) << line.szName;
    for (const TWMapProp& prop : m_Map.m_vecProp)
        EXPECT_TRUE(
            std::any_of(list.m_vecLine.begin(), list.m_vecLine.end(), [&](const auto& l) { return l.nBufferIndex == prop.nTypeID; }));
    for (const auto& szLayer : m_Map.m_szLayer)
        EXPECT_TRUE(Exists(std::string("map/") + szLayer)) << szLayer;
    EXPECT_TRUE(Exists(std::string("sky/") + m_Map.GetSkySkin()));
    EXPECT_TRUE(Exists(std::string("AI/Troop/") + m_Map.GetTroopAIScript()));
    EXPECT_TRUE(Exists(std::string("prop/") + m_Map.GetBillboardTexture()));
}

TEST(StarterProps, HaveTheirMiddleInACell)
{
    TWPropAttrFile file;
    ASSERT_TRUE(file.Read(GetPath("prop/PropAttr.twattr").c_str()));
    for (const TWPropAttrRecord& record : file.m_vecRecord) {
        const bool bOpens = record.nType == PROP_TYPE_GATE || record.nType == PROP_TYPE_BRIDGE;
        EXPECT_TRUE(bOpens || (record.nLeft == record.nRight && record.nTop == record.nBottom)) << record.szName;
    }
}

TEST_F(Greyford, TriggersNameWhatTheMapHas)
{
    TWTriggerManager triggers(false);
    ASSERT_TRUE(triggers.LoadBinary(GetPath("map/Greyford.twtrg").c_str()));
    ASSERT_FALSE(triggers.m_Triggers.empty());
    const auto check = [&](const auto& items) {
        for (const auto& pItem : items)
            for (const TWTriggerDefaultData& value : pItem->m_Params)
                EXPECT_TRUE(!value.IsString() || HasPlace(value.GetString())) << value.GetString();
    };
    for (const auto& pTrigger : triggers.m_Triggers) {
        check(pTrigger->m_Conditions);
        check(pTrigger->m_Actions);
    }
}

// Over the ford, and through the gate.
TEST_F(Greyford, TheWarlordCanBeReached)
{
    NavigationMesh mesh;
    std::vector<NAV_EVENT_INFO> regions;
    m_Map.BuildNavigation(mesh, regions);
    ASSERT_EQ(regions.size(), 2u);
    NavigationCell *pStart = nullptr, *pEnd = nullptr;
    mesh.SnapToMesh({12000, 0, 3500}, &pStart);
    mesh.SnapToMesh({17500, 0, 20500}, &pEnd);
    ASSERT_TRUE(pStart && pEnd);
    const auto isReached = [&](bool bGateOpen) {
        std::set<const NavigationCell*> seen{pStart};
        std::queue<const NavigationCell*> open({pStart});
        for (; !open.empty(); open.pop())
            for (const NavigationCell* pNext : open.front()->m_pLink)
                if (pNext && (bGateOpen || !pNext->m_bArea) && seen.insert(pNext).second)
                    open.push(pNext);
        return seen.count(pEnd) > 0;
    };
    EXPECT_TRUE(isReached(true));
    EXPECT_FALSE(isReached(false));
}

TEST_F(Greyford, MenPassBetweenRocksAndSlopes)
{
    constexpr int nRockB = 2, nGateLine = 15550;
    constexpr size_t nRockAndTree = 40;   // cells
    const int nWidth = m_Map.m_nAttrWidth;
    for (const TWMapProp& prop : m_Map.m_vecProp) {
        if (prop.nTypeID > nRockB || prop.z == nGateLine)
            continue;
        std::set<int> blocked;
        const auto enter = [&](const auto& self, int nCell) -> void {
            if (blocked.size() > nRockAndTree || IsWalkable(m_Map.m_vecAttrCell[size_t(nCell)]) || !blocked.insert(nCell).second)
                return;
            for (const int nRow : {-1, 0, 1})
                for (const int nColumn : {-1, 0, 1})
                    self(self, nCell + nRow * nWidth + nColumn);
        };
        enter(enter, int(prop.z / 100) * nWidth + int(prop.x / 100));
        EXPECT_FALSE(blocked.empty());
        EXPECT_LE(blocked.size(), nRockAndTree) << "the rock at " << prop.x << ", " << prop.z << " closes a way";
    }
}

TEST(StarterData, ParticlesHaveTheirTextures)
{
    int nGroups = 0;
    for (const fs::path& path : ListFiles()) {
        if (path.extension() != ".tpf")
            continue;
        ++nGroups;
        TwParticleFile file;
        ASSERT_TRUE(Load(file, &TwParticleFile::Load, path)) << path;
        for (const TwParticleFile::Emitter& emitter : file.Emitters)
            EXPECT_TRUE(Exists(path.parent_path().lexically_relative(DATA).string() + "/" + emitter.sTexture)) << path << emitter.sTexture;
    }
    EXPECT_GT(nGroups, 15);
}
