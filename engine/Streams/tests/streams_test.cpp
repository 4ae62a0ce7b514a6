/*
 * Checks the stream, path, packed-file, whole-file, diagnostics, singleton and object-pool code
 * against exact expected values. ReportOf and TraceOf run a call and return what it reported, so
 * that expected failures are compared as text too. Tests that touch the disk use the TestFolder
 * fixture, whose Drive gives the name to pass to the tested code, while Write and Read handle the
 * file's content directly. The packed-file tests build images in memory with MakeImage, mount them
 * and read them back through LoadText or a handle. Assertion reports, mounted images and the
 * singleton pointer are shared by the whole program, so the order of calls within a test matters.
 */
#include "testing/testfolder.h"
#include "objectpoolmng.h"
#include "singleton.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilerecorder.h"
#include "twfilepath.h"
#include "twfilestream.h"
#include "twmemorystream.h"
#include "twprofile.h"
#include "twrefwatch.h"

#include <numeric>

namespace {

/// What the last call reported; empty: nothing.
template <class Call>
std::string ReportOf(Call pfnCall)
{
    // A place reports its failure just once, so without this reset a place that had already failed
    // would leave the text empty here.
    TwResetAsserts();
    testing::internal::CaptureStderr();
    pfnCall();
    testing::internal::GetCapturedStderr();
    // The text is copied into a string, because the buffer behind it changes with the next report.
    return TwGetAssertText();
}

template <class Call>
std::string TraceOf(Call pfnCall)
{
    testing::internal::CaptureStderr();
    pfnCall();
    return testing::internal::GetCapturedStderr();
}

}

using FileStreams = TestFolder;
using PackedFiles = TestFolder;
using WholeFiles = TestFolder;
using Diagnostics = TestFolder;

// Nine bytes leave a remainder for sizes 2, 4 and 8, and the ninth byte must come through
// unswapped. Sizes such as 3 and 16 must leave the data as it is.
TEST(MemoryStream, ReversesWholeElements)
{
    const struct
    {
        int elementSize;
        std::vector<BYTE> expected;
    } cases[] = {
        {2, {2, 1, 4, 3, 6, 5, 8, 7, 9}},  {4, {4, 3, 2, 1, 8, 7, 6, 5, 9}}, {8, {8, 7, 6, 5, 4, 3, 2, 1, 9}},
        {0, {1, 2, 3, 4, 5, 6, 7, 8, 9}},  {1, {1, 2, 3, 4, 5, 6, 7, 8, 9}}, {3, {1, 2, 3, 4, 5, 6, 7, 8, 9}},
        {16, {1, 2, 3, 4, 5, 6, 7, 8, 9}},
    };
    std::vector<BYTE> source(9);
    std::iota(source.begin(), source.end(), BYTE(1));
    for (const auto& c : cases) {
        CTwMemoryStream stream(source.data(), 9);
        std::vector<BYTE> data(9);
        EXPECT_EQ(stream.Read(data.data(), 9, c.elementSize), 9u);
        EXPECT_EQ(data, c.expected) << c.elementSize;
    }
}

// Positions are held within 0 to 100 and requests are cut to what is left, but only partial reads
// that were allowed, and raw writes, may come out shorter.
TEST(MemoryStream, KeepsItsPositionInside)
{
    char szBlock[100] = {};
    CTwMemoryStream stream(szBlock, sizeof szBlock);
    EXPECT_EQ(stream.Seek(-4, 2), 96u);
    EXPECT_EQ(stream.Seek(200, 0), 100u);
    // A target before the start ends at 100 as well, not at 0.
    EXPECT_EQ(stream.Seek(-1, 0), 100u);
    // Origin 7 is none of the three known ones: the call reports, returns 0 and leaves the
    // position at 100, as the next line checks.
    EXPECT_TRUE(ReportOf([&] { EXPECT_EQ(stream.Seek(5, 7), 0u); }).starts_with("false Line:"));
    EXPECT_EQ(stream.Tell(), 100u);

    stream.Seek(97, 0);
    int nValue = 0;
    // Three bytes are left at 97, so four cannot be read. The refused read must not move the
    // position.
    EXPECT_TRUE(ReportOf([&] { EXPECT_EQ(stream.Read(&nValue, 4, 4), 0u); }).starts_with("Unexpected partial file read"));
    EXPECT_EQ(stream.Tell(), 97u);
    EXPECT_EQ(stream.Read(&nValue, 4, 0, true), 3u);
    EXPECT_TRUE(stream.IsEOF());
    stream.Seek(97, 0);
    EXPECT_EQ(stream.Write("12345678", 8, 0), 3u);
    // The write above ended at 100, so nothing is left. The huge count also checks the arithmetic:
    // 100 + 0xFFFFFFFF wraps to 99 in 32 bits and would look as if it fitted.
    EXPECT_EQ(stream.Read(&nValue, 0xFFFFFFFF, 0, true), 0u);
}

TEST_F(FileStreams, StoreTheHighestByteFirst)
{
    const std::string path = Drive("a.bin");
    CTwFileStream out(path.c_str(), CTwFileStream::WRITE);
    const int nValue = 0x01020304;
    EXPECT_TRUE(out.WriteValue(nValue));
    EXPECT_TRUE(out.WriteValue(1.0f));
    EXPECT_TRUE(out.Write("ab", 2, 0));
    out.Close();
    // 1.0f is 0x3F800000 and is stored as 3F 80 00 00. The length 10 is given because the zeros
    // inside would otherwise end the string.
    EXPECT_EQ(Read("a.bin"), std::string("\1\2\3\4\x3F\x80\0\0ab", 10));

    CTwFileStream in(path.c_str());
    int nRead = 0;
    EXPECT_TRUE(in.ReadValue(nRead));
    EXPECT_EQ(nRead, nValue);
    char szRest[6];
    // Six bytes remain after the first number: four of the float and the two letters.
    EXPECT_EQ(in.Read(szRest, 6, 0), 6u);
    EXPECT_TRUE(in.IsEOF());
    EXPECT_EQ(in.Tell(), in.GetSize());
    // ReadValue compares the bytes left with the number's size before it reads, so the end of the
    // stream is an ordinary false.
    EXPECT_FALSE(in.ReadValue(nRead));

    // The file has 10 bytes, so two before its end is 8, where "ab" starts.
    EXPECT_EQ(in.Seek(-2, 2), 8u);
    char szBlock[4] = {};
    CTwMemoryStream memory(szBlock, 4);
    EXPECT_EQ(memory.CopyFrom(&in, 2), 2u);
    EXPECT_STREQ(szBlock, "ab");
    in.Close();
    EXPECT_NE(ReportOf([&] { in.Read(szRest, 1, 0); }), "");
    EXPECT_FALSE(CTwFileStream(Drive("none").c_str()).IsValid());
}

TEST_F(FileStreams, ReadInPiecesOfAnySize)
{
    std::string content;
    for (int i = 0; i < 50'000; ++i)
        content += std::to_string(i);
    Write("a.bin", content);
    // Pieces of 7 and 1000 bytes do not divide 65536 and so straddle block borders, 65536 matches
    // a block, and 70001 is larger than one. The content has 238890 bytes, so several blocks are
    // needed.
    for (const DWORD nPiece : {7u, 1000u, 65'536u, 70'001u}) {   // the file is read in blocks of 64 KB
        CTwFileStream stream(Drive("a.bin").c_str());
        std::string read, piece(nPiece, 0);
        while (const DWORD nRead = stream.Read(piece.data(), nPiece, 0, true))
            read.append(piece, 0, nRead);
        EXPECT_TRUE(read == content) << nPiece;
    }
}

// Follows one position through changes of direction: read 0-1, write "ab" at 2-3, read "45" at
// 4-5, skip 6, write "c" at 7, then append. A write must land at the position the caller sees,
// even though reading fetches whole blocks ahead.
TEST_F(FileStreams, MixReadingWritingAndSeeking)
{
    Write("a.bin", "0123456789");
    CTwFileStream stream(Drive("a.bin").c_str(), CTwFileStream::UPDATE);
    char szData[8] = {};
    stream.Read(szData, 2, 0);
    EXPECT_TRUE(stream.Write("ab", 2, 0));
    EXPECT_EQ(stream.Read(szData, 2, 0), 2u);
    EXPECT_STREQ(szData, "45");
    stream.Seek(1, 1);
    stream.Write("c", 1, 0);
    stream.Seek(0, 2);
    stream.Write(std::string(100'000, 'x').c_str(), 100'000, 0);
    EXPECT_EQ(stream.GetSize(), 100'010u);
    stream.Close();
    EXPECT_TRUE(Read("a.bin") == "01ab456c89" + std::string(100'000, 'x'));
    // A stream opened without a mode is for reading, so the write returns 0.
    EXPECT_EQ(CTwFileStream(Drive("a.bin").c_str()).Write("x", 1, 0), 0u);
}

TEST(FilePath, ComposesFullNames)
{
    CTwFilePath path;
    // With no root or current folder set, a name comes back unchanged.
    EXPECT_STREQ(path.GetFullName("a.tm"), "a.tm");
    path.SetRootPath("C:\\game");
    EXPECT_EQ(path.ChangeDir("models"), 1);
    for (const char* szName : {"a.tm", "\\a.tm"})
        EXPECT_STREQ(path.GetFullName(szName), "C:\\game\\models\\a.tm");
    // A name with its own drive or host is complete already, so the current folder is not put
    // before it.
    for (const char* szName : {"D:\\x.tm", "\\\\host\\share\\x.tm"})
        EXPECT_STREQ(path.GetFullName(szName), szName);
    // A leading slash makes this an absolute name, which goes to drive C with its slashes turned.
    // The next name has slashes too but is relative, so it lands under the current folder.
    EXPECT_STREQ(path.GetFullName("/home/me/x.tm"), "C:\\home\\me\\x.tm");
    EXPECT_STREQ(path.GetFullName("ford/x.tm"), "C:\\game\\models\\ford\\x.tm");
    EXPECT_EQ(path.ChangeDir("b"), 1);
    EXPECT_STREQ(path.GetCurrentDir(), "C:\\game\\models\\b\\");
    // The step up from models\b gives 1, while the further steps up and the empty name give -1.
    EXPECT_EQ(path.ChangeDir(".."), 1);
    EXPECT_EQ(path.ChangeDir(".."), -1);
    EXPECT_EQ(path.ChangeDir(".."), -1);
    EXPECT_EQ(path.ChangeDir(""), -1);
    // The folder may be given with or without its last backslash; it is kept with exactly one.
    path.SetCurrentDir("C:\\game\\models");
    EXPECT_STREQ(path.GetCurrentDir(), "C:\\game\\models\\");
    path.SetCurrentDir("C:\\game\\");
    EXPECT_STREQ(path.GetCurrentDir(), "C:\\game\\");
    path.SetCurrentDir("E:\\other");
    EXPECT_STREQ(path.GetFullName("x"), "E:\\other\\x");
}

namespace {

struct PackedEntry
{
    std::string name, data;
};

/// An image as packed files have it, allocated with malloc.
void* MakeImage(const std::vector<PackedEntry>& entries, DWORD& nSize)
{
    const DWORD nCount = DWORD(entries.size());
    std::string directory(reinterpret_cast<const char*>(&nCount), 4), data;
    for (const PackedEntry& entry : entries) {
        // Offsets count from the image's start, and data.size() is taken before this entry's data
        // is added. With two entries the first data lies at 4 + 268 * 2 = 540; if it is one byte
        // long, the next lies at 541.
        const DWORD numbers[] = {DWORD(4 + 268 * nCount + data.size()), DWORD(entry.data.size())};
        std::string name = entry.name;
        // Pads the name with zeros to its fixed width, so that the numbers after it stay at their
        // places.
        name.resize(260);
        directory += name + std::string(reinterpret_cast<const char*>(numbers), 8);
        data += entry.data;
    }
    const std::string image = directory + data;
    nSize = DWORD(image.size());
    void* pImage = malloc(image.size());
    memcpy(pImage, image.data(), image.size());
    return pImage;
}

// The returned pointer is the one to give to TwUnmountPackedFile.
void* Mount(const std::vector<PackedEntry>& entries, bool bDirectAccess = false)
{
    DWORD nSize;
    void* pImage = MakeImage(entries, nSize);
    return CTwFileIO::GetInstance()->MountPackedFile(pImage, nSize, bDirectAccess);
}

// "?" stands for a failed load, so that it differs from an empty file, which gives "".
std::string LoadText(const std::string& path)
{
    void* pData;
    DWORD nSize;
    if (FAILED(LoadFile(path.c_str(), &pData, &nSize)))
        return "?";
    const std::string text(static_cast<char*>(pData), nSize);
    TwFreeFileData(pData);
    return text;
}

}

TEST_F(PackedFiles, StandInForLooseOnes)
{
    Write("loose.txt", "loose");
    void* pFirst = Mount({{"C:\\pack\\a.txt", "0123456789"}});
    // The first entry has the name from the first image in other letters. Names are compared
    // without case, and the image mounted first wins until it is unmounted.
    void* pSecond = Mount({{"c:\\PACK\\A.TXT", "hidden"}, {"C:\\pack\\b.txt", "b"}}, true);
    EXPECT_EQ(LoadText("c:\\pack\\a.txt"), "0123456789");
    EXPECT_EQ(LoadText(Drive("loose.txt")), "loose");
    EXPECT_EQ(*static_cast<const char*>(TwFindPackedEntry("C:\\pack\\B.txt")), 'b');

    const HANDLE hFile = TwCreateFile("C:\\pack\\a.txt", GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    char szData[4];
    DWORD nRead;
    // Ten bytes in pieces of four give 4, 4 and 2. The read at the end still succeeds, with 0
    // bytes, and only the last error tells of the end.
    for (const DWORD nExpected : {4u, 4u, 2u, 0u}) {
        EXPECT_TRUE(TwReadFile(hFile, szData, 4, &nRead, nullptr));
        EXPECT_EQ(nRead, nExpected);
    }
    EXPECT_EQ(GetLastError(), ERROR_HANDLE_EOF);
    EXPECT_FALSE(TwReadFile(hFile, szData, 0, &nRead, nullptr));
    EXPECT_EQ(TwSetFilePointer(hFile, -1, nullptr, 0), INVALID_SET_FILE_POINTER);
    EXPECT_EQ(GetLastError(), ERROR_NEGATIVE_SEEK);
    // Moving past the end is allowed, 10 + 100 = 110, and reading there succeeds with 0 bytes,
    // whereas a target before the start is refused.
    EXPECT_EQ(TwSetFilePointer(hFile, 100, nullptr, 2), 110u);
    EXPECT_TRUE(TwReadFile(hFile, szData, 4, &nRead, nullptr));
    EXPECT_EQ(nRead, 0u);

    // Unmounted while open: the image lives on until the last handle closes, and higher slots are still searched.
    EXPECT_NE(ReportOf([&] { TwUnmountPackedFile(pFirst); }), "");
    TwSetFilePointer(hFile, 0, nullptr, 0);
    EXPECT_TRUE(TwReadFile(hFile, szData, 4, &nRead, nullptr));
    EXPECT_EQ(std::string(szData, nRead), "0123");
    // The open handle still reads the first image, but a new search by name no longer finds it and
    // reaches the second.
    EXPECT_EQ(LoadText("c:\\pack\\a.txt"), "hidden");
    TwCloseFile(hFile);
    TwUnmountPackedFile(pSecond);
    TraceOf([&] { EXPECT_EQ(LoadText("c:\\pack\\a.txt"), "?"); });
    // The handle is closed and both images are unmounted by now, so shutting down has nothing to
    // report.
    EXPECT_EQ(ReportOf(TwShutdownFileSystem), "");
}

// A refused mount leaves the image with the caller, which is why the same block can be tried again
// and is freed at the end.
TEST_F(PackedFiles, AreRefusedWhenDamaged)
{
    DWORD nSize;
    void* pImage = MakeImage({{"a", "1"}, {"b", "2"}}, nSize);
    DWORD* pNumbers = static_cast<DWORD*>(pImage);
    const auto mount = [&](DWORD nBytes) {
        TraceOf([&] { EXPECT_EQ(CTwFileIO::GetInstance()->MountPackedFile(pImage, nBytes, false), nullptr); });
    };
    // Two bytes do not even hold the count. 300 hold the first record, which ends at 272, but not
    // the second, which ends at 540. nSize - 1 cuts off the last data byte.
    mount(2);
    mount(300);
    mount(nSize - 1);
    pNumbers[0] = 0x10000000;   // 268 times as many overflow 32 bits
    mount(nSize);
    pNumbers[0] = 2;
    // Counted in 4-byte numbers, the first record's name fills 1 to 65, so 66 is its data offset.
    // Adding the entry's size of 1 to 0xFFFFFFFF wraps to 0, so a plain check of the sum would
    // accept it.
    pNumbers[1 + 65] = 0xFFFFFFFF;
    mount(nSize);
    free(pImage);
}

TEST_F(WholeFiles, AreLoadedAndSaved)
{
    const std::string path = Drive("a.bin");
    EXPECT_EQ(SaveFile(path.c_str(), "12345", 5), S_OK);
    EXPECT_EQ(LoadText(path), "12345");
    DWORD nSize;
    EXPECT_EQ(GetFileSizeByName(path.c_str(), &nSize), S_OK);
    EXPECT_EQ(nSize, 5u);
    char szBuffer[5];
    void* pBuffer = szBuffer;
    // The caller brings the buffer here, and nSize says how much it holds: 5 from the call above
    // is enough, 4 is not.
    EXPECT_EQ(LoadFileNoBuffering(path.c_str(), &pBuffer, &nSize), S_OK);
    nSize = 4;
    EXPECT_EQ(LoadFileNoBuffering(path.c_str(), &pBuffer, &nSize), E_FAIL);
    EXPECT_EQ(SaveFile(path.c_str(), "", 0), S_OK);
    EXPECT_EQ(LoadText(path), "");
    // The pointer starts out non-null, so the check below shows that a failed load clears it.
    void* pData = szBuffer;
    EXPECT_EQ(TraceOf([&] { EXPECT_EQ(LoadFile("none.x", &pData, nullptr), E_FAIL); }), "Unable to open file none.x\n");
    EXPECT_EQ(pData, nullptr);
}

// A file of 9000 zeros is refused and told of, yet one other byte at its very end is enough to
// accept it, and a short run of 64 zeros passes too.
TEST_F(WholeFiles, OfNothingButZerosAreDamaged)
{
    const std::string path = Drive("a.bin");
    const struct
    {
        std::string content;
        bool bOpens;
    } cases[] = {{"", true}, {std::string(64, 0), true}, {std::string(9000, 0) + '1', true}, {std::string(9000, 0), false}};
    for (const auto& c : cases) {
        // Forgets the files told of, so that TwHasToldFiles answers for this case alone.
        TwResetAsserts();
        Write("a.bin", c.content);
        EXPECT_EQ(bool(CTwFileData(path.c_str())), c.bOpens) << c.content.size();
        EXPECT_EQ(CTwFileStream(path.c_str()).IsValid(), c.bOpens) << c.content.size();
        EXPECT_EQ(TwHasToldFiles("a.bin"), !c.bOpens) << c.content.size();
    }
    // The file still holds the 9000 zeros of the last case; opening it for update is allowed all
    // the same.
    EXPECT_TRUE(CTwFileStream(path.c_str(), CTwFileStream::UPDATE).IsValid());
}

TEST_F(Diagnostics, AssertionsReportOnceForEachPlace)
{
    // Both failures must come from one place, so the assertion sits in a lambda that is called
    // twice.
    const auto fail = [] { return TwAssert(false, "the text"); };
    const std::string report = ReportOf([&] { EXPECT_FALSE(fail()); });
    EXPECT_TRUE(report.starts_with("the text Line:")) << report;
    EXPECT_TRUE(report.ends_with("Filestreams_test.cpp")) << report;
    // Clears the text but not the remembered places, so the second failure leaves it empty.
    TwClearAssertText();
    EXPECT_FALSE(fail());
    EXPECT_STREQ(TwGetAssertText(), "");
    EXPECT_TRUE(TwAssert(true, "fine"));
}

TEST_F(Diagnostics, LinesAndFieldsAreCutOut)
{
    // The lengths count the characters used up, line end included: "ab\r\n" gives 4 and a lone
    // '\r' or '\n' counts 1. At the limit of five the count is 5, and the next call can go on from
    // there.
    const struct
    {
        const char *text, *line;
        int lineLength;
        const char* field;
        int fieldLength;
    } cases[] = {
        {"ab\r\ncd", "ab", 4, "ab", 4}, {"ab", "ab", 2, "ab", 2}, {"\nab", "", 1, "", 1},
        {"a\tb\n", "a\tb", 4, "a", 2},  {"a\rb", "a", 2, "a", 2}, {"abcdefghij", "abcde", 5, "abcde", 5},
    };
    for (const auto& c : cases) {
        char szOut[6];
        EXPECT_EQ(TwReadLine(c.text, szOut, 5), c.lineLength) << c.text;
        EXPECT_STREQ(szOut, c.line);
        EXPECT_EQ(TwReadField(c.text, szOut, 5), c.fieldLength) << c.text;
        EXPECT_STREQ(szOut, c.field);
    }
    // The folder's four characters and the closing zero fill szFolder exactly, while szName has
    // room for only seven of the eight characters of "file.txt".
    char szFolder[5], szName[8];
    TwSplitPath("a\\b\\file.txt", szFolder, sizeof szFolder, szName, sizeof szName);
    EXPECT_STREQ(szFolder, "a\\b\\");
    EXPECT_STREQ(szName, "file.tx");
    // Without a backslash both results are empty; the name is not copied either.
    TwSplitPath("file.txt", szFolder, sizeof szFolder, szName, sizeof szName);
    EXPECT_STREQ(szFolder, "");
    EXPECT_STREQ(szName, "");
}

TEST_F(Diagnostics, LogsGoToTheirFiles)
{
    EXPECT_EQ(TwLogToFile(Drive("log.txt").c_str(), "%d", 1), 1);
    EXPECT_EQ(TwLogToFile(Drive("log.txt").c_str(), "%s", std::string(400, 'x').c_str()), 1);
    const std::string log = Read("log.txt");
    EXPECT_NE(log.find(" Tick : 1\r\n"), std::string::npos);
    // The logged text is cut to 255 characters, as its buffer has 256 with the closing zero.
    EXPECT_NE(log.find(" Tick : " + std::string(255, 'x') + "\r\n"), std::string::npos);

    CTwMemLog::Begin("skin");
    CTwMemLog::Begin("texture");
    // 100 MB, or 102400 KB, stay allocated until the test ends, so they show in the difference
    // that the inner End writes.
    const std::string loaded(100 << 20, 'x');
    CTwMemLog::End();
    CTwMemLog::End();
    // One End more than there were Begins; it must do no harm.
    CTwMemLog::End();
    const std::string steps = Read("home/drives/d/Mem.txt");
    EXPECT_TRUE(steps.starts_with("skin CurMem: "));
    // The log holds a zero byte after the line end, so the lengths 21 and 17 are given to keep it
    // in the searched text.
    EXPECT_NE(steps.find(std::string("{\r\n\0\ttexture CurMem: ", 21)), std::string::npos);
    EXPECT_NE(steps.find(std::string("\r\n\0} skin CurMem:", 17)), std::string::npos);
    EXPECT_NEAR(atoi(&steps[steps.find("DiffMem:") + strlen("DiffMem:")]), loaded.size() / 1024,
                14000);   // KB; an address sanitizer adds an eighth
}

TEST_F(Diagnostics, OpenedFoldersAreListed)
{
    // The lists come from what the folder holds, not from the names given to AddFile: b.tfx is
    // accepted but does not exist, so it is not listed. Textures appear as .36t, and the numbered
    // BILL_ files become one line.
    for (const char* szName : {"fx/a.tfx", "fx/b.dds", "fx/BILL_ (0).dds", "fx/BILL_ (1).dds", "fx/c.txt", "fx/d.36t", "fx/sub/x"})
        Write(szName, "");
    CTwFileRecorder recorder;
    recorder.PushCategory(2);
    recorder.RegisterPattern(".TFX");
    recorder.SetRecording(true);
    EXPECT_TRUE(recorder.AddFile(Drive("fx/a.tfx").c_str()));
    // The folder in other letters is the same folder and must not be listed twice.
    EXPECT_TRUE(recorder.AddFile(Drive("FX/b.tfx").c_str()));
    EXPECT_FALSE(recorder.AddFile(Drive("fx/b.dds").c_str()));
    recorder.SetRecording(false);
    recorder.CloseLists();
    EXPECT_EQ(Read("home/drives/d/FileList2.txt"), Drive("fx/") + "a.tfx\r\n");
    EXPECT_EQ(Read("home/drives/d/TextureList2.txt"), Drive("fx/") + "b.36t\r\n" + Drive("fx/") + "BILL_.36t\r\n");
}

TEST_F(Diagnostics, WatchedResourcesAreTraced)
{
    const TwRefWatch list[] = {{"smoke", 15, 0}, {"", 0, 0}};
    EXPECT_EQ(TraceOf([&] { TwRefWatchReport(list, "Smoke", 3, TW_REF_RELEASE); }), "Info: Smoke - release (3)\n");
    EXPECT_EQ(TraceOf([&] { TwRefWatchReport(list, "fire", 3, TW_REF_RELEASE); }), "");
    EXPECT_STREQ(TwRefWatchActionName(7), "<unknown action>");
}

TEST(Singleton, ReportsWrongUse)
{
    // A local type has its own ms_obj, so no other instance can disturb the test.
    struct Single : CSingleton<Single>
    {};
    EXPECT_NE(ReportOf([] { EXPECT_EQ(Single::GetInstance(), nullptr); }), "");
    Single first;
    EXPECT_EQ(Single::GetInstance(), &first);
    // The second instance reports but still takes over the pointer, and its destructor sets it to
    // null. That is why GetInstance reports below although first is still alive.
    EXPECT_TRUE(ReportOf([&] {
                    Single second;
                    EXPECT_EQ(Single::GetInstance(), &second);
                }).starts_with("!ms_obj"));
    EXPECT_NE(ReportOf([] { Single::GetInstance(); }), "");
}

TEST(ObjectPool, StaleHandlesAreIgnored)
{
    CObjectPoolMng<int> pool(2);
    const int nFirst = pool.Alloc();
    // Free entries are taken from the back: 0 and 1 were added in this order, so 1 comes first.
    EXPECT_EQ(nFirst, 1);
    EXPECT_EQ(pool.Alloc(), 0);
    EXPECT_EQ(pool.Alloc(), 2);   // grows
    pool.Free(nFirst);
    // The first Free changed the entry's handle to 0x10001, so the old one no longer matches and
    // the entry is not freed twice.
    pool.Free(nFirst);
    EXPECT_EQ(pool.GetUsedCount(), 2);
    const int nAgain = pool.Alloc();
    EXPECT_EQ(nAgain, 0x10001);
    pool.Free(nFirst);
    // Index 0x7777 lies beyond the three entries and must be refused before it is looked up.
    pool.Free(0x7777);
    EXPECT_EQ(pool.GetUsedCount(), 3);
    EXPECT_EQ(pool.GetHandle(1), nAgain);

    // The entry just freed is the next one handed out, so the loop stays on entry 1. After
    // generation 0x7FFF, adding 0x10000 gives 0x80000001, and the mask turns it into 1 instead of
    // a negative handle.
    for (int i = 0; i < 0x8000; ++i) {   // the generation starts again
        pool.Free(pool.GetHandle(1));
        ASSERT_GE(pool.Alloc(), 0) << i;
    }
}
