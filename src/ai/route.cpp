// ai/route.cpp
#include "ai/route.h"

#include "ai/ai_record.h"
#include "ai/states.h"
#include "code/dcb_pool.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "mission/events/relations.h"
#include "mission/placement_rec.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "terrain/sky/env_def.h"
#include "weapons/hull_traces.h"

namespace {

constexpr int32_t kProbeAbove = kFixOne;
constexpr int32_t kProbeBelow = 47 * kFixOne;

// A vehicle that was left alone: after so many ticks it minds who is near, begins to hop, and blows up.
constexpr int32_t kAloneAfter = 32;
constexpr int32_t kHopsAfter = 3410;
constexpr int32_t kBlowsUpAfter = 3720;
constexpr int32_t kHop = 0x400;
constexpr int32_t kCompanyReach = 12 * kFixOne;

// The larger of the level distances, and next to nothing for the rest, on purpose.
int32_t RoughDistance(FixVec3 way) {
    const auto [less, more] = std::minmax({math_Abs(way.x), math_Abs(way.y)});
    return more + ((less + math_Abs(way.z)) * 5 >> 16);
}

// False when the route stops here.
bool PassWaypoint(const DCB& vehicle, AiRecord& ai) {
    AiTarget& target = ai.target;
    ai.turn_scale = target.arrival_radius;
    ai.turn_step = 0;
    event_BitSetWord2(vehicle.mission_group, target.group, target.member);
    event_BitSetWord(vehicle.ssn, target.group, target.member);

    const WaypointGroup& route = mission_Route(target.group);
    if (++target.member < route.count) return true;
    const bool stops = route.flags.Has(WaypointFlag::kEndsAtLast);
    target.member = stops ? route.count - 1 : 0;
    if (stops) target.kind = GoalKind::kNone;
    return !stops;
}

FixVec3 PlaceOf(const AiTarget& target) {
    return target.kind != GoalKind::kPoint && target.marker ? target.marker->loc.pos : target.point;
}

// Heads for the waypoint at that speed, or at half of it when it would be there before its next look. False, and it
// holds its place, when there is no waypoint.
bool Steer(DCB& vehicle, AiRecord& ai, int32_t speed, bool slows_down) {
    const AiTarget& target = ai.target;
    if (!ai_TargetHeading(vehicle, ai.target) ||
        (target.distance < target.arrival_radius && !PassWaypoint(vehicle, ai))) {
        ai.goal = vehicle.loc;
        ai.ai_speed = 0;
        return false;
    }
    const bool fights = ai.state == AiState::kGroundCombat || ai.state == AiState::kHeloCombat;
    const int32_t stride = speed * (fights ? kCalmThinkTicks : ai.think_interval);
    ai.ai_speed = slows_down && target.distance - target.arrival_radius < stride ? speed >> 1 : speed;
    ai.goal = {{PlaceOf(target).x, PlaceOf(target).y, ai.goal.pos.z}, target.heading};
    return true;
}

int32_t RouteAltitude(const DCB& vehicle, const AiRecord& ai, int32_t altitude) {
    if (ai.use_waypoint_z != 0) return std::max(PlaceOf(ai.target).z, ai_GroundHeight(vehicle, kNearGround));
    const int32_t ground = ai_GroundHeight(vehicle, kWideGround);
    return std::max(altitude + (ai.def->subtype == AiSubtype::kPlane ? 0 : ground), ground + ai.def->min_agl);
}

HullTrace Probe(const DCB& object, FixVec3 from) {
    return objhull_SegmentTest(from + FixVec3{0, 0, kProbeAbove}, object, from - FixVec3{0, 0, kProbeBelow});
}

// A mean that leans towards the highest point, so that an aircraft rises before a hill.
int32_t HeightAround(const DCB& object, FixVec3 from, int32_t radius, int32_t below) {
    int64_t sum = 2 * int64_t{below};
    int32_t highest = std::max(below, 0);
    for (const auto& [dx, dy] : {std::pair(0, radius), {0, -radius}, {radius, 0}, {-radius, 0}}) {
        const int32_t height = Probe(object, from + FixVec3{dx, dy, 0}).point.z;
        sum += height;
        highest = std::max(highest, height);
    }
    return std::max(static_cast<int32_t>((sum + 4 * int64_t{highest}) / 10), below);
}

bool HasCompany(const DCB& vehicle) {
    for (const DCB& person : dcb_People()) {
        if (person.flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead})) continue;
        const int32_t reach = person.bound_radius + kCompanyReach + vehicle.bound_radius;
        const FixVec3 way = person.loc.pos - vehicle.loc.pos;
        if (math_WithinBox(way, reach) && math_Length(way) <= reach) return true;
    }
    return false;
}

// Never while what it stood on is destroyed: it could not come back.
bool IsAwayFromStart(const DCB& vehicle) {
    const DCB* base = vehicle.start_parent;
    if (base && base->flags.Has(DcbFlag::kDead)) return false;
    const Placement start = base ? dcb_LocalToWorld(vehicle.start_loc, base->loc) : vehicle.start_loc;
    return math_Length(vehicle.loc.pos - start.pos) > kCompanyReach;
}

}  // namespace

bool ai_TargetHeading(const DCB& object, AiTarget& target) {
    if (target.kind == GoalKind::kOther) return true;
    if (target.kind == GoalKind::kWaypoint) {
        target.marker = target.group != 0 ? mission_Waypoint(target.group, target.member) : nullptr;
        if (!target.marker) return false;
        target.arrival_radius = target.marker->bound_radius;
        target.waypoint_yaw = target.marker->loc.yaw;
    } else if (target.kind == GoalKind::kPoint) {
        target.arrival_radius = target.point_radius;
        target.waypoint_yaw = 0;
    } else {
        return false;
    }
    const FixVec3 way = PlaceOf(target) - object.loc.pos;
    target.distance = RoughDistance(way);
    target.heading = math_Bearing(way);
    return true;
}

void ai_FollowWaypoint(DCB& object, AiRecord& ai) {
    Steer(object, ai, ai.state == AiState::kGroundFollowWp ? ai.patrol_speed : ai.cruise_speed, true);
}

void ai_FlyRoute(DCB& object, AiRecord& ai) {
    const AiDef& def = *ai.def;
    const bool patrols = ai.state == AiState::kHeloFollowWp;
    if (!Steer(object, ai, patrols ? ai.patrol_speed : ai.cruise_speed, !def.maintain_speed)) return;
    ai.goal.pos.z = RouteAltitude(object, ai, patrols ? def.patrol_altitude : def.combat_altitude);
    ai.climb_rate = patrols ? def.patrol_climb : def.combat_climb;
}

int32_t ai_NearestGroupPoint(int group, const DCB& object) {
    if (!object.placement_rec || group > kOrderFollow) return 0;
    if (group >= kFirstObjectOrder) return object.placement_rec->order_key;

    int32_t nearest = 0;
    int64_t least = INT64_MAX;
    for (int32_t point = 0; point < mission_Route(group).count; ++point) {
        const DCB* marker = mission_Waypoint(group, point);
        if (!marker) continue;
        const FixVec3 way = marker->loc.pos - object.loc.pos;
        const int64_t x = way.x >> 16, y = way.y >> 16, z = way.z >> 16;
        if (x * x + y * y + z * z > least) continue;
        least = x * x + y * y + z * z;
        nearest = point;
    }
    return nearest;
}

int32_t ai_GroundHeight(const DCB& object, int32_t radius) { return ai_GroundHeightAt(object.loc.pos, object, radius); }

int32_t ai_GroundHeightAt(FixVec3 place, const DCB& object, int32_t radius) {
    const int32_t below = Probe(object, place).point.z;
    int32_t height = radius != 0 ? HeightAround(object, place, radius, below) : below;
    if (object.holder) height = env_AboveWater(height);
    if (!object.ai) return height;

    const bool wrecked = (object.flags.Has(DcbFlag::kDead) || object.hit_points <= 0) && object.graphicx;
    return height + (wrecked ? object.ai->husk_ground_offset : object.ai->ground_offset);
}

DCB* ai_SupportAt(FixVec3 place, const DCB& object) { return Probe(object, place).object; }

void aiveh_AbandonCheck(DCB& vehicle) {
    if (vehicle.respawn_count == 1 || ServerSettings.unlimited_vehicles == 0) return;  // it would be lost for good
    if (++vehicle.state_timer % kCalmThinkTicks != 0 || !NetGame.is_host) return;
    if (vehicle.state_timer > kAloneAfter && HasCompany(vehicle)) vehicle.state_timer = 0;
    if (vehicle.state_timer <= kHopsAfter || !IsAwayFromStart(vehicle)) return;

    if (vehicle.state_timer > kBlowsUpAfter) {
        vehicle.hit_points = 0;
        vehicle.killer = nullptr;
    } else {
        vehicle.vel.z += kHop;
    }
}
