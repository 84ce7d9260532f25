// weapons/ordnance/artillery.cpp
//
// Shells, which move themselves, and the barrage that calls them down.
#include "code/objects/frames.h"
#include "core/random.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/impacts.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kShellsInBarrage = 10;
constexpr int32_t kTicksBetweenShells = 32;
constexpr int32_t kShellHeight = 700 * kFixOne;
constexpr int32_t kBarrageSpread = 50 * kFixOne;  // times a random number below 2.0
constexpr int32_t kTwiceOneMask = 0x1FFFF;

constexpr int32_t kLeastSplashSpeed = 0x800;
constexpr int32_t kLastSteps = 2;  // one is counted off after the move, and the next sets it off

void CallShell(RoundSlot& barrage) {
    // It does not fly, so its pitch is free to hold its random numbers.
    auto state = static_cast<uint32_t>(barrage.loc.pitch);
    math_RandStep(state);
    const int32_t distance = math_MulFixRound(state & kTwiceOneMask, kBarrageSpread);
    const int32_t angle = barrage.loc.yaw - (math_RandStep(state) << 16);
    barrage.loc.pitch = static_cast<int32_t>(state);

    Placement sky = {barrage.loc.pos + math_AlongYaw(angle, distance), barrage.loc.yaw, math_Degrees(-90),
                     barrage.loc.roll};
    sky.pos.z = polytrn_GetCeiling(sky.pos.x, sky.pos.y) + kShellHeight;
    wpn_LaunchRound(sky, barrage.holder, ammo_FindByName("ARTYRND"));
}

void Fall(RoundSlot& round) {
    round.prev_loc = round.loc;
    rounds_ApplyDrag(0, round, false);
    round.vel.z -= kRoundGravity;
    round.loc.pos += round.vel;
}

bool HasEnteredWater(const RoundSlot& round) {
    const int32_t level = EnvDef.water_level;
    return level != 0 && round.prev_loc.pos.z > level && round.loc.pos.z <= level;
}

void SetOff(RoundSlot& shell, int32_t steps_left) {
    shell.ammo_flags.Set(AmmoFlag::kDetonateNow);
    shell.think_timer = steps_left;
}

// True when it has come down.
bool StepShell(RoundSlot& shell, bool for_real) {
    Fall(shell);
    FixVec3& pos = shell.loc.pos;

    // What stands on the ground is met before it, however little.
    RoundQuery path = rounds_QueryFor(shell, shell.prev_loc.pos, pos);
    const int32_t ground = polytrn_GetHeightInterp(pos.x, pos.y);
    if (rounds_HitTestWorld(path).hit) {
        pos = path.At(std::max(path.hit_distance - kSkinDepth, 0));
        if (for_real) rounds_ComputeDamage(*path.hit_dcb, path, shell);
    } else if (HasEnteredWater(shell) && ground < EnvDef.water_level && path.length >= kLeastSplashSpeed) {
        const FixVec3 splash = {pos.x, pos.y, EnvDef.water_level};
        if (for_real) ammo_PlayImpact(ImpactTag::kWater, rounds_AmmoOf(shell), {.pos = splash, .play = kSeenAndHeard});
        shell.vel = {shell.vel.x / 4, shell.vel.y / 4, shell.vel.z};
        return true;
    } else if (pos.z < ground) {
        pos.z = ground;  // a blast under the ground would be smothered
    } else {
        return false;
    }
    shell.ammo_flags.Clear(AmmoFlag::kSplashed);
    return true;
}

}  // namespace

// All follows from its age, so that a loaded game goes on with it.
void ord_MoveBarrage(RoundSlot& round) {
    round.vel = {};
    const int32_t age = rounds_Age(round), firing = age - rounds_AmmoOf(round).arm_age;
    const bool is_due = ((round.loc.roll >> 16 ^ age) & (kTicksBetweenShells - 1)) == 0;
    if (firing > 0 && firing <= kShellsInBarrage * kTicksBetweenShells && is_due) CallShell(round);
    ord_SendState(round, MissileNews::kLaunchAim);  // in every step, on purpose
}

void ord_MoveShell(DCB& object) {
    RoundSlot* shell = AsRound(&object);
    if (!shell) return;
    if (StepShell(*shell, true) || shell->think_timer == kLastSteps) SetOff(*shell, kLastSteps);
    shell->mat = dcb_BuildMatrix(*shell);
}

void ord_PreviewShell(RoundSlot& shell) {
    if (!shell.ammo_flags.Has(AmmoFlag::kDetonateNow) && StepShell(shell, false)) SetOff(shell, 0);
}

void dcb_FallStep(RoundSlot& round) {
    Fall(round);
    FixVec3& pos = round.loc.pos;
    const bool in_water = HasEnteredWater(round) && polytrn_GetHeight(pos.x, pos.y) < EnvDef.water_level;
    if (in_water || pos.z < polytrn_GetHeight(pos.x, pos.y)) {
        pos.z = in_water ? EnvDef.water_level : polytrn_GetHeightInterp(pos.x, pos.y);
        round.ammo_flags.SetIf(in_water, AmmoFlag::kSplashed);
        SetOff(round, 0);
    }
    round.prev_loc = round.loc;
}
