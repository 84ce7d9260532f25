// effects/trails.cpp
#include "effects/trails.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/effect_draw.h"
#include "effects/effect_graphics.h"
#include "effects/trail_types.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/models/model_textures.h"
#include "render/view.h"

struct TrailPoint {
    FixVec3 position;
    float scale;
};

struct Trail {
    const TrailType* type;           // null = free
    std::vector<TrailPoint> points;  // the oldest first
    int32_t age;                     // ticks since the last point
    bool armed;                      // its first point, at the muzzle, is left out
    bool ended;
};

namespace {

using gfx::kArgComplement, gfx::kArgCurrent, gfx::kArgDiffuse, gfx::kArgTexture, gfx::TexOp;

constexpr float kThinnest = 0.0012f;         // of the view's half width: about a pixel
constexpr uint32_t kScrollPeriodMs = 25000;  // after which every texture has come round

constexpr GCombine kOwnColor = Combine(TexOp::SelectArg1, kArgDiffuse, kArgTexture);
constexpr GCombine kSameColor = Combine(TexOp::SelectArg2, kArgTexture, kArgCurrent);
constexpr GBlend kOver = BlendWith(gfx::Blend::SrcAlpha, gfx::Blend::InvSrcAlpha);

// The two layers of the texture eat the smoke away.
constexpr GStageSetup kSmoke = {2,
                                kOver,
                                {{Combine(TexOp::Subtract, kArgDiffuse, kArgTexture), kOwnColor},
                                 {Combine(TexOp::Subtract, kArgCurrent, kArgTexture), kSameColor}}};
constexpr GStageSetup kGlow = {2,
                               BlendWith(gfx::Blend::SrcAlpha, gfx::Blend::One),
                               {{Combine(TexOp::Modulate, kArgDiffuse, kArgTexture | kArgComplement), kOwnColor},
                                {Combine(TexOp::Modulate, kArgCurrent, kArgTexture | kArgComplement), kSameColor}}};
constexpr GStageSetup kDistortion = {1, kOver, {{kOwnColor, Combine(TexOp::SelectArg2, kArgDiffuse, kArgTexture)}}};

enum class Pass { kPlain, kDistortion };

// Where the ribbon crosses one of its points.
struct Crossing {
    Vec3 centre, side;
    Argb color;
    float width, scale;
    float facing;  // 1 where it runs straight at the eye
};

std::array<Trail, 256> g_trails;
GHeld<GMaterial> g_smoke, g_glow, g_distortion;
std::vector<EffectVertex> g_vertices;
std::vector<uint16_t> g_indices;

GMaterial* Unlit(GMaterial* material) {
    if (material) material->SetLighting(false);
    return material;
}

const GMaterial* MaterialOf(const TrailType& type, Pass pass) {
    if (pass == Pass::kDistortion) return g_distortion.Get();
    if (type.material == TrailMaterial::kAdded) return GLib::GetDefaultMaterial(GBuiltIn::Added);
    return (type.material == TrailMaterial::kSmoke ? g_smoke : g_glow).Get();
}

template <class Value>
Value AtAge(const std::vector<Value>& table, int age) {
    return table[std::clamp<int>(age, 0, table.size() - 1)];
}

Crossing CrossingAt(const TrailType& type, const TrailPoint& point, FixVec3 next, int age) {
    const Vec3 from_eye = math_VecToD3D(point.position - SceneCamera.position);
    const Vec3 sight = vec_Normalize(from_eye), along = vec_Normalize(math_VecToD3D(next - point.position));
    const Vec3 ahead = mtx_RotateVector(SceneCamera.camera_rotation, {0, 0, 1}), across = vec_Cross(along, sight);
    const float width = AtAge(type.widths, age) * point.scale;
    const float shown = std::max(width, kThinnest / RenderContext.projection.m[0][0] * vec_Length(from_eye));
    return {math_VecToD3D(point.position),
            vec_Normalize(across - ahead * vec_Dot(across, ahead)) * shown,
            AtAge(type.colors, age),
            width,
            point.scale,
            -vec_Dot(along, sight)};
}

// What distorts is a little wider, and fades later.
void Swell(Crossing& crossing) {
    const Argb clear = 255 - (crossing.color >> 24);
    crossing.color = (255 - (clear * clear * clear >> 16)) << 24 | (crossing.color & 0xFFFFFF);
    crossing.side = crossing.side * 1.2f;
}

void AddSoft(const TrailType& type, const Crossing& crossing, int index, float time_ms) {
    const float scrolled = time_ms * type.texture_speed * 0.0004f, along = index * type.texture_spacing;
    const float u0 = crossing.scale * 0.1f + scrolled + along * 0.3f, u1 = scrolled + along * 0.11f;
    const float bulge = 0.1f * crossing.facing * std::pow(std::abs(crossing.facing), 3.0f);
    for (const float share : {1.0f, 0.4f, -0.4f, -1.0f}) {
        const bool edge = std::abs(share) == 1;
        const float v = -0.2f * share * type.texture_width;
        g_vertices.push_back({crossing.centre + crossing.side * share, edge ? type.edge_color : crossing.color, 0,
                              edge ? u0 : u0 + bulge, v * crossing.width, u1, v * crossing.scale});
    }
    for (int corner = 4 * (index - 1); index > 0 && corner < 4 * index - 1; ++corner) {
        for (const int offset : {0, 1, 4, 1, 5, 4}) g_indices.push_back(static_cast<uint16_t>(corner + offset));
    }
}

// The last point only gives the direction.
void Draw(const TrailType& type, std::span<const TrailPoint> points, int oldest_age, Pass pass) {
    const GMaterial* material = MaterialOf(type, pass);
    if (points.size() < 3 || !material) return;
    const float time_ms = static_cast<float>(pl_Ticks() % kScrollPeriodMs);
    g_vertices.clear();
    g_indices.clear();
    for (int i = 0; i + 1 < std::ssize(points); ++i) {
        Crossing crossing = CrossingAt(type, points[i], points[i + 1].position, oldest_age - i);
        if (i == 0) crossing.color = type.edge_color;
        if (pass == Pass::kDistortion) Swell(crossing);
        if (type.soft) {
            AddSoft(type, crossing, i, time_ms);
        } else {
            g_vertices.insert(g_vertices.end(), {{crossing.centre + crossing.side, crossing.color},
                                                 {crossing.centre - crossing.side, crossing.color}});
        }
    }

    const bool adds = pass == Pass::kPlain && type.material != TrailMaterial::kSmoke;
    render_SetWorldMatrix(kMat4Identity);
    GLib::SetFogMode(kFogNear + (adds ? kFogBlack : kFogOwnColor));
    GLib::SelectMaterial(material, kMatUnlit | kMatNoCull | kMatNoDepthWrite | kMatFog);
    type.soft ? c4fx_DrawIndexed(gfx::Prim::TriangleList, g_vertices, g_indices)
              : c4fx_DrawPrimitives(gfx::Prim::TriangleStrip, g_vertices);
}

bool IsInUse(const Trail& trail) { return trail.type; }
bool Distorts(const Trail& trail) { return trail.type && trail.type->distorts; }

void DrawThose(bool (*are_drawn)(const Trail&), Pass pass) {
    for (const Trail& trail : g_trails) {
        if (are_drawn(trail)) Draw(*trail.type, trail.points, std::ssize(trail.points) - 1 + trail.age, pass);
    }
    GLib::SetFogMode(kFogNear + kFogOwnColor);
}

}  // namespace

void trail_InitPool() { trail_FreeAll(); }

void trail_UpdateAll() {
    for (Trail& trail : g_trails) {
        if (!trail.type) continue;
        if (trail.age < std::ssize(trail.type->colors)) {
            ++trail.age;
        } else if (!trail.points.empty()) {
            trail.points.erase(trail.points.begin());
        }
        if (trail.ended && trail.points.empty()) trail.type = nullptr;
    }
}

void trail_FreeAll() { g_trails = {}; }

Trail* trail_Alloc(int32_t type) {
    const auto trail = std::ranges::find(g_trails, nullptr, &Trail::type);
    if (trail == g_trails.end()) return nullptr;
    *trail = {&trail_Type(type), std::move(trail->points)};
    return trail;
}

void trail_AddPoint(Trail* trail, FixVec3 position) {
    if (!trail || !trail->type || !std::exchange(trail->armed, true)) return;
    if (trail->points.size() == trail->type->colors.size()) trail->points.erase(trail->points.begin());
    trail->points.push_back({position, trail->type->soft ? 1 + math_Rand16B() * 0.00001f : 1});
    trail->age = 0;
}

void trail_End(Trail* trail) {
    if (trail) trail->ended = true;
}

TrailWobble trail_Wobble(const Trail* trail) { return trail && trail->type ? trail->type->wobble : TrailWobble{}; }

void trail_LoadSmoke() {
    if (GTex2D* smoke = mdltex_LoadVariant("smoktest.pcx", "smoktest.pcx", 0, kTexNoEffect)) {
        g_smoke = Unlit(GLib::CreateCustomMaterial(smoke, smoke, kSmoke, kMatFog));
        g_glow = Unlit(GLib::CreateCustomMaterial(smoke, smoke, kGlow, kMatFog));
    }
    g_distortion = Unlit(GLib::CreateShaderMaterial({kSlotDistortion}, kDistortion, 0));
    if (g_distortion.Get()) g_distortion.Get()->SetStageModes(0, GTexGen::PositionProjected, kMatrixA);
}

void trail_DrawInUse() { DrawThose(IsInUse, Pass::kPlain); }

void trail_DrawPoints(int32_t type, std::span<const FixVec3> points) {
    std::vector<TrailPoint> own;
    for (const FixVec3 point : points) own.push_back({point, 1});
    Draw(trail_Type(type), own, std::max(own.size(), trail_Type(type).colors.size()) - 1, Pass::kPlain);
    GLib::SetFogMode(kFogNear + kFogOwnColor);
}

bool trail_AnyActive() { return std::ranges::any_of(g_trails, Distorts); }

void trail_DrawAll() { DrawThose(Distorts, Pass::kDistortion); }
