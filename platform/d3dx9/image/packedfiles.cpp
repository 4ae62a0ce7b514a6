// PNG and JPG files.
#include "imagefiles.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <jpeglib.h>
#include <jerror.h>
#include <png.h>

bool ReadPng(FileBytes file, D3DXImage& image)
{
    png_image png = {};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size()))
        return false;
    const bool alpha = png.format & PNG_FORMAT_FLAG_ALPHA;
    png.format = PNG_FORMAT_BGRA;
    // No byte unpacks to more than 1032, so a small file cannot ask for much memory; a texel takes a bit at least.
    const bool fits = uint64_t(png.width) * png.height / 8 <= uint64_t(file.size()) * 1032;
    if (!fits || !StartPicture(image, alpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8, png.width, png.height)) {
        png_image_free(&png);
        return false;
    }
    return png_image_finish_read(&png, nullptr, image.data.data(), 0, nullptr);
}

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
    png_alloc_size_t size = 0;
    if (!png_image_write_get_memory_size(png, size, 0, texels.data(), 0, nullptr))
        return false;
    file.resize(size);
    return png_image_write_to_memory(&png, file.data(), &size, 0, texels.data(), 0, nullptr);
}

namespace {

struct JpegErrors
{
    jpeg_error_mgr base;
    jmp_buf leave;
};

[[noreturn]] void LeaveJpeg(j_common_ptr jpeg) { longjmp(reinterpret_cast<JpegErrors*>(jpeg->err)->leave, 1); }

/// The library would fill up a cut picture with grey.
void JudgeJpegWarning(j_common_ptr jpeg, int level)
{
    const int code = jpeg->err->msg_code;
    if (level < 0 && (code == JWRN_JPEG_EOF || code == JWRN_HIT_MARKER))
        LeaveJpeg(jpeg);
}

}

bool ReadJpg(FileBytes file, D3DXImage& image)
{
    jpeg_decompress_struct jpeg = {};
    JpegErrors errors = {};
    jpeg.err = jpeg_std_error(&errors.base);
    errors.base.error_exit = LeaveJpeg;
    errors.base.emit_message = JudgeJpegWarning;
    if (setjmp(errors.leave)) {
        jpeg_destroy_decompress(&jpeg);
        return false;
    }
    jpeg_create_decompress(&jpeg);
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, TRUE);
    jpeg.out_color_space = JCS_EXT_BGRA;
    // A block of 64 texels takes several bits in every picture that a camera or program writes.
    const bool fits = uint64_t(jpeg.image_width) * jpeg.image_height <= uint64_t(file.size()) * 1024;
    if (!fits || !StartPicture(image, D3DFMT_X8R8G8B8, jpeg.image_width, jpeg.image_height))
        LeaveJpeg(reinterpret_cast<j_common_ptr>(&jpeg));
    jpeg_start_decompress(&jpeg);
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW row = &image.data[size_t(jpeg.output_scanline) * jpeg.output_width * 4];
        jpeg_read_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_decompress(&jpeg);
    jpeg_destroy_decompress(&jpeg);
    return true;
}

bool WriteJpg(const D3DXImage& image, std::vector<BYTE>& file)
{
    constexpr int quality = 90;
    jpeg_compress_struct jpeg = {};
    JpegErrors errors = {};
    unsigned char* volatile bytes = nullptr;
    unsigned long size = 0;
    jpeg.err = jpeg_std_error(&errors.base);
    errors.base.error_exit = LeaveJpeg;
    if (setjmp(errors.leave)) {
        jpeg_destroy_compress(&jpeg);
        free(bytes);
        return false;
    }
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, const_cast<unsigned char**>(&bytes), &size);
    jpeg.image_width = image.width;
    jpeg.image_height = image.height;
    jpeg.input_components = 4;
    jpeg.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, quality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        JSAMPROW row = const_cast<JSAMPROW>(&image.data[size_t(jpeg.next_scanline) * image.width * 4]);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    file.assign(bytes, bytes + size);
    free(bytes);
    return true;
}
