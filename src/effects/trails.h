// effects/trails.h
//
// Smoke and tracer trails: ribbons through the points that a round has passed. Whoever takes a trail feeds it points
// and ends it; it then fades and frees itself.
#pragma once

#include <cstdint>
#include <span>

#include "core/types.h"

struct Trail;

// Types are 1 to 12, as the ammunition names them.
inline constexpr int32_t kTrailGlow = 8;  // a laser's beam

void trail_InitPool();   // at a mission's start
void trail_UpdateAll();  // once a tick
void trail_FreeAll();

// Null when all 256 are in use. The other operations take null, and do nothing.
Trail* trail_Alloc(int32_t type);
void trail_AddPoint(Trail* trail, FixVec3 position);
void trail_End(Trail* trail);

// How its owner is to swing the points about its path. Both 0 for null.
struct TrailWobble {
    int32_t rate;       // binary angle in a tick
    int32_t amplitude;  // 16.16
};
TrailWobble trail_Wobble(const Trail* trail);

// Drawing

void trail_DrawInUse();

// The caller's own points in the style of a type.
void trail_DrawPoints(int32_t type, std::span<const FixVec3> points);

// Whether any trail distorts the picture behind it; and those trails, which find it in the slot kSlotDistortion.
bool trail_AnyActive();
void trail_DrawAll();
