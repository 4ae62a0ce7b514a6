#include "paint.h"

#include <algorithm>
#include <cmath>

namespace {

float Smooth(float t) { return t * t * (3 - 2 * t); }

float Clamp(float v) { return std::clamp(v, 0.0f, 1.0f); }

}

Color Mix(const Color& a, const Color& b, float share)
{
    const float rest = 1 - share;
    return {a.r * rest + b.r * share, a.g * rest + b.g * share, a.b * rest + b.b * share, a.a * rest + b.a * share};
}

Color FromHex(DWORD rgb) { return {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, 1}; }

float Random(int a, int b, int seed)
{
    DWORD n = DWORD(a) * 374761393u + DWORD(b) * 668265263u + DWORD(seed) * 2246822519u;
    n = (n ^ (n >> 13)) * 1274126177u;
    n = (n ^ (n >> 15)) * 2654435761u;
    return float((n ^ (n >> 16)) & 0xFFFFFF) / 0xFFFFFF;
}

float TilingNoise(float x, float y, int cells, int seed)
{
    const int column = int(std::floor(x)), row = int(std::floor(y));
    const float u = Smooth(x - float(column)), v = Smooth(y - float(row));
    const auto corner = [=](int i, int j) {
        return Random(((column + i) % cells + cells) % cells, ((row + j) % cells + cells) % cells, seed);
    };
    const float top = corner(0, 0) * (1 - u) + corner(1, 0) * u, bottom = corner(0, 1) * (1 - u) + corner(1, 1) * u;
    return top * (1 - v) + bottom * v;
}

float TilingClouds(float u, float v, int cells, int seed)
{
    float sum = 0, weight = 0.5f, total = 0;
    for (int octave = 0; octave < 4; octave++, cells *= 2, weight /= 2) {
        sum += weight * TilingNoise(u * float(cells), v * float(cells), cells, seed + octave);
        total += weight;
    }
    return sum / total;
}

Paint::Paint(int width, int height, const Color& fill) : m_nWidth(width), m_nHeight(height), m_Pixels(size_t(width) * height, fill) {}

void Paint::Each(const Area& area, const std::function<void(Color& pixel, float u, float v)>& change)
{
    const int left = int(std::lround(area.x0 * float(m_nWidth))), right = int(std::lround(area.x1 * float(m_nWidth)));
    const int top = int(std::lround(area.y0 * float(m_nHeight))), bottom = int(std::lround(area.y1 * float(m_nHeight)));
    for (int y = std::max(top, 0); y < std::min(bottom, m_nHeight); y++)
        for (int x = std::max(left, 0); x < std::min(right, m_nWidth); x++)
            change(At(x, y), (float(x - left) + 0.5f) / float(right - left), (float(y - top) + 0.5f) / float(bottom - top));
}

void Paint::Fill(const Area& area, const Color& color)
{
    Each(area, [&](Color& pixel, float, float) { pixel = color; });
}

void Paint::Gradient(const Area& area, const Color& top, const Color& bottom)
{
    Each(area, [&](Color& pixel, float, float v) { pixel = Mix(top, bottom, v); });
}

void Paint::Cloud(const Area& area, float strength, int cells, int seed)
{
    const float width = area.x1 - area.x0, height = area.y1 - area.y0;
    Each(area, [&](Color& pixel, float u, float v) {
        const float noise = TilingClouds(area.x0 + u * width, area.y0 + v * height, cells, seed);
        pixel = pixel * (1 + strength * (2 * noise - 1));
    });
}

void Paint::Grain(const Area& area, float strength, int seed)
{
    Each(area,
         [&](Color& pixel, float u, float v) { pixel = pixel * (1 + strength * (2 * Random(int(u * 9973), int(v * 9967), seed) - 1)); });
}

void Paint::Weave(const Area& area, float strength, int threads)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float across = std::sin(u * float(threads) * 6.2832f), along = std::sin(v * float(threads) * 6.2832f);
        pixel = pixel * (1 + strength * across * along);
    });
}

void Paint::Rings(const Area& area, float strength, int columns, int rows)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float row = v * float(rows), shift = int(row) % 2 ? 0.5f : 0;
        const float x = u * float(columns) + shift, dx = x - std::floor(x) - 0.5f, dy = row - std::floor(row) - 0.5f;
        const float ring = std::fabs(std::sqrt(dx * dx + dy * dy) - 0.36f);
        pixel = pixel * (1 + strength * (ring < 0.14f ? 0.6f - dy : -1));
    });
}

void Paint::Planks(const Area& area, float strength, int planks, int seed)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float x = u * float(planks), inside = x - std::floor(x);
        const int plank = int(x);
        const float gap = std::min(inside, 1 - inside) < 0.05f ? -1.2f : 0;
        const float tone = Random(plank, 1, seed) - 0.5f;
        const float fibre = TilingNoise(inside * 6 + float(plank) * 6, v * 3, 64, seed + plank) - 0.5f;
        pixel = pixel * std::max(1 + strength * (gap + tone + fibre), 0.1f);
    });
}

void Paint::Scratches(const Area& area, float strength, int count, int seed)
{
    const float width = area.x1 - area.x0, height = area.y1 - area.y0;
    for (int i = 0; i < count; i++) {
        const float x = area.x0 + width * Random(i, 0, seed), y = area.y0 + height * Random(i, 1, seed);
        const float angle = 6.2832f * Random(i, 2, seed), length = (0.05f + 0.15f * Random(i, 3, seed)) * std::min(width, height);
        const Color base = At(std::min(int(x * float(m_nWidth)), m_nWidth - 1), std::min(int(y * float(m_nHeight)), m_nHeight - 1));
        Line(x, y, std::clamp(x + length * std::cos(angle), area.x0, area.x1), std::clamp(y + length * std::sin(angle), area.y0, area.y1),
             1.0f / float(m_nWidth), base * (1 + strength * (i % 2 ? 1.0f : -1.0f)));
    }
}

void Paint::Relief(float strength, const std::function<float(float u, float v)>& height)
{
    const float step = 1.0f / float(m_nWidth);
    Each({}, [&](Color& pixel, float u, float v) {
        const float slope = height(u + step, v + step) - height(u - step, v - step);
        pixel = pixel * std::clamp(1 + strength * slope, 0.45f, 1.6f);
    });
}

void Paint::Shade(const Area& area, float strength)
{
    Each(area, [&](Color& pixel, float u, float v) {
        const float edge = std::max(std::fabs(2 * u - 1), std::fabs(2 * v - 1));
        pixel = pixel * (1 - strength * edge * edge * edge);
    });
}

void Paint::Ellipse(float x, float y, float rx, float ry, const Color& color, float softness)
{
    Each({x - rx, y - ry, x + rx, y + ry}, [&](Color& pixel, float u, float v) {
        const float dx = 2 * u - 1, dy = 2 * v - 1;
        pixel = Mix(pixel, color, Clamp((1 - std::sqrt(dx * dx + dy * dy)) / std::max(softness, 0.001f)));
    });
}

void Paint::Line(float x0, float y0, float x1, float y1, float width, const Color& color)
{
    const float dx = x1 - x0, dy = y1 - y0, lengthSq = std::max(dx * dx + dy * dy, 1e-9f);
    const Area area = {std::min(x0, x1) - width, std::min(y0, y1) - width, std::max(x0, x1) + width, std::max(y0, y1) + width};
    const float areaWidth = area.x1 - area.x0, areaHeight = area.y1 - area.y0, pixelSize = 1.0f / float(m_nWidth);
    Each(area, [&](Color& pixel, float u, float v) {
        const float px = area.x0 + u * areaWidth - x0, py = area.y0 + v * areaHeight - y0;
        const float along = Clamp((px * dx + py * dy) / lengthSq);
        const float distance = std::hypot(px - along * dx, py - along * dy);
        pixel = Mix(pixel, color, Clamp((width / 2 - distance) / pixelSize + 0.5f));
    });
}

Paint Paint::GetSmaller() const
{
    Paint small(std::max(m_nWidth / 2, 1), std::max(m_nHeight / 2, 1));
    const int dx = m_nWidth > 1, dy = m_nHeight > 1;
    for (int y = 0; y < small.m_nHeight; y++)
        for (int x = 0; x < small.m_nWidth; x++) {
            const int left = x * (dx + 1), top = y * (dy + 1);
            const Color upper = Mix(At(left, top), At(left + dx, top), 0.5f),
                        lower = Mix(At(left, top + dy), At(left + dx, top + dy), 0.5f);
            small.At(x, y) = Mix(upper, lower, 0.5f);
        }
    return small;
}
