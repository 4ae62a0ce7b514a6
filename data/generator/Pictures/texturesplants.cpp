// Leaves and grass: four pictures side by side, from those in the light to those in the shade.
#include <algorithm>
#include <cmath>

#include "mesh.h"
#include "textures.h"

namespace {

constexpr int PICTURES = Mesh::CARD_PICTURES;

/// The colour also fills what cannot be seen, so that no other one shows at the edges.
void Clear(Paint& picture, const Color& color)
{
    picture.Each({}, [&](Color& pixel, float u, float) {
        pixel = color * (1 - 0.55f * std::floor(u * PICTURES) / (PICTURES - 1));
        pixel.a = 0;
    });
}

void Leaves(Paint& picture, DWORD nLight, DWORD nOther, int nSeed)
{
    const Color colors[] = {FromHex(nLight), FromHex(nOther)};
    Clear(picture, Mix(colors[0], colors[1], 0.5f));
    for (int nPart = 0; nPart < PICTURES; ++nPart)
        for (int i = 0; i < 260; ++i) {
            // Leaves grow in tufts, so that light falls through between them.
            constexpr int nTufts = 13;
            const int nTuft = i % nTufts;
            const float fAround = 6.2832f * Random(nTuft, nPart, nSeed + 1),
                        fAway = std::sqrt(Random(nTuft, nPart + 10, nSeed + 1)) * 0.33f;
            const float fTurn = 6.2832f * Random(i, nPart, nSeed), fApart = std::sqrt(Random(i, nPart + 10, nSeed)) * 0.14f;
            const float x = 0.5f + fAway * std::cos(fAround) + fApart * std::cos(fTurn),
                        y = 0.5f + fAway * std::sin(fAround) + fApart * std::sin(fTurn);
            const float fLight = (0.62f + 0.55f * float(i) / 260) * (0.85f + 0.3f * Random(i, nPart + 20, nSeed)) *
                                 (1.04f - 0.36f * float(nPart) / (PICTURES - 1)) * (1.2f - 0.35f * y);
            const float fLean = 6.2832f * Random(i, nPart + 30, nSeed), fLength = 0.045f + 0.03f * Random(i, nPart + 40, nSeed);
            picture.Line((float(nPart) + x) / PICTURES, y, (float(nPart) + x + fLength * std::cos(fLean)) / PICTURES,
                         y + fLength * std::sin(fLean), 0.034f / PICTURES,
                         Mix(colors[0], colors[1], Random(i, nPart + 50, nSeed)) * fLight);
        }
}

/// Blades that rise from the lower edge, some with an ear.
void Blades(Paint& picture, DWORD nTop, DWORD nRoot, int nCount, float fWidth, bool bEars, int nSeed)
{
    Clear(picture, Mix(FromHex(nTop), FromHex(nRoot), 0.4f));
    for (int nPart = 0; nPart < PICTURES; ++nPart)
        for (int i = 0; i < nCount; ++i) {
            const float fFrom = 0.25f + 0.5f * Random(i, nPart, nSeed),
                        fLean = (fFrom - 0.5f) * 0.9f + 0.3f * (Random(i, nPart + 10, nSeed) - 0.5f);
            const float fHeight = 0.55f + 0.4f * Random(i, nPart + 20, nSeed),
                        fShade = (0.75f + 0.4f * Random(i, nPart + 30, nSeed)) * (1 - 0.08f * nPart);
            constexpr int nSteps = 10;
            const auto place = [&](float t) {
                return std::pair((nPart + std::clamp(fFrom + fLean * t * t, 0.04f, 0.96f)) / PICTURES, 1 - fHeight * t);
            };
            for (int nStep = 0; nStep < nSteps; ++nStep) {
                const float t = float(nStep) / nSteps;
                const auto [x0, y0] = place(t);
                const auto [x1, y1] = place(t + 1.0f / nSteps);
                picture.Line(x0, y0, x1, y1, fWidth * (1 - 0.8f * t) / PICTURES, Mix(FromHex(nRoot), FromHex(nTop), t) * fShade);
            }
            if (bEars && i % 3 == 0) {
                const auto [x, y] = place(0.96f);
                picture.Ellipse(x, y, 0.02f / PICTURES, 0.09f, FromHex(0x5B3D25) * fShade, 0.1f);
            }
        }
}

void Bark(Paint& picture)
{
    picture.Fill({}, FromHex(0x5F5142));
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fBend = TilingNoise(u * 6, v * 6, 6, 2);
        const float fRidge = std::abs(TilingNoise(u * 24 + 1.5f * fBend, v * 5, 24, 3) - 0.5f) + 0.4f * TilingNoise(u * 48, v * 12, 48, 4);
        pixel = pixel * (0.55f + 1.1f * fRidge);
        if (TilingClouds(u, v, 4, 8) > 0.58f)
            pixel = Mix(pixel, FromHex(0x6D7148), 0.35f);
    });
    picture.Grain({}, 0.08f, 5);
}

/// The same pictures two by two, as billboards want them.
void Quarters(Paint& picture, void (*pfnPaint)(Paint&))
{
    const int nSize = picture.GetWidth() / 2;
    Paint row(PICTURES * nSize, nSize);
    pfnPaint(row);
    for (int y = 0; y < 2 * nSize; ++y)
        for (int x = 0; x < 2 * nSize; ++x)
            picture.At(x, y) = row.At((x / nSize + y / nSize * 2) * nSize + x % nSize, y % nSize);
}

void Flowers(Paint& row)
{
    Blades(row, 0x9FA34C, 0x5F6B33, 22, 0.03f, false, 6);
    for (int i = 0; i < 26; ++i) {
        const float x = (float(i % PICTURES) + 0.2f + 0.6f * Random(i, 0, 6)) / PICTURES, y = 0.12f + 0.4f * Random(i, 1, 6);
        const Color petals = FromHex(i % 3 ? 0xE7DFC9 : 0xC98AA0);
        row.Ellipse(x, y, 0.05f / PICTURES, 0.05f, petals, 0.2f);
        row.Ellipse(x, y, 0.018f / PICTURES, 0.018f, FromHex(0xD9A441), 0.2f);
    }
}

const Texture TABLE[] = {
    {"data/prop/OakA.dds", 512, 128, Format::Dxt5, [](Paint& p) { Leaves(p, 0xD8862E, 0xA8481C, 1); }},
    {"data/prop/OakB.dds", 512, 128, Format::Dxt5, [](Paint& p) { Leaves(p, 0xCDA83C, 0x8C8A34, 2); }},
    {"data/prop/Bush.dds", 512, 128, Format::Dxt5, [](Paint& p) { Leaves(p, 0x76803C, 0x5E6530, 3); }},
    {"data/prop/GrassPatch.dds", 512, 128, Format::Dxt5, [](Paint& p) { Blades(p, 0xA39B55, 0x4C5629, 54, 0.032f, false, 4); }},
    {"data/prop/Reeds.dds", 512, 128, Format::Dxt5, [](Paint& p) { Blades(p, 0xA9A05C, 0x5D6A38, 25, 0.035f, true, 5); }},
    {"data/prop/tile_bb_fm.dds", 256, 256, Format::Dxt5, [](Paint& p) { Quarters(p, Flowers); }},
    {"data/prop/tile_bb_oc.dds", 256, 256, Format::Dxt5,
     [](Paint& p) { Quarters(p, [](Paint& row) { Blades(row, 0xA9A05C, 0x5D6A38, 18, 0.035f, true, 7); }); }},
    {"data/prop/tile_bb_gv.dds", 256, 256, Format::Dxt5,
     [](Paint& p) { Quarters(p, [](Paint& row) { Blades(row, 0xC9B878, 0x8A7B48, 30, 0.03f, false, 8); }); }},
    {"data/prop/tile_bb_mp.dds", 256, 256, Format::Dxt5,
     [](Paint& p) { Quarters(p, [](Paint& row) { Blades(row, 0x7F9A4A, 0x44592C, 16, 0.09f, false, 9); }); }},
    {"data/prop/Bark.dds", 256, 256, Format::Dxt1, Bark},
};
const TextureTable TEXTURES(TABLE);

}
