// PNG and JPG files.
#include "imagefiles.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <jpeglib.h>
#include <jerror.h>
#include <png.h>

// Uses libpng's simplified interface, which converts every kind of PNG to one texel layout. BGRA
// bytes match A8R8G8B8 and X8R8G8B8 in little-endian memory.
bool ReadPng(FileBytes file, D3DXImage& image)
{
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size()))
        return false;
    // Must be asked before the next line overwrites the stored format with the wanted one.
    const bool bAlpha = png.format & PNG_FORMAT_FLAG_ALPHA;
    png.format = PNG_FORMAT_BGRA;
    // No byte unpacks to more than 1032, so a small file cannot ask for much memory; a texel takes a bit at least.
    const bool bFits = uint64_t(png.width) * png.height / 8 <= uint64_t(file.size()) * 1032;
    if (!bFits || !StartPicture(image, bAlpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8, png.width, png.height)) {
        // Finishing the read releases libpng's state, so leaving before that has to do it here.
        png_image_free(&png);
        return false;
    }
    // A stride of 0 means rows without gaps, as StartPicture lays them out.
    return png_image_finish_read(&png, nullptr, image.data.data(), 0, nullptr);
}

// Works on a copy of the first level, since the unused byte of X8R8G8B8 would otherwise be stored
// as alpha: a texel with 0 there would come back clear.
bool WritePng(const D3DXImage& image, std::vector<BYTE>& file)
{
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    png.width = image.width;
    png.height = image.height;
    png.format = PNG_FORMAT_BGRA;
    std::vector<BYTE> texels(image.data.begin(), image.data.begin() + ptrdiff_t(size_t(image.width) * image.height * 4));
    if (image.format == D3DFMT_X8R8G8B8)
        for (size_t at = 3; at < texels.size(); at += 4)
            texels[at] = 255;
    png_alloc_size_t nSize = 0;
    // This call gives the size of the finished file, so that the second one can write into a
    // buffer of the right length.
    if (!png_image_write_get_memory_size(png, nSize, 0, texels.data(), 0, nullptr))
        return false;
    file.resize(nSize);
    return png_image_write_to_memory(&png, file.data(), &nSize, 0, texels.data(), 0, nullptr);
}

namespace {

// base must stay the first member: libjpeg knows its address alone, and LeaveJpeg casts that back
// to the whole struct.
struct JpegErrors
{
    jpeg_error_mgr base;
    jmp_buf leave;
};

// libjpeg does not expect its error handler to return. The jump lands at the setjmp of ReadJpg or
// WriteJpg and runs no destructors, so those functions must not hold local objects that need one
// when it happens.
[[noreturn]] void LeaveJpeg(j_common_ptr pJpeg) { longjmp(reinterpret_cast<JpegErrors*>(pJpeg->err)->leave, 1); }

/// Refuses a file that ends too early: the library would fill the rest of the picture with grey.
void JudgeJpegWarning(j_common_ptr pJpeg, int nLevel)
{
    // Negative levels are warnings and others are trace messages. Other warnings pass, so a
    // slightly damaged picture is still read.
    const int nCode = pJpeg->err->msg_code;
    if (nLevel < 0 && (nCode == JWRN_JPEG_EOF || nCode == JWRN_HIT_MARKER))
        LeaveJpeg(pJpeg);
}

}

bool ReadJpg(FileBytes file, D3DXImage& image)
{
    jpeg_decompress_struct jpeg = {};
    JpegErrors errors = {};
    jpeg.err = jpeg_std_error(&errors.base);
    errors.base.error_exit = LeaveJpeg;
    errors.base.emit_message = JudgeJpegWarning;
    // Must come before jpeg_create_decompress, which can already report an error. Destroying is
    // fine even then, as the struct starts zeroed.
    if (setjmp(errors.leave)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, TRUE);
    // Has to stand between reading the header, which sets a default, and starting to decompress,
    // which uses the value.
    jpeg.out_color_space = JCS_EXT_BGRA;
    // A block of 64 texels takes several bits in every picture that a camera or program writes.
    const bool bFits = uint64_t(jpeg.image_width) * jpeg.image_height <= uint64_t(file.size()) * 1024;
    // Leaving through the error path shares its clean-up.
    if (!bFits || !StartPicture(image, D3DFMT_X8R8G8B8, jpeg.image_width, jpeg.image_height))
        LeaveJpeg(reinterpret_cast<j_common_ptr>(&jpeg));
    jpeg_start_decompress(&jpeg);
    // jpeg_read_scanlines advances output_scanline, which also gives the place of the next row.
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW szRow = &image.data[size_t(jpeg.output_scanline) * jpeg.output_width * 4];
        jpeg_read_scanlines(&jpeg, &szRow, 1);
    }
    jpeg_finish_decompress(&jpeg);
    jpeg_destroy_decompress(&jpeg);
    return true;
}

bool WriteJpg(const D3DXImage& image, std::vector<BYTE>& file)
{
    constexpr int nQuality = 90;
    jpeg_compress_struct jpeg = {};
    JpegErrors errors = {};
    // Volatile because it changes after setjmp; the value of an ordinary local would be
    // indeterminate after the jump.
    unsigned char* volatile pBytes = nullptr;
    unsigned long nSize = 0;
    jpeg.err = jpeg_std_error(&errors.base);
    errors.base.error_exit = LeaveJpeg;
    if (setjmp(errors.leave)) {
        jpeg_destroy_compress(&jpeg);
        free(pBytes);
        return false;
    }
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, const_cast<unsigned char**>(&pBytes), &nSize);
    jpeg.image_width = image.width;
    jpeg.image_height = image.height;
    jpeg.input_components = 4;
    // The fourth byte is skipped, so alpha is lost. The colour space must be set before
    // jpeg_set_defaults, which chooses the file's settings from it.
    jpeg.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, nQuality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        JSAMPROW szRow = const_cast<JSAMPROW>(&image.data[size_t(jpeg.next_scanline) * image.width * 4]);
        jpeg_write_scanlines(&jpeg, &szRow, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    // The pointer and the size are final once jpeg_finish_compress has run. The library took the
    // buffer from malloc, hence the copy and free.
    file.assign(pBytes, pBytes + nSize);
    free(pBytes);
    return true;
}
