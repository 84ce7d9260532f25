// terrain/plants/foliage_types.cpp
#include "terrain/plants/foliage_types.h"

#include <bit>

#include "core/math/math_float.h"
#include "core/random.h"
#include "glib/glib.h"
#include "glib/textures/texture.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/models/gpm_material.h"
#include "terrain/plants/foliage_defs.h"
#include "terrain/query.h"

namespace {

constexpr uint32_t kFoliageVertexFormat =
    gfx::kVertexXyz | gfx::kVertexNormal | gfx::kVertexDiffuse | gfx::VertexSets(1);

constexpr int kSpotsAcross = 6;
constexpr float kSpotSpacing = 2.6f, kFirstSpot = 1;
constexpr float kScatterPerStep = 0.0000274658f;  // 1.8 units for the 65,536 steps of a random number
constexpr float kRadiansPerStep = 0.0000958737f;

constexpr int32_t kRoadClearance = 2 * kFixOne;

uint32_t foliage_Seed(uint32_t key) {
    const uint32_t in_sector = key & 0x01FF01FF;
    return in_sector + std::rotl(0xA55B1EEDu, static_cast<int>(in_sector & 31));
}

// The shaders fog by the depth that the projection leaves: where that begins, and how fast it grows.
Vec4 FogConstants() {
    const RenderContextState& context = RenderContext;
    const auto projected = [&](float distance) {
        return distance * context.projection.m[2][2] + context.projection.m[3][2];
    };
    const float start = projected(context.fog_start), range = projected(context.fog_end) - start;
    return {start, range != 0 ? 1 / range : 0, 1, context.fog_end != 0 ? 6 / context.fog_end : 0};
}

}  // namespace

GTexture* FoliageType::Texture() const {
    if (GTex2D* texture = fade_texture.Get()) return texture;
    return model_material->stages[0].texture;
}

void FoliageType::WriteIndices(int copies, std::span<uint16_t> out) const {
    auto next = out.begin();
    for (int copy = 0; copy < copies; ++copy)
        for (const uint16_t index : indices) *next++ = static_cast<uint16_t>(index + copy * VertexCount());
}

void foliage_DrawCopies(const FoliageType& type, const FoliageBuffers& buffers, int slot, int copies) {
    gfx::Device& device = *GLib::GetDevice();
    device.SetVertexFormat(kFoliageVertexFormat);
    device.SetStream(buffers.Vertices().Native(), 0, sizeof(FoliageVertex));
    device.SetIndices(buffers.Indices().Native());
    device.DrawIndexed(gfx::Prim::TriangleList, buffers.FirstVertex(slot), 0, copies * type.VertexCount(),
                       buffers.FirstIndex(slot), copies * type.IndexCount() / 3);
}

void foliage_SetConstants(int first_register, std::span<const Vec4> rows) {
    GLib::GetDevice()->SetVertexConstants(first_register, reinterpret_cast<const float*>(rows.data()),
                                          static_cast<int>(rows.size()));
}

void foliage_SetMatrixColumns(int first_register, const Mat4& matrix, int columns) {
    const Mat4 transposed = math_Mat4TransposeF(matrix);
    GLib::GetDevice()->SetVertexConstants(first_register, &transposed.m[0][0], columns);
}

void foliage_SetCommonConstants(const Mat4& to_screen, Vec4 color) {
    foliage_SetMatrixColumns(0, to_screen);
    const Vec4 rows[] = {{1023, 2, 1, 0}, FogConstants(), color};
    foliage_SetConstants(4, rows);
}

std::array<PlantSpot, kSpotsPerCell> foliage_Spots(uint32_t key) {
    uint32_t stream = foliage_Seed(key);
    const auto random = [&stream] { return static_cast<float>(math_RandStep(stream)); };
    const auto scattered = [&](int square) {
        return static_cast<float>(square) * kSpotSpacing + kFirstSpot + random() * kScatterPerStep;
    };
    std::array<PlantSpot, kSpotsPerCell> spots;
    for (int spot = 0; spot < kSpotsPerCell; ++spot)
        spots[spot] = {scattered(spot % kSpotsAcross), scattered(spot / kSpotsAcross), random() * kRadiansPerStep};
    return spots;
}

bool foliage_IsPaved(int type, int32_t x, int32_t y) {
    return !foliage_Def(type).force_on && polytrn_TilesInSquare(x, -y, kRoadClearance);
}
