// hud/marks/crosshair.cpp
#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "characters/chase_camera.h"
#include "code/dcb.h"
#include "code/objects/frames.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/marks/aiming.h"
#include "hud/projection.h"
#include "hud/textures.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "picture/optics/optics.h"
#include "render/context.h"
#include "render/view.h"
#include "session/game_record.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int32_t kAimRange = 1000 * kFixOne;
constexpr int32_t kTurretSlack = 11930464;  // a degree
constexpr GPoint kScreenCentre = {kVirtualWidth / 2, kVirtualHeight / 2};
constexpr int32_t kCrossFrom = 13, kCrossTo = 3;

enum Posture { kProne, kCrouching, kStanding, kPostures };

bool Steers(const DCB& soldier) {
    return soldier.ride_state == SeatKind::kController || soldier.ride_state == SeatKind::kDriver;
}

void DrawPip(const HudTexture& pip, Argb color, GPoint at) {
    hud_DrawSpriteCentered(pip, color, at, {pip.width, pip.height}, KeepOnScreen::kYes);
}

// Red at the screen's edge.
void DrawPipOver(const HudTexture& pip, Argb color, FixVec3 point) {
    const ScreenPoint seen = hud_ProjectWorldPoint(point);
    if (!(seen.flags & kBehindCamera)) DrawPip(pip, seen.InView() ? color : kHudRed, hud_UnscaleXY(seen.pixel));
}

void DrawLockBracket(const DCB& viewer) {
    if (!HudPictures.lock_bracket.material || !HudContext.lock_target) return;
    const bool is_friend = NetGame.HasSides() && HudContext.target->team == viewer.team;
    const bool is_crossed = is_friend && HudPictures.friendly_lock_bracket.material;
    const Argb color = is_friend ? kHudRed : HudContext.locked ? HudPos.text_color | kOpaque : kHudGrey;
    DrawPipOver(is_crossed ? HudPictures.friendly_lock_bracket : HudPictures.lock_bracket, color,
                dcb_GetViewPoint(*HudContext.target));
}

// In virtual units; nothing when he aims past the camera.
std::optional<GPoint> AimPoint(const DCB& viewer) {
    if (player_IsLocal(viewer) && !ChaseCamera.IsOutside()) return kScreenCentre;

    // A vehicle's barrels fire in turn. Asking for the first keeps the mark from jumping between them.
    InvSlot& slot = *HudContext.slot;
    const auto kept = std::pair(slot.clip_rounds, slot.state);
    if (Steers(viewer) && HudContext.vehicle && objwpn_IsMountedGun(*HudContext.vehicle)) {
        slot.clip_rounds = 0;
        slot.state = WeaponState::kIdle;
    }
    const FixVec3 target = soldier_GetAimTarget(*LocalPlayer.dcb, CutShort::kYes, kAimRange);
    std::tie(slot.clip_rounds, slot.state) = kept;
    const ScreenPoint seen = hud_ProjectWorldPoint(target);
    return seen.flags & kBehindCamera ? std::nullopt : std::optional(hud_UnscaleXY(seen.pixel));
}

void DrawMountedSight(DCB& viewer) {
    InvSlot& slot = *HudContext.slot;
    const HudTexture& pip = HudContext.weapon->crosshairs[slot.crosshair == 1];
    if (!viewer.controlled || !pip.material) return;

    slot.view_flags.Set(SlotView::kAimingSight);
    const bool is_gunner = viewer.ride_state == SeatKind::kGunner;
    const MountPose muzzle = is_gunner ? objwpn_GetMountMatrix(nullptr, *viewer.controlled, nullptr)
                                       : objwpn_GetMuzzleMatrix(*viewer.controlled);
    slot.view_flags.Clear(SlotView::kAimingSight);

    const FixVec3 start = math_MatPosition(muzzle.matrix);
    const GroundTrace ground = polytrn_SegmentHit(start, math_TransformPoint(muzzle.matrix, {kAimRange, 0, 0}));
    DrawPipOver(pip, kHudLightBlue, los_TraceHits(start, ground.point, &viewer, false).point);
}

Posture PostureOf(const DCB& soldier) {
    if (soldier.controlled) return kCrouching;
    const bool is_under_water = env_IsUnderWater(soldier.loc.pos.z + soldier.view_offset.z);
    if (is_under_water || soldier.flags.HasAny({DcbFlag::kParachuteOpen, DcbFlag::kInWater, DcbFlag::kOnLadder}))
        return kStanding;
    if (soldier.control_bits.Has(Control::kProne)) return kProne;
    return soldier.control_bits.Has(Control::kCrouch) ? kCrouching : kStanding;
}

// How far the crosshair's wedges stand from its middle, in virtual units. On any screen they lie on a circle.
GPoint Spread(const DCB& viewer, bool is_aimed) {
    const int32_t fov_degrees = SceneCamera.fov / kFixOne;
    if (!GameCfg.xhair_spread || fov_degrees <= 0) return {};
    // Recoil opens it twice as far as it scatters the shots, on purpose.
    int64_t degrees = HudContext.weapon->error[is_aimed * kPostures + PostureOf(viewer)];  // 16.16
    if (const PersonDcb* soldier = AsPerson(&viewer)) degrees += (soldier->motion_error >> 7) + (soldier->recoil >> 7);
    const auto pixels = static_cast<int32_t>(degrees * HudScreen.width / fov_degrees >> 16);
    return hud_UnscaleXY({pixels, math_Trunc(static_cast<float>(pixels) / RenderContext.aspect_scale)});
}

void DrawInParts(const HudTexture& picture, GPoint at, GPoint spread, Argb color) {
    const auto draw = [&](BracketPart part, int32_t dx, int32_t dy) {
        hud_DrawBracketPart(picture, part, {at.x + dx, at.y + dy}, {picture.width, picture.height}, color);
    };
    draw(BracketPart::kTop, 0, -spread.y);
    draw(BracketPart::kBottom, 0, spread.y);
    draw(BracketPart::kLeft, -spread.x, 0);
    draw(BracketPart::kRight, spread.x, 0);
    draw(BracketPart::kCentre, 0, 0);
}

void DrawCrosshair(const DCB& viewer, GPoint at) {
    if (!GameRecord.crosshairs) return;
    const bool is_aimed = render_IsOpticView(), has_hit = ClientSession.hit_counter != 0;
    if (is_aimed && !HudContext.weapon->Has(WeaponFlag2::kInset) && !(has_hit && player_GetScopeZoom())) return;
    if (ChaseCamera.mode == kCameraChase && Steers(viewer))
        return DrawInParts(HudPictures.direction_guide, at, {}, hud_HalfBright(kHudGreen));
    const Argb color = has_hit ? kHudRed : static_cast<Argb>(GameCfg.xhair_color) | kOpaque;
    DrawInParts(HudPictures.crosshair, at, Spread(viewer, is_aimed), color);
}

bool AimsAtFriend(const DCB& viewer) {
    const DCB* target = HudContext.target;
    if (!AsPerson(target) || !dcb_IsPerson(*target) || Steers(viewer)) return false;
    if (!NetGame.HasSides()) return false;
    return target->team == viewer.team || (target->team != 1 && target->team != 2);
}

void DrawFriendlyCross(GPoint at) {
    for (const auto [x, y] : {GPoint{-1, -1}, GPoint{-1, 1}, GPoint{1, 1}, GPoint{1, -1}}) {
        hud_DrawLineScaled({{at.x + x * kCrossFrom, at.y + y * kCrossFrom}, {at.x + x * kCrossTo, at.y + y * kCrossTo}},
                           kHudRed);
    }
}

}  // namespace

void hud_DrawWorldMarkers(DCB& viewer) {
    if (Spectator.on || !HudContext.weapon || !hud_Shows(HudGroup::kCrosshair) || LocalPlayer.binocular_view) return;
    DrawLockBracket(viewer);

    const std::optional<GPoint> at = AimPoint(viewer);
    if (HudContext.weapon->Has(WeaponFlag::kEmplaced))
        DrawMountedSight(viewer);
    else if (at)
        DrawCrosshair(viewer, *at);
    if (at && !GameRecord.attributes.Has(GameAttribute::kNoFriendlyFireWarning) && AimsAtFriend(viewer))
        DrawFriendlyCross(*at);
}

void hud_DrawGunAimPip() {
    const VehicleDcb* vehicle = AsVehicle(HudContext.vehicle);
    if (!vehicle || !HudContext.object->cur_slot || ClientSession.choosing || ChaseCamera.IsOutside()) return;
    const SinCos elevation = math_SinCos(vehicle->view_pitch);
    const FixVec3 along_gun = {math_MulRot(kAimRange, elevation.cos), 0, math_MulRot(kAimRange, elevation.sin)};
    DrawPipOver(HudPictures.rocket_pip, kHudGreen, math_TransformPoint(math_MatFromPlacement(vehicle->loc), along_gun));
}

void hud_DrawTurretPip() {
    DCB& soldier = *HudContext.object;
    VehicleDcb* turret = AsVehicle(soldier.controlled);
    if (!turret) return;

    const int32_t yaw = turret->loc.yaw - soldier.loc.yaw, pitch = turret->loc.pitch - soldier.loc.pitch;
    const int16_t kept_yaw = std::exchange(turret->gun_yaw, static_cast<int16_t>(yaw >> 16));
    const int16_t kept_pitch = std::exchange(turret->gun_pitch, static_cast<int16_t>(pitch >> 16));
    const Placement barrel = soldier_GetWeaponOrigin(soldier.cur_slot, soldier);
    turret->gun_yaw = kept_yaw;
    turret->gun_pitch = kept_pitch;

    const bool is_turned = std::max(std::abs(int64_t{yaw}), std::abs(int64_t{pitch})) > kTurretSlack;
    const HudTexture& pip = HudPictures.turret_pip.material ? HudPictures.turret_pip : HudPictures.rocket_pip;
    if (is_turned)
        DrawPipOver(pip, kHudGreen, math_DirFromAngles(barrel, kAimRange));
    else
        DrawPip(pip, kHudGreen, kScreenCentre);
}
