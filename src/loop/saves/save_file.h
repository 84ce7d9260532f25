// loop/saves/save_file.h
//
// A ".bmx" file: a header, then sections of equal records. The header says where each section lies.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "core/byte_reader.h"

struct SavedSection {
    uint32_t offset, count, record_bytes, unused;
};
inline constexpr size_t kSavedSections = 37;

inline constexpr uint32_t kSaveTag = 0x42313037;

struct SaveFileHeader {
    uint32_t length;
    uint32_t tag;
    std::array<char, 24> mission_file, description;  // always terminated
    uint32_t mission_crc;
    uint32_t losses_met, wins_met, losses_shown, wins_shown;  // as in MissionEventState
    uint32_t parity;
    uint32_t game_tick;
    int32_t weapon;  // the key of the one in his hand; 0 = none
    std::array<uint8_t, 128> filler;
    std::array<SavedSection, kSavedSections> sections;  // all 0 for one that is not written
    std::array<uint8_t, 256> last_filler;
};
static_assert(sizeof(SaveFileHeader) == 1064);

// The running mission as a file, with that many saves left. The description is cut to its field.
std::vector<uint8_t> save_WriteFile(std::string_view description, uint8_t saves_left);

// Nothing when the bytes do not begin with a header of ours.
std::optional<SaveFileHeader> save_ReadHeader(ByteSpan file);

// Lays the file over the running mission, which has just started. What is wrong with a file that cannot be loaded, for
// the player's log; empty when it was loaded. Almost all of that is found out before anything is changed.
std::string save_ApplyFile(ByteSpan file);
