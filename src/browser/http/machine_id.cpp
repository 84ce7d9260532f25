// browser/http/machine_id.cpp
#include "browser/http/machine_id.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

MachineId web_MachineId(PlVolume volume) {
    MachineId id = {};
    const auto mix_word = [&](size_t index, uint32_t word) {
        for (size_t i = 0; i < 4; ++i) id[4 * index + i] ^= static_cast<uint8_t>(word >> 8 * i);
    };
    const auto mix_text = [&](std::string_view text) {
        for (size_t i = 0; i < std::min(text.size(), id.size()); ++i) id[i] ^= text[i];
    };

    char digits[9];
    std::snprintf(digits, sizeof digits, "%08X", volume.serial);
    for (size_t i = 0; i < 8; ++i) {
        id[i] ^= digits[i];
        id[15 - i] ^= digits[i];
    }
    mix_word(0, volume.serial);
    mix_word(1, volume.serial ^ volume.longest_name);
    mix_word(2, volume.serial ^ volume.flags);
    mix_word(3, volume.serial);
    mix_text(volume.name);
    mix_text(volume.file_system);
    if (id[0] != 0) return id;
    // It would be an empty text as a key.
    ++volume.serial;
    return web_MachineId(volume);
}

std::string web_ScrambleKey(const MachineId& id) { return std::string(id.begin(), std::ranges::find(id, 0)); }
