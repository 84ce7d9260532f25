// platform/gfx/pictures/picture_codec.cpp
#include "platform/gfx/pictures/picture_codec.h"

#include <algorithm>
#include <cstring>

namespace gfx {
namespace {

// Halves pictures, converts 32-bit pixels to and from tightly packed formats, and picks a decoder
// for a file. PackPixels and UnpackPixels branch alike: four-byte formats are copied, V8U8 has its
// sign bits flipped, and the rest hold luminance, alpha or both, luminance first. A change to one
// must be matched in the other.
constexpr uint32_t kOpaque = 0xFF000000;
constexpr uint32_t kGreyStep = 0x010101;
constexpr uint8_t kSignBit = 0x80;  // as a colour, a signed number of 0 is mid-grey

// The weights add up to 256, so that a grey keeps its value.
uint8_t Luminance(uint32_t pixel) {
    // Adding 128 rounds to nearest; white gives (255 * 256 + 128) >> 8 = 255, so the byte doesn't
    // overflow.
    return static_cast<uint8_t>((54 * (pixel >> 16 & 0xFF) + 183 * (pixel >> 8 & 0xFF) + 19 * (pixel & 0xFF) + 128) >>
                                8);
}

}  // namespace

Picture HalvePicture(PictureView picture, Rounding rounding) {
    if (picture.pixels.empty()) return {};
    Picture half(std::max(picture.width / 2, 1), std::max(picture.height / 2, 1));
    // For a side of 1 the step is 0, so a pixel is averaged with itself instead of one outside the
    // picture. A longer odd side loses its last row or column: 5 becomes 2.
    const int right = picture.width > 1 ? 1 : 0;
    const int down = picture.height > 1 ? picture.width : 0;
    for (int y = 0; y < half.height; ++y) {
        const uint32_t* block = &picture.pixels[static_cast<size_t>(2 * y) * picture.width];
        for (int x = 0; x < half.width; ++x, block += 2 * right) {
            half.At(x, y) = MeanOfFour(block[0], block[right], block[down], block[down + right], rounding);
        }
    }
    return half;
}

void PackPixels(std::span<const Argb> pixels, Format format, uint8_t* out) {
    if (BytesPerPixel(format) == sizeof(Argb)) {
        std::memcpy(out, pixels.data(), pixels.size_bytes());
        return;
    }
    if (format == Format::V8U8) {
        for (const Argb color : pixels) {
            *out++ = (color >> 16) ^ kSignBit;
            *out++ = (color >> 8) ^ kSignBit;
        }
        return;
    }
    for (const Argb color : pixels) {
        if (format != Format::A8) *out++ = Luminance(color);
        if (format != Format::L8) *out++ = color >> 24;
    }
}

void UnpackPixels(const uint8_t* in, Format format, std::span<Argb> pixels) {
    if (BytesPerPixel(format) == sizeof(Argb)) {
        std::memcpy(pixels.data(), in, pixels.size_bytes());
        // The top byte of this format carries no alpha, so it is filled in.
        if (format == Format::X8R8G8B8)
            for (Argb& color : pixels) color |= kOpaque;
        return;
    }
    if (format == Format::V8U8) {
        for (Argb& color : pixels) {
            color = kOpaque | 0xFF | uint32_t(in[0] ^ kSignBit) << 16 | uint32_t(in[1] ^ kSignBit) << 8;
            in += 2;
        }
        return;
    }
    for (Argb& color : pixels) {
        // A8 gives black with alpha, L8 opaque grey; bytes 0x80, 0x40 of a format with both give
        // 0x40808080.
        color = format != Format::A8 ? *in++ * kGreyStep : 0;
        color |= format != Format::L8 ? Argb{*in++} << 24 : kOpaque;
    }
}

std::vector<Argb> UnpackPixels(std::span<const uint8_t> bytes, Format format) {
    // A rest too short for a pixel is dropped: 10 bytes at four each give 2 pixels.
    std::vector<Argb> pixels(IsColorFormat(format) ? bytes.size() / BytesPerPixel(format) : 0);
    if (!pixels.empty()) UnpackPixels(bytes.data(), format, pixels);
    return pixels;
}

std::optional<Picture> DecodePicture(std::span<const uint8_t> file) {
    if (file.empty()) return std::nullopt;
    switch (file[0]) {  // each decoder checks the rest of its signature
        case 0xFF: return DecodeJpeg(file);
        case 0x89: return DecodePng(file);
        default: return DecodeDds(file);
    }
}

}  // namespace gfx
