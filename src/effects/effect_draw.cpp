// effects/effect_draw.cpp
#include "effects/effect_draw.h"

#include "glib/buffers.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

namespace {

constexpr uint32_t kSharedVertices = 2048;
constexpr uint32_t kEffectVertexFormat =
    gfx::kVertexXyz | gfx::kVertexDiffuse | gfx::kVertexSpecular | gfx::VertexSets(2);

GDynamicVB g_vertices;

}  // namespace

void c4fx_CreateBuffers() { g_vertices.Init(sizeof(EffectVertex), kSharedVertices); }
void c4fx_ReleaseBuffers() { g_vertices.Release(); }

bool c4fx_DrawPrimitives(gfx::Prim prim, std::span<const EffectVertex> vertices) {
    const std::optional<int> first = g_vertices.Append(vertices);
    if (!first) return false;

    gfx::Device& device = *GLib::GetDevice();
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(kEffectVertexFormat);
    device.SetStream(g_vertices.Native(), 0, sizeof(EffectVertex));
    return device.Draw(prim, *first, gfx::PrimitiveCount(prim, vertices.size()));
}
