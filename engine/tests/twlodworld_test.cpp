#include "twlodworld.h"

#include "enginescene.h"
#include "twcamera.h"
#include "twpatchindices.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

/// The area that the triangles cover, in cells; each must turn the same way.
float Area(const std::vector<WORD>& indices)
{
    float fSum = 0;
    for (size_t i = 0; i < indices.size(); i += 3) {
        const auto x = [&](int n) { return float(indices[i + n] % PATCH_SIDE_VERTICES); };
        const auto z = [&](int n) { return float(indices[i + n] / PATCH_SIDE_VERTICES); };
        const float fArea = ((x(2) - x(0)) * (z(1) - z(0)) - (x(1) - x(0)) * (z(2) - z(0))) / 2;
        EXPECT_GT(fArea, 0);
        fSum += fArea;
    }
    return fSum;
}

constexpr int SIDE = 80;   // cells, four patches

/// Slopes up along x by 10 per cell, with one higher corner at (2, 1).
std::vector<short> MakeHeights()
{
    std::vector<short> heights;
    for (int i = 0; i < (SIDE + 1) * (SIDE + 1); ++i)
        heights.push_back(short(i % (SIDE + 1) * 10));
    heights[2 + SIDE + 1] = 120;
    return heights;
}

void CreateWorld(CTwKernel& kernel, int nWidth, int nHeight, const std::vector<short>& heights)
{
    const char* const noTextures[6] = {};
    kernel.CreateWorld(nWidth, nHeight, heights.data(), noTextures, nullptr, nullptr, nullptr);
}

}

TEST(TerrainPatch, BordersAndStripsCoverThePatchOnce)
{
    for (int nLevel = 1; nLevel < PATCH_LEVELS; ++nLevel)
        for (int nNeighbour = 0; nNeighbour < nLevel; ++nNeighbour)
            for (int nWithout = 0; nWithout < 1 << PATCH_SIDES; ++nWithout) {
                float fArea = Area(BuildPatchIndices(nLevel, nWithout));
                for (int n = 0; n < PATCH_SIDES; ++n)
                    if (nWithout & 1 << n)
                        fArea += Area(BuildStitchIndices(nLevel, n, nNeighbour));
                EXPECT_FLOAT_EQ(fArea, PATCH_CELLS * PATCH_CELLS) << nLevel << " beside " << nNeighbour << ", sides " << nWithout;
            }
    EXPECT_FLOAT_EQ(Area(BuildPatchIndices(0, 0)), PATCH_CELLS * PATCH_CELLS);
}

TEST(TerrainPatch, StripsTouchOnlyTheNeighboursVertices)
{
    const size_t triangles[PATCH_LEVELS][PATCH_LEVELS] = {{}, {13}, {23, 28}, {43, 48, 58}};
    for (int nLevel = 1; nLevel < PATCH_LEVELS; ++nLevel)
        for (int nNeighbour = 0; nNeighbour < nLevel; ++nNeighbour) {
            const std::vector<WORD> strip = BuildStitchIndices(nLevel, PATCH_BOTTOM, nNeighbour);
            EXPECT_EQ(strip.size() / 3, triangles[nLevel][nNeighbour]);
            for (WORD nVertex : strip)
                EXPECT_TRUE(nVertex >= PATCH_SIDE_VERTICES || nVertex % (8 >> nNeighbour) == 0);
        }
}

TEST(Terrain, HeightFollowsTheDrawnTriangles)
{
    EngineScene scene;
    const std::vector<short> heights = MakeHeights();
    CreateWorld(scene.Kernel(), SIDE, SIDE, heights);
    const struct
    {
        float x, z, height;
    } cases[] = {
        {0, 0, 0},         {1000, 600, 50},  {250, 50, 37.5f}, {400, 200, 120},   // the high corner
        {300, 100, 65},                                                           // halfway to it along the diagonal
        {300, 50, 40},                                                            // below the diagonal, which the corner lifts
        {250, 100, 37.5f}, {-500, 90000, 0}, {90000, -1, 800}, {16000, 16000, 800},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(scene.Kernel().GetWorldHeightAt(c.x, c.z), c.height, 0.01f) << c.x << ", " << c.z;
    EXPECT_TRUE(std::isfinite(scene.Kernel().GetWorldHeightAt(std::nanf(""), 0)));

    D3DXVECTOR3 normal;
    scene.Kernel().GetWorldHeight(2000, 2000, &normal);
    EXPECT_NEAR(normal.x / normal.y, -0.05f / 2, 1e-5f);
    EXPECT_EQ(normal.z, 0);
    scene.Kernel().GetWorldHeight(16000, 16000, &normal);
    EXPECT_NEAR(normal.x / normal.y, -0.05f / 2, 1e-5f);
}

TEST(Terrain, PatchesOfAllLevelsMeetWithoutGaps)
{
    EngineScene scene(400, 300);
    CTwKernel& kernel = scene.Kernel();
    constexpr int nWidth = 120, nDepth = 640;
    std::vector<short> heights;
    for (int z = 0; z <= nDepth; ++z)
        for (int x = 0; x <= nWidth; ++x)
            heights.push_back(short(300 * std::sin(x * 0.9f) * std::cos(z * 1.3f)));
    CreateWorld(kernel, nWidth, nDepth, heights);
    D3DXMATRIX eye;
    D3DXMatrixRotationX(&eye, 0.45f);
    eye._41 = 12000;
    eye._42 = 9000;
    eye._43 = 500;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    kernel.GetCamera(scene.Camera())->SetPerspective(100, 200000, 0.9f);
    kernel.GetCamera(scene.Camera())->SetViewRange(1, 1);
    scene.Frame({});

    const std::vector<DWORD> picture = scene.Picture();
    constexpr DWORD nBackground = 0x0000FF;
    int nGround = 0, nGaps = 0;
    for (int x = 100; x < 300; ++x) {   // all of the ground's way to the horizon
        bool bBelow = false;
        for (int y = 0; y < 300; ++y) {
            const bool bSky = picture[y * 400 + x] == nBackground;
            nGaps += bBelow && bSky;
            nGround += !bSky;
            bBelow |= !bSky;
        }
    }
    EXPECT_GT(nGround, 200 * 150);
    EXPECT_EQ(nGaps, 0);
}

TEST(Terrain, ShowsEditedHeights)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    std::vector<short> heights((SIDE + 1) * (SIDE + 1), 0);
    CreateWorld(kernel, SIDE, SIDE, heights);
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, 4000, 500, -2000);
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(100, 70), 0x0000FFu);
    std::fill(heights.begin() + 10 * (SIDE + 1), heights.end(), short(3000));
    kernel.GetWorld()->RefreshPatch(0);
    scene.Frame({});
    EXPECT_NE(scene.Pixel(100, 70), 0x0000FFu);

    // A mountain is seen also when the plain that it grew from is out of view.
    std::fill(heights.begin() + 10 * (SIDE + 1), heights.end(), short(20000));
    kernel.GetWorld()->RefreshPatch(0);
    D3DXMatrixRotationX(&eye, -0.8f);
    eye._41 = 4000;
    eye._42 = 500;
    eye._43 = -9000;
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    kernel.GetCamera(scene.Camera())->SetPerspective(100, 200000, 0.9f);
    scene.Frame({});
    EXPECT_NE(scene.Pixel(100, 70), 0x0000FFu);
}

TEST(Terrain, ZonesShowTheSameGroundAsPatches)
{
    struct Zones : CTwRenderCallback
    {
        CTwHFWorld world{16, 16};
        void Draw(C3DDevice* pDevice) override { world.Render(pDevice); }
    };
    const std::vector<short> heights = MakeHeights();
    std::vector<DWORD> pictures[2];
    for (const bool bZones : {false, true}) {
        EngineScene scene;
        CTwKernel& kernel = scene.Kernel();
        Zones callback;
        const char* const noTextures[6] = {};
        if (bZones) {
            callback.world.Create(SIDE, SIDE, heights.data(), noTextures, nullptr, nullptr, nullptr);
            kernel.SetRenderCallback(&callback);
        } else
            CreateWorld(kernel, SIDE, SIDE, heights);
        D3DXMATRIX eye;
        D3DXMatrixTranslation(&eye, 8000, 1500, -3000);
        kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
        scene.Frame({});
        pictures[bZones] = scene.Picture();
        if (bZones)
            kernel.ClearRenderCallback();
    }
    int nDifferent = 0, nGround = 0;
    for (size_t i = 0; i < pictures[0].size(); ++i) {
        nGround += pictures[0][i] != 0x0000FF;
        nDifferent += (pictures[0][i] == 0x0000FF) != (pictures[1][i] == 0x0000FF);
    }
    EXPECT_GT(nGround, 3000);
    EXPECT_LT(nDifferent, nGround / 100);
}
