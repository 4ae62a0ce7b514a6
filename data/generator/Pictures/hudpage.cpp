// What the game shows over a battle: minimap, gauges, orders. The pieces stand where TestInterfaceUV.txt says.
#include <algorithm>
#include <cmath>

#include "ddsfile.h"
#include "drawing.h"
#include "maker.h"
#include "script.h"
#include "textures.h"

namespace {

const Color PARCHMENT = FromHex(0xE8DAB8), OCHRE = FromHex(0xB98A45), RUST = FromHex(0xA9592F), WATER = FromHex(0x5C8FB4),
            SLATE = FromHex(0x1B2329);

Color With(Color color, float fAlpha)
{
    color.a = fAlpha;
    return color;
}

void MapFrame(Paint& p)
{
    // Width stands for both sides, so the place in the list has to be square.
    constexpr float fEdge = 13;   // the map lies within
    const float fSize = float(p.GetWidth());
    Drawing drawing(p);
    drawing.Each([=](float x, float y) {
        // Distance to the nearest side. Below 1.5 and above 11.5 it gives the two ochre lines;
        // from 13 on alpha is 0 and leaves the hole for the map.
        const float in = std::min({x, y, fSize - x, fSize - y});
        const Color wood =
            Mix(FromHex(0x4A3424), FromHex(0x2A1D15), in / fEdge) * (0.85f + 0.3f * TilingNoise(x * 0.05f, y * 0.35f, 64, 3));
        const Color line = in < 1.5f || in > fEdge - 1.5f ? OCHRE : wood;
        return With(line, in < fEdge ? 1 : 0);
    });
    for (const float x : {fEdge / 2, fSize - fEdge / 2})
        for (const float y : {fEdge / 2, fSize - fEdge / 2}) {
            drawing.Disc(x, y, 4.5f, FromHex(0x2A1D15));
            drawing.Disc(x, y, 3.5f, OCHRE);
        }
}

void Dot(Paint& p, const Color& color)
{
    const float fMiddle = float(p.GetWidth()) / 2;
    Drawing drawing(p);
    // The dark disc is larger than the coloured one and remains as a rim, which sets the dot off
    // from any ground.
    drawing.Disc(fMiddle, fMiddle, fMiddle - 0.5f, With(SLATE, 0.9f));
    drawing.Disc(fMiddle, fMiddle, fMiddle * 0.7f, color);
}

/// The hero stands out among the troops, whichever half of his blinking it is.
void HeroDot(Paint& p, const Color& core)
{
    // Both halves share the light disc, and just the core changes: as light as the disc, or dark.
    const float fMiddle = float(p.GetWidth()) / 2;
    Dot(p, FromHex(0xF4FAFF));
    Drawing(p).Disc(fMiddle, fMiddle, fMiddle * 0.4f, core);
}

// The step is a template argument because PIECES holds plain functions that take nothing but the
// picture. From 0 to 3 the ring grows from 2.5 to 6.4 while its alpha falls from 1 to 0.46.
template <int STEP>
void Marker(Paint& p)
{
    Drawing drawing(p);
    drawing.Ring(8, 8, 2.5f + 1.3f * STEP, 2, With(FromHex(0xF0C060), 1 - 0.18f * STEP));
    drawing.Disc(8, 8, 2, FromHex(0xFFE9B0));
}

/// An order to the front or to the back.
void Order(Paint& p, bool bFront, bool bChosen)
{
    Drawing drawing(p);
    const Color ink = bChosen ? FromHex(0xFFF4DA) : With(PARCHMENT, 0.8f);
    drawing.Disc(32, 32, 30, With(bChosen ? FromHex(0xF0C98A) : PARCHMENT, bChosen ? 0.95f : 0.3f));
    drawing.Disc(32, 32, 28, With(bChosen ? RUST : FromHex(0x26323A), 0.95f));
    // Mirrors the two arrowheads about the middle at 32. To the front the upper one has its tip at
    // 20 and its ends at 32; to the back the tip is at 44.
    const float up = bFront ? 1.0f : -1.0f;
    for (const float y : {-5.0f, 7.0f})
        drawing.Path({{19, 32 + up * (y + 5)}, {32, 32 + up * (y - 7)}, {45, 32 + up * (y + 5)}}, 5, ink);
}

/// To the sides there are no orders.
void NoOrder(Paint&) {}

void GaugeFrame(Paint& p)
{
    Drawing drawing(p);
    // The light shape shows as an outline, since the dark one over it is drawn 1.5 pixels smaller.
    drawing.Polygon({{36, 8}, {306, 8}, {318, 20}, {304, 99}, {36, 99}}, With(PARCHMENT, 0.35f));
    drawing.Polygon({{36, 9.5f}, {305, 9.5f}, {316, 20.5f}, {303, 97.5f}, {36, 97.5f}}, With(FromHex(0x1E282F), 0.9f));
    drawing.Box(70, 14, 290, 34, 3, With(OCHRE, 0.8f));   // behind the bars, with two pixels around
    drawing.Box(71, 15, 289, 33, 2, FromHex(0x0E1316));
    drawing.Box(71, 37, 289, 47, 2, FromHex(0x0E1316));
}

void Bar(Paint& p, const Color& light, const Color& dark)
{
    p.Each({}, [&](Color& pixel, float, float v) {
        pixel = Mix(light, dark, v);
        if (v < 0.3f)
            pixel = Mix(pixel, FromHex(0xFFF0D8), 0.25f);
    });
}

void Pip(Paint& p, bool bFull)
{
    Drawing drawing(p);
    // Rim and hole are the same for both states, so a pip does not change its size when it fills.
    drawing.Disc(10, 10, 9, With(OCHRE, bFull ? 1 : 0.55f));
    drawing.Disc(10, 10, 7.4f, FromHex(0x0E1316));
    if (bFull) {
        drawing.Disc(10, 10, 6.6f, WATER);
        drawing.Oval(8.4f, 7.6f, 2.8f, 2, FromHex(0xE6F6FF));
    }
}

void Crest(Paint& p)
{
    Drawing drawing(p);
    const std::vector<Drawing::Point> shield = {{8, 6}, {56, 6}, {55, 34}, {32, 60}, {9, 34}};
    drawing.Polygon(shield, FromHex(0x3F5E76));
    // The right half of the same shield, darker; its corners must follow those above.
    drawing.Polygon({{32, 6}, {56, 6}, {55, 34}, {32, 60}}, FromHex(0x314B5F));
    for (const float y : {24.0f, 33.0f}) {   // the river
        std::vector<Drawing::Point> wave;
        for (float x = 13; x <= 51; x += 2)
            wave.push_back({x, y + 2.5f * std::sin(x * 0.5f)});
        drawing.Path(wave, 3, PARCHMENT);
    }
    drawing.Path({{32, 12}, {32, 50}}, 3, With(PARCHMENT, 0.9f));
}

void CrestRim(Paint& p)
{
    Drawing drawing(p);
    // The corners of Crest once more, with the first repeated to close the line. The two are
    // separate pictures, so a change of shape belongs in both. The wider dark line stays visible
    // on either side of the ochre one.
    drawing.Path({{8, 6}, {56, 6}, {55, 34}, {32, 60}, {9, 34}, {8, 6}}, 4.5f, FromHex(0x2A1D15));
    drawing.Path({{8, 6}, {56, 6}, {55, 34}, {32, 60}, {9, 34}, {8, 6}}, 2.6f, OCHRE);
}

using Painter = void (*)(Paint&);
// The order is that of the entries in TestInterfaceUV.txt: MakeHudPage takes one entry for each
// painter and does not compare the number. NoOrder must therefore stay in its four places, or
// Crest would be painted into the wrong ones.
constexpr Painter PIECES[] = {
    MapFrame,
    [](Paint& p) { Dot(p, WATER); },
    [](Paint& p) { Dot(p, FromHex(0xC2502E)); },
    Marker<0>,
    Marker<1>,
    Marker<2>,
    Marker<3>,
    [](Paint& p) { HeroDot(p, FromHex(0xF4FAFF)); },
    [](Paint& p) { HeroDot(p, SLATE); },
    [](Paint& p) { Order(p, true, false); },
    [](Paint& p) { Order(p, true, true); },
    [](Paint& p) { Order(p, false, false); },
    [](Paint& p) { Order(p, false, true); },
    GaugeFrame,
    [](Paint& p) { Bar(p, FromHex(0xC4633A), FromHex(0x7E3A20)); },
    [](Paint& p) { Bar(p, FromHex(0x7DB2D4), FromHex(0x3F6C8C)); },
    [](Paint& p) { Pip(p, false); },
    [](Paint& p) { Pip(p, true); },
    NoOrder,
    NoOrder,
    NoOrder,
    NoOrder,
    Crest,
    CrestRim,
};

void MakeHudPage(const std::filesystem::path& source, Output& output)
{
    constexpr int nSize = 512;
    Paint page(nSize, nSize, {0, 0, 0, 0});
    Script script(source / "Interface" / "TestInterfaceUV.txt");
    for (const Painter paint : PIECES) {
        script.GetInt();   // its number
        // Declarators are evaluated from left to right, so the four numbers are read in the order
        // of the list.
        const int nLeft = script.GetInt(), nTop = script.GetInt(), nRight = script.GetInt(), nBottom = script.GetInt();
        // Tested before the picture is made, whose size is the difference of these values.
        if (nLeft < 0 || nTop < 0 || nRight > nSize || nBottom > nSize || nLeft >= nRight || nTop >= nBottom)
            script.Fail("the picture lies outside the page");
        Paint picture(nRight - nLeft, nBottom - nTop, {0, 0, 0, 0});
        paint(picture);
        // Copies without blending, so clear pixels replace what was there too.
        for (int y = nTop; y < nBottom; ++y)
            for (int x = nLeft; x < nRight; ++x)
                page.At(x, y) = picture.At(x - nLeft, y - nTop);
        // An entry may go on with places such as 1P (10, 20). Nothing here uses them, but they
        // have to be read so that the next entry starts at its number.
        for (const char* szPlayer : {"1P", "2P"})
            if (script.Accept(szPlayer))
                for (const char* szSign : {"(", ",", ")"}) {
                    if (!script.Accept(szSign))
                        script.Fail("a place looks like (10, 20)");
                    if (*szSign != ')')
                        script.GetInt();
                }
    }
    output.Put("data/Interface/TestInterface.dds", MakeDds(page, Format::Argb, false));
}

/// The click on the screen: a ring that pushes the picture outward and runs to the rim over the slices.
void MakeWave(const std::filesystem::path&, Output& output)
{
    constexpr int nSize = 128, nSlices = 64;
    std::vector<Paint> slices;
    for (int i = 0; i < nSlices; ++i) {
        // Taken at the middle of each slice, so the age stays between 0 and 1 and the radius runs
        // from about 0.067 to 0.913.
        const float fAge = (float(i) + 0.5f) / nSlices, fRadius = 0.06f + 0.86f * fAge;
        slices.emplace_back(nSize, nSize);
        slices.back().Each({}, [&](Color& pixel, float u, float v) {
            // x and y run from -1 to 1. The least distance of 0.001 keeps the division by fOut
            // possible at the centre. fFrom counts from the ring in units of 0.11, negative inside
            // it.
            const float x = 2 * u - 1, y = 2 * v - 1, fOut = std::max(std::hypot(x, y), 0.001f), fFrom = (fOut - fRadius) / 0.11f;
            // Zero on the ring itself, positive just inside and negative just outside, at most
            // about 0.51. The push fades with age, and from 0.875 outwards it runs down to 0, so
            // neither the last slice nor the rim ends abruptly.
            const float fPush = -fFrom * std::exp(-fFrom * fFrom) * 1.2f * (1 - fAge) * std::clamp((1 - fOut) * 8, 0.0f, 1.0f);
            // The direction from the centre times the push, in red and green. The values can be
            // negative, hence the signed format.
            pixel = {fPush * x / fOut, fPush * y / fOut, 0, 1};
        });
    }
    output.Put("data/Interface/wave_128_u8v8_64.dds", MakeVolumeDds(slices, Format::Signed));
}

const Maker HUD_PAGE("hudpage", MakeHudPage);
const Maker WAVE("wave", MakeWave);

}
