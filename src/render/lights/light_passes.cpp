// render/lights/light_passes.cpp
#include "render/lights/light_passes.h"

#include <algorithm>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/lights/light_mapping.h"
#include "render/lights/light_textures.h"

namespace {

// The fixed pass knows no slopes, and so takes what an average one gets. Its stages double.
constexpr float kFixedPassShare = 0.66f * 0.5f;

const GMaterial* MaterialOf(const LightPassMaterials& materials, bool first_pass) {
    return (first_pass ? materials.first : materials.following).Get();
}

Vec3 ColorOnGround(const WorldLight& light) {
    const Vec3 color = light_CurrentColor(light), factor = light_TerrainCompensation();
    return {color.x * factor.x, color.y * factor.y, color.z * factor.z};
}

// From a point in camera space to the way from there to the light, in the world's axes as the ground's normals have
// them: along the map's columns, along its rows, and up.
Mat4 WayToLight(Vec3 light, float scale) {
    const Mat4 from_world = {{{0, -scale, 0, 0},
                              {0, 0, -scale, 0},
                              {-scale, 0, 0, 0},
                              {scale * light.z, scale * light.x, scale * light.y, 1}}};
    return math_Mat4MulF(RenderContext.inverse_view, from_world);
}

}  // namespace

bool light_SetTerrainFixedPass(LightHandle handle, bool first_pass) {
    const WorldLight* light = light_FindShining(handle);
    const GMaterial* material = MaterialOf(LightGraphics.fixed_pass, first_pass);
    if (!light || !material) return false;

    mdltex_SetTexMatrices(light->position, light->radius);
    const Vec3 color = ColorOnGround(*light) * kFixedPassShare;
    GLib::GetDevice()->SetMaterial({.diffuse = {0, 0, 0, 1}, .ambient = {color.x, color.y, color.z, 1}});
    light_FillTextureSlots();
    return GLib::SelectMaterial(material) == GERR_OK;
}

bool light_SetTerrainShaderPass(LightHandle handle, bool first_pass) {
    const WorldLight* light = light_FindShining(handle);
    const GMaterial* material = MaterialOf(LightGraphics.shader_pass, first_pass);
    if (!light || !material) return false;

    // The slope dims it too, so the falloff ends further out.
    const int32_t reach = math_Trunc(std::min<double>(double{kLightPassReach} * light->radius, INT32_MAX));
    mdltex_SetTexMatrices(light->position, reach);
    TexTransforms[kMatrixLightVector] = WayToLight(math_VecToD3D(light->position), 0.5f / math_FixToFloat(reach));
    light_FillTextureSlots();
    GlobalTextures[kSlotLightCube] = RenderContext.normalize_cube;

    const Vec3 color = ColorOnGround(*light);
    const float constant[] = {color.x, color.y, color.z, 1};
    GLib::GetDevice()->SetPixelConstants(0, constant, 1);
    return GLib::SelectMaterial(material) == GERR_OK;
}
