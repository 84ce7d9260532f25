// vehicles/damage.h
//
// What a vehicle does to itself: crashes, falls, drowning. Nobody answers for it, and only the host counts it.
#pragma once

#include "code/dcb.h"
#include "netgame/net_game.h"

inline void aiveh_Destroy(DCB& vehicle) {
    vehicle.hit_points = 0;
    vehicle.killer = nullptr;
}

// Whether it can be hurt, and its damage counts on this machine.
inline bool aiveh_IsFragile(const DCB& vehicle) {
    return NetGame.is_host && !vehicle.flags.Has(DcbFlag::kIndestructible);
}

// Also what can't be hurt, on purpose: in the water, on its roof, and by a motorbike's lighter crashes.
inline void aiveh_WearDown(DCB& vehicle, double damage) {
    if (!NetGame.is_host || vehicle.hit_points <= 0 || damage < 1) return;
    if (damage >= vehicle.hit_points) return aiveh_Destroy(vehicle);
    vehicle.hit_points = static_cast<int16_t>(vehicle.hit_points - static_cast<int>(damage));
}

inline void aiveh_Hurt(DCB& vehicle, double damage) {
    if (aiveh_IsFragile(vehicle)) aiveh_WearDown(vehicle, damage);
}
