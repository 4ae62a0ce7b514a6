#include "ddsfile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace {

struct Header
{
    DWORD nMagic = 0x20534444;   // "DDS "
    DWORD nSize = 124;
    DWORD nFlags = 0x1007;   // caps, height, width, format
    DWORD nHeight = 0, nWidth = 0, nPitch = 0, nDepth = 0, nMips = 1;
    DWORD nReserved[11] = {};
    DWORD nFormatSize = 32, nFormatFlags = 0, nFourCC = 0, nBits = 0, nMasks[4] = {};
    DWORD nCaps = 0x1000, nCaps2 = 0, nCaps3 = 0, nCaps4 = 0, nReserved2 = 0;
};
static_assert(sizeof(Header) == 128);

DWORD FourCC(const char* text)
{
    DWORD code;
    memcpy(&code, text, 4);
    return code;
}

int ToByte(float value) { return std::clamp(int(std::lround(value * 255)), 0, 255); }

using Block = std::array<Color, 16>;

WORD To565(const Color& c)
{
    const auto part = [](float value, int steps) { return std::clamp(int(std::lround(value * float(steps))), 0, steps); };
    return WORD(part(c.r, 31) << 11 | part(c.g, 63) << 5 | part(c.b, 31));
}

Color From565(WORD c) { return {float(c >> 11) / 31, float(c >> 5 & 63) / 63, float(c & 31) / 31, 1}; }

float Distance(const Color& a, const Color& b)
{
    const float r = a.r - b.r, g = a.g - b.g, bl = a.b - b.b;
    return r * r + g * g + bl * bl;
}

void PutWord(std::vector<BYTE>& out, DWORD value, int bytes)
{
    for (int i = 0; i < bytes; i++)
        out.push_back(BYTE(value >> 8 * i));
}

/// Two end colours on the main axis of the block, and for each pixel the nearest of the four steps between them.
void PackColors(std::vector<BYTE>& out, const Block& block)
{
    Color mean{0, 0, 0, 1};
    for (const Color& c : block)
        mean = mean + c * (1.0f / 16);
    float axis[3] = {1, 1, 1};
    for (int round = 0; round < 4; round++) {
        float next[3] = {};
        for (const Color& c : block) {
            const float d[3] = {c.r - mean.r, c.g - mean.g, c.b - mean.b};
            const float along = d[0] * axis[0] + d[1] * axis[1] + d[2] * axis[2];
            for (int i = 0; i < 3; i++)
                next[i] += along * d[i];
        }
        const float length = std::sqrt(next[0] * next[0] + next[1] * next[1] + next[2] * next[2]);
        for (int i = 0; i < 3 && length > 1e-9f; i++)
            axis[i] = next[i] / length;
    }
    float low = 0, high = 0;
    for (const Color& c : block) {
        const float along = (c.r - mean.r) * axis[0] + (c.g - mean.g) * axis[1] + (c.b - mean.b) * axis[2];
        low = std::min(low, along);
        high = std::max(high, along);
    }
    const auto onAxis = [&](float t) { return Color{mean.r + t * axis[0], mean.g + t * axis[1], mean.b + t * axis[2], 1}; };
    WORD first = To565(onAxis(high)), second = To565(onAxis(low));
    if (first < second)
        std::swap(first, second);
    const Color a = From565(first), b = From565(second);
    const Color steps[4] = {a, b, Mix(a, b, 1.0f / 3), Mix(a, b, 2.0f / 3)};
    DWORD choices = 0;
    for (int i = 0; i < 16 && first != second; i++) {
        int best = 0;
        for (int step = 1; step < 4; step++)
            if (Distance(block[i], steps[step]) < Distance(block[i], steps[best]))
                best = step;
        choices |= DWORD(best) << 2 * i;
    }
    PutWord(out, first, 2);
    PutWord(out, second, 2);
    PutWord(out, choices, 4);
}

void PackSharpAlpha(std::vector<BYTE>& out, const Block& block)
{
    for (int i = 0; i < 16; i += 2)
        out.push_back(BYTE((ToByte(block[i].a) + 8) / 17 | (ToByte(block[i + 1].a) + 8) / 17 << 4));
}

void PackSoftAlpha(std::vector<BYTE>& out, const Block& block)
{
    int low = 255, high = 0;
    for (const Color& c : block) {
        low = std::min(low, ToByte(c.a));
        high = std::max(high, ToByte(c.a));
    }
    out.push_back(BYTE(high));
    out.push_back(BYTE(low));
    unsigned long long choices = 0;
    for (int i = 0; i < 16 && high > low; i++) {
        const int step = (7 * (high - ToByte(block[i].a)) + (high - low) / 2) / (high - low);   // 0: high, 7: low
        choices |= (unsigned long long)(step == 0 ? 0 : step == 7 ? 1 : step + 1) << 3 * i;
    }
    for (int i = 0; i < 6; i++)
        out.push_back(BYTE(choices >> 8 * i));
}

void PackLevel(std::vector<BYTE>& out, const Paint& picture, Format format)
{
    const int width = picture.GetWidth(), height = picture.GetHeight();
    if (format == Format::Argb || format == Format::Signed) {
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                const Color& c = picture.At(x, y);
                const auto toSigned = [](float value) { return BYTE(std::clamp(int(std::lround(value * 127)), -127, 127)); };
                if (format == Format::Argb)
                    out.insert(out.end(), {BYTE(ToByte(c.b)), BYTE(ToByte(c.g)), BYTE(ToByte(c.r)), BYTE(ToByte(c.a))});
                else
                    out.insert(out.end(), {toSigned(c.r), toSigned(c.g)});
            }
        return;
    }
    for (int top = 0; top < height; top += 4)
        for (int left = 0; left < width; left += 4) {
            Block block;
            for (int i = 0; i < 16; i++)
                block[i] = picture.At(std::min(left + i % 4, width - 1), std::min(top + i / 4, height - 1));
            if (format == Format::Dxt3)
                PackSharpAlpha(out, block);
            if (format == Format::Dxt5)
                PackSoftAlpha(out, block);
            PackColors(out, block);
        }
}

Header MakeHeader(const Paint& picture, Format format)
{
    Header header;
    header.nWidth = picture.GetWidth();
    header.nHeight = picture.GetHeight();
    switch (format) {
    case Format::Argb:
        header.nFormatFlags = 0x41;   // colours with alpha
        header.nBits = 32;
        header.nMasks[0] = 0x00FF0000;
        header.nMasks[1] = 0x0000FF00;
        header.nMasks[2] = 0x000000FF;
        header.nMasks[3] = 0xFF000000;
        break;
    case Format::Signed:
        header.nFormatFlags = 0x80000;   // two signed numbers
        header.nBits = 16;
        header.nMasks[0] = 0x00FF;
        header.nMasks[1] = 0xFF00;
        break;
    default:
        header.nFormatFlags = 4;   // named by four letters
        header.nFourCC = FourCC(format == Format::Dxt1 ? "DXT1" : format == Format::Dxt3 ? "DXT3" : "DXT5");
    }
    return header;
}

std::vector<BYTE> Begin(Header header, int mips)
{
    header.nMips = mips;
    if (mips > 1) {
        header.nFlags |= 0x20000;
        header.nCaps |= 0x400008;
    }
    std::vector<BYTE> out(sizeof header);
    memcpy(out.data(), &header, sizeof header);
    return out;
}

/// The picture and its smaller copies down to 1 x 1.
std::vector<Paint> GetLevels(const Paint& picture)
{
    std::vector<Paint> levels{picture};
    while (levels.back().GetWidth() > 1 || levels.back().GetHeight() > 1)
        levels.push_back(levels.back().GetSmaller());
    return levels;
}

}

std::vector<BYTE> MakeDds(const Paint& picture, Format format, bool mips)
{
    const std::vector<Paint> levels = mips ? GetLevels(picture) : std::vector<Paint>{picture};
    std::vector<BYTE> out = Begin(MakeHeader(picture, format), int(levels.size()));
    for (const Paint& level : levels)
        PackLevel(out, level, format);
    return out;
}

std::vector<BYTE> MakeCubeDds(const std::vector<Paint>& faces, Format format)
{
    Header header = MakeHeader(faces[0], format);
    header.nCaps |= 8;
    header.nCaps2 = 0xFE00;   // a cube with all its faces
    std::vector<BYTE> out = Begin(header, int(GetLevels(faces[0]).size()));
    for (const Paint& face : faces)
        for (const Paint& level : GetLevels(face))
            PackLevel(out, level, format);
    return out;
}

std::vector<BYTE> MakeVolumeDds(const std::vector<Paint>& slices, Format format)
{
    Header header = MakeHeader(slices[0], format);
    header.nFlags |= 0x800000;
    header.nDepth = DWORD(slices.size());
    header.nCaps |= 8;
    header.nCaps2 = 0x200000;
    std::vector<BYTE> out = Begin(header, 1);
    for (const Paint& slice : slices)
        PackLevel(out, slice, format);
    return out;
}
