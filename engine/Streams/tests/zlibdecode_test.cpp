/*
 * Compresses known content with zlib, wraps it in the file layout that the loader expects and
 * checks that inflating gives the same bytes back. The fixture holds the read buffer for the
 * length of each test; WriteCompressed makes a.ccz and Load returns its content, or "?" after a
 * failure. The cases cover small and large files, wrong sizes, inflating from file to file and
 * mounting a compressed image.
 */
#include "testing/testfolder.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "zlibdecode.h"

#include <random>
#include <zlib.h>

namespace {

class CompressedFiles : public TestFolder
{
protected:
    CompressedFiles()
    {
        TwResetAsserts();
        AllocReadBuffer();
    }
    ~CompressedFiles() override { FreeReadBuffer(); }

    /// A compressed file, padded to whole sectors. In large ones the stream follows a header sector.
    void WriteCompressed(const std::string& content, DWORD nStated, bool bLarge) const
    {
        // compressBound gives room for the worst case; compress then puts the real length into
        // nStream, to which the string is cut.
        std::string stream(compressBound(content.size()), '\0');
        uLongf nStream = stream.size();
        compress(reinterpret_cast<Bytef*>(stream.data()), &nStream, reinterpret_cast<const Bytef*>(content.data()), content.size());
        stream.resize(nStream);
        std::string file(reinterpret_cast<const char*>(&nStated), 4);
        file.resize(bLarge ? 2048 : 4);
        file += stream;
        // Rounds up to a multiple of 2048: 32768 stays, while 32769 becomes 34816.
        file.resize((file.size() + 2047) / 2048 * 2048);
        Write("a.ccz", file);
    }

    std::string Load() const
    {
        void* pData = nullptr;
        DWORD nSize = 0;
        testing::internal::CaptureStderr();
        const HRESULT hr = LoadFileDecompress(Drive("a.ccz").c_str(), &pData, &nSize);
        testing::internal::GetCapturedStderr();
        if (FAILED(hr)) {
            EXPECT_EQ(pData, nullptr);
            return "?";
        }
        const std::string text(static_cast<char*>(pData), nSize);
        TwFreeFileData(pData);
        return text;
    }
};

// Noise hardly shrinks, so the compressed size stays close to nSize. The fixed seed gives the same
// bytes in each run.
std::string MakeNoise(size_t nSize)
{
    std::mt19937 random(1);
    std::string noise(nSize, '\0');
    for (char& c : noise)
        c = char(random());
    return noise;
}

}

TEST_F(CompressedFiles, AreInflated)
{
    const std::string small = MakeNoise(32700);   // fills 32768 bytes exactly
    WriteCompressed(small, DWORD(small.size()), false);
    EXPECT_EQ(std::filesystem::file_size(Linux("a.ccz")), 32768u);
    EXPECT_TRUE(Load() == small);
    const std::string large = MakeNoise(300000) + std::string(500000, 'x');
    WriteCompressed(large, DWORD(large.size()), true);
    EXPECT_TRUE(Load() == large);
}

TEST_F(CompressedFiles, FailWhenTheSizeIsWrong)
{
    const std::string small(5000, 'x');
    // One byte too few and one too many: the stated size must match the inflated size exactly.
    for (const DWORD nStated : {4999, 5001}) {
        WriteCompressed(small, nStated, false);
        EXPECT_EQ(Load(), "?") << nStated;
    }
    WriteCompressed(small, 0xFFFFFFF0, false);
    EXPECT_EQ(Load(), "?");
    const std::string large = MakeNoise(100000);
    for (const DWORD nStated : {99999, 100001}) {
        WriteCompressed(large, nStated, true);
        EXPECT_EQ(Load(), "?") << nStated;
    }
    WriteCompressed(large, 100000, true);
    // 90112 is 44 whole sectors, so the length looks regular, but the stream of 100000 noise bytes
    // is cut off before its end.
    std::filesystem::resize_file(Linux("a.ccz"), 90112);
    EXPECT_EQ(Load(), "?");
}

TEST_F(CompressedFiles, InflateIntoAFile)
{
    const std::string content = MakeNoise(20000);
    WriteCompressed(content, 20000, true);
    const HANDLE hRead = TwCreateFile(Drive("a.ccz").c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    const HANDLE hWrite = TwCreateFile(Drive("out").c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr);
    OVERLAPPED read, write;
    // The stream starts after the header sector, so reading begins at 2048 and the length passed
    // below leaves out the same 2048 bytes.
    read.Offset = 2048;
    std::vector<BYTE> work(6 * 4096);
    CZlibDecode decode;
    decode.InitFileToFile(work.data(), DWORD(work.size()), hWrite, &write, hRead, &read, TwGetFileSize(hRead, nullptr) - 2048);
    EXPECT_EQ(decode.DecodeToFile(), S_OK);
    TwCloseFile(hRead);
    TwCloseFile(hWrite);
    EXPECT_TRUE(Read("out") == content);
}

TEST_F(CompressedFiles, AreMountedAsPackedFiles)
{
    // A packed image with one entry: the count, the name at 4, the data's offset and size at 264,
    // and the data itself at 272. Each replace keeps the length, so these places hold.
    std::string image(4 + 268, '\0');
    image[0] = 1;
    image.replace(4, 5, "x.txt");
    const DWORD numbers[] = {272, 2};
    image.replace(264, 8, reinterpret_cast<const char*>(numbers), 8);
    image += "hi";
    WriteCompressed(image, DWORD(image.size()), false);
    void* pImage = TwMountPackedFile(Drive("a.ccz").c_str(), true);
    ASSERT_TRUE(pImage);
    // The two bytes have no closing zero, so they are compared by length.
    EXPECT_EQ(memcmp(TwFindPackedEntry("X.TXT"), "hi", 2), 0);
    TwUnmountPackedFile(pImage);
}
