// hud/marks/hit_directions.h
//
// From which side the player was hit, or nearly: for a second a slice of a ring round the radar blinks.
// hud_AddHitDirection (hud/markers.h) reports them.
#pragma once

#include <bitset>
#include <cstdint>

#include "core/types.h"
#include "glib/screen.h"

struct HitRing {
    std::bitset<24> hit, missed;  // by slice
};

struct HitRings {
    HitRing wide;    // 12 slices
    HitRing narrow;  // 24, for snipers
};
// As HudContext's object sees them when he faces `yaw`.
HitRings hud_LitHitRings(int32_t yaw);
bool hud_HitsBlinkOn();

inline constexpr float kRingReach = 1.25f;  // of the radar's radius

// The slice of a ring that lies that way from one who faces `yaw`. They count to the left.
uint32_t hud_SliceOf(FixVec3 way, int32_t yaw, uint32_t slices);

// Ages the hits and the markers by a tick.
void hud_TimeStep();

// Round the radar's window, which is in pixels.
void hud_DrawHitRings(const gfx::Rect& window, int32_t heading);

void hud_ClearHitDirections();
