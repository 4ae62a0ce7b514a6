// Textures that every program needs.
#include <algorithm>
#include <cmath>

#include "textures.h"

namespace {

void White(Paint&) {}

void Glow(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fDistance = std::hypot(2 * u - 1, 2 * v - 1);
        const float fLight = std::clamp(1 - fDistance, 0.0f, 1.0f);
        pixel = {1, 1, 1, fLight * fLight};
    });
}

const Texture TABLE[] = {
    {"data/blank.dds", 8, 8, Format::Dxt1, White},
    {"data/particle/glow256.dds", 256, 256, Format::Dxt5, Glow},
};
const TextureTable TEXTURES(TABLE);

}
