// terrain/sky/light_sphere.cpp
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/held.h"
#include "glib/materials/material.h"
#include "glib/textures/env_cube.h"
#include "render/context.h"
#include "render/view.h"
#include "terrain/ring_mesh.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"

namespace {

struct SphereVertex {
    Vec3 position, normal;
    Vec3 cube_direction;
};
static_assert(sizeof(SphereVertex) == 36);

constexpr float kRadius = 100;
constexpr int kRingsPerHalf = 20;

RingMesh g_sphere(2 * kRingsPerHalf + 1,
                  gfx::kVertexXyz | gfx::kVertexNormal | gfx::VertexSets(1) | gfx::VertexSetOf3(0),
                  sizeof(SphereVertex));
GHeld<GMaterial> g_material;

constexpr GStageSetup kAddTintedCube = {
    .stage_count = 1,
    .blend = BlendWith(gfx::Blend::One, gfx::Blend::One),
    .stages = {{.alpha = Combine(gfx::TexOp::SelectArg1, gfx::kArgTexture, gfx::kArgDiffuse),
                .color = Combine(gfx::TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgFactor)}},
};

// From the rim down to the bottom, then from the top down to the rim. The cone that joins the two surrounds the eye,
// and so adds the same light once more, on purpose.
SphereVertex VertexOnRing(int ring, float sine, float cosine) {
    const float out = static_cast<float>(ring - kRingsPerHalf) * (kRadius / kRingsPerHalf);
    const float height = std::sqrt(kRadius * kRadius - out * out);
    const Vec3 position = {out * sine, out > 0 ? height : -height, out * cosine};
    return {position, vec_Normalize(position), position};
}

}  // namespace

void sky_DrawIntoCubeFace(Argb color) {
    if (!g_material.Get()) return;
    const Mat4 towards_light = math_Mat3InverseF(math_MatFromDir(env_LightDirection()));
    render_SetWorldMatrix(math_MatMulF(mat4_Translation(math_VecToD3D(SceneCamera.position)), towards_light));
    GLib::SetMaterialParam(color);
    GlobalTextures[kSlotMain] = RenderContext.highlight_cube;
    GLib::SelectMaterial(g_material.Get(), kMatNoDepth | kMatNoCull);
    g_sphere.Draw();
}

void sky_CreateObjectBuffers() {
    g_sphere.Create();
    sky_FillObjectGeometry();
}

void sky_FillObjectGeometry() { g_sphere.Fill(VertexOnRing); }

void sky_ReleaseObjectBuffers() { g_sphere.Release(); }

void sky_CreateObjectMaterial() { g_material = GLib::CreateShaderMaterial({kSlotMain}, kAddTintedCube, 0); }
