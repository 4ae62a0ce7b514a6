// Coats and feathers; animals.model says where each part lies.
#include <algorithm>
#include <cmath>

#include "textures.h"

namespace {

struct Coat
{
    DWORD nHair, nLegs, nMane, nBlanket;
    float fDapple;
    int nSeed;
};

constexpr Area BODY{0, 0, 1, 0.375f}, BLANKET{0, 0.375f, 1, 0.5f}, LEGS{0, 0.5f, 0.5f, 1}, HEAD{0.5f, 0.5f, 1, 0.75f},
    MANE{0.5f, 0.75f, 0.75f, 1}, LEATHER{0.75f, 0.75f, 1, 1};

/// Lighter below; u runs once round the body from the top.
Color GetHair(const Coat& coat, float u, float v)
{
    const float fBelow = 0.5f - 0.5f * std::cos(u * 6.2832f);
    const float fDapple = coat.fDapple * (TilingNoise(u * 24, v * 16, 24, coat.nSeed) - 0.5f);
    return FromHex(coat.nHair) * (1.06f - 0.24f * fBelow + fDapple);
}

/// 1 in the middle of an ellipse, 0 from its edge on.
float GetSpot(float x, float y, float fWidth, float fHeight) { return std::max(1 - std::hypot(x / fWidth, y / fHeight), 0.0f); }

void Horse(Paint& picture, const Coat& coat)
{
    const Color dark = FromHex(coat.nLegs);
    picture.Each(BODY, [&](Color& pixel, float u, float v) { pixel = GetHair(coat, u, v); });
    picture.Each(BLANKET, [&](Color& pixel, float u, float v) {
        const float fAway = std::min(u, 1 - u);   // from the back
        if (fAway < 0.29f) {
            const bool bHem = fAway > 0.265f || v < 0.12f || v > 0.88f;
            pixel = FromHex(coat.nBlanket) * (0.9f + 0.1f * std::sin(v * 60));
            if (bHem)
                pixel = FromHex(0xB79A62);
        } else {
            pixel = v > 0.52f && v < 0.76f ? FromHex(0x4A3424) : GetHair(coat, u, v);
        }
    });
    picture.Each(LEGS, [&](Color& pixel, float u, float v) {
        pixel = Mix(FromHex(coat.nHair) * 0.95f, dark, std::clamp((v - 0.35f) * 4, 0.0f, 1.0f));
        if (v > 0.95f)
            pixel = FromHex(0x3A332C);
        pixel = pixel * (0.95f + 0.1f * TilingNoise(u * 8, v * 20, 32, coat.nSeed));
    });
    // The forehead is in the middle, the muzzle below.
    picture.Each(HEAD, [&](Color& pixel, float u, float v) {
        pixel = Mix(FromHex(coat.nHair), dark, std::clamp((v - 0.62f) * 3, 0.0f, 1.0f));
        const float fSide = std::abs(u - 0.5f);
        if (fSide < 0.05f && v > 0.25f && v < 0.6f)
            pixel = Mix(pixel, FromHex(0xE6DDCB), 0.8f);
        if (fSide > 0.37f && v > 0.66f && v < 0.97f)
            pixel = pixel * (fSide < 0.385f ? 0.45f : 0.85f);                              // mouth
        pixel = pixel * (1 - 0.75f * GetSpot(fSide - 0.13f, v - 0.925f, 0.035f, 0.05f));   // nostril
        pixel = pixel * (1 - 0.55f * GetSpot(fSide - 0.2f, v - 0.36f, 0.06f, 0.085f));     // the eye with its lids
        pixel = Mix(pixel, FromHex(0x1A110C), std::min(GetSpot(fSide - 0.2f, v - 0.365f, 0.032f, 0.042f) * 3, 1.0f));
        pixel = Mix(pixel, FromHex(0xCBD3DA), GetSpot(fSide - 0.19f, v - 0.35f, 0.012f, 0.016f));
        if (std::abs(v - 0.66f) < 0.018f || std::abs(v - 0.22f) < 0.015f || (fSide > 0.285f && fSide < 0.305f && v > 0.22f && v < 0.66f))
            pixel = FromHex(0x4A3424);   // bridle
    });
    picture.Each(MANE, [&](Color& pixel, float u, float v) {
        pixel = FromHex(coat.nMane) *
                (0.55f + 0.45f * TilingNoise(u * 44, v * 3, 44, coat.nSeed + 3) + 0.4f * TilingNoise(u * 12, v * 5, 12, coat.nSeed));
    });
    picture.Fill(LEATHER, FromHex(0x5A3E28));
    picture.Cloud(LEATHER, 0.3f, 8, coat.nSeed);
    picture.Grain({}, 0.05f, coat.nSeed);
}

void Kite(Paint& picture)
{
    const Color rust = FromHex(0x8A4F2C), dark = FromHex(0x2E241D), pale = FromHex(0xB9A184);
    // The wing from its root, above, to the tip; the rear edge is at both sides, the upper face to the right.
    picture.Each({0, 0, 1, 0.5f}, [&](Color& pixel, float u, float v) {
        const float fRear = std::abs(u - 0.5f) * 2;
        const bool bUpper = u > 0.5f;
        const Color coverts = bUpper ? rust : pale * 0.85f;
        pixel = Mix(coverts, dark, std::clamp((fRear - 0.45f) * 5, 0.0f, bUpper ? 0.9f : 0.55f));
        if (fRear > 0.45f)
            pixel = pixel * (0.75f + 0.35f * std::abs(std::sin(v * 60)));
        else
            pixel = pixel * (0.8f + 0.3f * TilingNoise(u * 30, v * 60, 64, 5));
        if (!bUpper && v > 0.55f && v < 0.75f && fRear > 0.3f)
            pixel = Mix(pixel, FromHex(0xDDD3C0), 0.7f);
        if (v > 0.8f)
            pixel = dark * (0.9f + 0.3f * fRear);
    });
    picture.Each({0, 0.5f, 0.5f, 1}, [&](Color& pixel, float u, float v) {
        pixel = Mix(FromHex(0xC9BDAA), rust, std::clamp((v - 0.12f) * 5, 0.0f, 1.0f));
        pixel = pixel * (0.78f + 0.4f * TilingNoise(u * 40, v * 12, 64, 7));
        const float fSide = std::abs(std::abs(u - 0.5f) - 0.28f);
        if (fSide < 0.03f && std::abs(v - 0.09f) < 0.018f)
            pixel = FromHex(0xD9A441);
    });
    picture.Each({0.5f, 0.5f, 0.75f, 1}, [&](Color& pixel, float, float v) {
        pixel = FromHex(0xA85F33) * (0.85f + 0.2f * std::sin(v * 40));
        if (v < 0.12f || v > 0.9f)
            pixel = dark;
    });
    picture.Fill({0.75f, 0.5f, 1, 1}, FromHex(0xC9A03A));
    picture.Grain({}, 0.05f, 8);
}

const Texture TABLE[] = {
    {"data/char/Horse/HorseBay.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Horse(p, {0x7A4A2A, 0x2A1E17, 0x1F1713, 0x35507A, 0.06f, 1});
     }},
    {"data/char/Horse/HorseGrey.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Horse(p, {0xA8A49C, 0x5E5B58, 0xCFC9BC, 0x35507A, 0.2f, 2});
     }},
    {"data/char/Horse/HorseBlack.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Horse(p, {0x3B2E27, 0x241C18, 0x191412, 0x35507A, 0.05f, 3});
     }},
    {"data/char/Kite/Kite.dds", 256, 256, Format::Dxt1, Kite},
};
const TextureTable TEXTURES(TABLE);

}
