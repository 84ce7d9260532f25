// weapons/player/aim.cpp
#include "weapons/player/aim.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "characters/chase_camera.h"
#include "characters/soldier/body.h"
#include "code/weapons/aiming.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapon_update.h"
#include "core/math/math.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "hud/tips.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "picture/optics/optics.h"
#include "session/game_record.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/gun_pose.h"

using enum WeaponFlag;

namespace {

constexpr uint32_t kInsetAimSteps = 7;
constexpr uint32_t kRaiseSteps = 31;
constexpr int32_t kScopeTips = 4, kMortarTips = 2, kDesignatorTips = 2;  // how often each is shown in a mission
constexpr int32_t kJitterReach = 8 * kRotOne;

template <class Flag>
bool HeldWeaponHas(Flag flag) {
    const WeaponDef* weapon = player_HeldWeapon();
    return weapon && weapon->Has(flag);
}

bool HasElevationTip(const WeaponDef& weapon) { return weapon.flags.HasAll({kScoped, kShowElevation}); }
bool IsDesignator(const WeaponDef& weapon) { return str_EqualNoCase(weapon.name.view(), "WPN_DESIGNATOR"); }

void ShowAimingTips(const WeaponDef& weapon) {
    TipCounts& counts = TipPanel.counts;
    if (HasElevationTip(weapon) && counts.scope < kScopeTips) {
        hud_ShowTip(counts.scope++ % 2 == 0 ? Tip::kScopeElevation : Tip::kScopeUseBinoculars);
    }
    if (weapon.Has(kUseDesignator) && counts.mortar < kMortarTips) {
        ++counts.mortar;
        hud_ShowTip(Tip::kMortarUseDesignator);
    }
    if (IsDesignator(weapon) && counts.designator < kDesignatorTips) {
        ++counts.designator;
        hud_ShowTip(Tip::kDesignatorHelpsMortar);
    }
}

bool MayRaise(const DCB& soldier, const WeaponDef& weapon) {
    if (soldier.flags.HasAny({DcbFlag::kAirborne, DcbFlag::kInWater}) || soldier_Steers(soldier)) return false;
    if (weapon.Has(kScoped) && LocalPlayer.moving_keys) return false;
    if (weapon.Has(WeaponFlag2::kInset) && LocalPlayer.nvg) return false;
    return weapon.HasSights();
}

uint32_t AimSteps(const WeaponDef& weapon) { return weapon.Has(WeaponFlag2::kInset) ? kInsetAimSteps : kAimSteps; }

void LowerFromEye(InvSlot& slot) {
    const WeaponDef& weapon = *slot.weapon;
    pose_MoveToRest(weapon, AimTransition.rest ? 1 : AimSteps(weapon));
    AimTransition.raise = LocalPlayer.aimed = false;
    wpn_RequestScopeDown(&slot);
    if (HasElevationTip(weapon) || weapon.Has(kUseDesignator) || IsDesignator(weapon)) hud_FadeTip();
}

void RaiseToEye(InvSlot& slot, DCB& soldier) {
    // These two flags count as they will when it has arrived: an "OnlyScoped" weapon has them only then.
    const WeaponDef& weapon = *slot.weapon;
    if (weapon.Has(kForceCrouch)) client_SendViewMode(Posture::kCrouch);
    if (weapon.Has(kAbsorbPitch)) soldier.loc.pitch = 0;

    AimTransition.raise = true;
    pose_MoveToEye(weapon, AimSteps(weapon));
    wpn_RequestScopeUp(&slot);
    ShowAimingTips(weapon);
}

// From the moment they go up until they begin to come down; but not in a jump, and not from outside.
bool SightsNarrowTheView() {
    if (AimTransition.active) return AimTransition.raise && HeldWeaponHas(kSighted) && !ChaseCamera.IsOutside();
    return player_GetScopeZoom() && render_IsOpticView();
}

int32_t LowestZero(const WeaponDef& weapon) {
    const int32_t by_the_rules = NetGame.networked && !GameRecord.switches.zero_may_be_off ? 0 : -1;
    return weapon.min_zero != 0 ? std::max(weapon.min_zero, by_the_rules) : by_the_rules;
}

}  // namespace

void player_ToggleAim() {
    const DCB* soldier = LocalPlayer.dcb;
    if (!soldier || soldier->flags.HasAny({DcbFlag::kAirborne, DcbFlag::kInWater}) || AimTransition.active) return;
    LocalPlayer.aimed ? player_LowerAim() : player_RaiseAim();
}

void player_RaiseAim() {
    InvSlot* slot = player_HeldSlot();
    if (!slot || LocalPlayer.aimed || AimTransition.active || !MayRaise(*LocalPlayer.dcb, *slot->weapon)) return;
    AimTransition.slot = slot;  // a seat may have handed him this weapon without a switch
    RaiseToEye(*slot, *LocalPlayer.dcb);
}

void player_LowerAim() {
    InvSlot* slot = player_HeldSlot();
    if (!slot || !player_IsAimUp() || slot->weapon->Has(kForceScoped)) return;
    AimTransition.slot = slot;
    LowerFromEye(*slot);
}

void player_StartGunRaise(bool raise) {
    InvSlot* slot = player_HeldSlot();
    if (!slot) return;
    const WeaponDef& weapon = *slot->weapon;
    const GunPose lowered = {.position = weapon.pos.position - Vec3{0, 0, kFixOne}};
    if (raise) {
        pose_StartTransition(weapon.pos2, RaiseTransition, weapon.Has(kEmplaced) ? 1 : kRaiseSteps, lowered);
    } else {
        pose_StartTransition(lowered, RaiseTransition, kRaiseSteps, weapon.pos);
    }
    RaiseTransition.slot = slot;
    RaiseTransition.rest = !raise;
}

void player_ResetAim() {
    InvSlot* slot = player_HeldSlot();
    if (AimTransition.active) LocalPlayer.gun_offset = {};  // or it would stay half way
    AimTransition = {.slot = slot && slot->weapon->HasSights() ? slot : nullptr};
    LocalPlayer.binocular_view = LocalPlayer.binoculars = LocalPlayer.nvg_scoped = false;
}

void player_StepZoom(int32_t step) {
    InvSlot* slot = player_HeldSlot();
    if (!slot || !render_IsOpticView()) return;
    const int32_t least = inv_LeastZoom(LocalPlayer.dcb, *slot->weapon), before = player_GetZoomLevel();
    slot->zoom = before + step < least ? least : std::min(before + step, slot->weapon->max_mag);
    if (player_GetZoomLevel() != before) sfx_PlayUI(sfx_NamedSound("GF_SCOPE"));
}

void player_StepZero(int32_t step) {
    InvSlot* slot = player_HeldSlot();
    if (!slot || slot->weapon->zero_steps == 0 || !render_IsOpticView()) return;
    const WeaponDef& weapon = *slot->weapon;
    const int32_t wanted = std::max(std::min(slot->zero + step, weapon.zero_steps), LowestZero(weapon));
    const auto zero = static_cast<int16_t>(std::min(wanted, kRangeTableSize - 1));
    if (std::exchange(slot->zero, zero) != zero) sfx_PlayUI(sfx_NamedSound("GF_SCOPE_ZERO"));

    // The barrel rises under the sight, which stays on the target.
    const int32_t elevation = zero < 0 ? 0 : weapon.range_table[zero];
    LocalPlayer.dcb->loc.pitch += elevation - std::exchange(slot->zero_range, elevation);
    inv_SetParallax(*slot);
}

int32_t player_GetZoomLevel() {
    const InvSlot* slot = player_HeldSlot();
    if (!slot) return 1;
    const int32_t most = std::max(slot->weapon->max_mag, 1);
    return slot->zoom == 0 ? most : std::clamp(slot->zoom, 1, most);
}

int32_t player_ZoomedFov() { return kFixOne / player_GetZoomLevel() * (kUnaidedFov / kFixOne); }

void player_UpdateFieldOfView() {
    EnvRamp& view = EnvDef.field_of_view;
    view.target = SightsNarrowTheView() ? player_ZoomedFov() : view.base;
}

bool player_GetWeaponZoom() { return HeldWeaponHas(kScoped) && LocalPlayer.aimed; }

bool player_GetScopeZoom() {
    return HeldWeaponHas(kSighted) && LocalPlayer.aimed && player_HeldSlot()->state != WeaponState::kSwitchFrom;
}

bool player_WeaponFlagCheck() { return HeldWeaponHas(kNoCardSwitch) && !HeldWeaponHas(kForceScoped); }

bool player_IsReloading() {
    const InvSlot* slot = player_HeldSlot();
    return slot && slot->state == WeaponState::kReload && !slot->weapon->Has(kNoCardSwitch);
}

bool player_UsesHeatSight() { return HeldWeaponHas(WeaponFlag2::kThermal); }
bool player_UsesMonitorSight() { return HeldWeaponHas(WeaponFlag2::kMonitor); }
bool player_UsesInsetSight() { return HeldWeaponHas(WeaponFlag2::kInset); }

void player_PickViewJitter() {
    const double direction = math_AngleToRadians(math_Rand16() << 16);
    LocalPlayer.jitter[0] = math_Trunc(std::sin(direction) * kJitterReach);
    LocalPlayer.jitter[1] = math_Trunc(std::cos(direction) * kJitterReach);
}

bool player_IsAimMoving() { return AimTransition.active; }
bool player_IsAimUp() { return LocalPlayer.aimed || (AimTransition.active && AimTransition.raise); }
