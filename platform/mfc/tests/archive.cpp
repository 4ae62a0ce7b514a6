/*
 * Checks that CArchive takes lines from a file without reading past them, and that CMemFile grows,
 * fills gaps and refuses a negative position.
 */
#include "file.h"
#include <gtest/gtest.h>

TEST(Archive, ReadsLinesWithoutReadingAhead)
{
    CMemFile file("one\r\ntwo\nlast", 13);
    CArchive archive(&file, CArchive::load);
    CString strLine;
    EXPECT_TRUE(archive.ReadString(strLine));
    EXPECT_EQ(strLine, "one");
    // "one\r\n" is five bytes, so nothing of the second line has been taken yet.
    EXPECT_EQ(file.GetPosition(), 5);
    EXPECT_TRUE(archive.ReadString(strLine));
    EXPECT_EQ(strLine, "two");
    EXPECT_TRUE(archive.ReadString(strLine));
    EXPECT_EQ(strLine, "last");
    EXPECT_FALSE(archive.ReadString(strLine));
}

TEST(MemFile, GrowsAndKeepsWhatIsNotWritten)
{
    CMemFile file;
    file.Write("abcdef", 6);
    file.Seek(2, CFile::begin);
    file.Write("XY", 2);
    file.Seek(8, CFile::begin);
    file.Write("z", 1);
    // Bytes 6 and 7 lie between the old end and the write at 8, and read as zeros.
    EXPECT_EQ(std::string(file.GetData().begin(), file.GetData().end()), std::string("abXYef\0\0z", 9));
    char c;
    EXPECT_EQ(file.Read(&c, 1), 0u);
    EXPECT_THROW(file.Seek(-1, CFile::begin), CFileException);
}
