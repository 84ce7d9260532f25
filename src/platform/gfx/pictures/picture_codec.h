// platform/gfx/pictures/picture_codec.h
//
// Pictures in plain memory, and the file formats they come from and go to: DDS, JPEG and PNG.
// Nothing here touches the device. Whatever a file holds, a decoder hands out 32-bit pixels;
// a file that is cut short, damaged or of an unknown kind gives no picture at all.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/gfx/states.h"

namespace gfx {

// Files that claim a longer side are refused before anything is allocated for them.
inline constexpr int kMaxPictureSide = 8192;

struct Picture {
    int width = 0;
    int height = 0;
    std::vector<Argb> pixels;  // top row first, no padding

    Picture() = default;
    Picture(int columns, int rows, Argb fill = 0)
        : width(columns), height(rows), pixels(static_cast<size_t>(columns) * rows, fill) {}

    Argb& At(int x, int y) { return pixels[static_cast<size_t>(y) * width + x]; }
    Argb At(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x]; }

    bool operator==(const Picture&) const = default;
};

// A picture that somebody else holds.
struct PictureView {
    int width = 0;
    int height = 0;
    std::span<const Argb> pixels;

    PictureView(int columns, int rows, std::span<const Argb> pixels) : width(columns), height(rows), pixels(pixels) {}
    PictureView(const Picture& picture) : PictureView(picture.width, picture.height, picture.pixels) {}
};

enum class Rounding { Nearest, Down };

// Of each channel. Two are summed at a time: each has eight spare bits above it.
constexpr Argb MeanOfFour(Argb a, Argb b, Argb c, Argb d, Rounding rounding) {
    constexpr uint32_t kLanes = 0x00FF00FF;
    const uint32_t bias = rounding == Rounding::Nearest ? 0x00020002 : 0;
    const auto mean = [&](int shift) {
        const uint32_t sum =
            (a >> shift & kLanes) + (b >> shift & kLanes) + (c >> shift & kLanes) + (d >> shift & kLanes);
        return ((sum + bias) >> 2 & kLanes) << shift;
    };
    return mean(0) | mean(8);
}

// The next mip level: each pixel is the mean of a 2 x 2 block. A side of 1 stays 1.
Picture HalvePicture(PictureView picture, Rounding rounding = Rounding::Nearest);

// Between 32-bit pixels and as many tightly packed ones of a colour format (IsColorFormat).
void PackPixels(std::span<const Argb> pixels, Format format, uint8_t* out);
void UnpackPixels(const uint8_t* in, Format format, std::span<Argb> pixels);

// As many whole pixels as the bytes hold; none for what is no colour format.
std::vector<Argb> UnpackPixels(std::span<const uint8_t> bytes, Format format);

// Between 32-bit pixels and the blocks of a compressed format (IsCompressed).
std::vector<uint8_t> CompressPixels(std::span<const Argb> pixels, int width, Format format);
std::vector<Argb> DecompressPixels(std::span<const uint8_t> blocks, int width, int height, Format format);

// DDS

struct DdsInfo {
    int width = 0;
    int height = 0;
    int levels = 0;                    // mip levels of each face, at least 1
    int faces = 0;                     // 1, or 6 for a cube: +X, -X, +Y, -Y, +Z, -Z
    Format format = Format::A8R8G8B8;  // Dxt1 to Dxt5, V8U8, or this for all others
};

// Nothing unless the header is sound and the file holds every level it promises. Volumes are refused.
std::optional<DdsInfo> ReadDdsInfo(std::span<const uint8_t> file);

// One level of one face, as the file holds it. The same conditions hold as for DecodeDds.
std::span<const uint8_t> StoredDdsLevel(std::span<const uint8_t> file, int level = 0, int face = 0);

// One level of one face. Nothing for a file that ReadDdsInfo refuses, or a level or face that it lacks.
std::optional<Picture> DecodeDds(std::span<const uint8_t> file, int level = 0, int face = 0);

// JPEG and PNG

std::optional<Picture> DecodeJpeg(std::span<const uint8_t> file);

// Any colour type and depth. A file that states its gamma (and is not sRGB) is corrected for a screen gamma of 2.2.
std::optional<Picture> DecodePng(std::span<const uint8_t> file);

// A JPEG, a PNG or the top level of a DDS, told apart by their first bytes.
std::optional<Picture> DecodePicture(std::span<const uint8_t> file);

// The bytes of the file; none for an empty picture. JPEG drops the alpha channel, PNG keeps it.
std::vector<uint8_t> EncodeJpeg(const Picture& picture, int quality_percent = 90);
std::vector<uint8_t> EncodePng(const Picture& picture);

}  // namespace gfx
