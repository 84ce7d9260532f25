// hud/marks/hit_directions.cpp
#include "hud/marks/hit_directions.h"

#include <algorithm>
#include <numbers>

#include "code/dcb.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/map/radar.h"
#include "hud/textures.h"
#include "session/game_record.h"
#include "session/session.h"

namespace {

enum class HitKind : int32_t { kHit = 0, kMissed = 1, kSniperHit = 2, kSniperMissed = 3, kAllRound = 255 };

struct HitDirection {
    FixVec3 source;
    int32_t ticks;  // 0 = the slot is free
    HitKind kind;
};

struct RingShape {
    uint32_t slices;
    uint32_t first_angle, step;  // by which the picture is turned
};
constexpr RingShape kWideRing = {12, 0xD5555580, 0x15555540}, kNarrowRing = {24, 0u - 0x35555520, 0x0AAAAAA0};

constexpr uint32_t kHalfSliceBack = 0xF5555800;
constexpr uint32_t kBlinkBit = 0x8;
constexpr Argb kHitColor = 0xFFFF2020, kMissedColor = 0xFF808020;

std::array<HitDirection, 128> g_hits = {};

// A host who forbids tracers forbids these too, on purpose.
bool AreShown() { return !GameRecord.attributes.Has(GameAttribute::kNoTracers); }

void Light(HitRings& rings, const HitDirection& hit, FixVec3 player, int32_t yaw) {
    const auto slice = [&](const RingShape& ring) { return hud_SliceOf(hit.source - player, yaw, ring.slices); };
    switch (hit.kind) {
        case HitKind::kHit: rings.wide.hit.set(slice(kWideRing)); break;
        case HitKind::kMissed: rings.wide.missed.set(slice(kWideRing)); break;
        case HitKind::kSniperHit: rings.narrow.hit.set(slice(kNarrowRing)); break;
        case HitKind::kSniperMissed: rings.narrow.missed.set(slice(kNarrowRing)); break;
        case HitKind::kAllRound: rings.wide.hit = (1u << kWideRing.slices) - 1; break;
    }
}

void DrawRing(const HitRing& lit, const RingShape& shape, const HudTexture& picture, const gfx::Rect& window) {
    const GPoint centre = {(window.left + window.right) / 2, (window.top + window.bottom) / 2};
    const float half_size = kRingReach * static_cast<float>(centre.x - window.left);
    for (uint32_t i = 0; i < shape.slices; ++i) {
        if (!lit.hit[i] && !lit.missed[i]) continue;
        const double radians = ((shape.first_angle + i * shape.step) >> 16) * (2 * std::numbers::pi / 65536);
        hud_DrawTurnedPicture(picture, lit.hit[i] ? kHitColor : kMissedColor, ToFloat(centre), half_size, radians);
    }
}

}  // namespace

void hud_AddHitDirection(FixVec3 source, const DCB*, int32_t kind) {
    const auto slot = std::ranges::find(g_hits, 0, &HitDirection::ticks);
    if (AreShown() && slot != g_hits.end()) *slot = {source, kTicksPerSecond, static_cast<HitKind>(kind)};
}

HitRings hud_LitHitRings(int32_t yaw) {
    HitRings rings;
    for (const HitDirection& hit : g_hits) {
        if (hit.ticks > 0 && HudContext.object) Light(rings, hit, HudContext.object->loc.pos, yaw);
    }
    return rings;
}

bool hud_HitsBlinkOn() { return AreShown() && SessionClock.running_ticks & kBlinkBit; }

uint32_t hud_SliceOf(FixVec3 way, int32_t yaw, uint32_t slices) {
    const uint32_t turn = kHalfSliceBack + static_cast<uint32_t>(math_Atan2(way.x, -way.y) - yaw);
    return (turn >> 16) * slices >> 16;
}

void hud_TimeStep() {
    for (HitDirection& hit : g_hits) hit.ticks = std::max(hit.ticks - 1, 0);
    hud_AgeMarkers(1);
}

void hud_DrawHitRings(const gfx::Rect& window, int32_t heading) {
    if (!HudPictures.hit_slice.material || !HudPictures.narrow_hit_slice.material) return;
    if (!hud_HitsBlinkOn()) return;
    const HitRings rings = hud_LitHitRings(heading);
    DrawRing(rings.wide, kWideRing, HudPictures.hit_slice, window);
    DrawRing(rings.narrow, kNarrowRing, HudPictures.narrow_hit_slice, window);
}

void hud_ClearHitDirections() { g_hits = {}; }
