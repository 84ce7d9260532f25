// weapons/local_player.h
//
// The user's own soldier, and what belongs to the user rather than to him.
#pragma once

#include <cstdint>

struct DCB;

struct LocalPlayerState {
    DCB* dcb = nullptr;    // null before a mission starts
    bool nvg = false;      // night vision is on
    int32_t nvg_gain = 0;  // 0 to 4

    bool binocular_view = false;  // in this tick
    int32_t jitter[2] = {};       // the binoculars look this far beside the aim: yaw and pitch
    int32_t view_shake = 0;       // ticks
};

inline LocalPlayerState LocalPlayer;

// Whether the weapon that he holds or mans shows the world by its heat.
bool player_UsesHeatSight();

// Whether he looks through a "Scoped" weapon's optic, or over a "Sighted" one's sights, and the zoom step: 1 or more.
bool player_GetWeaponZoom();
bool player_GetScopeZoom();
int32_t player_GetZoomLevel();

// Whether the weapon is a mounted one, whose optic is the view itself.
bool player_WeaponFlagCheck();
