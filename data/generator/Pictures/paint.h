#pragma once
#include <functional>
#include <vector>

#include "wintypes.h"

struct Color
{
    float r = 0, g = 0, b = 0, a = 1;

    Color operator*(float f) const { return {r * f, g * f, b * f, a}; }   // brightness
    Color operator+(const Color& c) const { return {r + c.r, g + c.g, b + c.b, a}; }
};

Color Mix(const Color& a, const Color& b, float fShare);
Color FromHex(DWORD nRgb);   // 0xRRGGBB

/// A part of a picture; 0, 0 is its upper left corner, 1, 1 the lower right one.
struct Area
{
    float x0 = 0, y0 = 0, x1 = 1, y1 = 1;
};

/// A picture, and the few tools that all textures are painted with.
class Paint
{
public:
    Paint(int nWidth, int nHeight, const Color& fill = {1, 1, 1, 1});

    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }
    Color& At(int x, int y) { return m_Pixels[size_t(y) * m_nWidth + x]; }
    const Color& At(int x, int y) const { return m_Pixels[size_t(y) * m_nWidth + x]; }

    /// Calls the function for each pixel with its place in the area, from 0 to 1.
    void Each(const Area& area, const std::function<void(Color& pixel, float u, float v)>& change);

    void Fill(const Area& area, const Color& color);
    void Gradient(const Area& area, const Color& top, const Color& bottom);
    /// Lighter and darker clouds; cells across the whole picture, so that it tiles.
    void Cloud(const Area& area, float fStrength, int nCells, int nSeed);
    void Grain(const Area& area, float fStrength, int nSeed);
    void Weave(const Area& area, float fStrength, int nThreads);
    void Rings(const Area& area, float fStrength, int nColumns, int nRows);   // mail
    void Planks(const Area& area, float fStrength, int nPlanks, int nSeed);   // upright boards
    void Scratches(const Area& area, float fStrength, int nCount, int nSeed);
    /// Light from the upper left on a surface of that height, of about 0 to 1, over the whole picture.
    void Relief(float fStrength, const std::function<float(float u, float v)>& height);
    void Shade(const Area& area, float fStrength);   // darker towards the edges
    void Ellipse(float x, float y, float rx, float ry, const Color& color, float fSoftness = 0.1f);
    void Line(float x0, float y0, float x1, float y1, float fWidth, const Color& color);

    /// Half the size in each direction, at least 1.
    Paint GetSmaller() const;

private:
    int m_nWidth;
    int m_nHeight;
    std::vector<Color> m_Pixels;
};

/// Smooth noise from 0 to 1 that repeats after that many cells.
float TilingNoise(float x, float y, int nCells, int nSeed);
/// Several octaves of it.
float TilingClouds(float u, float v, int nCells, int nSeed);
/// The same number from 0 to 1 for the same values.
float Random(int a, int b, int nSeed);
