// hud/cockpit.cpp
#include "hud/cockpit.h"

#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

#include "characters/chase_camera.h"
#include "characters/world_update.h"
#include "code/ammo/ammo_counts.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/math_float.h"
#include "effects/effect_draw.h"
#include "glib/materials/material.h"
#include "hud/context.h"
#include "hud/layout.h"
#include "picture/scene/light_levels.h"
#include "picture/scene/scene_lights.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/models/gpm_model.h"
#include "render/view.h"

namespace {

constexpr float kNearPlane = 0.05f, kFovDegrees = 45;
constexpr float kModelDistance = 2.414215f;  // from where a model two units wide fills that view

constexpr int kFirstPowerItem = 3;
constexpr int32_t kPlenty = 40;             // with fewer, the icon blinks ...
constexpr uint32_t kBlinkShownBits = 0x18;  // ... and is gone for 8 ticks in 32
constexpr int kGridCells = 10, kFirstRow = 4, kIconsInColumn = 4;

// It turns with the camera, so that the world's light falls on it, and faces it.
Mat4 ModelMatrix() {
    Mat4 matrix = SceneCamera.camera_rotation;
    const Vec3 ahead = {matrix.m[2][0], matrix.m[2][1], matrix.m[2][2]};
    mtx_SetTranslation(matrix, math_VecToD3D(SceneCamera.position) + ahead * kModelDistance);
    for (int column = 0; column < 3; ++column) {
        matrix.m[0][column] = -matrix.m[0][column];
        matrix.m[2][column] = -matrix.m[2][column];
    }
    return matrix;
}

void DrawModel(const GpmModel& model, int x, int y, int width, int height) {
    GpmRModel* mesh = model.levels[0].get();
    if (!mesh) return;
    render_ViewportNear(x, y, width, height);
    render_SetViewProjDefault(SceneCamera.device_view, kFovDegrees);

    const std::vector<Mat4> matrices(mesh->sub_objects.size(), ModelMatrix());
    drawlist_PushTop(SceneDrawList).brightness = render_SetObjectLights(*HudContext.object);
    drawlist_DrawModel(mesh, 0, SceneDrawList, matrices, nullptr, 0);
    drawlist_Pop(SceneDrawList);
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}

void DrawPowerIcons() {
    const int width = SceneCamera.width / kGridCells, height = SceneCamera.height / kGridCells;
    int drawn = 0;
    for (int i = 0; i < kHudPowerModels; ++i) {
        const GpmModel* icon = HudFxModels.powers[i].model;
        const int32_t held = player_GetItemCount(*HudContext.object, static_cast<uint8_t>(kFirstPowerItem + i));
        if (!icon || held == 0 || (held < kPlenty && !(WorldTicks & kBlinkShownBits))) continue;
        DrawModel(*icon, SceneCamera.viewport.left + drawn / kIconsInColumn * width,
                  SceneCamera.viewport.top + (kFirstRow + drawn % kIconsInColumn) * height, width, height);
        ++drawn;
    }
}

}  // namespace

void hud_DrawInstrumentModel() {
    if (!HudFxModels.instrument.model) return;
    const float near_plane = std::exchange(RenderContext.near_plane, kNearPlane);
    hud_UpdateModelGauges();
    render_SetSceneLights(SceneLighting::kNormal);
    DrawModel(*HudFxModels.instrument.model, SceneCamera.viewport.left, SceneCamera.viewport.top, SceneCamera.width,
              SceneCamera.height);
    DrawPowerIcons();

    RenderContext.near_plane = near_plane;
    view_Apply(SceneCamera);
    render_DisableLighting();
}

void hud_DrawVehicleDisplay() {
    DCB& rider = *HudContext.object;
    DCB* vehicle = rider.controlled;
    if (ChaseCamera.mode == kCameraChase || !vehicle || !vehicle->def) return;
    const VehicleHud& hud = vehicle->def->hud;
    if (!hud.static_texture.material) return;

    render_SetWorldMatrix(math_MatToD3D(rider.flags.Has(DcbFlag::kStatic) ? rider.mat : dcb_CurrentMatrix(*vehicle)));
    GLib::SelectMaterial(hud.static_texture.material, kMatNoCull | kMatNoDepthTest);
    c4fx_DrawDynamic(std::bit_cast<std::array<EffectVertex, 4>>(hud.display_quad));
}
