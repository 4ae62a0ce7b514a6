// Timber, canvas and cloth; works.model says where each part of the timber lies.
#include <algorithm>
#include <cmath>

#include "textures.h"

namespace {

void Wood(Paint& picture, const Area& area, DWORD nColor, int nBoards, int nSeed)
{
    picture.Fill(area, FromHex(nColor));
    picture.Each(area, [=](Color& pixel, float u, float v) {
        const float fGrain = TilingNoise(u * nBoards * 8, v * 3, 64, nSeed) + 0.5f * TilingNoise(u * nBoards * 24, v * 8, 256, nSeed + 1);
        pixel = pixel * (0.62f + 0.5f * fGrain);
    });
    if (nBoards > 1)
        picture.Planks(area, 0.35f, nBoards, nSeed);
    picture.Grain(area, 0.06f, nSeed);
}

void Timber(Paint& picture)
{
    Wood(picture, {0, 0, 1, 0.5f}, 0x8B7355, 8, 1);
    Wood(picture, {0, 0.5f, 0.5f, 1}, 0x7A6248, 1, 2);
    picture.Each({0.5f, 0.5f, 0.75f, 0.75f}, [](Color& pixel, float u, float v) {
        pixel = FromHex(0xA88F69) * (0.85f + 0.15f * std::sin(std::hypot(u - 0.5f, v - 0.5f) * 60));
    });
    picture.Fill({0.75f, 0.5f, 1, 0.75f}, FromHex(0x4A4846));
    picture.Cloud({0.75f, 0.5f, 1, 0.75f}, 0.4f, 8, 3);
    picture.Fill({0.5f, 0.75f, 0.75f, 1}, FromHex(0xA4916C));
    picture.Weave({0.5f, 0.75f, 0.75f, 1}, 0.25f, 12);
    picture.Each({0.75f, 0.75f, 1, 1}, [](Color& pixel, float u, float v) {
        const float fRow = v * 6 - std::floor(v * 6);
        pixel = FromHex(0xA08A55) * ((0.6f + 0.5f * TilingNoise(u * 40, v * 6, 64, 6)) * (0.75f + 0.35f * fRow));
    });
}

void Crate(Paint& picture)
{
    Wood(picture, {}, 0x9A7B54, 6, 7);
    // A frame, and a board across.
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fEdge = std::min({u, v, 1 - u, 1 - v}), fAcross = std::abs(u - v) * 0.7f;
        const bool bFrame = fEdge < 0.11f, bBoard = fAcross < 0.055f;
        if (bFrame || bBoard)
            pixel = FromHex(0x866843) * (0.8f + 0.35f * TilingNoise(u * 30, v * 30, 32, 9));
        if ((!bFrame && fEdge < 0.125f) || (!bFrame && !bBoard && fAcross < 0.07f))
            pixel = pixel * 0.55f;
        for (const float x : {0.055f, 0.945f})
            for (const float y : {0.055f, 0.945f})
                if (std::hypot(u - x, v - y) < 0.016f)
                    pixel = FromHex(0x3A3835);
    });
}

void Canvas(Paint& picture)
{
    picture.Fill({}, FromHex(0xC9BC9C));
    picture.Cloud({}, 0.25f, 5, 2);
    picture.Weave({}, 0.06f, 60);
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fSeam = std::abs(u * 5 - std::round(u * 5));
        if (fSeam < 0.02f)
            pixel = pixel * 0.72f;
        if (v > 0.6f && v < 0.7f)
            pixel = Mix(pixel, FromHex(0x6F6246), (v - 0.6f) * 7);   // damp at the ground
        if (v > 0.02f && v < 0.08f)
            pixel = Mix(pixel, FromHex(0x2F4A78), 0.85f);
    });
}

/// A tower on blue, forked at the lower edge.
void Banner(Paint& picture)
{
    const Color gold = FromHex(0xD9AE4C);
    picture.Fill({}, FromHex(0x2C4A86));
    picture.Each({}, [=](Color& pixel, float u, float v) {
        const float fSide = std::abs(u - 0.5f);
        const auto in = [=](float fWidth, float fTop, float fBottom) { return fSide < fWidth && v > fTop && v < fBottom; };
        const bool bTower = in(0.15f, 0.26f, 0.6f) || in(0.2f, 0.18f, 0.28f) || in(0.22f, 0.56f, 0.62f);
        const bool bNotch = in(0.2f, 0.17f, 0.215f) && (fSide > 0.05f && fSide < 0.115f);
        const bool bDoor = in(0.05f, 0.47f, 0.62f) || (fSide < 0.016f && v > 0.33f && v < 0.41f);
        if ((bTower && !bNotch && !bDoor) || fSide > 0.46f || v < 0.03f || std::abs(v - (0.97f - 0.3f * (0.5f - fSide))) < 0.02f)
            pixel = gold;
        pixel = pixel * (0.92f + 0.1f * std::sin(u * 22 + v * 3));
        if (v > 0.99f - 0.3f * (0.5f - fSide))
            pixel.a = 0;
    });
    picture.Weave({}, 0.08f, 50);
}

void Embers(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fHeat = TilingClouds(u, v, 8, 4);
        pixel = Mix(FromHex(0x1B1715), FromHex(0x4A443F), TilingNoise(u * 24, v * 24, 24, 6));
        const float fGlow = std::clamp((fHeat - 0.5f) * 5, 0.0f, 1.0f);
        pixel = Mix(pixel, Mix(FromHex(0xC2421A), FromHex(0xFFA040), fGlow), fGlow);
    });
}

const Texture TABLE[] = {
    {"data/prop/Timber.dds", 256, 256, Format::Dxt1, Timber}, {"data/prop/Crate.dds", 256, 256, Format::Dxt1, Crate},
    {"data/prop/Canvas.dds", 256, 256, Format::Dxt1, Canvas}, {"data/prop/Banner.dds", 128, 256, Format::Dxt5, Banner},
    {"data/prop/Embers.dds", 128, 128, Format::Dxt1, Embers},
};
const TextureTable TEXTURES(TABLE);

}
