// terrain/plants/foliage_cover.cpp
#include "terrain/plants/foliage_cover.h"

#include <cmath>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "terrain/draw.h"
#include "terrain/plants/foliage.h"
#include "terrain/query.h"
#include "terrain/slot_table.h"

namespace {

constexpr float kNearestCover = 38;  // ahead of the camera; nearer, the real plants stand there
constexpr int32_t kCellSize = 16 * kFixOne;
constexpr int kCoverCells = 1000;
constexpr int kRebuildFrames = 8;
constexpr float kQuadPerRadius = 0.75f;

// Four constants each, from the first of these registers to the last that there is.
constexpr int kBatchCopies = 21;
constexpr int kFirstPlantRegister = 12;

// The square of ground that a plant is stretched over: its corners in the device's axes, and how its edges sag or rise.
struct CoverPlant {
    Vec4 x, y, z;
    Vec4 bulge;
};

// By its north-west corner in the world.
struct CellPlace {
    int32_t west, north;

    uint32_t Key() const { return (west & 0x7FFF0000) | (-north >> 16 & 0x7FFF); }  // as the real plants' leaf
    bool operator==(const CellPlace&) const = default;
};

struct CoverCell {
    std::array<CoverPlant, kBatchCopies> plants;
    int count = 0;
};

struct CoverCache {
    FoliageBuffers batch;
    SlotTable<CellPlace> slots;
    std::vector<CoverCell> cells;
};

std::array<CoverCache, kFoliageTypes> g_caches;
uint32_t g_cells_drawn = 0;  // the wind's clock

// The model's footprint becomes 0 to 1.
void foliage_WriteBatch(const FoliageType& type, std::span<FoliageVertex> vertices, std::span<uint16_t> indices) {
    const float scale = type.radius != 0 ? 0.5f / type.radius : 0.5f;
    auto next = vertices.begin();
    for (Argb copy = 0; copy < kBatchCopies; ++copy) {
        for (const GpmVertex& vertex : type.vertices) {
            const Vec3 at = vertex.position;
            *next++ = {{scale * (at.x - type.centre_x) + 0.5f, kPlantHeightScale * at.y,
                        scale * (at.z - type.centre_z) + 0.5f},
                       vertex.normal,
                       copy * 0x01010101,
                       vertex.uv[0]};
        }
    }
    type.WriteIndices(kBatchCopies, indices);
}

FixVec3 PointIn(CellPlace cell, float column, float row) {
    return {cell.west + math_FloatToFix(column), cell.north - math_FloatToFix(row), 0};
}

CoverPlant PlantAt(CellPlace cell, const PlantSpot& spot, float half_size) {
    const float cos = std::cos(spot.angle), sin = std::sin(spot.angle);
    std::array<FixVec3, 4> corners;
    for (int corner = 0; corner < 4; ++corner) {
        const float u = corner & 1 ? half_size : -half_size, v = corner & 2 ? half_size : -half_size;
        corners[corner] = PointIn(cell, u * cos + spot.column - v * sin, v * cos + u * sin + spot.row);
        corners[corner].z = polytrn_GetHeightInterp(corners[corner].x, corners[corner].y);
    }
    const auto bulge = [&](int from, int to) {
        const FixVec3 way = corners[to] - corners[from];
        const FixVec3 middle = corners[from] + FixVec3{way.x / 2, way.y / 2, way.z / 2};
        return math_FixToFloat(polytrn_GetHeightInterp(middle.x, middle.y) - middle.z);
    };
    const auto of_corners = [&](float Vec3::*axis) {
        const auto at = [&](int corner) { return math_VecToD3D(corners[corner]).*axis; };
        return Vec4{at(0), at(1), at(2), at(3)};
    };
    const float along_v = (bulge(0, 2) + bulge(1, 3)) / 2, along_u = (bulge(0, 1) + bulge(2, 3)) / 2;
    return {of_corners(&Vec3::x),
            of_corners(&Vec3::y),
            of_corners(&Vec3::z),
            {along_v, bulge(1, 3) - along_v, along_u, bulge(2, 3) - along_u}};
}

void foliage_PlaceCover(int type, CellPlace place, FixVec3 object, int32_t radius, CoverCell& cell) {
    cell.count = 0;
    for (const PlantSpot& spot : foliage_Spots(place.Key())) {
        const FixVec3 at = PointIn(place, spot.column, spot.row);
        if (std::abs(int64_t{at.x} - object.x) > radius || std::abs(int64_t{at.y} - object.y) > radius) continue;
        if (!(polytrn_GetFoliageByte(at.x, at.y) >> type & 1) || foliage_IsPaved(type, at.x, at.y)) continue;
        cell.plants[cell.count++] = PlantAt(place, spot, kQuadPerRadius * Foliage.types[type].radius);
        if (cell.count == kBatchCopies) return;
    }
}

// A cell keeps the plants of the object that it was placed for. The types take turns in placing theirs anew.
const CoverCell& CellFor(int type, CellPlace place, FixVec3 object, int32_t radius) {
    CoverCache& cache = g_caches[type];
    cache.slots.NextRound();
    const std::optional<int> known = cache.slots.Use(place);
    const int slot = known ? *known : *cache.slots.Spare(0);
    if (!known) cache.slots.Put(slot, place);
    if (!known || (TerrainFrame.number + 2 * type) % kRebuildFrames == 0)
        foliage_PlaceCover(type, place, object, radius, cache.cells[slot]);
    return cache.cells[slot];
}

void foliage_SetCoverConstants(const CoverCell& cell) {
    foliage_SetCommonConstants(RenderContext.view_projection, {0, 0, 0, 1});
    const Vec4 lean = {0.08f * static_cast<float>(std::sin(++g_cells_drawn * 0.001)), 1, 0, 0};
    foliage_SetConstants(9, {&lean, 1});
    for (int index = 0; index < cell.count; ++index) {
        const CoverPlant& plant = cell.plants[index];
        foliage_SetConstants(kFirstPlantRegister + 4 * index, std::array{plant.x, plant.y, plant.z, plant.bulge});
    }
}

void foliage_DrawCoverCell(int type, const CoverCell& cell, int alpha_reference) {
    const FoliageType& model = Foliage.types[type];
    GlobalTextures[kSlotMain] = model.Texture();
    GLib::SetFogMode(kFogNear);
    if (GLib::SelectMaterial(model.cover.Get()) != GERR_OK) return;
    GLib::SetAlphaTest(alpha_reference);
    foliage_SetCoverConstants(cell);
    GLib::GetDevice()->SetVertexShader(Foliage.cover_shader.get());
    foliage_DrawCopies(model, g_caches[type].batch, 0, cell.count);
    GLib::GetDevice()->SetVertexShader(nullptr);
}

}  // namespace

void foliage_InitBatchBuffers(int type) {
    const int vertices = kBatchCopies * Foliage.types[type].VertexCount();
    if (!Foliage.cover_shader || vertices > kMaxBufferVertices) return;
    CoverCache& cache = g_caches[type];
    const GStaticOptions options = {.software = !GLib::GetDisplayCaps().Has(kCapsVertexShaders)};
    if (!cache.batch.Init(1, vertices, kBatchCopies * Foliage.types[type].IndexCount(), options)) return;
    cache.slots = SlotTable<CellPlace>(kCoverCells);
    cache.cells.resize(kCoverCells);
    foliage_FillBatch(type);
}

void foliage_ReleaseBatchBuffers(int type) {
    CoverCache& cache = g_caches[type];
    cache.batch.Release();
    cache.slots = SlotTable<CellPlace>();
    cache.cells = std::vector<CoverCell>();
}

void foliage_FillBatch(int type) {
    g_caches[type].slots.ForgetAll();
    g_caches[type].batch.Write(0, [type](std::span<FoliageVertex> vertices, std::span<uint16_t> indices) {
        foliage_WriteBatch(Foliage.types[type], vertices, indices);
    });
}

const FoliageBuffers& foliage_BatchBuffers(int type) { return g_caches[type].batch; }

void foliage_DrawType(int type, FixVec3 position, int32_t radius, int alpha_reference) {
    if (type < 0 || type >= kFoliageTypes || g_caches[type].cells.empty()) return;
    if (mtx_TransformPoint(RenderContext.view, math_VecToD3D(position)).z < kNearestCover) return;

    // The four cells that meet at the corner nearest to it.
    for (int corner = 0; corner < 4; ++corner) {
        const int32_t x = position.x + (corner & 1 ? -kCellSize : kCellSize) / 2;
        const int32_t y = position.y + (corner & 2 ? -kCellSize : kCellSize) / 2;
        const CoverCell& cell = CellFor(type, {x & -kCellSize, (y & -kCellSize) + kCellSize}, position, radius);
        if (cell.count > 0) foliage_DrawCoverCell(type, cell, alpha_reference);
    }
}
