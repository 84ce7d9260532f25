// weapons/player/impact_preview.cpp
#include "weapons/player/impact_preview.h"

#include <utility>

#include "code/weapons/aiming.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/sys.h"
#include "hud/hud.h"
#include "hud/markers.h"
#include "picture/optics/optics.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/rounds.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int kBudgetsInASecond = 64;
constexpr int kPostures = 3;

constexpr uint8_t kImpactMarkerKind = 254;
constexpr uint8_t kImpactMarkerFlags = 0x80 | kMarkerTarget | kMarkerFixed;
constexpr Argb kImpactMarkerColor = 0xFF208020;
constexpr int32_t kImpactMarkerTicks = 1984;
constexpr int32_t kDesignatedTarget = 1;  // the kind of such a marker

RoundProbe g_probe;

void RemoveMarker() {
    HudMarker* marker = std::exchange(LocalPlayer.impact_marker, nullptr);
    if (marker) *marker = {.handle = kNoHandle, .kind = kImpactMarkerKind, .flags = kMarkerTarget | kMarkerNone};
}

void ShowNoImpact(const DCB& soldier) {
    LocalPlayer.impact_point = soldier.loc.pos;
    LocalPlayer.impact_range = LocalPlayer.impact_spread = 0;
    RemoveMarker();
}

// As an angle. Through the optic he is as steady as if he lay.
int32_t AimingError(const WeaponDef& weapon, const DCB& soldier) {
    const FlagSet<Control> controls = (hud_ViewObject ? *hud_ViewObject : soldier).control_bits;
    const int posture = render_IsOpticView() || controls.Has(Control::kProne) ? 0
                        : controls.Has(Control::kCrouch)                      ? 1
                                                                              : 2;
    return math_MulFixRound(weapon.error[(player_GetWeaponZoom() ? kPostures : 0) + posture], kOneDegree);
}

// Null when it does not land.
const RoundSlot* FlyProbe(const InvSlot& slot, DCB& soldier) {
    rounds_InitProbe({.loc = soldier_GetWeaponOrigin(&slot, soldier),
                      .shooter = &soldier,
                      .ammo = slot.weapon->round_type,
                      .weapon = slot.weapon,
                      .ignore_obj = soldier.controlled},
                     g_probe);
    if (!g_probe.round.move_fn) return nullptr;
    auto budget = static_cast<int64_t>(sys_PerfFrequency() / kBudgetsInASecond);
    rounds_RunProbe(budget, g_probe);
    return g_probe.round.ammo_flags.Has(AmmoFlag::kDetonateNow) ? &g_probe.round : nullptr;
}

// A designated target draws the shells in: within its circle they fall into it.
int32_t MarkerRadius(const InvSlot& slot, const DCB& soldier, int32_t error) {
    const int32_t radius = error != 0 ? LocalPlayer.impact_spread : slot.weapon->splash * kFixOne;
    if (!objwpn_FlagTest(WeaponFlag::kUseDesignator, &slot)) return radius;
    const auto target = hud_FindNearestTargetMarker(LocalPlayer.impact_point, kDesignatedTarget, soldier.team);
    if (!target) return radius;
    return target->distance < target->radius ? target->radius : std::min(radius, target->distance);
}

void PlaceMarker(const InvSlot& slot, const DCB& soldier, int32_t error) {
    HudMarker marker = {.handle = kNoHandle,
                        .kind = kImpactMarkerKind,
                        .flags = kImpactMarkerFlags,
                        .position = LocalPlayer.impact_point,
                        .color = kImpactMarkerColor,
                        .life = kImpactMarkerTicks};
    if (!LocalPlayer.impact_marker) {
        LocalPlayer.impact_marker = hud_AddMarker(marker);
        return;
    }
    marker.radius = MarkerRadius(slot, soldier, error);
    *LocalPlayer.impact_marker = marker;
}

}  // namespace

void player_PredictImpact() {
    DCB& soldier = *LocalPlayer.dcb;
    InvSlot* slot = soldier.cur_slot;
    if (!objwpn_FlagTest({WeaponFlag::kLollyPop, WeaponFlag::k2DImpact}, slot)) return ShowNoImpact(soldier);

    const RoundSlot* shell = FlyProbe(*slot, soldier);
    // The second one warns that the shell will not land. Of ammunition without a class nothing is known.
    if (g_probe.round.move_fn) slot->crosshair = !shell && slot->weapon->crosshairs[1].material ? 1 : 0;
    if (!shell) return ShowNoImpact(soldier);

    const int32_t error = AimingError(*slot->weapon, soldier);
    LocalPlayer.impact_point = shell->loc.pos;
    LocalPlayer.impact_range = math_FlatLength(shell->loc.pos - soldier.loc.pos);
    const FixVec3 missed = soldier.loc.pos + math_AlongYaw(shell->loc.yaw + error, LocalPlayer.impact_range);
    LocalPlayer.impact_spread = 2 * std::min(math_FlatLength(missed - shell->loc.pos), kLongestLength / 2);
    if (objwpn_FlagTest(WeaponFlag::k2DImpact, slot)) PlaceMarker(*slot, soldier, error);
}
