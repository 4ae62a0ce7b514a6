#pragma once
// Textures in the layout of the console. The console's effect compiler is D3DXCompileEffect.
#include "d3dx9compile.h"
#include "d3dx9image.h"

enum ConsoleTextureKind
{
    CONSOLE_2D,
    CONSOLE_CUBE,
    CONSOLE_VOLUME,
    CONSOLE_ARRAY
};

struct ConsoleTexture
{
    int kind;       // ConsoleTextureKind
    DWORD format;   // console code, linear or tiled
    UINT width, height, depth, slices, levels;
};

constexpr DWORD CONSOLE_TEXTURE_MARK = 0x54575458;
constexpr DWORD CONSOLE_TILED = 0x100;   // added to a linear code

/// Reads a picture file and converts it; code 0 keeps the file's format, levels 0 = full chain.
HRESULT ConsoleLoadTexture(const void* pBytes, UINT nSize, DWORD nFormat, UINT nLevels, D3DCOLOR nKey, D3DXImage& image);
/// The console's code for the format, not tiled; 0: the console has no such format.
DWORD ConsoleFormat(D3DFORMAT format);
/// Fills the header and gives the bytes of data that it describes.
DWORD ConsoleTextureHeader(const ConsoleTexture& texture, DWORD pHeader[10]);
/// Where a level begins, in bytes from the start of the data.
DWORD ConsoleLevelOffset(const DWORD pHeader[10], UINT nSlice, UINT nLevel);
/// Copies one level of one slice to its place, tiled when the header's format is. `pRows` is in the picture's own layout.
void ConsoleStoreLevel(const DWORD pHeader[10], UINT nSlice, UINT nLevel, const BYTE* pRows, UINT nRowPitch, UINT nSlicePitch, BYTE* pData);
