// stubs/render_frame.cpp
//
// Stands in for the frame and for the shadows of soldiers and vehicles: there are none, and the water
// mirrors the flight's scenery.
#include "core/math/math.h"
#include "render/drawing/drawlist.h"
#include "render/frame.h"
#include "render/lights/light_levels.h"
#include "render/lights/scene_lights.h"
#include "render/scene/reflection.h"
#include "render/shadows/shadow.h"
#include "stubs/flight_scenery.h"
#include "terrain/sky/env_def.h"

void render_EnvCubeFace(const Mat4&, int, int) {}
void shadow_RenderAll(bool) {}
void shadow_DrawReceivers() {}

int32_t render_ViewBrightness(const DCB&) { return 0x40; }

void render_VisibilityReflection(bool) {}

void render_ReflectionScene(bool) {
    render_SetSceneLights(SceneLighting::kNormal);
    // Height becomes u, with the surface at the clip texture's middle: what is under water has no mirror image.
    SceneDrawList.clip_matrix = {{{}, {1}, {}, {0.5f - math_FixToFloat(EnvDef.water_level), 0, 0, 1}}};
    scenery_Draw(kDrawClipped);
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}
