#include "TWLightSets.h"
#include "TWMapTypes.h"
#include "maphelpers.h"
#include "testing/savedfile.h"

namespace {

Bytes Save(TWFileManager& map)
{
    return Written([&](CTwDataStream& stream) { EXPECT_TRUE(map.WriteMap(stream)); });
}

bool Load(TWFileManager& map, Bytes bytes)
{
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    return map.ReadMap(stream);
}

/// Light, fog and picture with a value of its own in each place.
TWEnvironment MakeEnvironment()
{
    TWEnvironment env;
    env.Light.m_XVector = {0, 0, -1, 0};
    env.Light.m_ZVector = {1, 0, 0, 0};
    env.Light.SetPosition(4, 5, 6);
    float fValue = 0;
    for (auto* pColor : {&env.Ambient, &env.Diffuse, &env.Specular, &env.Fog})
        for (float& fPart : *pColor)
            fPart = fValue += 0.0625f;
    for (float* pValue : {&env.fFogStart, &env.fGlow, &env.fHighlight, &env.fFarClip, &env.fFar2, &env.fFar3, &env.fSceneIntensity,
                          &env.fGlowIntensity, &env.fHighlightIntensity})
        *pValue = fValue += 0.0625f;
    env.fFogEnd = 5000;
    return env;
}

/// 4 x 2 cells with one of everything.
TWFileManager MakeMap()
{
    TWFileManager map;
    map.CreateHeightMap(4, 2);
    for (size_t i = 0; i < map.m_Height.vecHeight.size(); ++i)
        map.m_Height.vecHeight[i] = short(i * 10 - 50);
    map.CreateVertexMaps();
    map.m_vecColor[3] = 0xFF102030;
    map.m_vecAttr[4] = 7;
    strcpy(map.m_szLayer[0], "meadow.dds");
    strcpy(map.m_szLayer[5], "blend.dds");
    map.m_nLayerTail[1] = 5;
    map.m_Light.SetPosition(1, 2, 3);
    map.m_dwLightColor[1] = 0x010203;
    map.m_Env = MakeEnvironment();
    map.m_nAttrWidth = 8;
    map.m_nAttrHeight = 4;
    map.m_vecAttrCell.assign(32, 0);
    map.m_vecAttrCell[9] = 2;

    TWMapProp& tree = map.m_vecProp.emplace_back();
    tree.nID = 11;
    tree.nTypeID = 3;
    tree.x = 100.5f;
    tree.y = -20;
    tree.z = 400;   // on the far edge
    tree.dwTransform = 0x40302010;
    tree.nHalfX = 1;
    tree.nHalfZ = 3;
    map.m_vecProp.push_back(tree);
    TWMapProp& gate = map.m_vecProp.back();
    gate.nID = 12;
    strcpy(gate.szName, "Gate");
    strcpy(gate.szText, "남문");
    for (int i = 0; i < 8; ++i)
        gate.nParam[i] = 70 + i;
    map.SetBillboardTexture("TILE_BB_FM.dds");
    TWMapProp& tuft = map.m_vecBillboard.emplace_back();
    tuft.nTypeID = 2902;
    tuft.x = tuft.z = 10;

    map.m_vecArea.push_back({1, 2, 0, 10, 100, 110, "Ford"});
    map.m_vecArea.push_back({5, 0, 20, 30, 120, 130, "여울"});
    TWMapTroop& troop = map.m_vecTroop.emplace_back();
    troop.x0 = 10;
    troop.z0 = 20;
    troop.x1 = 300;
    troop.z1 = 310;
    int nValue = 0;
    for (int* pValue :
         {&troop.nID,      &troop.nSecond,    &troop.nType,        &troop.nUnit[0],  &troop.nUnit[1],  &troop.nColumns,     &troop.nRows,
          &troop.nTeam,    &troop.nSide,      &troop.nSpare10,     &troop.nTotalHP,  &troop.nSpeed,    &troop.nTroopAI,     &troop.bEnable,
          &troop.nLeader,  &troop.nDirection, &troop.nLeaderHorse, &troop.nHorse[0], &troop.nHorse[2], &troop.nLeaderPlace, &troop.nSpacing,
          &troop.nSpare23, &troop.nSpare24,   &troop.nFormation,   &troop.nSpare26,  &troop.nSpare27,  &troop.bSpare28})
        *pValue = ++nValue;
    strcpy(troop.szName, "Company");
    strcpy(troop.szUnitAI[4], "a.ai");
    strcpy(troop.szLeaderAI, "b.ai");
    map.m_vecPath.push_back({3, {1, 2, 3, 4, 5}, "Patrol", {{1, 2, 3, 0}, {4, 5, 6, 0}}});
    map.m_vecPath.push_back({4, {}, "Empty", {}});
    map.m_vecWater = {{{0, -60, 0, 0}, {800, -60, 100, 0}}};
    map.SetSkySkin("dusk.skin");
    map.SetEnvString2("second");
    map.SetTroopAIScript("Greyford.vxs");
    map.SetTextTableName("Greyford_KOR.txt");
    map.SetEnvString5("fifth");

    const float corners[] = {0, 0, 0, 0, 0, 200, 200, 0, 200, 200, 0, 0};
    const int triangles[] = {0, 1, 2}, marked[] = {0, 2, 3};
    map.SetPathFindData(4, 3, corners, triangles);
    map.AllocAreaLists(2);
    map.SetAreaList(1, marked, 3);
    map.SetCollisionData(4, corners);
    map.AllocCollisionLists(1);
    map.SetCollisionList(0, marked, 3);
    const DWORD texels[] = {0, 0x00FF0000, 0x00808000, 0x80808000, 0x8000007F, 0x00400040};
    map.SetBlendMap(3, 2, texels);
    return map;
}

/// A file of chosen sections, each given as its content, in which words are numbers and texts bytes.
class OldFile
{
public:
    explicit OldFile(int nVersion) : m_nVersion(nVersion) {}

    template <class... Parts>
    OldFile& Section(int nBit, const Parts&... parts)
    {
        m_Sections.push_back({nBit, Written([&](CTwDataStream& stream) { (Put(stream, parts), ...); })});
        return *this;
    }

    Bytes Get() const
    {
        return Written([&](CTwDataStream& stream) {
            DWORD dwMask = 0, nOffset = 16 + 4 * DWORD(m_Sections.size());
            for (const auto& section : m_Sections)
                dwMask |= 1u << section.nBit;
            stream.Write("QMM", 4, 0);
            Put(stream, m_nVersion);
            Put(stream, dwMask);
            Put(stream, int(m_Sections.size()));
            for (const auto& section : m_Sections) {
                Put(stream, nOffset);
                nOffset += DWORD(section.bytes.size());
            }
            for (const auto& section : m_Sections)
                Put(stream, section.bytes);
        });
    }

private:
    static void Put(CTwDataStream& stream, const Bytes& bytes) { stream.Write(bytes.data(), DWORD(bytes.size()), 0); }
    template <class T>
    static void Put(CTwDataStream& stream, const T& value)
    {
        if constexpr (std::is_arithmetic_v<T>)
            stream.WriteValue(value);
        else
            for (const auto& v : value)
                stream.WriteValue(v);
    }

    struct Part
    {
        int nBit;
        Bytes bytes;
    };
    int m_nVersion;
    std::vector<Part> m_Sections;
};

const Bytes FLAT_LAND = [] {   // 4 x 4 cells
    return Written([](CTwDataStream& stream) {
        for (const int n : {4, 4, 50})
            stream.WriteValue(n);
        const short heights[25] = {};
        stream.Write(heights, sizeof heights, 2);
    });
}();

}

TEST(MapFile, ComesBackAsItWasWritten)
{
    TWFileManager map = MakeMap();
    const Bytes saved = Save(map);
    EXPECT_EQ(ToString(saved).substr(0, 16), std::string("QMM\0\0\0\0\x65\0\x0B\xFF\xFF\0\0\0\x13", 16));
    TWFileManager loaded;
    ASSERT_TRUE(Load(loaded, saved));
    EXPECT_EQ(Save(loaded), saved);

    EXPECT_EQ(loaded.m_Height.vecHeight, map.m_Height.vecHeight);
    EXPECT_EQ(loaded.m_vecColor, map.m_vecColor);
    EXPECT_STREQ(loaded.m_szLayer[5], "blend.dds");
    EXPECT_EQ(loaded.m_nLayerTail[1], 5);
    EXPECT_EQ(loaded.m_dwLightColor[1], 0x010203u);
    EXPECT_EQ(loaded.m_Env.fFogEnd, 5000);
    EXPECT_STREQ(loaded.m_vecProp.at(1).szName, "Gate");
    EXPECT_EQ(loaded.m_vecProp[1].nParam[7], 77);
    EXPECT_EQ(loaded.m_vecProp[0].x, 100.5f);
    EXPECT_EQ(loaded.m_vecBillboard.at(0).nTypeID, 2902);
    EXPECT_STREQ(loaded.m_vecArea.at(0).szName, "Ford");
    EXPECT_STREQ(loaded.m_vecTroop.at(0).szLeaderAI, "b.ai");
    EXPECT_EQ(loaded.m_vecPath.at(0).vecPoint.at(1).z, 6);
    EXPECT_EQ(loaded.m_vecWater.at(0).at(1).x, 800);
    EXPECT_STREQ(loaded.GetTroopAIScript(), "Greyford.vxs");
    EXPECT_EQ(loaded.GetLightMapTexture(), nullptr);
    EXPECT_EQ(loaded.m_vecUsedType, (std::vector<int>{3, 2902}));
    EXPECT_EQ(loaded.m_vecAreaList, (std::vector<std::vector<int>>{{}, {0, 2, 3}}));

    const std::string layers = ToString(saved);
    EXPECT_NE(layers.find(std::string("\0\0\0\2\0\0\0\3\0\0\0\2\0\1\1\1\4\1", 18)), std::string::npos) << "strongest layer of each texel";
}

TEST(MapFile, OpensWhatWasSavedBefore)
{
    TWFileManager map = MakeMap();
    ExpectSavedFileOpens("mapdata/tests/saved/all.twmap", Save(map), [](const Bytes& saved) {
        TWFileManager loaded;
        EXPECT_TRUE(Load(loaded, saved));
        return Save(loaded);
    });
    const auto saveTerrain = [](TWFileManager& terrain) {
        return Written([&](CTwDataStream& stream) { EXPECT_TRUE(terrain.WriteTerrain(stream)); });
    };
    ExpectSavedFileOpens("mapdata/tests/saved/all.ter", saveTerrain(map), [&](Bytes saved) {
        TWFileManager loaded;
        CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
        EXPECT_TRUE(loaded.ReadTerrain(stream));
        return saveTerrain(loaded);
    });
}

TEST(MapFile, TellsWhereTheCoarseCellsOfPropsReach)
{
    TWFileManager map = MakeMap();
    map.m_GetPropBox = [](const TWMapProp& prop, float* pMin, float* pMax) {
        for (int i = 0; i < 3; ++i) {
            pMin[i] = float(-1 - i);
            pMax[i] = float(3 + prop.nID / 11 + i);   // 4, 5 and 6
        }
    };
    // Middle, axes and half the extent.
    const Bytes box = Written([](CTwDataStream& stream) {
        for (const float f : {1.5f, 1.5f, 1.5f, 1.0f, 0.0f, 0.0f, 0.0f, 1.0f, 0.0f, 0.0f, 0.0f, 1.0f, 2.5f, 3.5f, 4.5f})
            stream.WriteValue(f);
    });
    EXPECT_NE(ToString(Save(map)).find(ToString(box)), std::string::npos);
}

TEST(MapFile, TerrainTravelsAlone)
{
    TWFileManager map = MakeMap(), other;
    Bytes terrain = Written([&](CTwDataStream& stream) { EXPECT_TRUE(map.WriteTerrain(stream)); });
    CTwMemoryStream stream(terrain.data(), DWORD(terrain.size()));
    other.m_vecArea.resize(3);
    ASSERT_TRUE(other.ReadTerrain(stream));
    EXPECT_EQ(other.m_Height.vecHeight, map.m_Height.vecHeight);
    EXPECT_EQ(other.m_vecProp.size(), 2u);
    EXPECT_EQ(other.m_vecBillboard.size(), 1u);
    EXPECT_EQ(other.m_vecArea.size(), 3u) << "what the file lacks stays";
    EXPECT_FALSE(Load(other, terrain)) << "not a map";
}

TEST(MapFile, ReadsOlderForms)
{
    const Bytes oldProp = Written([](CTwDataStream& stream) {
        for (const int n : {5, 0, 7, 100, 20, 999999, 0, 0})   // far outside the map
            stream.WriteValue(n);
    });
    Bytes name(32), cells(80, 0);
    strcpy(reinterpret_cast<char*>(name.data()), "Old");
    cells[0] = 1;
    const std::vector<float> frame = {1, 0, 0, 0, 1, 0, 0, 0, 1, 4, 5, 6};
    const Bytes file = OldFile(100)
                           .Section(0, std::vector<int>(6))   // no tail
                           .Section(1, FLAT_LAND)
                           .Section(5, 1, oldProp, 1, 40, 0, name, 8, 9, 0xFFFFFFFF)   // names without a second text
                           .Section(6, 80, 1, cells)                                   // no leading word
                           .Section(7, 1, 6, 0, 1.0f, 2.0f, 3.0f, 4.0f, 0, 0)          // no names
                           .Section(8, 1, 1, 24, 8, 0, 100.0f, 100.0f, 150.0f, 400.0f)
                           .Section(9, 2, 140, 101, frame, std::vector<float>(22, 0.5f))
                           .Get();
    TWFileManager map;
    ASSERT_TRUE(Load(map, file));
    ASSERT_EQ(map.m_vecProp.size(), 1u);
    EXPECT_EQ(map.m_vecProp[0].z, 999999);
    EXPECT_STREQ(map.m_vecProp[0].szName, "Old");
    EXPECT_EQ(map.m_vecProp[0].nParam[1], 9);
    EXPECT_EQ(map.m_nAttrWidth, 80);
    EXPECT_EQ(map.m_vecAttrCell[0], 1);
    EXPECT_EQ(map.m_vecArea.at(0).x1, 3);
    const TWMapTroop& troop = map.m_vecTroop.at(0);
    EXPECT_EQ(troop.x0, 0) << "a narrow troop is widened";
    EXPECT_EQ(troop.x1, 250);
    EXPECT_EQ(troop.z1, 400);
    EXPECT_EQ(troop.nUnit[0], -1);
    EXPECT_STREQ(troop.szName, "");
    EXPECT_EQ(map.m_Env.Light.m_Position.z, 6);
    EXPECT_EQ(map.m_Env.fFarClip, 0.5f);
    EXPECT_EQ(map.m_Env.fSceneIntensity, 1);
    EXPECT_STREQ(map.GetSkySkin(), "sky.skin");
}

TEST(MapFile, MarksCornersBetweenBlockedCells)
{
    // The last row lies behind marked ground, which does not block.
    const Bytes cells = {0, 1, 0, 1, 0,   //
                         1, 0, 0, 0, 8,   //
                         0, 0, 0, 0, 0,   //
                         2, 0, 0, 0, 1,   //
                         4, 2, 0, 1, 0};
    const Bytes file = OldFile(101).Section(6, 1, 5, 5, cells).Get();
    TWFileManager map;
    ASSERT_TRUE(Load(map, file));
    const Bytes expected = {0x10, 1,    0, 1,    0x40,   //
                            1,    0x30, 0, 0x20, 8,      //
                            0,    0,    0, 0,    0,      //
                            2,    0x40, 0, 0x10, 1,      //
                            4,    2,    0, 1,    0x30};
    EXPECT_EQ(map.m_vecAttrCell, expected);
}

TEST(MapFile, DamageChangesNothing)
{
    TWFileManager map = MakeMap();
    const Bytes saved = Save(map);
    int nRefused = 0;
    ForEachDamage(saved, 4000, [&](Bytes& damaged) {
        TWFileManager loaded = map;
        const bool bLoaded = Load(loaded, damaged);
        if (!bLoaded)
            EXPECT_EQ(Save(loaded), saved);
        else
            Save(loaded);
        nRefused += !bLoaded;
    });
    EXPECT_GT(nRefused, 1000);
    for (size_t nSize = 0; nSize < saved.size(); ++nSize)
        EXPECT_FALSE(Load(map, Bytes(saved.begin(), saved.begin() + ptrdiff_t(nSize)))) << nSize;
}

TEST(MapFile, CellsWithoutGroundAreDamage)
{
    TWFileManager map = MakeMap(), loaded;
    map.m_Height.vecHeight.clear();
    EXPECT_FALSE(Load(loaded, Save(map)));
    map.FreeHeightMap();
    EXPECT_TRUE(Load(loaded, Save(map)));
}

class MapFiles : public TestFolder
{};

TEST_F(MapFiles, NamesTheDamagedFile)
{
    const Reports reports;
    Write("a.twmap", "QMM");
    TWFileManager map;
    EXPECT_FALSE(map.LoadMap(Drive("a.twmap").c_str()));
    EXPECT_EQ(Reports::Take(), "The map " + Drive("a.twmap") + " is damaged.");
}

TEST(Terrain, HeightFollowsTheDrawnTriangles)
{
    TWHeightMap map = {2, 1, {0, 100, 200, 0, 40, 0}};
    const struct
    {
        float x, z, height;
    } cases[] = {
        {0, 0, 0}, {100, 0, 50}, {200, 200, 40}, {100, 100, 20}, {150, 50, 60}, {50, 150, 10}, {400, 200, 0}, {9999, -5, 200}, {-5, NAN, 0},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(TerrainHeightAt(c.x, c.z, map), c.height, 0.01f) << c.x << ", " << c.z;
}

TEST(LightSet, ReadsEachForm)
{
    TWEnvironment env;
    env.fGlow = 0.35f;
    env.fFarClip = 24000;
    env.fFogEnd = 9000;
    env.Light.SetPosition(1, 2, 3);
    Bytes sets[] = {Written([&](CTwDataStream& stream) { EXPECT_TRUE(env.WriteSet(stream, nullptr)); }),
                    Written([&](CTwDataStream& stream) { EXPECT_TRUE(env.WriteSet(stream, "dusk.skin")); })};
    EXPECT_EQ(sets[0].size(), 144u);
    EXPECT_EQ(sets[1].size(), 408u);
    for (Bytes& set : sets) {
        char szSky[260] = "old";
        TWEnvironment loaded;
        loaded.fFarClip = 24000;
        CTwMemoryStream stream(set.data(), DWORD(set.size()));
        ASSERT_TRUE(loaded.ReadSet(stream, szSky));
        EXPECT_EQ(loaded.fGlow, 0.35f);
        EXPECT_EQ(loaded.fFogEnd, 9000);
        EXPECT_EQ(loaded.fFarClip, 24000);
        EXPECT_EQ(loaded.Light.m_Position.y, 2);
        EXPECT_STREQ(szSky, &set == sets ? "" : "dusk.skin");
    }
    constexpr DWORD nWithoutGlow = 140;   // version 101
    TWEnvironment glowing;
    glowing.fGlow = 0.5f;
    glowing.fSceneIntensity = 0.75f;
    CTwMemoryStream old(sets[1].data(), nWithoutGlow);
    EXPECT_TRUE(glowing.ReadSet(old, nullptr));
    EXPECT_EQ(glowing.fFogEnd, 9000);
    EXPECT_EQ(glowing.fGlow, 0.5f);
    EXPECT_EQ(glowing.fSceneIntensity, 0.75f);
    CTwMemoryStream cut(sets[1].data(), 100);
    EXPECT_FALSE(env.ReadSet(cut, nullptr));
    std::fill_n(sets[0].begin() + 60, 4, BYTE(255));   // a part of a colour is no number
    CTwMemoryStream scrambled(sets[0].data(), DWORD(sets[0].size()));
    EXPECT_FALSE(env.ReadSet(scrambled, nullptr));
}

TEST_F(MapFiles, AListOfLightSetsEndsWhereOneIsMissing)
{
    Write("Day.light", ToString(Written([](CTwDataStream& stream) { EXPECT_TRUE(TWEnvironment().WriteSet(stream, nullptr)); })));
    Write("List.txt", "3 1 Day.light 2 Gone.light 3 Day.light");
    std::vector<TWLightSet> sets;
    EXPECT_EQ(ReadLightSets(Drive("List.txt").c_str(), sets), Drive("Gone.light"));
    ASSERT_EQ(sets.size(), 1u);
    EXPECT_EQ(sets[0].nID, 1);
    Write("List.txt", "");
    EXPECT_EQ(ReadLightSets(Drive("List.txt").c_str(), sets), Drive("List.txt"));
}

TEST(LightSet, OpensWhatWasSavedBefore)
{
    const auto save = [](const TWEnvironment& env, const char* szSky) {
        return Written([&](CTwDataStream& stream) { EXPECT_TRUE(env.WriteSet(stream, szSky)); });
    };
    const std::pair<const char*, const char*> sets[] = {{"mapdata/tests/saved/dusk.set", "노을.skin"},
                                                        {"mapdata/tests/saved/dusk.light", nullptr}};
    for (const auto& [szFile, szSky] : sets)
        ExpectSavedFileOpens(szFile, save(MakeEnvironment(), szSky), [&](Bytes saved) {
            TWEnvironment env;
            char szSavedSky[260];
            CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
            EXPECT_TRUE(env.ReadSet(stream, szSavedSky));
            return save(env, *szSavedSky ? szSavedSky : nullptr);
        });
}
