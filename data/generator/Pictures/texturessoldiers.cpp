// Clothes and faces of foot soldiers; soldiers.model says where each part lies.
#include <algorithm>
#include <cmath>

#include "textures.h"

namespace {

constexpr Area HEAD{0, 0, 0.5f, 0.25f}, HAIR{0.5f, 0, 0.75f, 0.25f}, SKIN{0.75f, 0, 1, 0.25f}, TUNIC{0, 0.25f, 1, 0.625f};
constexpr Area SLEEVES{0, 0.625f, 0.5f, 0.8125f}, TROUSERS{0.5f, 0.625f, 1, 0.8125f}, BOOTS{0, 0.8125f, 0.5f, 1},
    LEATHER{0.5f, 0.8125f, 1, 1};

enum Coat
{
    PADDED,
    PLAIN,
    MAIL,
    TABARD
};

struct Clothes
{
    DWORD nTunic, nTrim, nSleeves, nTrousers, nLeather, nSkin, nHair;
    bool bBeard;
    int nSeed;
    Coat Kind = PADDED;
    DWORD nHood = 0;   // of the area for hair; 0: the hair's colour
};

void Cloth(Paint& picture, const Area& area, DWORD nColor, int nSeed)
{
    picture.Fill(area, FromHex(nColor));
    picture.Cloud(area, 0.22f, 6, nSeed);
    picture.Weave(area, 0.05f, 90);
    picture.Grain(area, 0.06f, nSeed);
}

/// A height of the head between points that lie so far from the middle of the face, up to 0.5 at the nape.
template <size_t COUNT>
float GetEdge(const float (&points)[COUNT][2], float fAway)
{
    size_t i = 1;
    while (i + 1 < COUNT && points[i][0] < fAway)
        ++i;
    const float* p = points[i - 1];
    const float* q = points[i];
    return p[1] + (q[1] - p[1]) * std::clamp((fAway - p[0]) / (q[0] - p[0]), 0.0f, 1.0f);
}

/// The face is in the middle of its piece, a third of the way round.
void Face(Paint& picture, const Clothes& clothes)
{
    const Color skin = FromHex(clothes.nSkin), hair = FromHex(clothes.nHair), blood = FromHex(0xA8523E);
    picture.Fill(HEAD, skin);
    picture.Cloud(HEAD, 0.06f, 8, clothes.nSeed);

    const auto ellipse = [&](float u, float v, float fWidth, float fHeight, const Color& color, float fSoftness) {
        picture.Ellipse(u / 2, v / 4, fWidth / 2, fHeight / 4, color, fSoftness);
    };
    const auto line = [&](float u0, float v0, float u1, float v1, float fWidth, const Color& color) {
        picture.Line(u0 / 2, v0 / 4, u1 / 2, v1 / 4, fWidth, color);
    };
    ellipse(0.5f, 0.67f, 0.035f, 0.03f, skin * 0.66f, 0.9f);   // below the nose
    for (const float fSide : {-1.0f, 1.0f}) {
        const float u = 0.5f + fSide * 0.054f;
        ellipse(u + fSide * 0.012f, 0.64f, 0.045f, 0.09f, Mix(skin, blood, 0.22f), 1);   // cheek
        ellipse(u, 0.515f, 0.042f, 0.075f, skin * 0.7f, 0.9f);                           // the eye in its socket
        ellipse(u, 0.53f, 0.0275f, 0.036f, {0.86f, 0.83f, 0.78f, 1}, 0.25f);
        ellipse(u, 0.527f, 0.0135f, 0.036f, FromHex(0x3E5262), 0.25f);
        ellipse(u, 0.527f, 0.007f, 0.019f, FromHex(0x120F0D), 0.3f);
        line(u - 0.029f, 0.516f, u + 0.029f, 0.516f, 0.0052f, skin * 0.3f);                                     // lid
        line(u - fSide * 0.026f, 0.468f, u + fSide * 0.034f, 0.447f, 0.0068f, Mix(hair, skin, 0.12f) * 0.8f);   // brow
    }
    line(0.5f - 0.034f, 0.775f, 0.5f + 0.034f, 0.775f, 0.0038f, Mix(skin, blood, 0.8f) * 0.32f);
    line(0.5f - 0.022f, 0.795f, 0.5f + 0.022f, 0.795f, 0.0054f, Mix(skin, blood, 0.5f));
}

/// Short hair that leaves the ears free, and the beard or a trace of it.
void Hair(Paint& picture, const Clothes& clothes)
{
    const Color hair = FromHex(clothes.nHair);
    static constexpr float HAIRLINE[][2] = {{0, 0.3f},      {0.1f, 0.31f},  {0.15f, 0.42f}, {0.185f, 0.44f}, {0.205f, 0.6f},
                                            {0.235f, 0.6f}, {0.25f, 0.46f}, {0.3f, 0.5f},   {0.33f, 0.74f},  {0.5f, 0.79f}};
    static constexpr float BEARD[][2] = {{0, 0.7f}, {0.05f, 0.71f}, {0.075f, 0.77f}, {0.12f, 0.76f}, {0.19f, 0.6f}, {0.235f, 0.55f}};
    picture.Each(HEAD, [&](Color& pixel, float u, float v) {
        const float fAway = std::abs(u - 0.5f), fTuft = 0.05f * (TilingNoise(u * 60, 0, 60, clothes.nSeed + 1) - 0.5f);
        const Color strands = hair * (0.72f + 0.6f * TilingNoise(u * 90, v * 5, 90, clothes.nSeed));
        const float fHair = std::clamp((GetEdge(HAIRLINE, fAway) + fTuft - v) * 45 + 0.5f, 0.0f, 1.0f);
        if (fAway < 0.245f) {
            const float fLips = std::hypot(fAway / 0.038f, (v - 0.785f) / 0.024f);
            const float fBeard =
                std::clamp((v - GetEdge(BEARD, fAway) - fTuft) * 30 + 0.5f, 0.0f, 1.0f) * std::clamp((fLips - 0.8f) * 4, 0.0f, 1.0f);
            pixel = clothes.bBeard ? Mix(pixel, strands, 0.92f * fBeard) : Mix(pixel, hair, 0.1f * fBeard);
        }
        pixel = Mix(pixel, strands, fHair);
    });
}

/// Four fingers around what the hand holds.
void Fist(Paint& picture, const Color& skin)
{
    picture.Each({0.875f, 0.125f, 1, 0.25f}, [&](Color& pixel, float, float v) {
        const float fFinger = (v - 0.36f) / 0.16f, fInside = std::abs(fFinger - std::floor(fFinger) - 0.5f) * 2;
        if (fFinger > 0)
            pixel = skin * (1.04f - 0.42f * fInside * fInside * fInside * fInside);
    });
}

void Coats(Paint& picture, const Clothes& clothes)
{
    Cloth(picture, TUNIC, clothes.nTunic, clothes.nSeed + 1);
    if (clothes.Kind == MAIL)
        picture.Rings(TUNIC, 0.22f, 60, 34);
    picture.Each(TUNIC, [&](Color& pixel, float u, float v) {
        // Upright seams or soft folds, darker below the belt, a trimmed hem and neck.
        const float fSeam = std::abs(u * 16 - std::floor(u * 16) - 0.5f) * 2;
        if (clothes.Kind == PADDED)
            pixel = pixel * (0.86f + 0.18f * std::sqrt(1 - fSeam * fSeam * 0.9f));
        else if (clothes.Kind == PLAIN)
            pixel = pixel * (1 + 0.16f * (v > 0.55f ? std::sin(u * 70) * (v - 0.5f) * 2 : 0));
        // A tabard covers front and back.
        const float fSide = std::abs(std::fmod(u + 0.25f, 0.5f) - 0.25f);
        if (clothes.Kind == TABARD && fSide < 0.15f && v < 0.88f) {
            const bool bEdge = fSide > 0.135f;
            pixel = FromHex(bEdge ? clothes.nTrim : clothes.nHood) * (0.88f + 0.2f * TilingNoise(u * 40, v * 12, 64, clothes.nSeed));
        } else if (clothes.Kind == TABARD) {
            pixel = FromHex(clothes.nTunic) * (0.62f + 0.7f * TilingNoise(u * 96, v * 56, 96, clothes.nSeed));
        }
        pixel = pixel * (v > 0.6f ? 1 - 0.25f * (v - 0.6f) : 1);
        if (clothes.Kind != MAIL && clothes.Kind != TABARD && (v > 0.955f || v < 0.06f))
            pixel = FromHex(clothes.nTrim) * (0.9f + 0.2f * TilingNoise(u * 64, v * 40, 64, 3));
    });
}

void Soldier(Paint& picture, const Clothes& clothes)
{
    Face(picture, clothes);
    Hair(picture, clothes);
    Cloth(picture, HAIR, clothes.nHood ? clothes.nHood : clothes.nHair, clothes.nSeed);
    picture.Cloud(HAIR, 0.35f, 24, clothes.nSeed);
    picture.Fill(SKIN, FromHex(clothes.nSkin));
    picture.Cloud(SKIN, 0.06f, 8, clothes.nSeed);
    Fist(picture, FromHex(clothes.nSkin));
    Coats(picture, clothes);
    Cloth(picture, SLEEVES, clothes.nSleeves, clothes.nSeed + 2);
    picture.Each(SLEEVES, [&](Color& pixel, float, float v) {
        if (v > 0.9f)
            pixel = FromHex(clothes.nLeather);
    });
    Cloth(picture, TROUSERS, clothes.nTrousers, clothes.nSeed + 3);
    for (const Area& area : {BOOTS, LEATHER}) {
        picture.Fill(area, FromHex(clothes.nLeather));
        picture.Cloud(area, 0.3f, 8, clothes.nSeed + 4);
        picture.Scratches(area, 0.2f, 20, clothes.nSeed);
    }
    picture.Line(0, 0.86f, 0.5f, 0.88f, 0.008f, FromHex(clothes.nLeather) * 0.5f);
    picture.Line(0, 0.93f, 0.5f, 0.91f, 0.008f, FromHex(clothes.nLeather) * 0.5f);
}

/// Hillmen wear the hides of what they hunt.
void Hillman(Paint& picture, const Clothes& clothes)
{
    Soldier(picture, clothes);
    const Color hide = FromHex(clothes.nHood);
    picture.Each(HAIR, [&](Color& pixel, float u, float v) {
        const float fTuft = TilingNoise(u * 22, v * 9, 22, clothes.nSeed),
                    fHair = TilingNoise(u * 64 + 2 * fTuft, v * 10, 64, clothes.nSeed + 1);
        pixel = hide * (0.6f + 0.28f * fTuft + 0.5f * fHair - 0.2f * v);
    });
}

void Wood(Paint& picture, const Area& area, DWORD nColor, int nSeed)
{
    picture.Fill(area, FromHex(nColor));
    picture.Planks(area, 0.18f, 3, nSeed);
    picture.Grain(area, 0.06f, nSeed);
}

void Metal(Paint& picture, const Area& area, DWORD nColor, int nSeed)
{
    picture.Fill(area, FromHex(nColor));
    picture.Cloud(area, 0.16f, 8, nSeed);
    picture.Scratches(area, 0.07f, 40, nSeed);
}

/// What the arm sees of a shield: bare wood in a rim of leather. The picture goes from the middle of the front to that of the back.
void ShieldBack(Paint& picture)
{
    picture.Each({}, [](Color& pixel, float u, float v) {
        if (v > 0.5f)
            pixel = FromHex(0x6E5639) * (0.8f + 0.3f * TilingNoise(u * 48, v * 6, 48, 9));
        if (v > 0.45f && v < 0.54f)
            pixel = FromHex(0x4E3A28) * (0.85f + 0.3f * TilingNoise(u * 48, v * 30, 48, 10));
    });
}

void Shield(Paint& picture, DWORD nField, DWORD nMark)
{
    picture.Each({}, [=](Color& pixel, float u, float v) {
        pixel = FromHex(std::fmod(u * 4, 2.0f) < 1 ? nMark : nField) * (0.94f + 0.1f * TilingNoise(u * 30, v * 30, 64, 8));
    });
    Metal(picture, {0, 0, 1, 0.12f}, 0x8C8B86, 7);
    ShieldBack(picture);
}

void Leathery(Paint& picture, DWORD nColor, int nSeed)
{
    picture.Fill({}, FromHex(nColor));
    picture.Cloud({}, 0.4f, 10, nSeed);
    picture.Grain({}, 0.12f, nSeed);
    picture.Shade({}, 0.3f);
}

/// Plates with dark edges and a few lines of brass.
void Armour(Paint& picture)
{
    Metal(picture, {}, 0x72777E, 41);
    for (const Area& plate : {Area{0, 0, 1, 0.6f}, Area{0, 0.6f, 0.5f, 0.7f}, Area{0.5f, 0.6f, 1, 0.8f}, Area{0, 0.7f, 0.25f, 0.8f},
                              Area{0.25f, 0.7f, 0.5f, 0.8f}, Area{0, 0.8f, 0.5f, 1}, Area{0.5f, 0.8f, 1, 1}}) {
        picture.Each(plate, [&](Color& pixel, float, float v) {
            if (v < 0.05f || v > 0.95f)
                pixel = FromHex(0xA38B4E) * 0.9f;
            else if (v < 0.1f || v > 0.9f)
                pixel = pixel * 0.6f;
        });
    }
    // The breast's ridge, and a tower in the middle of it.
    picture.Line(0.5f, 0.03f, 0.5f, 0.57f, 0.006f, FromHex(0xB4BAC2));
    const Color brass = FromHex(0xB99A5A);
    picture.Fill({0.47f, 0.2f, 0.53f, 0.36f}, brass);
    for (const float x : {0.462f, 0.494f, 0.526f})
        picture.Fill({x, 0.17f, x + 0.014f, 0.205f}, brass);
}

// Skin and hair colours that occur among these people.
constexpr DWORD PALE = 0xD0A684, FAIR = 0xC79A78, TANNED = 0xB98A68, WEATHERED = 0xA87856;
constexpr DWORD BROWN = 0x4B3625, DARK = 0x241D18, BLOND = 0x8A6238, RED_HAIR = 0x7A3F22, GREY = 0x77726A;

void Spearman(Paint& p) { Soldier(p, {0x42597A, 0xB8A888, 0xA39678, 0x6E6550, 0x5A4029, FAIR, BROWN, false, 11}); }

const Texture TABLE[] = {
    {"data/char/Soldier/Spearman.dds", 512, 512, Format::Dxt1, Spearman},
    {"data/char/C_LS_SL1/UnitMark.dds", 512, 512, Format::Dxt1, Spearman},
    {"data/char/Soldier/SpearmanB.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x3A4F6B, 0xB8A888, 0x8F8468, 0x5C5546, 0x4E3826, TANNED, DARK, true, 12});
     }},
    {"data/char/Soldier/SpearmanC.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x4D6482, 0xC2B292, 0xB0A284, 0x776B52, 0x644830, PALE, BLOND, true, 13});
     }},
    {"data/char/Soldier/Archer.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0xA89A7A, 0x42597A, 0x8F8468, 0x5C5546, 0x5A4029, FAIR, BROWN, false, 14, PLAIN, 0x3D5270});
     }},
    {"data/char/Soldier/ArcherB.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x9C8F72, 0x3A4F6B, 0xA39678, 0x6E6550, 0x4E3826, PALE, RED_HAIR, true, 15, PLAIN, 0x4A6080});
     }},
    {"data/char/Soldier/Rider.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x7C7E80, 0x42597A, 0x42597A, 0x5C5546, 0x4E3826, FAIR, DARK, true, 16, MAIL, 0x6E7072});
     }},
    {"data/char/Soldier/RiderB.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x86888A, 0x4D6482, 0x4D6482, 0x6E6550, 0x5A4029, PALE, BLOND, false, 17, MAIL, 0x747678});
     }},
    {"data/char/Soldier/Raider.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Hillman(p, {0x75432C, 0x5E4A34, 0x7A5C3E, 0x5A4A38, 0x4A3322, TANNED, RED_HAIR, true, 18, PLAIN, 0x6A5238});
     }},
    {"data/char/Soldier/RaiderB.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Hillman(p, {0x663A27, 0x4E3E2C, 0x6B4E34, 0x4C4032, 0x3E2B1D, WEATHERED, DARK, true, 19, PLAIN, 0x4A3D30});
     }},
    {"data/char/Soldier/RaiderC.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Hillman(p, {0x80502F, 0x6A543A, 0x86684A, 0x665440, 0x523A28, FAIR, GREY, true, 20, PLAIN, 0x84715A});
     }},
    {"data/char/Soldier/Slinger.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x86623F, 0x5E4A34, TANNED, 0x6A5A44, 0x4A3322, TANNED, BROWN, false, 21, PLAIN});
     }},
    {"data/char/Soldier/SlingerB.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x745438, 0x6A543A, WEATHERED, 0x54483A, 0x523A28, WEATHERED, DARK, true, 22, PLAIN});
     }},
    {"data/char/Soldier/Captain.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x7A7C7E, 0xC9B27A, 0x7A7C7E, 0x4A4438, 0x3E2B1D, FAIR, GREY, true, 23, TABARD, 0x34496A});
     }},
    {"data/char/Soldier/Warlord.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x4E3E2C, 0x241D18, 0x6B3A26, 0x4C4032, 0x3E2B1D, WEATHERED, RED_HAIR, true, 24, TABARD, 0x8A3220});
     }},
    {"data/char/Warden/Warden.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x2F4566, 0xB99A5A, 0x2F4566, 0x3E4048, 0x3E2B1D, FAIR, BROWN, true, 31, PLAIN, 0x85888C});
         constexpr Area mail{0.5f, 0, 0.75f, 0.2f}, plume{0.5f, 0.2f, 0.75f, 0.25f};
         p.Rings(mail, 0.3f, 34, 20);
         p.Each(plume,
                [](Color& pixel, float u, float v) { pixel = FromHex(0xE2D8BE) * (0.72f + 0.4f * TilingNoise(u * 48, v * 3, 64, 35)); });
     }},
    {"data/char/Warden/Duelist.dds", 512, 512, Format::Dxt1,
     [](Paint& p) {
         Soldier(p, {0x6E2F33, 0xB99A5A, 0x2E2A2C, 0x2E2A2C, 0x33241A, PALE, DARK, false, 32, PLAIN, 0x8C8676});
     }},
    {"data/char/Warden/WardenSteel.dds", 256, 256, Format::Dxt1, [](Paint& p) { Armour(p); }},
    {"data/char/Warden/HeroSword.dds", 128, 128, Format::Dxt1,
     [](Paint& p) {
         Leathery(p, 0x2E2520, 5);
         Metal(p, {0.2f, 0, 0.4f, 1}, 0xA38B4E, 6);
         Metal(p, {0.4f, 0, 1, 1}, 0x9FA4AA, 7);
         p.Fill({0.66f, 0, 0.74f, 0.8f}, FromHex(0x6F747A));
     }},
    {"data/char/Warden/Cape.dds", 128, 256, Format::Dxt1,
     [](Paint& p) {
         Cloth(p, {}, 0x2F4566, 33);
         p.Each({}, [](Color& pixel, float u, float v) {
             pixel = pixel * (1 + 0.2f * v * std::sin(u * 22));
             if (v > 0.94f || u < 0.04f || u > 0.96f)
                 pixel = FromHex(0xB99A5A) * (0.85f + 0.25f * TilingNoise(u * 30, v * 60, 64, 4));
         });
     }},
    {"data/char/Warden/HideCape.dds", 128, 256, Format::Dxt1, [](Paint& p) { Leathery(p, 0x7A3524, 34); }},
    {"data/char/Soldier/CaptainSteel.dds", 128, 128, Format::Dxt1, [](Paint& p) { Metal(p, {}, 0x6A6E73, 9); }},
    {"data/char/Soldier/Spear.dds", 64, 64, Format::Dxt1,
     [](Paint& p) {
         Wood(p, {0, 0, 0.25f, 1}, 0x8A6B47, 1);
         Metal(p, {0.25f, 0, 1, 1}, 0x8B8E8F, 2);
     }},
    {"data/char/Soldier/Axe.dds", 64, 64, Format::Dxt1,
     [](Paint& p) {
         Wood(p, {0, 0, 0.25f, 1}, 0x6E5236, 3);
         Metal(p, {0.25f, 0, 1, 1}, 0x6F7172, 4);
         p.Fill({0.25f, 0, 0.5f, 1}, FromHex(0x9EA1A2));
     }},
    {"data/char/Soldier/Sword.dds", 64, 64, Format::Dxt1,
     [](Paint& p) {
         Leathery(p, 0x4A3322, 5);
         Metal(p, {0.2f, 0, 0.4f, 1}, 0x8C7A4E, 6);
         Metal(p, {0.4f, 0, 1, 1}, 0x9A9DA0, 7);
     }},
    {"data/char/Soldier/Shield.dds", 128, 128, Format::Dxt1, [](Paint& p) { Shield(p, 0x42597A, 0xC2B698); }},
    {"data/char/Soldier/ShieldHide.dds", 128, 128, Format::Dxt1,
     [](Paint& p) {
         Leathery(p, 0x7A5A3C, 8);
         ShieldBack(p);
     }},
    {"data/char/Soldier/Helmet.dds", 128, 128, Format::Dxt1,
     [](Paint& p) {
         Metal(p, {}, 0x74777A, 3);
         p.Each({0.88f, 0.88f, 1, 1},
                [](Color& pixel, float u, float) { pixel = FromHex(0xA84E28) * (0.7f + 0.45f * TilingNoise(u * 12, 0, 12, 5)); });
     }},
};
const TextureTable TEXTURES(TABLE);

}
