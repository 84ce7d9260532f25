// menus/player/model_view.cpp
#include "menus/player/model_view.h"

#include <cmath>

#include "code/avatars/avatars.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/screen.h"
#include "platform/gfx/device.h"
#include "platform/gfx/matrix.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/material_binding.h"
#include "render/lights/light_selection.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "settings/game_cfg.h"
#include "terrain/sky/time_of_day.h"

namespace {

constexpr float kCameraTurn = 1.0471975f;  // 60 degrees
constexpr float kClearDepth = 0.999f;
constexpr Argb kDarkBackdrop = 0x18;
constexpr int32_t kAfternoon = 0x10000000;
constexpr float kSharperPictures = -2;  // a small model would else show its textures' coarse levels
constexpr int kSharpenedStages = 2;

constexpr LightEnv kShowroomLight = {.sun_on = true,
                                     .sun_color = {0.4f, 0.4f, 0.3f, 1},
                                     .sun_direction = {0, -0.707f, 0.707f},
                                     .upper = {0.2f, 0.25f, 0.3f, 1},
                                     .lower = {0.2f, 0.15f, 0.1f, 1}};

void SetSharpness(float bias) {
    gfx::Device* device = GLib::GetDevice();
    for (int stage = 0; device && stage < kSharpenedStages; ++stage)
        device->SetSampler(stage, gfx::SS::MipLodBias, bias);
}

// In a wide window it counts across the height, so that a model is seen whole.
float FieldOfViewFor(const gfx::Rect& pixels) {
    constexpr double kRadians = 0.0174532925;
    const double shape = std::max(double(pixels.right - pixels.left) / std::max(pixels.bottom - pixels.top, 1), 1.0);
    return static_cast<float>(2 * std::atan(std::tan(kModelFieldOfView / 2 * kRadians) * shape) / kRadians);
}

Mat4 ViewFrom(const ModelCamera& camera) {
    const Vec3 eye = {camera.distance * std::sin(kCameraTurn), camera.height, -camera.distance * std::cos(kCameraTurn)};
    return mat4_LookAtLH(eye, {0, camera.target_height, 0}, {0, 1, 0});
}

void Animate(ModelMotion motion, uint32_t milliseconds) {
    const auto turn = [&](int driver, uint32_t period) {
        ControlRegisters[driver].value = static_cast<int32_t>((milliseconds & (period - 1)) * (0x10000u / period));
    };
    if (motion == ModelMotion::kWheels) {
        // Now and then they steer to one side, and then to the other.
        const double wave = std::sin(milliseconds * 0.001);
        const double steering = std::copysign(std::pow(wave, 6), wave) * 0.125 + 0.005;
        turn(ControlDriver("VEHICLE_WHEELS"), 0x1000);
        ControlRegisters[ControlDriver("VEHICLE_STEERING")].value = static_cast<int32_t>(steering * kFixOne) & 0xFFFF;
    } else if (motion == ModelMotion::kRotors) {
        turn(ControlDriver("HELO_ROTOR"), 0x200);
        turn(ControlDriver("HELO_TAILROTOR"), 0x100);
    }
}

}  // namespace

void modelview_Open(float far_plane) {
    env_SetTime(kAfternoon);
    RenderContext.to_light = env_LightDirection();
    render_ResetTransforms(far_plane);
    render_SetAspect(GameCfg.quality.display_16x9 != 0);
    modelgpm_UnloadAll();
    combo_ForgetModels();
    render_CreateCubeMaps();
    render_LoadEnvCubeFile("HwmCube.dds");
    render_LoadGsys();
    light_InitTextures();
    modelgpm_RebindAllTextures();
    modelgpm_BuildVidList();
}

void modelview_Close() {
    modelgpm_FreeVidList();
    modelgpm_ShutdownReport();
    combo_ForgetModels();
    light_ReleaseAll();
    render_ReleaseCubeMaps();
    render_ReleaseGlibObjects();
}

ModelView::ModelView(const gfx::Rect& pixels, const ModelCamera& camera, ModelBackdrop backdrop) {
    GLib::SetClearDepth(kClearDepth);
    GLib::SetClearColor(backdrop == ModelBackdrop::kDark ? kDarkBackdrop : 0);
    GLib::ClearRect(&pixels, backdrop == ModelBackdrop::kDark ? GClear::ColorAndDepth : GClear::Depth);

    render_SetViewport(pixels.left, pixels.top, pixels.right - pixels.left, pixels.bottom - pixels.top);
    render_ResetFogState();
    render_SetViewProjDefault(ViewFrom(camera), camera.field_of_view);
    render_DefaultStates();
    drawlist_Reset(SceneDrawList);
    drawlist_SetLightEnv(SceneDrawList, &kShowroomLight);
    light_ClearSelection();
}

ModelView::~ModelView() {
    SetSharpness(kSharperPictures);
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
    SetSharpness(0);
    render_DisableLighting();
    render_SetViewport(0, 0, HudScreen.width, HudScreen.height);
}

void ModelView::Add(const GpmModel& model, std::span<const Mat4> parts) const {
    drawlist_DrawModel(model.levels[0].get(), 0, SceneDrawList, parts, nullptr, 0);
}

void modelview_DrawTurning(const gfx::Rect& pixels, const GpmModel* model, ModelMotion motion) {
    const FixBox box = model ? FixBox{model->collision.box.min, model->collision.box.max} : FixBox{};
    const float distance = std::max(3 * vec_Length(math_VecToD3D(box.HalfSize())), 1.0f / 16);
    const ModelCamera camera = {distance, distance / 4, 0, FieldOfViewFor(pixels)};
    const ModelView view(pixels, camera, ModelBackdrop::kDark);
    if (!model) return;

    const uint32_t now = pl_Ticks();
    Animate(motion, now);
    const auto heading = static_cast<int32_t>((now & 0x3FFF) * 0x40000u);
    const Mat4 turned =
        math_MatMulF(math_D3DMatFromPlacement({{}, heading, 0, 0}), mat4_Translation(-math_VecToD3D(box.Centre())));
    view.Add(*model, {&turned, 1});
}
