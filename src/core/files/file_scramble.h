// core/files/file_scramble.h
//
// The two key streams that data files are scrambled with, for the game and for the builder of its archives.
// Applying one twice gives the bytes back.
#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "core/random.h"

// Archive entries and binary configuration files.
inline void scramble_ApplyRotatingKey(std::span<uint8_t> bytes, uint32_t key) {
    for (uint8_t& byte : bytes) {
        key = std::rotl(key, 7);
        byte ^= static_cast<uint8_t>(key);
    }
}

// Text files, which are also stored back to front.
inline void scramble_ApplyRandomKey(std::span<uint8_t> bytes, uint32_t seed) {
    for (uint8_t& byte : bytes) byte ^= static_cast<uint8_t>(math_RandStep(seed));
}
