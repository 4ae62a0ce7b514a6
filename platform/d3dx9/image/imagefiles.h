#pragma once
// One reader and writer for each kind of picture file. Readers give false for damaged files.
#include "d3dx9image.h"

#include <span>

using FileBytes = std::span<const BYTE>;

bool ReadDds(FileBytes file, D3DXImage& image);
bool ReadBmp(FileBytes file, D3DXImage& image);
bool ReadTga(FileBytes file, D3DXImage& image);
bool ReadPng(FileBytes file, D3DXImage& image);
bool ReadJpg(FileBytes file, D3DXImage& image);

void WriteDds(const D3DXImage& image, std::vector<BYTE>& file);
void WriteBmp(const D3DXImage& image, std::vector<BYTE>& file);
void WriteTga(const D3DXImage& image, std::vector<BYTE>& file);
bool WritePng(const D3DXImage& image, std::vector<BYTE>& file);
bool WriteJpg(const D3DXImage& image, std::vector<BYTE>& file);

/// Textures and targets end here; a larger picture could never be shown.
constexpr UINT LARGEST_PICTURE = 16384;

/// Sets up a flat picture of one level; false when a side is zero or too long.
bool StartPicture(D3DXImage& image, D3DFORMAT format, UINT nWidth, UINT nHeight);

/// Little-endian numbers; the caller has checked the length.
inline UINT Read16(FileBytes file, size_t at) { return file[at] | UINT(file[at + 1]) << 8; }
inline UINT Read32(FileBytes file, size_t at) { return Read16(file, at) | Read16(file, at + 2) << 16; }
inline void Write16(std::vector<BYTE>& file, UINT nValue) { file.insert(file.end(), {BYTE(nValue), BYTE(nValue >> 8)}); }
inline void Write32(std::vector<BYTE>& file, UINT nValue)
{
    Write16(file, nValue);
    Write16(file, nValue >> 16);
}
