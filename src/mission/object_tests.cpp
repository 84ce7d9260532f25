// mission/object_tests.cpp
#include "mission/object_tests.h"

#include "code/dcb_pool.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "netgame/net_game.h"
#include "session/spectator.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kNearSight = 20 * kFixOne;
constexpr int32_t kHalfView = 0x15555541;  // 30 degrees

// Whether the target is the first, or one of the next so many of its parents.
bool LeadsTo(const DCB* first, const DCB& target, int links) {
    for (; first && links > 0; first = first->parent, --links) {
        if (first == &target) return true;
    }
    return false;
}

int32_t Distance(FixVec3 a, FixVec3 b) {
    const double length = std::hypot(double{1} * a.x - b.x, double{1} * a.y - b.y, double{1} * a.z - b.z);
    return static_cast<int32_t>(std::lround(std::min(length, double{kLongestLength})));
}

bool LineIsClear(DCB& a, DCB& b, int32_t distance) {
    const LineEnd from = {dcb_GetViewPoint(a), &a}, to = {dcb_GetViewPoint(b), &b};
    return distance <= kNearSight ? los_CheckPair(from, to, 0) : los_TraceFrom(from, to, 0);
}

const DCB* LivingPlayer() {
    const DCB* player = mission_LocalPlayer();
    return player && !player->flags.Has(DcbFlag::kDead) ? player : nullptr;
}

}  // namespace

const DCB* mission_LocalPlayer() { return Spectator.on ? nullptr : LocalPlayer.dcb; }

DCB* mission_ThePlayer(FixVec3 place) {
    if ((LocalPlayer.dcb && !Spectator.on) || !NetGame.networked) return LocalPlayer.dcb;
    DCB* nearest = nullptr;
    for (DCB& person : dcb_People()) {
        // Whoever watches is hidden.
        if (!person.flags.Has(DcbFlag::kPlayer) || person.flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden})) continue;
        if (!nearest || Distance(person.loc.pos, place) < Distance(nearest->loc.pos, place)) nearest = &person;
    }
    return nearest;
}

bool mission_IsOn(const DCB& object, const DCB& carrier) { return LeadsTo(object.parent, carrier, 3); }

int32_t mission_Distance(const DCB& a, const DCB& b) { return Distance(a.loc.pos, b.loc.pos); }

bool mission_HasLineTo(DCB& a, DCB& b, int32_t distance) {
    return mission_Distance(a, b) <= distance && LineIsClear(a, b, distance);
}

bool mission_Sees(DCB& a, DCB& b, int32_t distance) {
    // The centres are not turned with their objects, on purpose.
    const FixVec3 from = a.loc.pos + a.sphere_centre, to = b.loc.pos + b.sphere_centre;
    return Distance(from, to) <= distance && math_AngleBetween(math_Bearing(to - from), a.loc.yaw) < kHalfView &&
           LineIsClear(a, b, distance);
}

bool mission_PlayerRides(const DCB& object) { return LivingPlayer() && LeadsTo(LivingPlayer()->parent, object, 2); }

bool mission_SitsIn(const DCB& soldier, const DCB& object) { return LeadsTo(soldier.controlled, object, 2); }

bool mission_PlayerSitsIn(const DCB& object) { return LivingPlayer() && mission_SitsIn(*LivingPlayer(), object); }

bool mission_PlayerDrives(const DCB& object) {
    if (!mission_PlayerSitsIn(object)) return false;
    return LocalPlayer.dcb->ride_state == SeatKind::kController || LocalPlayer.dcb->ride_state == SeatKind::kDriver;
}

bool mission_PlayerMans(const DCB& object) {
    return mission_PlayerSitsIn(object) && LocalPlayer.dcb->ride_state == SeatKind::kGunner;
}
