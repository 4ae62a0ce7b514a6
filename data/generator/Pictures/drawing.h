#pragma once
#include <vector>

#include "paint.h"

/// Shapes with soft edges, measured in pixels, for pictures that may be seen through.
class Drawing
{
public:
    struct Point
    {
        float x, y;
    };

    explicit Drawing(Paint& picture) : m_Picture(picture) {}

    /// Lays a colour over each pixel.
    void Each(const std::function<Color(float x, float y)>& shade);

    void Disc(float x, float y, float fRadius, const Color& color) { Oval(x, y, fRadius, fRadius, color); }
    void Oval(float x, float y, float rx, float ry, const Color& color);
    void Ring(float x, float y, float fRadius, float fWidth, const Color& color);
    /// A line from one width to another.
    void Stroke(Point from, Point to, float fWidthFrom, float fWidthTo, const Color& color);
    /// A line through the points.
    void Path(const std::vector<Point>& points, float fWidth, const Color& color);
    void Box(float fLeft, float fTop, float fRight, float fBottom, float fCorner, const Color& color);
    void Polygon(const std::vector<Point>& corners, const Color& color);

    /// Lays one colour over another one; both may be seen through.
    static void Over(Color& below, const Color& above);

private:
    /// Fills where the distance is below 0, within the bounds.
    template <class Distance>
    void Fill(Point low, Point high, const Color& color, Distance distance);

    Paint& m_Picture;
};
