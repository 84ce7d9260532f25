// characters/soldier/local_aim.cpp
//
// What the local player's weapon points at, what it locks on, and why it does not hold still.
#include "audio/positional.h"
#include "audio/sound_system.h"
#include "characters/chase_camera.h"
#include "characters/soldier/steps.h"
#include "code/ammo/ammo_counts.h"
#include "code/objects/sensors.h"
#include "code/seats/gunner.h"
#include "code/weapons/weapondef.h"
#include "core/random.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "picture/optics/optics.h"
#include "session/game_record.h"
#include "terrain/query.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/hull_traces.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int32_t kAimRange = math_Metres(1000);
constexpr int32_t kNearestLock = math_Metres(75), kFarthestLock = math_Metres(1500);
// By "unit_type": cars, armour, ships and emplacements. Boats and motorbikes are missing on purpose: they get away from
// guided missiles.
constexpr uint8_t kLockableUnits[] = {1, 2, 6, 7, 8, 10};
constexpr uint8_t kLockToneKey = 100;
constexpr int32_t kJumpError = 0x1000000;

// The view drifts one way and then the other: `rate` creeps to the amplitude, whose sign changes with every breath.
struct Drift {
    int32_t rate = 0, step = 0, amplitude = 0;
    bool falling = false;
    int posture = 0;
};
Drift g_yaw_drift, g_pitch_drift;

constexpr uint32_t kYawBreath = 186, kPitchBreath = 62;

// By the index of a weapon's "stability".
enum SteadinessIndex : int { kResting, kCrouching, kStanding };
struct Unsteadiness {
    int32_t least, spread;
};
constexpr Unsteadiness kUnsteadiness[] = {{3000, 8000}, {5000, 15000}, {10000, 20000}};

int PostureOf(const PersonDcb& soldier) {
    if (soldier.control_bits.Has(Control::kProne)) return kResting;
    return soldier.control_bits.Has(Control::kCrouch) ? kCrouching : kStanding;
}

void TakeBreath(Drift& drift, int posture, Unsteadiness unsteadiness, int32_t stability) {
    if (posture != drift.posture) drift.rate = 0;
    drift.posture = posture;
    drift.amplitude = math_MulFixRound(math_Rand16() % unsteadiness.spread + unsteadiness.least, stability);
    drift.step = drift.amplitude >> 6;
    drift.falling = !drift.falling;
}

int32_t Advance(Drift& drift) {
    if (!drift.falling && drift.rate < drift.amplitude) drift.rate += drift.step;
    if (drift.falling && drift.rate > -drift.amplitude) drift.rate -= drift.step;
    return drift.rate;
}

HullTrace TraceThroughTheSights(PersonDcb& soldier, const InvSlot& slot) {
    const bool binoculars = LocalPlayer.binocular_view;
    const int32_t yaw = binoculars ? LocalPlayer.jitter[0] : 0;
    const int32_t pitch = binoculars ? LocalPlayer.jitter[1] : render_IsOpticView() ? -slot.zero_range : 0;
    const FixVec3 end = soldier_GetAimPoint(soldier, kAimRange, yaw, pitch);
    const Placement origin =
        soldier.ride_state == SeatKind::kGunner ? objwpn_GunnerView(soldier) : soldier_GetWeaponOrigin(&slot, soldier);
    const LineHit hit = los_TraceHits(origin.pos, end, &soldier, true);
    return {hit.object, hit.point};
}

HullTrace TraceFromTheCamera(PersonDcb& soldier) {
    const FixVec3 camera = ChaseCamera.view.pos;
    FixVec3 end = soldier_GetAimTarget(soldier, CutShort::kNo, kAimRange);
    end = env_WaterIntersect(camera, end).value_or(end);
    if (!soldier.flags.Has(DcbFlag::kIndoors)) end = polytrn_LineOfSight(camera, end).point;
    return objhull_RangeTest(camera, &soldier, end);
}

DCB* LockOnWhatHeLooksAt(PersonDcb& soldier) {
    DCB* target = soldier.look_target;
    if (!target || target->flags.Has(DcbFlag::kHusk) || inv_LoadedRounds(*soldier.cur_slot, soldier) == 0)
        return nullptr;
    const int32_t distance = math_Distance(target->loc.pos, soldier.loc.pos);
    if (distance < kNearestLock || distance > kFarthestLock) return nullptr;
    if (target->team == soldier.team && NetGame.HasSides()) return nullptr;

    if (dcb_IsEWeapCarrier(*target) && target->parent) target = target->parent;
    return target->def && std::ranges::count(kLockableUnits, target->def->unit_type) ? target : nullptr;
}

}  // namespace

void player_TraceAim(PersonDcb& soldier) {
    const bool through_sights = !ChaseCamera.IsOutside() && soldier.cur_slot;
    const HullTrace aim =
        through_sights ? TraceThroughTheSights(soldier, *soldier.cur_slot) : TraceFromTheCamera(soldier);
    soldier.look_target = aim.object;
    soldier.aim_point = aim.point;
    LocalPlayer.scope_range = math_Distance(aim.point, soldier.loc.pos);
}

void player_LockTarget(PersonDcb& soldier) {
    PlacementRec* record = soldier.placement_rec;
    if (!record) return;

    const WeaponDef* weapon = player_HeldWeapon();
    const bool allowed = !weapon || !weapon->Has(WeaponFlag2::kOnlyLockScoped) || render_IsOpticView();
    if (weapon && allowed) {
        record->lock_target =
            weapon->Has(WeaponFlag2::kViewLock) ? LockOnWhatHeLooksAt(soldier) : objwpn_DetectTargetInRange(soldier);
    }
    record->lock_on = allowed && record->lock_target;
}

void player_SoundLock(const PersonDcb& soldier) {
    const WeaponDef* weapon = player_HeldWeapon();
    if (!sfx_SoundOn || !weapon || !soldier.placement_rec || !soldier.placement_rec->lock_on) return;
    sfx_PlayAttachedEx(soldier, weapon->locked_tone.set,
                       {.position = soldier.loc.pos, .key = kLockToneKey, .lifetime = 20});
}

void player_AddMotionError(PersonDcb& soldier) {
    const WeaponDef* weapon = player_HeldWeapon();
    if (weapon && soldier.control_bits.Has(Control::kMoving) && !soldier_IsRiding(soldier)) {
        const int32_t weight = weapon->clip_weight + weapon->weapon_weight;
        const int posture = render_IsOpticView()                   ? kResting
                            : soldier.flags.Has(DcbFlag::kInWater) ? kStanding
                                                                   : PostureOf(soldier);
        // A third, two thirds, and one and a half times the weight, on purpose.
        const int32_t by_posture[] = {weight / 3, (2 * weight + 1) / 3, (3 * weight + 1) / 2};
        soldier.motion_error += by_posture[posture];
    }
    if (soldier.flags.Has(DcbFlag::kAirborne) && soldier.vel.z > 0) soldier.motion_error += kJumpError;
}

void player_Breathe(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const WeaponDef* weapon = wpn_GetRecord(soldier.weapon_index);
    const bool aims = LocalPlayer.aimed && soldier.ride_state != SeatKind::kGunner;
    if (!weapon || !(aims || LocalPlayer.binocular_view) || GameRecord.realism.no_scope_drift) return;

    const int posture = PostureOf(soldier);
    const int steadiness = LocalPlayer.binocular_view ? kResting : posture;
    const int32_t stability = weapon->stability[steadiness];
    if (tick.Every(kYawBreath)) TakeBreath(g_yaw_drift, posture, kUnsteadiness[steadiness], stability);
    if (tick.Every(kPitchBreath)) {
        TakeBreath(g_pitch_drift, posture, kUnsteadiness[steadiness], stability);
        g_pitch_drift.step = math_MulFixRound(g_pitch_drift.step, stability);  // again, unlike the yaw's, on purpose
    }
    soldier.loc.yaw += Advance(g_yaw_drift);
    soldier.loc.pitch += Advance(g_pitch_drift);
}

void player_ResetBreathing() { g_yaw_drift = g_pitch_drift = {}; }
