// terrain/patches/bit_reader.h
//
// Reads the terrain storage's packed fields, least significant bit first. Like ByteReader it gives zeros past the end
// and remembers that it got there.
#pragma once

#include <algorithm>

#include "core/byte_reader.h"

class BitReader {
public:
    BitReader(ByteSpan bytes, size_t offset) : bytes_(bytes), bit_(offset * 8) {}

    bool Ok() const { return bit_ <= bytes_.size() * 8; }
    size_t Offset() const { return bit_ / 8; }

    // At most 16 bits.
    uint32_t Field(uint32_t width) {
        uint32_t word = 0;
        if (Offset() + sizeof word <= bytes_.size()) {
            std::memcpy(&word, &bytes_[Offset()], sizeof word);
        } else if (Offset() < bytes_.size()) {
            std::memcpy(&word, &bytes_[Offset()], bytes_.size() - Offset());
        }
        word >>= bit_ % 8;
        bit_ += width;
        return word & ((1u << width) - 1);
    }

    void SkipBits(size_t count) { bit_ += count; }
    void AlignToByte() { bit_ = (bit_ + 7) & ~size_t{7}; }
    void AlignToWord() { bit_ = (bit_ + 31) & ~size_t{31}; }

    // Whole bytes from the next byte on; none when fewer are left.
    ByteSpan Take(size_t size) {
        AlignToByte();
        SkipBits(size * 8);
        return Ok() ? bytes_.subspan(Offset() - size, size) : ByteSpan();
    }

private:
    ByteSpan bytes_;
    size_t bit_;
};
