/*
 * Saves tables, unit infos and signal lists, loads them again and compares what comes back, for
 * whole files, damaged ones and files kept from earlier. The tests build their data in memory,
 * pass a drive path to the program's own functions and reach the same file through Read and Write
 * or, for std::filesystem, by its Linux path. The formats answer damage differently: a table can
 * refuse a file and keep its old rows, while signal files still load and may come back empty.
 */
#include "ASData.h"
#include "QmSOXFile.h"
#include "QmUnitTable.h"
#include "testing/savedfile.h"
#include "testing/testfolder.h"
#include "twdiagnostics.h"
#include "twfilestream.h"

#include <random>

namespace {

class Tables : public TestFolder
{
protected:
    // Only one capture of stderr can run at a time, so a test of this class must not start its
    // own. The destructor ends it and drops the text.
    Tables() { testing::internal::CaptureStderr(); }
    ~Tables() override { testing::internal::GetCapturedStderr(); }

    bool SaveTable(const CQmSOXFile& table) const
    {
        CTwFileStream stream(Drive("a.sox").c_str(), CTwFileStream::WRITE);
        return table.Save(stream);
    }

    /// Loads the file cut at every length and with random bytes changed. Loading must fail or give something usable.
    template <class Load>
    void Damage(const std::string& name, size_t nStep, Load load)
    {
        const std::string good = Read(name);
        for (size_t nSize = 0; nSize < good.size(); nSize += nStep) {
            Write(name, good.substr(0, nSize));
            load();
        }
        std::mt19937 random(1);
        // Each round starts from the intact bytes, so damage does not add up. The last damaged
        // version stays on the disk; a test that needs a good file afterwards must save it again.
        for (int nRound = 0; nRound < 1000; ++nRound) {
            std::string damaged = good;
            for (int i = 0; i < 4; ++i)
                damaged[random() % damaged.size()] = char(random());
            Write(name, damaged);
            load();
        }
    }
};

CQmSOXFile MakeUnits()
{
    // The column "mhp" and the key 2 come twice, key 3 is missing and one name has 70 characters.
    // The values expected in the tests below hang on this.
    CQmSOXFile table;
    table.AddColumn("name", SOX_CELL::TEXT);
    table.AddColumn("mhp", SOX_CELL::NUMBER);
    table.AddColumn("none", SOX_CELL::EMPTY);
    table.AddColumn("mhp", SOX_CELL::NUMBER);
    table.AddRow(1, {"병사", 5, {}, 100});
    table.AddRow(2, {std::string(70, 'x').c_str(), 5, {}, 1.5f});
    table.AddRow(2, {"second", 5, {}, 7});
    table.AddRow(4, {"", 5, {}, 8});
    return table;
}

}

TEST_F(Tables, FindCellsByKeyAndColumn)
{
    ASSERT_TRUE(SaveTable(MakeUnits()));
    // Each of the four rows takes 18 bytes besides its text. The texts add 4 (two Korean
    // characters of two bytes each), 70, 6 and 0, which makes 8868 in all.
    EXPECT_EQ(std::filesystem::file_size(Linux("a.sox")), 8716u + 4 * (4 + 2 + 12) + 4 + 70 + 6);
    const CQmSOXFile table(Drive("a.sox").c_str());
    // Four rows went in, but the two with key 2 count as one.
    EXPECT_EQ(table.GetRowCount(), 3);
    EXPECT_STREQ(table.FindCell(1, "name")->GetText(), "병사");
    EXPECT_EQ(table.FindCell(1, "mhp")->GetInt(), 100);      // of two columns the later
    EXPECT_EQ(table.FindCell(2, "mhp")->GetFloat(), 1.5f);   // of two rows the first
    EXPECT_STREQ(table.FindCell(4, "name")->GetText(), "");
    EXPECT_EQ(table.FindCell(3, "mhp"), nullptr);
    EXPECT_EQ(table.FindCell(1, "MHP"), nullptr);

    CQmUnitTable units;
    CTwFileStream stream(Drive("a.sox").c_str());
    EXPECT_TRUE(units.Load(stream));
    // A unit's index is its key less one: key 1 is unit 0, and the missing key 3 leaves unit 2
    // without values. With a count of 3, the row with key 4 has no unit.
    ASSERT_EQ(units.GetCount(), 3);
    EXPECT_STREQ(units.GetUnit(0)->szName, "병사");
    EXPECT_EQ(units.GetUnit(0)->nMaxHP, 100);
    EXPECT_EQ(strlen(units.GetUnit(1)->szName), 63u);
    EXPECT_EQ(units.GetUnit(2)->nMaxHP, 0);   // key 3 is missing
    EXPECT_EQ(units.GetUnit(3), nullptr);
}

TEST_F(Tables, DamagedOnesAreRefused)
{
    ASSERT_TRUE(SaveTable(MakeUnits()));
    CQmSOXFile table = MakeUnits();
    Damage("a.sox", 97, [&] {
        CTwFileStream stream(Drive("a.sox").c_str());
        table.Load(stream);
        // A refused load can leave earlier rows in the table, so the cells are looked at whatever
        // Load returned.
        for (int nKey = 0; nKey < 5; ++nKey) {
            const SOX_CELL* pCell = table.FindCell(nKey, "name");
            EXPECT_LE(pCell ? strlen(pCell->GetText()) : 0, 4095u);
        }
    });
    // Damage has changed the file and perhaps the table, so both are made anew.
    table = MakeUnits();
    ASSERT_TRUE(SaveTable(table));
    const std::string good = Read("a.sox"), head = good.substr(0, 8716);
    // The first file ends inside the head; the second has its full length, but only zeros behind
    // the head.
    for (const std::string& damaged : {head.substr(0, 8000), head + std::string(good.size() - head.size(), 0)}) {
        Write("a.sox", damaged);
        CTwFileStream stream(Drive("a.sox").c_str());
        EXPECT_FALSE(table.Load(stream));
        EXPECT_EQ(table.GetRowCount(), 3);   // the old table stays
    }
}

TEST_F(Tables, UnitInfoFindsTheNearestAnimation)
{
    ASData data;
    data.m_AniList = {{5, 3, 0, 10, 1, 2, 0}, {5, 0, 2, 11, 3, 4, 256}, {6, 1, 0, 12, 0, 0, 512}, {6, 2, 0, 13, 0, 0, 0}};
    data.m_PartLists = {{"head", {"helmet.skin", "cap.skin"}, 2, 7, 1}};
    ASSERT_TRUE(data.Save(Drive("a.info").c_str()));
    EXPECT_EQ(std::filesystem::file_size(Linux("a.info")), 524u + 4 * 86 + 4 + 194 + 2 * 64);

    ASData* pLoaded = AcquireUnitInfo(Drive("a.info").c_str());
    ASSERT_TRUE(pLoaded);
    // Type 5 has index 3 only with attribute 0, so the entry with index 0 and attribute 256 is
    // taken.
    EXPECT_EQ(pLoaded->FindAni(5, 3, 256), 1);   // index 0 comes before the attribute
    EXPECT_EQ(pLoaded->FindAni(5, 3, 0), 0);
    // Type 6 has neither index 9 nor index 0; the entry with attribute 512 is taken.
    EXPECT_EQ(pLoaded->FindAni(6, 9, 512), 2);
    EXPECT_EQ(pLoaded->FindAni(7, 0, 0), -1);
    EXPECT_EQ(pLoaded->GetAniCount(256, 5), 1);
    EXPECT_EQ(pLoaded->GetAniBlendFrame(1), 11);
    EXPECT_EQ(pLoaded->GetNextAni(99), 0);
    EXPECT_EQ(pLoaded->m_PartLists[0].partNames[1], "cap.skin");

    // The same path in capitals gives the same object and counts as a second user, so two releases
    // are due.
    std::string upper = Drive("a.info");
    _strupr(upper.data());
    EXPECT_EQ(AcquireUnitInfo(upper.c_str()), pLoaded);
    ReleaseUnitInfo(pLoaded);
    EXPECT_EQ(pLoaded->GetAniType(0), 5);   // one user is left
    ReleaseUnitInfo(pLoaded);

    EXPECT_EQ(AcquireUnitInfo(Drive("none").c_str()), nullptr);
    Damage("a.info", 13, [&] { data.Load(Drive("a.info").c_str()); });
}

TEST_F(Tables, SignalsComeWithTheirAnimations)
{
    ASSignal good;
    good.m_nFrame = 4;
    good.m_nType = 9;
    good.m_NumParam = 2;
    good.m_Param[0] = 7;
    // The bits of 1.5 as a float: a parameter can be read as either type.
    good.m_Param[1] = 0x3FC00000;
    ASSignal dropped = good;
    dropped.m_nFrame = -1;
    ASSignal last = good;
    last.m_nFrame = 8;
    ASSignalData data;
    // The empty list in the middle must keep its place, or index 2 would give the wrong signals.
    // The signal with frame -1 does not come back, which leaves two in the first list.
    data.m_SignalLists = {{{good, dropped, last}}, {}, {{last}}};
    data.m_Matrices.resize(2);
    data.m_Matrices[1]._43 = 5;
    const std::string path = Drive("a.as");
    ASSERT_TRUE(data.Save(path.c_str()));

    ASSignalData loaded;
    EXPECT_TRUE(loaded.Load(path.c_str()));
    ASSERT_EQ(loaded.m_SignalLists.size(), 3u);
    const auto& signals = loaded.GetSignals(0).m_pSignal;
    ASSERT_EQ(signals.size(), 2u);
    EXPECT_EQ(signals[1].m_nFrame, 8);
    EXPECT_EQ(signals[0].GetInt(0), 7);
    EXPECT_EQ(signals[0].GetFloat(1), 1.5f);
    EXPECT_TRUE(loaded.GetSignals(1).m_pSignal.empty());
    EXPECT_EQ(loaded.GetSignals(2).m_pSignal.size(), 1u);
    EXPECT_TRUE(loaded.GetSignals(3).m_pSignal.empty());
    EXPECT_EQ(loaded.m_Matrices[1]._43, 5);

    Damage("a.as", 13, [&] { EXPECT_TRUE(loaded.Load(path.c_str())); });
    std::filesystem::resize_file(Linux("a.as"), 600);
    EXPECT_TRUE(loaded.Load(path.c_str()));
    EXPECT_TRUE(loaded.m_SignalLists.empty());
}

TEST_F(Tables, UnitFilesThatEndInZerosAreNamed)
{
    const auto loseEnd = [this](const char* szFile) {
        // The file keeps its length and its first 520 bytes. It must be at least that long, or the
        // subtraction would wrap around.
        constexpr size_t nHead = 520;
        const std::string good = Read(szFile);
        Write(szFile, good.substr(0, nHead) + std::string(good.size() - nHead, 0));
    };
    ASData info;
    info.m_AniList.resize(1);
    info.m_PartLists = {{"head", {}, PART_WORN, 1, PART_RIGID}};
    ASSERT_TRUE(info.Save(Drive("zeros.info").c_str()));
    loseEnd("zeros.info");
    // Load still succeeds, so here only the diagnostics tell of the loss.
    EXPECT_TRUE(info.Load(Drive("zeros.info").c_str()));
    EXPECT_TRUE(TwHasToldFiles("zeros.info"));

    ASSignalData signals;
    signals.m_SignalLists = {{{{1, 2, 3, 1, {4}}}}};
    ASSERT_TRUE(signals.Save(Drive("zeros.as").c_str()));
    loseEnd("zeros.as");
    EXPECT_TRUE(signals.Load(Drive("zeros.as").c_str()));
    EXPECT_TRUE(TwHasToldFiles("zeros.as"));
}

TEST_F(Tables, FilesSavedBeforeOpen)
{
    ASSERT_TRUE(SaveTable(MakeUnits()));
    ExpectSavedFileOpens("util/tests/saved/units.sox", Read("a.sox"), [this](const std::string& saved) {
        Write("a.sox", saved);
        // The argument is made first, so the file is read before SaveTable opens it for writing.
        EXPECT_TRUE(SaveTable(CQmSOXFile(Drive("a.sox").c_str())));
        return Read("a.sox");
    });

    // Serves both types below, as each has a Save and a Load that take a path. What was loaded is
    // saved again, so that it can be compared byte by byte.
    const auto expectOpens = [this]<class Data>(const char* szSaved, const Data& data) {
        const auto save = [this](const Data& now) {
            EXPECT_TRUE(now.Save(Drive("now").c_str()));
            return Read("now");
        };
        ExpectSavedFileOpens(szSaved, save(data), [&](const std::string& saved) {
            Write("before", saved);
            Data loaded;
            EXPECT_TRUE(loaded.Load(Drive("before").c_str()));
            return save(loaded);
        });
    };
    ASData unit;
    unit.m_nInfoWord = 1;
    // The numbers differ from one another, so that two swapped fields would show in the bytes.
    unit.m_AniList = {{2, 3, 4, 5, 6, 7, 256}, {8, 9, 10, 11, 12, 13, 512}};
    unit.m_PartLists = {{"머리", {"helmet.skin", "모자.skin"}, PART_BY_SIGNAL, 7, PART_CLOTH}, {"Bip01", {}, PART_WORN, 14, PART_RAGDOLL}};
    expectOpens("util/tests/saved/unit.info", unit);

    ASSignalData signals;
    signals.m_SignalLists = {{}, {{{1, 2, 3, 2, {4, 0x3FC00000}}, {5, 6, 7, 1, {8}}}}, {{{9, 10, 0, 1, {11}}}}};
    signals.m_Matrices = {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}};
    expectOpens("util/tests/saved/unit.as", signals);
}
