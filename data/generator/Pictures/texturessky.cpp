// The sky, and water that mirrors it.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "textures.h"

namespace {

const Color HAZE{0.72f, 0.78f, 0.82f, 1};   // the fog by day

/// Many octaves: large banks with torn edges.
float GetCloud(float u, float v)
{
    const float fBend = 0.02f * TilingClouds(u, v, 32, 17);
    return 0.72f * TilingClouds(u + fBend, v, 24, 11) + 0.2f * TilingClouds(u, v + fBend, 128, 12) + 0.08f * TilingClouds(u, v, 512, 13);
}

/// Seen in that direction: clouds lie in a level layer, so they crowd towards the horizon, where haze hides them.
Color GetSky(float x, float y, float z)
{
    if (y <= 0)
        return HAZE;
    const Color blue = Mix(FromHex(0xA3C0D4), FromHex(0x3A6CA6), std::min(y * 1.4f, 1.0f));
    const float fFar = 3 / (y + 0.14f), u = (x * fFar + 64) / 32, v = (z * fFar + 64) / 32;
    const float fCloud = GetCloud(u, v), fCover = std::clamp((fCloud - 0.5f) * 7, 0.0f, 1.0f);
    // The sun stands to the left, behind whoever looks over the river: that side of a bank is bright.
    const float fLit =
        std::clamp(0.62f + 9 * (fCloud - GetCloud(u - 0.0035f, v - 0.004f)) - 1.3f * std::max(fCloud - 0.6f, 0.0f), 0.0f, 1.0f);
    const Color sky = Mix(blue, Mix(FromHex(0xA4AFBB), FromHex(0xFFFBF2), fLit), fCover * 0.95f);
    return Mix(HAZE, sky, std::min(y * 4.5f, 1.0f));
}

/// The upper half; the rows follow the dome's profile, which has even steps.
void Dome(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fHeight = 1.5708f * (1 - v), fAround = 6.2832f * u, fFlat = std::cos(fHeight);
        pixel = GetSky(-fFlat * std::sin(fAround), std::sin(fHeight), fFlat * std::cos(fAround));
    });
}

/// Normals of small waves.
void Waves(Paint& picture)
{
    const float fStep = 1.0f / float(picture.GetWidth());
    picture.Each({}, [=](Color& pixel, float u, float v) {
        const auto height = [](float x, float y) { return TilingClouds(x, y, 8, 21); };
        const float x = (height(u + fStep, v) - height(u - fStep, v)) * 9, y = (height(u, v + fStep) - height(u, v - fStep)) * 9;
        const float fLength = std::sqrt(x * x + y * y + 1);
        pixel = {0.5f - 0.5f * x / fLength, 0.5f - 0.5f * y / fLength, 0.5f + 0.5f / fLength, 1};
    });
}

const Texture TABLE[] = {
    {"data/sky/Sky.dds", 2048, 1024, Format::Dxt1, Dome},
    {"data/prop/River.dds", 256, 256, Format::Argb, Waves},
};
const TextureTable TEXTURES(TABLE);

void MakeMirror(const std::filesystem::path&, Output& output)
{
    // For each face the directions of its middle, its right and its lower edge.
    static const float ways[6][9] = {{1, 0, 0, 0, 0, -1, 0, -1, 0}, {-1, 0, 0, 0, 0, 1, 0, -1, 0}, {0, 1, 0, 1, 0, 0, 0, 0, 1},
                                     {0, -1, 0, 1, 0, 0, 0, 0, -1}, {0, 0, 1, 1, 0, 0, 0, -1, 0},  {0, 0, -1, -1, 0, 0, 0, -1, 0}};
    std::vector<Paint> faces;
    for (const auto& way : ways)
        faces.emplace_back(64, 64).Each({}, [&](Color& pixel, float u, float v) {
            float to[3], fLength = 0;
            for (int i = 0; i < 3; ++i) {
                to[i] = way[i] + way[i + 3] * (2 * u - 1) + way[i + 6] * (2 * v - 1);
                fLength += to[i] * to[i];
            }
            fLength = std::sqrt(fLength);
            pixel = GetSky(to[0] / fLength, to[1] / fLength, to[2] / fLength);
        });
    output.Put("data/prop/WaterSky.dds", MakeCubeDds(faces, Format::Dxt1));
}

const Maker MIRROR("mirror", MakeMirror);

}
