#include "drawing.h"

#include <algorithm>
#include <cmath>

namespace {

using Point = Drawing::Point;

/// Distance of a point from the line between two others; at receives the place along it, from 0 to 1.
float DistanceToLine(Point p, Point from, Point to, float* at = nullptr)
{
    const float dx = to.x - from.x, dy = to.y - from.y, length = std::max(dx * dx + dy * dy, 0.001f);
    const float t = std::clamp(((p.x - from.x) * dx + (p.y - from.y) * dy) / length, 0.0f, 1.0f);
    if (at)
        *at = t;
    return std::hypot(p.x - from.x - t * dx, p.y - from.y - t * dy);
}

}

void Drawing::Over(Color& below, const Color& above)
{
    const float alpha = above.a + below.a * (1 - above.a);
    if (alpha <= 0)
        return;
    below = Mix(below, above, above.a / alpha);
    below.a = alpha;
}

void Drawing::Each(const std::function<Color(float x, float y)>& shade)
{
    for (int y = 0; y < m_Picture.GetHeight(); y++)
        for (int x = 0; x < m_Picture.GetWidth(); x++)
            Over(m_Picture.At(x, y), shade(float(x) + 0.5f, float(y) + 0.5f));
}

template <class Distance>
void Drawing::Fill(Point low, Point high, const Color& color, Distance distance)
{
    const int left = std::max(int(low.x) - 1, 0), right = std::min(int(high.x) + 2, m_Picture.GetWidth());
    const int top = std::max(int(low.y) - 1, 0), bottom = std::min(int(high.y) + 2, m_Picture.GetHeight());
    for (int y = top; y < bottom; y++)
        for (int x = left; x < right; x++) {
            Color shade = color;
            shade.a *= std::clamp(0.5f - distance(Point{float(x) + 0.5f, float(y) + 0.5f}), 0.0f, 1.0f);
            Over(m_Picture.At(x, y), shade);
        }
}

void Drawing::Oval(float x, float y, float rx, float ry, const Color& color)
{
    Fill({x - rx, y - ry}, {x + rx, y + ry}, color,
         [=](Point p) { return (std::hypot((p.x - x) / rx, (p.y - y) / ry) - 1) * std::min(rx, ry); });
}

void Drawing::Ring(float x, float y, float radius, float width, const Color& color)
{
    const float outside = radius + width;
    Fill({x - outside, y - outside}, {x + outside, y + outside}, color,
         [=](Point p) { return std::fabs(std::hypot(p.x - x, p.y - y) - radius) - width / 2; });
}

void Drawing::Stroke(Point from, Point to, float widthFrom, float widthTo, const Color& color)
{
    const float reach = std::max(widthFrom, widthTo) / 2 + 1;
    Fill({std::min(from.x, to.x) - reach, std::min(from.y, to.y) - reach}, {std::max(from.x, to.x) + reach, std::max(from.y, to.y) + reach},
         color, [=](Point p) {
             float at;
             const float distance = DistanceToLine(p, from, to, &at);
             return distance - (widthFrom + at * (widthTo - widthFrom)) / 2;
         });
}

void Drawing::Path(const std::vector<Point>& points, float width, const Color& color)
{
    Point low = points[0], high = points[0];
    for (const Point& p : points) {
        low = {std::min(low.x, p.x - width), std::min(low.y, p.y - width)};
        high = {std::max(high.x, p.x + width), std::max(high.y, p.y + width)};
    }
    Fill(low, high, color, [&](Point p) {
        float distance = 1e9f;
        for (size_t i = 1; i < points.size(); i++)
            distance = std::min(distance, DistanceToLine(p, points[i - 1], points[i]));
        return distance - width / 2;
    });
}

void Drawing::Box(float left, float top, float right, float bottom, float corner, const Color& color)
{
    const float x = (left + right) / 2, y = (top + bottom) / 2, w = (right - left) / 2 - corner, h = (bottom - top) / 2 - corner;
    Fill({left, top}, {right, bottom}, color, [=](Point p) {
        const float dx = std::fabs(p.x - x) - w, dy = std::fabs(p.y - y) - h;
        return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - corner;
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
        float distance = 1e9f;
        bool inside = false;
        for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
            const Point &a = corners[i], &b = corners[j];
            distance = std::min(distance, DistanceToLine(p, a, b));
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
                inside = !inside;
        }
        return inside ? -distance : distance;
    });
}
