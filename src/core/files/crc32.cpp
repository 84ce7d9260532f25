// core/files/crc32.cpp
#include "core/files/crc32.h"

#include <array>

#include "core/byte_reader.h"
#include "core/text/strings.h"

namespace {

constexpr uint32_t kPolynomial = 0x04C11DB7;

constexpr auto kRemainders = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < table.size(); ++byte) {
        uint32_t crc = byte << 24;
        for (int bit = 0; bit < 8; ++bit) crc = (crc << 1) ^ (crc >> 31 ? kPolynomial : 0);
        table[byte] = crc;
    }
    return table;
}();

}  // namespace

uint32_t sys_Crc32(std::span<const uint8_t> bytes) {
    uint32_t crc = 0xFFFFFFFF;
    for (const uint8_t byte : bytes) crc = (crc << 8) ^ kRemainders[(crc >> 24) ^ byte];
    return crc;
}

uint32_t sys_NameHash(std::string_view name) { return sys_Crc32(AsBytes(str_UpperCopy(name))); }
