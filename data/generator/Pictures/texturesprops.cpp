// Textures of things that stand around.
#include "textures.h"
#include <algorithm>

void PaintRock(Paint& picture, DWORD color, int seed)
{
    picture.Fill({}, FromHex(color));
    picture.Cloud({}, 0.22f, 3, seed);
    picture.Relief(3.2f, [=](float u, float v) {   // broken faces, large and small
        const float bend = 0.2f * TilingClouds(u, v, 4, seed + 1), face = std::abs(TilingClouds(u + bend, v, 5, seed + 2) - 0.5f);
        return 1.2f * face + 0.95f * TilingClouds(u, v + bend, 11, seed + 3) + 0.3f * TilingClouds(u, v, 32, seed + 4);
    });
    picture.Each({}, [=](Color& pixel, float u, float v) {
        const float moss = std::clamp((TilingClouds(u, v, 6, seed + 5) - 0.56f) * 5, 0.0f, 0.55f);
        pixel = Mix(pixel, FromHex(0x77784A) * (0.8f + 0.4f * TilingNoise(u * 64, v * 64, 64, seed + 6)), moss);
    });
    picture.Grain({}, 0.09f, seed);
}

namespace {

const Texture Table[] = {
    {"data/prop/RockA.dds", 256, 256, Format::Dxt1, [](Paint& p) { PaintRock(p, 0x8D8678, 1); }},
    {"data/prop/RockB.dds", 256, 256, Format::Dxt1, [](Paint& p) { PaintRock(p, 0x7D7A72, 2); }},
};
const TextureTable Textures(Table);

}
