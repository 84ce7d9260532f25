// effects/debris.h
//
// Flying debris: the pieces that wrecks and plants throw off.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// The kind of piece that is called "HULL", "WHEEL", "CHUNK_S" and so on.
uint8_t debris_KindByName(std::string_view name);

// What each kind of plant sheds; 0 until that is loaded.
enum class FoliageKind { kCactus, kPalm, kScrub, kBanana, kPine, kCbls, kSpin, kMarsh };
inline std::array<int32_t, 8> FoliageDebris;
