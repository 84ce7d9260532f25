// terrain/draw.cpp
//
// The frame's steps. The passes are in patch_draw.cpp, the plants in foliage_near.cpp.
#include "terrain/draw.h"

#include <algorithm>
#include <utility>

#include "code/dcb.h"
#include "core/math/math_float.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "glib/textures/env_cube.h"
#include "picture/frame.h"
#include "picture/scene/player_view.h"
#include "picture/shadows/shadow.h"
#include "render/context.h"
#include "render/lights/light_mapping.h"
#include "render/lights/lights.h"
#include "render/view.h"
#include "session/screens/screenshot.h"
#include "settings/game_cfg.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/patches/patch_selection.h"
#include "terrain/query.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/env_def.h"
#include "terrain/water/water.h"
#include "weapons/local_player.h"

namespace {

constexpr float kZoomedChoice = 1.33f, kZoomedDraw = 1.66f;  // level-of-detail multipliers

constexpr int kCubeFaces = 6;
constexpr uint32_t kCubeRefreshCalls = 128;

constexpr Argb kHeatSightSun = 0x101010, kHeatSightAmbient = 0xFFF0F0F0;

bool g_cube_is_drawn = false;
uint32_t g_cube_calls = 0;

bool ShadowsOn() { return TerrainState.detail.shadow_quality > 0; }

void RestWorldLights() { light_SetSuppressed(GLib::GetDisplayCaps().multilight_workaround); }

Argb NightVisionAmbient() {
    const float strength = player_NvgStrength();
    const auto amplified = [strength](float sky, float gain) {
        return math_Trunc(strength * kNvgGlow * 255 * gain + strength * kNvgLightShare * sky);
    };
    return (EnvDef.sky.output & 0xFF000000) | env_PerChannel(amplified, EnvDef.sky.output, EnvDef.gain.output);
}

void UpdateLightColors() {
    if (SceneView.night_vision) return polytrn_SetLightColors(EnvDef.light.output, NightVisionAmbient());
    if (SceneView.thermal) return polytrn_SetLightColors(kHeatSightSun, kHeatSightAmbient);
    polytrn_SetLightColors(EnvDef.light.output, EnvDef.sky.output);
}

// Round the player, or the camera while there is none; well clear of the ground.
FixVec3 EnvCubePosition() {
    const FixVec3 at = LocalPlayer.dcb ? LocalPlayer.dcb->loc.pos : SceneCamera.position;
    return {at.x, at.y, std::max(at.z + kFixOne, polytrn_GetHeight(at.x, at.y) + 10 * kFixOne)};
}

// In the camera's viewport and the projection that is set.
void DrawGround(const TerrainView& view) {
    render_ResetFogState();
    Ghw::SetFilterMode(static_cast<GFilterMode>(std::clamp(GameCfg.quality.texfilter_level, 0, 3) + 1));
    polytrn_DrawLit(view);
    if (ShadowsOn()) shadow_DrawReceivers();
}

void ApplyCameraScaled(float scale_x, float scale_y) {
    render_SetViewport(SceneCamera.viewport.left, SceneCamera.viewport.top, SceneCamera.width, SceneCamera.height);
    render_SetViewProj(SceneCamera.device_view, SceneCamera.FovDegrees(), scale_x, scale_y);
}

}  // namespace

void polytrn_FrameBegin() {
    RestWorldLights();
    shadow_RenderAll(ShadowsOn());
    polytrn_UpdateCamera();
    // Before the reflection, which paints tiles too: without pixel shaders the light is painted into them.
    UpdateLightColors();
    if (water_MayBeSeen() && TerrainFrame.reaches_water) water_RenderReflection();
    polytrn_UpdateEnvCube();
    ++TerrainFrame.number;
}

void polytrn_PrepareFrame(bool zoomed) {
    TerrainFrame.counters.patches_by_depth = {};
    polytrn_UpdateTiles(polytrn_CameraView(zoomed ? kZoomedChoice : 1));
}

void polytrn_UpdateCamera() {
    const HeightRange heights = polytrn_UpdateBounds(polytrn_CameraView());
    TerrainFrame.lowest = math_FloatToFix(heights.lowest);
    TerrainFrame.highest = math_FloatToFix(heights.highest);
    TerrainFrame.reaches_water =
        TerrainFrame.force_water || std::min(TerrainFrame.lowest, TerrainFrame.highest) <= EnvDef.water_level;
}

void polytrn_UpdateEnvCube() {
    const GDisplayCaps caps = GLib::GetDisplayCaps();
    if (!caps.Has(kCapsHardwareTransform) || !caps.cube_maps) return;
    const bool due = ++g_cube_calls % kCubeRefreshCalls == 0;
    if (g_cube_is_drawn && !due && !ss_CaptureFlag) return;
    GEnvCube* const cube = RenderContext.reflection_cube;
    if (!cube || !std::exchange(cube->was_mirrored, false)) return;

    const TerrainCamera camera = SceneCamera;  // each face sets up its own
    TerrainFrame.env_cube_position = EnvCubePosition();
    light_SetSuppressed(true);
    for (int face = 0; face < kCubeFaces; ++face)
        render_UpdateEnvCube(render_EnvCubeFace, math_VecToD3D(TerrainFrame.env_cube_position));
    RestWorldLights();
    SceneCamera = camera;
    g_cube_is_drawn = true;
}

void polytrn_UpdateCameraCine() { polytrn_UpdateTilesCine(polytrn_CameraView()); }

void polytrn_RestartEnvCube() { g_cube_is_drawn = false; }

void polytrn_DrawViewFlag(bool zoomed) {
    view_Apply(SceneCamera);
    DrawGround(polytrn_CameraView(zoomed ? kZoomedDraw : 1));
}

void polytrn_DrawView() { polytrn_DrawViewFlag(false); }

void polytrn_DrawViewLit(float scale_x, float scale_y) {
    ApplyCameraScaled(scale_x, scale_y);
    DrawGround(polytrn_CameraView());
}

void polytrn_DrawViewLitThumb(float scale_x, float scale_y) { polytrn_DrawViewLit(scale_x, scale_y); }
