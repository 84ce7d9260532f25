// glib/shapes/round_shapes.cpp
#include <algorithm>
#include <array>
#include <cmath>

#include "core/math/math.h"
#include "glib/materials/material.h"
#include "glib/shapes/shapes.h"

namespace {

constexpr float kOutlineSegmentsPerRadius = 4.188793f;  // a segment to every pixel and a half
constexpr int kMinRingSegments = 4;
constexpr int kMaxRingSegments = 95;

// A ring's vertices stand in spokes, from the inside out: soft edge, band, band, soft edge.
constexpr int kSpokeVertices = 4;
constexpr int kMaxSegmentIndices = 3 + 6 * (kSpokeVertices - 1);

std::array<GVertex2D, 1 + kSpokeVertices*(kMaxRingSegments + 1)> g_ring_vertices;
std::array<uint16_t, kMaxSegmentIndices * kMaxRingSegments> g_ring_indices;

// Corner `i` of a circle of so many segments. It starts half a step of the sine table in, so that the last corner
// meets the first.
uint32_t CornerAngle(int i, int segments) { return 0x200000 + i * (0x10000000u / segments * 16 + 1); }

void FillCircle(const HudCircle& circle, const ScreenRecord& screen) {
    const auto [x, y] = circle.centre;
    const int radius = circle.radius;
    for (int row = -radius; row < radius; ++row) {  // the lowest row stays out, on purpose
        const int half = static_cast<int>(std::lround(256 * std::sqrt(radius * radius - row * row)) + 64) >> 8;
        hud_DrawClippedLine({{x - half, y + row}, {x + half, y + row}}, circle.fill_color, screen);
    }
}

void OutlineCircle(const HudCircle& circle, const ScreenRecord& screen) {
    const int segments = std::max(math_Trunc(circle.radius * kOutlineSegmentsPerRadius), 1);
    const auto reach = [&](int32_t sine) { return (circle.radius * (sine >> 6) + 0x8000) >> 16; };
    const auto corner = [&](int i) {
        const uint32_t entry = CornerAngle(i, segments) >> 22;
        return GPoint{circle.centre.x + reach(math_SinTable[entry]), circle.centre.y + reach(math_CosTable[entry])};
    };
    for (int i = 0; i < segments; ++i) hud_DrawClippedLine({corner(i), corner(i + 1)}, circle.outline_color, screen);
}

std::span<const GVertex2D> RingVertices(const HudRing& ring, int segments) {
    const float half = std::max(ring.width * 0.5f - 1, 0.0f);
    const Argb clear = ring.color & 0xFFFFFF;
    const struct {
        float radius;
        Argb color;
    } spoke[kSpokeVertices] = {
        {std::max(ring.radius - (half + 1), 0.0f), ring.inner_color != 0 ? ring.inner_color : clear},
        {std::max(ring.radius - half, 0.0f), ring.color},
        {ring.radius + half, ring.color},
        {ring.radius + half + 1, clear},
    };

    size_t count = 0;
    g_ring_vertices[count++] = {ring.centre.x, ring.centre.y, ring.z, 1, ring.inner_color};
    for (int i = 0; i <= segments; ++i) {
        const uint32_t entry = CornerAngle(i, segments) >> 22;
        const float dx = static_cast<float>(math_SinTable[entry]) / kRotOne * ring.scale_x;
        const float dy = static_cast<float>(math_CosTable[entry]) / kRotOne;
        for (const auto [radius, color] : spoke) {
            g_ring_vertices[count++] = {ring.centre.x + dx * radius, ring.centre.y + dy * radius, ring.z, 1, color};
        }
    }
    return std::span(g_ring_vertices).first(count);
}

std::span<const uint16_t> RingIndices(int segments, bool with_disc) {
    size_t count = 0;
    const auto add = [&count](std::initializer_list<int> indices) {
        for (const int index : indices) g_ring_indices[count++] = static_cast<uint16_t>(index);
    };
    for (int i = 0; i < segments; ++i) {
        const int spoke = 1 + i * kSpokeVertices;
        if (with_disc) add({0, spoke, spoke + kSpokeVertices});
        for (int inner = spoke; inner < spoke + kSpokeVertices - 1; ++inner) {
            const int next = inner + kSpokeVertices;
            add({inner, inner + 1, next + 1, inner, next + 1, next});
        }
    }
    return std::span(g_ring_indices).first(count);
}

}  // namespace

void hud_DrawCircle(const HudCircle& circle, const ScreenRecord& screen) {
    if (circle.fill_color != 0) FillCircle(circle, screen);
    if (circle.outline_color != 0) OutlineCircle(circle, screen);
}

void hud_DrawRing(const HudRing& ring, uint32_t material_flags) {
    const int segments =
        std::clamp(math_Trunc(ring.radius * 0.33333334f * 12.56638f), kMinRingSegments, kMaxRingSegments);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), material_flags | kMatNoCull);
    GLib::DrawIndexedPrimitive(gfx::Prim::TriangleList, RingVertices(ring, segments),
                               RingIndices(segments, ring.inner_color != 0));
}

void hud_DrawRingScaled(HudRing ring, uint32_t material_flags, const ScreenRecord& screen) {
    // The band's width is scaled as a height, on purpose.
    const GPointF extent = hud_ScaleXYF({ring.radius, ring.width}, screen);
    ring.centre = hud_ScaleXYF(ring.centre, screen);
    ring.radius = extent.x;
    ring.width = extent.y;
    hud_DrawRing(ring, material_flags);
}
