// picture/scene/world_scene.cpp
//
// The order in which a view of the world is drawn. What can be seen through must come after what lies behind it, so
// all that is beyond the water's surface comes before the water, and all on the camera's side after it.
#include "picture/scene/world_scene.h"

#include <algorithm>
#include <utility>

#include "characters/chase_camera.h"
#include "characters/face.h"
#include "effects/debris.h"
#include "effects/particle_system.h"
#include "effects/scars.h"
#include "effects/trails.h"
#include "effects/weather.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "picture/scene/coronas.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/player_view.h"
#include "picture/scene/reflection.h"
#include "picture/scene/scene_lights.h"
#include "picture/scene/visibility.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/screen_quads.h"
#include "render/lights/light_mapping.h"
#include "render/lights/light_selection.h"
#include "render/models/lod.h"
#include "session/game_flags.h"
#include "session/screens/screenshot.h"
#include "settings/game_cfg.h"
#include "terrain/draw.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "terrain/water/water.h"
#include "weapons/player/view_model.h"

namespace {

constexpr float kFinestLodScale = 4;
constexpr int kMirrorsEffects = 2;  // the least `water_quality` that does

constexpr struct {
    int32_t yaw, pitch;
} kCubeFaces[] = {{-kQuarterTurn, 0}, {kQuarterTurn, 0}, {0, kQuarterTurn}, {0, -kQuarterTurn}, {0, 0}, {kHalfTurn, 0}};

struct Scene {
    ScenePass pass;
    bool under_water;
};

void Flush(FlushKind kind) { drawlist_Flush(kind, SceneDrawList); }

bool IsUnderWater(const TerrainCamera& camera) { return env_IsUnderWater(camera.position.z); }

// None from right at the water's surface.
bool SeesSky() {
    return !(SceneView.hides & kAreaNoSky) && (EnvDef.water_level == 0 || SceneCamera.position.z > EnvDef.water_level);
}

void SetLodScale(int screen_width) {
    LodScale = ss_CaptureFlag ? kFinestLodScale : render_LodScaleFor(GameCfg.quality.object_polydetail, screen_width);
}

void DrawSolidObjects() {
    render_DrawHullObjects();
    render_DrawVisibleObjects();
    Flush(FlushKind::kOpaque);
}

void DrawPersons(const Scene& scene, bool below_water) {
    if (scene.pass.thermal) {
        render_SetSceneLights(SceneLighting::kHeat);
    } else {
        render_DrawPersons({.below_water = below_water, .cover_only = true});
        Flush(FlushKind::kOpaque);
    }
    render_DrawPersons({.below_water = below_water});
    Flush(FlushKind::kOpaque);
    if (scene.pass.thermal) render_SetSceneLights(SceneLighting::kNormal);
}

void DrawPlants(const Scene& scene, WaterSide side) {
    if (!(SceneView.hides & kAreaNoTerrain)) polytrn_DrawNearFoliage({side, scene.under_water, scene.pass.thermal});
}

// The draw list keeps what is above the water in its far list, and trails are drawn with that side too.
void DrawTranslucent(const Scene& scene, WaterSide side) {
    const bool above_water = scene.under_water == (side == WaterSide::kFar);
    Flush(above_water ? FlushKind::kBlendedFar : FlushKind::kBlendedNear);
    if (above_water) trail_DrawInUse();
    ptl_DrawWaterPass(scene.under_water, side == WaterSide::kCamera, scene.pass.thermal);
}

void DrawFarSide(const Scene& scene) {
    DrawPersons(scene, !scene.under_water);
    debris_DrawVisible();
    Flush(FlushKind::kOpaque);
    DrawTranslucent(scene, WaterSide::kFar);
    DrawPlants(scene, WaterSide::kFar);
}

void DrawCameraSide(const Scene& scene) {
    DrawPersons(scene, scene.under_water);
    if (!game_Flags.Has(GameFlag::kNoScars)) scar_DrawPass();
    DrawPlants(scene, WaterSide::kCamera);
    DrawTranslucent(scene, WaterSide::kCamera);
}

void DrawAtmosphere(const Scene& scene, const TerrainCamera& camera) {
    render_DrawLaserBeams();
    weather_Draw(ChaseCamera.mode, camera);
    light_DrawCoronas(CoronaRooms::kVisibleOnly);
    if (EnvDef.water_level == 0) return;
    sky_DrawSunGlare();
    if (camera.position.z <= EnvDef.water_level) {
        const auto alpha = static_cast<uint8_t>(128 + math_Trunc(EnvDef.water_murk * 96));
        render_DrawUnderwaterVeil(alpha, EnvDef.underwater_fog_color, scene.pass.main_view);
    }
}

// The sun is as bright as it is, however far the eye has closed.
void DrawSunHalo() {
    light_SetTint(kGainOfOne);
    RenderContext.MarkAllChanged();
    sky_DrawSunHalo(true, true);
    light_SetTint(EnvDef.gain.output);
    RenderContext.MarkAllChanged();
}

}  // namespace

void render_WorldScene(const TerrainCamera& camera, ScenePass pass) {
    const Scene scene = {pass, IsUnderWater(camera)};
    const bool shows_water = EnvDef.water_level != 0 && (!(SceneView.hides & kAreaNoWater) || Visible.water_visible);
    render_SetSceneLights(SceneLighting::kNormal);
    SetLodScale(camera.screen_width);
    env_ApplyLighting(scene.under_water, pass.thermal);
    render_SetWaterClip(false);
    const size_t glowing = SceneDrawList.glow.size();

    render_CollectVisible();
    DrawSolidObjects();
    DrawFarSide(scene);
    if (shows_water) water_Draw({.from_below = scene.under_water});
    DrawCameraSide(scene);
    DrawAtmosphere(scene, camera);
    if (pass.main_view)
        DrawSunHalo();
    else
        SceneDrawList.glow.resize(glowing);  // the bloom is drawn in the main view, which has its own
    render_DisableLighting();
}

void render_VisibilityReflection(bool all_objects) {
    SetLodScale(HudScreen.width);  // the view's width and not the mirror image's, on purpose
    // The mirrored eye may lie under the ground, and says nothing of what the real one sees.
    const bool water_visible = Visible.water_visible, force_water = TerrainFrame.force_water;
    render_CollectObjects(all_objects ? FlagSet<DcbFlag>{} : DcbFlag::kReflected, all_objects);
    Visible.water_visible = water_visible;
    TerrainFrame.force_water = force_water;
}

void render_ReflectionScene(bool camera_under_water) {
    render_DefaultStates();
    env_ApplyLighting(false, false);
    render_SetSceneLights(SceneLighting::kNormal);
    render_SetWaterClip(true);
    const size_t glowing = SceneDrawList.glow.size();

    DrawSolidObjects();
    render_DrawPersons({.below_water = true});
    render_DrawPersons({.below_water = false});
    Flush(FlushKind::kAllButGlow);
    if (water_Quality() >= kMirrorsEffects) {
        debris_Collect();
        debris_DrawVisible();
        Flush(FlushKind::kAllButGlow);
        for (const bool reversed : {false, true}) ptl_DrawWaterPass(camera_under_water, reversed, false);
        trail_DrawInUse();
        light_DrawCoronas(CoronaRooms::kVisibleOnly);
    }
    SceneDrawList.glow.resize(glowing);
    render_SetWaterClip(false);
    Ghw::ResetStateCache();
}

void render_EnvCubeFace(const Mat4&, int face, int edge) {
    const Placement eye = {TerrainFrame.env_cube_position, kCubeFaces[face].yaw, kCubeFaces[face].pitch, 0};
    view_SetupFrustum(view_WholeScreen(eye, edge, edge, 90 * kFixOne), SceneCamera);
    render_ClearView(0xFF000000 | EnvDef.sky_fog.output);
    if (GLib::BeginScene() != GERR_OK) return;

    render_ResetFogState();
    render_DefaultStates();
    render_SetViewport(0, 0, edge, edge);
    render_SetViewProj(SceneCamera.device_view, SceneCamera.FovDegrees(), 1, 1);
    sky_DrawFromFrame({});

    // What shines reflects a dimmed sky, and the highlight of the sun or the moon.
    render_DefaultStates();
    render_DrawCubeFaceBackground(edge, edge);
    sky_DrawIntoCubeFace(EnvDef.light.output);
    GLib::EndScene();
}

void render_SetUpView(ViewParams view) {
    view.height_scale = RenderContext.aspect_scale;
    RenderContext.near_plane = 0.2f;
    RenderContext.far_plane = static_cast<float>((EnvDef.fog_distance.current >> 16) + 1);
    view_SetupFrustum(view, SceneCamera);
    view_Apply(SceneCamera);
}

void render_PrepareView(const ViewParams& view) {
    render_SetUpView(view);
    polytrn_FrameBegin();
    face_Draw();
    render_SetUpView(view);
}

void render_PrepareWorldLights() {
    light_FrameUpdate();
    light_SetD3DLights();
    light_DisableD3DLights();
}

Argb render_BackgroundColor() { return IsUnderWater(SceneCamera) ? EnvDef.underwater_fog_color : EnvDef.fog.output; }

void render_ClearView(Argb color) {
    GLib::SetClearColor(color);
    GLib::SetClearDepth(kMaxDepth);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
}

void render_DrawMagnifiedGround() { polytrn_DrawViewFlag(true); }

void render_DrawWorldView(const WorldView& view) {
    render_ResetFogState();
    render_DefaultStates();
    view_Apply(SceneCamera);
    if (SeesSky()) {
        sky_DrawFromFrame({.monochrome = view.pass.thermal, .depth_test = view.masked});
        if (!view.masked) sky_DrawStars();
    }
    if (SceneView.shows_weapon && !view.masked) player_DrawScopeIfAllowed();

    env_ApplyLighting(IsUnderWater(SceneCamera), view.pass.thermal);
    if (!(SceneView.hides & kAreaNoTerrain)) view.draw_ground();
    view_Apply(SceneCamera);
    ptl_SetDetailScale(static_cast<float>(1 << std::clamp(GameCfg.quality.particle_density, 0, 2)) / 4);
    render_WorldScene(SceneCamera, view.pass);
}

ScopedScreen::ScopedScreen(int width, int height, float picture_shape)
    : screen_(std::exchange(HudScreen, ScreenRecord::OfSize(width, height))),
      camera_(SceneCamera),
      aspect_scale_(std::exchange(RenderContext.aspect_scale, picture_shape * width / height)) {}

ScopedScreen::~ScopedScreen() {
    HudScreen = screen_;
    SceneCamera = camera_;
    RenderContext.aspect_scale = aspect_scale_;
    view_Apply(SceneCamera);
}
