// effects/ripples.cpp
//
// Every ripple is the same disc, whose texture runs outwards.
#include "effects/ripples.h"

#include <cmath>
#include <vector>

#include "characters/world_update.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "effects/effect_draw.h"
#include "effects/effect_graphics.h"
#include "glib/buffers.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/models/model_textures.h"
#include "render/view.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr size_t kMostRipples = 128;
constexpr int32_t kGrid = 2 * kFixOne;
constexpr int32_t kRiseTicks = 12, kLifeTicks = 32;
constexpr int kRings = 8, kSpokes = 18;
constexpr int kVertices = (kRings + 1) * (kSpokes + 1), kTriangles = 2 * kRings * kSpokes;

struct Ripple {
    int32_t x, y;
    float strength;
    int32_t age = 0;

    float Opacity() const {
        return strength * (age < kRiseTicks ? age / float{kRiseTicks} : (kLifeTicks - age) * 0.05f);
    }
};

std::vector<Ripple> g_ripples;
GStaticVB g_vertices;
GStaticIB g_indices;
GHeld<GTex2D> g_rings, g_gradient;
GHeld<GMaterial> g_material;

void FillIndices(uint16_t* out) {
    for (int ring = 0; ring < kRings; ++ring) {
        for (int spoke = 0; spoke < kSpokes; ++spoke) {
            for (const int offset : {0, kSpokes + 1, kSpokes + 2, 0, kSpokes + 2, 1})
                *out++ = static_cast<uint16_t>(ring * (kSpokes + 1) + spoke + offset);
        }
    }
}

void FillVertices(EffectVertex* out) {
    for (int ring = 0; ring <= kRings; ++ring) {
        for (int spoke = 0; spoke <= kSpokes; ++spoke) {
            const float radius = (ring + 0.1f) * 2.5f, angle = spoke * 0.34906587f,
                        round = static_cast<float>(spoke) / kSpokes;
            *out++ = {{std::sin(angle) * radius, 0, std::cos(angle) * radius},
                      0xFF606060,
                      0,
                      4 * round,
                      ring * 0.25f,
                      round,
                      ring * 0.125f};
        }
    }
}

// It floats higher the further it is, or it would flicker through the water.
void ripple_Draw(const Ripple& ripple, gfx::Device& device) {
    FixVec3 centre = {ripple.x, ripple.y, EnvDef.water_level};
    centre.z += (math_Distance(centre, SceneCamera.position) >> 11) + kFixOne / 32;
    render_SetWorldMatrix(mat4_Translation(math_VecToD3D(centre)));
    device.SetMaterial({.diffuse = {0, 0, 0, ripple.Opacity()}, .ambient = {0.4f, 0.4f, 0.4f, 0}});
    device.DrawIndexed(gfx::Prim::TriangleList, 0, 0, kVertices, 0, kTriangles);
}

}  // namespace

void ripple_Add(int32_t x, int32_t y, float strength) {
    if (g_ripples.size() < kMostRipples) g_ripples.push_back({x & -kGrid, y & -kGrid, strength});
}

void ripple_Animate() {
    std::erase_if(g_ripples, [](Ripple& ripple) { return ++ripple.age >= kLifeTicks; });
}

void ripple_CreateBuffers() {
    g_indices.Init(3 * kTriangles * sizeof(uint16_t));
    g_vertices.Init(kVertices * sizeof(EffectVertex));
    ripple_BuildGrid();
}

void ripple_BuildGrid() {
    if (void* indices = g_indices.Lock(0, 0)) {
        FillIndices(static_cast<uint16_t*>(indices));
        g_indices.Unlock();
    }
    if (void* vertices = g_vertices.Lock(0, 0)) {
        FillVertices(static_cast<EffectVertex*>(vertices));
        g_vertices.Unlock();
    }
}

void ripple_ReleaseBuffers() {
    g_indices.Release();
    g_vertices.Release();
    g_ripples.clear();
}

void ripple_DrawAll() {
    if (g_ripples.empty() || !g_material.Get() || !g_vertices.Exists() || !g_indices.Exists()) return;
    gfx::Device& device = *GLib::GetDevice();
    device.SetRenderState(gfx::RS::Ambient, 0xFFFFFFu);
    GLib::SelectMaterial(g_material.Get(), kMatNoDepthWrite);
    Mat4 scroll = kMat4Identity;
    scroll.m[2][0] = WorldTicks % 512 / 512.0f;
    scroll.m[2][1] = WorldTicks % 1024 * -0.01171875f;
    GLib::SetTexGen(0, GTexGen::OwnSet2D, &scroll);
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(kEffectVertexFormat);
    device.SetStream(g_vertices.Native(), 0, sizeof(EffectVertex));
    device.SetIndices(g_indices.Native());

    for (const Ripple& ripple : g_ripples) ripple_Draw(ripple, device);
    render_SetWorldMatrix(kMat4Identity);
    render_DefaultStates();
}

void wake_LoadTextures() {
    g_rings = mdltex_LoadNamed("wake5.tga", 0, kTexNoEffect);
    g_gradient = mdltex_LoadNamed("wakegrad.tga", 0, kTexNoEffect);
    if (!g_rings.Get() || !g_gradient.Get()) return;
    g_material = GLib::CreateMaterial2(g_rings.Get(), g_gradient.Get(), kMatTintedBlended, kSecondMultiply);
    if (g_material.Get()) g_material.Get()->SetLighting(true);
}

void wake_FreeTextures() {
    if (g_material.Get()) GLib::FreeMaterial(g_material.Get());
    for (GTex2D* texture : {g_rings.Get(), g_gradient.Get()}) {
        if (texture) GLib::FreeTexture(texture);
    }
    g_material = {};
    g_rings = g_gradient = {};
}
