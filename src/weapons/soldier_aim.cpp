// weapons/soldier_aim.cpp
#include "weapons/soldier_aim.h"

#include "characters/animation/skeleton.h"
#include "characters/chase_camera.h"
#include "code/actions/action_effects.h"
#include "code/ammo/ammo_counts.h"
#include "code/ammo/ammodef.h"
#include "code/weapons/aiming.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "render/models/gpm_model.h"
#include "terrain/query.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"
#include "weapons/player/view_model.h"

namespace {

// Decides whether a soldier's weapon is drawn, and finds the line along which it points.
// soldier_GetWeaponOrigin is the base: it takes an origin that the slot keeps, else the barrel of
// the gun his seat fires, else his eye with the recoil, to which the local player's own aim is
// added. soldier_GetAimPoint and soldier_GetAimTarget run a line of the given range from there,
// and EndOfLine cuts it at water and ground. soldier_GetMountTransform and
// player_GetMuzzlePlacement go by the weapon's model or mount instead. The last two functions test
// whether the way between two places is clear.
constexpr int32_t kTraceAllowance = kFixOne / 2;

// Of another machine's soldier only the number is known.
const WeaponDef* WeaponOf(const DCB& soldier) {
    return soldier.cur_slot && soldier.cur_slot->weapon ? soldier.cur_slot->weapon
                                                        : wpn_GetRecord(soldier.weapon_index);
}

// A grenade is its own ammunition. Where his rounds are not counted on this machine, he is taken to have some.
bool HasNoneLeft(DCB& soldier, const WeaponDef& weapon) {
    if (!weapon.Has(WeaponFlag::kNoClipsNoDraw) || !inv_ArmsOf(soldier)) return false;
    // With a clip of one, the last piece may be loaded while the reserve count is already 0;
    // without this test it would vanish from his hand before it is used.
    const bool one_in_hand = weapon.clip_size == 1 && soldier.cur_slot && soldier.cur_slot->weapon &&
                             inv_LoadedRounds(*soldier.cur_slot, soldier) != 0;
    return !one_in_hand && inv_GetAmmoCount(soldier, weapon.ammo_class) == 0;
}

std::optional<Placement> BarrelOfHisSeat(DCB& person) {
    if (DCB* gun = objwpn_MannedGun(person)) {
        DCB* lender = objwpn_WeaponLender(*gun);
        // A gun that borrows its weapon from a lender fires from the lender's muzzle; without a
        // lender the gun's own mount is used.
        return lender ? objwpn_GetMuzzleMatrix(*lender).loc : objwpn_GetMountMatrix(nullptr, *gun, nullptr).loc;
    }
    if (person.ride_state != SeatKind::kController || !person.controlled) return std::nullopt;
    if (!objwpn_IsMountedGun(*person.controlled)) return std::nullopt;
    return objwpn_GetMuzzleMatrix(*person.controlled).loc;
}

void AddLocalPlayersAim(Placement& origin, const InvSlot* slot, DCB& soldier) {
    const WeaponDef* weapon = player_HeldWeapon();
    if (weapon && weapon->Has(WeaponFlag::kAbsorbPitch)) {
        const AimLimits limits = objwpn_AimLimits(soldier.cur_slot, soldier);
        // The absorbed pitch is added on top of the lower limit, so an absorbed pitch of 0 leaves
        // the eye's pitch raised by `pitch_min` before the clamp.
        origin.pitch += LocalPlayer.absorb_pitch + limits.pitch_min;
        objwpn_Clamp(origin.pitch, limits.pitch_max, limits.pitch_min);
    }
    if (!slot || !slot->weapon || slot->state != WeaponState::kFire || !AsPerson(&soldier)) return;
    // While such a weapon fires, the line starts at the person's aim point instead of his eye; its
    // angles stay as they are.
    if (ammo_GetDef(slot->weapon->round_type).flags.Has(AmmoFlag::kDesignateTarget))
        origin.pos = AsPerson(&soldier)->aim_point;
}

FixMatrix BeforeTheCamera(const WeaponDef& weapon, int bone) {
    // Comes first because each return below reads LocalPlayer.weapon_matrix, which would otherwise
    // be that of an earlier update.
    player_UpdateWeaponMatrix();
    const GpmRModel* mesh = weapon.first_person_model->levels[0].get();
    if (!weapon.anim || !mesh || mesh->sub_objects.size() > kMaxBones) return LocalPlayer.weapon_matrix;

    BoneMatrices bones;
    const int count = anim_BonesToWorld(*weapon.anim, bones, math_MatToD3D(LocalPlayer.weapon_matrix), *mesh);
    // Bone 0 and numbers outside the model fall back to the matrix of the whole weapon, so a bad
    // number in a userpoint does not index past the bones.
    return bone >= 1 && bone < count ? math_MatFromD3D(bones[bone]) : LocalPlayer.weapon_matrix;
}

FixVec3 EndOfLine(const Placement& line, int32_t range, bool ends_at_water, bool ends_at_ground) {
    FixVec3 end = math_TransformPoint(math_MatFromPlacement(line), {range, 0, 0});
    if (ends_at_water) end = env_WaterIntersect(line.pos, end).value_or(end);
    // The ground is searched only up to the end that the water left, so with both switches on the
    // nearer of the two ends the line.
    return ends_at_ground ? polytrn_LineOfSight(line.pos, end).point : end;
}

}  // namespace

bool soldier_IsAtControls(const DCB& soldier) {
    const SeatKind seat = soldier.ride_state;
    return seat == SeatKind::kController || seat == SeatKind::kGunner || seat == SeatKind::kDriver;
}

bool soldier_ShowsWeapon(DCB& soldier) {
    if (soldier.flags.Has(DcbFlag::kDead)) return false;
    if (!player_IsLocal(soldier)) {
        const WeaponDef* weapon = WeaponOf(soldier);
        return !soldier_IsAtControls(soldier) && !(weapon && HasNoneLeft(soldier, *weapon));
    }
    const WeaponDef* weapon = player_HeldWeapon();
    if (!weapon || !weapon->first_person_model || HasNoneLeft(soldier, *weapon)) return false;
    // For the local player being at the controls is not enough to hide the weapon: a gunner or
    // controller still sees it from inside, a driver does not.
    if (!soldier.controlled || !soldier_IsAtControls(soldier)) return true;
    return soldier.ride_state != SeatKind::kDriver && !ChaseCamera.IsOutside();
}

Placement soldier_GetWeaponOrigin(const InvSlot* slot, DCB& soldier) {
    if (slot && slot->view_flags.Has(SlotView::kKeepOrigin)) return slot->origin;
    if (const std::optional<Placement> barrel = BarrelOfHisSeat(soldier)) return *barrel;

    Placement origin = soldier.loc;
    origin.pos += soldier.view_offset;
    origin.pitch += soldier.recoil;
    if (player_IsLocal(soldier)) AddLocalPlayersAim(origin, slot, soldier);
    return origin;
}

FixMatrix soldier_GetMountTransform(const GpmUserpoint& point, DCB& soldier, bool first_person) {
    const WeaponDef* weapon = soldier.cur_slot ? soldier.cur_slot->weapon : nullptr;
    const bool has_view_model = weapon && weapon->first_person_model;
    // A manned gun places the point only if the weapon has no first-person model; otherwise the
    // choice below is between his body and the camera.
    if (DCB* gun = objwpn_MannedGun(soldier); gun && !has_view_model) {
        return objwpn_GetMountMatrix(nullptr, *gun, &point).matrix;
    }
    if (!first_person && soldier.graphic) return math_MatFromD3D(anim_ComputeBodyPoints(soldier).held);
    return has_view_model ? BeforeTheCamera(*weapon, point.sub_object) : math_MatFromPlacement(soldier.loc);
}

MuzzlePlace player_GetMuzzlePlacement(DCB& holder) {
    const FixVec3 ahead = math_MatAxis(math_MatFromPlacement(holder.loc), Axis::kX);
    const WeaponDef* weapon = WeaponOf(holder);
    if (!weapon) return {holder.loc.pos, ahead};
    const EffectPlace place = action_UserpointPlacement(holder, ItemAction{}, *weapon);
    return {place.position, place.direction.value_or(ahead)};
}

FixVec3 soldier_GetAimPoint(DCB& soldier, int32_t range, int32_t yaw_offset, int32_t pitch_offset) {
    Placement line = soldier_GetWeaponOrigin(soldier.cur_slot, soldier);
    line.yaw += yaw_offset;
    line.pitch += pitch_offset;
    return EndOfLine(line, range, true, !soldier.flags.Has(DcbFlag::kIndoors));
}

FixVec3 soldier_GetAimTarget(DCB& soldier, CutShort cut, int32_t range) {
    Placement line = soldier_GetWeaponOrigin(soldier.cur_slot, soldier);
    // Only the pitch is dropped: the yaw still comes from the barrel or the eye.
    if (soldier.controlled && soldier.ride_state == SeatKind::kController) line.pitch = 0;
    return EndOfLine(line, range, cut == CutShort::kYes, cut == CutShort::kYes);
}

bool los_TraceTest(DCB& from, DCB& to) {
    return los_TraceFrom({from.loc.pos, &from}, {to.loc.pos, &to}, kTraceAllowance);
}

bool los_WideClear(const DCB& object, FixVec3 from, FixVec3 to) {
    // Without a horizontal distance there is no bearing to step aside from, so a purely vertical
    // way counts as blocked.
    if (from.x == to.x && from.y == to.y) return false;
    const FixVec3 aside = math_AlongYaw(math_Bearing(to - from) + kQuarterTurn, object.bound_radius >> 2);
    for (const FixVec3 offset : {-aside, aside}) {
        const LineEnd start = {from + offset, &object}, end = {to + offset};
        if (!los_TerrainClear(start, end, 0) || !los_TraceObject(start, end, 0, false)) return false;
    }
    // The middle line is tested last, once both edges are clear of terrain and objects.
    return los_CheckPair({from, &object}, {to}, 0);
}
