#include "QmQuadGrid.h"
#include "SmartPtr.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

TEST(SmartPtrList, TellsObjectsOfOneSlotApart)
{
    CSmartPtrList pool(2);
    int objects[3];
    const CSmartPtr first = pool.Register(&objects[0]), second = pool.Register(&objects[1]), third = pool.Register(&objects[2]);
    EXPECT_EQ(first.nHandle, 0x10000);
    EXPECT_EQ(third.nHandle, 0x10002);
    EXPECT_EQ(pool.GetSize(), 3);

    pool.Unregister(second.nHandle);
    EXPECT_EQ(pool.Find(second), nullptr);
    const CSmartPtr again = pool.Register(&objects[1]);
    EXPECT_EQ(again.nHandle, 0x20001);
    EXPECT_EQ(pool.Find(second), nullptr);
    EXPECT_EQ(pool.Find(again), &objects[1]);

    TwClearAssertText();
    pool.Unregister(second.nHandle);   // given back twice
    EXPECT_STRNE(TwGetAssertText(), "");
    EXPECT_EQ(pool.Find(again), &objects[1]);
}

TEST(QuadGrid, FindsWhatASearchThroughAllFinds)
{
    struct Entry
    {
        float x, z;
    };
    constexpr float fSize = 10000;
    std::mt19937 random(5);
    const auto place = [&] { return float(random() % 1000000) / 100; };
    CQmQuadGrid<int> grid;
    ASSERT_TRUE(grid.Init(fSize, fSize, fSize / 4, fSize / 4, 300));
    std::vector<Entry> entries(1500);
    for (int i = 0; i < int(entries.size()); ++i) {
        entries[i] = i % 3 ? Entry{place(), place()} : Entry{2500, 2500};   // a crowd on a corner of cells
        grid.Insert(i, entries[i].x, entries[i].z);
    }
    for (int nRound = 0; nRound < 300; ++nRound) {
        for (int nMove = 0; nMove < 20; ++nMove) {
            const int i = int(random() % entries.size());
            const Entry to{place(), place()};
            grid.Move(i, entries[i].x, entries[i].z, to.x, to.z);
            entries[i] = to;
        }
        const Entry center = nRound % 2 ? Entry{place(), place()} : Entry{2600, 2600};
        const float fHalf = nRound % 2 ? 700 : 100;   // the second one's low edge goes through the crowd, which counts
        std::vector<int> found, expected;
        const int nCount = grid.Query(center.x, center.z, fHalf, found);
        EXPECT_EQ(nCount, int(found.size()));
        for (int i = 0; i < int(entries.size()); ++i)
            if (entries[i].x >= center.x - fHalf && entries[i].x < center.x + fHalf && entries[i].z >= center.z - fHalf &&
                entries[i].z < center.z + fHalf)
                expected.push_back(i);
        std::sort(found.begin(), found.end());
        ASSERT_EQ(found, expected) << "round " << nRound;
    }

    std::vector<int> found;
    grid.Insert(-1, -50, fSize * 2);   // outside counts as the nearest cell
    EXPECT_EQ(grid.Query(-50, fSize * 2, 1, found), 1);
    EXPECT_TRUE(grid.Remove(-1, -50, fSize * 2));
    EXPECT_FALSE(grid.Remove(-1, -50, fSize * 2));
}
