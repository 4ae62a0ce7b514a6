// The sky, and water that mirrors it.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "textures.h"

namespace {

const Color Haze{0.72f, 0.78f, 0.82f, 1};   // the fog by day

/// Seen along that way: clouds lie in a level layer, so they crowd towards the horizon, where haze hides them.
Color GetSky(float x, float y, float z)
{
    if (y <= 0)
        return Haze;
    const Color blue = Mix(FromHex(0x9DB9CF), FromHex(0x3F6FA8), std::min(y * 1.5f, 1.0f));
    const float far = 3 / (y + 0.12f), u = (x * far + 64) / 32, v = (z * far + 64) / 32;
    const float cloud = std::clamp((TilingClouds(u, v, 32, 11) - 0.5f) * 5, 0.0f, 1.0f);
    const float thick = std::clamp((TilingClouds(u + 0.006f, v + 0.006f, 32, 11) - 0.55f) * 4, 0.0f, 1.0f);
    const Color sky = Mix(blue, Mix(FromHex(0xF6F4EE), FromHex(0xB9BEC4), thick), cloud * 0.9f);
    return Mix(Haze, sky, std::min(y * 4.5f, 1.0f));
}

void Dome(Paint& picture)
{
    // The rows follow the dome's profile, which has even steps.
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float height = 1.5708f * (1 - 2 * v), around = 6.2832f * u, flat = std::cos(height);
        pixel = GetSky(-flat * std::sin(around), std::sin(height), flat * std::cos(around));
    });
}

/// Normals of small waves.
void Waves(Paint& picture)
{
    const float step = 1.0f / float(picture.GetWidth());
    picture.Each({}, [=](Color& pixel, float u, float v) {
        const auto height = [](float x, float y) { return TilingClouds(x, y, 8, 21); };
        const float x = (height(u + step, v) - height(u - step, v)) * 9, y = (height(u, v + step) - height(u, v - step)) * 9;
        const float length = std::sqrt(x * x + y * y + 1);
        pixel = {0.5f - 0.5f * x / length, 0.5f - 0.5f * y / length, 0.5f + 0.5f / length, 1};
    });
}

const Texture Table[] = {
    {"data/sky/Sky.dds", 1024, 512, Format::Dxt1, Dome},
    {"data/prop/River.dds", 256, 256, Format::Argb, Waves},
};
const TextureTable Textures(Table);

void MakeMirror(const std::filesystem::path&, Output& output)
{
    // For each face the ways of its middle, right and down.
    static const float ways[6][9] = {{1, 0, 0, 0, 0, -1, 0, -1, 0}, {-1, 0, 0, 0, 0, 1, 0, -1, 0}, {0, 1, 0, 1, 0, 0, 0, 0, 1},
                                     {0, -1, 0, 1, 0, 0, 0, 0, -1}, {0, 0, 1, 1, 0, 0, 0, -1, 0},  {0, 0, -1, -1, 0, 0, 0, -1, 0}};
    std::vector<Paint> faces;
    for (const auto& way : ways)
        faces.emplace_back(64, 64).Each({}, [&](Color& pixel, float u, float v) {
            float to[3], length = 0;
            for (int i = 0; i < 3; i++) {
                to[i] = way[i] + way[i + 3] * (2 * u - 1) + way[i + 6] * (2 * v - 1);
                length += to[i] * to[i];
            }
            length = std::sqrt(length);
            pixel = GetSky(to[0] / length, to[1] / length, to[2] / length);
        });
    output.Put("data/prop/WaterSky.dds", MakeCubeDds(faces, Format::Dxt1));
}

const Maker Mirror("mirror", MakeMirror);

}
