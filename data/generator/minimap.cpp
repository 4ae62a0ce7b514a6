// The stage from above, north up: one pixel is about ninety-four units.
#include <algorithm>
#include <cmath>

#include "drawing.h"
#include "textures.h"

namespace {

constexpr float MAP_SIZE = 24000;

float Step(float from, float to, float x)
{
    const float t = std::clamp((x - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

float GetRiverMiddle(float x) { return 11500 + 260 * std::sin(x / 2600); }

void Greyford(Paint& picture)
{
    const float pixel = float(picture.GetWidth()) / MAP_SIZE;
    const auto at = [=](float x, float z) { return Drawing::Point{x * pixel, (MAP_SIZE - z) * pixel}; };
    picture.Each({}, [](Color& color, float u, float v) {
        const float x = u * MAP_SIZE, z = (1 - v) * MAP_SIZE, clouds = TilingClouds(u, v, 12, 4);
        const float edge = std::min({x, z, MAP_SIZE - x, MAP_SIZE - z}) + 1800 * (clouds - 0.5f);
        const float ridges =
            std::max(std::exp(-std::pow((x - 14200) / 700, 2.0f)), std::exp(-std::pow((x - 20900) / 800, 2.0f))) * Step(14800, 16000, z);
        const float hills = std::max(1 - Step(700, 2300, edge), ridges);
        color = Mix(FromHex(0x77804F), FromHex(0x9A8A5A), Step(0.4f, 0.65f, clouds));
        color = Mix(color, FromHex(0x6E655A), hills);
        color = color * (1 + 0.5f * hills * (TilingClouds(u + 0.01f, v + 0.01f, 24, 6) - TilingClouds(u, v, 24, 6)) * 6);
        const float river = std::fabs(z - GetRiverMiddle(x)), ford = Step(9900, 10900, x) * (1 - Step(14100, 15100, x));
        color = Mix(color, FromHex(0xC2AE7E), 1 - Step(1000, 1400, river));
        color = Mix(color, Mix(FromHex(0x3D6079), FromHex(0x8FA7A6), ford), 1 - Step(800, 1050, river));
    });
    Drawing drawing(picture);
    const Color path = {0.85f, 0.76f, 0.56f, 0.8f}, wood = FromHex(0x3A2A1E);
    drawing.Path({at(12000, 3000), at(12300, 7000), at(12400, 11500), at(14000, 13600), at(17500, 15500), at(17500, 20500)}, 2.4f, path);
    drawing.Path({at(12100, 4500), at(8200, 8200), at(6500, 10200), at(6500, 12900), at(8000, 16500)}, 1.8f, path);
    drawing.Stroke(at(6500, 10200), at(6500, 12800), 4.5f, 4.5f, wood);   // the bridge
    drawing.Stroke(at(15000, 15500), at(20000, 15500), 2.6f, 2.6f, wood);
    drawing.Stroke(at(17050, 15500), at(17950, 15500), 5, 5, FromHex(0x9A4F2C));   // the gate
    for (const auto& [x, z] : {std::pair{11500.0f, 2900.0f}, std::pair{12500.0f, 2700.0f}, std::pair{12100.0f, 3500.0f}})
        drawing.Polygon({{at(x, z).x, at(x, z).y - 4}, {at(x, z).x + 4, at(x, z).y + 3}, {at(x, z).x - 4, at(x, z).y + 3}},
                        FromHex(0xE8DAB8));
    picture.Grain({}, 0.05f, 8);
}

const Texture Table[] = {{"data/Interface/TestMinimap.dds", 256, 256, Format::Argb, Greyford, false}};
const TextureTable Textures(Table);

}
