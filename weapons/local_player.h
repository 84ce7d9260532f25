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
};

inline LocalPlayerState LocalPlayer;

// Whether the weapon that he holds or mans shows the world by its heat.
bool player_UsesHeatSight();
