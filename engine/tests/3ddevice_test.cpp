/*
 * Drives the device against a live EngineScene: textures loaded by file extension, effects
 * compiled with their includes, the state stack, the built-in shaders, and reloading through
 * CTwTexture. The file tests write their input into the working directory or its data folder first
 * and then load it by relative name, so each case fixes its own input. Some names, such as away.fx
 * and Shared.fxh, are written again by several tests, and the order of writing and loading decides
 * what a check sees.
 */
#include "3ddevice.h"
#include <gtest/gtest.h>
#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include "enginescene.h"
#include "twfilestream.h"
#include "twtexture.h"

namespace {

// Makes a picture one texel high, as wide as the row is long. The assertion inside leaves this
// helper alone, so a failed write shows up again in the caller when it loads the file.
void WritePicture(const char* szPath, D3DXIMAGE_FILEFORMAT format, std::initializer_list<D3DCOLOR> row)
{
    D3DXImage image;
    image.format = D3DFMT_A8R8G8B8;
    image.width = UINT(row.size());
    image.height = image.levels = 1;
    image.Allocate();
    // The pitch can be ignored because there is a single row, so the texels lie side by side.
    UINT nPitch, nSlice;
    std::copy(row.begin(), row.end(), reinterpret_cast<D3DCOLOR*>(image.Bits(0, 0, nPitch, nSlice)));
    std::vector<BYTE> bytes;
    ASSERT_EQ(D3DXWriteImage(image, format, bytes), D3D_OK);
    // The stream is a temporary that ends with this statement, before the caller opens the file
    // for loading.
    CTwFileStream(szPath, CTwFileStream::WRITE).Write(bytes.data(), DWORD(bytes.size()), 0);
}

// Reads the top left texel of the largest level as 32 bits, so the texture must have a 32-bit
// format and must not be null.
D3DCOLOR FirstTexel(IDirect3DTexture9* pTexture)
{
    D3DLOCKED_RECT locked{};
    pTexture->LockRect(0, &locked, nullptr, D3DLOCK_READONLY);
    const D3DCOLOR nColor = *static_cast<D3DCOLOR*>(locked.pBits);
    pTexture->UnlockRect(0);
    return nColor;
}

}

TEST(Device, LoadsTexturesByExtension)
{
    EngineScene scene;
    C3DDevice& device = *scene.Kernel().GetDevice();
    const D3DCOLOR nMagenta = 0xFFFF00FF;
    WritePicture("a.b.tga", D3DXIFF_TGA, {nMagenta, nMagenta});
    WritePicture("a.BMP", D3DXIFF_BMP, {nMagenta, nMagenta});
    WritePicture("a.DDS", D3DXIFF_DDS, {nMagenta, nMagenta});
    WritePicture("a.png", D3DXIFF_PNG, {nMagenta, nMagenta});
    WritePicture("plain", D3DXIFF_TGA, {nMagenta, nMagenta});
    // Two texels by one give the TGA a chain of two levels, 2x1 and 1x1, while the BMP and the DDS
    // have one. Magenta in a BMP comes out as 0, transparent black. The extension after the last
    // dot decides, in either case of letters: a.png and plain hold valid pictures and are refused
    // all the same.
    const struct
    {
        const char* name;
        bool loads;
        D3DCOLOR texel;
        DWORD levels;
    } cases[] = {{"a.b.tga", true, nMagenta, 2}, {"a.BMP", true, 0, 1},  {"a.DDS", true, nMagenta, 1},
                 {"a.png", false, 0, 0},         {"plain", false, 0, 0}, {"missing.dds", false, 0, 0}};
    for (const auto& c : cases) {
        IDirect3DTexture9* pTexture = device.LoadTexture(c.name, 0);
        ASSERT_EQ(pTexture != nullptr, c.loads) << c.name;
        if (!pTexture)
            continue;
        EXPECT_EQ(FirstTexel(pTexture), c.texel) << c.name;
        EXPECT_EQ(pTexture->GetLevelCount(), c.levels) << c.name;
        pTexture->Release();
    }
}

static void WriteText(const char* szPath, const char* szText)
{
    CTwFileStream(szPath, CTwFileStream::WRITE).Write(szText, DWORD(strlen(szText)), 0);
}

// The pixel shader PS is not defined here, so this compiles only if Shared.fxh is found and
// supplies it.
constexpr const char* EFFECT = "#include \"Shared.fxh\"\nfloat4 VS(float3 p : POSITION) : POSITION { return float4(p, 1); }\n"
                               "technique T { pass p { VertexShader = compile vs_3_0 VS(); PixelShader = compile ps_3_0 PS(); } }";

TEST(Device, FindsIncludesInTheDataFolder)
{
    EngineScene scene;
    WriteText("data\\Material\\Shared.fxh", "float4 PS() : COLOR { return 1; }");
    // The effect lies outside the folder of its include, so a search beside the effect would not
    // find it.
    WriteText("away.fx", EFFECT);
    ID3DXEffect* pEffect = nullptr;
    EXPECT_EQ(scene.Kernel().GetDevice()->CreateEffectFromFile("away.fx", &pEffect, nullptr), S_OK);
    ASSERT_TRUE(pEffect);
    pEffect->Release();
    WriteText("away.fx", "#include \"Missing.fxh\"\n");
    EXPECT_TRUE(FAILED(scene.Kernel().GetDevice()->CreateEffectFromFile("away.fx", &pEffect, nullptr)));
}

// A failed compile is remembered together with the write times of its files, and is tried again
// once such a time differs.
TEST(Device, CompilesAMistakeOnceUntilAFileChanges)
{
    EngineScene scene;
    const std::filesystem::path include = "data/Material/Shared.fxh";
    const auto compiles = [&] {
        TwComPtr<ID3DXEffect> pEffect;
        return SUCCEEDED(scene.Kernel().GetDevice()->CreateEffectFromFile("away.fx", TwReceive(pEffect), nullptr));
    };
    WriteText("data\\Material\\Shared.fxh", "float4 PS() : COLOR { return +; }");
    WriteText("away.fx", EFFECT);
    EXPECT_FALSE(compiles());
    const auto time = last_write_time(include);
    WriteText("data\\Material\\Shared.fxh", "float4 PS() : COLOR { return 1; }");
    // Puts back the time of the broken text, so the corrected file looks untouched and the
    // remembered failure still counts.
    last_write_time(include, time);
    EXPECT_FALSE(compiles()) << "nobody can see that it has changed";
    // The text stays the same here; one second more on its time is enough to have it compiled
    // again.
    last_write_time(include, time + std::chrono::seconds(1));
    EXPECT_TRUE(compiles());
}

TEST(Device, ShowsTheMistakeOfAnIncludeOnce)
{
    EngineScene scene;
    WriteText("data\\Material\\Shared.fxh", "float4 PS() : COLOR { return +; }");
    testing::internal::CaptureStderr();
    // Both effects fail through the same include, and the second failure must not print its
    // message again.
    for (const char* szEffect : {"away.fx", "near.fx"}) {
        WriteText(szEffect, EFFECT);
        TwComPtr<ID3DXEffect> pEffect;
        EXPECT_TRUE(FAILED(scene.Kernel().GetDevice()->CreateEffectFromFile(szEffect, TwReceive(pEffect), nullptr)));
    }
    const std::string shown = testing::internal::GetCapturedStderr();
    EXPECT_NE(shown.find("Shared.fxh("), std::string::npos) << shown;
    // The first and the last find agree only if the text occurs once; the check before rules out
    // that both found nothing.
    EXPECT_EQ(shown.find("Shared.fxh("), shown.rfind("Shared.fxh(")) << shown;
}

TEST(Device, FindsTheFileWithTheMistake)
{
    EngineScene scene;
    const std::string include = scene.Kernel().GetDataPath() + std::string("Shared.fxh");
    // An include that is empty or breaks off gets the blame, even where the compiler stumbles only
    // later, in the text of the effect. If the include is complete but lacks PS, or the effect
    // itself breaks off, the effect is named. An include ending in a directive with a comment and
    // no line break still counts as complete. For an include that does not exist, its expected
    // path is named.
    const struct
    {
        const char *szInclude, *szEffect;
        std::string broken;
    } cases[] = {{"float4 PS() : COLOR { return +; }", EFFECT, include},
                 {"", EFFECT, include},
                 {"float4 PS() : COLOR { return 1;", EFFECT, include},
                 {"float4 PS() : COL", EFFECT, include},
                 {"float4 Other() : COLOR { return 1; }\n", EFFECT, "away.fx"},
                 {"float4 PS() : COLOR { return 1; }", "#include \"Shared.fxh\"\nfloat4 VS(", "away.fx"},
                 {"#if 1\nfloat4 PS() : COLOR { return 1; }\n#endif // 1", "#include \"Shared.fxh\"\nfloat4 VS(", "away.fx"},
                 {"float4 PS() : COLOR { return 1; }", "#include \"Gone.fxh\"\n", scene.Kernel().GetDataPath() + std::string("Gone.fxh")}};
    for (const auto& c : cases) {
        WriteText("data\\Material\\Shared.fxh", c.szInclude);
        WriteText("away.fx", c.szEffect);
        TwComPtr<ID3DXEffect> pEffect;
        EXPECT_TRUE(FAILED(scene.Kernel().GetDevice()->CreateEffectFromFile("away.fx", TwReceive(pEffect), nullptr)));
        EXPECT_EQ(scene.Kernel().GetDevice()->GetBrokenEffectFile("away.fx"), c.broken) << c.szInclude << c.szEffect;
    }
}

// Twelve pushes save the values 0 to 11. The two beyond ten must not drive out the oldest: ten
// pops would then end at 2 instead of 0. One more pop finds nothing and leaves the value alone.
TEST(Device, KeepsTenStates)
{
    EngineScene scene;
    C3DDevice& device = *scene.Kernel().GetDevice();
    DWORD nValue = 0;
    for (DWORD i = 0; i < 12; ++i) {
        device.SetRenderState(D3DRS_ALPHAREF, i);
        device.PushState();
    }
    for (int i = 0; i < 10; ++i)
        device.PopState();
    device.GetRenderState(D3DRS_ALPHAREF, &nValue);
    EXPECT_EQ(nValue, 0u);
    device.PopState();
    device.GetRenderState(D3DRS_ALPHAREF, &nValue);
    EXPECT_EQ(nValue, 0u);
}

TEST(Device, DrawsInOneColourWithItsOwnShaders)
{
    EngineScene scene;
    C3DDevice& device = *scene.Kernel().GetDevice();
    device.CompileBuiltInShaders();
    device.Clear(0xFF000000, 1, 0);
    D3DXMATRIX move;
    D3DXMatrixTranslation(&move, 1, 0, 0);   // the quad covers the right half
    const float color[] = {0, 1, 1, 1};
    device.SetBuiltInShaders(move, color);
    // The vertex colours are 0, so the cyan expected below can come only from the colour given to
    // the shaders. Moved by 1, x runs from 0 to 2, of which 0 to 1 is in the picture.
    const struct
    {
        float x, y, z;
        D3DCOLOR color;
    } quad[] = {{-1, 1, 0, 0}, {1, 1, 0, 0}, {-1, -1, 0, 0}, {1, -1, 0, 0}};
    device.DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof quad[0]);
    device.Present();
    // Two pixels to each side of the middle keep the checks off the edge of the quad.
    EXPECT_EQ(scene.Pixel(scene.Width() / 2 - 2, 5), 0u);
    EXPECT_EQ(scene.Pixel(scene.Width() / 2 + 2, 5), 0x00FFFFu);
}

TEST(Texture, ReloadsWhatCameFromAFile)
{
    EngineScene scene;
    C3DDevice* pDevice = scene.Kernel().GetDevice();
    WritePicture("a.dds", D3DXIFF_DDS, {0xFF112233, 0});
    CTwTexture* pTexture = new CTwTexture;
    ASSERT_EQ(pTexture->Load(pDevice, "a.dds", CTwTexture::PLAIN, 0), S_OK);
    EXPECT_EQ(pTexture->GetSize(0).cx, 2);
    // One texel instead of two under the same name, so the width tells whether the file was read
    // again.
    WritePicture("a.dds", D3DXIFF_DDS, {0xFF445566});
    EXPECT_EQ(pTexture->Reload(pDevice), S_OK);
    EXPECT_EQ(pTexture->GetSize(0).cx, 1);
    EXPECT_EQ(FirstTexel(static_cast<IDirect3DTexture9*>(pTexture->GetTexture())), 0xFF445566u);
    // This drops the texture but not the object, which then reports a width of 0 and still has to
    // be released.
    pTexture->ReleaseTexture();
    EXPECT_EQ(pTexture->GetSize(0).cx, 0);
    EXPECT_EQ(pTexture->Release(), 0);

    pTexture = new CTwTexture;
    ASSERT_EQ(pTexture->CreateTexture(pDevice, 8, 4, D3DUSAGE_RENDERTARGET, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT), S_OK);
    IDirect3DBaseTexture9* pMade = pTexture->GetTexture();
    EXPECT_EQ(pTexture->Reload(pDevice), S_OK);   // nothing to load
    // A texture made without a file must survive a reload as the same object, or whoever holds its
    // pointer would be left with a stale one.
    EXPECT_EQ(pTexture->GetTexture(), pMade);
    EXPECT_TRUE(pTexture->GetRenderTarget());
    EXPECT_EQ(pTexture->Release(), 0);
}
