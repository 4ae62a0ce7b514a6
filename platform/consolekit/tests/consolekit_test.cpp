#include "consolekit.h"

#include <gtest/gtest.h>

namespace {

D3DXImage Numbered(UINT nWidth, UINT nHeight, UINT nLevels)
{
    D3DXImage image;
    image.format = D3DFMT_L8;
    image.width = nWidth;
    image.height = nHeight;
    image.levels = nLevels;
    image.Allocate();
    for (size_t i = 0; i < image.data.size(); ++i)
        image.data[i] = BYTE(i);
    return image;
}

}

TEST(ConsoleKit, LayoutOfEachKind)
{
    const DWORD l8 = ConsoleFormat(D3DFMT_L8), nDxt1 = ConsoleFormat(D3DFMT_DXT1);
    EXPECT_EQ(l8, 0x1A200002u);
    EXPECT_EQ(nDxt1, 0x1A200052u);
    EXPECT_EQ(ConsoleFormat(D3DFMT_D24S8), 0u);
    const struct
    {
        const char* name;
        ConsoleTexture texture;
        DWORD bytes, smaller, slice, level, offset;
    } cases[] = {
        {"padded", {CONSOLE_2D, l8, 100, 60, 1, 1, 1}, 104 * 64, 0, 0, 0, 0},
        {"one level of the chain", {CONSOLE_2D, l8, 100, 60, 1, 1, 3}, 8192 + 56 * 32 + 32 * 16, 8192, 0, 2, 8192 + 56 * 32},
        {"cube", {CONSOLE_CUBE, l8, 64, 64, 1, 6, 2}, 6 * 4096 + 5 * 4096 + 1024, 6 * 4096, 3, 1, 9 * 4096},
        {"array without chain", {CONSOLE_ARRAY, l8, 8, 8, 1, 3, 1}, 2 * 4096 + 64, 0, 2, 0, 8192},
        {"volume", {CONSOLE_VOLUME, l8, 64, 64, 4, 1, 2}, 4 * 4096 + 2 * 1024, 4 * 4096, 0, 1, 4 * 4096},
        {"blocks", {CONSOLE_2D, nDxt1, 64, 64, 1, 1, 1}, 16 * 16 * 8, 0, 0, 0, 0},
    };
    for (const auto& c : cases) {
        DWORD header[10];
        EXPECT_EQ(ConsoleTextureHeader(c.texture, header), c.bytes) << c.name;
        EXPECT_EQ(header[0], 0x54575458u);
        EXPECT_EQ(header[7], c.smaller) << c.name;
        EXPECT_EQ(header[8], c.bytes) << c.name;
        EXPECT_EQ(ConsoleLevelOffset(header, c.slice, c.level), c.offset) << c.name;
    }
}

TEST(ConsoleKit, StoresLinearAndTiled)
{
    const D3DXImage image = Numbered(12, 10, 1);
    UINT nRowPitch, nSlicePitch;
    const BYTE* pRows = image.Bits(0, 0, nRowPitch, nSlicePitch);
    for (const DWORD nTiled : {DWORD(0), CONSOLE_TILED}) {
        DWORD header[10];
        std::vector<BYTE> data(ConsoleTextureHeader({CONSOLE_2D, ConsoleFormat(D3DFMT_L8) + nTiled, 12, 10, 1, 1, 1}, header), 255);
        ASSERT_EQ(data.size(), 256u);
        ConsoleStoreLevel(header, 0, 0, pRows, nRowPitch, nSlicePitch, data.data());
        // Texel (9, 8): in the fourth square, first row, second column.
        EXPECT_EQ(data[nTiled ? 3 * 64 + 1 : 8 * 16 + 9], 8 * 12 + 9);
        EXPECT_EQ(data[nTiled ? 7 * 8 + 7 : 7 * 16 + 7], 7 * 12 + 7);
        EXPECT_EQ(data[nTiled ? 64 + 4 : 12], 255);   // beyond the picture
    }
}

TEST(ConsoleKit, PacksBlocksItself)
{
    D3DXImage image;
    image.format = D3DFMT_A8R8G8B8;
    image.width = image.height = 4;
    image.levels = 1;
    image.Allocate();
    const DWORD texels[4] = {0xFFFF0000, 0xFF000000, 0x00AA0000, 0x80550000};
    for (int i = 0; i < 16; ++i)
        memcpy(&image.data[size_t(i) * 4], &texels[i % 4], 4);
    std::vector<BYTE> file;
    ASSERT_EQ(D3DXWriteImage(image, D3DXIFF_DDS, file), D3D_OK);
    const struct
    {
        D3DFORMAT format;
        DWORD expected[4];
    } cases[] = {{D3DFMT_DXT1, {0xFFFF0000, 0xFF000000, 0, 0xFF7F0000}},   // one step is the clear one
                 {D3DFMT_DXT3, {0xFFFF0000, 0xFF000000, 0x00AA0000, 0x88550000}},
                 {D3DFMT_DXT5, {0xFFFF0000, 0xFF000000, 0x00AA0000, 0x91550000}}};
    for (const auto& c : cases) {
        D3DXImage packed;
        ASSERT_EQ(ConsoleLoadTexture(file.data(), UINT(file.size()), ConsoleFormat(c.format) + CONSOLE_TILED, 1, 0, packed), D3D_OK);
        EXPECT_EQ(packed.format, c.format);
        ASSERT_EQ(D3DXConvertImage(packed, D3DFMT_A8R8G8B8, 1, 0), D3D_OK);
        for (int i = 0; i < 4; ++i) {
            DWORD nTexel;
            memcpy(&nTexel, &packed.data[size_t(i) * 4], 4);
            EXPECT_EQ(nTexel, c.expected[i]) << "format " << c.format << ", texel " << i;
        }
    }
    D3DXImage kept;
    ASSERT_EQ(ConsoleLoadTexture(file.data(), UINT(file.size()), 0, 1, 0, kept), D3D_OK);
    EXPECT_EQ(kept.format, D3DFMT_A8R8G8B8);
    EXPECT_EQ(ConsoleLoadTexture(file.data(), UINT(file.size()), 0x1234, 1, 0, kept), D3DERR_INVALIDCALL);
}
