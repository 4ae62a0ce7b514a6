#pragma once
#include <string>
#include <vector>

#include "output.h"
#include "paint.h"

enum class Format
{
    Dxt1,
    Dxt3,    // sharp alpha: glyphs
    Dxt5,    // soft alpha
    Argb,    // unpacked
    Signed   // V8U8: red and green from -1 to 1
};

/// The bytes of a texture file. Mip levels go down to 1 x 1 when wanted.
std::vector<BYTE> MakeDds(const Paint& picture, Format format, bool bMips = true);
/// Six faces in the order +x, -x, +y, -y, +z, -z.
std::vector<BYTE> MakeCubeDds(const std::vector<Paint>& faces, Format format);
/// Slices from front to back.
std::vector<BYTE> MakeVolumeDds(const std::vector<Paint>& slices, Format format);
