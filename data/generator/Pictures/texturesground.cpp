// What covers the ground; each picture is 8 m wide and repeats.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "textures.h"

namespace {

/// A stroke that goes on at the other side where it leaves the picture.
void Stroke(Paint& picture, float x, float y, float dx, float dy, float width, const Color& color)
{
    for (int row = -1; row <= 1; row++)
        for (int column = -1; column <= 1; column++) {
            const float left = x + float(column), top = y + float(row);
            if (std::max(left, left + dx) > -width && std::min(left, left + dx) < 1 + width && std::max(top, top + dy) > -width &&
                std::min(top, top + dy) < 1 + width)
                picture.Line(left, top, left + dx, top + dy, width, color);
        }
}

/// Short blades that lie and stand every way, the later ones lighter and on top.
void Blades(Paint& picture, int count, const Color& low, const Color& high, const Color& dry, int seed)
{
    for (int i = 0; i < count; i++) {
        const float x = Random(i, 0, seed), y = Random(i, 1, seed), depth = float(i) / float(count);
        const float angle = 6.2832f * (0.45f * Random(i, 2, seed) + 0.6f * TilingNoise(x * 9, y * 9, 9, seed));
        const float length = 0.012f + 0.02f * Random(i, 3, seed);
        const Color color =
            Mix(Mix(low, high, depth), dry, TilingClouds(x, y, 13, seed + 9) > 0.35f + 0.4f * Random(i, 4, seed) ? 0.75f : 0.1f);
        Stroke(picture, x, y, length * std::cos(angle), length * std::sin(angle), 0.0052f, color * (0.72f + 0.5f * Random(i, 5, seed)));
    }
}

/// Stones with a lit and a dark side.
void Pebbles(Paint& picture, int count, float size, const Color& color, int seed)
{
    for (int i = 0; i < count; i++) {
        const float radius = size * (0.4f + 0.9f * Random(i, 2, seed) * Random(i, 3, seed)),
                    flat = radius * (0.6f + 0.3f * Random(i, 4, seed));
        const float x = 2 * radius + (1 - 4 * radius) * Random(i, 0, seed), y = 2 * radius + (1 - 4 * radius) * Random(i, 1, seed);
        const Color stone = Mix(color, FromHex(0x6D6258), 0.6f * Random(i, 5, seed)) * (0.8f + 0.35f * Random(i, 6, seed));
        picture.Ellipse(x + radius * 0.3f, y + flat * 0.35f, radius * 1.15f, flat * 1.15f, FromHex(0x3B3225), 0.5f);
        picture.Ellipse(x, y, radius, flat, stone * 0.78f, 0.25f);
        picture.Ellipse(x - radius * 0.2f, y - flat * 0.25f, radius * 0.65f, flat * 0.6f, stone * 1.2f, 0.6f);
    }
}

/// Fallen leaves.
void Leaves(Paint& picture, int count, int seed)
{
    constexpr DWORD colors[] = {0xB4622A, 0xC4892F, 0x8F4A25, 0xA9772F};
    for (int i = 0; i < count; i++) {
        const float angle = 6.2832f * Random(i, 2, seed), length = 0.007f + 0.006f * Random(i, 3, seed);
        Stroke(picture, Random(i, 0, seed), Random(i, 1, seed), length * std::cos(angle), length * std::sin(angle), 0.0095f,
               FromHex(colors[i % std::size(colors)]) * (0.75f + 0.35f * Random(i, 4, seed)));
    }
}

void Meadow(Paint& picture)
{
    picture.Fill({}, FromHex(0x545730));
    picture.Cloud({}, 0.2f, 16, 1);
    Blades(picture, 9000, FromHex(0x5A6634), FromHex(0x8E9A4C), FromHex(0xB7A45C), 2);
    Leaves(picture, 26, 6);
}

void Earth(Paint& picture)
{
    picture.Fill({}, FromHex(0x8D7855));
    picture.Cloud({}, 0.3f, 4, 11);
    picture.Relief(2.6f, [](float u, float v) { return TilingClouds(u, v, 16, 12); });
    Blades(picture, 900, FromHex(0x7A7142), FromHex(0xA89A5E), FromHex(0xC0AC74), 14);
    Pebbles(picture, 60, 0.012f, FromHex(0xA79B86), 13);
    picture.Grain({}, 0.12f, 11);
}

void Sand(Paint& picture)
{
    picture.Fill({}, FromHex(0xA39474));
    picture.Cloud({}, 0.2f, 4, 31);
    picture.Relief(1.0f, [](float u, float v) {
        return 0.5f * std::sin((v + 0.09f * TilingClouds(u, v, 4, 33)) * 6.2832f * 16) * TilingClouds(u, v, 5, 34) +
               TilingClouds(u, v, 24, 35);
    });
    Pebbles(picture, 170, 0.011f, FromHex(0xA59E90), 32);
    picture.Grain({}, 0.13f, 31);
}

void Trodden(Paint& picture)
{
    picture.Fill({}, FromHex(0x85704F));
    picture.Cloud({}, 0.28f, 5, 41);
    picture.Relief(3, [](float u, float v) { return TilingClouds(u, v, 10, 42) + 0.4f * TilingClouds(u, v, 30, 44); });
    Blades(picture, 420, FromHex(0x7A7142), FromHex(0xA89A5E), FromHex(0xC9B57E), 43);
    Pebbles(picture, 80, 0.01f, FromHex(0x9D917C), 45);
    Leaves(picture, 16, 46);
    picture.Grain({}, 0.12f, 41);
}

const Texture Table[] = {
    {"data/map/test_title_layer00.dds", 256, 256, Format::Dxt1, Meadow},
    {"data/map/test_title_layer01.dds", 256, 256, Format::Dxt1, Earth},
    {"data/map/test_title_layer02.dds", 256, 256, Format::Dxt1, [](Paint& p) { PaintRock(p, 0x847E74, 21); }},
    {"data/map/test_title_layer03.dds", 256, 256, Format::Dxt1, Sand},
    {"data/map/test_title_layer04.dds", 256, 256, Format::Dxt1, Trodden},
    {"data/map/Blend.dds", 512, 512, Format::Argb,
     [](Paint& p) {
         p.Fill({}, {0, 0, 0, 0});
     },
     false},
};
const TextureTable Textures(Table);

}
