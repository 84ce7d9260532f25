// effects/wash.cpp
#include "effects/wash.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/math/geometry.h"
#include "core/random.h"
#include "effects/effect_instance.h"
#include "effects/ripples.h"
#include "effects/stock_effects.h"
#include "render/view.h"
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr WashHandle kHandleMark = 0x8000;
constexpr int32_t kLeastStrength = kFixOne / 8;  // less only sprays
constexpr int32_t kFarthestSpray = 544 * kFixOne, kFullSprayWithin = 32 * kFixOne;
constexpr int32_t kSprayHeight = kFixOne * 7 / 4;
constexpr uint32_t kNeglectedAfter = 15, kMostTicksAtOnce = 5, kTicksPerRipple = 8;
constexpr int32_t kSprayFade = 64;  // in a tick
constexpr int32_t kRayTurn = math_Degrees(100);

// What it blows up, and the effect of each.
enum Ground { kWater, kGrass, kSnow, kSand, kOtherGround };
constexpr StockEffectName kSprayEffects[] = {"Effect_RwWater", "Effect_RwGrass", "Effect_RwSnow", "Effect_RwSand",
                                             "Effect_RwDust"};

struct Spray {
    EffectInstance* instance = nullptr;
    uint32_t last_tick = 0;  // in which it got a particle
};
constexpr uint32_t kSprayKept = 5 * kTicksPerSecond;

struct WashZone {
    std::optional<uint16_t> id;  // nothing = free
    uint32_t last_update = 0, last_move = 0;
    int32_t spray_radius = 0, falloff_radius = 0;
    int32_t strength = 0;
    int32_t spray_base = kFixOne;
    int32_t height = 0;
    FixMatrix matrix = {};
    int32_t intensity = 0;
    std::array<Spray, std::size(kSprayEffects)> sprays;  // over a road's edge two grounds take turns

    FixVec3 Centre() const { return math_MatPosition(matrix); }
    FixVec3 Down() const { return mtx_TransformFixed(matrix, {0, 0, -kFixOne}); }
    bool Blows() const { return id && strength >= kLeastStrength; }
    bool BlowsAt(FixVec3 position) const {
        return Blows() && math_WithinBox(position - Centre(), height + falloff_radius);
    }
};

std::array<WashZone, 127> g_zones;
size_t g_count = 0;               // those after it have never been used
WashHandle g_spraying = kNoWash;  // while it places a particle

std::span<WashZone> Zones() { return std::span(g_zones).first(g_count); }

WashHandle HandleOf(const WashZone& zone) { return static_cast<WashHandle>(kHandleMark | (&zone - g_zones.data())); }

WashZone* ZoneOf(WashHandle handle) {
    const size_t index = handle ^ kHandleMark;
    return index < g_count ? &g_zones[index] : nullptr;
}

void StopSpray(Spray& spray) { ptl_InstanceStop(std::exchange(spray.instance, nullptr)); }

void Release(WashZone& zone) {
    std::ranges::for_each(zone.sprays, StopSpray);
    zone = {};
}

int32_t GroundAt(FixVec3 point) { return std::max(polytrn_GetHeight(point.x, point.y), EnvDef.water_level); }

bool IsOverWater(FixVec3 point) { return polytrn_GetHeight(point.x, point.y) < EnvDef.water_level; }

std::optional<WashForce> ForceOf(const WashZone& zone, FixVec3 position) {
    const FixVec3 away = position - zone.Centre(), down = zone.Down();
    const FixVec3 outwards = away - math_Scale(down, math_Dot(away, down));
    const int32_t distance = math_FlatLength(outwards);
    if (distance >= zone.falloff_radius) return std::nullopt;
    return WashForce{kFixOne - math_DivFix(distance, zone.falloff_radius), math_NormalizeFixed(outwards)};
}

Ground GroundUnder(FixVec3 point) {
    if (IsOverWater(point)) return kWater;
    switch (polytrn_GetTileAttr(point.x, point.y)) {
        case SurfaceKind::kGrass: return kGrass;
        case SurfaceKind::kSnow: return kSnow;
        case SurfaceKind::kSand: return kSand;
        default: return kOtherGround;
    }
}

void SprayAt(WashZone& zone, FixVec3 point) {
    const Ground ground = GroundUnder(point);
    Spray& spray = zone.sprays[ground];
    spray.last_tick = gameTick;
    if (!spray.instance) {
        spray.instance = ptl_SpawnEffect({.number = ptl_StockEffect(kSprayEffects[ground]),
                                          .position = point,
                                          .emits = false,
                                          .free_hook = ptl_ClearKeeper,
                                          .hook_argument = &spray.instance});
    }
    g_spraying = HandleOf(zone);
    ptl_EmitAt(spray.instance, point);
    g_spraying = kNoWash;
}

// From somewhere under the rotor straight down, a metre at a time.
void CastRay(WashZone& zone, int32_t angle) {
    const int32_t radius = math_MulFix(math_Rand16A(), zone.spray_radius - 6 * kFixOne) + 5 * kFixOne;
    const int32_t steps = (zone.height / 2 + math_MulFix(math_Rand16A(), zone.height / 2)) >> 16;
    const FixVec3 down = zone.Down();
    FixVec3 point = math_TransformPoint(zone.matrix, math_AlongYaw(angle, radius));
    for (int step = 0; step < steps; ++step, point += down) {
        const FixVec3 next = point + down;
        if (next.z < GroundAt(next)) return SprayAt(zone, {point.x, point.y, next.z + kSprayHeight});
    }
}

// It rises at once and dies away slowly.
int32_t SprayRate(WashZone& zone, int32_t distance, int32_t ticks) {
    // A strength above the base counts whole, on purpose.
    const int32_t wanted = zone.spray_base < zone.strength ? zone.strength : zone.spray_base - zone.strength;
    const int32_t rate = wanted - (std::max(distance - kFullSprayWithin, 0) >> 9);
    if ((rate >= zone.intensity && zone.spray_base != 0) || IsOverWater(zone.Centre())) return zone.intensity = rate;
    return std::exchange(zone.intensity, std::max(zone.intensity - kSprayFade * ticks, 0));
}

void RaiseRipple(const WashZone& zone) {
    const int32_t above = zone.Centre().z - EnvDef.water_level;
    const int32_t opacity = std::min({kFixOne - math_DivFix(above, zone.height), zone.strength, kFixOne});
    const FixVec3 down = zone.Down();
    if (opacity <= 0 || down.z >= 0) return;
    const FixVec3 point = zone.Centre() + math_Scale(down, math_DivFix(above, -down.z));
    ripple_Add(point.x, point.y, math_FixToFloat(opacity));
}

void Update(WashZone& zone) {
    if (gameTick - zone.last_move > kNeglectedAfter) zone.strength /= 2;
    const uint32_t elapsed = gameTick - std::exchange(zone.last_update, gameTick);
    const int32_t ticks = std::min(elapsed, kMostTicksAtOnce);
    const FixVec3 away = zone.Centre() - SceneCamera.position;
    const int64_t distance =
        int64_t{std::max(math_Abs(away.x), math_Abs(away.y))} + std::min(math_Abs(away.x), math_Abs(away.y)) / 2;
    if (ticks == 0 || distance > kFarthestSpray) return;

    const int32_t rate = SprayRate(zone, static_cast<int32_t>(distance), ticks);
    const int32_t rays = ticks * (rate + math_Rand16A() % 0x8000) >> 15;
    const int32_t first_angle = ((gameTick << 16) + math_Rand16A()) << 12;
    for (int32_t ray = 0; ray < rays; ++ray) CastRay(zone, first_angle + ray * kRayTurn);
    if (gameTick % kTicksPerRipple == 0 && IsOverWater(zone.Centre())) RaiseRipple(zone);
}

}  // namespace

void wash_Reset() {
    std::ranges::for_each(Zones(), Release);
    g_count = 0;
}

void wash_Update() {
    for (WashZone& zone : Zones()) {
        if (zone.id && zone.strength != 0) Update(zone);
        for (Spray& spray : zone.sprays) {
            if (spray.instance && gameTick - spray.last_tick > kSprayKept) StopSpray(spray);
        }
    }
}

WashHandle wash_Alloc(int32_t radius, uint16_t id, int32_t spray_radius, int32_t strength) {
    const auto zone = std::ranges::find_if(g_zones, [](const WashZone& each) { return !each.id; });
    if (zone == g_zones.end()) return kNoWash;
    *zone = {id, gameTick, gameTick, spray_radius, 3 * radius, strength};
    g_count = std::max<size_t>(g_count, zone - g_zones.begin() + 1);
    return HandleOf(*zone);
}

void wash_SetTransform(const FixMatrix& matrix, int32_t height, WashHandle handle, uint16_t id, int32_t strength,
                       int32_t spray_base) {
    WashZone* zone = ZoneOf(handle);
    if (!zone || zone->id != id) return;
    zone->last_move = gameTick;
    zone->matrix = matrix;
    zone->height = height;
    zone->strength = strength;
    zone->spray_base = spray_base;
}

void wash_Free(WashHandle handle, uint16_t id) {
    if (WashZone* zone = ZoneOf(handle); zone && zone->id == id) Release(*zone);
}

// Height counts half.
std::optional<FixVec3> wash_FindNearest(FixVec3 position, int32_t range) {
    std::optional<FixVec3> nearest;
    for (const WashZone& zone : Zones()) {
        const FixVec3 away = zone.Centre() - position;
        if (!zone.Blows() || away.z < 0 || away.z / 2 > math_MulFix(zone.strength, range)) continue;
        const int32_t distance = math_Length(away.x, away.y, away.z / 2);
        if (distance >= range) continue;
        range = distance;
        nearest = zone.Centre();
    }
    return nearest;
}

std::optional<WashForce> wash_PointForce(FixVec3 position) {
    for (const WashZone& zone : Zones()) {
        if (!zone.BlowsAt(position)) continue;
        if (const std::optional<WashForce> force = ForceOf(zone, position)) return force;
    }
    return std::nullopt;
}

WashHandle wash_FoliagePush(FixVec3 position) {
    if (g_spraying != kNoWash) return g_spraying;
    WashHandle nearest = kNoWash;
    int32_t least = INT32_MAX;
    for (const WashZone& zone : Zones()) {
        const int32_t distance = zone.BlowsAt(position) ? math_Distance(zone.Centre(), position) : INT32_MAX;
        if (distance >= std::min(least, zone.falloff_radius)) continue;
        least = distance;
        nearest = HandleOf(zone);
    }
    return nearest;
}

FixVec3 wash_ParticlePush(WashHandle handle, FixVec3 position, FixVec3 velocity) {
    const WashZone* zone = ZoneOf(handle);
    if (!zone || !zone->id) return velocity;
    if (const std::optional<WashForce> force = ForceOf(*zone, position))
        velocity += math_Scale(force->direction, math_MulFix(force->falloff, zone->strength) / 4);
    if (position.z < GroundAt(position) + kSprayHeight) velocity.z = std::max(velocity.z, 0);
    return velocity;
}
