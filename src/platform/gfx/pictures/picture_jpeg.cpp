// platform/gfx/pictures/picture_jpeg.cpp
//
// libjpeg reports a failure by a long jump. The functions that set the jump's target own nothing:
// whatever must be released lives in their callers.
#include <csetjmp>
#include <cstdio>
#include <cstdlib>

// libjpeg's header needs <cstdio> before it.
#include <jpeglib.h>

#include "platform/gfx/pictures/picture_codec.h"

namespace gfx {
namespace {

// Every scan of a progressive file goes over the whole picture; honest files have about ten.
constexpr int kMaxScans = 100;

struct ErrorTrap : jpeg_error_mgr {
    std::jmp_buf target;

    ErrorTrap() {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr codec) { std::longjmp(static_cast<ErrorTrap*>(codec->err)->target, 1); };
        // A warning means damaged or missing data, which the library would paint over in grey.
        emit_message = [](j_common_ptr codec, int level) {
            if (level < 0) codec->err->error_exit(codec);
        };
    }
};

void RefuseEndlessScans(j_common_ptr codec) {
    if (reinterpret_cast<j_decompress_ptr>(codec)->input_scan_number > kMaxScans) codec->err->error_exit(codec);
}

bool Decompress(jpeg_decompress_struct& codec, ErrorTrap& trap, std::span<const uint8_t> file, Picture& picture) {
    if (setjmp(trap.target)) return false;
    jpeg_mem_src(&codec, file.data(), file.size());
    jpeg_read_header(&codec, TRUE);
    if (codec.image_width > kMaxPictureSide || codec.image_height > kMaxPictureSide) return false;
    if (codec.arith_code) return false;  // it lets a scan of no bytes fill a whole picture
    codec.out_color_space = JCS_EXT_BGRA;
    jpeg_start_decompress(&codec);
    picture.width = static_cast<int>(codec.output_width);
    picture.height = static_cast<int>(codec.output_height);
    for (int y = 0; y < picture.height; ++y) {
        picture.pixels.resize(picture.pixels.size() + picture.width);  // row by row: the header may lie
        JSAMPROW row = reinterpret_cast<JSAMPROW>(&picture.At(0, y));
        jpeg_read_scanlines(&codec, &row, 1);
    }
    jpeg_finish_decompress(&codec);
    return true;
}

bool Compress(jpeg_compress_struct& codec, ErrorTrap& trap, const Picture& picture, int quality_percent) {
    if (setjmp(trap.target)) return false;
    codec.image_width = picture.width;
    codec.image_height = picture.height;
    codec.input_components = 4;
    codec.in_color_space = JCS_EXT_BGRX;
    jpeg_set_defaults(&codec);
    jpeg_set_quality(&codec, quality_percent, TRUE);
    jpeg_start_compress(&codec, TRUE);
    for (size_t first = 0; first < picture.pixels.size(); first += picture.width) {
        JSAMPROW row = reinterpret_cast<JSAMPROW>(const_cast<uint32_t*>(&picture.pixels[first]));  // only read
        jpeg_write_scanlines(&codec, &row, 1);
    }
    jpeg_finish_compress(&codec);
    return true;
}

}  // namespace

std::optional<Picture> DecodeJpeg(std::span<const uint8_t> file) {
    ErrorTrap trap;
    jpeg_progress_mgr watch{};
    watch.progress_monitor = RefuseEndlessScans;
    jpeg_decompress_struct codec{};
    codec.err = &trap;
    jpeg_create_decompress(&codec);
    codec.progress = &watch;

    Picture picture;
    const bool whole = Decompress(codec, trap, file, picture);
    jpeg_destroy_decompress(&codec);
    if (!whole) return std::nullopt;
    return picture;
}

std::vector<uint8_t> EncodeJpeg(const Picture& picture, int quality_percent) {
    ErrorTrap trap;
    jpeg_compress_struct codec{};
    codec.err = &trap;
    jpeg_create_compress(&codec);
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&codec, &bytes, &size);

    std::vector<uint8_t> file;
    if (Compress(codec, trap, picture, quality_percent)) file.assign(bytes, bytes + size);
    jpeg_destroy_compress(&codec);
    std::free(bytes);
    return file;
}

}  // namespace gfx
