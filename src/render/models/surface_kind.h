// render/models/surface_kind.h
//
// What a surface is made of, for footsteps, impacts and wheels. Char maps, tile strips and models store these numbers.
#pragma once

#include <cstdint>

// A file may hold any other byte too.
enum class SurfaceKind : uint8_t {
    kNull,  // nothing in particular
    kDirt,
    kGrass,
    kSnow,
    kCement,
    kSand,
    kPackedDirt,
    kUnderwater,
    kRailroad,
    kMud,
    kIce,
    kQuicksand,
    kStone,
    kWood,
    kMetal,
    kGlass,
    kCloth,
    kFoliage,
    kHeavyMetal,
    kFlesh,
    kBodyArmor,  // models only
};
