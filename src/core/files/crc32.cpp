// core/files/crc32.cpp
#include "core/files/crc32.h"

#include <array>

#include "core/byte_reader.h"
#include "core/text/strings.h"

namespace {

// Computes a checksum with the highest bit first, eight bytes per step through tables built at
// compile time, and the rest byte by byte.
constexpr uint32_t kPolynomial = 0x04C11DB7;

// The remainders of a byte with none to seven bytes after it, so that eight bytes are taken in one step.
constexpr size_t kStride = 8;
constexpr auto kRemainders = [] {
    std::array<std::array<uint32_t, 256>, kStride> table{};
    for (uint32_t byte = 0; byte < 256; ++byte) {
        uint32_t crc = byte << 24;
        for (auto& after : table) {
            // The remainder carries over from table to table, so each one stands for one more zero
            // byte behind the first.
            for (int bit = 0; bit < 8; ++bit) crc = (crc << 1) ^ (crc >> 31 ? kPolynomial : 0);
            after[byte] = crc;
        }
    }
    return table;
}();

}  // namespace

uint32_t sys_Crc32(std::span<const uint8_t> bytes) {
    uint32_t crc = 0xFFFFFFFF;
    for (; bytes.size() >= kStride; bytes = bytes.subspan(kStride)) {
        uint32_t next = 0;
        for (size_t i = 0; i < kStride; ++i) {
            // The running checksum overlaps only the first four bytes, its highest byte first.
            const uint8_t carried = i < sizeof crc ? crc >> (24 - 8 * i) : 0;
            // The first of eight bytes has seven behind it and so uses table 7; the last uses
            // table 0.
            next ^= kRemainders[kStride - 1 - i][bytes[i] ^ carried];
        }
        crc = next;
    }
    for (const uint8_t byte : bytes) crc = (crc << 8) ^ kRemainders[0][(crc >> 24) ^ byte];
    return crc;
}

uint32_t sys_NameHash(std::string_view name) { return sys_Crc32(AsBytes(str_UpperCopy(name))); }
