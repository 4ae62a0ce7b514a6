// What covers the ground; each picture is 8 m wide and repeats.
#include <cmath>

#include "textures.h"

namespace {

void Meadow(Paint& picture)
{
    const Color green = FromHex(0x6E7340), yellow = FromHex(0x94854A), brown = FromHex(0x5A5033);
    picture.Each({}, [=](Color& pixel, float u, float v) {
        pixel = Mix(green, yellow, std::clamp((TilingClouds(u, v, 8, 1) - 0.2f) * 1.3f, 0.0f, 1.0f));
        pixel = Mix(pixel, brown, std::clamp((TilingClouds(u, v, 16, 5) - 0.58f) * 4, 0.0f, 0.6f));
        // Blades lie this way and that.
        const float blades = TilingNoise(u * 128 + 6 * TilingNoise(u * 8, v * 8, 8, 3), v * 32, 128, 2);
        pixel = pixel * (0.78f + 0.42f * blades);
    });
    picture.Grain({}, 0.08f, 1);
}

void Earth(Paint& picture)
{
    picture.Fill({}, FromHex(0x7D6A4B));
    picture.Cloud({}, 0.35f, 4, 11);
    picture.Cloud({}, 0.3f, 24, 12);
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float stone = TilingNoise(u * 40, v * 40, 40, 13);
        if (stone > 0.78f)
            pixel = Mix(pixel, FromHex(0x9C917C), std::min((stone - 0.78f) * 8, 1.0f));
    });
    picture.Grain({}, 0.1f, 11);
}

void Rock(Paint& picture)
{
    picture.Fill({}, FromHex(0x827C72));
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float bend = 0.12f * TilingClouds(u, v, 4, 21), layers = TilingNoise(u * 4, (v + bend) * 32, 32, 22);
        const float crack = std::abs(TilingClouds(u, v, 8, 23) - 0.5f);
        pixel = pixel * (0.7f + 0.5f * layers) * (crack < 0.02f ? 0.6f : 1.0f);
    });
    picture.Cloud({}, 0.25f, 16, 24);
    picture.Grain({}, 0.08f, 21);
}

void Sand(Paint& picture)
{
    picture.Fill({}, FromHex(0xA99A78));
    picture.Cloud({}, 0.2f, 4, 31);
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float pebble = TilingNoise(u * 56, v * 56, 56, 32);
        pixel = pixel * (0.93f + 0.07f * std::sin((v + 0.05f * TilingNoise(u * 8, v * 8, 8, 33)) * 6.2832f * 14));
        if (pebble > 0.8f)
            pixel = Mix(pixel, FromHex(0x7F7A70), std::min((pebble - 0.8f) * 10, 1.0f));
    });
    picture.Grain({}, 0.1f, 31);
}

void Trodden(Paint& picture)
{
    picture.Fill({}, FromHex(0x75624A));
    picture.Cloud({}, 0.3f, 6, 41);
    picture.Cloud({}, 0.2f, 32, 42);
    picture.Scratches({}, 0.12f, 90, 43);
    picture.Grain({}, 0.08f, 41);
}

const Texture Table[] = {
    {"data/map/test_title_layer00.dds", 256, 256, Format::Dxt1, Meadow},
    {"data/map/test_title_layer01.dds", 256, 256, Format::Dxt1, Earth},
    {"data/map/test_title_layer02.dds", 256, 256, Format::Dxt1, Rock},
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
