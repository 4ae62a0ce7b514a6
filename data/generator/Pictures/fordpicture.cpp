/*
 * Paints a river landscape at dusk from noise and formulas, in two passes over the same picture.
 * The first computes every pixel from u and v, shares of width and height with v growing
 * downwards: land and sky above HORIZON, water below, where GetRiver calls GetLand again for the
 * reflection. The second lays strokes and polygons in pixels over that, from far to near: posts,
 * bank with reeds, spears. Shading and grain come last and so cover both passes. HORIZON and the
 * place of the sun tie the parts together, so light, haze, mirror and glitter move with them.
 */
#include "fordpicture.h"

#include <algorithm>
#include <cmath>

#include "drawing.h"

namespace {

constexpr float HORIZON = 0.56f;
constexpr float SUN_X = 0.72f, SUN_Y = 0.385f;

// Rises smoothly from 0 at fFrom to 1 at to, and stays there beyond. Calls with fFrom above to
// make it fall instead: Step(0.9, 0.2, x) is 1 up to 0.2 and 0 from 0.9. The two must differ, as
// their distance is a divisor.
float Step(float fFrom, float to, float x)
{
    const float t = std::clamp((x - fFrom) / (to - fFrom), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

float Clouds(float x, float y, int nSeed) { return TilingClouds(x / 16, y / 16, 16, nSeed); }

Color GetSky(float u, float v, bool bDisc)
{
    // 0 at the horizon, 1 at the upper rim; anything below the horizon counts as 0. The three
    // mixes that follow overlap in height, so no band shows an edge.
    const float fHeight = std::clamp(1 - v / HORIZON, 0.0f, 1.0f);
    Color sky = Mix(FromHex(0xDFA871), FromHex(0x8E8A88), Step(0, 0.34f, fHeight));
    sky = Mix(sky, FromHex(0x43586A), Step(0.2f, 0.7f, fHeight));
    sky = Mix(sky, FromHex(0x253543), Step(0.6f, 1.0f, fHeight));
    // Long clouds, lit from below near the sun.
    const float fCloud = Step(0.5f, 0.72f, Clouds(u * 2.5f + 3, v * 11, 5));
    const float fLight = std::exp(-3.5f * std::hypot((u - SUN_X) * 1.4f, v - SUN_Y));
    const Color lit = Mix(FromHex(0x55606B), FromHex(0xE9A066), std::min(fLight * 1.5f, 1.0f));
    // Clouds cover up to 0.75 of the sky low down, but at most 0.25 high up.
    sky = Mix(sky, lit, fCloud * (0.25f + 0.5f * Step(0.9f, 0.2f, fHeight)));
    // 16 / 9 turns a share of the width into one of the height, which keeps the sun round in a
    // picture of that shape.
    const float fSun = std::hypot((u - SUN_X) * 16 / 9, v - SUN_Y);
    sky = Mix(sky, FromHex(0xFFDCA0), 0.75f * std::exp(-11 * fSun));
    return bDisc ? Mix(sky, FromHex(0xFFF1CF), Step(0.032f, 0.029f, fSun)) : sky;
}

struct Ridge
{
    float height, rough, step;
    int seed;
    DWORD color;
};
// From far to near, since each ridge is painted over those before it. A greater height lies lower
// in the picture.
constexpr Ridge RIDGES[] = {
    {0.42f, 0.20f, 1.6f, 11, 0x7F7F88},
    {0.47f, 0.16f, 2.3f, 12, 0x5F6872},
    {0.52f, 0.09f, 3.4f, 13, 0x444F57},
};

/// How much of a pixel lies below an edge.
float Below(float fEdge, float v)
{
    // Spreads an edge over one row of a picture with 576 rows: on the edge itself the share is
    // 0.5, half a row further down 1. In a taller picture the edge covers more rows.
    constexpr float fRows = 576;
    return std::clamp((v - fEdge) * fRows + 0.5f, 0.0f, 1.0f);
}

/// The far bank with its trees, in the colours of autumn.
void DrawFarBank(Color& pixel, float u, float v)
{
    // The second argument of each noise is fixed, so a column has one tree top. All terms are
    // taken off HORIZON, because up means a smaller v.
    const float fTrees = HORIZON - 0.012f - 0.045f * Clouds(u * 9, 1, 21) * (0.5f + Clouds(u * 2, 3, 22)) - 0.012f * Clouds(u * 40, 2, 23);
    const float fShare = Below(fTrees, v);
    // Spares the noise of the leaves for pixels above the trees.
    if (fShare == 0)
        return;
    const float fTone = Clouds(u * 26, v * 60, 24);
    Color leaves = Mix(FromHex(0x2E302C), FromHex(0x6B4327), Step(0.42f, 0.62f, fTone) * Step(0.3f, 0.7f, Clouds(u * 5, 7, 25)));
    leaves = Mix(leaves, FromHex(0x8E6A38), 0.5f * Step(0.62f, 0.7f, fTone));
    pixel = Mix(pixel, leaves, fShare);
}

/// All above the water; its mirror image leaves the sun's disc out, which glitters there.
Color GetLand(float u, float v, bool bDisc)
{
    Color pixel = GetSky(u, v, bDisc);
    for (const Ridge& ridge : RIDGES) {
        const float fTop = ridge.height + ridge.rough * (0.5f - Clouds(u * ridge.step + float(ridge.seed), 2, ridge.seed)) * 1.6f;
        const float fHaze = Step(fTop, HORIZON + 0.05f, v) * 0.35f;
        const float fWoods = 0.07f * (Clouds(u * 30, v * 40, ridge.seed + 50) - 0.5f);
        // Haze thickens towards the foot of a ridge, and the glow adds up to 0.4 in the column of
        // the sun.
        const Color hill = Mix(FromHex(ridge.color), FromHex(0xD8A878), fHaze + 0.4f * std::exp(-7 * std::fabs(u - SUN_X)));
        pixel = Mix(pixel, hill * (1 + 2 * fWoods), Below(fTop, v));
    }
    DrawFarBank(pixel, u, v);
    return pixel;
}

Color GetRiver(float u, float v)
{
    const float fDepth = (v - HORIZON) / (1 - HORIZON);   // 0 far, 1 near
    // Perspective: the noise is sampled about 17 times as densely at the horizon as at v = 1, so
    // far ripples look small. The 0.06 also keeps the divisor from 0 at the horizon.
    const float fScale = 1 / (0.06f + fDepth);
    const float fRipple = Clouds((u - 0.5f) * 7 * fScale + 9, 5 * fScale, 31) - 0.5f;
    // Folds the point over the horizon, a little flattened: without a ripple, v = 0.76 shows the
    // land at 0.378. Ripples shift it more the nearer the water is.
    const float fMirror = HORIZON - (v - HORIZON) * 0.85f - 0.012f + fRipple * 0.10f * (0.2f + fDepth);
    Color water = Mix(GetLand(u + fRipple * 0.02f, std::clamp(fMirror, 0.0f, 1.0f), false), FromHex(0x24343F), 0.25f + 0.35f * fDepth);
    // The shallows run across: lighter water that breaks over stones.
    const float fFord = std::exp(-std::pow((v - 0.70f - 0.05f * (u - 0.5f)) / 0.035f, 2.0f));
    const float fFoam = Step(0.56f, 0.70f, Clouds((u - 0.5f) * 16 * fScale, 11 * fScale, 32));
    water = Mix(water, FromHex(0xC9C2AE), fFord * fFoam * 0.55f);
    // A streak below the sun that widens towards the viewer, lit just where the ripple is high
    // enough.
    const float fGlitter = std::exp(-std::pow((u - SUN_X) / (0.02f + 0.10f * fDepth), 2.0f)) * Step(0.02f, 0.16f, fRipple);
    return Mix(water, FromHex(0xFFD79A), std::min(fGlitter * 0.8f, 1.0f));
}

/// Posts show the way over the shallows; they grow towards the near bank.
void DrawPosts(Drawing& drawing, float w, float h)
{
    constexpr int nPosts = 9;
    for (int i = 0; i < nPosts; ++i) {
        // Squaring crowds the posts in the distance: the middle one, with t = 0.5, has gone just a
        // quarter of the way.
        const float t = float(i) / (nPosts - 1), fNear = t * t;
        const float x = w * (0.30f - 0.16f * fNear + 0.012f * (Random(i, 1, 3) - 0.5f)), y = h * (0.60f + 0.30f * fNear);
        const float fHeight = h * (0.030f + 0.115f * fNear), fWidth = w * (0.0022f + 0.0062f * fNear);
        Color shadow = FromHex(0x1B2329);
        shadow.a = 0.35f;
        // The shadow goes down from the foot into the water and the post up from it. The light
        // strip lies on its right, where the sun is.
        drawing.Stroke({x, y}, {x + fWidth, y + fHeight * 0.8f}, fWidth, fWidth * 0.6f, shadow);
        drawing.Stroke({x, y}, {x + fWidth * (Random(i, 2, 3) - 0.5f), y - fHeight}, fWidth, fWidth * 0.85f, FromHex(0x2A2320));
        drawing.Stroke({x + fWidth * 0.25f, y - fHeight * 0.1f}, {x + fWidth * 0.3f, y - fHeight * 0.96f}, fWidth * 0.2f, fWidth * 0.2f,
                       FromHex(0x8A6A4A));
    }
}

void DrawNearBank(Drawing& drawing, float w, float h)
{
    drawing.Each([&](float x, float y) {
        const float u = x / w, v = y / h;
        // 0 near the middle and greater to both sides, which lifts the bank there and leaves the
        // view of the river open.
        const float fSide = std::pow(std::fabs(u - 0.52f) * 2, 2.4f);
        const float fBank = 0.985f - 0.10f * fSide - 0.035f * Clouds(u * 7, 1, 41);
        Color ground = Mix(FromHex(0x2B2620), FromHex(0x12161A), Step(fBank, fBank + 0.08f, v));
        // Alpha alone cuts out the bank; above its edge the picture stays as it was.
        ground.a = Step(fBank - 0.002f, fBank + 0.004f, v);
        return ground;
    });
    constexpr int nBlades = 170;
    for (int i = 0; i < nBlades; ++i) {
        const bool bLeft = i % 2;
        // The power draws the blades to the sides. Further in they are also shorter: at 0.30 the
        // height is down to 0.52.
        const float fOut = std::pow(Random(i, 1, 5), 1.5f) * 0.30f;   // from the side of the picture
        const float x = w * (bLeft ? fOut : 1 - fOut), fHeight = h * (0.07f + 0.22f * Random(i, 2, 5)) * (1 - 1.6f * fOut);
        const float fLean = w * 0.045f * (Random(i, 3, 5) - 0.35f) * (bLeft ? 1.0f : -1.0f), y = h * 1.01f;
        const Color color = Mix(FromHex(0x11161A), FromHex(0x4A3C28), 0.7f * Random(i, 4, 5));
        const float fWidth = 2 + 2.4f * Random(i, 5, 5);
        // Two strokes make a bent blade: the lower one takes 0.6 of the height but 0.3 of the
        // lean. Both must share the joint and its width.
        drawing.Stroke({x, y}, {x + fLean * 0.3f, y - fHeight * 0.6f}, fWidth, fWidth * 0.75f, color);
        drawing.Stroke({x + fLean * 0.3f, y - fHeight * 0.6f}, {x + fLean, y - fHeight}, fWidth * 0.75f, 0.6f, color);
        // Nine is odd, so the blades with a cob fall on the left and right in turn.
        if (i % 9 == 0)
            drawing.Stroke({x + fLean * 0.8f, y - fHeight * 0.86f}, {x + fLean, y - fHeight}, 6, 5, FromHex(0x5A3822));
    }
}

/// Spears stand in the bank; two carry the Company's colours.
void DrawSpears(Drawing& drawing, float w, float h)
{
    constexpr int nSpears = 6;
    for (int i = 0; i < nSpears; ++i) {
        const float x = w * (0.845f + 0.021f * float(i) + 0.006f * Random(i, 1, 7)), fLean = w * 0.012f * (Random(i, 2, 7) - 0.4f);
        const float fTop = h * (0.47f + 0.07f * Random(i, 3, 7)), fFoot = h * 0.97f;
        const Color wood = FromHex(0x1D1A18);
        drawing.Stroke({x, fFoot}, {x + fLean, fTop}, 4.4f, 3, wood);
        drawing.Polygon({{x + fLean, fTop - 26}, {x + fLean + 4, fTop - 8}, {x + fLean, fTop + 2}, {x + fLean - 4, fTop - 8}},
                        FromHex(0xC4C6C2));
        if (i == 1 || i == 4) {
            const float y = fTop + 10, fDrop = h * 0.085f, fWidth = w * 0.036f;
            const Color cloth = i == 1 ? FromHex(0x3F5E76) : FromHex(0x8A4526);
            // The third point lies further in than its neighbours and cuts the notch of the flag.
            // The darker strip drawn next is the fold at the shaft.
            drawing.Polygon({{x + fLean, y},
                             {x + fLean + fWidth, y + 6},
                             {x + fLean + fWidth * 0.7f, y + fDrop * 0.5f},
                             {x + fLean + fWidth * 0.92f, y + fDrop},
                             {x + fLean, y + fDrop * 0.86f}},
                            cloth);
            drawing.Polygon({{x + fLean, y},
                             {x + fLean + fWidth * 0.3f, y + 2},
                             {x + fLean + fWidth * 0.2f, y + fDrop * 0.9f},
                             {x + fLean, y + fDrop * 0.86f}},
                            cloth * 0.7f);
        }
    }
}

}

void PaintFord(Paint& picture)
{
    const float w = float(picture.GetWidth()), h = float(picture.GetHeight());
    // Overwrites every pixel, so it must come before the drawing.
    picture.Each({}, [](Color& pixel, float u, float v) { pixel = v < HORIZON ? GetLand(u, v, true) : GetRiver(u, v); });
    Drawing drawing(picture);
    DrawPosts(drawing, w, h);
    DrawNearBank(drawing, w, h);
    DrawSpears(drawing, w, h);
    picture.Shade({}, 0.35f);
    picture.Grain({}, 0.03f, 9);
}
