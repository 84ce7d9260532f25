// weapons/player/view_model.cpp
#include "weapons/player/view_model.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "characters/animation/pose.h"
#include "characters/chase_camera.h"
#include "code/ammo/ammodef.h"
#include "code/avatars/avatars.h"
#include "code/items/itemdef.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapondef.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "core/text/text.h"
#include "glib/materials/material_flags.h"
#include "glib/screen.h"
#include "picture/optics/optics.h"
#include "picture/scene/light_levels.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/scene_lights.h"
#include "picture/scene/visibility.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "session/game_record.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/rounds.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr float kWeaponNearPlane = 0.05f;
constexpr int32_t kShowsWeapon = 0x1;  // in GameRecord.showgun

// The weapon lags behind his changes of pace, up to these lengths.
constexpr int kLagShift = 7;
constexpr int32_t kMostLevelLag = 1024, kMostUpwardLag = 4096;

constexpr Argb kSightColor = 0xFF808080;
constexpr float kSightDepth = 0.1f;
constexpr int32_t kAutoZeroStep = 25;  // metres

FixVec3 Truncated(Vec3 v) { return {math_Trunc(v.x), math_Trunc(v.y), math_Trunc(v.z)}; }

bool IsGunPutAway(const DCB& soldier) { return soldier.flags.Has(DcbFlag::kDead) || GameRecord.switches.gun_hidden; }

FixVec3 Lag() {
    const auto held = [](int32_t lag, int32_t most) { return std::clamp(lag >> kLagShift, -most, most); };
    const FixVec3 lag =
        mtx_TransformFixed(math_MatTransposeInv(math_MatFromPlacement(ChaseCamera.view)), ChaseCamera.lag);
    return {held(lag.x, kMostLevelLag), held(lag.y, kMostLevelLag), held(lag.z, kMostUpwardLag)};
}

// In a vehicle he sees a weapon only at a gun that is not the vehicle itself.
bool SeatHidesWeapon(const DCB& soldier) {
    if (!soldier_IsAtControls(soldier) || !soldier.controlled || !soldier.controlled->def) return false;
    const FlagSet<ItemAttrib> attrib = soldier.controlled->def->attrib;
    return !attrib.Has(ItemAttrib::kEWeap) || attrib.Has(ItemAttrib::kPlayerControl);
}

bool IsToBeDrawn(const WeaponDef& weapon) {
    if (!weapon.Has(WeaponFlag::kEmplaced) && (GameRecord.showgun & kShowsWeapon) == 0) return false;
    return !(render_IsOpticView() && player_GetWeaponZoom() && player_UsesInsetSight());
}

void SetRegisters(const InvSlot& slot, const DCB& soldier) {
    objdraw_SetControlRegisters(soldier);
    ControlRegisters[ControlDriver("TEX_TEAM")].value = soldier.team;
    ControlRegisters[ControlDriver("HEAT_GLOW")].value = std::clamp(wpn_HeatLevel(slot), 0, kFixOne);
    if (soldier.combo) combo_SetCamo(soldier.combo->arms_camo);
}

// The arms have no bones of their own: their parts go with the weapon's parts of the same numbers.
void AddWeaponAndArms(const WeaponDef& weapon, const DCB& soldier, uint32_t draw_flags) {
    const Mat4 world = math_D3DMatFromPlacement(LocalPlayer.weapon_loc);
    BoneMatrices matrices;
    matrices.fill(world);
    const auto add = [&](const GpmModel* model) {
        GpmRModel* mesh = model ? model->levels[0].get() : nullptr;
        if (!mesh || mesh->sub_objects.size() > matrices.size()) return false;
        if (model == weapon.first_person_model && weapon.anim) anim_BonesToWorld(*weapon.anim, matrices, world, *mesh);
        drawlist_DrawModel(mesh, 0, SceneDrawList, std::span(matrices).first(mesh->sub_objects.size()), nullptr,
                           draw_flags);
        return true;
    };
    if (add(weapon.first_person_model) && !weapon.Has(WeaponFlag::kEmplaced) && soldier.combo) add(soldier.combo->arms);
}

void DrawLit(const WeaponDef& weapon, const DCB& soldier) {
    render_SetSceneLights(SceneLighting::kNormal);
    DrawState& state = drawlist_PushTop(SceneDrawList);
    state.brightness = render_SetObjectLights(soldier);
    const std::optional<Room> room = render_RoomOf(soldier);
    if (room && room->building->def) state.blend = room->building->def->light_transfer;
    AddWeaponAndArms(weapon, soldier, room ? kDrawIndoors : 0);
    drawlist_Pop(SceneDrawList);
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}

// How many steps of its zero a sliding mark stands lower.
int32_t SlideSteps(const InvSlot& slot) {
    const WeaponDef& weapon = *slot.weapon;
    if (slot.zero > 0) return slot.zero;
    if (weapon.zero_step <= 0) return 0;
    if (slot.zero < 0)
        return std::max(std::min(LocalPlayer.scope_range / kFixOne / weapon.zero_step, weapon.zero_steps), 0);
    return GameRecord.switches.no_auto_zero ? 0
                                            : weapon.initial_zero / kAutoZeroStep * kAutoZeroStep / weapon.zero_step;
}

gfx::Rect AreaOf(const SightLayer& layer, const InvSlot& slot) {
    if (layer.scales) {
        const int32_t eighths = LocalPlayer.sight_dot + 2;
        const int32_t x = (2 * layer.x + layer.width) / 2, y = (2 * layer.y + layer.height) / 2;
        const int32_t half_width = layer.width * eighths / 8, half_height = layer.height * eighths / 8;
        return {x - half_width, y - half_height, x + half_width, y + half_height};
    }
    const int32_t top = layer.y + (layer.slides ? SlideSteps(slot) * layer.slide_amount : 0);
    return {layer.x, top, layer.x + layer.width, top + layer.height};
}

std::span<SightLayer> SightsOf(WeaponDef& weapon) { return std::span(weapon.sights).first(weapon.sight_count); }

double Degrees(int32_t angle) { return static_cast<uint32_t>(angle) * (360.0 / 4294967296.0); }

}  // namespace

void player_UpdateWeaponMatrix() {
    const WeaponDef* weapon = player_HeldWeapon();
    if (!weapon) return;
    const DCB& soldier = *LocalPlayer.dcb;
    const bool at_rest = soldier.flags.Has(DcbFlag::kAirborne) || player_IsReloading();
    const Placement offset = at_rest ? Placement{} : LocalPlayer.gun_offset;
    const GunPose& pose = weapon->pos;

    FixMatrix& matrix = LocalPlayer.weapon_matrix;
    matrix = math_MatRotateAngles(math_MatFromPlacement(ChaseCamera.view), pose.yaw + offset.yaw,
                                  pose.pitch + offset.pitch, pose.roll + offset.roll);
    const FixVec3 place =
        IsGunPutAway(soldier) ? Truncated(weapon->pos2.position) : Truncated(pose.position) + offset.pos + Lag();
    math_MatSetPosition(matrix, math_TransformPoint(matrix, place));
    LocalPlayer.weapon_loc = math_MatToAngles(matrix);
}

void player_DrawScope(float height_scale) {
    const InvSlot* slot = player_HeldSlot();
    if (!slot || !slot->weapon->first_person_model || SeatHidesWeapon(*LocalPlayer.dcb)) return;
    for (SightLayer& layer : SightsOf(*slot->weapon)) wpn_SightPicture(layer);  // when he first aims it would be felt
    if (!IsToBeDrawn(*slot->weapon)) return;

    const gfx::Viewport area = RenderContext.viewport;
    const Mat4 view = RenderContext.view, projection = RenderContext.projection;
    const float near_plane = std::exchange(RenderContext.near_plane, kWeaponNearPlane);
    render_ViewportNear(area.x, area.y, area.width, area.height);
    render_SetViewProj(view, slot->weapon->render_fov, 1, height_scale);

    SetRegisters(*slot, *LocalPlayer.dcb);
    DrawLit(*slot->weapon, *LocalPlayer.dcb);

    RenderContext.near_plane = near_plane;
    render_SetViewport(area.x, area.y, area.width, area.height);
    render_SetViewProjMatrices(view, projection);
}

void player_DrawScopeIfAllowed() {
    if (LocalPlayer.dcb && !IsGunPutAway(*LocalPlayer.dcb)) player_DrawScope(RenderContext.aspect_scale);
}

FixVec3 player_PlaceInView(FixVec3 point) {
    const WeaponDef* weapon = player_HeldWeapon();
    if (!weapon || weapon->render_fov <= 0 || EnvDef.field_of_view.current <= 0) return point;
    const auto half_width = [](double degrees) { return std::tan(degrees * std::numbers::pi / 360); };
    const double share =
        half_width(math_FixToFloat(EnvDef.field_of_view.current)) / half_width(double{weapon->render_fov});
    const FixMatrix eye = math_MatFromPlacement(ChaseCamera.view);
    const FixVec3 seen = mtx_TransformPointFixed(math_MatTransposeInv(eye), point);
    return math_TransformPoint(eye, {math_Trunc(seen.x / share), seen.y, seen.z});
}

bool player_DrawSights() {
    const InvSlot* slot = player_HeldSlot();
    if (!slot) return false;
    for (SightLayer& layer : SightsOf(*slot->weapon)) {
        if (!wpn_SightPicture(layer).Select(kMatAlphaTest)) continue;
        const gfx::Rect area = hud_ScaleRect(AreaOf(layer, *slot));
        GLib::SetDrawColor(kSightColor);
        GLib::SetDrawDepth(kSightDepth);
        GLib::DrawRect(kWholeTexture, {static_cast<float>(area.left), static_cast<float>(area.top),
                                       static_cast<float>(area.right), static_cast<float>(area.bottom)});
    }
    return slot->weapon->sight_count > 0;
}

std::string player_GunEditText() {
    const WeaponDef* weapon = player_HeldWeapon();
    if (!weapon) return {};
    const Vec3 place = weapon->pos.position * (1.0f / 256);
    return text_Format("Move Gun(%s)[SHIFT to accel CTRL to reverse]: %4.2f, %4.2f, %4.2f - YPR (%4.3f, %4.3f, %4.3f)",
                       {weapon->name.view(), place.x, place.y, place.z, Degrees(weapon->pos.yaw),
                        Degrees(weapon->pos.pitch), Degrees(weapon->pos.roll)});
}

std::string player_RangeText() {
    constexpr int32_t kStep = 5;
    constexpr double kGravity = double{kRoundGravity} * kTicksPerSecond * kTicksPerSecond / kFixOne;
    const WeaponDef* weapon = player_HeldWeapon();
    if (!weapon) return {};
    const SinCos pitch = math_SinCos(LocalPlayer.dcb->loc.pitch);
    const double speed = ammo_GetDef(weapon->round_type).velocity;
    const double ahead = speed * pitch.cos / kRotOne, up = speed * pitch.sin / kRotOne;
    if (ahead < 0 || up < 0) return {};
    return text_Format("%im", {math_Trunc(2 * ahead * up / kGravity) / kStep * kStep});
}
