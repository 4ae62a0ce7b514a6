// What covers the ground; each picture is 8 m wide and repeats.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "textures.h"

namespace {

/// A stroke that goes on at the other side where it leaves the picture.
void Stroke(Paint& picture, float x, float y, float dx, float dy, float fWidth, const Color& color)
{
    for (int nRow = -1; nRow <= 1; ++nRow)
        for (int nColumn = -1; nColumn <= 1; ++nColumn) {
            const float fLeft = x + float(nColumn), fTop = y + float(nRow);
            if (std::max(fLeft, fLeft + dx) > -fWidth && std::min(fLeft, fLeft + dx) < 1 + fWidth && std::max(fTop, fTop + dy) > -fWidth &&
                std::min(fTop, fTop + dy) < 1 + fWidth)
                picture.Line(fLeft, fTop, fLeft + dx, fTop + dy, fWidth, color);
        }
}

/// Short blades that lie and stand every way, the later ones lighter and on top.
void Blades(Paint& picture, int nCount, const Color& low, const Color& high, const Color& dry, int nSeed)
{
    for (int i = 0; i < nCount; ++i) {
        const float x = Random(i, 0, nSeed), y = Random(i, 1, nSeed), fDepth = float(i) / float(nCount);
        const float fAngle = 6.2832f * (0.2f * Random(i, 2, nSeed) + 0.9f * TilingNoise(x * 14, y * 14, 14, nSeed));
        const float fLength = 0.005f + 0.008f * Random(i, 3, nSeed);
        const Color color =
            Mix(Mix(low, high, fDepth), dry, TilingClouds(x, y, 13, nSeed + 9) > 0.35f + 0.4f * Random(i, 4, nSeed) ? 0.6f : 0.1f);
        Stroke(picture, x, y, fLength * std::cos(fAngle), fLength * std::sin(fAngle), 0.002f, color * (0.8f + 0.35f * Random(i, 5, nSeed)));
    }
}

/// Stones with a lit and a dark side.
void Pebbles(Paint& picture, int nCount, float fSize, const Color& color, int nSeed)
{
    for (int i = 0; i < nCount; ++i) {
        const float fRadius = fSize * (0.4f + 0.9f * Random(i, 2, nSeed) * Random(i, 3, nSeed)),
                    fFlat = fRadius * (0.6f + 0.3f * Random(i, 4, nSeed));
        const float x = 2 * fRadius + (1 - 4 * fRadius) * Random(i, 0, nSeed), y = 2 * fRadius + (1 - 4 * fRadius) * Random(i, 1, nSeed);
        const Color stone = Mix(color, FromHex(0x6D6258), 0.6f * Random(i, 5, nSeed)) * (0.8f + 0.35f * Random(i, 6, nSeed));
        picture.Ellipse(x + fRadius * 0.3f, y + fFlat * 0.35f, fRadius * 1.15f, fFlat * 1.15f, FromHex(0x3B3225), 0.5f);
        picture.Ellipse(x, y, fRadius, fFlat, stone * 0.78f, 0.25f);
        picture.Ellipse(x - fRadius * 0.2f, y - fFlat * 0.25f, fRadius * 0.65f, fFlat * 0.6f, stone * 1.2f, 0.6f);
    }
}

/// Fallen leaves.
void Leaves(Paint& picture, int nCount, int nSeed)
{
    constexpr DWORD colors[] = {0xB4622A, 0xC4892F, 0x8F4A25, 0xA9772F};
    for (int i = 0; i < nCount; ++i) {
        const float fAngle = 6.2832f * Random(i, 2, nSeed), fLength = 0.007f + 0.006f * Random(i, 3, nSeed);
        Stroke(picture, Random(i, 0, nSeed), Random(i, 1, nSeed), fLength * std::cos(fAngle), fLength * std::sin(fAngle), 0.0095f,
               FromHex(colors[i % std::size(colors)]) * (0.75f + 0.35f * Random(i, 4, nSeed)));
    }
}

void Meadow(Paint& picture)
{
    picture.Fill({}, FromHex(0x545730));
    picture.Cloud({}, 0.2f, 16, 1);
    Blades(picture, 50000, FromHex(0x5E6836), FromHex(0x848F48), FromHex(0xA0954F), 2);
    Leaves(picture, 26, 6);
}

void Earth(Paint& picture)
{
    picture.Fill({}, FromHex(0x8D7855));
    picture.Cloud({}, 0.3f, 4, 11);
    picture.Relief(2.2f, [](float u, float v) { return 0.7f * TilingClouds(u, v, 16, 12) + 0.5f * TilingClouds(u, v, 70, 15); });
    Blades(picture, 900, FromHex(0x7A7142), FromHex(0xA89A5E), FromHex(0xC0AC74), 14);
    Pebbles(picture, 60, 0.012f, FromHex(0xA79B86), 13);
    picture.Grain({}, 0.12f, 11);
}

void Sand(Paint& picture)
{
    picture.Fill({}, FromHex(0xA39474));
    picture.Cloud({}, 0.2f, 4, 31);
    picture.Relief(1.0f, [](float u, float v) {
        return 0.2f * std::sin((v + 0.09f * TilingClouds(u, v, 4, 33)) * 6.2832f * 16) * TilingClouds(u, v, 5, 34) +
               TilingClouds(u, v, 24, 35);
    });
    Pebbles(picture, 170, 0.011f, FromHex(0xA59E90), 32);
    picture.Grain({}, 0.13f, 31);
}

void Trodden(Paint& picture)
{
    picture.Fill({}, FromHex(0x85704F));
    picture.Cloud({}, 0.28f, 5, 41);
    picture.Relief(2, [](float u, float v) { return 0.8f * TilingClouds(u, v, 9, 42) + 0.35f * TilingClouds(u, v, 50, 44); });
    Blades(picture, 900, FromHex(0x7A7142), FromHex(0xA89A5E), FromHex(0xC9B57E), 43);
    Pebbles(picture, 260, 0.007f, FromHex(0x9D917C), 45);
    Leaves(picture, 16, 46);
    picture.Grain({}, 0.12f, 41);
}

const Texture TABLE[] = {
    {"data/map/test_title_layer00.dds", 1024, 1024, Format::Dxt1, Meadow},
    {"data/map/test_title_layer01.dds", 512, 512, Format::Dxt1, Earth},
    {"data/map/test_title_layer02.dds", 512, 512, Format::Dxt1, [](Paint& p) { PaintRock(p, 0x847E74, 21); }},
    {"data/map/test_title_layer03.dds", 512, 512, Format::Dxt1, Sand},
    {"data/map/test_title_layer04.dds", 512, 512, Format::Dxt1, Trodden},
    {"data/map/Blend.dds", 512, 512, Format::Argb,
     [](Paint& p) {
         p.Fill({}, {0, 0, 0, 0});
     },
     false},
};
const TextureTable TEXTURES(TABLE);

}
