// vehicles/drive/smoothing.cpp
#include <algorithm>

#include "netgame/net_game.h"
#include "netgame/own_track.h"
#include "vehicles/drive/drive.h"
#include "weapons/local_player.h"

namespace {

constexpr int16_t kTurnTicks = 20;
constexpr int16_t kStaleTicks = 128;  // without word for so long, it slows down

constexpr struct {
    int32_t within;
    int16_t ticks;
} kSpreads[] = {{0x2AAA, 6}, {0x4000, 8}, {0x5555, 10}, {0x8000, 15}, {0x10000, 20}, {0x20000, 25}};

// Of what the player here steers.
OwnTrack g_own_track;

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
    constexpr uint32_t kMostTicksAhead = 3;  // it brakes so hard that it would leap back from farther ahead
    const bool own = IsSteeredHere(vehicle);
    const FixVec3 told = vehicle.net_target, now = vehicle.prev_loc.pos;
    const FixVec3 nearest = own ? g_own_track.NearestTo(told, now) : now;
    const FixVec3 ahead = own ? FixVec3{} : net_WayUntilAShotArrives(vehicle.vel, kMostTicksAhead);
    if (math_Distance(told, nearest) > smoothing.snap_beyond + math_Length(ahead)) return Jump(vehicle, smoothing);
    const FixVec3 way = told + ahead - now;
    const int16_t ticks = vehicle.net_ticks = TicksFor(math_Length(way), smoothing);
    const auto step = [](int32_t length, int32_t steps) { return steps != 0 ? (length + steps / 2) / steps : 0; };
    vehicle.net_step = {step(way.x, ticks), step(way.y, ticks), step(way.z, ticks),
                        step(vehicle.net_yaw - vehicle.prev_loc.yaw, kTurnTicks)};
}

}  // namespace

int32_t drive_SnapDistance(const VehicleDcb& vehicle, bool reported_slow, int32_t moving) {
    constexpr int32_t kSnapWhenSlow = 2 * kFixOne;
    // Wheels in the air don't brake: the host's report must bring it down.
    const bool is_flung = vehicle.flags.Has(DcbFlag::kAirborne) && vehicle.ai->def->type != AiType::kHelo;
    if (!IsSteeredHere(vehicle) || is_flung) return reported_slow ? kSnapWhenSlow : moving;
    // The report is of the speed that he wants. His vehicle may still be as fast as before he braked; and the host's
    // goes on until it hears of that.
    const int32_t speed = math_FlatLength(vehicle.vel);
    if (std::max(math_Abs(vehicle.ai->net_speed), speed) < kSlowReport) return kSnapWhenSlow;
    return moving + speed * static_cast<int32_t>(net_RoundTripTicks()) / 2;
}

void drive_FollowHost(VehicleDcb& vehicle, const Smoothing& smoothing) {
    AiRecord& ai = *vehicle.ai;
    if (IsSteeredHere(vehicle)) g_own_track.Note(vehicle.prev_loc.pos);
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

    if (IsSteeredHere(vehicle)) return;
    ai.want_speed = ai.net_speed;
    ai.ai_heading_copy = ai.net_side;
    ai.goal.yaw = ai.net_heading;
}
