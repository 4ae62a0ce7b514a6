/*
 * Tests reading, writing and converting pictures through the public D3DX functions. The helpers
 * build small DDS, BMP and JPG files in memory, and Read and Texel turn a file into single
 * A8R8G8B8 values that can be compared. The first tests check exact texels for each format, face,
 * slice and level, and the next ones check written files and level chains. The last two feed cut
 * and randomly changed copies of every kind of file to the reader, which must refuse them or give
 * a usable picture.
 */
#include "d3dx9image.h"

#include <gtest/gtest.h>
#include <jpeglib.h>

#include <algorithm>
#include <random>

namespace {

using Bytes = std::vector<BYTE>;

// Appends each word with its lowest byte first, whatever the byte order of the machine.
void Put(Bytes& file, std::initializer_list<UINT> words)
{
    for (const UINT nWord : words)
        for (int nShift = 0; nShift < 32; nShift += 8)
            file.push_back(BYTE(nWord >> nShift));
}

// The fields of a DDS header that differ between the tests. The cases fill them by position, so a
// change of order here changes the meaning of every case.
struct DdsFields
{
    UINT width, height, depth, levels, flags, code, bits, red, green, blue, alpha, kind;
};

// Builds a DDS file: the mark, a header up to byte 128, then the texels. The two calls of resize
// fill unused fields with zeros, so that the texel format starts at byte 76.
Bytes Dds(const DdsFields& f, const Bytes& texels)
{
    Bytes file = {'D', 'D', 'S', ' '};
    Put(file, {124, 0x1007, f.height, f.width, 0, f.depth, f.levels});
    file.resize(76);
    Put(file, {32, f.flags, f.code, f.bits, f.red, f.green, f.blue, f.alpha, 0x1000, f.kind});
    file.resize(128);
    file.insert(file.end(), texels.begin(), texels.end());
    return file;
}

// The codes differ in their last letter alone, so adding 2 << 24 turns '1' into '3' and adding 4
// << 24 turns it into '5'.
constexpr UINT DXT1 = 'D' | 'X' << 8 | 'T' << 16 | '1' << 24, DXT3 = DXT1 + (2 << 24), DXT5 = DXT1 + (4 << 24);

/// Runs of red and one raw blue texel, 4 x 1; the second row (upper, when the order is bottom first) is raw green.
const Bytes PACKED_TGA = {0,    0,   10, 0, 0,   0, 0, 0,   0, 0,   0, 0,   4, 0,   2, 0,   32, 8,   0x82, 0,   0, 255, 255,
                          0x00, 255, 0,  0, 128, 3, 0, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0,  255, 0,    255, 0, 255};

// A 2 x 2 picture with two colours. The texels start at 62, which is 54 header bytes and two
// colours of 4 bytes. Each row has two indices and two bytes of padding.
Bytes Bmp8()
{
    Bytes file = {'B', 'M'};
    Put(file, {0, 0, 62, 40, 2, 2, 1 | 8 << 16, 0, 0, 0, 0, 2, 0, 0xFF00FF, 0x102030});
    file.insert(file.end(), {0, 1, 0, 0, 1, 1, 0, 0});   // lower row first
    return file;
}

// Gives a 32 x 32 picture whose green grows by 8 with each row while red and blue stay at 200 and
// 50. Such a smooth picture loses little when compressed, so its texels can be checked with a
// small tolerance.
Bytes Jpg()
{
    jpeg_compress_struct jpeg = {};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    BYTE* pMemory = nullptr;
    unsigned long nSize = 0;
    jpeg_mem_dest(&jpeg, &pMemory, &nSize);
    jpeg.image_width = jpeg.image_height = 32;
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_RGB;
    jpeg_set_defaults(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    for (int y = 0; y < 32; ++y) {
        Bytes row;
        for (int x = 0; x < 32; ++x)
            row.insert(row.end(), {200, BYTE(y * 8), 50});
        JSAMPROW szStart = row.data();
        jpeg_write_scanlines(&jpeg, &szStart, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    Bytes file(pMemory, pMemory + nSize);
    // jpeg_mem_dest allocated the buffer with malloc, so the caller has to free it.
    free(pMemory);
    return file;
}

// A picture of 3 x 2 texels whose 24 bytes all differ, so a swapped row, column or channel shows.
// Texel (0, 1) holds the bytes 13 to 16, which is 0x100F0E0D.
D3DXImage SmallPicture(D3DFORMAT format)
{
    D3DXImage image;
    image.format = format;
    image.width = 3;
    image.height = 2;
    image.levels = 1;
    image.data = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24};
    return image;
}

// Takes the image by value because the conversion changes it; the caller's picture keeps its
// format. Converting first lets one function read all formats, compressed ones too.
DWORD Texel(D3DXImage image, UINT x, UINT y, UINT nSlice = 0, UINT nFace = 0, UINT nLevel = 0)
{
    EXPECT_EQ(D3DXConvertImage(image, D3DFMT_A8R8G8B8, image.levels, 0xFE010203), D3D_OK);   // the key makes X8 texels solid
    UINT nRowPitch, nSlicePitch;
    // The pitches come from Bits, so the offset holds for every level and slice.
    const BYTE* pBits = image.Bits(nFace, nLevel, nRowPitch, nSlicePitch);
    DWORD nTexel;
    memcpy(&nTexel, pBits + nSlice * nSlicePitch + y * nRowPitch + x * 4, 4);
    return nTexel;
}

// Uses EXPECT because ASSERT needs a function that returns nothing. After a failure the test goes
// on with an empty image.
D3DXImage Read(const Bytes& file)
{
    D3DXImage image;
    EXPECT_EQ(D3DXReadImage(file.data(), UINT(file.size()), image), D3D_OK);
    return image;
}

// Files for the tests that cut and damage them. They cover each reader, and for DDS both a
// compressed chain and a cube.
std::vector<Bytes> EveryKindOfFile()
{
    std::vector<Bytes> files = {PACKED_TGA, Bmp8(), Jpg()};
    // 8 x 8 texels in four levels take 4 + 1 + 1 + 1 blocks of 16 bytes, which is 112.
    files.push_back(Dds({8, 8, 0, 4, 4, DXT5, 0, 0, 0, 0, 0, 0}, Bytes(112, 0x5A)));
    // Six faces of 4 x 4 texels with 3 bytes each make 288.
    files.push_back(Dds({4, 4, 0, 1, 0x40, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0, 0xFE00}, Bytes(288, 7)));
    for (const D3DXIMAGE_FILEFORMAT format : {D3DXIFF_DDS, D3DXIFF_BMP, D3DXIFF_TGA, D3DXIFF_PNG}) {
        files.emplace_back();
        EXPECT_EQ(D3DXWriteImage(SmallPicture(D3DFMT_A8R8G8B8), format, files.back()), D3D_OK);
    }
    return files;
}

}

TEST(Images, DdsOfEachKind)
{
    // Red and blue ends; indices 0, 1, 2, 3 in each row.
    const Bytes colours = {0x00, 0xF8, 0x1F, 0x00, 0xE4, 0xE4, 0xE4, 0xE4};
    const Bytes turned = {0x1F, 0x00, 0x00, 0xF8, 0xE4, 0xE4, 0xE4, 0xE4};   // the lower end first: one texel is clear
    // DXT3 and DXT5 blocks hold 8 bytes of alpha before the 8 bytes of colour.
    const auto joined = [](Bytes a, const Bytes& b) {
        a.insert(a.end(), b.begin(), b.end());
        return a;
    };
    // Four bits a texel, low half first: 0, 1, 8 and 15 become 0x00, 0x11, 0x88 and 0xFF.
    const Bytes alpha3 = {0x10, 0xF8, 0, 0, 0, 0, 0, 0};
    // The first end is larger, so six steps lie between 200 and 60. Index 2 gives (200 * 6 + 60) /
    // 7 = 180 or 0xB4, and index 7 gives (200 + 60 * 6) / 7 = 80 or 0x50.
    const Bytes alpha5 = {200, 60, 0x88, 0x0E, 0, 0, 0, 0};   // indices 0, 1, 2, 7 = 3 bits each
    // The format is the one expected after reading, which can differ from the stored one: 24 bit
    // texels and those with red and blue swapped come out as 32 bit formats. The mixed colours
    // follow from thirds, as 255 * 2 / 3 is 0xAA and 255 / 3 is 0x55.
    const struct
    {
        const char* name;
        DdsFields fields;
        Bytes texels;
        D3DFORMAT format;
        DWORD expected[4];   // the first row
    } cases[] = {
        {"DXT1", {4, 4, 0, 0, 4, DXT1, 0, 0, 0, 0, 0, 0}, colours, D3DFMT_DXT1, {0xFFFF0000, 0xFF0000FF, 0xFFAA0055, 0xFF5500AA}},
        {"DXT1, clear", {4, 4, 0, 0, 4, DXT1, 0, 0, 0, 0, 0, 0}, turned, D3DFMT_DXT1, {0xFF0000FF, 0xFFFF0000, 0xFF7F007F, 0}},
        {"DXT3",
         {4, 4, 0, 0, 4, DXT3, 0, 0, 0, 0, 0, 0},
         joined(alpha3, colours),
         D3DFMT_DXT3,
         {0x00FF0000, 0x110000FF, 0x88AA0055, 0xFF5500AA}},
        {"DXT5",
         {4, 4, 0, 0, 4, DXT5, 0, 0, 0, 0, 0, 0},
         joined(alpha5, colours),
         D3DFMT_DXT5,
         {0xC8FF0000, 0x3C0000FF, 0xB4AA0055, 0x505500AA}},
        {"A8R8G8B8",
         {4, 1, 0, 0, 0x41, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000, 0},
         {3, 2, 1, 4, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2},
         D3DFMT_A8R8G8B8,
         {0x04010203, 0, 0x01010101, 0x02020202}},
        {"other order",
         {4, 1, 0, 0, 0x41, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000, 0},
         {1, 2, 3, 4, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2},
         D3DFMT_A8R8G8B8,
         {0x04010203, 0, 0x01010101, 0x02020202}},
        {"24 bit",
         {4, 1, 0, 0, 0x40, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0, 0},
         {3, 2, 1, 0, 0, 0, 9, 9, 9, 4, 5, 6},
         D3DFMT_X8R8G8B8,
         {0xFF010203, 0xFF000000, 0xFF090909, 0xFF060504}},
        {"R5G6B5",
         {4, 1, 0, 0, 0x40, 0, 16, 0xF800, 0x7E0, 0x1F, 0, 0},
         {0x00, 0xF8, 0xE0, 0x07, 0x1F, 0, 0xFF, 0xFF},
         D3DFMT_R5G6B5,
         {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF}},
        {"A4R4G4B4",
         {4, 1, 0, 0, 0x41, 0, 16, 0xF00, 0xF0, 0xF, 0xF000, 0},
         {0x34, 0x12, 0, 0, 0xFF, 0xFF, 0, 0xF0},
         D3DFMT_A4R4G4B4,
         {0x11223344, 0, 0xFFFFFFFF, 0xFF000000}},
        {"L8",
         {4, 1, 0, 0, 0x20000, 0, 8, 0xFF, 0, 0, 0, 0},
         {0, 1, 128, 255},
         D3DFMT_L8,
         {0xFF000000, 0xFF010101, 0xFF808080, 0xFFFFFFFF}},
        {"A8L8",
         {4, 1, 0, 0, 0x20001, 0, 16, 0xFF, 0, 0, 0xFF00, 0},
         {1, 2, 3, 4, 0, 255, 255, 0},
         D3DFMT_A8L8,
         {0x02010101, 0x04030303, 0xFF000000, 0x00FFFFFF}},
        {"A8", {4, 1, 0, 0, 2, 0, 8, 0, 0, 0, 0xFF, 0}, {0, 1, 128, 255}, D3DFMT_A8, {0, 0x01000000, 0x80000000, 0xFF000000}},
        {"V8U8",
         {4, 1, 0, 0, 0x80000, 0, 16, 0xFF, 0xFF00, 0, 0, 0},
         {0, 0, 127, 0, 0x80, 0, 0, 1},
         D3DFMT_V8U8,
         {0xFF8080FF, 0xFFFF80FF, 0xFF0080FF, 0xFF8081FF}},
    };
    // The name in each message tells which case failed, as all share these lines.
    for (const auto& c : cases) {
        const D3DXImage image = Read(Dds(c.fields, c.texels));
        EXPECT_EQ(image.format, c.format) << c.name;
        for (UINT x = 0; x < 4; ++x)
            EXPECT_EQ(Texel(image, x, 0), c.expected[x]) << c.name << ", texel " << x;
    }
}

TEST(Images, DdsFacesSlicesAndLevels)
{
    // A DDS file stores all levels of one face before the next face. Each byte holds its own
    // position, so the value read tells where it came from.
    Bytes texels(6 * (4 + 1));   // L8: six faces of 2 x 2 and 1 x 1
    for (size_t i = 0; i < texels.size(); ++i)
        texels[i] = BYTE(i);
    const D3DXImage cube = Read(Dds({2, 2, 0, 2, 0x20000, 0, 8, 0xFF, 0, 0, 0, 0xFE00}, texels));
    EXPECT_EQ(cube.kind, D3DRTYPE_CUBETEXTURE);
    // Face 3 starts at 3 * 5 = 15, and the texel at x = 1 follows at 16.
    EXPECT_EQ(Texel(cube, 1, 0, 0, 3) & 0xFF, 16u);
    // Level 1 of face 5 comes after the four texels of its level 0: 5 * 5 + 4 = 29.
    EXPECT_EQ(Texel(cube, 0, 0, 0, 5, 1) & 0xFF, 29u);

    const D3DXImage volume = Read(Dds({2, 2, 3, 0, 0x20000, 0, 8, 0xFF, 0, 0, 0, 0x200000}, Bytes(texels.begin(), texels.begin() + 12)));
    EXPECT_EQ(volume.kind, D3DRTYPE_VOLUMETEXTURE);
    // Slice 2 starts at 2 * 4 = 8, and texel (1, 1) is 3 further on.
    EXPECT_EQ(Texel(volume, 1, 1, 2) & 0xFF, 11u);
}

TEST(Images, FlatFiles)
{
    // The file stores the lower row first, so its first run lands in row 1. Three red texels come
    // from the repeated run, and the half clear blue one from the raw run.
    const D3DXImage tga = Read(PACKED_TGA);
    EXPECT_EQ(tga.format, D3DFMT_A8R8G8B8);
    EXPECT_EQ(Texel(tga, 2, 1), 0xFFFF0000u);
    EXPECT_EQ(Texel(tga, 3, 1), 0x800000FFu);
    EXPECT_EQ(Texel(tga, 0, 0), 0xFF00FF00u);

    D3DXImage bmp = Read(Bmp8());
    EXPECT_EQ(bmp.format, D3DFMT_X8R8G8B8);
    ASSERT_EQ(D3DXConvertImage(bmp, D3DFMT_DXT1, 1, 0xFFFF00FF), D3D_OK);   // the key becomes clear; nothing is compressed
    EXPECT_EQ(bmp.format, D3DFMT_A8R8G8B8);
    // Index 0 is the key colour 0xFF00FF, so this texel became clear.
    EXPECT_EQ(Texel(bmp, 0, 1), 0u);
    EXPECT_EQ(Texel(bmp, 1, 1), 0xFF102030u);
    // The upper row is stored last and uses index 1 twice.
    EXPECT_EQ(Texel(bmp, 0, 0), 0xFF102030u);

    // Row 16 has green 16 * 8 = 128. JPG loses detail, hence the tolerance of 4.
    const DWORD nTexel = Texel(Read(Jpg()), 5, 16);
    EXPECT_NEAR(int(nTexel >> 16 & 255), 200, 4);
    EXPECT_NEAR(int(nTexel >> 8 & 255), 128, 4);
    EXPECT_NEAR(int(nTexel & 255), 50, 4);
}

TEST(Images, WrittenFilesReadAgain)
{
    for (const D3DXIMAGE_FILEFORMAT fileFormat : {D3DXIFF_DDS, D3DXIFF_BMP, D3DXIFF_TGA, D3DXIFF_PNG})
        for (const D3DFORMAT format : {D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8}) {
            Bytes file;
            ASSERT_EQ(D3DXWriteImage(SmallPicture(format), fileFormat, file), D3D_OK);
            // Alpha 16 survives for A8R8G8B8, except in a BMP file, which is read back as
            // X8R8G8B8. In the other cases the texel must come out solid.
            const DWORD nAlpha = format == D3DFMT_A8R8G8B8 && fileFormat != D3DXIFF_BMP ? 0x10000000u : 0xFF000000u;
            EXPECT_EQ(Texel(Read(file), 0, 1), nAlpha | 0x0F0E0D) << "file format " << fileFormat << ", format " << format;
        }

    // JPG is tested apart from the lossless formats, with a picture of one colour that compression
    // hardly changes.
    D3DXImage flat;
    flat.format = D3DFMT_X8R8G8B8;
    flat.width = flat.height = 16;
    flat.levels = 1;
    flat.Allocate();
    // The first three bytes of each texel are 40, 100 and 160; the fourth is 220 and must not
    // affect the result.
    for (size_t i = 0; i < flat.data.size(); ++i)
        flat.data[i] = BYTE(40 + i % 4 * 60);   // blue, green, red
    Bytes jpg;
    ASSERT_EQ(D3DXWriteImage(flat, D3DXIFF_JPG, jpg), D3D_OK);
    const DWORD nTexel = Texel(Read(jpg), 5, 5);
    for (int nPart = 0; nPart < 3; ++nPart)
        EXPECT_NEAR(int(nTexel >> nPart * 8 & 255), 40 + nPart * 60, 4);

    D3DXImage alphaOnly = SmallPicture(D3DFMT_A8);
    alphaOnly.data = {1, 2, 3, 4, 5, 6};
    Bytes file;
    // A8 can go into DDS files alone.
    EXPECT_EQ(D3DXWriteImage(alphaOnly, D3DXIFF_PNG, file), D3DERR_INVALIDCALL);
    ASSERT_EQ(D3DXWriteImage(alphaOnly, D3DXIFF_DDS, file), D3D_OK);
    // Texel (1, 1) of a picture 3 wide is byte 4 of the data, which holds 5.
    EXPECT_EQ(Texel(Read(file), 1, 1), 0x05000000u);
}

TEST(Images, ChainsAreMeans)
{
    D3DXImage image;
    image.format = D3DFMT_L8;
    image.width = 4;
    image.height = 1;
    image.levels = 1;
    image.data = {10, 20, 100, 200};
    // Zero levels asks for the whole chain, here 4, 2 and 1 texels, and D3DFMT_UNKNOWN keeps the
    // format.
    ASSERT_EQ(D3DXConvertImage(image, D3DFMT_UNKNOWN, 0, 0), D3D_OK);
    ASSERT_EQ(image.levels, 3u);
    // The means are 15 and 150, and then 82.5, which is rounded up to 83.
    EXPECT_EQ(image.data, (Bytes{10, 20, 100, 200, 15, 150, 83}));
    // Asking for fewer levels drops the smallest ones and leaves the others as they were.
    ASSERT_EQ(D3DXConvertImage(image, D3DFMT_UNKNOWN, 2, 0), D3D_OK);
    EXPECT_EQ(image.data, (Bytes{10, 20, 100, 200, 15, 150}));
}

// Tries each length from zero to one byte less than the whole file.
TEST(Images, CutFilesAreRefused)
{
    for (const Bytes& file : EveryKindOfFile())
        for (size_t nSize = 0; nSize < file.size(); ++nSize) {
            const Bytes cut(file.begin(), file.begin() + ptrdiff_t(nSize));   // its own block, so that reading beyond is caught
            D3DXImage image;
            const HRESULT nResult = D3DXReadImage(cut.data(), UINT(nSize), image);
            // What stands behind the texels of some kinds may be missing.
            if (nSize < file.size() * 3 / 4)
                EXPECT_EQ(nResult, D3DXERR_INVALIDDATA) << "file starting with " << int(file[0]) << " cut to " << nSize;
            else
                EXPECT_TRUE(nResult == D3D_OK || nResult == D3DXERR_INVALIDDATA);
        }
}

TEST(Images, DamagedFilesDoNoHarm)
{
    // The fixed seed makes every run damage the same bytes, so a failure can be repeated.
    std::mt19937 random(7);
    for (const Bytes& file : EveryKindOfFile())
        for (int nRound = 0; nRound < 3000; ++nRound) {
            Bytes damaged = file;
            // The limit is drawn anew on each pass, so one to four bytes are changed. Even rounds
            // stay within the first 130 bytes, where the headers lie, and odd rounds hit any place
            // in the file.
            for (UINT i = 0; i <= random() % 4; ++i)
                damaged[random() % (nRound % 2 ? damaged.size() : std::min<size_t>(damaged.size(), 130))] = BYTE(random());
            D3DXImage image;
            const HRESULT nResult = D3DXReadImage(damaged.data(), UINT(damaged.size()), image);
            // Refusal is a valid outcome, but it must come with this code.
            if (FAILED(nResult)) {
                EXPECT_EQ(nResult, D3DXERR_INVALIDDATA);
                continue;
            }
            // Converting the accepted picture with a full chain makes use of all its texels.
            // Larger ones are left out, as a damaged size field can ask for thousands of texels on
            // a side.
            if (image.width * image.height <= 65536) {
                ASSERT_EQ(D3DXConvertImage(image, D3DFMT_A8R8G8B8, 0, 0), D3D_OK);
            }
        }
}
