// BMP and TGA files.
#include "imagefiles.h"
#include "texels.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t BMP_HEADER = 54, TGA_HEADER = 18;

void WriteRows(const D3DXImage& image, bool bottomFirst, std::vector<BYTE>& file)
{
    const size_t rowBytes = size_t(image.width) * 4;
    for (UINT y = 0; y < image.height; y++) {
        const auto row = image.data.begin() + ptrdiff_t((bottomFirst ? image.height - 1 - y : y) * rowBytes);
        file.insert(file.end(), row, row + ptrdiff_t(rowBytes));
    }
}

/// Gives the texels of a TGA file one after another, packed or not.
class TgaTexels
{
public:
    TgaTexels(FileBytes data, UINT texelBytes, bool packed) : m_Data(data), m_nBytes(texelBytes), m_bPacked(packed) {}

    bool Next(DWORD& bits)
    {
        if (m_bPacked && m_nLeft == 0 && !StartRun())
            return false;
        if (!m_bRepeat && !ReadTexelBits())
            return false;
        m_nLeft--;
        bits = m_nBits;
        return true;
    }

private:
    bool StartRun()
    {
        if (m_nAt >= m_Data.size())
            return false;
        const BYTE head = m_Data[m_nAt++];
        m_nLeft = (head & 127) + 1;
        m_bRepeat = head & 128;
        return !m_bRepeat || ReadTexelBits();
    }

    bool ReadTexelBits()
    {
        if (m_Data.size() - m_nAt < m_nBytes)
            return false;
        m_nBits = 0;
        std::memcpy(&m_nBits, &m_Data[m_nAt], m_nBytes);
        m_nAt += m_nBytes;
        return true;
    }

    FileBytes m_Data;
    size_t m_nAt = 0;
    UINT m_nBytes, m_nLeft = 0;
    DWORD m_nBits = 0;
    bool m_bPacked, m_bRepeat = false;
};

D3DFORMAT ColourFormat(UINT bits)
{
    return bits == 32 ? D3DFMT_A8R8G8B8 : bits == 24 ? D3DFMT_R8G8B8 : bits == 15 || bits == 16 ? D3DFMT_X1R5G5B5 : D3DFMT_UNKNOWN;
}

DWORD ReadColour(D3DFORMAT format, DWORD bits) { return ReadMasked(*FindMasks(format), bits); }

}

bool ReadBmp(FileBytes file, D3DXImage& image)
{
    if (file.size() < BMP_HEADER)
        return false;
    const UINT dataStart = Read32(file, 10), headerSize = Read32(file, 14), bits = Read16(file, 28), packing = Read32(file, 30);
    const int32_t signedHeight = int32_t(Read32(file, 22));
    const bool topFirst = signedHeight < 0;
    const UINT width = Read32(file, 18), height = topFirst ? 0u - UINT(signedHeight) : UINT(signedHeight);
    constexpr UINT PLAIN = 0, MASKS = 3;
    if ((bits != 8 && bits != 24 && bits != 32) || !(packing == PLAIN || (packing == MASKS && bits == 32)))
        return false;
    if (width > LARGEST_PICTURE || height > LARGEST_PICTURE)
        return false;
    const size_t rowBytes = (size_t(width) * bits / 8 + 3) / 4 * 4;
    if (dataStart > file.size() || file.size() - dataStart < rowBytes * height)
        return false;

    std::vector<DWORD> palette(256, 0xFF000000);
    if (bits == 8) {
        const UINT stored = Read32(file, 46), colours = stored == 0 || stored > 256 ? 256 : stored;
        const size_t start = size_t(14) + headerSize;
        if (start > file.size() || file.size() - start < size_t(colours) * 4)
            return false;
        for (UINT i = 0; i < colours; i++)
            palette[i] = 0xFF000000 | Read32(file, start + i * 4);
    }
    if (!StartPicture(image, D3DFMT_X8R8G8B8, width, height))
        return false;
    BYTE* out = image.data.data();
    for (UINT y = 0; y < height; y++) {
        const FileBytes row = file.subspan(dataStart + (topFirst ? y : height - 1 - y) * rowBytes, rowBytes);
        for (UINT x = 0; x < width; x++, out += 4) {
            DWORD texel = 0;
            if (bits == 8)
                texel = palette[row[x]];
            else
                std::memcpy(&texel, &row[size_t(x) * bits / 8], bits / 8);
            WriteTexel(D3DFMT_X8R8G8B8, texel, out);
        }
    }
    return true;
}

void WriteBmp(const D3DXImage& image, std::vector<BYTE>& file)
{
    const UINT dataBytes = image.width * image.height * 4;
    file.assign({'B', 'M'});
    for (const UINT word : {UINT(BMP_HEADER) + dataBytes, 0u, UINT(BMP_HEADER), 40u, image.width, image.height, 1u | 32u << 16, 0u,
                            dataBytes, 0u, 0u, 0u, 0u})
        Write32(file, word);
    WriteRows(image, true, file);
}

bool ReadTga(FileBytes file, D3DXImage& image)
{
    if (file.size() < TGA_HEADER)
        return false;
    enum
    {
        MAPPED = 1,
        COLOUR = 2,
        GREY = 3,
        PACKED = 8
    };
    const UINT kind = file[2] & ~PACKED, mapStart = Read16(file, 3), mapLength = Read16(file, 5), mapBits = file[7];
    const UINT width = Read16(file, 12), height = Read16(file, 14), bits = file[16], order = file[17];
    const bool packed = file[2] & PACKED;
    if (file[1] > 1 || file[2] > 11 || kind < MAPPED || kind > GREY || (kind == MAPPED) > file[1])
        return false;
    const D3DFORMAT stored = ColourFormat(kind == MAPPED ? mapBits : bits);
    if (kind == COLOUR ? stored == D3DFMT_UNKNOWN : bits != 8)
        return false;

    size_t at = TGA_HEADER + file[0];
    const size_t mapBytes = file[1] ? size_t(mapLength) * ((mapBits + 7) / 8) : 0;
    if (at + mapBytes > file.size())
        return false;
    std::vector<DWORD> palette(256, 0);
    if (kind == MAPPED) {
        if (stored == D3DFMT_UNKNOWN)
            return false;
        TgaTexels entries(file.subspan(at, mapBytes), (mapBits + 7) / 8, false);
        DWORD entry;
        for (UINT i = mapStart; i < 256 && entries.Next(entry); i++)
            palette[i] = ReadColour(stored, entry);
    }
    at += mapBytes;

    // A run has 128 texels at most: a small file cannot ask for much memory.
    const UINT texelBytes = (bits + 7) / 8;
    if (uint64_t(width) * height > (file.size() - at) * 128)
        return false;
    const bool alpha = stored == D3DFMT_A8R8G8B8;
    if (!StartPicture(image, kind == GREY ? D3DFMT_L8 : alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8, width, height))
        return false;
    TgaTexels texels(file.subspan(at), texelBytes, packed);
    const UINT outBytes = D3DXTexelBytes(image.format);
    const bool fromRight = order & 0x10, topFirst = order & 0x20;
    for (UINT row = 0; row < height; row++)
        for (UINT column = 0; column < width; column++) {
            DWORD texel;
            if (!texels.Next(texel))
                return false;
            const size_t y = topFirst ? row : height - 1 - row, x = fromRight ? width - 1 - column : column;
            BYTE* out = &image.data[(y * width + x) * outBytes];
            if (kind == GREY)
                *out = BYTE(texel);
            else
                WriteTexel(image.format, kind == MAPPED ? palette[texel & 255] : ReadColour(stored, texel), out);
        }
    return true;
}

void WriteTga(const D3DXImage& image, std::vector<BYTE>& file)
{
    const bool alpha = image.format == D3DFMT_A8R8G8B8;
    file.assign(TGA_HEADER, 0);
    file[2] = 2;
    file[12] = BYTE(image.width);
    file[13] = BYTE(image.width >> 8);
    file[14] = BYTE(image.height);
    file[15] = BYTE(image.height >> 8);
    file[16] = alpha ? 32 : 24;
    file[17] = 0x20 | (alpha ? 8 : 0);
    if (alpha) {
        WriteRows(image, false, file);
        return;
    }
    for (size_t texel = 0; texel < size_t(image.width) * image.height; texel++)
        file.insert(file.end(), &image.data[texel * 4], &image.data[texel * 4] + 3);
}
