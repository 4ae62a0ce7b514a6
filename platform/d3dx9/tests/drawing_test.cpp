#include "d3dx9.h"
#include "tests/testdevice.h"

#include <filesystem>

namespace {

class DrawingTest : public DeviceTest
{
protected:
    /// Whether anything but black lies in the rows.
    int CountLitPixels(int top, int bottom)
    {
        int lit = 0;
        for (int y = top; y < bottom; y++)
            for (int x = 0; x < size; x++)
                lit += (Pixel(x, y) & 0xFFFFFF) != 0;
        return lit;
    }

    static std::vector<BYTE> Picture(D3DRESOURCETYPE kind, UINT width, UINT depth, std::initializer_list<DWORD> texels)
    {
        D3DXImage image;
        image.format = D3DFMT_A8R8G8B8;
        image.kind = kind;
        image.width = width;
        image.height = 1;
        image.depth = depth;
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
    Create(size, 40);
    ID3DXFont* font = nullptr;
    ASSERT_EQ(D3DXCreateFont(device, 15, 0, 400, 1, FALSE, 1, 0, 0, 0, "Arial", &font), D3D_OK);
    device->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    device->SetRenderState(D3DRS_ALPHAREF, 255);
    device->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    RECT rect = {2, 3, 0, 0};
    EXPECT_EQ(font->DrawText(nullptr, "A\n가", -1, &rect, DT_NOCLIP, 0xFFFF0000), 30);
    EXPECT_EQ(CountLitPixels(0, 3), 0);
    EXPECT_GT(CountLitPixels(3, 18), 10);
    EXPECT_GT(CountLitPixels(18, 33), 20);
    EXPECT_EQ(CountLitPixels(33, 40), 0);
    DWORD value = 0;
    device->GetRenderState(D3DRS_ALPHATESTENABLE, &value);
    EXPECT_EQ(value, DWORD(TRUE));

    device->Clear(0, nullptr, 1, 0, 1, 0);
    EXPECT_EQ(font->DrawText(nullptr, "\nA", 1, &rect, DT_NOCLIP, 0xFFFF0000), 30);   // cut before the letter
    EXPECT_EQ(CountLitPixels(0, 40), 0);
    font->Release();
}

TEST_F(DrawingTest, TexturesFromFiles)
{
    std::vector<BYTE> file = Picture(D3DRTYPE_TEXTURE, 4, 1, {0xFFFF0000, 0xFF00FF00, 0xFFFF00FF, 0x80000000});
    IDirect3DTexture9* texture = nullptr;
    D3DXIMAGE_INFO info;
    ASSERT_EQ(D3DXCreateTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), D3DX_DEFAULT_NONPOW2, D3DX_DEFAULT_NONPOW2, 0, 0,
                                                  D3DFMT_DXT5, D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0xFFFF00FF, &info, nullptr,
                                                  &texture),
              D3D_OK);
    EXPECT_EQ(info.Width, 4u);
    EXPECT_EQ(info.MipLevels, 1u);
    EXPECT_EQ(texture->GetLevelCount(), 3u);
    D3DLOCKED_RECT locked;
    texture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
    EXPECT_EQ(static_cast<DWORD*>(locked.pBits)[1], 0xFF00FF00u);
    EXPECT_EQ(static_cast<DWORD*>(locked.pBits)[2], 0u);
    texture->UnlockRect(0);
    texture->Release();

    file = Picture(D3DRTYPE_CUBETEXTURE, 1, 1, {1, 2, 3, 4, 5, 6});
    IDirect3DCubeTexture9* cube = nullptr;
    ASSERT_EQ(D3DXCreateCubeTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), D3DX_DEFAULT, D3DX_DEFAULT, 0, D3DFMT_UNKNOWN,
                                                      D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0, nullptr, nullptr, &cube),
              D3D_OK);
    cube->LockRect(D3DCUBEMAP_FACE_NEGATIVE_Y, 0, &locked, nullptr, D3DLOCK_READONLY);
    EXPECT_EQ(*static_cast<DWORD*>(locked.pBits), 4u);
    cube->UnlockRect(D3DCUBEMAP_FACE_NEGATIVE_Y, 0);
    cube->Release();

    file = Picture(D3DRTYPE_VOLUMETEXTURE, 1, 3, {1, 2, 3});
    IDirect3DVolumeTexture9* volume = nullptr;
    ASSERT_EQ(D3DXCreateVolumeTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), D3DX_DEFAULT, D3DX_DEFAULT, D3DX_DEFAULT, 1,
                                                        0, D3DFMT_UNKNOWN, D3DPOOL_DEFAULT, D3DX_FILTER_NONE, D3DX_DEFAULT, 0, nullptr,
                                                        nullptr, &volume),
              D3D_OK);
    D3DLOCKED_BOX box;
    volume->LockBox(0, &box, nullptr, D3DLOCK_READONLY);
    EXPECT_EQ(*reinterpret_cast<DWORD*>(static_cast<BYTE*>(box.pBits) + 2 * box.SlicePitch), 3u);
    volume->UnlockBox(0);
    volume->Release();

    file.resize(file.size() - 1);
    EXPECT_EQ(D3DXCreateVolumeTextureFromFileInMemoryEx(device, file.data(), UINT(file.size()), 0, 0, 0, 1, 0, D3DFMT_UNKNOWN,
                                                        D3DPOOL_DEFAULT, 1, 1, 0, nullptr, nullptr, &volume),
              D3DXERR_INVALIDDATA);
    EXPECT_EQ(volume, nullptr);
}

TEST_F(DrawingTest, SurfacesCopyConvertAndSave)
{
    IDirect3DTexture9* texture = MakeTexture(2, 2, {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0x80FFFFFF});
    IDirect3DSurface9 *from = nullptr, *to = nullptr;
    texture->GetSurfaceLevel(0, &from);
    ASSERT_EQ(device->CreateOffscreenPlainSurface(4, 4, D3DFMT_A8, D3DPOOL_SYSTEMMEM, &to, nullptr), D3D_OK);
    const RECT right = {2, 0, 4, 4}, outside = {0, 0, 5, 4};
    ASSERT_EQ(D3DXLoadSurfaceFromSurface(to, nullptr, &right, from, nullptr, nullptr, D3DX_FILTER_NONE, 0), D3D_OK);
    EXPECT_EQ(D3DXLoadSurfaceFromSurface(to, nullptr, &outside, from, nullptr, nullptr, D3DX_FILTER_NONE, 0), D3DERR_INVALIDCALL);
    D3DLOCKED_RECT locked;
    to->LockRect(&locked, nullptr, D3DLOCK_READONLY);
    const BYTE* row = static_cast<BYTE*>(locked.pBits) + 3 * locked.Pitch;
    EXPECT_EQ(row[1], 0);
    EXPECT_EQ(row[2], 0xFF);
    EXPECT_EQ(row[3], 0x80);
    to->UnlockRect();

    const std::string file = (std::filesystem::temp_directory_path() / ("surface" + std::to_string(getpid()) + ".bmp")).string();
    ASSERT_EQ(D3DXSaveSurfaceToFileA(file.c_str(), D3DXIFF_BMP, from, nullptr, nullptr), D3D_OK);
    D3DXIMAGE_INFO info;
    ASSERT_EQ(D3DXGetImageInfoFromFileA(file.c_str(), &info), D3D_OK);
    EXPECT_EQ(info.Width, 2u);
    EXPECT_EQ(info.ImageFileFormat, D3DXIFF_BMP);
    std::filesystem::remove(file);
    from->Release();
    to->Release();
    texture->Release();
}

TEST_F(DrawingTest, CylinderIsClosedAndFacesOutwards)
{
    ID3DXMesh* mesh = nullptr;
    ASSERT_EQ(D3DXCreateCylinder(device, 0.5f, 0.5f, 1, 12, 2, &mesh, nullptr), D3D_OK);
    const struct
    {
        const char* from;
        D3DXVECTOR3 eye, up;
    } views[] = {{"front", {0, 0, -5}, {0, 1, 0}}, {"behind", {0, 0, 5}, {0, 1, 0}}, {"side", {5, 0, 0}, {0, 1, 0}}};
    const D3DXVECTOR3 middle(0, 0, 0);
    for (const auto& c : views) {
        D3DXMATRIX view, projection;
        device->SetTransform(D3DTS_VIEW, D3DXMatrixLookAtLH(&view, &c.eye, &middle, &c.up));
        device->SetTransform(D3DTS_PROJECTION, D3DXMatrixOrthoLH(&projection, 2, 2, 1, 10));
        for (const D3DCULL cull : {D3DCULL_CCW, D3DCULL_CW}) {
            // The depth lies in the middle of the cylinder: only what faces the eye passes before it.
            device->Clear(0, nullptr, 7, 0, 0.45f, 0);
            device->SetRenderState(D3DRS_CULLMODE, cull);
            mesh->DrawSubset(0);
            EXPECT_EQ(Pixel(size / 2, size / 2), cull == D3DCULL_CCW ? 0xFFFFFFFFu : 0u) << c.from;
        }
    }
    mesh->Release();
}
