// glib/textures/texture_reduce.cpp
#include "glib/textures/texture_reduce.h"

#include <algorithm>
#include <cstring>

#include "core/byte_reader.h"
#include "glib/textures/texture.h"

namespace {

constexpr int kFewLevels = 3;

// In a DDS file.
constexpr size_t kLinearSizeOffset = 20;
constexpr size_t kFormatCodeOffset = 84;
constexpr size_t kBlocksOffset = 128;
constexpr int kBlockSide = 4;
constexpr size_t kDxt1BlockBytes = 8;
constexpr size_t kDxt5BlockBytes = 16;  // the alpha, then a DXT1 block

int FlagLimit(uint32_t flags, int device_limit) {
    if (flags & kTexLimit128) return 128;
    if (flags & kTexLimit256) return 256;
    return flags & kTexLimit512 ? 512 : device_limit;
}

int FlagHalvings(uint32_t flags) { return flags & kTexHalveTwice ? 2 : flags & kTexHalve ? 1 : 0; }

int HalvingsToFit(GSize size, int limit) {
    int halvings = 0;
    while ((std::max(size.width, size.height) >> halvings) > limit) ++halvings;
    return halvings;
}

size_t BlocksOfLevel(const gfx::DdsInfo& info, int level) {
    const auto blocks = [level](int side) { return (std::max(side >> level, 1) + kBlockSide - 1) / kBlockSide; };
    return static_cast<size_t>(blocks(info.width)) * blocks(info.height);
}

bool IsOpaque(std::span<const uint8_t> dxt5_blocks) {
    for (size_t at = 0; at < dxt5_blocks.size(); at += kDxt5BlockBytes)
        if (dxt5_blocks[at] != 0xFF || dxt5_blocks[at + 1] != 0xFF) return false;
    return true;
}

void PutWord(std::span<uint8_t> file, size_t offset, uint32_t word) { std::memcpy(&file[offset], &word, sizeof word); }

}  // namespace

int GLib::HalvingsOfPixels(GSize size, uint32_t flags, int device_limit) {
    const int asked = HalvingsToFit(size, FlagLimit(flags, device_limit)) + FlagHalvings(flags);
    return std::max(asked, HalvingsToFit(size, device_limit));
}

int GLib::HalvingsOfFile(GSize size, uint32_t flags, int device_limit) {
    return std::max(FlagHalvings(flags), HalvingsToFit(size, std::min(FlagLimit(flags, device_limit), device_limit)));
}

int GLib::MipLevelsOfPixels(GSize size, uint32_t flags) {
    int levels = 0;
    for (int side = std::min(size.width, size.height); side > 2; side /= 2) ++levels;
    return LimitLevels(levels, flags);
}

int GLib::LimitLevels(int levels, uint32_t flags) {
    if (flags & kTexOneLevel) return 1;
    return flags & kTexThreeLevels ? std::min(levels, kFewLevels) : levels;
}

gfx::Format GLib::ChooseTextureFormat(GFormatIndex index, uint32_t flags, GCompression compression) {
    if (!(flags & (kTexCompress | kTexCompressAlpha)) || !compression.dxt5) return FormatFromIndex(index);
    const bool needs_dxt5 = (flags & kTexCompressAlpha) && compression.keep_dxt5;
    return (flags & kTexCompressHard) && compression.dxt1 && !needs_dxt5 ? gfx::Format::Dxt1 : gfx::Format::Dxt5;
}

gfx::Picture GLib::Downsample2x2(gfx::PictureView source) { return gfx::HalvePicture(source, gfx::Rounding::Down); }

bool GLib::ConvertDXT5ToDXT1(std::span<uint8_t> dds_file) {
    const std::optional<gfx::DdsInfo> info = gfx::ReadDdsInfo(dds_file);
    if (!info || info->format != gfx::Format::Dxt5 || info->faces != 1) return false;
    const std::span<uint8_t> blocks = dds_file.subspan(kBlocksOffset);
    if (!IsOpaque(blocks.first(BlocksOfLevel(*info, 0) * kDxt5BlockBytes))) return false;

    size_t count = 0;
    for (int level = 0; level < info->levels; ++level) count += BlocksOfLevel(*info, level);
    for (size_t block = 0; block < count; ++block) {
        const auto color = blocks.subspan(block * kDxt5BlockBytes, kDxt5BlockBytes).last(kDxt1BlockBytes);
        std::ranges::copy(color, &blocks[block * kDxt1BlockBytes]);
    }

    PutWord(dds_file, kLinearSizeOffset, ByteReader(dds_file.subspan(kLinearSizeOffset)).U32() / 2);
    PutWord(dds_file, kFormatCodeOffset, static_cast<uint32_t>(gfx::Format::Dxt1));
    return true;
}
