// The sky, and water that mirrors it.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "textures.h"

namespace {

const Color Haze{0.72f, 0.78f, 0.82f, 1};   // the fog by day

/// Many octaves: large banks with torn edges.
float GetCloud(float u, float v)
{
    const float bend = 0.02f * TilingClouds(u, v, 32, 17);
    return 0.72f * TilingClouds(u + bend, v, 24, 11) + 0.2f * TilingClouds(u, v + bend, 128, 12) + 0.08f * TilingClouds(u, v, 512, 13);
}

/// Seen in that direction: clouds lie in a level layer, so they crowd towards the horizon, where haze hides them.
Color GetSky(float x, float y, float z)
{
    if (y <= 0)
        return Haze;
    const Color blue = Mix(FromHex(0xA3C0D4), FromHex(0x3A6CA6), std::min(y * 1.4f, 1.0f));
    const float far = 3 / (y + 0.14f), u = (x * far + 64) / 32, v = (z * far + 64) / 32;
    const float cloud = GetCloud(u, v), cover = std::clamp((cloud - 0.5f) * 7, 0.0f, 1.0f);
    // The sun stands to the left, behind whoever looks over the river: that side of a bank is bright.
    const float lit = std::clamp(0.62f + 9 * (cloud - GetCloud(u - 0.0035f, v - 0.004f)) - 1.3f * std::max(cloud - 0.6f, 0.0f), 0.0f, 1.0f);
    const Color sky = Mix(blue, Mix(FromHex(0xA4AFBB), FromHex(0xFFFBF2), lit), cover * 0.95f);
    return Mix(Haze, sky, std::min(y * 4.5f, 1.0f));
}

/// The upper half; the rows follow the dome's profile, which has even steps.
void Dome(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float height = 1.5708f * (1 - v), around = 6.2832f * u, flat = std::cos(height);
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
    {"data/sky/Sky.dds", 2048, 1024, Format::Dxt1, Dome},
    {"data/prop/River.dds", 256, 256, Format::Argb, Waves},
};
const TextureTable Textures(Table);

void MakeMirror(const std::filesystem::path&, Output& output)
{
    // For each face the directions of its middle, its right and its lower edge.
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
