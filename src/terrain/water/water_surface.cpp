// terrain/water/water_surface.cpp
#include "terrain/water/water_surface.h"

#include <cmath>
#include <utility>
#include <vector>

#include "core/math/math.h"
#include "glib/buffers.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/time_of_day.h"
#include "terrain/water/water_rows.h"

namespace {

struct WaterVertexPS {
    float x, y, z, rhw;
    Argb diffuse;   // how much it mirrors; in alpha, how much shows through
    Argb specular;  // the water's own colour; in alpha, the fog
    float bump_u, bump_v;
    Vec3 to_mirror_u, to_mirror_v;  // times the bump, these give the place in the reflection
    float wave_u, wave_v;
};
static_assert(sizeof(WaterVertexPS) == 64);

constexpr uint32_t kWaterFormat = gfx::kVertexXyzRhw | gfx::kVertexDiffuse | gfx::kVertexSpecular | gfx::VertexSets(4) |
                                  gfx::VertexSetOf3(1) | gfx::VertexSetOf3(2);

// One strip over five rows of three vertices; fewer rows use its start. Repeated vertices lead from pair to pair.
constexpr size_t kRowsPerStrip = 5;
constexpr uint16_t kStrip[] = {3, 0, 4, 1,  5, 2,  2, 6, 6,  3,  7, 4,  8,  5,  5,
                               9, 9, 6, 10, 7, 11, 8, 8, 12, 12, 9, 13, 10, 14, 11};

GDynamicVB g_vertices;
WaterStats g_stats;

// What all vertices of one pass share.
struct Shading {
    WaterPass pass;
    float clarity;       // 1 less the murk
    float fog_distance;  // at least 1
    float depth_scale;   // of the world's projection
};

constexpr float kNearPlane = 0.2f;

Shading ShadingFor(WaterPass pass) {
    const auto far_plane = static_cast<float>(std::max(EnvDef.fog_distance.current >> 16, 1));
    const float clarity = pass.from_below ? 1 : pass.dark_pass ? 0.1f : 1 - EnvDef.water_murk;
    return {pass, clarity, std::max(math_FixToFloat(env_FogDistance(pass.from_below)), 1.0f),
            far_plane / (far_plane - kNearPlane) * kMaxDepth};
}

Argb Byte(float value) { return static_cast<Argb>(std::max(math_Trunc(std::min(value, 255.0f) + 0.5f), 0)); }

float DepthOf(const Shading& shading, const WaterPoint& point) {
    return std::clamp(shading.depth_scale * (1 - kNearPlane / point.depth), 0.00004f, kMaxDepth);
}

Argb MirrorGrey(const Shading& shading, float steepness, float brightest) {
    const float most = brightest * (0.2f + 0.8f * shading.clarity), least = most / 5;
    return Byte((1 - steepness) * (most - least) + least) * 0x010101;
}

Argb OwnColor(const Shading& shading, float steepness) {
    if (shading.pass.dark_pass) return 0;
    const auto share = static_cast<int>(Byte((1 - shading.clarity) * ((1 - steepness) * 127 + 128)));
    return env_PerChannel([share](int channel) { return channel * share >> 8; }, EnvDef.underwater_fog_color);
}

// How far the waves move the mirror image up and down: most near the eye.
float Ripple(const WaterPoint& point) { return std::min(300 / point.depth + 0.15f, 2.0f) * 0.5f; }

// The mirrored camera's picture is upside down.
ScreenPoint InMirror(const WaterPoint& point) {
    const gfx::Viewport& port = RenderContext.viewport;
    return {(point.screen.x - static_cast<float>(port.x)) / static_cast<float>(port.width),
            1 - Ripple(point) / 128 - (point.screen.y - static_cast<float>(port.y)) / static_cast<float>(port.height)};
}

WaterVertexPS ShadedVertex(const Shading& shading, const WaterPoint& point, float steepness) {
    const bool from_below = shading.pass.from_below;
    const Argb haze = Byte(255 * point.depth / shading.fog_distance);
    const Argb fog = 255 - (from_below ? haze : haze * haze / 255);
    const Argb see_through = fog * Byte(229.5f * shading.clarity * steepness) / 255;
    const Argb diffuse = from_below ? 0xFFFFFFFF : see_through << 24 | MirrorGrey(shading, steepness, 192);

    const float rhw = 1 / point.depth, bend = std::min(rhw, 0.05f);
    const auto &right = RenderContext.inverse_view.m[0], &ahead = RenderContext.inverse_view.m[2];
    const ScreenPoint mirror = InMirror(point);
    const Vec3 to_u = {-0.5f * bend * right[0], -0.5f * bend * right[2], mirror.x};
    const Vec3 to_v = {-5 * bend * ahead[0], -5 * bend * ahead[2], from_below ? 1 - mirror.y : mirror.y};
    const float u = point.world_x / 32, v = point.world_z / 32;
    return {point.screen.x,
            point.screen.y,
            DepthOf(shading, point),
            rhw,
            diffuse,
            fog << 24 | OwnColor(shading, steepness),
            u,
            v,
            to_u,
            to_v,
            u,
            v};
}

// `lift` is 1 at a row's ends and -1 in its middle.
GVertex2D PlainVertex(const Shading& shading, const WaterPoint& point, float steepness, uint32_t wobble_phase,
                      float lift) {
    const bool from_below = shading.pass.from_below;
    const Argb fog = 255 - Byte((from_below ? 255 : 229.5f) * point.depth / shading.fog_distance);
    const Argb diffuse = Byte(255 * shading.clarity * steepness) << 24 | MirrorGrey(shading, steepness, 96);

    const ScreenPoint mirror = InMirror(point);
    const float u = mirror.x + std::min(400 / point.depth + 0.25f, 1.0f) * 0.8f *
                                   static_cast<float>(math_Sin(wobble_phase)) * 0x1p-30f;
    const float v = mirror.y + lift * Ripple(point) * static_cast<float>(math_Cos(wobble_phase)) * 0x1p-29f;
    return {point.screen.x,
            point.screen.y,
            DepthOf(shading, point),
            1,
            diffuse,
            fog << 24 | OwnColor(shading, steepness),
            u,
            from_below ? 1 - v : v,
            point.world_x / 64,
            point.world_z / 64};
}

// draw(vertices, indices) gets each strip, which begins with the last row of the one before, and answers false to stop.
template <class Vertex, class Draw>
void ForEachStrip(const std::vector<Vertex>& vertices, Draw draw) {
    const size_t rows = vertices.size() / 3;
    for (size_t first = 0; first + 1 < rows; first += kRowsPerStrip - 1) {
        const size_t count = std::min(rows - first, kRowsPerStrip);
        if (!draw(std::span(vertices).subspan(3 * first, 3 * count), std::span(kStrip).first(8 * count - 10))) return;
        g_stats.triangles += static_cast<int>(3 * count);
        g_stats.strip_vertices += static_cast<int>(4 * count - 4);
    }
}

bool DrawShadedStrip(std::span<const WaterVertexPS> vertices, std::span<const uint16_t> indices) {
    const GLockedRun run = g_vertices.Lock(static_cast<uint32_t>(indices.size()));
    if (!run) {
        static bool logged = false;
        if (!std::exchange(logged, true)) Ghw::Printf("planes:BufExcep:1");
        return false;
    }
    std::ranges::transform(indices, run.As<WaterVertexPS>().begin(), [&](uint16_t index) { return vertices[index]; });
    g_vertices.Unlock();
    return GLib::GetDevice()->Draw(gfx::Prim::TriangleStrip, static_cast<int>(run.first),
                                   static_cast<int>(indices.size()) - 2);
}

}  // namespace

void water_DrawSurfacePS(WaterPass pass) {
    const Shading shading = ShadingFor(pass);
    std::vector<WaterVertexPS> vertices;
    for (const WaterRow& row : water_LayRows(math_FixToFloat(EnvDef.water_level), pass.from_below)) {
        for (const WaterPoint* point : {&row.left, &row.middle, &row.right})
            vertices.push_back(ShadedVertex(shading, *point, row.steepness));
    }
    GLib::GetDevice()->SetVertexFormat(kWaterFormat);
    GLib::GetDevice()->SetStream(g_vertices.Native(), 0, sizeof(WaterVertexPS));
    ForEachStrip(vertices, DrawShadedStrip);
}

void water_DrawSurfaceFF(bool from_below, uint32_t tick) {
    const Shading shading = ShadingFor({.from_below = from_below});
    std::vector<GVertex2D> vertices;
    uint32_t phase = tick * 0x3000000;
    for (const WaterRow& row : water_LayRows(math_FixToFloat(EnvDef.water_level), from_below)) {
        vertices.push_back(PlainVertex(shading, row.left, row.steepness, phase, 1));
        vertices.push_back(PlainVertex(shading, row.middle, row.steepness, phase, -1));
        vertices.push_back(PlainVertex(shading, row.right, row.steepness, phase, 1));
        phase += 0x55555555;  // a third of a turn
    }
    ForEachStrip(vertices, [](auto strip, auto indices) {
        return GLib::DrawIndexedPrimitive(gfx::Prim::TriangleStrip, strip, indices) == GERR_OK;
    });
}

WaterStats water_TakeStats() { return std::exchange(g_stats, {}); }

void water_CreateVB() { g_vertices.Init(sizeof(WaterVertexPS), 1000); }

void water_ReleaseVB() { g_vertices.Release(); }
