// hud/marks/scope_info.cpp
#include <algorithm>
#include <cmath>
#include <optional>

#include "code/dcb.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/text/text.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/hud_font.h"
#include "hud/layout.h"
#include "hud/marks/aiming.h"
#include "hud/marks/world_symbols.h"
#include "hud/projection.h"
#include "picture/optics/optics.h"
#include "session/game_text.h"
#include "terrain/query.h"
#include "weapons/hull_traces.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int32_t kLongestRange = 1000 * kFixOne;
constexpr int32_t kAutomaticZero = -1;

constexpr GPoint kScreenCentre = {kVirtualWidth / 2, kVirtualHeight / 2};
constexpr double kLensRadius = 334;

constexpr FixVec3 kAboveGround = {0, 0, 2 * kFixOne};
constexpr float kRingShrinkPerMetre = 0.005f;
constexpr Argb kHiddenImpact = 0xFFFF0000, kVisibleImpact = 0x60FF0000;

std::string Metres(int32_t metres) { return text_Format(text_Get("Overlays", "STROVER_DIST"), {metres}); }

void DrawRange(const WeaponDef& weapon) {
    const int32_t range = HudContext.aim_distance;
    const bool is_out_of_reach = weapon.max_range != 0 && range > weapon.max_range;
    font_DrawLeftScaled(
        HudFont, HudPos.scope_range, is_out_of_reach ? kHudRed : HudPos.text_color,
        range <= kLongestRange ? Metres(std::max(range / kFixOne, 1)) : text_Get("Overlays", "STROVER_DIST1KM"));
}

std::string ZeroText(const InvSlot& slot) {
    if (slot.zero == kAutomaticZero) return text_Get("hud", "hud_scope_zero_auto");
    if (slot.zero < 0) return text_Get("hud", "hud_scope_zero_none");
    return text_Format(text_Get("hud", "hud_scope_zero"), {slot.zero * slot.weapon->zero_step});
}

// Where the last manned main gun of the commander's vehicle points.
std::optional<FixVec3> GunnersAim(const DCB& commander) {
    const DCB* vehicle = commander.parent ? commander.parent->parent : nullptr;
    if (!vehicle || vehicle->gun_group == 0) return std::nullopt;

    std::optional<FixVec3> aim;
    for (DCB* member : GunGroups[vehicle->gun_group].members) {
        const VehicleDcb* gun = AsVehicle(member);
        if (!gun || gun->flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead}) || !objwpn_IsMountedGun(*gun)) continue;
        if (gun->gun_group != vehicle->gun_group || !gun->gun_role.Has(GunRole::kServesGunner)) continue;
        DCB* gunner = gun->holder;
        if (!gunner || !gunner->cur_slot || !gunner->cur_slot->weapon) continue;
        const FixVec3 muzzle = soldier_GetWeaponOrigin(gunner->cur_slot, *gunner).pos;
        aim = objhull_RangeTest(muzzle, vehicle, soldier_GetAimPoint(*gunner, kLongestRange, 0, 0)).point;
    }
    return aim;
}

void DrawGunnersPip(const WeaponDef& weapon) {
    const std::optional<FixVec3> aim = GunnersAim(*HudContext.object);
    if (!aim) return;
    const ScreenPoint seen = hud_ProjectWorldPoint(*aim);
    if (seen.flags & kBehindCamera) return;
    GPoint at = hud_UnscaleXY(seen.pixel);
    const double dx = at.x - kScreenCentre.x, dy = at.y - kScreenCentre.y, share = kLensRadius / std::hypot(dx, dy);
    const bool is_outside = share < 1;
    if (is_outside) at = {kScreenCentre.x + math_Trunc(dx * share), kScreenCentre.y + math_Trunc(dy * share)};

    const Argb color = is_outside ? kHudOrange : kHudGreen;
    const HudTexture& pip = weapon.commander_crosshair;
    hud_DrawSpriteCentered(pip, color, at, {pip.width, pip.height}, KeepOnScreen::kYes);
    hud_DrawLineScaled({kScreenCentre, at}, color);
}

void DrawImpactRing() {
    const FixVec3 player = HudContext.object->loc.pos, impact = LocalPlayer.impact_point;
    const int32_t metres = std::max(hud_GroundDistance(player, impact) / kFixOne, 1);
    const bool is_visible = polytrn_RayHit(player + kAboveGround, impact + kAboveGround).clear;
    hud_DrawWorldSymbol(impact, {.shape = SymbolShape::kRing,
                                 .size = std::clamp(1 / (metres * kRingShrinkPerMetre), 0.25f, 2.0f),
                                 .color = is_visible ? kVisibleImpact : kHiddenImpact});
}

}  // namespace

void hud_DrawScopeInfo() {
    if (!HudContext.weapon || !render_IsOpticView() || !(player_GetWeaponZoom() || player_GetScopeZoom())) return;
    const WeaponDef& weapon = *HudContext.weapon;
    if (weapon.Has(WeaponFlag::kShowRange)) DrawRange(weapon);
    if (weapon.Has(WeaponFlag::kShowCommander)) DrawGunnersPip(weapon);
    if (weapon.Has(WeaponFlag::kShowElevation))
        font_DrawLeftScaled(HudFont, HudPos.scope_zero, HudPos.text_color, ZeroText(*HudContext.slot));
    if (player_GetWeaponZoom()) {
        font_DrawLeftScaled(HudFont, HudPos.scope_mag, HudPos.text_color,
                            text_Format(text_Get("hud", "hud_scope_mag"), {player_GetZoomLevel()}));
    }
}

void hud_DrawImpactPreview() {
    if (!HudContext.weapon) return;
    if (HudContext.weapon->Has(WeaponFlag::kLollyPop)) DrawImpactRing();
    if (HudContext.weapon->Has(WeaponFlag::kShowImpactDist) && LocalPlayer.impact_range != 0)
        font_DrawCentreScaled(HudFont, HudPos.impact_distance, HudPos.text_color,
                              Metres(LocalPlayer.impact_range / kFixOne));
}
