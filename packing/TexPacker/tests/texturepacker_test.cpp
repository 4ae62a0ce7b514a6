/*
 * Packs small generated pictures from src to out in a scratch folder and inspects the results.
 * Picture builds a file whose texel values reveal their position, Pack runs a fresh packer over
 * src, and ReadPacked takes a packed file apart again, so a test can look for one texel at a
 * computed offset. Several tests pass "/D" to check which sources are deleted and, above all,
 * which must stay.
 */
#include "texturepacker.h"
#include "testing/diskfaults.h"
#include "testing/testfolder.h"

#include <zlib.h>

namespace {

/// A grey picture whose texels are numbered.
std::string Picture(D3DXIMAGE_FILEFORMAT kind, UINT nWidth, UINT nHeight, D3DFORMAT format = D3DFMT_A8R8G8B8, UINT nLevels = 1)
{
    D3DXImage image;
    image.format = format;
    image.width = nWidth;
    image.height = nHeight;
    image.levels = nLevels;
    image.Allocate();
    // Every fourth byte is opaque alpha, the other three hold the texel number modulo 256: bytes
    // 96 to 98 are 24, byte 99 is 255.
    for (size_t i = 0; i < image.data.size(); ++i)
        image.data[i] = BYTE(i % 4 == 3 ? 255 : i / 4);
    std::vector<BYTE> bytes;
    D3DXWriteImage(image, kind, bytes);
    return {bytes.begin(), bytes.end()};
}

struct PackedTexture
{
    DWORD header[10] = {};
    std::vector<BYTE> data;
};

class TexPack : public TestFolder
{
protected:
    HRESULT Pack(const char* szOption = "") const
    {
        std::vector<std::string> arguments = {Drive("src"), Drive("out")};
        if (*szOption)
            arguments.push_back(szOption);
        return TexturePacker().Run(arguments);
    }

    // A wrong file size is reported and gives an empty texture, since a helper that returns a
    // value cannot use the ASSERT macros.
    PackedTexture ReadPacked(const std::string& name) const
    {
        const std::string file = Read(name);
        PackedTexture texture;
        if (file.size() < 2048 || file.size() % 2048 != 0) {
            ADD_FAILURE() << name << " has " << file.size() << " bytes";
            return texture;
        }
        // Big-endian, as the packer writes: the bytes 1A 20 01 06 read as 0x1A200106.
        const auto word = [&](size_t nOffset) {
            return DWORD(BYTE(file[nOffset]) << 24 | BYTE(file[nOffset + 1]) << 16 | BYTE(file[nOffset + 2]) << 8 |
                         BYTE(file[nOffset + 3]));
        };
        for (size_t i = 0; i < 10; ++i)
            texture.header[i] = word(4 + i * 4);
        texture.data.resize(word(0));
        // The size word and ten header words end at byte 44. In a file of one sector the
        // compressed data start right there, in a longer one they start in the second sector.
        const size_t nStart = file.size() == 2048 ? 44 : 2048;
        uLongf nSize = texture.data.size();
        const auto* szPacked = reinterpret_cast<const BYTE*>(file.data() + nStart);
        // The zeros that fill the last sector are passed along too; zlib stops where its stream
        // ends.
        EXPECT_EQ(uncompress(texture.data.data(), &nSize, szPacked, file.size() - nStart), Z_OK) << name;
        EXPECT_EQ(nSize, texture.data.size()) << name;
        EXPECT_EQ(nSize % 4096, 0u) << name;
        return texture;
    }
};

}

// The expected words of the two Flat files differ in the bit 0x100 for tiling, which LIN_ in the
// name prevents. A .tga gets the full chain, 64 down to 1 in 7 levels, a .bmp just one level.
TEST_F(TexPack, EachKindOfPictureArrivesInTheConsolesLayout)
{
    Write("src/Flat.dds", Picture(D3DXIFF_DDS, 16, 8, D3DFMT_A8R8G8B8, 2));
    Write("src/LIN_Flat.dds", Picture(D3DXIFF_DDS, 16, 8));
    Write("src/sub/Stone.TGA", Picture(D3DXIFF_TGA, 64, 64));
    Write("src/Key.bmp", Picture(D3DXIFF_BMP, 8, 8));
    ASSERT_EQ(Pack(), S_OK);
    const struct
    {
        const char* name;
        DWORD format, width, levels;
    } cases[] = {
        {"out/Flat.36t", 0x1A200106, 16, 2},
        {"out/LIN_Flat.36t", 0x1A200006, 16, 1},
        {"out/sub/Stone.36t", 0x1A200154, 64, 7},
        {"out/Key.36t", 0x1A200152, 8, 1},
    };
    for (const auto& c : cases) {
        const PackedTexture texture = ReadPacked(c.name);
        EXPECT_EQ(texture.header[2], c.format) << c.name;
        EXPECT_EQ(texture.header[3], c.width) << c.name;
        EXPECT_EQ(texture.header[6], c.levels) << c.name;
    }
    // Texel (8, 1) opens the second row of the second tile.
    EXPECT_EQ(ReadPacked("out/Flat.36t").data[(64 + 8) * 4], 16 + 8);
    // Without tiles the texel stays at row 1 times 16 plus column 8, so index and value agree.
    EXPECT_EQ(ReadPacked("out/LIN_Flat.36t").data[(16 + 8) * 4], 16 + 8);
}

TEST_F(TexPack, BillboardFoldersBecomeOneArrayAndTheirNeighboursArePackedToo)
{
    Write("src/Trees_BILL/BILL_(1).tga", Picture(D3DXIFF_TGA, 8, 8));
    Write("src/Trees_BILL/BILL_(0).tga", Picture(D3DXIFF_TGA, 8, 8));
    Write("src/Wall/Wall.dds", Picture(D3DXIFF_DDS, 8, 8));
    Write("src/Wall.dds", Picture(D3DXIFF_DDS, 8, 8));
    // No picture at all, so the run would fail if this were read; it must still vanish together
    // with the .dds.
    Write("src/Wall.tga", "replaced by the .dds");
    ASSERT_EQ(Pack("/D"), S_OK);
    const PackedTexture array = ReadPacked("out/Trees_BILL/BILL_.36t");
    EXPECT_EQ(array.header[1], DWORD(CONSOLE_ARRAY));
    EXPECT_EQ(array.header[5], 2u);
    // Slice 1 starts at byte 4096, and its byte 4 belongs to texel 1.
    EXPECT_EQ(array.data[4096 + 4], 1);
    ReadPacked("out/Wall/Wall.36t");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(Linux("src")))
        EXPECT_TRUE(entry.is_directory()) << entry.path();
}

TEST_F(TexPack, FailuresNameTheFileAndKeepTheSources)
{
    std::string noDepth = Picture(D3DXIFF_DDS, 8, 8);
    // Byte 114 is the third byte of word 28, so 0x20 there sets 0x200000, while the depth flag in
    // word 2 stays clear.
    noDepth[4 + 108 + 2] = 0x20;   // a volume by its capabilities alone
    const struct
    {
        const char *name, *message;
        std::string content;
    } cases[] = {
        {"src/Torn.dds", "Torn.dds", Picture(D3DXIFF_DDS, 32, 32).substr(0, 600)},
        {"src/Short.dds", "Short.dds", "DDS "},
        {"src/Fog.dds", "no depth information", noDepth},
        {"src/Odd.tga", "Odd.tga", "no picture"},
        {"src/Trees_BILL/BILL_(1).tga", "slice 0", Picture(D3DXIFF_TGA, 8, 8)},
    };
    // The first failure ends a run, so each case gets a src of its own. Torn.dds has its whole
    // header and fails in loading; Short.dds already fails at the header.
    for (const auto& c : cases) {
        Write(c.name, c.content);
        testing::internal::CaptureStderr();
        EXPECT_NE(Pack("/D"), S_OK) << c.name;
        EXPECT_NE(testing::internal::GetCapturedStderr().find(c.message), std::string::npos) << c.name;
        EXPECT_TRUE(std::filesystem::exists(Linux(c.name)));
        std::filesystem::remove_all(Linux("src"));
    }
    // The .tga is left out in favour of the .dds, so it may go only once the .dds has been packed.
    Write("src/Torn.dds", cases[0].content);
    Write("src/Torn.tga", "the same picture, whole");
    EXPECT_NE(Pack("/D"), S_OK);
    EXPECT_TRUE(std::filesystem::exists(Linux("src/Torn.tga")));
}

TEST_F(TexPack, PicturesThatBecomeTheSameFileStay)
{
    // Wall and Key pair a bitmap with another picture, Key and Roof also differ in letter case.
    const char* const names[] = {"src/Wall.dds", "src/Wall.bmp", "src/Key.tga", "src/key.BMP", "src/Roof.dds", "src/roof.dds"};
    for (const std::string name : names)
        Write(name, Picture(name.ends_with("dds") ? D3DXIFF_DDS : name.ends_with("tga") ? D3DXIFF_TGA : D3DXIFF_BMP, 8, 8));
    ASSERT_EQ(Pack("/D"), S_OK);
    for (const char* szName : names)
        EXPECT_TRUE(std::filesystem::exists(Linux(szName))) << szName;
}

TEST_F(TexPack, SlicesThatTheirArrayLacksStay)
{
    const char* const names[] = {"src/Trees_BILL/BILL_(0).tga", "src/Trees_BILL/BILL_(1).tga", "src/Trees_BILL/BILL_(2).tga"};
    // Slice 1 is 16 wide instead of 8, so copying stops there and slice 2 is lacking as well.
    for (const std::string name : names)
        Write(name, Picture(D3DXIFF_TGA, name == names[1] ? 16 : 8, 8));
    ASSERT_EQ(Pack("/D"), S_OK);
    ReadPacked("out/Trees_BILL/BILL_.36t");
    for (const char* szName : names)
        EXPECT_TRUE(std::filesystem::exists(Linux(szName))) << szName;
}

TEST_F(TexPack, WhatALinkedFolderHoldsElsewhereStays)
{
    Write("shared/Wall.dds", Picture(D3DXIFF_DDS, 8, 8));
    Write("src/Own.dds", Picture(D3DXIFF_DDS, 8, 8));
    std::filesystem::create_directory_symlink(Linux("shared"), Linux("src/linked"));
    ASSERT_EQ(Pack("/D"), S_OK);
    ReadPacked("out/linked/Wall.36t");
    EXPECT_TRUE(std::filesystem::exists(Linux("shared/Wall.dds")));
    EXPECT_FALSE(std::filesystem::exists(Linux("src/Own.dds")));
}

TEST_F(TexPack, ATextureIsReplacedWholeOrToldAbout)
{
    UINT nWidth = 8;
    std::string errors;
    // 8 ^ 16 is 24, which turns 8 into 16 and 16 into 8, so each picture differs in size from the
    // one before.
    const auto change = [&] { Write("src/Flat.dds", Picture(D3DXIFF_DDS, nWidth ^= 8 ^ 16, 8)); };
    const auto save = [&] {
        testing::internal::CaptureStderr();
        const bool bSaved = Pack() == S_OK;
        errors = testing::internal::GetCapturedStderr();
        return bSaved;
    };
    ExpectWholeSaves({m_Folder, {"out/Flat.36t"}, change, save, [&] { return !std::exchange(errors, "").empty(); }});
}
