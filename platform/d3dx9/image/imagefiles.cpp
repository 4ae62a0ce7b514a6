/*
 * Picks the reader or writer for a picture file and checks what all of them have in common.
 * Reading compares the start of the bytes with the marks in KINDS, in table order, and hands the
 * whole file to the first kind that fits. The reader fills a temporary image, which replaces the
 * caller's image when it succeeds. Writing refuses unsuitable texel formats first and then goes by
 * the file format asked for. StartPicture is the shared step with which readers set up a flat
 * picture.
 */
#include "imagefiles.h"

#include <algorithm>

namespace {

// An empty mark fits every file, even an empty one.
bool StartsWith(FileBytes file, std::initializer_list<BYTE> mark)
{
    return file.size() >= mark.size() && std::equal(mark.begin(), mark.end(), file.begin());
}

// Ties a file format to its first bytes and its reader.
struct FileKind
{
    D3DXIMAGE_FILEFORMAT format;
    std::initializer_list<BYTE> mark;
    bool (*read)(FileBytes, D3DXImage&);
};

// A TGA file has no mark, so it comes last.
const FileKind KINDS[] = {{D3DXIFF_DDS, {'D', 'D', 'S', ' '}, ReadDds},
                          {D3DXIFF_PNG, {0x89, 'P', 'N', 'G'}, ReadPng},
                          {D3DXIFF_JPG, {0xFF, 0xD8, 0xFF}, ReadJpg},
                          {D3DXIFF_BMP, {'B', 'M'}, ReadBmp},
                          {D3DXIFF_TGA, {}, ReadTga}};

}

bool StartPicture(D3DXImage& image, D3DFORMAT format, UINT nWidth, UINT nHeight)
{
    if (!nWidth || !nHeight || nWidth > LARGEST_PICTURE || nHeight > LARGEST_PICTURE)
        return false;
    // Resetting first drops levels, faces or texels of an earlier picture. Allocate takes no
    // arguments, so format, sides and levels must be set before it is called.
    image = {};
    image.format = format;
    image.width = nWidth;
    image.height = nHeight;
    image.levels = 1;
    image.Allocate();
    return true;
}

HRESULT D3DXReadImage(const void* pBytes, UINT nSize, D3DXImage& image, D3DXIMAGE_INFO* pInfo)
{
    if (!pBytes || !nSize)
        return D3DXERR_INVALIDDATA;
    const FileBytes file(static_cast<const BYTE*>(pBytes), nSize);
    const FileKind* pKind = KINDS;
    // Needs no end test, because the empty mark of the last entry stops the loop.
    while (!StartsWith(file, pKind->mark))
        ++pKind;
    // A reader may fail halfway, so it works on its own image and the caller's stays as it was.
    D3DXImage read;
    if (!pKind->read(file, read))
        return D3DXERR_INVALIDDATA;
    image = std::move(read);
    // Must read from image, as read has been moved from.
    if (pInfo)
        *pInfo = {image.width, image.height, image.depth, image.levels, image.format, image.kind, pKind->format};
    return D3D_OK;
}

HRESULT D3DXWriteImage(const D3DXImage& image, D3DXIMAGE_FILEFORMAT fileFormat, std::vector<BYTE>& bytes)
{
    const bool bColours = image.format == D3DFMT_A8R8G8B8 || image.format == D3DFMT_X8R8G8B8;
    // The writers copy four-byte texels, so other formats are refused here, except A8 for DDS. The
    // test comes before the clear, so bytes is unchanged after this refusal, while an unknown file
    // format leaves it empty.
    if (!image.levels || !(bColours || (image.format == D3DFMT_A8 && fileFormat == D3DXIFF_DDS)))
        return D3DERR_INVALIDCALL;
    bytes.clear();
    switch (fileFormat) {
    case D3DXIFF_DDS:
        WriteDds(image, bytes);
        return D3D_OK;
    case D3DXIFF_BMP:
        WriteBmp(image, bytes);
        return D3D_OK;
    case D3DXIFF_TGA:
        WriteTga(image, bytes);
        return D3D_OK;
    case D3DXIFF_PNG:
        return WritePng(image, bytes) ? D3D_OK : E_FAIL;
    case D3DXIFF_JPG:
        return WriteJpg(image, bytes) ? D3D_OK : E_FAIL;
    default:
        return D3DERR_INVALIDCALL;
    }
}
