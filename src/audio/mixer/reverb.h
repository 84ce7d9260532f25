// audio/mixer/reverb.h
//
// The reverb presets, of which the player's surroundings choose one. They are read and kept; the mixer has no stage
// that would make them heard.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct ReverbPreset {
    std::array<uint16_t, 2> gains_a = {0x2000, 0x2000}, gains_b = {0x1000, 0x1800};
    int32_t delay_a = -2816, delay_b = -3960;  // in values at 22 kHz
    std::array<uint16_t, 4> gains_c = {};
};

inline std::array<ReverbPreset, 20> ReverbPresets;

// Reads "reverb.def" if there is one. An error in it ends the program.
void snd_LoadReverbDef();

// Answers the message for the first error.
std::optional<std::string> mix_LoadReverbPresets(std::string_view text);
