// Textures of things that stand around.
#include "textures.h"
#include <algorithm>

void PaintRock(Paint& picture, DWORD nColor, int nSeed)
{
    picture.Fill({}, FromHex(nColor));
    picture.Cloud({}, 0.22f, 3, nSeed);
    picture.Relief(3.2f, [=](float u, float v) {   // broken faces, large and small
        const float fBend = 0.2f * TilingClouds(u, v, 4, nSeed + 1), fFace = std::abs(TilingClouds(u + fBend, v, 5, nSeed + 2) - 0.5f);
        return 1.2f * fFace + 0.85f * TilingClouds(u, v + fBend, 11, nSeed + 3) + 0.45f * TilingClouds(u, v, 40, nSeed + 4);
    });
    picture.Each({}, [=](Color& pixel, float u, float v) {
        const float fCrack = std::abs(TilingClouds(u, v, 7, nSeed + 7) - 0.5f) + 0.012f * TilingNoise(u * 40, v * 40, 40, nSeed + 8);
        pixel = pixel * (1 - 0.55f * std::clamp(1 - fCrack / 0.016f, 0.0f, 1.0f));
        const float fMoss = std::clamp((TilingClouds(u, v, 6, nSeed + 5) - 0.56f) * 5, 0.0f, 0.55f);
        pixel = Mix(pixel, FromHex(0x77784A) * (0.8f + 0.4f * TilingNoise(u * 64, v * 64, 64, nSeed + 6)), fMoss);
    });
    picture.Grain({}, 0.09f, nSeed);
}

namespace {

const Texture TABLE[] = {
    {"data/prop/RockA.dds", 256, 256, Format::Dxt1, [](Paint& p) { PaintRock(p, 0x8D8678, 1); }},
    {"data/prop/RockB.dds", 256, 256, Format::Dxt1, [](Paint& p) { PaintRock(p, 0x7D7A72, 2); }},
};
const TextureTable TEXTURES(TABLE);

}
