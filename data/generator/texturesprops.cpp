// Textures of things that stand around.
#include "textures.h"

namespace {

void Rock(Paint& picture, DWORD color, int seed)
{
    picture.Fill({}, FromHex(color));
    picture.Cloud({}, 0.45f, 4, seed);
    picture.Cloud({}, 0.25f, 16, seed + 9);
    picture.Scratches({}, 0.25f, 60, seed);
    picture.Grain({}, 0.08f, seed);
    // Moss where water stays.
    picture.Each({}, [=](Color& pixel, float u, float v) {
        const float moss = TilingClouds(u, v, 6, seed + 20) * 2 - 0.95f - 0.3f * v;
        if (moss > 0)
            pixel = Mix(pixel, FromHex(0x5F6B35), std::min(moss * 3, 0.7f));
    });
}

const Texture Table[] = {
    {"data/prop/RockA.dds", 256, 256, Format::Dxt1, [](Paint& p) { Rock(p, 0x8D8678, 1); }},
    {"data/prop/RockB.dds", 256, 256, Format::Dxt1, [](Paint& p) { Rock(p, 0x7C7F80, 2); }},
};
const TextureTable Textures(Table);

}
