// hud/map/rings.cpp
#include <numbers>

#include "code/dcb.h"
#include "glib/materials/material.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/map/radar.h"
#include "hud/marks/hit_directions.h"
#include "hud/textures.h"

namespace {

constexpr int kSectors = 12, kSteps = 4, kEdges = 4;  // three bands lie between the edges
constexpr uint32_t kFirstAngle = 0x0ACAAC00, kSectorAngle = 0x15554000, kStepAngle = 0x05554000;
constexpr float kRingDepth = 0.1f;
constexpr int32_t kWarningSwell = 4;  // pixels

constexpr Argb kQuiet[kEdges] = {0x000F0F0F, 0x807F7F7F, 0x807F7F7F, 0x000F0F0F};
constexpr Argb kWarning[kEdges] = {0x00800F0F, 0xFFFF4040, 0xFFFF4040, 0x00800F0F};

constexpr int kSectorVertices = (kSteps + 1) * kEdges;

constexpr auto kIndices = [] {
    std::array<uint16_t, kSectors * kSteps*(kEdges - 1)* 6> indices = {};
    size_t count = 0;
    for (int first = 0; first < kSectors * kSectorVertices; ++first) {
        if (first % kEdges == kEdges - 1 || first % kSectorVertices >= kSteps * kEdges) continue;
        for (const int corner : {0, 1, kEdges, 1, kEdges + 1, kEdges}) indices[count++] = first + corner;
    }
    return indices;
}();

GPointF CentreOf(const gfx::Rect& window) {
    return ToFloat({(window.left + window.right) / 2, (window.top + window.bottom) / 2});
}

}  // namespace

void hud_DrawRadarRing(const gfx::Rect& window, int32_t heading) {
    std::bitset<24> warns = hud_HitsBlinkOn() ? hud_LitHitRings(heading).wide.hit : 0;
    for (const HudTracked& missile : hud_TrackedObjects())
        warns.set(hud_SliceOf(missile.position - HudContext.object->loc.pos, heading, kSectors));

    const GPointF centre = CentreOf(window);
    const int32_t outer = (window.right - window.left) / 2 - hud_ScaleX(4), inner = outer - hud_ScaleX(2);
    std::array<GVertex2D, kSectors * kSectorVertices> vertices;
    for (int i = 0; i < std::ssize(vertices); ++i) {
        const int sector = i / kSectorVertices, step = i % kSectorVertices / kEdges, edge = i % kEdges;
        const int32_t swell = warns[sector] ? kWarningSwell : 0;
        const int32_t radii[kEdges] = {inner - 1 - swell, inner, outer, outer + 1 + swell};
        const uint32_t angle = kFirstAngle + sector * kSectorAngle + step * kStepAngle;
        const float reach = static_cast<float>(radii[edge]) / kRotOne;
        vertices[i] = {.x = centre.x + math_Cos(angle) * reach,
                       .y = centre.y - math_Sin(angle) * reach,
                       .z = kRingDepth,
                       .diffuse = warns[sector] ? kWarning[edge] : kQuiet[edge]};
    }
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoCull | kMatNoDepth);
    GLib::DrawIndexedPrimitive(gfx::Prim::TriangleList, vertices, kIndices);
}

void hud_DrawCompassRing(const gfx::Rect& window, int32_t heading) {
    const GPointF centre = CentreOf(window);
    hud_DrawTurnedPicture(HudPictures.compass_ring, kHudWhite, centre, kRingReach * (centre.x - window.left),
                          math_AngleToRadians(kQuarterTurn - heading));
}
