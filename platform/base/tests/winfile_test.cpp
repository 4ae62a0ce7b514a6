/*
 * Checks the Windows file calls against real Linux files: a test puts files in place with Write,
 * acts on them through drive paths, and looks at the outcome with Read, Linux or another call.
 * Paths are compared in both forms, so a wrong translation shows even where the call itself
 * succeeds. Both suites are one fixture under two names. The current directory and the time zone
 * belong to the whole process, so the tests that change them put the old value back at their end.
 */
#include "testing/testfolder.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace {

// Opened before main, as some programs do.
FILE* const EARLY_FILE = OpenTextFile("d:\\tarnwell_early.txt", "w");

// The names come in the order of the search. A pattern without a match gives an empty list,
// because FindFirstFileA then fails instead of starting an empty search.
std::vector<std::string> List(const std::string& pattern)
{
    std::vector<std::string> names;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA(pattern.c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE)
        return names;
    // FindFirstFileA has already filled the first record, so it is taken before the next one is
    // asked for.
    do {
        names.push_back(found.cFileName);
    } while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);
    return names;
}

}

using Paths = TestFolder;
using Files = TestFolder;

TEST_F(Paths, FindNamesInAnyLetterCase)
{
    // GAME/Data and GAME/data differ in letter case alone, so a path in other letters has two
    // candidates.
    for (const char* szName : {"home/drives/c/made/x", "GAME/Data/Prop/A.skin", "GAME/data/Prop/A.skin", "GAME/data/other/a.txt"})
        Write(szName, "");
    const std::string root = ToDrivePath(m_Folder);
    // On drive c: a name that exists at the Linux root leads there, as with /tmp. One that exists
    // in the home folder's drives/c leads there, as with "made", and a new file directly on the
    // drive is put there too. A ".." at the top of a drive or share stays at the top.
    const struct
    {
        std::string path, linuxPath;
    } cases[] = {
        {root + "\\game\\data/prop\\\\a.SKIN", Linux("GAME/data/Prop/A.skin")},   // the exact name wins
        {root + "\\game\\DATA\\prop\\a.skin", Linux("GAME/Data/Prop/A.skin")},    // else the first in byte order
        {root + "\\GAME\\.\\x\\..\\data\\New.txt", Linux("GAME/data/New.txt")},
        {root + "\\game\\none\\New.txt", Linux("GAME/none/New.txt")},
        {"c:\\..\\..\\usr\\..\\TMP", "/tmp"},
        {"\\tmp", "/tmp"},
        {"d:\\Mem.txt", Linux("home/drives/d/Mem.txt")},
        {"c:\\tarnwell_x.txt", Linux("home/drives/c/tarnwell_x.txt")},
        {"c:\\Made\\y", Linux("home/drives/c/made/y")},
        {"c:\\tarnwell_x\\y", "/tarnwell_x/y"},
        {"\\\\host\\share\\..\\..\\..\\x", Linux("home/network/x")},
        {"d:\\\xC9\xA1"
         "00002E\xC9\xA1"
         "00002E\\x",
         Linux("home/drives/d/x")},   // an escaped ".."
        {"d:\\..\xC9\xA1"
         "00002F..",
         Linux("home/drives/d/.._..")},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ToLinuxPath(c.path.c_str()), c.linuxPath) << c.path;
}

TEST_F(Paths, StartInTheCurrentDirectory)
{
    Write("start/Sub/a.txt", "x");
    char szBefore[MAX_PATH];
    // Kept so that later tests start where this one did.
    GetCurrentDirectoryA(sizeof szBefore, szBefore);
    ASSERT_TRUE(SetCurrentDirectoryA(Drive("START").c_str()));
    EXPECT_EQ(ToLinuxPath("SUB\\A.txt"), Linux("start/Sub/a.txt"));
    EXPECT_EQ(ToLinuxPath("..\\start"), Linux("start"));
    // An empty path names nothing, not even the current directory.
    EXPECT_NE(_access("", 0), 0);
    EXPECT_EQ(List("sub\\*"), std::vector<std::string>{"a.txt"});
    char szCurrent[MAX_PATH];
    // Four bytes cannot hold the path, so the answer is the size needed, which counts the closing
    // zero. On success the call returns the length without it.
    EXPECT_EQ(GetCurrentDirectoryA(4, szCurrent), Drive("start").size() + 1);

    // Two names of 200 bytes make a path of more than 400, so it is read back through
    // GetCurrentFolder, which has no fixed buffer.
    const std::string deep = std::string(200, 'a') + "/" + std::string(200, 'b');
    std::filesystem::create_directories(Linux(deep));
    ASSERT_TRUE(SetCurrentDirectoryA(Drive(deep).c_str()));
    EXPECT_EQ(ToLinuxPath(GetCurrentFolder().c_str()), Linux(deep));
    SetCurrentDirectoryA(szBefore);
}

// The stream was opened while the globals were set up, before this test's fixture existed. So the
// path is searched for its drive folder and not compared with one below the test's own.
TEST_F(Paths, WorkBeforeMain)
{
    ASSERT_TRUE(EARLY_FILE);
    fclose(EARLY_FILE);
    const char* szHome = "d:\\tarnwell_early.txt";
    EXPECT_NE(ToLinuxPath(szHome).find("drives/d/"), std::string::npos);
}

TEST_F(Files, UnusualNamesAreListedOpenedAndCopied)
{
    // Among these are a colon and a backslash, which divide Windows paths, and bytes that are no
    // UTF-8. The names that List returns must lead back to the same files.
    const char* names[] = {"\xED\x95\x9C\xEA\xB8\x80.txt", "\xF0\x9F\x98\x80.txt", "a:b.txt", "a\\b.txt", "bad\xFF\xC3.txt"};
    for (const char* szName : names)
        Write(std::string("in/") + szName, szName);
    const std::vector<std::string> listed = List(Drive("in") + "\\*.*");
    ASSERT_EQ(listed.size(), std::size(names));
    CreateDirectoryA(Drive("out").c_str(), nullptr);
    for (const std::string& name : listed) {
        // TRUE forbids replacing a file, so two listed names that led to one target would fail at
        // the second copy.
        EXPECT_TRUE(CopyFileA((Drive("in") + "\\" + name).c_str(), (Drive("out") + "\\" + name).c_str(), TRUE)) << name;
        std::string text;
        EXPECT_TRUE(ReadTextFile((Drive("out") + "\\" + name).c_str(), text)) << name;
    }
    // Each file holds its own name as text, so contents that were swapped between files would show
    // here.
    for (const char* szName : names)
        EXPECT_EQ(Read(std::string("out/") + szName), szName);
}

TEST_F(Files, AreFoundByPattern)
{
    for (const char* szName : {"b.TXT", "A.txt", "c.dds", "folder/x"})
        Write(szName, "12345");
    using Names = std::vector<std::string>;
    EXPECT_EQ(List(Drive("*")), (Names{"A.txt", "b.TXT", "c.dds", "folder"}));
    // A question mark stands for exactly one character, so "c.dds" and "folder" drop out and the
    // letter case of "TXT" does not matter.
    EXPECT_EQ(List(Drive("?.txt")), (Names{"A.txt", "b.TXT"}));
    // Without a wildcard the record still carries the name as stored, not as asked for.
    EXPECT_EQ(List(Drive("a.TXT")), Names{"A.txt"});
    EXPECT_EQ(List(Drive("none*")), Names{});

    WIN32_FIND_DATAA found;
    // Without a wildcard the folder itself is described, not what it holds.
    FindClose(FindFirstFileA(Drive("folder").c_str(), &found));
    EXPECT_EQ(found.dwFileAttributes, FILE_ATTRIBUTE_DIRECTORY);
    FindClose(FindFirstFileA(Drive("c.dds").c_str(), &found));
    EXPECT_EQ(found.nFileSizeLow, 5u);
}

TEST_F(Files, HandlesReadWriteAndSeek)
{
    const std::string path = Drive("a.bin");
    DWORD nDone;
    const HANDLE hFile = CreateFileA(path.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr);
    ASSERT_NE(hFile, INVALID_HANDLE_VALUE);
    EXPECT_TRUE(WriteFile(hFile, "0123456789", 10, &nDone, nullptr));
    // Ten bytes were written, so four before the end is position 6.
    EXPECT_EQ(SetFilePointer(hFile, -4, nullptr, FILE_END), 6u);
    char szData[16] = {};
    // Sixteen bytes are asked for and four are left: a short read is a success.
    EXPECT_TRUE(ReadFile(hFile, szData, 16, &nDone, nullptr));
    EXPECT_EQ(std::string(szData, nDone), "6789");
    // A read at the end succeeds with a count of 0, which is how callers tell the end from a
    // failure.
    EXPECT_TRUE(ReadFile(hFile, szData, 16, &nDone, nullptr));
    EXPECT_EQ(nDone, 0u);
    EXPECT_EQ(SetFilePointer(hFile, -1, nullptr, FILE_BEGIN), INVALID_SET_FILE_POINTER);
    EXPECT_EQ(GetLastError(), ERROR_NEGATIVE_SEEK);

    OVERLAPPED overlapped;
    overlapped.Offset = 2;
    overlapped.hEvent = CreateEventA(nullptr, TRUE, FALSE, nullptr);
    // The offset comes from the structure, so the file pointer, which stands at 10, is neither
    // used nor moved. The event is set before ReadFile returns, so a wait of 0 is enough.
    EXPECT_TRUE(ReadFile(hFile, szData, 3, &nDone, &overlapped));
    EXPECT_EQ(std::string(szData, nDone), "234");
    EXPECT_EQ(WaitForSingleObject(overlapped.hEvent, 0), WAIT_OBJECT_0);
    CloseHandle(overlapped.hEvent);

    // SetEndOfFile cuts at the file pointer, so the pointer has to be moved first.
    SetFilePointer(hFile, 5, nullptr, FILE_BEGIN);
    EXPECT_TRUE(SetEndOfFile(hFile));
    EXPECT_EQ(GetFileSize(hFile, nullptr), 5u);
    EXPECT_TRUE(CloseHandle(hFile));
    // A value that is no handle must be refused and not used as an object.
    EXPECT_FALSE(ReadFile(HANDLE(uintptr_t(hFile) | 1), szData, 3, &nDone, nullptr));
    EXPECT_EQ(CreateFileA(m_Folder.c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr), INVALID_HANDLE_VALUE);   // a folder
}

// Linux lets a file be deleted if its folder may be written, and lets root write to any file. The
// refusals therefore rest on the file's own write bit, which the calls test themselves.
TEST_F(Files, ReadOnlyOnesAreLeftAlone)
{
    Write("a.txt", "old");
    const std::string path = Drive("a.txt");
    ASSERT_TRUE(SetFileAttributesA(path.c_str(), FILE_ATTRIBUTE_READONLY));
    // CREATE_ALWAYS would empty the file, so the refusal has to come before it is opened.
    EXPECT_EQ(CreateFileA(path.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr), INVALID_HANDLE_VALUE);
    EXPECT_FALSE(DeleteFileA(path.c_str()));
    EXPECT_NE(_access(path.c_str(), 2), 0);
    ASSERT_TRUE(SetFileAttributesA(path.c_str(), FILE_ATTRIBUTE_NORMAL));
    EXPECT_TRUE(DeleteFileA(path.c_str()));
}

TEST_F(Files, TextFilesHaveLongLineEnds)
{
    const std::string path = Drive("a.txt");
    FILE* pFile = OpenTextFile(path.c_str(), "w");
    // Each "\n" gains a "\r" whatever stands before it, so "\r\n" becomes "\r\r\n" in the file.
    fputs("a\r\nb\n", pFile);
    fclose(pFile);
    EXPECT_EQ(Read("a.txt"), "a\r\r\nb\r\n");

    std::string expected;
    // Lines of 0 to 16 letters make 179964 characters, or 199964 bytes with the added "\r". Line
    // ends thus fall at changing places in the 16384-byte buffers.
    for (int i = 0; i < 20000; ++i)
        expected += std::string(i % 17, 'x') + "\n";
    pFile = OpenTextFile(path.c_str(), "w");
    fputs(expected.c_str(), pFile);
    fclose(pFile);
    std::string text;
    ASSERT_TRUE(ReadTextFile(path.c_str(), text));
    EXPECT_TRUE(text == expected);   // across the ends of all buffers

    // Text streams ignore the plus sign, so this one just appends.
    pFile = OpenTextFile(path.c_str(), "a+");
    fputs("end\n", pFile);
    fclose(pFile);
    EXPECT_TRUE(Read("a.txt").ends_with("end\r\n"));
    // A "\r" without a "\n" behind it is no line end and stays, also as the last byte.
    Write("mac.txt", "a\rb\r");
    ReadTextFile(Drive("mac.txt").c_str(), text);
    EXPECT_EQ(text, "a\rb\r");
}

TEST_F(Files, WriteTimeIsLocalOrUniversal)
{
    Write("a.txt", "");
    // The first entry is the time of access, the second that of writing. They differ by 5 ms, so
    // taking the wrong one would show.
    const timespec times[2] = {{1'700'000'000, 0}, {1'700'000'000, 5'000'000}};   // 2023-11-14 22:13:20.005 UTC, a Tuesday
    utimensat(AT_FDCWD, Linux("a.txt").c_str(), times, 0);
    const std::string oldZone = getenv("TZ") ? getenv("TZ") : "";
    // The sign in TZ runs against common use: "UTC-9" is nine hours ahead, so 22:13 on the 14th
    // becomes 07:13 on the 15th.
    setenv("TZ", "UTC-9", 1);
    tzset();
    SYSTEMTIME utc, local;
    EXPECT_TRUE(GetFileWriteTime(Drive("a.txt").c_str(), false, &utc));
    EXPECT_TRUE(GetFileWriteTime(Drive("a.txt").c_str(), true, &local));
    oldZone.empty() ? unsetenv("TZ") : setenv("TZ", oldZone.c_str(), 1);
    tzset();
    // The weekday stands between month and day and counts from Sunday as 0, so Tuesday is 2.
    const SYSTEMTIME expected = {2023, 11, 2, 14, 22, 13, 20, 5};
    EXPECT_EQ(memcmp(&utc, &expected, sizeof utc), 0);
    EXPECT_EQ(local.wDay, 15);
    EXPECT_EQ(local.wHour, 7);
    // The stamp is in whole seconds, so the 5 ms are dropped; a missing file gives -1.
    EXPECT_EQ(GetFileStamp(Drive("a.txt").c_str()), 1'700'000'000);
    EXPECT_EQ(GetFileStamp(Drive("none.txt").c_str()), -1);
}
