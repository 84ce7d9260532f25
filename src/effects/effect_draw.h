// effects/effect_draw.h
//
// Drawing for the small effects that build their vertices anew in every frame: coronas, weather, trails.
#pragma once

#include <optional>
#include <span>

#include "core/types.h"
#include "platform/gfx/states.h"

struct EffectVertex {
    Vec3 position;
    Argb diffuse, specular;
    float u0, v0, u1, v1;
};
static_assert(sizeof(EffectVertex) == 36);

inline constexpr uint32_t kEffectVertexFormat =
    gfx::kVertexXyz | gfx::kVertexDiffuse | gfx::kVertexSpecular | gfx::VertexSets(2);

// The light of the day on what is drawn unlit; 0x7F7F7F leaves a texture as it is.
Argb c4fx_Color();

// In 16.16 pixels; nothing when SceneCamera does not see the sphere.
std::optional<int32_t> c4fx_SeenRadius(FixVec3 centre, int32_t radius);

// The buffers that they share, while a level is loaded.
void c4fx_CreateBuffers();
void c4fx_ReleaseBuffers();

// With the selected material. False without the buffer, and for more than its 2,048 vertices.
bool c4fx_DrawPrimitives(gfx::Prim prim, std::span<const EffectVertex> vertices);

// The indices count from the first of these vertices. False also for more than 8,192 of them.
bool c4fx_DrawIndexed(gfx::Prim prim, std::span<const EffectVertex> vertices, std::span<const uint16_t> indices);

inline bool c4fx_DrawDynamic(std::span<const EffectVertex> fan) {
    return c4fx_DrawPrimitives(gfx::Prim::TriangleFan, fan);
}
