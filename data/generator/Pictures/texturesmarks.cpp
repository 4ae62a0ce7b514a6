// Marks, flasks and tools.
#include <algorithm>
#include <cmath>

#include "textures.h"

namespace {

/// Coloured liquid behind glass; the lower strip is cork and metal.
void Flask(Paint& picture, DWORD nColor)
{
    picture.Each({0, 0, 1, 0.8f}, [=](Color& pixel, float u, float v) {
        constexpr float fFull = 0.4f;
        pixel = v > fFull ? FromHex(nColor) * (1.25f - 0.75f * (v - fFull)) : FromHex(0x7F958E) * (0.8f + 0.6f * v);
        if (std::abs(v - fFull) < 0.02f)
            pixel = Mix(pixel, FromHex(0xE8D9C0), 0.5f);   // the liquid's edge
        const float fShine = std::hypot((std::fmod(u + 0.1f, 0.5f) - 0.25f) / 0.04f, (v - 0.56f) / 0.14f);
        pixel = Mix(pixel, FromHex(0xFFFFFF), 0.6f * std::clamp(1.4f - fShine, 0.0f, 1.0f));
    });
    picture.Fill({0, 0.8f, 1, 1}, FromHex(0x8C6A42));
    picture.Grain({0, 0.8f, 1, 1}, 0.2f, 3);
}

void Meteor(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fCrack = std::abs(TilingClouds(u, v, 6, 3) - 0.5f);
        pixel = FromHex(0x3A302A) * (0.7f + 0.6f * TilingNoise(u * 32, v * 32, 32, 5));
        if (fCrack < 0.03f)
            pixel = Mix(FromHex(0xFFC25A), FromHex(0xC2401A), fCrack / 0.03f);
    });
}

void Camera(Paint& picture)
{
    picture.Fill({}, FromHex(0x55606B));
    picture.Fill({0, 0.5f, 1, 1}, FromHex(0x2E3338));
    picture.Shade({0, 0, 1, 0.5f}, 0.4f);
}

const Texture TABLE[] = {
    {"data/misc/ha.dds", 8, 8, Format::Dxt1, [](Paint& p) { p.Fill({}, FromHex(0xF4D23C)); }},
    {"data/misc/ha_pink.dds", 8, 8, Format::Dxt1, [](Paint& p) { p.Fill({}, FromHex(0xF06EA8)); }},
    {"data/Item/Flask.dds", 128, 128, Format::Dxt1, [](Paint& p) { Flask(p, 0x3FA060); }},
    {"data/Item/FlaskBig.dds", 128, 128, Format::Dxt1, [](Paint& p) { Flask(p, 0x9A2B2E); }},
    {"data/FX/Meteor.dds", 128, 128, Format::Dxt1, Meteor},
    {"data/RealMovie/Camera.dds", 64, 64, Format::Dxt1, Camera},
};
const TextureTable TEXTURES(TABLE);

}
