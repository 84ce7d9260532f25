// terrain/plants/foliage_near.cpp
#include "terrain/plants/foliage_near.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/lights/light_selection.h"
#include "terrain/draw.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/tile_painter.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/slot_table.h"

namespace {

constexpr int kMaxCells = 128;
constexpr int kMaxNewCells = 64;

// Plants fade out between this distance and kNearFoliageReach.
constexpr float kFadeStart = 20;
constexpr float kFadePerUnit = 0.045454547f;
constexpr float kHeatSightOpacity = 0.1f;

// Nearer than this, the solid parts of plants are drawn first and hide what stands behind them.
constexpr float kSolidReach = 33;
constexpr int kSolidAlpha = 180, kFaintestAlpha = 8;

constexpr int kPlantLightSlot = 4;

struct CellCache {
    FoliageBuffers buffers;
    SlotTable<PatchPlace> slots;
    std::array<int, kMaxCells> plant_counts;
};

std::array<CellCache, kFoliageTypes> g_caches;
int g_cells_built = 0;

// Placing

bool GrowsAt(int type, const PatchPlace& cell, const PlantSpot& spot) {
    const MapPoint corner = polytrn_PatchCorner(cell.key);
    const int row = (corner.row + static_cast<int>(spot.row)) % kMapSize;
    const int column = (corner.column + static_cast<int>(spot.column)) % kMapSize;
    if (!(TerrainState.foliage_map.At(row, column) >> type & 1)) return false;
    return !foliage_IsPaved(type, cell.Column() * kFixOne + math_FloatToFix(spot.column),
                            -(cell.Row() * kFixOne + math_FloatToFix(spot.row)));
}

// In the sector's frame. Every vertex stands on the ground under itself, so wide plants follow the slope.
void WritePlant(const FoliageType& type, MapPoint corner, const PlantSpot& spot, std::span<FoliageVertex> out) {
    const float cos = std::cos(spot.angle), sin = std::sin(spot.angle);
    const auto turned = [=](Vec3 v) { return Vec3{cos * v.z + sin * v.x, v.y, cos * v.x - sin * v.z}; };
    auto next = out.begin();
    for (const GpmVertex& vertex : type.vertices) {
        const Vec3 offset = Vec3{spot.row, 0, spot.column} + turned(vertex.position);
        const int32_t ground = polytrn_MapHeightInterp(corner.column * kFixOne + math_FloatToFix(offset.z),
                                                       corner.row * kFixOne + math_FloatToFix(offset.x));
        const Vec3 position = {static_cast<float>(corner.row % kSectorSize) + offset.x,
                               math_FixToFloat(ground) + kPlantHeightScale * offset.y,
                               static_cast<float>(corner.column % kSectorSize) + offset.z};
        const auto sway = static_cast<Argb>(std::clamp(math_Trunc(128 * offset.y), 0, 255));
        *next++ = {position, turned(vertex.normal), sway << 16, vertex.uv[0]};
    }
}

int foliage_PlaceCell(int type, const PatchPlace& cell, std::span<FoliageVertex> vertices,
                      std::span<uint16_t> indices) {
    if (cell.IsFlat() || !TerrainState.foliage_map.bytes) return 0;
    const FoliageType& model = Foliage.types[type];
    int plants = 0;
    for (const PlantSpot& spot : foliage_Spots(cell.key)) {
        if (GrowsAt(type, cell, spot))
            WritePlant(model, polytrn_PatchCorner(cell.key), spot, vertices.subspan(plants++ * model.VertexCount()));
    }
    model.WriteIndices(plants, indices);
    return plants;
}

// Drawing

// Plants stand in the place of the ground's detail, and take its mean colour. Pixel shaders add the light themselves.
Vec3 PlantColor() {
    const Vec3 detail = Ground.average_detail;
    const gfx::ColorF light = Ground.light.whole;
    return TerrainState.split_color_map ? detail : Vec3{light.r * detail.x, light.g * detail.y, light.b * detail.z} * 2;
}

void SetWindConstants() {
    const double turned_by_time = std::fmod(pl_Ticks() * 0.003, 2 * std::numbers::pi);
    // The wind is always the table's first entry, not the newest, on purpose.
    const float phase = static_cast<float>(turned_by_time) + static_cast<float>(EnvDef.flicker_b[0]) / 655360;
    const Vec4 rows[] = {
        {phase, 1, 0, 0},
        {0.03f, 0, 0, 0},  // the farthest sway
        {-0.5f, 0, 0, 1},  // the rest is the sine's series
        {0.159155f, 6.28319f, -3.14159f, 0.25f},
        {-2.52399e-7f, -1.38884e-3f, 4.16666e-2f, 2.47609e-5f},
    };
    foliage_SetConstants(24, rows);
}

void foliage_SetNearConstants(const Mat4& world, const Mat4& world_to_tile, Vec4 color) {
    foliage_SetCommonConstants(math_Mat4MulF(world, RenderContext.view_projection), color);
    foliage_SetMatrixColumns(7, world_to_tile, 2);
    foliage_SetMatrixColumns(12, world);
}

// The same through the device's own transforms and lights, which brings the world lights in.
void SetFixedStates(const SelectedPatch& leaf, const Mat4& world, const Mat4& world_to_tile, float opacity) {
    render_SetWorldMatrix(world);
    TexTransforms[kMatrixFoliage] = math_Mat4MulF(RenderContext.inverse_view, world_to_tile);
    GLib::GetDevice()->SetMaterial({.diffuse = {0.8f, 1, 0.7f, opacity}, .ambient = {1, 1, 1, 1}});
    const GroundRect area = polytrn_TileArea(leaf.place);
    light_SelectForBox({area.x0, area.y0, math_FloatToFix(leaf.low)}, {area.x1, area.y1, math_FloatToFix(leaf.high)});
}

void DrawCellPass(int type, int slot, const GMaterial* material, gfx::Compare depth_test, int alpha_reference) {
    Ghw::SetZFunc(depth_test);
    if (GLib::SelectMaterial(material) != GERR_OK) return;
    GLib::SetAlphaTest(alpha_reference);
    GLib::GetDevice()->SetPixelShader(Foliage.pixel_shader.get());
    foliage_DrawCopies(Foliage.types[type], g_caches[type].buffers, slot, g_caches[type].plant_counts[slot]);
}

void DrawCell(int type, const PatchPlace& cell, bool solid) {
    const std::optional<int> slot = g_caches[type].slots.Find(cell);
    if (!slot || g_caches[type].plant_counts[*slot] == 0) return;
    const FoliageType& model = Foliage.types[type];
    GlobalTextures[kSlotMain] = model.Texture();
    if (solid) DrawCellPass(type, *slot, model.opaque.Get(), gfx::Compare::LessEqual, kSolidAlpha);
    // After the solid parts only their soft edges are left to draw.
    DrawCellPass(type, *slot, model.translucent.Get(), solid ? gfx::Compare::Less : gfx::Compare::LessEqual,
                 kFaintestAlpha);
}

void DrawLeaf(const SelectedPatch& leaf, bool heat_sight) {
    const PatchPlace& cell = leaf.place;
    const GroundTile tile = polytrn_GetTileTexMatrix(cell.Row(), cell.Column());
    if (!tile.texture) return;
    GlobalTextures[kSlotDetail] = tile.texture;

    const Mat4 world =
        mat4_Translation({static_cast<float>(cell.row_offset), 0, static_cast<float>(cell.column_offset)});
    const float faded = 1 - std::max(leaf.distance - kFadeStart, 0.0f) * kFadePerUnit;
    const float opacity = heat_sight ? faded * kHeatSightOpacity : faded;
    const Vec3 color = PlantColor();
    if (Foliage.near_shader)
        foliage_SetNearConstants(world, tile.matrix, {color.x, color.y, color.z, opacity});
    else
        SetFixedStates(leaf, world, tile.matrix, opacity);
    for (int type = 0; type < kFoliageTypes; ++type) DrawCell(type, cell, leaf.distance < kSolidReach && !heat_sight);
}

void BeginPlants(gfx::Device& device) {
    // All their light comes from this one, or they would glow at night.
    const Vec3 color = PlantColor();
    device.SetLight(kPlantLightSlot, {.ambient = {color.x, color.y, color.z, 1}, .range = 100000});
    device.EnableLight(kPlantLightSlot, true);
    device.SetRenderState(gfx::RS::Ambient, 0);
    device.SetRenderState(gfx::RS::Lighting, true);

    device.SetVertexShader(Foliage.near_shader.get());
    GLib::SetFogMode(Foliage.near_shader ? kFogNoRange : kFogNear);
    SetWindConstants();
    polytrn_SendLightColors();
}

void EndPlants(gfx::Device& device) {
    device.EnableLight(kPlantLightSlot, false);
    if (!Foliage.near_shader) light_DisableEnabled();
    device.SetRenderState(gfx::RS::Ambient, 0xFFFFFF);
    render_DisableLighting();

    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetTexture(1, nullptr);
    GLib::SetFogMode(kFogNear);
    Ghw::ResetStateCache();
}

}  // namespace

void foliage_InitCellBuffers(int type) {
    const int vertices = kSpotsPerCell * Foliage.types[type].VertexCount();
    const int indices = kSpotsPerCell * Foliage.types[type].IndexCount();
    const int slots = std::min(kMaxCells, kMaxBufferVertices / vertices);
    CellCache& cache = g_caches[type];
    cache.slots = SlotTable<PatchPlace>(cache.buffers.Init(slots, vertices, indices, {.dynamic = true}) ? slots : 0);
}

void foliage_ReleaseCellBuffers(int type) {
    g_caches[type].buffers.Release();
    g_caches[type].slots = SlotTable<PatchPlace>();
}

void foliage_InvalidateCells(int type) { g_caches[type].slots.ForgetAll(); }

void foliage_BuildCellsFor(int type, std::span<const SelectedPatch> leaves) {
    CellCache& cache = g_caches[type];
    leaves = leaves.last(std::min<size_t>(leaves.size(), cache.slots.Count()));
    cache.slots.NextRound();
    for (const SelectedPatch& leaf : leaves) cache.slots.Use(leaf.place);

    int built = 0;
    for (const SelectedPatch& leaf : leaves | std::views::reverse) {
        if (cache.slots.Find(leaf.place)) continue;
        const std::optional<int> slot = cache.slots.Spare(1);
        if (!slot || built++ == kMaxNewCells) return;
        cache.slots.Forget(*slot);
        cache.buffers.Write(*slot, [&](std::span<FoliageVertex> vertices, std::span<uint16_t> indices) {
            cache.plant_counts[*slot] = foliage_PlaceCell(type, leaf.place, vertices, indices);
            cache.slots.Put(*slot, leaf.place);
            ++g_cells_built;
        });
    }
}

const FoliageBuffers& foliage_CellBuffers(int type) { return g_caches[type].buffers; }

int foliage_CellsBuilt() { return g_cells_built; }

void polytrn_DrawNearFoliage(NearFoliagePass pass) {
    gfx::Device* device = GLib::GetDevice();
    if (!device || !Ground.IsReady() || polytrn_NearList().empty()) return;
    const bool above_water = (pass.side == WaterSide::kCamera) != pass.under_water;
    BeginPlants(*device);
    for (const SelectedPatch& leaf : polytrn_NearList())
        if ((math_FloatToFix(leaf.high) > EnvDef.water_level) == above_water) DrawLeaf(leaf, pass.heat_sight);
    EndPlants(*device);
}
