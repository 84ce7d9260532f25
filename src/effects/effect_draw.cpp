// effects/effect_draw.cpp
#include "effects/effect_draw.h"

#include <array>
#include <utility>

#include "core/math/geometry.h"
#include "glib/buffers.h"
#include "glib/device/log.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "render/view.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr uint32_t kSharedVertices = 2048;
constexpr uint32_t kSharedIndices = 8192;

GDynamicVB g_vertices;
GDynamicIB g_indices;

// The first time that a call gets no room in them.
void LogFullBuffer(int call) {
    static std::array<bool, 2> logged = {};
    if (!std::exchange(logged[call - 1], true)) Ghw::Printf("c4fx:BufExcep:%d\n", call);
}

// Copies them into the buffer and makes that the device's stream. Answers where they begin.
std::optional<int> Stream(std::span<const EffectVertex> vertices) {
    const std::optional<int> first = g_vertices.Append(vertices);
    if (!first) return std::nullopt;

    gfx::Device& device = *GLib::GetDevice();
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(kEffectVertexFormat);
    device.SetStream(g_vertices.Native(), 0, sizeof(EffectVertex));
    return first;
}

}  // namespace

Argb c4fx_Color() { return EnvDef.lit_color | 0xFF000000; }

std::optional<int32_t> c4fx_SeenRadius(FixVec3 centre, int32_t radius) {
    const FixVec3 away = centre - SceneCamera.position;
    if (std::max(math_Abs(away.x), math_Abs(away.y)) > int64_t{EnvDef.fog_distance.current} + radius)
        return std::nullopt;
    const ProjectedSphere seen =
        view_SphereClipFlags(SceneCamera, math_TransformPoint(SceneCamera.view, centre), radius);
    return seen.IsCulled() ? std::nullopt : std::optional(seen.radius);
}

void c4fx_CreateBuffers() {
    g_vertices.Init(sizeof(EffectVertex), kSharedVertices);
    g_indices.Init(kSharedIndices);
}

void c4fx_ReleaseBuffers() {
    g_vertices.Release();
    g_indices.Release();
}

bool c4fx_DrawPrimitives(gfx::Prim prim, std::span<const EffectVertex> vertices) {
    const std::optional<int> first = Stream(vertices);
    if (!first) return LogFullBuffer(1), false;
    return GLib::GetDevice()->Draw(prim, *first, gfx::PrimitiveCount(prim, vertices.size()));
}

bool c4fx_DrawIndexed(gfx::Prim prim, std::span<const EffectVertex> vertices, std::span<const uint16_t> indices) {
    const std::optional<int> first_vertex = Stream(vertices);
    const std::optional<int> first_index = first_vertex ? g_indices.Append(indices) : std::nullopt;
    if (!first_index) return LogFullBuffer(2), false;

    gfx::Device& device = *GLib::GetDevice();
    device.SetIndices(g_indices.Native());
    return device.DrawIndexed(prim, *first_vertex, 0, static_cast<int>(vertices.size()), *first_index,
                              gfx::PrimitiveCount(prim, indices.size()));
}
