// platform/gfx/pictures/picture_compress.cpp
//
// Pixels into blocks of 4 x 4, each with two colours that its pixels lie between.
#include <string.h>  // the header below forgets it

#include <algorithm>
#include <cstring>

#define STB_DXT_STATIC
#define STB_DXT_IMPLEMENTATION
#include <stb_dxt.h>

#include "platform/gfx/pictures/picture_codec.h"

namespace gfx {
namespace {

constexpr size_t kPixels = kBlockSide * kBlockSide;
constexpr uint8_t kOpaqueFrom = 128;
constexpr size_t kAlphaBytes = 8;  // in front of the colours, in all formats but Dxt1

// In the order of the compressor: red, green, blue, alpha. A block that hangs over an edge repeats the last pixels.
using Block = std::array<std::array<uint8_t, 4>, kPixels>;

Block BlockAt(std::span<const Argb> pixels, int width, int left, int top) {
    const int height = static_cast<int>(pixels.size()) / width;
    Block block;
    for (int i = 0; i < static_cast<int>(kPixels); ++i) {
        const int x = std::min(left + i % kBlockSide, width - 1), y = std::min(top + i / kBlockSide, height - 1);
        const Argb pixel = pixels[static_cast<size_t>(y) * width + x];
        block[i] = {static_cast<uint8_t>(pixel >> 16), static_cast<uint8_t>(pixel >> 8), static_cast<uint8_t>(pixel),
                    static_cast<uint8_t>(pixel >> 24)};
    }
    return block;
}

// Dxt3: four bits of alpha a pixel.
void StoreAlphas(const Block& block, uint8_t* out) {
    for (size_t i = 0; i < kPixels; i += 2) *out++ = (block[i][3] + 8) / 17 | (block[i + 1][3] + 8) / 17 << 4;
}

int Distance(const std::array<uint8_t, 4>& pixel, const std::array<int, 3>& color) {
    int sum = 0;
    for (int i = 0; i < 3; ++i) sum += (pixel[i] - color[i]) * (pixel[i] - color[i]);
    return sum;
}

// Dxt1 can leave pixels out. Its ends then stand in rising order, and there is only one colour between them.
void CutOut(const Block& block, uint8_t* out) {
    uint16_t ends[2];
    std::memcpy(ends, out, sizeof ends);
    if (ends[0] > ends[1]) std::swap(ends[0], ends[1]);
    std::array<std::array<int, 3>, 3> palette;
    for (int i = 0; i < 2; ++i)
        palette[i] = {(ends[i] >> 11) * 255 / 31, (ends[i] >> 5 & 63) * 255 / 63, (ends[i] & 31) * 255 / 31};
    for (int i = 0; i < 3; ++i) palette[2][i] = (palette[0][i] + palette[1][i]) / 2;

    uint32_t indices = 0;
    for (size_t i = 0; i < kPixels; ++i) {
        const auto nearest =
            std::ranges::min_element(palette, {}, [&](const auto& c) { return Distance(block[i], c); });
        const uint32_t index = block[i][3] < kOpaqueFrom ? 3 : nearest - palette.begin();
        indices |= index << 2 * i;
    }
    std::memcpy(out, ends, sizeof ends);
    std::memcpy(out + sizeof ends, &indices, sizeof indices);
}

}  // namespace

std::vector<uint8_t> CompressPixels(std::span<const Argb> pixels, int width, Format format) {
    const int height = static_cast<int>(pixels.size()) / width;
    std::vector<uint8_t> blocks(BytesPerImage(format, width, height));
    uint8_t* out = blocks.data();
    for (int top = 0; top < height; top += kBlockSide) {
        for (int left = 0; left < width; left += kBlockSide, out += BytesPerBlock(format)) {
            const Block block = BlockAt(pixels, width, left, top);
            const bool graded = format == Format::Dxt5;
            stb_compress_dxt_block(out + (format == Format::Dxt3 ? kAlphaBytes : 0), block[0].data(), graded,
                                   STB_DXT_NORMAL);
            if (format == Format::Dxt3) StoreAlphas(block, out);
            const auto is_clear = [](const auto& pixel) { return pixel[3] < kOpaqueFrom; };
            if (format == Format::Dxt1 && std::ranges::any_of(block, is_clear)) CutOut(block, out);
        }
    }
    return blocks;
}

}  // namespace gfx
