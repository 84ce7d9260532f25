// tools/missions/ground.h
//
// What the builder of missions knows of a terrain: how high it is, and what covers it. The terrain's own step leaves
// this in the kit as "TERRAIN.ground". The map lies at x 0 to 1024 and y 0 to -1024, with sea all round.
#pragma once

#include "render/models/surface_kind.h"
#include "tools/picture.h"

// Heights in 256ths of a metre, one a metre; a SurfaceKind for every two metres.
Bytes EncodeGround(const std::vector<uint16_t>& heights, const Grid<uint8_t>& kinds, float sea_level);

// All in 16.16 metres.
class Ground {
public:
    explicit Ground(ByteSpan encoded);
    explicit Ground(int32_t flat_height) : lowest_(flat_height) {}  // a lawn

    // Where a thing comes to rest: on the ground, or on the sea above it.
    int32_t HeightAt(int32_t x, int32_t y) const;
    SurfaceKind KindAt(int32_t x, int32_t y) const;

private:
    int64_t Sample(int column, int row) const;

    int32_t lowest_;
    ByteSpan heights_, kinds_;
};
