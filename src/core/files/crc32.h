// core/files/crc32.h
//
// The game's checksum, for name hashes and for content that a server and its players must share.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// CRC-32/MPEG-2. No bytes give 0xFFFFFFFF.
uint32_t sys_Crc32(std::span<const uint8_t> bytes);

// That of a name in capitals: how a script names a sound or an effect to other machines.
uint32_t sys_NameHash(std::string_view name);
