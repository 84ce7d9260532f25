// characters/computer/orders.cpp
//
// What the mission has told a soldier to do: walk a route, follow the player, or go to an object, and board it if it
// can be boarded. An object's model may lead him there by named points, a set for each of up to eight soldiers: first
// "E1", then "G1" or the post "S1", last "H1".
#include "characters/animation/skeleton.h"
#include "characters/computer/decision.h"
#include "characters/model_points.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "core/math/math_float.h"
#include "mission/events/relations.h"
#include "mission/object_tests.h"
#include "mission/waypoints.h"
#include "weapons/line_of_sight.h"

namespace {

using enum DcbFlag;

constexpr int32_t kKneeHigh = 0x4000;
constexpr int32_t kFollowingDistance = math_Metres(4);
constexpr int32_t kWaitAtTheEnd = 20;  // decisions

constexpr int kApproachSlots = 8;
constexpr int32_t kStayPut = math_Metres(125);       // a radius within which he has always arrived ...
constexpr int32_t kBoardsWithin = math_Metres(100);  // ... but does not board
constexpr int32_t kFacingThePost = 0x3FFFFFC0, kSquareToThePost = 0x2D82D80;  // 90 and 4 degrees

// PersonDcb::approach_step; an arrival adds one.
enum ApproachStep : uint8_t { kNotBegun, kToEntry, kAtEntry, kToPost, kToGate, kAtGate, kToHold, kDone };

// Two troopers who fetch somebody, and their helicopter.
constexpr int32_t kFirstEscort = 12000, kSecondEscort = 12001, kEscortsTransport = 11000;

// Up to a metre of height does not count: a marker lies on the ground, his position is his pelvis.
int32_t WalkingDistance(const DCB& soldier, FixVec3 goal) {
    const FixVec3 way = goal - soldier.loc.pos;
    return math_Length(way.x, way.y, std::max(math_Abs(way.z) - kFixOne, 0));
}

void HeadFor(Decision& decision, FixVec3 goal, int32_t radius, Intent intent = Intent::kObey) {
    decision.Go(intent, goal, WalkingDistance(decision.soldier, goal), radius);
}

void Board(PersonDcb& soldier, const std::optional<Seat>& seat) {
    if (seat) seat_Enter(seat->point, *seat->carrier, soldier);
    if (soldier.controlled) return;
    soldier.flags.Clear(kOnGuard);
    soldier.ride_state = SeatKind::kOnFoot;
}

void FollowThePlayer(Decision& decision) {
    const DCB* player = mission_ThePlayer(decision.soldier.loc.pos);
    if (!player) return;
    const bool fights_him = decision.record.lock_target == player;
    HeadFor(decision, player->loc.pos, std::max(kFollowingDistance, fights_him ? decision.record.close_range : 0));
    if (decision.distance < decision.radius) decision.Stay();
}

// Routes

bool HeadForWaypoint(Decision& decision, Intent intent) {
    const DCB* marker = mission_Waypoint(decision.record.order, decision.record.order_key);
    if (!marker || marker->type_index == 0) return false;
    HeadFor(decision, marker->loc.pos + FixVec3{0, 0, kKneeHigh}, marker->bound_radius, intent);
    return true;
}

void PassWaypoint(Decision& decision, const WaypointGroup& route) {
    PersonDcb& soldier = decision.soldier;
    PlacementRec& record = decision.record;
    event_BitSetWord2(soldier.mission_group, record.order, record.order_key);
    event_BitSetWord(soldier.ssn, record.order, record.order_key);

    const DCB& marker = *mission_Waypoint(record.order, record.order_key);
    if (marker.state_timer != 0) {
        soldier.heading = soldier.aim_yaw = marker.loc.yaw;
        soldier.wait_ticks = math_EaseStep(marker.state_timer, 4);
    }

    decision.Stay();
    if (record.order_key == route.count - 1 && route.flags.Has(WaypointFlag::kEndsAtLast)) {
        soldier.wait_ticks = kWaitAtTheEnd;
        return;
    }
    record.order_key = (record.order_key + 1) % route.count;
    if (marker.state_timer == 0) HeadForWaypoint(decision, Intent::kNextWaypoint);
}

void Patrol(Decision& decision) {
    PlacementRec& record = decision.record;
    const WaypointGroup& route = mission_Route(record.order);
    if (record.order_key < 0 || record.order_key >= route.count) record.order_key = 0;
    if (record.order <= 0 || record.order >= kFirstObjectOrder || !HeadForWaypoint(decision, Intent::kObey)) {
        record.patrol = 0;
        return;
    }
    decision.walks_in = record.order_key == route.count - 1 && route.flags.Has(WaypointFlag::kEndsAtLast);
    if (decision.distance <= decision.radius) PassWaypoint(decision, route);
}

// Objects

std::string PointName(char letter, int slot) { return {letter, static_cast<char>('0' + slot)}; }

bool HoldsSlotAt(const PersonDcb& other, const DCB& object, const PlacementRec& own) {
    const PlacementRec* record = other.placement_rec;
    if (!record || soldier_IsDead(other)) return false;
    const bool same_errand =
        record->order_key == own.order_key && (record->order == kOrderFollow || own.order != kOrderFollow);
    return same_errand || other.parent == &object;
}

uint8_t FreeSlotAt(const DCB& object, const Decision& decision) {
    int slots = kApproachSlots;
    while (slots > 0 && model_FindPoint(object, PointName('E', slots)) == 0) --slots;
    if (slots < 2) return 1;

    uint32_t taken = 0;
    for (const PersonDcb& other : dcb_People()) {
        if (&other != &decision.soldier && other.exit_slot < 32 && HoldsSlotAt(other, object, decision.record)) {
            taken |= 1u << other.exit_slot;
        }
    }
    for (uint8_t slot = 1; slot <= slots; ++slot) {
        if (!(taken >> slot & 1)) return slot;
    }
    return 1;
}

DCB* FindOrdersObject(Decision& decision) {
    PlacementRec& record = decision.record;
    if (!record.order_obj || record.order_obj->ssn != record.order_key) {
        record.order_obj = dcb_FindByKey(record.order_key);
        if (record.order_obj) decision.soldier.exit_slot = FreeSlotAt(*record.order_obj, decision);
    }
    return record.order_obj && record.order_obj->def ? record.order_obj : nullptr;
}

void MakeForASeat(Decision& decision, DCB& vehicle) {
    PersonDcb& soldier = decision.soldier;
    if (seat_CanEnter(vehicle, &soldier)) {
        if (const auto seat = seat_FindFree(&soldier, vehicle))
            decision.goal = seat_MountMatrix(*seat->carrier, seat->point);
        // When its hull keeps him from the seat, he gets in from where he is.
        if (soldier.bumped == kWayFree) decision.radius = math_Metres(2);
    } else if (vehicle.flags.Has(kDead) && mission_SitsIn(soldier, vehicle)) {
        soldier_Perish(soldier, vehicle.killer);
    } else {
        decision.goal = soldier.loc.pos;
        decision.radius = kStayPut;
    }
}

struct Approach {
    Decision& decision;
    PersonDcb& soldier;
    DCB& object;

    std::optional<Placement> Point(char letter) const {
        return model_FindNode(object, PointName(letter, soldier.exit_slot));
    }
    void Step(ApproachStep step, FixVec3 goal, int32_t radius) const {
        soldier.approach_step = step;
        decision.goal = goal;
        decision.radius = radius;
    }
};

void MakeForTheEntry(const Approach& approach) {
    const auto& [decision, soldier, object] = approach;
    const std::optional<Placement> entry = approach.Point('E');
    if (!entry) return;
    approach.Step(kToEntry, entry->pos, 0xE000);
    decision.action = kAnimStop;

    const FixVec3 outwards = soldier.loc.pos - object.loc.pos;
    const int32_t clear = object.bound_radius + kFixOne;
    if (math_FlatLength(outwards) >= clear) return;
    if (los_CheckPair({soldier.loc.pos, &soldier}, {entry->pos, &soldier}, kKneeHigh)) return;

    // The object itself is in the way: he goes round it, to a point that moves on as he comes.
    const int32_t yaw = math_Bearing(outwards);
    approach.Step(kToEntry, object.loc.pos + math_AlongYaw(yaw, clear) + math_AlongYaw(yaw - kQuarterTurn, clear / 2),
                  0);
}

void TakeThePost(const Approach& approach, const Placement& post) {
    PersonDcb& soldier = approach.soldier;
    soldier.heading = post.yaw;
    approach.Step(kToPost, soldier.loc.pos, 0x16000);
    const int32_t askew = math_AngleBetween(soldier_BodyYaw(soldier), post.yaw);
    if (askew >= kFacingThePost) return;

    // He takes it anew with every decision, which must not cut an attack short.
    if (approach.decision.Knows(kAnimGuard)) {
        approach.decision.action = kAnimGuard;
        if (!soldier.flags.Has(kOnGuard)) soldier.anim_request = kAnimGuard;
    }
    soldier.flags.Set(kOnGuard);
    soldier.goal_point = post.pos;
    soldier.attached_to = &soldier;
    if (askew >= kSquareToThePost) return;

    soldier.loc.pos = approach.decision.goal = {post.pos.x, post.pos.y, std::max(post.pos.z, soldier.loc.pos.z)};
    soldier.attached_to = nullptr;
}

void MakeForGateOrPost(const Approach& approach) {
    const auto& [decision, soldier, object] = approach;
    const bool at_entry = soldier.approach_step == kAtEntry;
    if (const std::optional<Placement> gate = approach.Point('G')) {
        if (at_entry) decision.action = kAnimStop;
        return approach.Step(kToGate, gate->pos, kFixOne);
    }

    const std::optional<Placement> post = approach.Point('S');
    if (!post) return;
    decision.action = kAnimStop;
    if (soldier.approach_step == kToGate) return TakeThePost(approach, *post);

    approach.Step(kToPost, post->pos, 0x19000);
    if (const std::optional<Placement> entry = at_entry ? approach.Point('E') : std::nullopt) {
        math_Ease(soldier.loc.pos.x, entry->pos.x, 3);
        math_Ease(soldier.loc.pos.y, entry->pos.y, 3);
    }
}

void FollowApproachPoints(const Approach& approach) {
    const uint8_t step = approach.soldier.approach_step;
    if (step < kAtEntry) {
        MakeForTheEntry(approach);
    } else if (step < kAtGate) {
        MakeForGateOrPost(approach);
    } else if (step >= kDone) {
        approach.Step(kToHold, approach.soldier.loc.pos, kFixOne);  // where he arrives at once, again and again
    } else if (const std::optional<Placement> hold = approach.Point('H')) {
        approach.Step(kToHold, hold->pos, kFixOne);
    }
}

void ChoosePointAt(Decision& decision, DCB& object) {
    decision.goal = object.loc.pos;
    decision.radius = object.bound_radius + kFixOne;
    if (object.def->type != ItemType::kVehicle && object.def->type != ItemType::kObject) return;

    if (object.def->attrib.Has(ItemAttrib::kPlayerControl)) {
        MakeForASeat(decision, object);
    } else if (const std::optional<Placement> gun = model_FindNode(object, "UseGun")) {
        decision.goal = gun->pos;
        decision.radius = math_Metres(object.holder ? 3 : 1);
    } else {
        FollowApproachPoints({decision, decision.soldier, object});
    }
}

// The escorts come up to their helicopter from its right, keeping low, and then each goes to his own door.

int32_t EscortsDistance(const Decision& decision) {
    const FixVec3 way = decision.goal - decision.soldier.loc.pos;
    return math_Length(way.x, way.y, way.z >> 3);
}

bool ComeUpFromTheRight(Decision& decision, const DCB& transport) {
    if (decision.distance <= math_Metres(4)) return false;
    const bool far = decision.distance > math_Metres(8);
    decision.goal += math_AlongYaw(transport.loc.yaw - kQuarterTurn, math_Metres(far ? 4 : 2));
    if (far) decision.goal.z -= math_Metres(2.5);
    return true;
}

void EscortAsTheFirst(Decision& decision, DCB& object) {
    decision.radius = math_Metres(1.25);
    if (object.ssn != kEscortsTransport) {
        decision.goal = math_VecFromD3DMatrixPos(anim_ComputeBodyPoints(object).head);
        decision.distance = EscortsDistance(decision);
        decision.radius = math_Metres(0.375);
    } else if (!ComeUpFromTheRight(decision, object)) {
        decision.goal +=
            math_AlongYaw(object.loc.yaw + kQuarterTurn, math_Metres(0.75)) - FixVec3{0, 0, math_Metres(1.75)};
        decision.distance = EscortsDistance(decision);
    }
}

void EscortAsTheSecond(Decision& decision, const DCB& object) {
    constexpr int32_t kToTheNose = math_Metres(1.875);
    decision.radius = kFixOne;
    if (object.ssn == kEscortsTransport && !ComeUpFromTheRight(decision, object)) {
        decision.goal.z -= math_Metres(1.5);
        if (decision.distance < kToTheNose) {
            decision.goal += math_AlongYaw(object.loc.yaw, kToTheNose);
            decision.distance = EscortsDistance(decision);
            decision.radius = math_Metres(1.625);
        }
    }
    if (decision.distance < decision.radius) decision.soldier.heading = object.loc.yaw;
}

void Arrive(Decision& decision, DCB& object) {
    PersonDcb& soldier = decision.soldier;
    decision.Stay();
    if (soldier.approach_step != kNotBegun) ++soldier.approach_step;

    const bool has_seats = object.def->attrib.HasAny({ItemAttrib::kEWeap, ItemAttrib::kPlayerControl});
    if (has_seats && !soldier.controlled && decision.radius < kBoardsWithin)
        Board(soldier, seat_FindFree(&soldier, object));
}

void GoToTheObject(Decision& decision) {
    DCB* object = FindOrdersObject(decision);
    if (!object) return;
    ChoosePointAt(decision, *object);
    HeadFor(decision, decision.goal, decision.radius);
    decision.walks_in = true;

    if (decision.soldier.ssn == kFirstEscort) EscortAsTheFirst(decision, *object);
    if (decision.soldier.ssn == kSecondEscort) EscortAsTheSecond(decision, *object);
    if (decision.distance < decision.radius) Arrive(decision, *object);
}

}  // namespace

void trooper_TakeBetterSeat(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (!soldier_IsRiding(soldier) || !decision.record.order_obj) return;
    std::optional<Seat> seat = seat_FindFree(&soldier, *decision.record.order_obj);
    if (seat && seat->kind == soldier.ride_state) seat.reset();
    Board(soldier, seat);
}

void trooper_FollowOrders(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    const int32_t order = decision.record.order;
    if (order == kOrderHoldGround) return;
    soldier.flags.Clear({kNoWatchDirection, kIgnoresEnemies});

    if (order == kOrderFollowPlayer) {
        FollowThePlayer(decision);
    } else if (order >= kFirstObjectOrder && order <= kOrderFollow) {
        GoToTheObject(decision);
    } else if (decision.record.patrol != 0 && soldier.wait_ticks == 0) {
        Patrol(decision);
    } else {
        soldier.approach_step = kNotBegun;
    }
}
