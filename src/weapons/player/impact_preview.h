// weapons/player/impact_preview.h
//
// Where the local player's shell would come down, for the weapons that show it: a probe is flown anew in every tick,
// and its end goes into LocalPlayer's `impact_point`, `impact_range` and `impact_spread`, and onto the map.
#pragma once

// Takes at most a sixty-fourth of a second. A flight that is longer than that shows nothing.
void player_PredictImpact();
