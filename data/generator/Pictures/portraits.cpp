// Faces for the menus and for speech.
#include <algorithm>
#include <cmath>

#include "drawing.h"
#include "textures.h"

namespace {

enum class Head
{
    Helmet,
    Crested,
    Hair,
    Braid,
    Hood,
    Cap
};

struct Person
{
    DWORD skin, hair, cloak, ground;
    Head head;
    float beard;   // length; 0: none
    float width;   // of the face
    float brow;    // how far it is drawn down
    bool scar, collar;
};

constexpr Person PEOPLE[] = {
    {0xC79A78, 0x4A3524, 0x3F5E76, 0x6F8494, Head::Helmet, 16, 1.00f, 3, true, true},   // the Warden
    {0xD3A888, 0x7A3F22, 0x5A6B58, 0x9A8A6E, Head::Braid, 0, 0.90f, 1, false, false},
    {0xA87A58, 0x1F1A17, 0x6E4A2C, 0x7C7468, Head::Hair, 26, 1.06f, 4, false, true},
    {0xC9A084, 0x2E2620, 0x39444B, 0x59636B, Head::Hood, 0, 0.92f, 2, false, false},
    {0xCFA382, 0xB9B2A4, 0x7A4128, 0x8A7A64, Head::Cap, 34, 1.02f, 3, false, true},
    {0xB98A68, 0x2A1E18, 0x46596A, 0xA58A68, Head::Braid, 0, 0.88f, 2, true, true},
    {0xBE8F6C, 0x8C8478, 0x2F4C63, 0x8F8272, Head::Crested, 22, 1.05f, 4, false, true},   // the Captain
};

constexpr int HEIGHT = 160;
constexpr int SCALE = 2;   // painted larger, then halved
constexpr float MIDDLE = 128, EYES = 150;

/// A round thing in the light of a low sun from the right; only what cover leaves of it is seen.
template <class Cover>
void Ball(Paint& picture, float x, float y, float rx, float ry, const Color& color, float fShine, Cover pfnCover)
{
    Drawing(picture).Each([&](float px, float py) {
        const float nx = (px - x) / rx, ny = (py - y) / ry, fOut = std::hypot(nx, ny);
        const float nz = std::sqrt(std::max(1 - fOut * fOut, 0.0f));
        const float fLight = std::max(0.62f * nx - 0.42f * ny + 0.66f * nz, 0.0f);
        Color shade = Mix(color * 0.34f + Color{0.02f, 0.04f, 0.07f, 1}, color * 1.14f, std::min(fLight * 1.15f, 1.0f));
        const float fGleam = fShine * std::pow(std::max(fLight, 0.0f), 18.0f);
        shade = Mix(shade, FromHex(0xFFE9C4), std::min(fGleam, 1.0f));
        shade.a = std::clamp((1 - fOut) * std::min(rx, ry) + 0.5f, 0.0f, 1.0f) * pfnCover(px, py);
        return shade;
    });
}

float All(float, float) { return 1; }

Color With(Color color, float fAlpha)
{
    color.a = fAlpha;
    return color;
}

void Ground(Paint& picture, const Person& person)
{
    Drawing(picture).Each([&](float x, float y) {
        const float u = x / float(picture.GetWidth()), v = y / float(picture.GetHeight());
        Color color = Mix(FromHex(person.ground) * 0.95f, FromHex(0x20292F), std::clamp(0.15f + 0.8f * v, 0.0f, 1.0f));
        color = color * (0.82f + 0.36f * TilingClouds(u, v * 1.2f, 4, int(person.cloak & 31)));
        return Mix(color, FromHex(0xE9BE86), 0.5f * std::exp(-5 * std::hypot(u - 0.95f, v - 0.28f)));
    });
}

void Shoulders(Paint& picture, const Person& person)
{
    const Color cloak = FromHex(person.cloak);
    const auto below = [](float, float y) { return std::clamp(y - 226, 0.0f, 1.0f); };
    Ball(picture, MIDDLE, 330, 118, 104, cloak, 0, below);
    Drawing drawing(picture);
    for (int i = 0; i < 9; ++i) {   // folds
        const float x = 40 + 22 * float(i);
        drawing.Stroke({MIDDLE + (x - MIDDLE) * 0.55f, 246}, {x, 322}, 1, 7, With(cloak * (i % 2 ? 0.5f : 1.25f), 0.35f));
    }
    Ball(picture, MIDDLE, 214, 27, 44, FromHex(person.skin) * 0.72f, 0, All);
    if (person.collar)
        for (int i = 0; i < 15; ++i) {   // fur
            const float fAngle = 3.3f + 2.83f * float(i) / 14, x = MIDDLE - 62 * std::cos(fAngle), y = 246 - 22 * std::sin(fAngle) - 18;
            Ball(picture, x, y + 16, 12, 13, FromHex(i % 3 ? 0x6B5540 : 0x7C6650), 0, All);
        }
    else
        drawing.Path({{92, 238}, {110, 252}, {MIDDLE, 257}, {146, 252}, {164, 238}}, 5, FromHex(0xB98A45));
}

void Eye(Drawing& drawing, float x, float fBrow, float fSide)
{
    drawing.Oval(x, EYES - 1, 13, 8, With(FromHex(0x2A1A14), 0.34f));
    drawing.Oval(x, EYES + 1, 8.5f, 4.2f, FromHex(0xD9CDBB));
    drawing.Disc(x + 1, EYES + 0.5f, 4, FromHex(0x33413F));
    drawing.Disc(x + 2.4f, EYES - 1, 1.3f, FromHex(0xF4EEDF));
    drawing.Path({{x - 10, EYES + 1}, {x - 3, EYES - 3.6f}, {x + 5, EYES - 3.4f}, {x + 10, EYES + 1}}, 2.4f, FromHex(0x2A1A14));
    drawing.Stroke({x - fSide * 9, EYES - 13 + fBrow}, {x + fSide * 12, EYES - 14 - fBrow * 0.3f}, 5, 2.6f, With(FromHex(0x2B1E17), 0.9f));
}

void Face(Paint& picture, const Person& person)
{
    const Color skin = FromHex(person.skin);
    const float rx = 45 * person.width;
    Ball(picture, MIDDLE - rx + 2, 156, 8, 14, skin * 0.8f, 0, All);   // ears
    Ball(picture, MIDDLE + rx - 2, 156, 8, 14, skin, 0, All);
    Ball(picture, MIDDLE, 146, rx, 58, skin, 0, [](float, float y) { return std::clamp(176 - y, 0.0f, 1.0f); });
    Ball(picture, MIDDLE, 158, rx * 0.93f, 54, skin, 0, [](float, float y) { return std::clamp(y - 152, 0.0f, 24.0f) / 24; });
    Drawing drawing(picture);
    for (const float fSide : {-1.0f, 1.0f})
        Eye(drawing, MIDDLE + fSide * 19 * person.width, person.brow, fSide);
    drawing.Polygon({{MIDDLE - 3, 146}, {MIDDLE - 9, 176}, {MIDDLE, 181}, {MIDDLE, 150}}, With(skin * 0.45f, 0.45f));   // nose
    drawing.Stroke({MIDDLE + 2, 150}, {MIDDLE + 3, 174}, 2, 5, With(FromHex(0xFFE3C2), 0.35f));
    drawing.Path({{MIDDLE - 8, 179}, {MIDDLE, 182}, {MIDDLE + 8, 179}}, 2.2f, With(skin * 0.35f, 0.8f));
    drawing.Path({{MIDDLE - 15, 194}, {MIDDLE - 5, 192.5f}, {MIDDLE, 194}, {MIDDLE + 5, 192.5f}, {MIDDLE + 14, 193.5f}}, 2.6f,
                 With(FromHex(0x5A2C20), 0.9f));
    drawing.Oval(MIDDLE + 1, 198, 9, 2.6f, With(FromHex(0xC98468), 0.55f));
    if (person.scar)
        drawing.Path({{MIDDLE + 27, 160}, {MIDDLE + 21, 174}, {MIDDLE + 24, 187}}, 2.2f, With(FromHex(0x8A4B3A), 0.8f));
}

void Beard(Paint& picture, const Person& person)
{
    if (person.beard <= 0)
        return;
    const Color hair = FromHex(person.hair);
    const float rx = 43 * person.width, fBottom = 206 + person.beard;
    Ball(picture, MIDDLE, 180, rx, fBottom - 180, hair, 0, [&](float x, float y) {
        const float fMouth = std::hypot((x - MIDDLE) / (24 * person.width), (y - 190) / 9);
        const float fCheek = 168 + 0.010f * (rx * rx - (x - MIDDLE) * (x - MIDDLE));
        return std::clamp((y - fCheek) / 4, 0.0f, 1.0f) * std::clamp((fMouth - 0.75f) * 8, 0.0f, 1.0f);
    });
    Drawing drawing(picture);
    for (int i = 0; i < 34; ++i) {
        const float x = MIDDLE + rx * 0.84f * (2 * Random(i, 1, 3) - 1), y = 204 + 8 * Random(i, 2, 3);
        const float fDrop = (fBottom - y) * (1 - 0.5f * std::fabs(x - MIDDLE) / rx);
        drawing.Stroke({x, y}, {MIDDLE + (x - MIDDLE) * 0.8f, y + fDrop * 0.8f}, 2.4f, 0.8f, With(hair * (i % 2 ? 1.5f : 0.6f), 0.4f));
    }
    drawing.Path({{MIDDLE - 19, 192}, {MIDDLE - 8, 187}, {MIDDLE, 189}, {MIDDLE + 8, 187}, {MIDDLE + 19, 192}}, 6, With(hair * 0.9f, 0.9f));
}

void Strands(Paint& picture, const Person& person, float rx)
{
    Drawing drawing(picture);
    for (int i = 0; i < 40; ++i) {
        const float fAngle = 3.1416f * (0.04f + 0.92f * Random(i, 4, 9)), fSide = std::cos(fAngle);
        const float x = MIDDLE + rx * 0.95f * fSide, y = 132 - 48 * std::sin(fAngle);
        drawing.Stroke({MIDDLE + 8 + 10 * fSide, 86}, {x, y + 8}, 1, 2.6f, With(FromHex(person.hair) * (i % 2 ? 1.7f : 0.55f), 0.3f));
    }
}

void Hair(Paint& picture, const Person& person, bool bBraid)
{
    const Color hair = FromHex(person.hair);
    const float rx = 51 * person.width;
    Ball(picture, MIDDLE, 138, rx, 60, hair, 0.25f, [&](float x, float y) {
        const float fLine = 112 + 0.016f * (x - MIDDLE - 12) * (x - MIDDLE - 12);
        return std::clamp((fLine - y) / 2, 0.0f, 1.0f);
    });
    Strands(picture, person, rx);
    if (bBraid)
        for (int i = 0; i < 7; ++i)
            Ball(picture, MIDDLE + rx - 5 + 3 * float(i % 2), 172 + 15 * float(i), 10, 11, hair * (i % 2 ? 1.15f : 0.95f), 0.2f, All);
}

void Helmet(Paint& picture, const Person& person)
{
    const Color steel = FromHex(0x8A9298), brass = FromHex(0xB98A45);
    const float rx = 53 * person.width;
    Ball(picture, MIDDLE, 134, rx, 66, steel, 0.9f, [](float, float y) { return std::clamp(130 - y, 0.0f, 1.0f); });
    Drawing drawing(picture);
    drawing.Stroke({MIDDLE, 68}, {MIDDLE, 124}, 7, 9, brass);
    drawing.Stroke({MIDDLE + 2, 70}, {MIDDLE + 2, 122}, 1.5f, 2, With(FromHex(0xFFE3A8), 0.7f));
    drawing.Polygon({{MIDDLE - 6, 126}, {MIDDLE + 6, 126}, {MIDDLE + 5, 168}, {MIDDLE, 174}, {MIDDLE - 5, 168}}, steel * 0.72f);
    drawing.Polygon({{MIDDLE + 1, 126}, {MIDDLE + 6, 126}, {MIDDLE + 5, 168}, {MIDDLE + 1, 172}}, steel * 1.1f);
    drawing.Box(MIDDLE - rx, 122, MIDDLE + rx, 134, 3, brass * 0.62f);
    drawing.Box(MIDDLE - 4, 122, MIDDLE + rx, 133, 3, brass);
    for (int i = 0; i < 9; ++i)
        drawing.Disc(MIDDLE - rx + 7 + (2 * rx - 14) * float(i) / 8, 128, 2, FromHex(0x5C4322));
    for (const float fSide : {-1.0f, 1.0f})   // cheek guards
        drawing.Polygon({{MIDDLE + fSide * rx, 132},
                         {MIDDLE + fSide * (rx - 15), 132},
                         {MIDDLE + fSide * (rx - 13), 176},
                         {MIDDLE + fSide * (rx - 4), 190}},
                        steel * (fSide > 0 ? 1.0f : 0.5f));
}

/// Horsehair over a helmet.
void Crest(Paint& picture)
{
    Drawing drawing(picture);
    constexpr int nHairs = 90;
    for (int i = 0; i < nHairs; ++i) {
        const float fAngle = 1.5708f + 1.15f * (2 * Random(i, 1, 13) - 1), fLength = 26 + 10 * Random(i, 2, 13);
        const float x = MIDDLE + 46 * std::cos(fAngle), y = 132 - 64 * std::sin(fAngle);
        const Color hair = FromHex(0x9A4F2C) * (0.55f + 0.35f * x / MIDDLE + 0.3f * Random(i, 3, 13));
        drawing.Stroke({x, y + 4}, {x + fLength * 0.9f * std::cos(fAngle), y - fLength * std::sin(fAngle)}, 5, 2, hair);
    }
}

void Hood(Paint& picture, const Person& person)
{
    const Color cloth = FromHex(person.cloak);
    const float rx = 66;
    Ball(picture, MIDDLE, 152, rx, 92, cloth, 0, [&](float x, float y) {
        const float fOpening = std::hypot((x - MIDDLE) / (43 * person.width), (y - 160) / 58);
        return std::clamp((fOpening - 1) * 30, 0.0f, 1.0f) * std::clamp(250 - y, 0.0f, 1.0f);
    });
    Drawing(picture).Each([&](float x, float y) {   // its shadow on the face
        const float fOpening = std::hypot((x - MIDDLE) / (43 * person.width), (y - 160) / 58);
        return With(FromHex(0x10161A), fOpening < 1.03f ? std::clamp((fOpening - 0.66f) * 1.9f, 0.0f, 0.75f) : 0);
    });
}

void Cap(Paint& picture, const Person& person)
{
    Hair(picture, person, false);
    const float rx = 55 * person.width;
    Ball(picture, MIDDLE, 118, rx - 4, 54, FromHex(0x5A3A26), 0.1f, [](float, float y) { return std::clamp(112 - y, 0.0f, 1.0f); });
    for (int i = 0; i < 13; ++i)
        Ball(picture, MIDDLE - rx + 4 + (2 * rx - 8) * float(i) / 12, 114 + 5 * std::sin(3.1416f * float(i) / 12), 10, 12,
             FromHex(i % 2 ? 0x8C7658 : 0x7A6449), 0, All);
}

void PaintPerson(Paint& page, const Person& person, int nTop)
{
    Paint picture(page.GetWidth() * SCALE, HEIGHT * SCALE);
    Ground(picture, person);
    Shoulders(picture, person);
    Face(picture, person);
    Beard(picture, person);
    switch (person.head) {
    case Head::Crested:
        Crest(picture);
        [[fallthrough]];
    case Head::Helmet:
        Helmet(picture, person);
        break;
    case Head::Hair:
        Hair(picture, person, false);
        break;
    case Head::Braid:
        Hair(picture, person, true);
        break;
    case Head::Hood:
        Hood(picture, person);
        break;
    case Head::Cap:
        Cap(picture, person);
        break;
    }
    picture.Shade({}, 0.3f);
    const Paint small = picture.GetSmaller();
    for (int y = 0; y < small.GetHeight(); ++y)
        for (int x = 0; x < small.GetWidth(); ++x)
            page.At(x, nTop + y) = small.At(x, y);
}

void Portraits(Paint& page)
{
    int nTop = 0;
    for (const Person& person : PEOPLE) {
        PaintPerson(page, person, nTop);
        nTop += HEIGHT;
    }
}

const Texture TABLE[] = {{"data/Interface/TestPortrait.dds", 128, 1120, Format::Argb, Portraits, false}};
const TextureTable TEXTURES(TABLE);

}
