// core/files/config_file.h
//
// The two forms of a configuration file, for core/files/config.cpp.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/files/config.h"

// Longer ones are cut.
inline constexpr size_t kMaxConfigSectionName = 127;
inline constexpr size_t kMaxConfigText = 255;  // a key, or all the values of a line

inline constexpr std::string_view kConfigBinaryMark = "CBIN";

// Lines that make no sense are passed over.
std::vector<ConfigSection> config_ParseText(std::string_view text);

// Unscrambles the file where it stands. Nothing when it is damaged.
std::optional<std::vector<ConfigSection>> config_ParseBinary(std::span<uint8_t> file);

// A section's name as it is kept and compared.
std::string config_SectionName(std::string_view written);
