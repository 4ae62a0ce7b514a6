#pragma once
// Texels of every format as 0xAARRGGBB and back.
#include "d3dx9image.h"

/// Signed two-channel texels come as red and green with 128 for zero.
DWORD ReadTexel(D3DFORMAT format, const BYTE* pTexel);
void WriteTexel(D3DFORMAT format, DWORD nArgb, BYTE* pTexel);
/// One 4 x 4 block, row by row.
void ReadBlock(D3DFORMAT format, const BYTE* pBlock, DWORD pArgb[16]);

struct ChannelMasks
{
    D3DFORMAT format;
    UINT bytes;
    DWORD alpha, red, green, blue;
};
/// Null for formats that are no plain colours.
const ChannelMasks* FindMasks(D3DFORMAT format);
DWORD ReadMasked(const ChannelMasks& masks, DWORD nBits);
