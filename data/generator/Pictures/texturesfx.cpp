// Textures of effects: puffs, flames, flares, drops.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "textures.h"

namespace {

float GetDistance(float u, float v) { return std::hypot(2 * u - 1, 2 * v - 1); }

float Soft(float fValue) { return std::clamp(fValue, 0.0f, 1.0f); }

/// Ragged, with dense and thin places, so that many of them still look like smoke.
void Puff(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fRound = 1 - GetDistance(u, v), fBillows = TilingClouds(u, v, 3, 3), fWisps = TilingClouds(u, v, 7, 9);
        const float fLight = 0.45f + 0.95f * TilingClouds(u + 0.06f, v + 0.06f, 3, 3);
        const float fDense = Soft(fRound * 1.5f + (fBillows - 0.56f) * 3.2f) * Soft(fRound * 4);
        pixel = {fLight, fLight, fLight, fDense * (0.35f + 0.65f * Soft((fWisps - 0.3f) * 2.4f))};
    });
}

void Flame(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fTongue = TilingNoise(u * 5, v * 3, 8, 7), fRound = 1 - GetDistance(u, v);
        pixel = {1, 1, 1, Soft(fRound * 2.2f * (0.25f + fTongue))};
    });
}

/// Something small and angular.
void Chip(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float x = std::abs(u - 0.5f), y = std::abs(v - 0.5f),
                    fEdge = 0.42f - y * 0.7f - x * 1.6f + 0.1f * TilingNoise(u * 6, v * 6, 6, 4);
        const float fLight = 0.6f + 0.5f * TilingNoise(u * 9, v * 5, 16, 5) + (u < 0.5f ? 0.15f : 0);
        pixel = {fLight, fLight, fLight, Soft(fEdge * 16)};
    });
}

void Drop(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fEdge = GetDistance(u, v), fShine = std::hypot(u - 0.38f, v - 0.34f);
        const float fLight = 0.6f + 0.4f * fEdge + (fShine < 0.1f ? 0.4f : 0);
        pixel = {fLight, fLight, fLight, Soft((0.9f - fEdge) * 8) * (0.45f + 0.45f * fEdge)};
    });
}

void Sun(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fEdge = GetDistance(u, v);
        pixel = {1, 0.97f, 0.86f, fEdge < 0.3f ? 1 : Soft(1 - (fEdge - 0.3f) / 0.7f) * Soft(1 - (fEdge - 0.3f) / 0.7f)};
    });
}

void SoftDisc(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) { pixel = {1, 0.9f, 0.75f, Soft(1 - GetDistance(u, v))}; });
}

void Ring(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fOff = std::abs(GetDistance(u, v) - 0.8f);
        pixel = {0.75f, 0.9f, 1, Soft(1 - fOff / 0.14f)};
    });
}

void SmallDisc(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) { pixel = {0.8f, 1, 0.8f, 0.8f * Soft((0.5f - GetDistance(u, v)) * 10)}; });
}

void Hexagon(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float x = std::abs(2 * u - 1), y = std::abs(2 * v - 1), fEdge = std::max(y, x * 0.866f + y * 0.5f);
        pixel = {1, 0.8f, 0.7f, 0.8f * Soft((0.85f - fEdge) * 12)};
    });
}

/// From the blade to its oldest trace.
void Trail(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fStreak = 0.45f + 0.75f * TilingNoise(u * 2, v * 18, 18, 6), fEdge = Soft(std::min(v, 1 - v) * 8);
        pixel = {1, 1, 1, Soft((1 - u) * fStreak * fEdge)};
    });
}

void Noise(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        pixel = {TilingClouds(u, v, 8, 1), TilingClouds(u, v, 8, 2), TilingClouds(u, v, 8, 3), 1};
    });
}

void WarmRamp(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float) {
        pixel = u < 0.5f ? Mix(FromHex(0x140804), FromHex(0xD8541C), u * 2) : Mix(FromHex(0xD8541C), FromHex(0xFFF3CC), u * 2 - 1);
    });
}

/// Of earth, from its undersides to its tops.
void EarthShades(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float) { pixel = Mix(FromHex(0x2E2318), FromHex(0x94785A), u); });
}

/// Normals of a drop, as a picture: it bends what lies behind.
void Lens(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fEdge = GetDistance(u, v), fInside = Soft((0.95f - fEdge) * 10);
        const float fBulge = fEdge < 1 ? std::sqrt(1 - fEdge * fEdge) : 1;
        pixel = {0.5f + 0.5f * (2 * u - 1) * fInside, 0.5f + 0.5f * (2 * v - 1) * fInside, 0.5f + 0.5f * fBulge, fInside};
    });
}

/// Many drops.
void Droplets(Paint& picture, int nSeed)
{
    picture.Fill({}, {0.5f, 0.5f, 1, 0});
    for (int i = 0; i < 60; ++i) {
        const float x = Random(i, 0, nSeed), y = Random(i, 1, nSeed), fRadius = 0.03f + 0.06f * Random(i, 2, nSeed);
        picture.Each({x - fRadius, y - fRadius, x + fRadius, y + fRadius}, [](Color& pixel, float u, float v) {
            const float fEdge = GetDistance(u, v);
            if (fEdge < 1)
                pixel = {u, v, 0.5f + 0.5f * std::sqrt(1 - fEdge * fEdge), Soft((1 - fEdge) * 6)};
        });
    }
}

void Shine(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fLight = Soft(1 - std::hypot(u - 0.4f, v - 0.35f) * 3.2f);
        pixel = {fLight, fLight, fLight, fLight};
    });
}

void FlagCloth(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        const float fWave = v + 0.1f * std::sin(u * 12.566f);
        pixel = std::fmod(fWave * 4 + 4, 1.0f) < 0.5f ? FromHex(0x3A62AA) : FromHex(0xE2C375);
        pixel.a = Soft(std::min(v, 1 - v) * 6);
    });
}

const Texture TABLE[] = {
    {"data/particle/puff.dds", 128, 128, Format::Dxt5, Puff},
    {"data/particle/flame.dds", 64, 64, Format::Dxt5, Flame},
    {"data/particle/chip.dds", 64, 64, Format::Dxt5, Chip},
    {"data/particle/drop64.dds", 64, 64, Format::Dxt5, Drop},
    {"data/FX/smokePuff.dds", 128, 128, Format::Dxt5, Puff},
    {"data/FX/blazeFlame.dds", 64, 64, Format::Dxt5, Flame},
    {"data/FX/splinter.dds", 64, 64, Format::Dxt5, Chip},
    {"data/FX/fxFlag.dds", 64, 64, Format::Dxt5, FlagCloth},
    {"data/FX/dust.dds", 64, 64, Format::Dxt5, Puff},
    {"data/FX/table2.dds", 256, 1, Format::Argb, EarthShades, false},
    {"data/FX/sun.dds", 128, 128, Format::Dxt5, Sun},
    {"data/FX/flare1.dds", 128, 128, Format::Dxt5, SoftDisc},
    {"data/FX/flare2.dds", 128, 128, Format::Dxt5, Ring},
    {"data/FX/flare3.dds", 128, 128, Format::Dxt5, SmallDisc},
    {"data/FX/flare4.dds", 128, 128, Format::Dxt5, Hexagon},
    {"data/FX/SwordTrail.dds", 64, 64, Format::Dxt5, Trail},
    {"data/FX/Noise.dds", 128, 128, Format::Argb, Noise},
    {"data/FX/Table.dds", 256, 1, Format::Argb, WarmRamp, false},
    {"data/FX/drop.dds", 64, 64, Format::Argb, Lens},
    {"data/Material/waterChunk.dds", 128, 128, Format::Argb, [](Paint& p) { Droplets(p, 1); }},
    {"data/Material/waterChunk2.dds", 128, 128, Format::Argb, [](Paint& p) { Droplets(p, 2); }},
    {"data/Material/waterSpec.dds", 64, 64, Format::Argb, Shine},
};
const TextureTable TEXTURES(TABLE);

/// Noise in space whose edges fit together, as normals.
void MakeSwirl(const std::filesystem::path&, Output& output)
{
    constexpr int nSize = 32;
    std::vector<Paint> slices;
    for (int nSlice = 0; nSlice < nSize; ++nSlice)
        slices.emplace_back(nSize, nSize).Each({}, [=](Color& pixel, float u, float v) {
            // Between two pictures, so that the last slice leads to the first.
            const float fTurn = float(nSlice) / nSize * 6.2832f, a = 0.5f + 0.5f * std::cos(fTurn), b = 0.5f + 0.5f * std::sin(fTurn);
            const auto sample = [=](int nSeed) {
                return (a * TilingClouds(u, v, 4, nSeed) + b * TilingClouds(u, v, 4, nSeed + 10) +
                        (2 - a - b) * TilingClouds(u, v, 4, nSeed + 20)) /
                       2;
            };
            const float x = (sample(1) - 0.5f) * 2, y = (sample(2) - 0.5f) * 2, fLength = std::sqrt(x * x + y * y + 1);
            pixel = {0.5f + 0.5f * x / fLength, 0.5f + 0.5f * y / fLength, 0.5f + 0.5f / fLength, 1};
        });
    output.Put("data/Material/swizzle_vol.dds", MakeVolumeDds(slices, Format::Argb));
}

const Maker SWIRL("swirl", MakeSwirl);

}
