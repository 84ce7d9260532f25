// platform/gfx/pictures/picture_png.cpp
//
// libpng reports a failure by a long jump. The function that sets the jump's target owns nothing:
// whatever must be released lives in its caller.
#include <png.h>

#include <algorithm>

#include "platform/gfx/pictures/picture_codec.h"

namespace gfx {
namespace {

constexpr double kScreenGamma = 2.2;

// The pointer leads to the span in DecodePng, which shrinks from the front with each read.
// png_error does not return, so a short file never reaches the copy.
void ReadBytes(png_structp png, png_bytep out, size_t count) {
    auto& rest = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(png));
    if (count > rest.size()) png_error(png, "Read Error");
    std::copy_n(rest.begin(), count, out);
    rest = rest.subspan(count);
}

// Whatever the file holds, rows come out as blue, green, red, alpha with 8 bits each. The filler
// supplies an alpha of 255 only where expansion has left none.
void AskForArgb(png_structp png, png_infop info) {
    png_set_strip_16(png);
    png_set_expand(png);
    png_set_gray_to_rgb(png);
    png_set_bgr(png);
    png_set_filler(png, 0xFF, PNG_FILLER_AFTER);
    double file_gamma = 0;
    // A file marked sRGB is left as it is, even if it names a gamma too.
    if (!png_get_valid(png, info, PNG_INFO_sRGB) && png_get_gAMA(png, info, &file_gamma)) {
        png_set_gamma(png, kScreenGamma, file_gamma);
    }
}

// libpng would allocate whatever length a text or a profile claims. tRNS is among those that it always keeps.
void SkipOptionalChunks(png_structp png) {
    // Each name takes five bytes with its terminator; the literal's own end serves the second.
    static constexpr png_byte kWanted[] = "gAMA\0sRGB";
    // The refusal of everything must come first, or it would undo the exception for the two names.
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
    png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_AS_DEFAULT, kWanted, 2);
}

bool ReadPicture(png_structp png, png_infop info, Picture& picture) {
    // Errors in any call below land here. The picture may then be partly filled, and the caller
    // discards it.
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_user_limits(png, kMaxPictureSide, kMaxPictureSide);
    SkipOptionalChunks(png);
    png_read_info(png, info);
    AskForArgb(png, info);
    // Must precede png_read_update_info. An interlaced file takes seven passes, others one.
    const int passes = png_set_interlace_handling(png);
    png_read_update_info(png, info);

    picture.width = static_cast<int>(png_get_image_width(png, info));
    picture.height = static_cast<int>(png_get_image_height(png, info));
    for (int pass = 0; pass < passes; ++pass) {
        for (int y = 0; y < picture.height; ++y) {
            // Row by row: the header may lie.
            if (pass == 0) picture.pixels.resize(picture.pixels.size() + picture.width);
            // Later passes add to the same rows, so what earlier ones wrote must stay in place.
            png_read_row(png, reinterpret_cast<png_bytep>(&picture.At(0, y)), nullptr);
        }
    }
    png_read_end(png, nullptr);
    return true;
}

}  // namespace

std::optional<Picture> DecodePng(std::span<const uint8_t> file) {
    const png_error_ptr fail = [](png_structp png, png_const_charp) { png_longjmp(png, 1); };
    const png_error_ptr ignore = [](png_structp, png_const_charp) {};
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, ignore);
    png_infop info = png_create_info_struct(png);
    png_set_read_fn(png, &file, ReadBytes);

    Picture picture;
    // Without `png` there is no `info` either, so one test covers both.
    const bool whole = info && ReadPicture(png, info, picture);
    png_destroy_read_struct(&png, &info, nullptr);
    if (!whole) return std::nullopt;
    return picture;
}

std::vector<uint8_t> EncodePng(const Picture& picture) {
    if (picture.pixels.empty()) return {};
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = picture.width;
    image.height = picture.height;
    image.format = PNG_FORMAT_BGRA;

    // An upper bound. The write replaces it with the true length, to which the vector is then cut.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::vector<uint8_t> file(size);
    if (!png_image_write_to_memory(&image, file.data(), &size, 0, picture.pixels.data(), 0, nullptr)) return {};
    file.resize(size);
    return file;
}

}  // namespace gfx
