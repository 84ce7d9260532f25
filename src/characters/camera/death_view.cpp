// characters/camera/death_view.cpp
//
// The camera moves from a free place that looks at the body to one behind it that looks at the killer.
#include <algorithm>

#include "characters/camera/views.h"
#include "characters/chase_camera.h"
#include "characters/hull_probes.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "terrain/query.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kWantedDistance = 5 * kFixOne;
constexpr int32_t kCameraRadius = kFixOne / 2;
constexpr int32_t kAboveBody = kFixOne / 2;
constexpr int32_t kSearchStep = 0x1000000;
constexpr int kSearchSteps = 127;  // to either side
constexpr int32_t kMoveTicks = 128;

struct FreeWay {
    FixVec3 direction;
    int32_t length;
};

// Away from the killer, turned by the angle and pressed nearly level.
FixVec3 SearchDirection(FixVec3 to_killer, int32_t angle) {
    const int32_t cos = math_Cos(angle), sin = math_Sin(angle);
    return math_NormalizeFixed({math_MulFixRound(to_killer.y, sin) - math_MulFixRound(to_killer.x, cos),
                                -math_MulFixRound(to_killer.x, sin) - math_MulFixRound(to_killer.y, cos),
                                -to_killer.z});
}

FreeWay FindFreeWay(FixVec3 origin, FixVec3 to_killer) {
    FreeWay best = {to_killer, 0};
    for (int step = 1; step <= kSearchSteps; ++step) {
        for (const int32_t angle : {step * kSearchStep, -step * kSearchStep}) {
            const FixVec3 direction = SearchDirection(to_killer, angle);
            const int32_t length = camera_ProbeBack(kWantedDistance, direction, origin, kCameraRadius);
            if (length > best.length) best = {direction, length};
            if (length >= kWantedDistance) return best;
        }
    }
    return best;
}

// Who outlives the mission is looked at too: on the host towards who hit him last, on purpose. A guest knows of nobody.
FixVec3 KillersPlace(const DCB& body) {
    if (NetGame.is_host) return body.killer ? body.killer->loc.pos : body.loc.pos;
    return body.flags.Has(DcbFlag::kDead) ? ChaseCamera.death_focus : body.loc.pos;
}

}  // namespace

int32_t camera_ProbeBack(int32_t length, FixVec3 direction, FixVec3 origin, int32_t radius) {
    const bool above_ground = !ChaseCamera.target->flags.Has(DcbFlag::kIndoors);  // else he may lie in a cellar
    const std::span<DCB* const> partners = collide_Partners(*ChaseCamera.target);
    int32_t reached = 0;
    for (int step = 1; step < length / kCameraProbeStep; ++step) {
        reached = step * kCameraProbeStep;
        const ProbeSphere sphere = {origin + math_Scale(direction, reached), radius};
        bool touched =
            above_ground && polytrn_GetHeightInterp(sphere.centre.x, sphere.centre.y) + radius > sphere.centre.z;
        FixVec3 pushes = touched ? math_Scale(direction, -kCameraProbeStep) : FixVec3{};
        for (DCB* partner : partners) {
            const std::optional<FixVec3> push = collide_SphereVsHulls(*partner, {&sphere, 1});
            if (push) pushes += *push;
            touched |= push.has_value();
        }
        if (touched) return reached + math_Dot(pushes, direction);
    }
    return partners.empty() ? length : reached;
}

void camera_PlaceDeathView() {
    const DCB& body = *LocalPlayer.dcb;
    const FixVec3 gap = KillersPlace(body) - body.loc.pos;
    const int32_t distance = math_Length(gap);
    const bool killer_is_near = distance < kFixOne;
    const FixVec3 to_killer = killer_is_near ? FixVec3{kFixOne, 0, 0} : math_UnitVector(gap, distance);
    const FixVec3 origin = body.loc.pos + FixVec3{0, 0, kAboveBody};

    const FreeWay way = FindFreeWay(origin, to_killer);
    ChaseCamera.death_from = camera_LookAlong(origin + math_Scale(way.direction, way.length), -way.direction);

    const int32_t behind = camera_ProbeBack(kWantedDistance, -to_killer, origin, kCameraRadius);
    ChaseCamera.death_to =
        killer_is_near ? ChaseCamera.death_from : camera_LookAlong(origin - math_Scale(to_killer, behind), to_killer);
}

Placement camera_DeathView() {
    const int32_t ticks = std::clamp(static_cast<int32_t>(gameTick) - LocalPlayer.death_tick, 0, kMoveTicks);
    const auto between = [share = ticks * (kFixOne / kMoveTicks)](int32_t from, int32_t to) {
        return from + math_MulFixRound(to - from, share);
    };
    const Placement &from = ChaseCamera.death_from, &to = ChaseCamera.death_to;
    return {{between(from.pos.x, to.pos.x), between(from.pos.y, to.pos.y), between(from.pos.z, to.pos.z)},
            between(from.yaw, to.yaw),
            between(from.pitch, to.pitch),
            between(from.roll, to.roll)};
}
