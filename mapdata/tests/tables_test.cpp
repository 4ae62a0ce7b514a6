#include "QmEventCamera.h"
#include "QmUtility.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include "maphelpers.h"
#include "testing/savedfile.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>

class Tables : public TestFolder
{
protected:
    /// Compares the file that save writes with the saved one, and with what a new Table writes that loaded the saved one.
    template <class Table>
    void ExpectSavedOpens(const char* szSaved, Table& table, bool (Table::*pfnLoad)(const char*), auto pfnSave)
    {
        const auto save = [&](Table& saved) {
            EXPECT_TRUE((saved.*pfnSave)(Drive("now").c_str()));
            return Read("now");
        };
        ExpectSavedFileOpens(szSaved, save(table), [&](const std::string& saved) {
            Write("before", saved);
            const auto pLoaded = std::make_unique<Table>();
            EXPECT_TRUE((pLoaded.get()->*pfnLoad)(Drive("before").c_str()));
            return save(*pLoaded);
        });
    }

    const Reports m_Reports;
};

TEST_F(Tables, FilesSavedBeforeOpen)
{
    TWSkinList list;
    list.m_vecLine = {{true, 0, "바위"},
                      {true, 1, "Small"},
                      {false, 2, "RockA", 11, 2, true, 2.5f, 3, 4, 5, 6, 7, 8, 9, 10, 12, 13, {"a.tfx", "먼지.tfx"}},
                      {true, 0, "Built"},
                      {false, 1, "상자", 2001, 0, false, 0, 0, 0, 0, 0, -1, -1, 0, -1, 0, 0, {"", "b.tfx"}}};
    ExpectSavedOpens("mapdata/tests/saved/SkinList.txt", list, &TWSkinList::ReadText, &TWSkinList::WriteText);
    ExpectSavedOpens("mapdata/tests/saved/SkinList.dat", list, &TWSkinList::ReadBinary, &TWSkinList::WriteBinary);

    TWPropAttrFile cells;
    cells.m_vecRecord = {{"바위", 1, 0, 1, 2, 4, 3, 2, {0, 1, 2, 4, 8, 0}}, {"Gate", 3, 4, 5, 6, 7, 1, 1, {1}}};
    ExpectSavedOpens("mapdata/tests/saved/PropAttr.twattr", cells, &TWPropAttrFile::Read, &TWPropAttrFile::Write);

    CQmEventCamera camera;
    camera.SetSequence(0, {{{1, 2, 3}, {4, 5, 6}, 70, 1, 0.5f, 8, 9, 10, 2}, {{11, 12, 13}, {14, 15, 16}, 17, 2, 0.75f, 18, 19, 20, 3}});
    camera.SetSequence(199, {{{21, 22, 23}, {24, 25, 26}, 27}});
    ExpectSavedOpens("mapdata/tests/saved/default.cam", camera, &CQmEventCamera::Load, &CQmEventCamera::Save);
}

TEST_F(Tables, SkinListKeepsGroupsAndProperties)
{
    Write("SkinList.txt", "2\r\n;Land,2\r\n;Rocks,3\r\n"
                          "1,RockA,0,1,2.500000,0,0,1,0,0,0,0,0,2,1,a.tfx,\r\n\r\n"
                          ";Built,2\r\n15,Crate,0,0,0.000000,1,0,1,0,0,16,0,1,0,1,,b.tfx\r\n");
    TWSkinList list;
    ASSERT_TRUE(list.ReadText(Drive("SkinList.txt").c_str()));
    ASSERT_EQ(list.m_vecLine.size(), 5u);
    std::string tree;
    for (const TWSkinListLine& line : list.m_vecLine)
        tree += std::string(line.nDepth, ' ') + line.szName + "\n";
    EXPECT_EQ(tree, "Land\n Rocks\n  RockA\nBuilt\n Crate\n");
    EXPECT_EQ(list.m_vecLine[2].nLinkID, -1);
    EXPECT_EQ(list.m_vecLine[2].fSearchDistance, 2.5f);
    EXPECT_STREQ(list.m_vecLine[4].szFxName[1], "b.tfx");

    ASSERT_TRUE(list.WriteText(Drive("copy.txt").c_str()));
    TWSkinList copy;
    ASSERT_TRUE(copy.ReadText(Drive("copy.txt").c_str()));
    ASSERT_TRUE(copy.WriteText(Drive("copy2.txt").c_str()));
    EXPECT_EQ(Read("copy2.txt"), Read("copy.txt"));

    ASSERT_TRUE(list.WriteBinary(Drive("SkinList.dat").c_str()));
    EXPECT_EQ(Read("SkinList.dat").size(), 4u + 2 * 172);
    ASSERT_TRUE(copy.ReadBinary(Drive("SkinList.dat").c_str()));
    ASSERT_EQ(copy.m_vecLine.size(), 2u);
    EXPECT_EQ(copy.m_vecLine[1].nLinkID, 16);
    EXPECT_STREQ(copy.m_vecLine[1].szFxName[1], "b.tfx");

    Write("commas.txt", "1\r\n;Rocks,0\r\n7,Rock, large.skin,2,1,2.500000,0,0,1,0,0,0,0,0,2,1,a.tfx,b.tfx\r\n");
    ASSERT_TRUE(copy.ReadText(Drive("commas.txt").c_str()));
    EXPECT_STREQ(copy.m_vecLine[1].szName, "Rock, large.skin");
    EXPECT_EQ(copy.m_vecLine[1].nClipType, 2);
    EXPECT_STREQ(copy.m_vecLine[1].szFxName[1], "b.tfx");

    Write("editor.txt", ToUtf8("0\n;바위,0\n"));
    ASSERT_TRUE(copy.ReadText(Drive("editor.txt").c_str()));
    EXPECT_STREQ(copy.m_vecLine[0].szName, "바위");

    // The short records of older files.
    std::string dat = Read("SkinList.dat");
    Write("old.dat", dat.substr(0, 4 + 104) + dat.substr(4 + 172, 104));
    ASSERT_TRUE(copy.ReadBinary(Drive("old.dat").c_str()));
    EXPECT_STREQ(copy.m_vecLine.at(1).szName, "Crate");
    EXPECT_EQ(copy.m_vecLine[1].nFxIndex, 1);
    EXPECT_EQ(copy.m_vecLine[1].nShadowType, 0);
    EXPECT_EQ(Reports::Take(), "");

    std::string scrambled = dat;
    scrambled[4] = 'X';   // in the number of a type, whose files would be blamed
    for (const std::string& bad : {dat.substr(0, 100), dat.substr(0, dat.size() - 1), std::string(100, 0), scrambled}) {
        Write("bad.dat", bad);
        EXPECT_FALSE(copy.ReadBinary(Drive("bad.dat").c_str()));
        EXPECT_EQ(Reports::Take(), "The skin list " + Drive("bad.dat") + " is damaged.");
        EXPECT_EQ(copy.m_vecLine.size(), 2u);
    }
}

TEST_F(Tables, PropAttributesDropEmptyGrids)
{
    TWPropAttrFile file;
    file.m_vecRecord = {{"RockA", 1, 0, 1, 0, 0, 3, 1, {0, 1, 2}}, {"Bush", 0, 0, 0, 0, 0, 1, 1, {0}}};
    ASSERT_TRUE(file.Write(Drive("PropAttr.twattr").c_str()));
    const std::string good = Read("PropAttr.twattr");
    EXPECT_EQ(good.size(), 8u + 4 + 5 + 28 + 3);
    ASSERT_TRUE(file.Read(Drive("PropAttr.twattr").c_str()));
    ASSERT_EQ(file.m_vecRecord.size(), 1u);
    EXPECT_EQ(file.m_vecRecord[0].vecCell, (Bytes{0, 1, 2}));

    ForEachDamage(ToBytes(good), 500, [&](const Bytes& damaged) {
        Write("PropAttr.twattr", ToString(damaged));
        TWPropAttrFile loaded = file;
        const bool bLoaded = loaded.Read(Drive("PropAttr.twattr").c_str());
        EXPECT_TRUE(bLoaded || loaded.m_vecRecord.size() == 1);
    });
}

namespace {

EventCamStatus Station(float x, int nDuration, int nEasing)
{
    EventCamStatus status;
    status.vEye = {x, 0, 0};
    status.vView = {0, 0, 1};
    status.nDuration = nDuration;
    status.nEasing = nEasing;
    return status;
}

}

TEST(EventCamera, MovesWithEachEasing)
{
    const std::vector<float> expected[] = {{25, 50, 75, 100}, {0, 10, 30, 60}, {0, 40, 70, 90}, {0, 0, 0, 100}};
    for (int nEasing = 0; nEasing < 4; ++nEasing) {
        CQmEventCamera camera;
        camera.SetSequence(3, {Station(0, 4, nEasing), Station(100, 4, 0)});
        ASSERT_EQ(camera.Play(3), 1);
        for (size_t i = 0; i < 4; ++i) {
            camera.Process();
            EXPECT_NEAR(camera.GetOutput().m_Position.x, expected[nEasing][i], 0.01f) << nEasing << ", " << i;
        }
        EXPECT_TRUE(camera.IsPlaying());
        camera.Process();
        EXPECT_FALSE(camera.IsPlaying());
        EXPECT_NEAR(camera.GetOutput().m_Position.x, 100, 0.01f) << nEasing;

        camera.SetFrame(2);
        EXPECT_EQ(camera.GetFrame(), 2);
        camera.Process();
        EXPECT_NEAR(camera.GetOutput().m_Position.x, expected[nEasing][2], 0.01f);
    }
    EXPECT_EQ(CQmEventCamera().Play(0), 0);
}

TEST(EventCamera, SeesWhatLiesStraightBelow)
{
    EventCamStatus first = Station(0, 4, 0), second = Station(100, 4, 0);
    first.vView = second.vView = {0, -1, 0};
    second.vTop = -first.vTop;
    CQmEventCamera camera;
    camera.SetSequence(0, {first, second});
    camera.Play(0);
    for (int i = 0; i < 4; ++i) {
        const D3DXVECTOR4& right = camera.GetOutput().m_XVector;
        EXPECT_NEAR(std::abs(right.x), 1, 0.001f) << i;
        EXPECT_EQ(right.x > 0, i < 2) << i;
        camera.Process();
    }
}

TEST(EventCamera, LeansOnItsWay)
{
    EventCamStatus first = Station(0, 4, 0), second = Station(100, 4, 0);
    second.fRoll = 1;
    CQmEventCamera camera;
    camera.SetSequence(0, {first, second});
    camera.Play(0);
    for (const float fRoll : {0.0f, 0.25f, 0.5f, 0.75f, 1.0f}) {
        EXPECT_NEAR(camera.GetOutput().m_XVector.y, -std::sin(fRoll), 0.001f) << fRoll;
        camera.Process();
    }
}

namespace {

struct Hero : CQmEventCamera::Target
{
    explicit Hero(float x) : x(x) {}
    bool GetPosition(int nAttach, D3DXVECTOR3* pPosition) override
    {
        *pPosition = {x, 0, 0};
        return nAttach == 1;
    }
    void SetFieldOfView(float fNew) override { fFOV = fNew; }

    float x, fFOV = 0;
};

}

TEST(EventCamera, TurnsEvenlyToItsHeroAndAway)
{
    constexpr int nUpdates = 90;
    Hero hero(5000);
    for (const int nAttached : {0, 1}) {
        EventCamStatus stations[] = {Station(0, nUpdates, 0), Station(0, nUpdates, 0)};
        stations[nAttached].nAttach = 1;
        stations[nAttached].vView = {0, 0, 0};
        CQmEventCamera camera(&hero);
        camera.SetSequence(0, {stations[0], stations[1]});
        camera.Play(0);
        for (int i = 0; i < nUpdates; ++i) {
            const D3DXVECTOR4 before = camera.GetOutput().m_ZVector;
            camera.Process();
            EXPECT_GT(D3DXVec4Dot(&before, &camera.GetOutput().m_ZVector), std::cos(0.03f)) << nAttached << ", " << i;
        }
        EXPECT_NEAR(camera.GetOutput().m_ZVector.x, nAttached, 0.001f);
    }
}

TEST(EventCamera, LooksWhereItShouldFarFromTheMapsCorner)
{
    EventCamStatus station = Station(300000, 10, 0);
    station.vEye.z = 300000;
    station.vView = {std::sin(0.3f), 0, std::cos(0.3f)};
    CQmEventCamera camera;
    camera.SetSequence(0, {station});
    camera.Play(0);
    EXPECT_NEAR(camera.GetOutput().m_ZVector.x, station.vView.x, 0.0001f);
}

TEST(EventCamera, LooksAtItsHero)
{
    Hero hero(100);
    CQmEventCamera camera(&hero);
    EventCamStatus status = Station(0, 10, 0);
    status.vView = {0, 0, 0};
    status.nAttach = 1;
    camera.SetSequence(0, {status});
    camera.Play(0);
    camera.Process();
    EXPECT_NEAR(camera.GetOutput().m_ZVector.x, 1, 0.001f);
    EXPECT_EQ(hero.fFOV, status.fFOV);
}

/// Or a recorded battle would end otherwise after its flights were edited.
TEST(EventCamera, SwaysWithoutTheBattlesRandomNumbers)
{
    const DWORD nSeed = GetRandomSeed();
    CQmEventCamera camera;
    camera.SetSway(3);
    camera.Process();
    EXPECT_NE(camera.GetOutput().m_Position.x, 0);
    EXPECT_EQ(GetRandomSeed(), nSeed);
}

TEST(EventCamera, QuakeEndsWhereItBegan)
{
    CQmEventCamera camera;
    camera.StartQuake(100000, 20, 2);
    float fFarthest = 0;
    for (int i = 0; i < 40; ++i) {
        camera.Process();
        fFarthest = std::max(fFarthest, std::abs(camera.GetOutput().m_Position.y));
        EXPECT_EQ(camera.GetOutput().m_Position.x, 0);
    }
    EXPECT_GT(fFarthest, 1);
    EXPECT_LT(fFarthest, 60);
    camera.StartQuake(1, 20, 2);
    Sleep(50);   // longer than an update
    camera.Process();
    EXPECT_EQ(camera.GetOutput().m_Position.y, 0);
}

TEST_F(Tables, CameraFileKeepsAllSettings)
{
    CQmEventCamera camera, loaded;
    EventCamStatus status = Station(5, 60, 2);
    status.fSway = 3;
    status.fRoll = 0.5f;
    camera.SetSequence(199, {status, status});
    ASSERT_TRUE(camera.Save(Drive("default.cam").c_str()));
    EXPECT_EQ(Read("default.cam").size(), 4u + 200 * 4 + 2 * 540);
    const std::string saved = Read("default.cam");
    Write("default.cam", saved + "the end of a longer file over which it was written");
    ASSERT_TRUE(loaded.Load(Drive("default.cam").c_str()));
    Write("default.cam", saved);
    ASSERT_EQ(loaded.GetSequence(199).size(), 2u);
    EXPECT_EQ(loaded.GetSequence(199)[1].fSway, 3);
    EXPECT_EQ(loaded.GetSequence(199)[1].nEasing, 2);
    EXPECT_EQ(loaded.GetSequence(199)[1].fRoll, 0.5f);
    ForEachDamage(ToBytes(Read("default.cam")), 300, [&](const Bytes& damaged) {
        Write("bad.cam", ToString(damaged));
        if (!camera.Load(Drive("bad.cam").c_str()))
            camera.SetSequence(199, {status});
    });
    EXPECT_FALSE(loaded.Load(Drive("missing.cam").c_str()));
    EXPECT_TRUE(loaded.HasStatus(199));
}
