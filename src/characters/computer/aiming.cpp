// characters/computer/aiming.cpp
//
// A soldier aims where his enemy will be when the round gets there. His error is not random: it sweeps to and fro, so
// that his shots walk across the target. What he does decides who pulls the trigger, he or his animation's markers.
#include "characters/animation/skeleton.h"
#include "characters/computer/decision.h"
#include "code/ammo/ammo_effects.h"
#include "mission/object_tests.h"
#include "mission/script/script_state.h"
#include "terrain/query.h"

namespace {

constexpr int32_t kHundredthOfADegree = 119304;
constexpr int32_t kErrorAgainstCover = 40;
constexpr int32_t kRoundsTick = 528500;  // how far a round of 500 m/s gets in one

constexpr int32_t kPointBlank = math_Metres(3);
constexpr int32_t kFiresAside = 0x3C71C6E0;  // 85 degrees
constexpr int32_t kOnTarget = 0x38E38E0;     // 5 degrees
constexpr int32_t kTurnsToAim = 0xFA4FA40;   // 22 degrees
constexpr int32_t kTurnsToTalk = 0x1FFFFFE0;
constexpr int32_t kGunOnTarget = 0xAAAAAA0;  // 15 degrees

constexpr int32_t kAnimIdle7 = kAnimIdle4 + 3;  // from here to "hover" he addresses the player
constexpr int32_t kLookout = math_Metres(100);
constexpr int32_t kLookoutTicksAhead = 32;

struct Angles {
    int32_t yaw, pitch;
};

bool LiesInCover(const DCB& enemy) {
    return dcb_IsPerson(enemy) && soldier_ActionIs(enemy, AnimFlag::kLying) &&
           polytrn_GetFoliageByte(enemy.loc.pos.x, enemy.loc.pos.y) != 0;
}

Angles AimError(const Decision& decision) {
    const DCB* enemy = decision.record.lock_target;
    int32_t factor = enemy == decision.soldier.fired_at ? decision.record.aim_error : decision.record.aim_error_new;
    if (enemy && LiesInCover(*enemy)) factor += kErrorAgainstCover;

    const int32_t unit = factor * WacState.accuracyspread * kHundredthOfADegree >> 5;
    const auto sweep = [=](uint32_t phase) { return (32 - static_cast<int32_t>(phase % 64)) * unit; };
    const uint32_t beat = decision.tick.beat;
    return {sweep(beat / 4), sweep(beat / 4 + beat / 512)};
}

FixVec3 Lead(const DCB& soldier, const DCB& enemy) {
    const int32_t ticks = math_Distance(enemy.loc.pos, soldier.loc.pos) / kRoundsTick + 1;
    const FixVec3 motion = enemy.loc.pos - enemy.prev_loc.pos;
    // Up and down only half as far, on purpose.
    return enemy.loc.pos + FixVec3{ticks * motion.x, ticks * motion.y, ticks / 2 * motion.z};
}

// From his muzzle; but an enemy right before him may be nearer than that.
FixVec3 LineOfFire(PersonDcb& soldier) {
    FixVec3 muzzle = soldier_GetAttachPlacement(soldier, soldier.launch_main).pos;
    const FixVec3 own = soldier.loc.pos;
    if (math_FlatLength(soldier.aim_point - own) < kPointBlank) {
        muzzle = {own.x + (muzzle.x - own.x) / 4, own.y + (muzzle.y - own.y) / 4, muzzle.z};
    }
    return soldier.aim_point - muzzle;
}

void TakeAim(Decision& decision, Angles aim, bool quickly) {
    decision.soldier.aim_yaw = aim.yaw;
    decision.soldier.target_pitch = aim.pitch;
    decision.soldier.fast_turn = quickly;
    decision.has_aimed = true;
}

void TurnToHisAim(PersonDcb& soldier, int32_t beyond) {
    if (math_AngleBetween(soldier.aim_yaw, soldier.heading) > beyond) soldier.heading = soldier.aim_yaw;
    soldier.bumped = kWayFree;
}

int32_t Cooldown(const PlacementRec& record) { return record.fire_interval / static_cast<int32_t>(kDecisionTicks); }

void FireFromTheHip(Decision& decision, const DCB& enemy) {
    PersonDcb& soldier = decision.soldier;
    const PlacementRec& record = decision.record;
    soldier.aim_point = Lead(soldier, enemy);
    const FixVec3 line = LineOfFire(soldier);
    const Angles error = AimError(decision);
    const int32_t yaw = math_Bearing(line) + error.yaw;
    if (math_AngleBetween(yaw, soldier_BodyYaw(soldier)) >= kFiresAside) return;
    // Sideways the error counts twice, on purpose.
    TakeAim(decision, {yaw + error.yaw, math_Elevation(line) + error.pitch}, true);

    decision.fires = math_AngleBetween(soldier.aim_yaw, soldier.loc.yaw) < kOnTarget &&
                     soldier.state_timer < Cooldown(record) / 2 &&
                     math_SquatLength(soldier.aim_point - soldier.loc.pos) < record.fire_range &&
                     !soldier.def->attrib.Has(ItemAttrib::kNoMoveShoot);
    if (decision.fires) soldier.state_timer = Cooldown(record);
}

// Now and then a rider without an enemy looks where the ride is going.
void LookAhead(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (!soldier.controlled || tick.beat % 256 != 32) return;
    const FixVec3 before = soldier.prev_loc.pos;
    soldier.aim_point = before + math_Scale(soldier.loc.pos - before, kLookoutTicksAhead * kFixOne) +
                        math_AlongYaw(soldier.controlled->loc.yaw, kLookout);
}

// A gun on a slope turns and rises in its own frame.
Angles AnglesAlong(const PersonDcb& soldier, FixVec3 line) {
    if (soldier.ride_state != SeatKind::kGunner || !soldier.controlled)
        return {math_Bearing(line), math_Elevation(line)};
    const Placement& gun = soldier.controlled->loc;
    const FixVec3 from_the_gun = mtx_TransformFixed(math_MatTransposeInv(math_MatFromPlacement(gun)), line);
    return {gun.yaw + math_Bearing(from_the_gun), gun.pitch + math_Elevation(from_the_gun)};
}

void AimWithCare(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (decision.record.flags.Has(PlacementFlag::kCoward)) soldier.state_timer = Cooldown(decision.record);
    if (const DCB* enemy = decision.record.lock_target) {
        soldier.aim_point = Lead(soldier, *enemy);
    } else {
        LookAhead(decision.tick);
    }

    const Angles aim = AnglesAlong(soldier, LineOfFire(soldier));
    const Angles error = AimError(decision);
    TakeAim(decision, {aim.yaw + error.yaw, aim.pitch + error.pitch}, true);
    TurnToHisAim(soldier, kTurnsToAim);
    if (decision.intent != Intent::kCloseIn) decision.Stay(Intent::kFight);
}

void FaceThePlayer(Decision& decision, const DCB& player) {
    const FixVec3 line = player.loc.pos - decision.soldier.loc.pos;
    TakeAim(decision, {math_Bearing(line), math_Elevation(line)}, false);
    TurnToHisAim(decision.soldier, kTurnsToTalk);
    decision.Stay();
}

// While the round leaves, `weapon_index` tells its ammunition.
void Shoot(PersonDcb& soldier, uint8_t ammo, uint8_t point) {
    soldier.fired_at = soldier.placement_rec ? soldier.placement_rec->lock_target : nullptr;
    if (ammo == 0) return;
    soldier.weapon_index = ammo;
    wpn_LaunchRound(soldier_GetAttachPlacement(soldier, point), &soldier, ammo);
    soldier.weapon_index = 0;
    soldier.flags.Set(DcbFlag::kHasFired);
}

void ShootMainWeapon(PersonDcb& soldier) {
    Shoot(soldier, soldier.ammo_main, soldier.launch_main);
    if (soldier.ammo_main != 0) --soldier.clip_rounds;
    if (soldier.ammo_second == 0 || soldier.ammo_second == soldier.ammo_main) return;
    soldier.ammo_type = soldier.ammo_second;
    Shoot(soldier, soldier.ammo_second, soldier.launch_main);
}

}  // namespace

void trooper_Aim(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    const DCB* enemy = decision.record.lock_target;
    if (soldier.target_obj != &soldier) {
        const bool has_a_free_hand = !soldier.def->attrib.Has(ItemAttrib::kMissile) && !soldier_Steers(soldier);
        if (enemy && has_a_free_hand && soldier_ActionIs(soldier, AnimFlag::kFiresFreely))
            FireFromTheHip(decision, *enemy);
        if (!soldier.flags.Has(DcbFlag::kIgnoresEnemies) && soldier_ActionIs(soldier, AnimFlag::kAims))
            AimWithCare(decision);
    }
    if (soldier.anim_request >= kAnimIdle7 && soldier.anim_request <= kAnimHover) {
        if (const DCB* player = mission_ThePlayer(soldier.loc.pos)) FaceThePlayer(decision, *player);
    }
}

void trooper_Fire(const SoldierTick& tick, bool decided) {
    PersonDcb& soldier = tick.soldier;
    const FlagSet<AnimMarker> markers = tick.Every(2) ? FlagSet<AnimMarker>{} : tick.motion.markers;
    if (markers.Has(AnimMarker::kFireClose)) Shoot(soldier, soldier.ammo_close, soldier.launch_close);
    if (markers.Has(AnimMarker::kFireMarker)) Shoot(soldier, soldier.ammo_marker, soldier.launch_marker);
    if (decided || markers.Has(AnimMarker::kFireMain)) ShootMainWeapon(soldier);
}

void trooper_FireMountedGun(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const DCB* enemy = soldier.placement_rec ? soldier.placement_rec->lock_target : nullptr;
    if (!enemy || !soldier.controlled || !tick.Every(4)) return;

    // Bursts and pauses of a second each, which the enemy's movement jumbles.
    if ((static_cast<uint32_t>(enemy->loc.pos.x - enemy->loc.pos.y) + tick.beat) & 64) return;
    soldier.weapon_index = soldier.controlled->weapon_index;

    const FixVec3 line = enemy->loc.pos - soldier.loc.pos;
    InvSlot* slot = soldier.cur_slot;
    if (!slot || slot->state != WeaponState::kIdle || math_SquatLength(line) >= soldier.placement_rec->fire_range)
        return;
    if (math_AngleBetween(math_Bearing(line), soldier.loc.yaw) < kGunOnTarget) slot->request = WeaponState::kFire;
}
