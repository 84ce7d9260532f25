// netgame/packed_value.h
//
// A 16.16 length in 16 bits: twelve of mantissa, three of shift, and the sign. The step grows with the value, from
// half a millimetre below 2 m to half a metre at 1,000 m; packing rounds to the nearest step.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

constexpr uint16_t net_PackValue16(int32_t value) {
    const uint32_t sign = value < 0;
    const auto size = static_cast<uint32_t>(sign ? ~value : value);
    const int shift = std::max(static_cast<int>(std::bit_width(size)) - 16, 0) | 1;
    const uint32_t mantissa = std::min((size + (8u << shift)) >> shift, 0xFFFFu) & 0xFFF0;
    return static_cast<uint16_t>(mantissa | static_cast<uint32_t>(shift - 1) | sign);
}

constexpr int32_t net_UnpackValue16(uint16_t packed) {
    return ((packed & 0xFFF0) << ((packed & 0xF) | 1)) ^ -(packed & 1);
}
