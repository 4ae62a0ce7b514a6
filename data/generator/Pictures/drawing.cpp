/*
 * Draws shapes with soft edges into a picture. A shape gives Fill its bounds and a function for
 * the signed distance from its outline, negative inside; Fill turns that distance into the cover
 * of each pixel and Over lays the colour on what is there. Coordinates are in pixels, and pixels
 * are measured at their centres, hence the added 0.5.
 */
#include "drawing.h"

#include <algorithm>
#include <cmath>

namespace {

using Point = Drawing::Point;

/// Distance of a point from the line between two others; at receives the place along it, from 0 to 1.
float DistanceToLine(Point p, Point from, Point to, float* at = nullptr)
{
    // This is the squared length. Its lower limit avoids a division by 0 when both points
    // coincide, and clamping t gives lines round ends.
    const float dx = to.x - from.x, dy = to.y - from.y, fLength = std::max(dx * dx + dy * dy, 0.001f);
    const float t = std::clamp(((p.x - from.x) * dx + (p.y - from.y) * dy) / fLength, 0.0f, 1.0f);
    if (at)
        *at = t;
    return std::hypot(p.x - from.x - t * dx, p.y - from.y - t * dy);
}

}

void Drawing::Over(Color& below, const Color& above)
{
    const float fAlpha = above.a + below.a * (1 - above.a);
    // Two fully transparent colours would lead to a division by 0; the lower one then stays.
    if (fAlpha <= 0)
        return;
    // Weighted by the upper colour's part in the joint alpha: 0.5 over 0.5 gives 0.75, and the
    // upper colour counts for two thirds.
    below = Mix(below, above, above.a / fAlpha);
    below.a = fAlpha;
}

void Drawing::Each(const std::function<Color(float x, float y)>& shade)
{
    for (int y = 0; y < m_Picture.GetHeight(); ++y)
        for (int x = 0; x < m_Picture.GetWidth(); ++x)
            Over(m_Picture.At(x, y), shade(float(x) + 0.5f, float(y) + 0.5f));
}

template <class Distance>
void Drawing::Fill(Point low, Point high, const Color& color, Distance distance)
{
    // A pixel of margin leaves room for the soft edge, and the picture's borders cut the rest. The
    // right and bottom limits are exclusive: from 3.7 to 9.2 covers columns 2 to 10.
    const int nLeft = std::max(int(low.x) - 1, 0), nRight = std::min(int(high.x) + 2, m_Picture.GetWidth());
    const int nTop = std::max(int(low.y) - 1, 0), nBottom = std::min(int(high.y) + 2, m_Picture.GetHeight());
    for (int y = nTop; y < nBottom; ++y)
        for (int x = nLeft; x < nRight; ++x) {
            Color shade = color;
            // The edge fades over one pixel: full cover from -0.5 inwards, half on the outline,
            // none from 0.5 outwards.
            shade.a *= std::clamp(0.5f - distance(Point{float(x) + 0.5f, float(y) + 0.5f}), 0.0f, 1.0f);
            Over(m_Picture.At(x, y), shade);
        }
}

// Exact for a circle, an estimate for other ovals: with radii 10 and 5, a point 1 beyond the long
// end counts as 0.5 away. Neither radius may be 0.
void Drawing::Oval(float x, float y, float rx, float ry, const Color& color)
{
    Fill({x - rx, y - ry}, {x + rx, y + ry}, color,
         [=](Point p) { return (std::hypot((p.x - x) / rx, (p.y - y) / ry) - 1) * std::min(rx, ry); });
}

// The radius runs to the middle of the line: radius 10 and width 4 cover 8 to 12.
void Drawing::Ring(float x, float y, float fRadius, float fWidth, const Color& color)
{
    const float fOutside = fRadius + fWidth;
    Fill({x - fOutside, y - fOutside}, {x + fOutside, y + fOutside}, color,
         [=](Point p) { return std::fabs(std::hypot(p.x - x, p.y - y) - fRadius) - fWidth / 2; });
}

void Drawing::Stroke(Point from, Point to, float fWidthFrom, float fWidthTo, const Color& color)
{
    const float fReach = std::max(fWidthFrom, fWidthTo) / 2 + 1;
    Fill({std::min(from.x, to.x) - fReach, std::min(from.y, to.y) - fReach},
         {std::max(from.x, to.x) + fReach, std::max(from.y, to.y) + fReach}, color, [=](Point p) {
             float at;
             const float fDistance = DistanceToLine(p, from, to, &at);
             // The width follows the place along the line: from 2 to 6, it is 4 halfway, so 2 to
             // each side.
             return fDistance - (fWidthFrom + at * (fWidthTo - fWidthFrom)) / 2;
         });
}

// Needs at least one point; a single one draws nothing. The nearest segment is found before any
// colour is laid, so a transparent line does not get darker where its segments meet.
void Drawing::Path(const std::vector<Point>& points, float fWidth, const Color& color)
{
    Point low = points[0], high = points[0];
    for (const Point& p : points) {
        low = {std::min(low.x, p.x - fWidth), std::min(low.y, p.y - fWidth)};
        high = {std::max(high.x, p.x + fWidth), std::max(high.y, p.y + fWidth)};
    }
    Fill(low, high, color, [&](Point p) {
        float fDistance = 1e9f;
        for (size_t i = 1; i < points.size(); ++i)
            fDistance = std::min(fDistance, DistanceToLine(p, points[i - 1], points[i]));
        return fDistance - fWidth / 2;
    });
}

void Drawing::Box(float fLeft, float fTop, float fRight, float fBottom, float fCorner, const Color& color)
{
    const float x = (fLeft + fRight) / 2, y = (fTop + fBottom) / 2, w = (fRight - fLeft) / 2 - fCorner, h = (fBottom - fTop) / 2 - fCorner;
    Fill({fLeft, fTop}, {fRight, fBottom}, color, [=](Point p) {
        const float dx = std::fabs(p.x - x) - w, dy = std::fabs(p.y - y) - h;
        // The first part measures outside the inner box, the second inside it; taking off the
        // corner radius rounds the corners. For 20 x 10 with corner 2, the centre gives -3 - 2 =
        // -5, the distance to the nearest long side.
        return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - fCorner;
    });
}

void Drawing::Polygon(const std::vector<Point>& corners, const Color& color)
{
    Point low = corners[0], high = corners[0];
    for (const Point& p : corners) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    Fill(low, high, color, [&](Point p) {
        float fDistance = 1e9f;
        bool bInside = false;
        for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
            const Point &a = corners[i], &b = corners[j];
            fDistance = std::min(fDistance, DistanceToLine(p, a, b));
            // Each edge crossed to the right of the point flips the state. Comparing with > on
            // both ends skips level edges, so the division never meets 0, and counts a shared
            // corner consistently.
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
                bInside = !bInside;
        }
        return bInside ? -fDistance : fDistance;
    });
}
