/*
 * Checks helpers by their results alone: the frame schedule, the merge list and its text form,
 * names in paths and typed colors.
 */
#include "guitest.h"
#include "twbonelisttreedlg.h"
#include "twframetimer.h"
#include "twmergedlg.h"
#include "twmtbridge.h"
#include "twpropertyitems.h"

TEST(FrameTimer, IsNotLateAfterAHigherRate)
{
    CTwFrameTimer timer(1);
    EXPECT_FALSE(timer.IsFrameLate());   // it does not run
    timer.Start();
    EXPECT_FALSE(timer.IsFrameLate());
    timer.SetFPS(1000);   // the frame that was begun ends in almost a second
    // Each call moves the schedule on by just 1 ms, so it stays almost 1000 ms ahead.
    for (int i = 0; i < 5; ++i)
        EXPECT_FALSE(timer.IsFrameLate());
    // A rate of 0 counts as 1, which avoids a division by zero.
    timer.SetFPS(0);
}

TEST(MergeList, MovesAndReadsBackWhatItWrote)
{
    CTwMergeList list;
    for (const char* szPath : {"C:\\a: b\\1.ta", "C:\\2.ta", "C:\\3.ta"})
        list.Add(szPath);
    // A move past either end leaves the item in place and returns its old index.
    EXPECT_EQ(list.Move(0, -1), 0);
    EXPECT_EQ(list.Move(2, 1), 2);
    EXPECT_EQ(list.Move(2, -1), 1);
    EXPECT_EQ(list.GetItem(1), "C:\\3.ta");
    const CString strText = CTwMergeDlg::FormatList(list);
    EXPECT_EQ(strText, "01 : C:\\a: b\\1.ta\r\r\n02 : C:\\3.ta\r\r\n03 : C:\\2.ta\r\r\n");
    CTwMergeList again;
    // The added line has no line end and is dropped; the colon inside the first path must not
    // split it.
    CTwMergeDlg::ParseList(strText + "04 : cut", again);
    ASSERT_EQ(again.GetCount(), 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(again.GetItem(i), list.GetItem(i));
}

TEST(Names, AreCutAtTheirLastParts)
{
    EXPECT_EQ(ReplaceExtension("C:\\my.tadir\\A.ta", "tm"), "C:\\my.tadir\\A.tm");
    // A dot in a folder's name starts no extension.
    EXPECT_EQ(ReplaceExtension("C:\\my.dir\\A", "tm"), "C:\\my.dir\\A");
    EXPECT_STREQ(GetFileNameFromPath("C:\\a/b.fx"), "b.fx");
    for (const char* szBone : {"B_Head", "BoxBone01", "Boxbone01"})
        EXPECT_TRUE(CTwBoneListTreeDlg::IsBoxBone(szBone)) << szBone;
    EXPECT_FALSE(CTwBoneListTreeDlg::IsBoxBone("Box01"));
}

TEST(ColorItem, TakesWhatIsTyped)
{
    const float white[] = {1, 1, 1};
    CTwColorItem item("", white);
    EXPECT_EQ(item.GetValue(), "255,255,255");
    item.SetValue("300,-1,12");
    EXPECT_EQ(item.GetValue(), "300,-1,12");
    // The text stays as typed, but 300 and -1 both give 255 here. Missing parts count as 0.
    EXPECT_EQ(item.GetColor(), RGB(255, 255, 12));
    item.SetValue("12");
    EXPECT_EQ(item.GetColor(), RGB(12, 0, 0));
}
