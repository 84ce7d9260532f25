// tests/support/model_scene.cpp
#include "tests/support/model_scene.h"

#include <cmath>

#include "core/math/math_float.h"
#include "effects/effect_draw.h"
#include "picture/scene/coronas.h"
#include "render/context.h"
#include "render/lights/light_selection.h"
#include "render/models/gpm_model.h"
#include "render/models/lod.h"
#include "render/view.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr int kViewDistance = 1000;

}  // namespace

// The context is reset before the calls that fill it. The closing Look gives SceneCamera a valid
// view, so Add works even if the test never calls Look.
ModelScene::ModelScene(test::Drawing drawing, GSize screen_size) : ModelStage(drawing, screen_size), size(screen_size) {
    EnvDef.fog_distance.current = kViewDistance * kFixOne;
    LodScale = render_LodScaleFor(2, size.width);
    RenderContext = {};
    render_ResetTransforms(kViewDistance + 1);
    render_SetFog(kFogLinear, kViewDistance, 2 * kViewDistance, 0);
    render_LoadGsys();
    light_InitTextures();
    c4fx_CreateBuffers();
    drawlist_Init(SceneDrawList);
    Look({0, 0, 0}, {1, 0, 0});
}

ModelScene::~ModelScene() {
    drawlist_Init(SceneDrawList);
    c4fx_ReleaseBuffers();
    light_ReleaseAll();
    render_ReleaseGlibObjects();
}

// The heading is the angle of the way on the ground, the pitch that of its rise over the ground
// distance. From the origin to (3, 4, 5) the ground distance is 5, so the pitch is 45 degrees.
void ModelScene::Look(Vec3 eye, Vec3 target, float fov_degrees) {
    const Vec3 way = target - eye;
    const Placement camera = {Metres(eye), math_RadiansToAngle(std::atan2(way.y, way.x)),
                              math_RadiansToAngle(std::atan2(way.z, std::hypot(way.x, way.y))), 0};
    view_SetupFrustum(view_WholeScreen(camera, size.width, size.height, math_FloatToFix(fov_degrees)), SceneCamera);
    view_Apply(SceneCamera);
}

// Call it after Look and before the first Add: it empties the draw list and then gives it the
// scene's light.
void ModelScene::Begin(Argb background) {
    glib.BeginFrame(background);
    vbpool_FrameUpdate();
    render_ResetFogState();
    light_FrameUpdate();
    light_SetD3DLights();
    drawlist_Reset(SceneDrawList);
    drawlist_SetLightEnv(SceneDrawList, &light);
}

// Returns the level of detail drawn, or -1 for no model, one outside the view, or one too small on
// the screen.
int ModelScene::Add(GpmModel* model, Vec3 at, int32_t heading, uint32_t flags) {
    if (!model) return -1;
    const FixVec3 position = Metres(at), reach = {model->radius, model->radius, model->radius};
    const ProjectedSphere seen =
        view_SphereClipFlags(SceneCamera, math_TransformPoint(SceneCamera.view, position), model->radius);
    if (seen.IsCulled() || seen.radius <= kSmallestDrawnRadius) return -1;

    // The level follows from the projected radius, so distance and field of view both change it.
    const int level = render_SelectLod(*model, seen.radius).level;
    const Mat4 world = math_D3DMatFromPlacement({position, heading, 0, 0});
    // Lights are chosen for this model's box before the draw call; the next Add chooses again.
    light_SelectForBox(position - reach, position + reach);
    drawlist_DrawModel(model->levels[level].get(), 0, SceneDrawList, {&world, 1}, nullptr, flags);
    return level;
}

// The list is drawn first and the coronas over it, all before the device's scene is closed.
void ModelScene::End() {
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
    light_DrawCoronasAll();
    light_EndFrame();
    GLib::EndScene();
}
