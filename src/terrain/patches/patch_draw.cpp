// terrain/patches/patch_draw.cpp
//
// The passes that put the chosen patches on the screen.
#include <algorithm>
#include <ranges>
#include <vector>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/lights/light_passes.h"
#include "render/lights/light_selection.h"
#include "terrain/draw.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/tile_painter.h"
#include "terrain/patches/patch_cache.h"

namespace {

constexpr uint32_t kPatchVertexFormat = gfx::kVertexXyz | gfx::kVertexDiffuse | gfx::VertexSets(2);
constexpr int kMaxPatchLights = 16;
constexpr float kCausticsDensity = 8;  // times that the waves' texture repeats across a sector
constexpr int kTrianglesPerRun = 32;   // even: a strip's every other triangle is turned round
constexpr gfx::ColorF kWhite = {1, 1, 1, 1};

// The clip texture turns opaque at u = 0.5, so the ground begins a little above the clip height.
void SetClipHeight(const TerrainView& view) {
    Mat4 height_to_u = {};
    height_to_u.m[1][0] = 1;
    height_to_u.m[3][0] = 0.45f - view.clip_height;
    TexTransforms[kMatrixClip] = math_Mat4MulF(math_Mat3InverseF(view.view), height_to_u);
    GLib::SetAlphaTest(128);
}

// The vertices bring the detail's coordinates. The blend map lies once across the sector, the second detail as often
// as the definition says.
void SetTextureScales(const PatchPlace& place, const TerrainView& view) {
    const auto scaled = [](float repeats) {
        Mat4 matrix = kMat4Identity;
        matrix.m[0][0] = matrix.m[1][1] = repeats / static_cast<float>(TerrainState.def.detail_density);
        return matrix;
    };
    TexTransforms[kMatrixA] = scaled(place.IsFlat() ? 0 : 1);
    TexTransforms[kMatrixB] =
        scaled(view.under_water ? kCausticsDensity : static_cast<float>(TerrainState.def.detail_density2));
}

int TriangleCount(const LodStrip& strip) {
    return std::max(strip.is_triangle_strip ? strip.index_count - 2 : strip.index_count / 3, 0);
}

void DrawTriangles(const PatchGeometry& geometry, int first, int count) {
    if (count <= 0) return;
    const LodStrip& strip = geometry.strip;
    GLib::GetDevice()->DrawIndexed(strip.is_triangle_strip ? gfx::Prim::TriangleStrip : gfx::Prim::TriangleList,
                                   geometry.base_vertex, 0, strip.vertex_count,
                                   geometry.first_index + (strip.is_triangle_strip ? first : 3 * first), count);
    TerrainFrame.counters.triangles += count;
}

void DrawGeometry(const PatchGeometry& geometry) { DrawTriangles(geometry, 0, TriangleCount(geometry.strip)); }

// A few triangles that follow one another, and the ground that they cover in the patch's sector.
struct TriangleRun {
    int first, count;
    Vec3 low, high;
};

std::vector<TriangleRun> RunsOf(const PatchGeometry& geometry) {
    const auto* vertices =
        reinterpret_cast<const PatchVertex*>(geometry.vertices->Bytes().data()) + geometry.base_vertex;
    const auto* indices = reinterpret_cast<const uint16_t*>(geometry.indices->Bytes().data()) + geometry.first_index;
    const bool is_strip = geometry.strip.is_triangle_strip;
    const int triangles = TriangleCount(geometry.strip);

    std::vector<TriangleRun> runs;
    for (int first = 0; first < triangles; first += kTrianglesPerRun) {
        const int count = std::min(kTrianglesPerRun, triangles - first);
        const std::span corners(indices + (is_strip ? first : 3 * first), is_strip ? count + 2 : 3 * count);
        TriangleRun run = {first, count, vertices[corners[0]].position, vertices[corners[0]].position};
        for (const uint16_t corner : corners) {
            const Vec3 at = vertices[corner].position;
            run.low = {std::min(run.low.x, at.x), 0, std::min(run.low.z, at.z)};
            run.high = {std::max(run.high.x, at.x), 0, std::max(run.high.z, at.z)};
        }
        runs.push_back(run);
    }
    return runs;
}

// What a light adds to is a small part of most patches.
void DrawWithinReach(const WorldLight& light, const SelectedPatch& patch, const PatchGeometry& geometry,
                     std::span<const TriangleRun> runs) {
    const float reach = math_FixToFloat(light.radius) * kLightPassReach;
    const Vec3 offset = {static_cast<float>(patch.place.row_offset), 0, static_cast<float>(patch.place.column_offset)};
    const Vec3 at = math_VecToD3D(light.position) - offset;
    const auto is_reached = [&](const TriangleRun& run) {
        return run.low.x <= at.x + reach && run.high.x >= at.x - reach && run.low.z <= at.z + reach &&
               run.high.z >= at.z - reach;
    };
    for (auto run = std::ranges::find_if(runs, is_reached); run != runs.end();) {
        const auto end = std::find_if_not(run, runs.end(), is_reached);
        DrawTriangles(geometry, run->first, (end - 1)->first + (end - 1)->count - run->first);
        run = std::find_if(end, runs.end(), is_reached);
    }
}

void DrawPass(GroundPass pass, const PatchGeometry& geometry, const TerrainView& view) {
    polytrn_SelectPassMaterial(pass, view);
    const gfx::ColorF light = pass == GroundPass::kLightCombine ? kWhite : Ground.light.whole;
    if (!view.keep_material) GLib::GetDevice()->SetMaterial({.diffuse = light, .ambient = light});
    DrawGeometry(geometry);
}

// Draws the sum of the world lights that fall on the patch. False when none does.
bool polytrn_LightPasses(const SelectedPatch& patch, const PatchGeometry& geometry) {
    const GroundRect area = polytrn_TileArea(patch.place);
    const std::span<const LightHandle> lights =
        light_FindInBox({area.x0, area.y0, math_FloatToFix(patch.low)}, {area.x1, area.y1, math_FloatToFix(patch.high)},
                        kMaxPatchLights);
    light_ClearContexts();

    bool any = false;
    std::vector<TriangleRun> runs;
    for (const LightHandle light : lights) {
        if (!light_IsInContext(light) || !light_LightsTerrain(light)) continue;
        const bool shaded = GLib::GetDisplayCaps().Has(kCapsPixelShaders);
        if (!(shaded ? light_SetTerrainShaderPass : light_SetTerrainFixedPass)(light, !any)) continue;
        if (!any) {
            DrawGeometry(geometry);  // it replaces what is there
        } else {
            if (runs.empty()) runs = RunsOf(geometry);
            DrawWithinReach(*light_FindShining(light), patch, geometry, runs);
        }
        any = true;
    }
    return any;
}

void DrawPatch(const SelectedPatch& patch, const TerrainView& view) {
    const PatchPlace& place = patch.place;
    const std::optional<PatchGeometry> geometry = patchcache_Find(place.key, place.depth, patch.morph_step);
    if (!geometry) return;
    ++TerrainFrame.counters.patches_by_depth[place.depth];

    render_SetWorldMatrix(
        mat4_Translation({static_cast<float>(place.row_offset), 0, static_cast<float>(place.column_offset)}));
    GLib::GetDevice()->SetStream(geometry->vertices, 0, sizeof(PatchVertex));
    GLib::GetDevice()->SetIndices(geometry->indices);
    polytrn_BindPatchTextures(place, view);
    SetTextureScales(place, view);

    const bool takes_lights = TerrainState.split_color_map && !view.clipped && !view.keep_material;
    if (!takes_lights || !polytrn_LightPasses(patch, *geometry)) return DrawPass(GroundPass::kBase, *geometry, view);
    DrawPass(GroundPass::kLightCombine, *geometry, view);
    DrawPass(GroundPass::kDetail, *geometry, view);
}

void polytrn_DrawPasses(gfx::Device& device, const TerrainView& view) {
    if (view.clipped) SetClipHeight(view);
    GLib::SetCullFlip(true);
    if (view.keep_material) Ghw::ApplyStates();
    if (view.wireframe) device.SetRenderState(gfx::RS::FillMode, gfx::Fill::Wireframe);
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(kPatchVertexFormat);

    // The nearest first: it hides much of the others, which then cost little.
    for (const SelectedPatch& patch : polytrn_DrawList() | std::views::reverse) DrawPatch(patch, view);

    if (view.wireframe) device.SetRenderState(gfx::RS::FillMode, gfx::Fill::Solid);
    GLib::SetCullFlip(false);
    for (int stage = 0; stage < kMaterialStages; ++stage) device.SetTexture(stage, nullptr);
    Ghw::ResetStateCache();
    device.SetPixelShader(nullptr);
}

}  // namespace

void polytrn_DrawLit(const TerrainView& view) {
    gfx::Device* device = GLib::GetDevice();
    if (!device || !Ground.IsReady()) return;
    device->SetRenderState(gfx::RS::Ambient, 0xFFFFFF);
    device->SetRenderState(gfx::RS::Lighting, true);
    polytrn_DrawPasses(*device, view);
    render_DisableLighting();
}
