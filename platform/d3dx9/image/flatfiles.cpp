// BMP and TGA files.
#include "imagefiles.h"
#include "texels.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t BMP_HEADER = 54, TGA_HEADER = 18;

// Copies the first width * height * 4 bytes of the data row by row, so the image must hold
// four-byte texels without gaps between its rows. With bBottomFirst and a height of 3 the rows go
// out as 2, 1, 0.
void WriteRows(const D3DXImage& image, bool bBottomFirst, std::vector<BYTE>& file)
{
    const size_t nRowBytes = size_t(image.width) * 4;
    for (UINT y = 0; y < image.height; ++y) {
        const auto row = image.data.begin() + ptrdiff_t((bBottomFirst ? image.height - 1 - y : y) * nRowBytes);
        file.insert(file.end(), row, row + ptrdiff_t(nRowBytes));
    }
}

/// Gives the texels of a TGA file one after another, packed or not.
class TgaTexels
{
public:
    // nTexelBytes may be 4 at most, since each texel is copied into one DWORD. The object keeps a
    // view of the bytes, not a copy, so the file must outlive it.
    TgaTexels(FileBytes data, UINT nTexelBytes, bool bPacked) : m_Data(data), m_nBytes(nTexelBytes), m_bPacked(bPacked) {}

    // Gives the next texel in file order, or false when the bytes run out; nBits is then left
    // unset. A repeated run reads its texel once in StartRun and hands out m_nBits again, while a
    // raw run reads a new texel on each call.
    bool Next(DWORD& nBits)
    {
        if (m_bPacked && m_nLeft == 0 && !StartRun())
            return false;
        if (!m_bRepeat && !ReadTexelBits())
            return false;
        // In an unpacked file this wraps below zero, which does not matter: m_nLeft counts for
        // packed data alone.
        --m_nLeft;
        nBits = m_nBits;
        return true;
    }

private:
    // Reads the head byte of a run. The low seven bits hold the length less one and the top bit
    // marks a repeat: 0x82 means one stored texel used 3 times, 0x02 means 3 texels stored one by
    // one.
    bool StartRun()
    {
        if (m_nAt >= m_Data.size())
            return false;
        const BYTE nHead = m_Data[m_nAt++];
        m_nLeft = (nHead & 127) + 1;
        m_bRepeat = nHead & 128;
        return !m_bRepeat || ReadTexelBits();
    }

    bool ReadTexelBits()
    {
        // m_nAt never passes the end, so the subtraction cannot wrap.
        if (m_Data.size() - m_nAt < m_nBytes)
            return false;
        // Texels of one to three bytes fill just the low bytes, so the rest of the last texel must
        // be cleared first.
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

// Sixteen-bit texels are taken as X1R5G5B5, so their top bit is ignored and they come out solid.
// Depths without a format here give D3DFMT_UNKNOWN, which the caller must refuse before it calls
// ReadColour.
D3DFORMAT ColourFormat(UINT nBits)
{
    return nBits == 32 ? D3DFMT_A8R8G8B8 : nBits == 24 ? D3DFMT_R8G8B8 : nBits == 15 || nBits == 16 ? D3DFMT_X1R5G5B5 : D3DFMT_UNKNOWN;
}

// The format must have an entry in the mask table, because the result of FindMasks is used without
// a check.
DWORD ReadColour(D3DFORMAT format, DWORD nBits) { return ReadMasked(*FindMasks(format), nBits); }

}

// Checks the header, the sizes and the room for all rows before it allocates the picture, then
// turns each texel into X8R8G8B8 with the top row first. A zero width or height passes the early
// checks and is refused by StartPicture.
bool ReadBmp(FileBytes file, D3DXImage& image)
{
    if (file.size() < BMP_HEADER)
        return false;
    const UINT nDataStart = Read32(file, 10), nHeaderSize = Read32(file, 14), nBits = Read16(file, 28), nPacking = Read32(file, 30);
    const int32_t nSignedHeight = int32_t(Read32(file, 22));
    const bool bTopFirst = nSignedHeight < 0;
    // A negative height means that the top row is stored first. Negating as unsigned also works
    // for the lowest int32_t: it gives 0x80000000, which the size limit then refuses.
    const UINT nWidth = Read32(file, 18), nHeight = bTopFirst ? 0u - UINT(nSignedHeight) : UINT(nSignedHeight);
    constexpr UINT nPlain = 0, nMasks = 3;
    if ((nBits != 8 && nBits != 24 && nBits != 32) || !(nPacking == nPlain || (nPacking == nMasks && nBits == 32)))
        return false;
    // Tested before the row size is worked out, so that nRowBytes * nHeight stays small enough for
    // the comparison below.
    if (nWidth > LARGEST_PICTURE || nHeight > LARGEST_PICTURE)
        return false;
    // Stored rows are padded to a multiple of four bytes: 3 texels of 24 bits take 9 bytes and
    // fill 12.
    const size_t nRowBytes = (size_t(nWidth) * nBits / 8 + 3) / 4 * 4;
    if (nDataStart > file.size() || file.size() - nDataStart < nRowBytes * nHeight)
        return false;

    // Indices beyond the stored colours find opaque black instead of reading past the table.
    std::vector<DWORD> palette(256, 0xFF000000);
    if (nBits == 8) {
        // A count of zero stands for the full 256 colours, and a larger count is cut to 256.
        const UINT nStored = Read32(file, 46), nColours = nStored == 0 || nStored > 256 ? 256 : nStored;
        // The colours follow the 14 byte file header and the second header, whose length the file
        // itself states.
        const size_t nStart = size_t(14) + nHeaderSize;
        if (nStart > file.size() || file.size() - nStart < size_t(nColours) * 4)
            return false;
        for (UINT i = 0; i < nColours; ++i)
            palette[i] = 0xFF000000 | Read32(file, nStart + i * 4);
    }
    if (!StartPicture(image, D3DFMT_X8R8G8B8, nWidth, nHeight))
        return false;
    BYTE* pOut = image.data.data();
    for (UINT y = 0; y < nHeight; ++y) {
        // Output rows run from the top, so a bottom-first file is read from its last stored row
        // backwards. The size check above guarantees that each subspan lies within the file.
        const FileBytes row = file.subspan(nDataStart + (bTopFirst ? y : nHeight - 1 - y) * nRowBytes, nRowBytes);
        for (UINT x = 0; x < nWidth; ++x, pOut += 4) {
            DWORD nTexel = 0;
            if (nBits == 8)
                nTexel = palette[row[x]];
            else
                std::memcpy(&nTexel, &row[size_t(x) * nBits / 8], nBits / 8);
            // Writing as X8R8G8B8 clears the top byte, so whatever a 32 bit file keeps there is
            // dropped.
            WriteTexel(D3DFMT_X8R8G8B8, nTexel, pOut);
        }
    }
    return true;
}

// Expects four-byte texels. Rows of 32 bit texels are multiples of four bytes already and need no
// padding.
void WriteBmp(const D3DXImage& image, std::vector<BYTE>& file)
{
    const UINT nDataBytes = image.width * image.height * 4;
    file.assign({'B', 'M'});
    // Thirteen words after the two letters make the 54 bytes of BMP_HEADER. The word 1 | 32 << 16
    // holds two 16 bit fields, one plane and 32 bits a texel. The positive height announces the
    // bottom row first, which WriteRows must match.
    for (const UINT nWord : {UINT(BMP_HEADER) + nDataBytes, 0u, UINT(BMP_HEADER), 40u, image.width, image.height, 1u | 32u << 16, 0u,
                             nDataBytes, 0u, 0u, 0u, 0u})
        Write32(file, nWord);
    WriteRows(image, true, file);
}

// Handles mapped, coloured and grey pictures, packed or not. On a false result the image may
// already be partly filled, so a caller that wants to keep its old picture must pass a temporary
// one, as D3DXReadImage does.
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
    const UINT nKind = file[2] & ~PACKED, nMapStart = Read16(file, 3), nMapLength = Read16(file, 5), nMapBits = file[7];
    const UINT nWidth = Read16(file, 12), nHeight = Read16(file, 14), nBits = file[16], nOrder = file[17];
    const bool bPacked = file[2] & PACKED;
    // The last test refuses a mapped picture without a map. The opposite, a map in a picture that
    // does not use it, is allowed and skipped further down.
    if (file[1] > 1 || file[2] > 11 || nKind < MAPPED || nKind > GREY || (nKind == MAPPED) > file[1])
        return false;
    // For a mapped picture the colour format belongs to the map entries, while the texels are 8
    // bit indices. A grey picture has 8 bits too and does not use this format.
    const D3DFORMAT stored = ColourFormat(nKind == MAPPED ? nMapBits : nBits);
    if (nKind == COLOUR ? stored == D3DFMT_UNKNOWN : nBits != 8)
        return false;

    // The header is followed by a text of file[0] bytes, then by the map, then by the texels.
    size_t at = TGA_HEADER + file[0];
    // Entries take whole bytes, so 256 entries of 15 bits fill 512 bytes.
    const size_t nMapBytes = file[1] ? size_t(nMapLength) * ((nMapBits + 7) / 8) : 0;
    if (at + nMapBytes > file.size())
        return false;
    std::vector<DWORD> palette(256, 0);
    if (nKind == MAPPED) {
        if (stored == D3DFMT_UNKNOWN)
            return false;
        TgaTexels entries(file.subspan(at, nMapBytes), (nMapBits + 7) / 8, false);
        DWORD nEntry;
        // The first stored entry belongs to index nMapStart. Entries beyond index 255 are ignored
        // because an 8 bit texel cannot reach them, and indices without an entry keep the value 0.
        for (UINT i = nMapStart; i < 256 && entries.Next(nEntry); ++i)
            palette[i] = ReadColour(stored, nEntry);
    }
    at += nMapBytes;

    // A run has 128 texels at most: a small file cannot ask for much memory.
    const UINT nTexelBytes = (nBits + 7) / 8;
    if (uint64_t(nWidth) * nHeight > (file.size() - at) * 128)
        return false;
    const bool bAlpha = stored == D3DFMT_A8R8G8B8;
    if (!StartPicture(image, nKind == GREY ? D3DFMT_L8 : bAlpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8, nWidth, nHeight))
        return false;
    TgaTexels texels(file.subspan(at), nTexelBytes, bPacked);
    const UINT nOutBytes = D3DXTexelBytes(image.format);
    const bool bFromRight = nOrder & 0x10, bTopFirst = nOrder & 0x20;
    // Texels are taken in file order and the order bits just decide where each one lands, so a run
    // may go on across the end of a row.
    for (UINT nRow = 0; nRow < nHeight; ++nRow)
        for (UINT nColumn = 0; nColumn < nWidth; ++nColumn) {
            DWORD nTexel;
            if (!texels.Next(nTexel))
                return false;
            const size_t y = bTopFirst ? nRow : nHeight - 1 - nRow, x = bFromRight ? nWidth - 1 - nColumn : nColumn;
            BYTE* pOut = &image.data[(y * nWidth + x) * nOutBytes];
            if (nKind == GREY)
                *pOut = BYTE(nTexel);
            else
                WriteTexel(image.format, nKind == MAPPED ? palette[nTexel & 255] : ReadColour(stored, nTexel), pOut);
        }
    return true;
}

// Writes 32 bit texels for A8R8G8B8 and 24 bit texels otherwise, both unpacked.
void WriteTga(const D3DXImage& image, std::vector<BYTE>& file)
{
    const bool bAlpha = image.format == D3DFMT_A8R8G8B8;
    file.assign(TGA_HEADER, 0);
    file[2] = 2;
    file[12] = BYTE(image.width);
    file[13] = BYTE(image.width >> 8);
    file[14] = BYTE(image.height);
    file[15] = BYTE(image.height >> 8);
    file[16] = bAlpha ? 32 : 24;
    // 0x20 puts the top row first, so the rows go out in memory order; the low bits give the
    // number of alpha bits.
    file[17] = 0x20 | (bAlpha ? 8 : 0);
    if (bAlpha) {
        WriteRows(image, false, file);
        return;
    }
    // Each texel lies in memory as blue, green, red and an unused byte; the first three are what
    // the file takes.
    for (size_t nTexel = 0; nTexel < size_t(image.width) * image.height; ++nTexel)
        file.insert(file.end(), &image.data[nTexel * 4], &image.data[nTexel * 4] + 3);
}
