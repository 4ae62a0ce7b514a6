// Textures that every program needs.
#include <algorithm>
#include <cmath>

#include "textures.h"

namespace {

void White(Paint&) {}

void Glow(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float distance = std::hypot(2 * u - 1, 2 * v - 1);
        const float light = std::clamp(1 - distance, 0.0f, 1.0f);
        pixel = {1, 1, 1, light * light};
    });
}

const Texture Table[] = {
    {"data/blank.dds", 8, 8, Format::Dxt1, White},
    {"data/particle/glow256.dds", 256, 256, Format::Dxt5, Glow},
};
const TextureTable Textures(Table);

}
