// audio/world/listener.cpp
#include "audio/world/listener.h"

#include "audio/sets/bank.h"
#include "characters/chase_camera.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kLongestStep = 105703;  // more in a tick is a cut, not a movement
constexpr int32_t kHalfMetre = kFixOne / 2;
constexpr int32_t kSourceLift = kFixOne / 8;
constexpr int32_t kMostPenalty = 10 * kFixOne, kWallPenalty = 5 * kFixOne;

FixVec3 g_measured_at = {};
uint32_t g_measured_tick = 0;

void MeasureMovement(FixVec3 position) {
    const int32_t ticks = static_cast<int32_t>(gameTick - g_measured_tick);
    if (ticks == 0) return;
    const FixVec3 way = position - g_measured_at, step = {way.x / ticks, way.y / ticks, way.z / ticks};
    const bool jumped = ticks < 0 || !math_WithinBox(step, kLongestStep);
    sfx_ListenerMovement = jumped ? FixVec3{} : step;
    g_measured_at = position;
    g_measured_tick = gameTick;
}

// The house that he stands in is all round him, but its doors and walls have their places.
bool IsWithListener(const DCB* source) {
    const DCB* own = LocalPlayer.dcb;
    if (!source || !own) return false;
    return source == own || (own->controlled && (source == own->controlled || source == own->parent));
}

}  // namespace

void sfx_SetListener(const Placement& camera) {
    MeasureMovement(camera.pos);
    sfx_Listener = camera;
    sndtrig_UnderWater = env_IsUnderWater(camera.pos.z);
}

bool sfx_IsAtListener(FixVec3 position) {
    const FixVec3 way = position - sfx_Listener.pos;
    return math_Abs(way.x) <= kHalfMetre && math_Abs(way.y) <= kHalfMetre;
}

uint8_t sfx_PanOf(FixVec3 position, const DCB* source) {
    if (sfx_IsAtListener(position) || IsWithListener(source)) return 0;
    return static_cast<uint8_t>((math_Bearing(position - sfx_Listener.pos) - sfx_Listener.yaw + 0x800000) >> 24);
}

std::optional<int32_t> sfx_DistanceWithin(FixVec3 position, int32_t range) {
    const FixVec3 way = position - sfx_Listener.pos;
    if (!math_WithinSphere(way, range * kFixOne)) return std::nullopt;
    return math_Length(way);
}

int32_t sfx_OcclusionPenalty(FixVec3 position, const DCB* source, int32_t distance) {
    const LineEnd ear = {sfx_Listener.pos, ChaseCamera.target}, sound = {position + FixVec3{0, 0, kSourceLift}, source};
    int32_t penalty = std::min(distance / 8, kMostPenalty);
    for (const int32_t drop : {0, -kHalfMetre}) {
        if (!los_CheckPair(sound, ear, drop)) penalty = 2 * penalty + kWallPenalty;
    }
    return std::min(distance, kLongestLength - penalty) + penalty;
}
