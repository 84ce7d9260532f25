// terrain/query.h
//
// What the game asks of the ground: its height, slope and material under a point, and whether a segment meets it.
// Positions are the world's, in 16.16. Off the terrain, and while none is loaded, the ground is flat at height 0.
// Nothing here allocates or changes anything.
#pragma once

#include <optional>

#include "core/types.h"
#include "render/models/surface_kind.h"
#include "terrain/ground/height_map.h"

// The sample at the north-west corner of the point's square: fast, and stepped.
int32_t polytrn_GetHeight(int32_t x, int32_t y);

// Between the square's four samples: what things stand on.
int32_t polytrn_GetHeightInterp(int32_t x, int32_t y);

// The same at a column and row of the height map itself (16.16), which wraps; sectors and locks play no part.
int32_t polytrn_MapHeightInterp(int32_t column, int32_t row);

// Nothing off the terrain.
std::optional<GroundSlope> polytrn_GetSlope(int32_t x, int32_t y);

// A smooth sheet over the highest ground of every 16 units, for what flies.
int32_t polytrn_GetCeiling(int32_t x, int32_t y);

// Bit n is set where foliage type n grows.
uint8_t polytrn_GetFoliageByte(int32_t x, int32_t y);

// The first tile on the point, else the char map. Dirt without a char map; under water off the terrain.
SurfaceKind polytrn_GetTileAttr(int32_t x, int32_t y);

// Whether a tile touches the square. Mind the second argument: it runs along the map's rows, so it is -y.
bool polytrn_TilesInSquare(int32_t x, int32_t row, int32_t half_size);

// The colour map times its alpha and twice the terrain's light. Sectors play no part; 0 before the textures are made.
Argb polytrn_GetLitColor(int32_t x, int32_t y);

struct GroundTrace {
    bool clear;     // the segment does not meet the ground
    FixVec3 point;  // where it does; else its end
};

// Coarse, in steps of 4 units against the lowest ground there: may miss a thin ridge. A segment that ends under the
// ground is blocked at its start.
GroundTrace polytrn_RayHit(FixVec3 start, FixVec3 end);

// Fine, in steps of one unit: the point is the first one found at or below the surface. An upright segment is blocked
// only when it crosses the surface. Without a height map every segment is blocked at its start.
GroundTrace polytrn_SegmentHit(FixVec3 start, FixVec3 end);

// The fine test with the point moved onto the surface.
GroundTrace polytrn_LineOfSight(FixVec3 start, FixVec3 end);

// Whether the scene's camera can see the top or a side of an object of that size over the hills.
bool polytrn_VisibleFromCamera(FixVec3 position, int32_t size);
