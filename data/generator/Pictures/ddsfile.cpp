/*
 * Turns pictures into the bytes of DDS textures, plain, cube or volume. Each of the three public
 * functions fills a header, lets Begin write it out and then appends the pixel data through
 * PackLevel, level by level. PackLevel writes pixels directly for the unpacked formats and
 * otherwise cuts the picture into blocks of 4 x 4, each with optional alpha followed by colours.
 * The order of the appended bytes is the file's layout, so the loops must not be rearranged.
 */
#include "ddsfile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

namespace {

// Copied byte for byte into the file, so order and size of the fields are fixed. nSize leaves out
// the four bytes of nMagic: 128 - 4 = 124.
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

DWORD FourCC(const char* szText)
{
    DWORD nCode;
    memcpy(&nCode, szText, 4);
    return nCode;
}

// Rounds, and clamps what lies outside 0 to 1: 0.5 becomes 128.
int ToByte(float fValue) { return std::clamp(int(std::lround(fValue * 255)), 0, 255); }

using Block = std::array<Color, 16>;

// Five bits of red, six of green, five of blue. Red 1, green 0.5, blue 0 gives 31, 32 and 0, which
// is 0xFC00.
WORD To565(const Color& c)
{
    const auto part = [](float fValue, int nSteps) { return std::clamp(int(std::lround(fValue * float(nSteps))), 0, nSteps); };
    return WORD(part(c.r, 31) << 11 | part(c.g, 63) << 5 | part(c.b, 31));
}

Color From565(WORD c) { return {float(c >> 11) / 31, float(c >> 5 & 63) / 63, float(c & 31) / 31, 1}; }

float Distance(const Color& a, const Color& b)
{
    const float r = a.r - b.r, g = a.g - b.g, bl = a.b - b.b;
    return r * r + g * g + bl * bl;
}

// Lowest byte first: 0x1234 in two bytes is written as 34 12.
void PutWord(std::vector<BYTE>& out, DWORD nValue, int nBytes)
{
    for (int i = 0; i < nBytes; ++i)
        out.push_back(BYTE(nValue >> 8 * i));
}

/// Two end colours on the main axis of the block, and for each pixel the nearest of the four steps between them.
void PackColors(std::vector<BYTE>& out, const Block& block)
{
    Color mean{0, 0, 0, 1};
    for (const Color& c : block)
        mean = mean + c * (1.0f / 16);
    // Starts from the grey diagonal. Each round multiplies the axis by the covariance of the
    // colours, without building the matrix, and so draws it towards the direction of greatest
    // spread.
    float axis[3] = {1, 1, 1};
    for (int nRound = 0; nRound < 4; ++nRound) {
        float next[3] = {};
        for (const Color& c : block) {
            const float d[3] = {c.r - mean.r, c.g - mean.g, c.b - mean.b};
            const float fAlong = d[0] * axis[0] + d[1] * axis[1] + d[2] * axis[2];
            for (int i = 0; i < 3; ++i)
                next[i] += fAlong * d[i];
        }
        const float fLength = std::sqrt(next[0] * next[0] + next[1] * next[1] + next[2] * next[2]);
        // In a block of one colour nothing is left to normalize; the axis then stays as it was
        // instead of being divided by 0.
        for (int i = 0; i < 3 && fLength > 1e-9f; ++i)
            axis[i] = next[i] / fLength;
    }
    float fLow = 0, fHigh = 0;
    for (const Color& c : block) {
        const float fAlong = (c.r - mean.r) * axis[0] + (c.g - mean.g) * axis[1] + (c.b - mean.b) * axis[2];
        fLow = std::min(fLow, fAlong);
        fHigh = std::max(fHigh, fAlong);
    }
    const auto onAxis = [&](float t) { return Color{mean.r + t * axis[0], mean.g + t * axis[1], mean.b + t * axis[2], 1}; };
    WORD nFirst = To565(onAxis(fHigh)), nSecond = To565(onAxis(fLow));
    // In Dxt1 the order of the two ends selects the mode: only with the first one greater are
    // there four opaque steps. Otherwise the fourth code would mean transparent black.
    if (nFirst < nSecond)
        std::swap(nFirst, nSecond);
    const Color a = From565(nFirst), b = From565(nSecond);
    // The position in this array is the code in the file: both ends first, then the steps at one
    // and two thirds.
    const Color steps[4] = {a, b, Mix(a, b, 1.0f / 3), Mix(a, b, 2.0f / 3)};
    DWORD nChoices = 0;
    // With equal ends all codes stay 0, the first colour, which is right in either mode.
    for (int i = 0; i < 16 && nFirst != nSecond; ++i) {
        int nBest = 0;
        for (int nStep = 1; nStep < 4; ++nStep)
            if (Distance(block[i], steps[nStep]) < Distance(block[i], steps[nBest]))
                nBest = nStep;
        // Two bits per pixel, the first pixel lowest: code 3 for pixel 5 sets bits 10 and 11.
        nChoices |= DWORD(nBest) << 2 * i;
    }
    PutWord(out, nFirst, 2);
    PutWord(out, nSecond, 2);
    PutWord(out, nChoices, 4);
}

// Four bits per pixel, the earlier pixel in the lower half of the byte. A step is worth 17, and
// adding 8 rounds to the nearest: 128 becomes 136 / 17 = 8, and 255 becomes 15.
void PackSharpAlpha(std::vector<BYTE>& out, const Block& block)
{
    for (int i = 0; i < 16; i += 2)
        out.push_back(BYTE((ToByte(block[i].a) + 8) / 17 | (ToByte(block[i + 1].a) + 8) / 17 << 4));
}

void PackSoftAlpha(std::vector<BYTE>& out, const Block& block)
{
    int nLow = 255, nHigh = 0;
    for (const Color& c : block) {
        nLow = std::min(nLow, ToByte(c.a));
        nHigh = std::max(nHigh, ToByte(c.a));
    }
    // The greater value goes first, which selects eight evenly spaced steps. If both are equal,
    // the loop is skipped, which avoids a division by 0 and leaves every pixel at code 0.
    out.push_back(BYTE(nHigh));
    out.push_back(BYTE(nLow));
    unsigned long long nChoices = 0;
    for (int i = 0; i < 16 && nHigh > nLow; ++i) {
        // Rounded to the nearest seventh. With 200 and 60 as ends, alpha 100 gives (700 + 70) /
        // 140 = 5. The ends have codes 0 and 1, so the steps between are shifted by one and 5 is
        // stored as 6.
        const int nStep = (7 * (nHigh - ToByte(block[i].a)) + (nHigh - nLow) / 2) / (nHigh - nLow);   // 0: high, 7: low
        nChoices |= (unsigned long long)(nStep == 0 ? 0 : nStep == 7 ? 1 : nStep + 1) << 3 * i;
    }
    for (int i = 0; i < 6; ++i)
        out.push_back(BYTE(nChoices >> 8 * i));
}

void PackLevel(std::vector<BYTE>& out, const Paint& picture, Format format)
{
    const int nWidth = picture.GetWidth(), nHeight = picture.GetHeight();
    if (format == Format::Argb || format == Format::Signed) {
        for (int y = 0; y < nHeight; ++y)
            for (int x = 0; x < nWidth; ++x) {
                const Color& c = picture.At(x, y);
                // Symmetric, so that 0 stays exactly 0 and -1 and 1 become -127 and 127; -128 is
                // not used.
                const auto toSigned = [](float fValue) { return BYTE(std::clamp(int(std::lround(fValue * 127)), -127, 127)); };
                if (format == Format::Argb)
                    out.insert(out.end(), {BYTE(ToByte(c.b)), BYTE(ToByte(c.g)), BYTE(ToByte(c.r)), BYTE(ToByte(c.a))});
                else
                    out.insert(out.end(), {toSigned(c.r), toSigned(c.g)});
            }
        return;
    }
    for (int nTop = 0; nTop < nHeight; nTop += 4)
        for (int nLeft = 0; nLeft < nWidth; nLeft += 4) {
            Block block;
            // Blocks that reach past the edge repeat the last column or row. At a width of 6 the
            // second block takes columns 4, 5, 5, 5, and a 1 x 1 level still fills a whole block.
            for (int i = 0; i < 16; ++i)
                block[i] = picture.At(std::min(nLeft + i % 4, nWidth - 1), std::min(nTop + i / 4, nHeight - 1));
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
        // As a number stored lowest byte first, this matches the order blue, green, red, alpha in
        // PackLevel; change both together.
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

std::vector<BYTE> Begin(Header header, int nMips)
{
    header.nMips = nMips;
    // Announces the mip levels in both sets of flags; a single level needs neither.
    if (nMips > 1) {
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
    // Goes on until both sides are 1, so a long picture keeps shrinking after its short side has
    // got there.
    while (levels.back().GetWidth() > 1 || levels.back().GetHeight() > 1)
        levels.push_back(levels.back().GetSmaller());
    return levels;
}

}

std::vector<BYTE> MakeDds(const Paint& picture, Format format, bool bMips)
{
    const std::vector<Paint> levels = bMips ? GetLevels(picture) : std::vector<Paint>{picture};
    std::vector<BYTE> out = Begin(MakeHeader(picture, format), int(levels.size()));
    for (const Paint& level : levels)
        PackLevel(out, level, format);
    return out;
}

std::vector<BYTE> MakeCubeDds(const std::vector<Paint>& faces, Format format)
{
    // The first face stands for all: there must be at least one, and the others need its size,
    // since the header holds one size and one number of levels.
    Header header = MakeHeader(faces[0], format);
    header.nCaps |= 8;
    header.nCaps2 = 0xFE00;   // a cube with all its faces
    std::vector<BYTE> out = Begin(header, int(GetLevels(faces[0]).size()));
    // A face is written with all its levels before the next face begins.
    for (const Paint& face : faces)
        for (const Paint& level : GetLevels(face))
            PackLevel(out, level, format);
    return out;
}

std::vector<BYTE> MakeVolumeDds(const std::vector<Paint>& slices, Format format)
{
    // Needs at least one slice, all of the same size. Only the full size is stored, without
    // smaller levels.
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
