/*
 * Draws text, textures, surfaces and a mesh on a test device and reads back pixels or locked
 * memory. The fixture counts lit pixels and builds small picture files in memory, so most tests
 * need no data on disk. Inputs are a few texels with distinct values, which lets a single
 * comparison show that the right texel, face or slice arrived.
 */
#include "d3dx9.h"
#include "tests/testdevice.h"

#include <filesystem>

namespace {

class DrawingTest : public DeviceTest
{
protected:
    /// Whether anything but black lies in the rows.
    int CountLitPixels(int nTop, int nBottom)
    {
        int nLit = 0;
        // The bottom row is not included. Alpha is masked off, so opaque black counts as dark.
        for (int y = nTop; y < nBottom; ++y)
            for (int x = 0; x < PICTURE_SIZE; ++x)
                nLit += (Pixel(x, y) & 0xFFFFFF) != 0;
        return nLit;
    }

    // Packs the texels into a DDS file with one level and a height of 1. A cube takes six texels,
    // one for each face in the order of the faces; a volume takes one run of nWidth texels for
    // each slice.
    static std::vector<BYTE> Picture(D3DRESOURCETYPE kind, UINT nWidth, UINT nDepth, std::initializer_list<DWORD> texels)
    {
        D3DXImage image;
        image.format = D3DFMT_A8R8G8B8;
        image.kind = kind;
        image.width = nWidth;
        image.height = 1;
        image.depth = nDepth;
        image.levels = 1;
        image.data.assign(reinterpret_cast<const BYTE*>(texels.begin()), reinterpret_cast<const BYTE*>(texels.end()));
        std::vector<BYTE> file;
        EXPECT_EQ(D3DXWriteImage(image, D3DXIFF_DDS, file), D3D_OK);
        return file;
    }
};

}

TEST_F(DrawingTest, TextInTwoLines)
{
    Create(PICTURE_SIZE, 40);
    ID3DXFont* pFont = nullptr;
    ASSERT_EQ(D3DXCreateFont(device, 15, 0, 400, 1, FALSE, 1, 0, 0, 0, "Arial", &pFont), D3D_OK);
    // Lets only fully opaque pixels pass. The text must appear nevertheless, and the test must be
    // found switched on again after the call.
    device->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    device->SetRenderState(D3DRS_ALPHAREF, 255);
    device->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    // Only the left and top edges matter, since DT_NOCLIP allows the text to run out of the empty
    // rectangle.
    RECT rect = {2, 3, 0, 0};
    // The result is the height of the text: two lines of 15. From the top at 3 the lines cover
    // rows 3 to 17 and 18 to 32, and the rows outside must stay dark.
    EXPECT_EQ(pFont->DrawText(nullptr, "A\n가", -1, &rect, DT_NOCLIP, 0xFFFF0000), 30);
    EXPECT_EQ(CountLitPixels(0, 3), 0);
    EXPECT_GT(CountLitPixels(3, 18), 10);
    EXPECT_GT(CountLitPixels(18, 33), 20);
    EXPECT_EQ(CountLitPixels(33, 40), 0);
    DWORD nValue = 0;
    device->GetRenderState(D3DRS_ALPHATESTENABLE, &nValue);
    EXPECT_EQ(nValue, DWORD(TRUE));

    device->Clear(0, nullptr, 1, 0, 1, 0);
    // The count of 1 covers just the line break. The height still includes the empty second line,
    // so it is 30 again although nothing is drawn.
    EXPECT_EQ(pFont->DrawText(nullptr, "\nA", 1, &rect, DT_NOCLIP, 0xFFFF0000), 30);   // cut before the letter
    EXPECT_EQ(CountLitPixels(0, 40), 0);
    pFont->Release();
}

TEST_F(DrawingTest, TexturesFromFiles)
{
    std::vector<BYTE> file = Picture(D3DRTYPE_TEXTURE, 4, 1, {0xFFFF0000, 0xFF00FF00, 0xFFFF00FF, 0x80000000});
    IDirect3DTexture9* pTexture = nullptr;
    D3DXIMAGE_INFO info;
    // The colour key is opaque magenta, the third texel of the file, which must come out as 0.
    // DXT5 is asked for, yet the locked level is read as plain 32 bit texels.
    ASSERT_EQ(D3DXCreateTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), D3DX_DEFAULT_NONPOW2, D3DX_DEFAULT_NONPOW2, 0, 0,
                                                  D3DFMT_DXT5, D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0xFFFF00FF, &info, nullptr,
                                                  &pTexture),
              D3D_OK);
    EXPECT_EQ(info.Width, 4u);
    // The description is that of the file with its single level, while the texture gets a full
    // chain: 4, 2 and 1 texels wide make 3 levels.
    EXPECT_EQ(info.MipLevels, 1u);
    EXPECT_EQ(pTexture->GetLevelCount(), 3u);
    D3DLOCKED_RECT locked;
    pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
    EXPECT_EQ(static_cast<DWORD*>(locked.pBits)[1], 0xFF00FF00u);
    EXPECT_EQ(static_cast<DWORD*>(locked.pBits)[2], 0u);
    pTexture->UnlockRect(0);
    pTexture->Release();

    file = Picture(D3DRTYPE_CUBETEXTURE, 1, 1, {1, 2, 3, 4, 5, 6});
    IDirect3DCubeTexture9* pCube = nullptr;
    ASSERT_EQ(D3DXCreateCubeTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), D3DX_DEFAULT, D3DX_DEFAULT, 0, D3DFMT_UNKNOWN,
                                                      D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0, nullptr, nullptr, &pCube),
              D3D_OK);
    // The faces are stored as +x, -x, +y, -y, +z, -z, so the negative y face holds the fourth
    // value.
    pCube->LockRect(D3DCUBEMAP_FACE_NEGATIVE_Y, 0, &locked, nullptr, D3DLOCK_READONLY);
    EXPECT_EQ(*static_cast<DWORD*>(locked.pBits), 4u);
    pCube->UnlockRect(D3DCUBEMAP_FACE_NEGATIVE_Y, 0);
    pCube->Release();

    file = Picture(D3DRTYPE_VOLUMETEXTURE, 1, 3, {1, 2, 3});
    IDirect3DVolumeTexture9* pVolume = nullptr;
    ASSERT_EQ(D3DXCreateVolumeTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), D3DX_DEFAULT, D3DX_DEFAULT, D3DX_DEFAULT, 1,
                                                        0, D3DFMT_UNKNOWN, D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0, nullptr,
                                                        nullptr, &pVolume),
              D3D_OK);
    D3DLOCKED_BOX box;
    pVolume->LockBox(0, &box, nullptr, D3DLOCK_READONLY);
    // The third slice starts two slice pitches into the box; the pitch must be used because slices
    // may be padded.
    EXPECT_EQ(*reinterpret_cast<DWORD*>(static_cast<BYTE*>(box.pBits) + 2 * box.SlicePitch), 3u);
    pVolume->UnlockBox(0);
    pVolume->Release();

    // One missing byte is enough to make the file invalid. The pointer still holds the released
    // volume before the call, so the null afterwards shows that a failure clears it.
    file.resize(file.size() - 1);
    EXPECT_EQ(D3DXCreateVolumeTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), 0, 0, 0, 1, 0, D3DFMT_UNKNOWN,
                                                        D3DPOOL_DEFAULT, 1, 1, 0, nullptr, nullptr, &pVolume),
              D3DXERR_INVALIDDATA);
    EXPECT_EQ(pVolume, nullptr);
}

TEST_F(DrawingTest, SurfacesCopyConvertAndSave)
{
    IDirect3DTexture9* pTexture = MakeTexture(2, 2, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0x80FFFFFF});
    IDirect3DSurface9 *pFrom = nullptr, *to = nullptr;
    pTexture->GetSurfaceLevel(0, &pFrom);
    ASSERT_EQ(device->CreateOffscreenPlainSurface(4, 4, D3DFMT_A8, D3DPOOL_SYSTEMMEM, &to, nullptr), D3D_OK);
    // The right half of the target, and a rectangle that reaches one column beyond its width of 4.
    const RECT right = {2, 0, 4, 4}, outside = {0, 0, 5, 4};
    ASSERT_EQ(D3DXLoadSurfaceFromSurface(to, nullptr, &right, pFrom, nullptr, nullptr, D3DX_FILTER_NONE, 0), D3D_OK);
    EXPECT_EQ(D3DXLoadSurfaceFromSurface(to, nullptr, &outside, pFrom, nullptr, nullptr, D3DX_FILTER_NONE, 0), D3DERR_INVALIDCALL);
    D3DLOCKED_RECT locked;
    to->LockRect(&locked, nullptr, D3DLOCK_READONLY);
    // The target has one byte of alpha per texel. The source of 2 by 2 is stretched over 2 by 4,
    // so the last row shows the lower source row with alpha FF and 80. Column 1 lies outside the
    // rectangle and stays 0.
    const BYTE* pRow = static_cast<BYTE*>(locked.pBits) + 3 * locked.Pitch;
    EXPECT_EQ(pRow[1], 0);
    EXPECT_EQ(pRow[2], 0xFF);
    EXPECT_EQ(pRow[3], 0x80);
    to->UnlockRect();

    // The process number keeps tests that run at the same time from writing to the same file.
    const std::string file = (std::filesystem::temp_directory_path() / ("surface" + std::to_string(getpid()) + ".bmp")).string();
    ASSERT_EQ(D3DXSaveSurfaceToFileA(file.c_str(), D3DXIFF_BMP, pFrom, nullptr, nullptr), D3D_OK);
    D3DXIMAGE_INFO info;
    ASSERT_EQ(D3DXGetImageInfoFromFileA(file.c_str(), &info), D3D_OK);
    EXPECT_EQ(info.Width, 2u);
    EXPECT_EQ(info.ImageFileFormat, D3DXIFF_BMP);
    std::filesystem::remove(file);
    pFrom->Release();
    to->Release();
    pTexture->Release();
}

TEST_F(DrawingTest, CylinderIsClosedAndFacesOutwards)
{
    ID3DXMesh* pMesh = nullptr;
    // Radius 0.5 and length 1 around the origin: the surface is half a unit from the middle in
    // each of the three views.
    ASSERT_EQ(D3DXCreateCylinder(device, 0.5f, 0.5f, 1, 12, 2, &pMesh, nullptr), D3D_OK);
    const struct
    {
        const char* from;
        D3DXVECTOR3 eye, up;
    } views[] = {{"front", {0, 0, -5}, {0, 1, 0}}, {"behind", {0, 0, 5}, {0, 1, 0}}, {"side", {5, 0, 0}, {0, 1, 0}}};
    const D3DXVECTOR3 middle(0, 0, 0);
    for (const auto& c : views) {
        D3DXMATRIX view, projection;
        device->SetTransform(D3DTS_VIEW, D3DXMatrixLookAtLH(&view, &c.eye, &middle, &c.up));
        // With the eye 5 away and depths from 1 to 10, the middle lies at 4 / 9 = 0.444, the near
        // surface at 3.5 / 9 = 0.389 and the far one at 0.5. The cleared depth of 0.45 thus lets
        // the near surface through and holds back the far one.
        device->SetTransform(D3DTS_PROJECTION, D3DXMatrixOrthoLH(&projection, 2, 2, 1, 10));
        for (const D3DCULL cull : {D3DCULL_CCW, D3DCULL_CW}) {
            // The depth lies in the middle of the cylinder: only what faces the eye passes before it.
            device->Clear(0, nullptr, 7, 0, 0.45f, 0);
            device->SetRenderState(D3DRS_CULLMODE, cull);
            pMesh->DrawSubset(0);
            // Faces wound clockwise towards the eye survive D3DCULL_CCW and give white. With
            // D3DCULL_CW the near surface is dropped and the far one fails the depth test, so the
            // pixel stays 0. A hole or a face turned the wrong way would break one of the two.
            EXPECT_EQ(Pixel(PICTURE_SIZE / 2, PICTURE_SIZE / 2), cull == D3DCULL_CCW ? 0xFFFFFFFFu : 0u) << c.from;
        }
    }
    pMesh->Release();
}
