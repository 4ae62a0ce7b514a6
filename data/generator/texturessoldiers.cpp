// Clothes and faces of foot soldiers; soldiers.model says where each part lies.
#include <cmath>

#include "textures.h"

namespace {

constexpr Area Head{0, 0, 0.5f, 0.25f}, Hair{0.5f, 0, 0.75f, 0.25f}, Skin{0.75f, 0, 1, 0.25f}, Tunic{0, 0.25f, 1, 0.625f};
constexpr Area Sleeves{0, 0.625f, 0.5f, 0.8125f}, Trousers{0.5f, 0.625f, 1, 0.8125f}, Boots{0, 0.8125f, 0.5f, 1},
    Leather{0.5f, 0.8125f, 1, 1};

struct Clothes
{
    DWORD nTunic, nTrim, nSleeves, nTrousers, nLeather, nSkin, nHair;
    bool bBeard;
    int nSeed;
};

void Cloth(Paint& picture, const Area& area, DWORD color, int seed)
{
    picture.Fill(area, FromHex(color));
    picture.Cloud(area, 0.22f, 6, seed);
    picture.Weave(area, 0.06f, 40);
    picture.Grain(area, 0.06f, seed);
}

void Face(Paint& picture, const Clothes& clothes)
{
    const Color skin = FromHex(clothes.nSkin), hair = FromHex(clothes.nHair), shade = skin * 0.72f;
    picture.Fill(Head, skin);
    picture.Cloud(Head, 0.1f, 8, clothes.nSeed);
    const float middle = 0.25f;
    // Hair above and behind; the face is a third of the way round.
    picture.Each(Head, [&](Color& pixel, float u, float v) {
        const float away = std::abs(u - 0.5f);
        const float edge = 0.33f + (away > 0.13f ? (away - 0.13f) * 7 : 0);
        if (v < edge || away > 0.22f)
            pixel = hair * (0.8f + 0.4f * TilingNoise(u * 40, v * 6, 64, clothes.nSeed));
    });
    for (const float side : {-1.0f, 1.0f}) {
        const float x = middle + side * 0.024f;
        picture.Ellipse(x, 0.128f, 0.02f, 0.014f, shade, 0.8f);
        picture.Ellipse(x, 0.13f, 0.011f, 0.006f, {0.9f, 0.88f, 0.84f, 1}, 0.3f);
        picture.Ellipse(x, 0.13f, 0.005f, 0.006f, FromHex(0x2B2620), 0.4f);
        picture.Line(x - 0.015f, 0.117f, x + 0.015f, 0.116f, 0.006f, hair * 0.8f);
    }
    picture.Line(middle - 0.016f, 0.19f, middle + 0.016f, 0.19f, 0.007f, FromHex(0x8A4B3C));
    if (clothes.bBeard) {
        picture.Each({0.17f, 0.168f, 0.33f, 0.25f}, [&](Color& pixel, float u, float v) {
            const bool mouth = std::abs(u - 0.5f) < 0.1f && v > 0.2f && v < 0.32f;
            if (!mouth && v > 0.55f - std::abs(u - 0.5f))
                pixel = Mix(pixel, hair, 0.85f);
        });
    }
}

void Soldier(Paint& picture, const Clothes& clothes)
{
    Face(picture, clothes);
    Cloth(picture, Hair, clothes.nHair, clothes.nSeed);
    picture.Fill(Skin, FromHex(clothes.nSkin));
    picture.Cloud(Skin, 0.12f, 8, clothes.nSeed);

    Cloth(picture, Tunic, clothes.nTunic, clothes.nSeed + 1);
    // A padded coat: upright seams, darker folds below the belt, a trimmed hem and neck.
    picture.Each(Tunic, [&](Color& pixel, float u, float v) {
        const float seam = std::abs(u * 16 - std::floor(u * 16) - 0.5f) * 2;
        pixel = pixel * (0.86f + 0.18f * std::sqrt(1 - seam * seam * 0.9f));
        pixel = pixel * (v > 0.6f ? 1 - 0.25f * (v - 0.6f) : 1);
        if (v > 0.955f || v < 0.06f)
            pixel = FromHex(clothes.nTrim) * (0.9f + 0.2f * TilingNoise(u * 64, v * 40, 64, 3));
    });
    Cloth(picture, Sleeves, clothes.nSleeves, clothes.nSeed + 2);
    picture.Each(Sleeves, [&](Color& pixel, float, float v) {
        if (v > 0.9f)
            pixel = FromHex(clothes.nLeather);
    });
    Cloth(picture, Trousers, clothes.nTrousers, clothes.nSeed + 3);
    for (const Area& area : {Boots, Leather}) {
        picture.Fill(area, FromHex(clothes.nLeather));
        picture.Cloud(area, 0.3f, 8, clothes.nSeed + 4);
        picture.Scratches(area, 0.2f, 20, clothes.nSeed);
    }
    picture.Line(0, 0.86f, 0.5f, 0.88f, 0.008f, FromHex(clothes.nLeather) * 0.5f);
    picture.Line(0, 0.93f, 0.5f, 0.91f, 0.008f, FromHex(clothes.nLeather) * 0.5f);
}

void Wood(Paint& picture, const Area& area, DWORD color, int seed)
{
    picture.Fill(area, FromHex(color));
    picture.Planks(area, 0.18f, 3, seed);
    picture.Grain(area, 0.06f, seed);
}

void Metal(Paint& picture, const Area& area, DWORD color, int seed)
{
    picture.Fill(area, FromHex(color));
    picture.Cloud(area, 0.16f, 8, seed);
    picture.Scratches(area, 0.25f, 40, seed);
}

void Shield(Paint& picture, DWORD field, DWORD mark)
{
    Wood(picture, {}, field, 5);
    picture.Each({}, [=](Color& pixel, float u, float v) {
        if (std::fmod(u * 4, 2.0f) < 1 && v < 0.93f)
            pixel = FromHex(mark) * (0.85f + 0.3f * TilingNoise(u * 30, v * 30, 64, 8));
    });
    Metal(picture, {0, 0.9f, 1, 1}, 0x8C8B86, 6);
    Metal(picture, {0, 0, 1, 0.12f}, 0x8C8B86, 7);
}

const Texture Table[] = {
    {"data/char/Soldier/Spearman.dds", 256, 256, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x42597A, 0xB8A888, 0xA39678, 0x6E6550, 0x5A4029, 0xC79A78, 0x4B3625, false, 11});
     }},
    {"data/char/Soldier/SpearmanB.dds", 256, 256, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x3A4F6B, 0xB8A888, 0x8F8468, 0x5C5546, 0x4E3826, 0xB98A68, 0x241D18, true, 12});
     }},
    {"data/char/Soldier/SpearmanC.dds", 256, 256, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x4D6482, 0xC2B292, 0xB0A284, 0x776B52, 0x644830, 0xD0A684, 0x8A6238, true, 13});
     }},
    {"data/char/Soldier/Spear.dds", 64, 64, Format::Dxt1,
     [](Paint& p) {
         Wood(p, {0, 0, 0.25f, 1}, 0x8A6B47, 1);
         Metal(p, {0.25f, 0, 1, 1}, 0x8B8E8F, 2);
     }},
    {"data/char/Soldier/Shield.dds", 128, 128, Format::Dxt1, [](Paint& p) { Shield(p, 0x42597A, 0xC2B698); }},
    {"data/char/Soldier/Helmet.dds", 128, 128, Format::Dxt1, [](Paint& p) { Metal(p, {}, 0x74777A, 3); }},
};
const TextureTable Textures(Table);

}
