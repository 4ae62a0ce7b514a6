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
    float sum = 0;
    for (size_t i = 0; i < indices.size(); i += 3) {
        const auto x = [&](int n) { return float(indices[i + n] % PATCH_SIDE_VERTICES); };
        const auto z = [&](int n) { return float(indices[i + n] / PATCH_SIDE_VERTICES); };
        const float area = ((x(2) - x(0)) * (z(1) - z(0)) - (x(1) - x(0)) * (z(2) - z(0))) / 2;
        EXPECT_GT(area, 0);
        sum += area;
    }
    return sum;
}

constexpr int side = 80;   // cells, four patches

/// Slopes up along x by 10 per cell, with one higher corner at (2, 1).
std::vector<short> MakeHeights()
{
    std::vector<short> heights;
    for (int i = 0; i < (side + 1) * (side + 1); ++i)
        heights.push_back(short(i % (side + 1) * 10));
    heights[2 + side + 1] = 120;
    return heights;
}

void CreateWorld(CTwKernel& kernel, int width, int height, const std::vector<short>& heights)
{
    const char* const noTextures[6] = {};
    kernel.CreateWorld(width, height, heights.data(), noTextures, nullptr, nullptr, nullptr);
}

}

TEST(TerrainPatch, BordersAndStripsCoverThePatchOnce)
{
    for (int level = 1; level < PATCH_LEVELS; ++level)
        for (int neighbour = 0; neighbour < level; ++neighbour)
            for (int without = 0; without < 1 << PATCH_SIDES; ++without) {
                float area = Area(BuildPatchIndices(level, without));
                for (int n = 0; n < PATCH_SIDES; ++n)
                    if (without & 1 << n)
                        area += Area(BuildStitchIndices(level, n, neighbour));
                EXPECT_FLOAT_EQ(area, PATCH_CELLS * PATCH_CELLS) << level << " beside " << neighbour << ", sides " << without;
            }
    EXPECT_FLOAT_EQ(Area(BuildPatchIndices(0, 0)), PATCH_CELLS * PATCH_CELLS);
}

TEST(TerrainPatch, StripsTouchOnlyTheNeighboursVertices)
{
    const size_t triangles[PATCH_LEVELS][PATCH_LEVELS] = {{}, {13}, {23, 28}, {43, 48, 58}};
    for (int level = 1; level < PATCH_LEVELS; ++level)
        for (int neighbour = 0; neighbour < level; ++neighbour) {
            const std::vector<WORD> strip = BuildStitchIndices(level, PATCH_BOTTOM, neighbour);
            EXPECT_EQ(strip.size() / 3, triangles[level][neighbour]);
            for (WORD vertex : strip)
                EXPECT_TRUE(vertex >= PATCH_SIDE_VERTICES || vertex % (8 >> neighbour) == 0);
        }
}

TEST(Terrain, HeightFollowsTheDrawnTriangles)
{
    EngineScene scene;
    const std::vector<short> heights = MakeHeights();
    CreateWorld(scene.Kernel(), side, side, heights);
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
    constexpr int width = 120, depth = 640;
    std::vector<short> heights;
    for (int z = 0; z <= depth; ++z)
        for (int x = 0; x <= width; ++x)
            heights.push_back(short(300 * std::sin(x * 0.9f) * std::cos(z * 1.3f)));
    CreateWorld(kernel, width, depth, heights);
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
    constexpr DWORD background = 0x0000FF;
    int ground = 0, gaps = 0;
    for (int x = 100; x < 300; ++x) {   // all of the ground's way to the horizon
        bool below = false;
        for (int y = 0; y < 300; ++y) {
            const bool sky = picture[y * 400 + x] == background;
            gaps += below && sky;
            ground += !sky;
            below |= !sky;
        }
    }
    EXPECT_GT(ground, 200 * 150);
    EXPECT_EQ(gaps, 0);
}

TEST(Terrain, ShowsEditedHeights)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    std::vector<short> heights((side + 1) * (side + 1), 0);
    CreateWorld(kernel, side, side, heights);
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, 4000, 500, -2000);
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(100, 70), 0x0000FFu);
    std::fill(heights.begin() + 10 * (side + 1), heights.end(), short(3000));
    kernel.GetWorld()->RefreshPatch(0);
    scene.Frame({});
    EXPECT_NE(scene.Pixel(100, 70), 0x0000FFu);

    // A mountain is seen also when the plain that it grew from is out of view.
    std::fill(heights.begin() + 10 * (side + 1), heights.end(), short(20000));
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
    for (const bool zones : {false, true}) {
        EngineScene scene;
        CTwKernel& kernel = scene.Kernel();
        Zones callback;
        const char* const noTextures[6] = {};
        if (zones) {
            callback.world.Create(side, side, heights.data(), noTextures, nullptr, nullptr, nullptr);
            kernel.SetRenderCallback(&callback);
        } else
            CreateWorld(kernel, side, side, heights);
        D3DXMATRIX eye;
        D3DXMatrixTranslation(&eye, 8000, 1500, -3000);
        kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
        scene.Frame({});
        pictures[zones] = scene.Picture();
        if (zones)
            kernel.ClearRenderCallback();
    }
    int different = 0, ground = 0;
    for (size_t i = 0; i < pictures[0].size(); ++i) {
        ground += pictures[0][i] != 0x0000FF;
        different += (pictures[0][i] == 0x0000FF) != (pictures[1][i] == 0x0000FF);
    }
    EXPECT_GT(ground, 3000);
    EXPECT_LT(different, ground / 100);
}
