#include "paint.h"

#include <algorithm>
#include <cmath>

namespace {

float Smooth(float t) { return t * t * (3 - 2 * t); }

float Clamp(float v) { return std::clamp(v, 0.0f, 1.0f); }

}

Color Mix(const Color& a, const Color& b, float fShare)
{
    const float fRest = 1 - fShare;
    return {a.r * fRest + b.r * fShare, a.g * fRest + b.g * fShare, a.b * fRest + b.b * fShare, a.a * fRest + b.a * fShare};
}

Color FromHex(DWORD nRgb) { return {float(nRgb >> 16 & 255) / 255, float(nRgb >> 8 & 255) / 255, float(nRgb & 255) / 255, 1}; }

float Random(int a, int b, int nSeed)
{
    DWORD n = DWORD(a) * 374761393u + DWORD(b) * 668265263u + DWORD(nSeed) * 2246822519u;
    n = (n ^ (n >> 13)) * 1274126177u;
    n = (n ^ (n >> 15)) * 2654435761u;
    return float((n ^ (n >> 16)) & 0xFFFFFF) / 0xFFFFFF;
}

float TilingNoise(float x, float y, int nCells, int nSeed)
{
    const int nColumn = int(std::floor(x)), nRow = int(std::floor(y));
    const float u = Smooth(x - float(nColumn)), v = Smooth(y - float(nRow));
    const auto corner = [=](int i, int j) {
        return Random(((nColumn + i) % nCells + nCells) % nCells, ((nRow + j) % nCells + nCells) % nCells, nSeed);
    };
    const float fTop = corner(0, 0) * (1 - u) + corner(1, 0) * u, fBottom = corner(0, 1) * (1 - u) + corner(1, 1) * u;
    return fTop * (1 - v) + fBottom * v;
}

float TilingClouds(float u, float v, int nCells, int nSeed)
{
    float fSum = 0, fWeight = 0.5f, fTotal = 0;
    for (int nOctave = 0; nOctave < 4; ++nOctave, nCells *= 2, fWeight /= 2) {
        fSum += fWeight * TilingNoise(u * float(nCells), v * float(nCells), nCells, nSeed + nOctave);
        fTotal += fWeight;
    }
    return fSum / fTotal;
}

Paint::Paint(int nWidth, int nHeight, const Color& fill) : m_nWidth(nWidth), m_nHeight(nHeight), m_Pixels(size_t(nWidth) * nHeight, fill) {}

void Paint::Each(const Area& area, const std::function<void(Color& pixel, float u, float v)>& change)
{
    const int nLeft = int(std::lround(area.x0 * float(m_nWidth))), nRight = int(std::lround(area.x1 * float(m_nWidth)));
    const int nTop = int(std::lround(area.y0 * float(m_nHeight))), nBottom = int(std::lround(area.y1 * float(m_nHeight)));
    for (int y = std::max(nTop, 0); y < std::min(nBottom, m_nHeight); ++y)
        for (int x = std::max(nLeft, 0); x < std::min(nRight, m_nWidth); ++x)
            change(At(x, y), (float(x - nLeft) + 0.5f) / float(nRight - nLeft), (float(y - nTop) + 0.5f) / float(nBottom - nTop));
}

void Paint::Fill(const Area& area, const Color& color)
{
    Each(area, [&](Color& pixel, float, float) { pixel = color; });
}

void Paint::Gradient(const Area& area, const Color& top, const Color& bottom)
{
    Each(area, [&](Color& pixel, float, float v) { pixel = Mix(top, bottom, v); });
}

void Paint::Cloud(const Area& area, float fStrength, int nCells, int nSeed)
{
    const float fWidth = area.x1 - area.x0, fHeight = area.y1 - area.y0;
    Each(area, [&](Color& pixel, float u, float v) {
        const float fNoise = TilingClouds(area.x0 + u * fWidth, area.y0 + v * fHeight, nCells, nSeed);
        pixel = pixel * (1 + fStrength * (2 * fNoise - 1));
    });
}

void Paint::Grain(const Area& area, float fStrength, int nSeed)
{
    Each(area,
         [&](Color& pixel, float u, float v) { pixel = pixel * (1 + fStrength * (2 * Random(int(u * 9973), int(v * 9967), nSeed) - 1)); });
}

void Paint::Weave(const Area& area, float fStrength, int nThreads)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float fAcross = std::sin(u * float(nThreads) * 6.2832f), fAlong = std::sin(v * float(nThreads) * 6.2832f);
        pixel = pixel * (1 + fStrength * fAcross * fAlong);
    });
}

void Paint::Rings(const Area& area, float fStrength, int nColumns, int nRows)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float fRow = v * float(nRows), fShift = int(fRow) % 2 ? 0.5f : 0;
        const float x = u * float(nColumns) + fShift, dx = x - std::floor(x) - 0.5f, dy = fRow - std::floor(fRow) - 0.5f;
        const float fRing = std::fabs(std::sqrt(dx * dx + dy * dy) - 0.36f);
        pixel = pixel * (1 + fStrength * (fRing < 0.14f ? 0.6f - dy : -1));
    });
}

void Paint::Planks(const Area& area, float fStrength, int nPlanks, int nSeed)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float x = u * float(nPlanks), fInside = x - std::floor(x);
        const int nPlank = int(x);
        const float fGap = std::min(fInside, 1 - fInside) < 0.05f ? -1.2f : 0;
        const float fTone = Random(nPlank, 1, nSeed) - 0.5f;
        const float fFibre = TilingNoise(fInside * 6 + float(nPlank) * 6, v * 3, 64, nSeed + nPlank) - 0.5f;
        pixel = pixel * std::max(1 + fStrength * (fGap + fTone + fFibre), 0.1f);
    });
}

void Paint::Scratches(const Area& area, float fStrength, int nCount, int nSeed)
{
    const float fWidth = area.x1 - area.x0, fHeight = area.y1 - area.y0;
    for (int i = 0; i < nCount; ++i) {
        const float x = area.x0 + fWidth * Random(i, 0, nSeed), y = area.y0 + fHeight * Random(i, 1, nSeed);
        const float fAngle = 6.2832f * Random(i, 2, nSeed), fLength = (0.05f + 0.15f * Random(i, 3, nSeed)) * std::min(fWidth, fHeight);
        const Color base = At(std::min(int(x * float(m_nWidth)), m_nWidth - 1), std::min(int(y * float(m_nHeight)), m_nHeight - 1));
        Line(x, y, std::clamp(x + fLength * std::cos(fAngle), area.x0, area.x1),
             std::clamp(y + fLength * std::sin(fAngle), area.y0, area.y1), 1.0f / float(m_nWidth),
             base * (1 + fStrength * (i % 2 ? 1.0f : -1.0f)));
    }
}

void Paint::Relief(float fStrength, const std::function<float(float u, float v)>& height)
{
    constexpr float fStep = 1.0f / 256;   // whatever the size, or large pictures would be flat
    Each({}, [&](Color& pixel, float u, float v) {
        const float fSlope = height(u + fStep, v + fStep) - height(u - fStep, v - fStep);
        pixel = pixel * std::clamp(1 + fStrength * fSlope, 0.45f, 1.6f);
    });
}

void Paint::Shade(const Area& area, float fStrength)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float fEdge = std::max(std::fabs(2 * u - 1), std::fabs(2 * v - 1));
        pixel = pixel * (1 - fStrength * fEdge * fEdge * fEdge);
    });
}

void Paint::Ellipse(float x, float y, float rx, float ry, const Color& color, float fSoftness)
{
    Each({x - rx, y - ry, x + rx, y + ry}, [&](Color& pixel, float u, float v) {
        const float dx = 2 * u - 1, dy = 2 * v - 1;
        pixel = Mix(pixel, color, Clamp((1 - std::sqrt(dx * dx + dy * dy)) / std::max(fSoftness, 0.001f)));
    });
}

void Paint::Line(float x0, float y0, float x1, float y1, float fWidth, const Color& color)
{
    const float dx = x1 - x0, dy = y1 - y0, fLengthSq = std::max(dx * dx + dy * dy, 1e-9f);
    const Area area = {std::min(x0, x1) - fWidth, std::min(y0, y1) - fWidth, std::max(x0, x1) + fWidth, std::max(y0, y1) + fWidth};
    const float fAreaWidth = area.x1 - area.x0, fAreaHeight = area.y1 - area.y0, fPixelSize = 1.0f / float(m_nWidth);
    Each(area, [&](Color& pixel, float u, float v) {
        const float px = area.x0 + u * fAreaWidth - x0, py = area.y0 + v * fAreaHeight - y0;
        const float fAlong = Clamp((px * dx + py * dy) / fLengthSq);
        const float fDistance = std::hypot(px - fAlong * dx, py - fAlong * dy);
        pixel = Mix(pixel, color, Clamp((fWidth / 2 - fDistance) / fPixelSize + 0.5f));
    });
}

Paint Paint::GetSmaller() const
{
    Paint small(std::max(m_nWidth / 2, 1), std::max(m_nHeight / 2, 1));
    const int dx = m_nWidth > 1, dy = m_nHeight > 1;
    for (int y = 0; y < small.m_nHeight; ++y)
        for (int x = 0; x < small.m_nWidth; ++x) {
            const int nLeft = x * (dx + 1), nTop = y * (dy + 1);
            const Color upper = Mix(At(nLeft, nTop), At(nLeft + dx, nTop), 0.5f),
                        lower = Mix(At(nLeft, nTop + dy), At(nLeft + dx, nTop + dy), 0.5f);
            small.At(x, y) = Mix(upper, lower, 0.5f);
        }
    return small;
}
