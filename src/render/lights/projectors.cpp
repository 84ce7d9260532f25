// render/lights/projectors.cpp
#include "render/lights/projectors.h"

#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/lights/light_textures.h"

namespace {

// Gives each light that holds a projector slot its own depth map, fills the maps when
// light_RenderProjectorMaps is called, and hands out what a shader needs to look a point up in
// them. The light's slot number is the index into g_maps, and MapOf answers null for a light
// without a slot as well as while no targets exist. Drawing and lookup both take their plane from
// DepthPlane, so the depths they compare are on one scale.
constexpr Argb kNoLightColor = 0xFF000000;
constexpr float kMapClearDepth = 0.99995f;
// Half a texel past the middle: 0.5 + 0.5 / 512 = 0.50098, which is 256.5 texels.
constexpr float kMapCentre = 0.5f + 0.5f / kProjectorMapSize;
constexpr int kDepthPlaneRegister = 0;  // of the vertex shaders

std::array<GTexRT*, kProjectorSlots> g_maps;

GTexRT* MapOf(const WorldLight& light) {
    return light.is_projector && light.projector_slot != kNoProjectorSlot ? g_maps[light.projector_slot] : nullptr;
}

// Distance along the light's direction, scaled so that near gives 0 and far gives 1. With near
// 100, far 1100 and a direction of length 1, a point 600 ahead gives (600 - 100) / 1000 = 0.5. The
// two distances must differ.
Vec4 DepthPlane(const WorldLight& light) {
    const auto& [matrix, direction, near_plane, far_plane] = light.projection;
    const float offset = -near_plane - vec_Dot(direction, math_VecToD3D(light.position));
    return vec4_DivScalar({direction.x, direction.y, direction.z, offset}, far_plane - near_plane);
}

Mat4 TextureMatrix(Mat4 matrix) {
    for (auto& row : matrix.m) {
        // The centre is scaled by the w column so that it survives the later division by w: x / w
        // = -1 lands at 0.00098, and 1 at 1.00098.
        row[0] = 0.5f * row[0] + kMapCentre * row[3];
        row[1] = 0.5f * row[1] - kMapCentre * row[3];
    }
    return matrix;
}

void DrawTexture(const GMaterial* material, GTexture* texture, const GRectF& area) {
    GlobalTextures[kSlotMain] = texture;
    if (GLib::SelectMaterial(material, kMatNoDepth) == GERR_OK) GLib::DrawRect(kWholeTexture, area);
}

void RenderMap(const WorldLight& light, DrawCasters draw_casters) {
    const Vec4 plane = DepthPlane(light);
    const float constant[] = {plane.x, plane.y, plane.z, plane.w};
    // The light's matrix already starts from world space, so the view part stays identity.
    render_SetViewProjMatrices(kMat4Identity, light.projection.matrix);
    GLib::GetDevice()->SetVertexConstants(kDepthPlaneRegister, constant, 1);
    draw_casters(plane);

    // The callback may have left other materials and states behind, so both are reset before the
    // mask is drawn over the casters.
    GLib::ResetMaterialCache();
    render_DefaultStates();
    DrawTexture(LightGraphics.cone_mask.Get(), LightGraphics.spot_disc.Get(),
                {0, 0, kProjectorMapSize, kProjectorMapSize});
}

}  // namespace

void light_CreateProjectorTargets() {
    // Makes a second call replace the old targets and not leak them.
    light_FreeProjectorTargets();
    for (GTexRT*& map : g_maps) map = GLib::CreateRenderTargetWithDepth(kProjectorMapSize, kProjectorMapSize);
}

void light_FreeProjectorTargets() {
    for (GTexRT* map : g_maps) {
        if (map) GLib::FreeRenderTarget(map);
    }
    g_maps = {};
}

void light_RenderProjectorMaps(DrawCasters draw_casters) {
    for (const WorldLight& light : light_Records()) {
        GTexRT* map = MapOf(light);
        // A target that can't be selected costs only this light its map; Deselect is then skipped
        // too.
        if (!map || map->Select(kNoLightColor, kMapClearDepth) != GERR_OK) continue;
        RenderMap(light, draw_casters);
        map->Deselect();
    }
}

std::optional<ProjectorParams> light_GetProjectorParams(LightHandle handle) {
    const WorldLight* light = light_FindShining(handle);
    if (!light || !MapOf(*light)) return std::nullopt;
    return ProjectorParams{*light_GetShaderParams(handle), TextureMatrix(light->projection.matrix), DepthPlane(*light),
                           MapOf(*light)};
}

void light_DrawProjectorTargets(int x, int y, int spacing) {
    const float top = y, side = spacing;
    for (size_t slot = 0; slot < g_maps.size(); ++slot) {
        const float left = x + slot * side;
        if (g_maps[slot]) DrawTexture(LightGraphics.map_view.Get(), g_maps[slot], {left, top, left + side, top + side});
    }
}
