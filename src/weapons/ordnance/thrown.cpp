// weapons/ordnance/thrown.cpp
//
// What is thrown: grenades and rocks, which bounce until their time is up, and charges, which fly until they lie still.
#include "code/classes/movers.h"
#include "code/objects/frames.h"
#include "core/random.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/hull_traces.h"
#include "weapons/impacts.h"
#include "weapons/line_of_sight.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kGentleGravity = 55;
constexpr int32_t kHairsbreadth = kFixOne / 16;  // a probe for what it lies on starts so far above that
constexpr int kAudibleBounces = 6;

// Grenades. The factors are what is left of a speed.
constexpr int32_t kSlowestRoll = 0x800;
constexpr int32_t kFuseEnd = 2;  // one tick is counted off after the move, and the next sets it off
constexpr int32_t kGroundFriction = 0xCCCC, kGroundBounce = -0x3333;
constexpr int32_t kIntoWater = 0x4000, kOutOfWater = 0x7333, kRockIntoWater = 0x3333;
constexpr int32_t kInWater = 0xF333, kSpinInWater = 0xE666;

// Charges.
constexpr int32_t kSlowestSlide = 0x100;
constexpr int32_t kRestingGap = 0x100;
constexpr int32_t kFloorSearch = 5 * kFixOne;
constexpr int32_t kStickReach = 0x400;
constexpr int kSlideOffShift = 6;

struct ChargeKind {
    FixVec3 speed_in_water;  // factors
    int32_t spin_in_water;
    int32_t lying_pitch;
    int most_per_owner;
};

constexpr ChargeKind kSatchel = {{0xF0A3, 0xF0A3, 0xF0A3}, 0xFAE1, math_Degrees(-90), 3};
constexpr ChargeKind kClaymore = {{kFixOne / 2, kFixOne / 2, kFixOne}, kFixOne, 0, 4};

void SlowSideways(RoundSlot& round, int32_t factor) {
    round.vel = {math_MulFixRound(round.vel.x, factor), math_MulFixRound(round.vel.y, factor), round.vel.z};
}

void SlowSpin(RoundSlot& round, int32_t factor) {
    const auto slowed = [factor](int32_t rate) { return math_MulFixRound(rate, factor); };
    round.spin = {slowed(round.spin.yaw), slowed(round.spin.pitch), slowed(round.spin.roll)};
}

bool IsWet(const Placement& place) { return EnvDef.water_level != 0 && place.pos.z <= EnvDef.water_level; }

// Shows the splash when it has just gone in.
bool Splashes(const RoundSlot& round) {
    if (!IsWet(round.loc) || IsWet(round.prev_loc)) return false;
    const FixVec3 surface = {round.loc.pos.x, round.loc.pos.y, EnvDef.water_level};
    ammo_PlayImpact(ImpactTag::kWater, rounds_AmmoOf(round), {.pos = surface, .play = kSeenAndHeard});
    return true;
}

// Lifts it back onto the ground when it has sunk in.
bool MeetsGround(RoundSlot& round) {
    if (round.ammo_flags.Has(AmmoFlag::kNoCollide) || round.flags.Has(DcbFlag::kIndoors)) return false;
    const int32_t ground = polytrn_GetHeightInterp(round.loc.pos.x, round.loc.pos.y);
    if (round.loc.pos.z >= ground) return false;
    round.loc.pos.z = ground;
    return true;
}

void CountBounce(RoundSlot& round) {
    if (round.bounces < UINT8_MAX) ++round.bounces;
}

void SoundBounce(const RoundSlot& round, SurfaceKind surface) {
    if (round.bounces > kAudibleBounces || IsWet(round.loc)) return;
    ammo_PlayImpact(rounds_TagOf(surface), rounds_AmmoOf(round),
                    {.pos = round.loc.pos, .play = ImpactPlay::kSound, .source = &round});
}

// With its carrier it moves from where it was, so that the carrier's own way is not taken for a flight through it.
void RideOnParent(RoundSlot& round) {
    if (!round.parent) return;
    const FixVec3 own_way = round.loc.pos - round.prev_loc.pos;
    dcb_FollowLink(round);
    round.prev_loc.pos = round.loc.pos - own_way;
}

RoundQuery StepOf(const RoundSlot& round) { return rounds_QueryFor(round, round.prev_loc.pos, round.loc.pos); }

void EndStep(RoundSlot& round) {
    round.mat = dcb_BuildMatrix(round);
    round.prev_loc = round.loc;
}

// Grenades and rocks

bool IsRolling(const RoundSlot& round) { return math_FlatLength(round.vel) >= kSlowestRoll; }

void Tumble(RoundSlot& round) {
    SlowSideways(round, rounds_AmmoOf(round).drag);
    round.vel.z -= IsWet(round.loc) ? kGentleGravity : kRoundGravity;
    round.loc.pos += round.vel;
    round.loc.yaw += round.spin.yaw;
    round.loc.pitch += round.spin.pitch;
}

void LieOnSide(RoundSlot& round) {
    round.spin = {};
    round.loc.roll = math_Degrees(90);
    round.vel.z = 0;
}

void BounceOffGround(RoundSlot& round, bool rolling) {
    if (!MeetsGround(round)) return;
    SlowSpin(round, kGroundFriction);
    SlowSideways(round, kGroundFriction);
    if (!rolling) {
        round.loc.pitch = 0;
        return LieOnSide(round);
    }
    round.vel.z = math_MulFixRound(round.vel.z, kGroundBounce);
    round.spin.yaw += math_Degrees(math_Rand16() % 10 - 5);
    round.spin.pitch += math_Degrees(math_Rand16() % 10 - 5);
    CountBounce(round);
    SoundBounce(round, polytrn_GetTileAttr(round.loc.pos.x, round.loc.pos.y));
}

void BounceOffObjects(RoundSlot& round, bool is_rock) {
    RoundQuery hit = StepOf(round);
    rounds_HitTestWorld(hit);
    if (RoundQuery people = StepOf(round); is_rock && rounds_HitTestDynamic(people, round.radius).hit) {
        if (people.hit_distance < hit.hit_distance) {
            hit = people;
            rounds_HitPerson(round, hit.HitPoint(), hit);
        }
    }
    if (!hit.hit) return;

    round.loc.pos = hit.At(std::max(hit.hit_distance - kSkinDepth, 0));
    if (IsWet(round.loc) && !is_rock) return;
    rounds_Deflect(round, hit);
    CountBounce(round);
    SoundBounce(round, hit.hit_material);
}

// Too slow to bounce, but a wall is still a wall.
void StopAtWalls(RoundSlot& round) {
    if (round.vel.x == 0 && round.vel.y == 0) return;
    const FixVec3 from = round.prev_loc.pos + FixVec3{0, 0, kHairsbreadth};
    RoundQuery slide = rounds_QueryFor(round, from, {round.loc.pos.x, round.loc.pos.y, from.z});
    if (!rounds_HitTestWorld(slide).hit) return;
    round.loc.pos = {from.x, from.y, round.loc.pos.z};
    round.vel.x = round.vel.y = 0;
}

void Land(RoundSlot& round) {
    // From where it was: it may have gone through the floor in this step.
    const FixVec3 above = {round.loc.pos.x, round.loc.pos.y, round.prev_loc.pos.z + kHairsbreadth};
    const bool indoors = round.flags.Has(DcbFlag::kIndoors);
    const SurfaceBelow floor = collide_TraceSegment(above, &round, indoors);
    round.parent = nullptr;
    if (round.vel.z >= 0 || round.loc.pos.z >= floor.height || (indoors && !floor.object)) return;

    round.loc.pos.z = floor.height;
    round.parent = floor.object;
    LieOnSide(round);
    SlowSideways(round, kGroundFriction);
}

void Bounce(RoundSlot& round, bool rolling, bool is_rock) {
    BounceOffGround(round, rolling);
    RideOnParent(round);
    rolling ? BounceOffObjects(round, is_rock) : StopAtWalls(round);
    Land(round);
    EndStep(round);

    const AMMODEF& ammo = rounds_AmmoOf(round);
    if (ammo.arm_age != 0 && rounds_Age(round) == ammo.arm_age)
        ammo_PlayImpact(ImpactTag::kObject, ammo, {.pos = round.loc.pos, .play = kSeenAndHeard, .source = &round});
    if (round.think_timer == kFuseEnd) round.ammo_flags.Set(AmmoFlag::kDetonateNow);
}

// Charges

// It clings to what it has struck, unless that hangs over it.
void StickToParent(RoundSlot& charge) {
    RoundQuery cling = rounds_QueryFor(charge, charge.prev_loc.pos - FixVec3{0, 0, kHairsbreadth}, charge.loc.pos);
    cling.dir = {0, 0, -kFixOne};
    cling.length = kStickReach;
    cling.ForgetHit();
    if (!rounds_HitTestFiltered(*charge.parent, cling, FaceSides::kUnlessOneSided).hit) return;

    const int32_t falling = std::min(charge.vel.z, 0);
    const FixVec3 normal = rounds_Deflect(charge, cling);
    charge.vel.z = falling;  // or it would hover within reach of the face
    CountBounce(charge);
    if (normal.z < 0 && normal.z > -kFixOne / 2)
        charge.vel += math_Scale({normal.x, normal.y, 0}, math_Rand16() >> kSlideOffShift);
}

void OrientToSurface(RoundSlot& charge, FixVec3 normal, int32_t pitch_offset) {
    const FixVec3 ahead = mtx_TransformFixed(math_MatFromPlacement({.yaw = -charge.loc.yaw}), normal);
    charge.loc.pitch = math_Atan2(ahead.z, ahead.x) - kQuarterTurn + pitch_offset;
    charge.loc.roll = math_Atan2(ahead.z, ahead.y) - kQuarterTurn;
    charge.spin = {};
}

void StrikeObjects(RoundSlot& charge, const ChargeKind& kind) {
    RoundQuery hit = StepOf(charge);
    if (math_Length(charge.vel) < kSlowestSlide || !rounds_HitTestWorld(hit).hit) return;

    const FixVec3 normal = rounds_Deflect(charge, hit);
    if (normal.z > math_FlatLength(normal) / 2) OrientToSurface(charge, normal, kind.lying_pitch);
    CountBounce(charge);
    charge.loc.pos = charge.prev_loc.pos;
    charge.parent = hit.hit_dcb;
    SoundBounce(charge, hit.hit_material);
}

// True when it lies on an object.
bool SinksOntoFloor(RoundSlot& charge) {
    if (charge.vel.z > 0) return false;
    const FixVec3 above = {charge.loc.pos.x, charge.loc.pos.y, charge.prev_loc.pos.z};
    const LineHit floor = los_TraceSimple(above, above - FixVec3{0, 0, kFloorSearch}, &charge);
    if (!floor.hit || charge.loc.pos.z - floor.point.z >= kRestingGap) return false;
    charge.loc.pos.z = floor.point.z;
    charge.parent = floor.object;
    return true;
}

void Settle(RoundSlot& charge, const ChargeKind& kind) {
    if (!charge.parent) charge.loc.pos.z += kHairsbreadth;
    charge.move_fn = charge.parent ? move_FollowLink : nullptr;
    charge.vel = {};
    charge.spin = {};
    EndStep(charge);
    ord_PlaceCharge(charge, kind.most_per_owner);
}

void MoveCharge(RoundSlot& charge, const ChargeKind& kind) {
    FixVec3& vel = charge.vel;
    SlowSideways(charge, rounds_AmmoOf(charge).drag);
    for (int32_t* speed : {&vel.x, &vel.y}) *speed = math_Abs(*speed) < kSlowestSlide ? 0 : *speed;
    charge.loc.pos += {vel.x, vel.y, 0};
    if (charge.parent) StickToParent(charge);

    // Light in the air and heavy in water, on purpose: "ammo.def" has their throwing speeds for it.
    vel.z -= IsWet(charge.loc) ? kRoundGravity : kGentleGravity;
    charge.loc.pos.z += vel.z;
    charge.loc.yaw -= charge.spin.yaw;
    charge.loc.pitch = 0;

    Splashes(charge);
    if (IsWet(charge.loc)) {
        const FixVec3& kept = kind.speed_in_water;
        vel = {math_MulFixRound(vel.x, kept.x), math_MulFixRound(vel.y, kept.y), math_MulFixRound(vel.z, kept.z)};
        SlowSpin(charge, kind.spin_in_water);
    }

    RideOnParent(charge);
    StrikeObjects(charge, kind);
    if (SinksOntoFloor(charge)) return Settle(charge, kind);
    if (!MeetsGround(charge)) return EndStep(charge);
    CountBounce(charge);
    SoundBounce(charge, polytrn_GetTileAttr(charge.loc.pos.x, charge.loc.pos.y));
    charge.parent = nullptr;
    Settle(charge, kind);
}

}  // namespace

void ord_InitSpinning(RoundSlot& round) { round.spin = {kOneDegree, kOneDegree, kOneDegree}; }

void ord_InitClaymore(RoundSlot& round) {
    round.spin = {};
    round.mass = 1;
}

void ord_MoveGrenade(RoundSlot& grenade) {
    Tumble(grenade);
    const bool rolling = IsRolling(grenade);
    if (IsWet(grenade.prev_loc) && !IsWet(grenade.loc)) grenade.vel = math_Scale(grenade.vel, kOutOfWater);
    if (rolling && Splashes(grenade)) SlowSideways(grenade, kIntoWater);
    if (IsWet(grenade.loc)) {
        SlowSpin(grenade, kSpinInWater);
        grenade.vel = math_Scale(grenade.vel, kInWater);
    }
    Bounce(grenade, rolling, false);
    if (grenade.think_timer != kFuseEnd || !IsWet(grenade.loc)) return;

    const AMMODEF& ammo = rounds_AmmoOf(grenade);
    ord_ShowBlastInWater(ammo, grenade.loc.pos);
    rounds_AddImpactAt(grenade.loc, ammo, grenade.holder, nullptr, grenade.attacker_id);
    grenade.ammo_flags.Clear(AmmoFlag::kDetonateNow);
    grenade.think_timer = 0;
}

void ord_MoveRock(RoundSlot& rock) {
    Tumble(rock);
    const bool rolling = IsRolling(rock);
    if (Splashes(rock)) {
        rock.vel = math_Scale(rock.vel, kRockIntoWater);
        SlowSpin(rock, kRockIntoWater);
    }
    Bounce(rock, rolling, true);
}

void ord_MoveSatchel(RoundSlot& round) { MoveCharge(round, kSatchel); }
void ord_MoveClaymore(RoundSlot& round) { MoveCharge(round, kClaymore); }
