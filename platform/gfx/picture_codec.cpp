// platform/gfx/picture_codec.cpp
#include "platform/gfx/picture_codec.h"

#include <algorithm>

namespace gfx {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;
constexpr uint32_t kGreyStep = 0x010101;

// Two channels at a time: each has eight spare bits above it for the sum.
uint32_t MeanOfFour(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    constexpr uint32_t kLanes = 0x00FF00FF;
    constexpr uint32_t kHalf = 0x00020002;
    const auto mean = [&](int shift) {
        const uint32_t sum =
            (a >> shift & kLanes) + (b >> shift & kLanes) + (c >> shift & kLanes) + (d >> shift & kLanes);
        return ((sum + kHalf) >> 2 & kLanes) << shift;
    };
    return mean(0) | mean(8);
}

// The weights add up to 256, so that a grey keeps its value.
uint8_t Luminance(uint32_t pixel) {
    return static_cast<uint8_t>((54 * (pixel >> 16 & 0xFF) + 183 * (pixel >> 8 & 0xFF) + 19 * (pixel & 0xFF) + 128) >>
                                8);
}

uint32_t UnpackPixel(const uint8_t* in, Format format) {
    switch (format) {
        case Format::A8R8G8B8: return in[0] | in[1] << 8 | in[2] << 16 | uint32_t{in[3]} << 24;
        case Format::X8R8G8B8: return in[0] | in[1] << 8 | in[2] << 16 | kOpaque;
        case Format::A8: return uint32_t{in[0]} << 24;
        case Format::L8: return in[0] * kGreyStep | kOpaque;
        case Format::A8L8: return in[0] * kGreyStep | uint32_t{in[1]} << 24;
        default: return 0;
    }
}

// The pixel's bytes in the format, the first one lowest.
uint32_t PackPixel(uint32_t pixel, Format format) {
    switch (format) {
        case Format::A8R8G8B8: return pixel;
        case Format::X8R8G8B8: return pixel | kOpaque;
        case Format::A8: return pixel >> 24;
        case Format::L8: return Luminance(pixel);
        case Format::A8L8: return Luminance(pixel) | pixel >> 24 << 8;
        default: return 0;
    }
}

}  // namespace

Picture HalvePicture(const Picture& picture) {
    if (picture.pixels.empty()) return {};
    Picture half(std::max(picture.width / 2, 1), std::max(picture.height / 2, 1));
    const int right = picture.width > 1 ? 1 : 0;
    const int down = picture.height > 1 ? picture.width : 0;
    for (int y = 0; y < half.height; ++y) {
        const uint32_t* block = &picture.pixels[static_cast<size_t>(2 * y) * picture.width];
        for (int x = 0; x < half.width; ++x, block += 2 * right) {
            half.At(x, y) = MeanOfFour(block[0], block[right], block[down], block[down + right]);
        }
    }
    return half;
}

std::vector<Argb> UnpackPixels(std::span<const uint8_t> bytes, Format format) {
    const size_t step = BytesPerPixel(format);
    if (step == 0) return {};
    std::vector<Argb> pixels(bytes.size() / step);
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = UnpackPixel(&bytes[i * step], format);
    return pixels;
}

std::vector<uint8_t> PackPixels(std::span<const Argb> pixels, Format format) {
    const size_t step = BytesPerPixel(format);
    std::vector<uint8_t> bytes(pixels.size() * step);
    for (size_t i = 0; i < pixels.size(); ++i) {
        const uint32_t packed = PackPixel(pixels[i], format);
        for (size_t k = 0; k < step; ++k) bytes[i * step + k] = static_cast<uint8_t>(packed >> 8 * k);
    }
    return bytes;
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
