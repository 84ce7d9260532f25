// weapons/ordnance/flares.cpp
//
// Flares fall, bounce and burn down, and offer themselves to seekers meanwhile.
#include "code/items/itemdef.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kFlareType = -1;  // as `type_index`
constexpr int32_t kToss = 0x538;
constexpr int32_t kAirBrake = 64552;
constexpr int32_t kHeatKept = 4055, kHeatShift = 12;
constexpr int32_t kTicksInRing = 10;
constexpr int kMostBounces = 8;
constexpr int32_t kBurntOut = -1;  // as `think_timer`

// The height of the ground is kept in `prev_loc`, for as long as it falls straight down.
void Ignite(RoundSlot& flare) {
    flare.heat = flare.def ? flare.def->heat_signature : 0;
    flare.type_index = kFlareType;
    flare.prev_loc.pos.z = polytrn_GetHeightInterp(flare.loc.pos.x, flare.loc.pos.y);
}

// False when it has no bounce left.
bool Bounce(RoundSlot& flare, int32_t ground) {
    flare.loc.pos.z = ground;
    if (flare.bounces >= kMostBounces) return false;
    flare.vel = {flare.vel.x >> 1, flare.vel.y >> 1, -flare.vel.z >> 2};
    ++flare.bounces;
    return flare.vel.z != 0;
}

}  // namespace

void ord_InitAirFlare(RoundSlot& flare) {
    if (const DCB* craft = flare.holder) {
        const FixVec3 moved = craft->loc.pos - craft->prev_loc.pos;
        flare.vel += {moved.x, moved.y, 0};
    }
    Ignite(flare);
}

void ord_InitGroundFlare(RoundSlot& flare) {
    flare.vel = (flare.holder ? flare.holder->vel : FixVec3{}) + FixVec3{0, 0, kToss};
    Ignite(flare);
}

void ord_MoveFlare(RoundSlot& flare) {
    FixVec3 &vel = flare.vel, &pos = flare.loc.pos;
    vel = {math_MulFixRound(vel.x, kAirBrake), math_MulFixRound(vel.y, kAirBrake), vel.z - kRoundGravity};
    pos += vel;
    flare.heat = static_cast<int16_t>(flare.heat * kHeatKept >> kHeatShift);
    flare.flare = rounds_SetFlare(flare.flare, kTicksInRing, flare);

    if (vel.x != 0 || vel.y != 0) flare.prev_loc.pos.z = polytrn_GetHeightInterp(pos.x, pos.y);
    const int32_t ground = flare.prev_loc.pos.z;
    const bool burns_on = flare.flare && !env_IsUnderWater(pos.z) && (pos.z > ground || Bounce(flare, ground));
    if (!burns_on) flare.think_timer = kBurntOut;
}
