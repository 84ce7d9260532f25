// vehicles/drive/smoothing.cpp
#include "vehicles/drive/drive.h"

#include <algorithm>

#include "netgame/net_game.h"
#include "weapons/local_player.h"

namespace {

constexpr int16_t kTurnTicks = 20;
constexpr int16_t kStaleTicks = 128;  // without word for so long, it slows down

constexpr struct {
    int32_t within;
    int16_t ticks;
} kSpreads[] = {{0x2AAA, 6}, {0x4000, 8}, {0x5555, 10}, {0x8000, 15}, {0x10000, 20}, {0x20000, 25}};

bool IsSteeredHere(const VehicleDcb& vehicle) { return vehicle.holder && player_IsLocal(*vehicle.holder); }

int16_t TicksFor(int32_t distance, const Smoothing& smoothing) {
    if (distance < smoothing.still_within) return 0;
    for (const auto& spread : kSpreads) {
        if (distance < spread.within) return spread.ticks;
    }
    return smoothing.most_ticks;
}

void Jump(VehicleDcb& vehicle, const Smoothing& smoothing) {
    vehicle.loc.pos = {vehicle.net_target.x, vehicle.net_target.y,
                       smoothing.snaps_z ? vehicle.net_target.z : vehicle.loc.pos.z};
    if (smoothing.snaps_yaw) vehicle.loc.yaw = vehicle.net_yaw;
    vehicle.net_step = {};
    vehicle.net_ticks = 0;
}

void PlanSteps(VehicleDcb& vehicle, const Smoothing& smoothing) {
    const FixVec3 way = vehicle.net_target - vehicle.prev_loc.pos;
    if (math_Length(way) > smoothing.snap_beyond) return Jump(vehicle, smoothing);
    const int16_t ticks = vehicle.net_ticks = TicksFor(math_Length(way), smoothing);
    const auto step = [](int32_t length, int32_t steps) { return steps != 0 ? (length + steps / 2) / steps : 0; };
    vehicle.net_step = {step(way.x, ticks), step(way.y, ticks), step(way.z, ticks),
                        step(vehicle.net_yaw - vehicle.prev_loc.yaw, kTurnTicks)};
}

}  // namespace

int32_t drive_SnapDistance(const VehicleDcb& vehicle, int32_t moving) {
    constexpr int32_t kAtRest = 293, kSnapAtRest = 2 * kFixOne;
    const AiRecord& ai = *vehicle.ai;
    // The host tells the speed that the driver wants; the vehicle may still be as fast as before he braked.
    const int32_t speed = math_FlatLength(vehicle.vel);
    if (std::max({math_Abs(ai.net_speed), math_Abs(ai.net_side), speed}) < kAtRest) return kSnapAtRest;
    // Its word of what the player here steers is as old as his line is long.
    return moving + (IsSteeredHere(vehicle) ? speed * static_cast<int32_t>(net_RoundTripTicks()) : 0);
}

void drive_FollowHost(VehicleDcb& vehicle, const Smoothing& smoothing) {
    AiRecord& ai = *vehicle.ai;
    if (vehicle.net_tick == 0) PlanSteps(vehicle, smoothing);
    const auto [x, y, z, yaw] = vehicle.net_step;
    if (vehicle.net_tick < kTurnTicks && smoothing.follows_yaw) vehicle.loc.yaw += yaw;
    if (vehicle.net_tick < vehicle.net_ticks) vehicle.loc.pos += {x, y, smoothing.follows_z ? z : 0};
    if (vehicle.net_tick < kStaleTicks) {
        ++vehicle.net_tick;
    } else {
        ai.net_speed = aiveh_Damp(ai.net_speed, 7);
        ai.net_side = aiveh_Damp(ai.net_side, 7);
    }

    ai.turret_place.yaw += (ai.turret_place2.yaw - ai.turret_place.yaw) / 8;  // whose steps would be seen
    if (IsSteeredHere(vehicle)) return;
    ai.want_speed = ai.net_speed;
    ai.ai_heading_copy = ai.net_side;
    ai.goal.yaw = ai.net_heading;
}
