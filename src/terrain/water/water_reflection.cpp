// terrain/water/water_reflection.cpp
#include "terrain/water/water_reflection.h"

#include <utility>

#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/scene/player_view.h"
#include "picture/scene/reflection.h"
#include "render/context.h"
#include "render/view.h"
#include "session/screens/screenshot.h"
#include "settings/game_cfg.h"
#include "terrain/draw.h"
#include "terrain/patches/patch_selection.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "terrain/water/water.h"

namespace {

GTexRT* g_target = nullptr;

// From below the surface is a window, not a mirror.
Placement MirroredEye() {
    const TerrainCamera& eye = SceneCamera;
    if (eye.position.z < EnvDef.water_level) return {eye.position, eye.heading, eye.pitch, eye.roll};
    const FixVec3 below = {eye.position.x, eye.position.y, 2 * EnvDef.water_level - eye.position.z};
    return {below, eye.heading, -eye.pitch, -eye.roll};
}

void CoverTarget(GBuiltIn material, Argb color, uint32_t flags) {
    const auto size = static_cast<float>(g_target->Width());
    GLib::SetDrawColor(color);
    GLib::SetDrawDepth(0.1f);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(material), flags);
    GLib::DrawRect(kWholeTexture, {-0.5f, -0.5f, size, size});
}

// Who looks into the water.
struct Viewer {
    bool under_water;
    float picture_shape;  // height / width
};

void DrawMirroredWorld(const TerrainView* terrain, Argb background, const Viewer& viewer) {
    const int size = g_target->Width();
    render_SetViewport(0, 0, size, size);
    // The target is square, but it holds the picture of the view's shape that the surface looks up.
    render_SetViewProj(SceneCamera.device_view, SceneCamera.FovDegrees(), 1, viewer.picture_shape);
    render_DefaultStates();
    env_ApplyLighting(false, false);
    GLib::SetFogColor(background);
    GLib::SetFogMode(kFogNear);
    if (terrain) {
        sky_DrawFromFrame({});
        polytrn_DrawLit(*terrain);
    }
    render_VisibilityReflection(viewer.under_water);
    render_ReflectionScene(viewer.under_water);

    // The surface's shader brightens it again; what is added after this can then outshine the rest.
    if (water_Quality() > 1) CoverTarget(GBuiltIn::Multiplied, 0xFF404040, kMatNoDepth);
    if (GameCfg.quality.fbeffects_level > 2) {
        render_ViewportSky(0, 0, size, size);
        sky_DrawSunMoon(false);
        sky_DrawSunHalo(false, false);
    }
    render_DisableLighting();
    CoverTarget(GBuiltIn::Added, 0xFF000000, 0);  // makes it opaque
}

void RenderFromSceneCamera(const Viewer& viewer) {
    const bool outdoors = !(SceneView.hides & kAreaNoTerrain);
    TerrainView terrain = polytrn_CameraView();
    terrain.clipped = true;
    terrain.clip_height = math_FixToFloat(EnvDef.water_level) - 0.1f;
    terrain.under_water = false;  // though the mirrored eye is
    if (outdoors) polytrn_UpdateTiles(terrain);

    const Argb background = outdoors ? EnvDef.sky_fog.output : 0;
    if (g_target->Select(background, kMaxDepth) != GERR_OK) return;
    if (GLib::BeginScene() == GERR_OK) {
        DrawMirroredWorld(outdoors ? &terrain : nullptr, background, viewer);
        GLib::EndScene();
    }
    g_target->Deselect();
}

}  // namespace

GTexRT* water_ReflectionTarget() { return g_target; }

void water_RenderReflection() {
    if (EnvDef.water_level == 0 || !g_target) return;
    const TerrainCamera camera_before = SceneCamera;
    const int size = g_target->Width();
    view_SetupFrustum(view_WholeScreen(MirroredEye(), size, size, SceneCamera.fov), SceneCamera);
    RenderFromSceneCamera({camera_before.position.z < EnvDef.water_level,
                           RenderContext.aspect_scale * camera_before.height / camera_before.width});
    SceneCamera = camera_before;
}

void water_CreateTargets() {
    water_FreeTarget();
    const int size = ss_CaptureFlag || water_Quality() > 2 ? 512 : 256;
    g_target = GLib::CreateRenderTargetWithDepth(size, size);
    g_target->SetFlags(kTexClamp);
}

void water_FreeTarget() { GLib::FreeRenderTarget(std::exchange(g_target, nullptr)); }
