// render/lights/light_mapping.cpp
#include "render/lights/light_mapping.h"

#include "core/math/math_float.h"
#include "glib/materials/material.h"
#include "render/context.h"

namespace {

// A blue sky, warm ground, and three highlights overhead.
constexpr EnvCubeLight kFixedLights[] = {
    {{0, -1, 0}, 0x4040FF, 0.3f, 2},
    {{0, 1, 0}, 0xFFC000, 0.25f, 3},
    {{-0.15f, -1, -0.2f}, 0xFFF080, 1.25f, 50},
    {{-0.5f, -1, -0.65f}, 0xFFF080, 1, 60},
    {{-0.45f, -1, 0.5f}, 0xFFF080, 1, 60},
};

// From camera space to the texture, whose u and v grow along two directions of the world and are 0.5 at the light.
Mat4 TextureAbout(Vec3 light, Vec3 u, Vec3 v) {
    const Mat4 from_world = {{{u.x, v.x, 0, 0},
                              {u.y, v.y, 0, 0},
                              {u.z, v.z, 0, 0},
                              {0.5f - vec_Dot(light, u), 0.5f - vec_Dot(light, v), 0, 1}}};
    return math_Mat4MulF(RenderContext.inverse_view, from_world);
}

}  // namespace

void mdltex_SetTexMatrices(FixVec3 position, int32_t radius) {
    if (radius <= 0) return;
    const Vec3 light = math_VecToD3D(position);
    const float per_metre = 0.5f * kFixOne / radius;
    TexTransforms[kMatrixLightAcross] = TextureAbout(light, {per_metre, 0, 0}, {0, 0, per_metre});
    TexTransforms[kMatrixLightUp] = TextureAbout(light, {0, per_metre, 0}, {});
}

void render_UpdateEnvCube(GEnvCube::DrawFace draw_face, Vec3 eye) {
    GEnvCube* cube = RenderContext.reflection_cube;
    if (!cube) return;
    if (draw_face) return cube->RenderFaces(eye, draw_face);

    auto lights = std::to_array(kFixedLights);
    for (EnvCubeLight& light : lights) light.direction = vec_Normalize(light.direction);
    cube->FillFromLights(lights);
}
