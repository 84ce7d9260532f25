// tests/support/dds_file.h
//
// DDS files for fixtures: a header made from a short description, then the bytes of all faces and levels as given.
#pragma once

#include <array>
#include <string_view>

#include "tools/byte_writer.h"

struct DdsShape {
    uint32_t width = 4, height = 4;
    std::string_view code = "";  // "DXT1", "DXT3", "DXT5"; none for plain pixels
    uint32_t levels = 1;
    bool cube = false;

    // Of plain pixels; by default 0xAARRGGBB.
    uint32_t pixel_flags = 0x41;
    uint32_t bits = 32;
    std::array<uint32_t, 4> rgba_masks = {0xFF0000, 0xFF00, 0xFF, 0xFF000000};
};

inline Bytes DdsFile(const DdsShape& shape, ByteSpan data) {
    std::array<uint32_t, 32> words = {0x20534444, 124, 0x1007, shape.height, shape.width};
    words[19] = 32;
    words[20] = shape.code.empty() ? shape.pixel_flags : 0x4;
    words[21] = ByteReader(AsBytes(shape.code)).U32();
    words[22] = shape.bits;
    std::copy(shape.rgba_masks.begin(), shape.rgba_masks.end(), &words[23]);
    words[27] = 0x1000;
    words[28] = shape.cube ? 0xFE00 : 0;
    if (shape.levels > 1) {
        words[2] |= 0x20000;
        words[7] = shape.levels;
        words[27] |= 0x400008;
    }
    Bytes file(sizeof words + data.size());
    std::memcpy(file.data(), words.data(), sizeof words);
    std::copy(data.begin(), data.end(), file.begin() + sizeof words);
    return file;
}
