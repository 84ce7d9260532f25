// code/objects/state_changes.cpp
//
// The numbered changes of an object's behaviour, of code/objects/mission_actions.h. Three tables hold them, by
// what they change.
#include <algorithm>

#include "ai/ai_record.h"
#include "ai/messages.h"
#include "ai/targets.h"
#include "characters/model_points.h"
#include "characters/soldier.h"
#include "code/items/itemdef.h"
#include "code/objects/mission_actions.h"
#include "code/objects/search.h"
#include "core/math/math.h"
#include "mission/groups.h"
#include "mission/placement_rec.h"
#include "session/session.h"
#include "vehicles/body/emitters.h"
#include "vehicles/crew.h"

namespace {

using Change = const StateChange&;

template <class Subject>
struct Rule {
    int32_t kind;
    void (*apply)(Subject& subject, Change change);
};

struct AlertKind {
    int32_t kind;
    uint8_t alert;
};
constexpr AlertKind kAlertKinds[] = {
    {kStateAlertRed, kAlertRed}, {kStateAlertGreen, kAlertGreen}, {kStateAlertYellow, kAlertYellow}};

template <PlacementFlag kFlag>
void SetRecordFlag(PlacementRec& record, Change change) {
    record.flags.SetIf(change.value != 0, kFlag);
}

// The bits that no rule reads have no names.
template <int kBit>
constexpr auto SetRecordBit = SetRecordFlag<static_cast<PlacementFlag>(1u << kBit)>;

void SetCoward(PlacementRec& record, Change change) {
    SetRecordBit<17>(record, {});  // cleared for any value, on purpose
    record.flags.SetIf(change.value != 0, PlacementFlag::kCoward);
}

void SetAccuracy(PlacementRec& record, Change change) {
    if (change.value != 0) record.aim_error = placement_AimError(change.value);
}

void SetRanges(PlacementRec& record, Change change) {
    record.close_range = change.value << 16;
    record.sight_range = change.second << 16;
}

constexpr Rule<PlacementRec> kRecordRules[] = {
    {kStateAiValue, [](PlacementRec& r, Change c) { r.ai_values[0] = c.value; }},
    {3, SetRecordBit<13>},
    {4, SetRecordBit<16>},
    {kStateHeading, [](PlacementRec& r, Change c) { r.heading = c.value * 65536 / 360; }},
    {kStateAccuracy, SetAccuracy},
    {kStateSkill, [](PlacementRec& r, Change c) { r.skill[0] = c.value * kFixOne / 100; }},
    {kStateRespawnTime, [](PlacementRec& r, Change c) { r.respawn_time = c.value * kTicksPerSecond; }},
    {kStateSpareTime, [](PlacementRec& r, Change c) { r.spare_time = c.value * kTicksPerSecond; }},
    {kStateFurtherTime, [](PlacementRec& r, Change c) { r.further_time = c.value * kTicksPerSecond; }},
    {kStateAngle, [](PlacementRec& r, Change c) { r.angle = c.value * 256 / 360; }},
    {14, SetRecordBit<8>},
    {kStateBlind, SetRecordFlag<PlacementFlag::kBlind>},
    {kStateHostileToAll, SetRecordFlag<PlacementFlag::kHostileToAll>},
    {kStateMayClimb, SetRecordFlag<PlacementFlag::kMayClimb>},
    {18, SetRecordBit<11>},
    {19, SetRecordBit<21>},
    {20, SetRecordBit<15>},
    {kStateCoward, SetCoward},
    {24, SetRecordBit<19>},
    {25, SetRecordBit<20>},
    {kStateFireRange, [](PlacementRec& r, Change c) { r.fire_range = c.value << 16; }},
    {kStateCloseAndSightRange, SetRanges},
};

template <AiMessageKind kMessage>
void Tell(AiRecord& ai, Change change) {
    ai_PostMessage(ai, {kMessage, change.value});
}

// The value names the attachment, the second the direction, the third the seconds for all the way (16.16).
void MoveAttachment(AiRecord& ai, Change change) {
    constexpr double kSecondsPerTick = 0.016;
    if (change.value < 1 || change.value > std::ssize(ai.attachments) || change.second < -1 || change.second > 1)
        return;
    AiAttachment& attachment = ai.attachments[change.value - 1];
    attachment.direction = change.second;
    attachment.rate =
        change.third == 0 ? kFixOne : std::max(math_FloatToFix(kSecondsPerTick / (change.third / 65536.0)), 1);
}

constexpr Rule<AiRecord> kAiRules[] = {
    {kStateDriveSkill, Tell<AiMessageKind::kSetDriveSkill>},
    {kStateAimSkill, Tell<AiMessageKind::kSetAimSkill>},
    {kStateAiOrder, Tell<AiMessageKind::kOrder>},
    {kStateCombatSpeed, Tell<AiMessageKind::kSetCombatSpeed>},
    {kStatePatrolSpeed, Tell<AiMessageKind::kSetPatrolSpeed>},
    {kStateUseWaypointHeight, [](AiRecord& ai, Change) { ai.use_waypoint_z = 1; }},
    {kStateIgnoreWaypointHeight, [](AiRecord& ai, Change) { ai.use_waypoint_z = 0; }},
    {kStateMoveAttachment, MoveAttachment},
    {kStateTarget, [](AiRecord& ai, Change c) { ai_FindByKey(ai, c.value); }},
    {kStateRemoteFire, Tell<AiMessageKind::kRemoteFire>},
    {kStateWeaponPitch, Tell<AiMessageKind::kSetWeaponPitch>},
};

template <DcbFlag kFlag>
void SetFlagOfPlaced(DCB& object, Change change) {
    if (object.placement_rec) object.flags.SetIf(change.value != 0, kFlag);
}

void Attach(DCB& soldier, Change change) {
    if (soldier.move_fn == soldier_MoveOrg0 || soldier.move_fn == soldier_MoveOrg1)
        dcb_AttachToKeyObject(change.value, soldier);
}

// Else it would carry on who stands on it, fling off who jumps, and raise dust for ever.
void BringToRest(DCB& object) {
    object.prev_loc = object.loc;
    object.vel = {};
    object.spin = {};
    if (VehicleDcb* vehicle = AsVehicle(&object)) aiveh_StopEmitters(*vehicle);
}

void Freeze(DCB& object, Change change) {
    if (change.value == 0) {
        const bool carries_guns = object.ai && object.ai->gun_mover;
        if (object.def) object.move_fn = carries_guns ? aiveh_PlaceBoundGuns : object.def->move_fn;
        return;
    }
    object.move_fn = soldier_MoveOrg0;
    object.prev_loc.pos = object.loc.pos;  // or his enemies would aim ahead of him
    if (AsPerson(&object)) return;
    BringToRest(object);
    if (!object.ai) return;
    for (const BoundGun& bound : std::span(object.ai->guns).first(object.ai->gun_count)) {
        if (bound.gun) BringToRest(*bound.gun);
    }
    // By these the machines of guests would drive it on.
    object.ai->want_speed = object.ai->ai_heading_copy = 0;
    object.ai->goal.yaw = object.loc.yaw;
}

constexpr Rule<DCB> kObjectRules[] = {
    {kStateOnGuard, SetFlagOfPlaced<DcbFlag::kOnGuard>},
    {kStateHoldsHeight, SetFlagOfPlaced<DcbFlag::kHoldsHeight>},
    {kStateAttached, Attach},
    {kStateFrozen, Freeze},
    {kStateIndestructible, [](DCB& object, Change c) { object.flags.SetIf(c.value != 0, DcbFlag::kIndestructible); }},
};

template <class Subject, size_t N>
void ApplyRule(const Rule<Subject> (&rules)[N], Subject* subject, Change change) {
    const auto rule = std::ranges::find(rules, change.kind, &Rule<Subject>::kind);
    if (subject && rule != std::end(rules)) rule->apply(*subject, change);
}

std::optional<uint8_t> AlertOf(Change change) {
    const auto row = std::ranges::find(kAlertKinds, change.kind, &AlertKind::kind);
    return row == std::end(kAlertKinds) ? std::nullopt : std::optional(row->alert);
}

}  // namespace

void mission_ApplyState(DCB& object, const StateChange& change) {
    if (const std::optional<uint8_t> alert = AlertOf(change)) {
        if (object.placement_rec) object.placement_rec->alert = *alert;
        if (object.ai) ai_PostMessage(*object.ai, {AiMessageKind::kSetAlert, *alert});
    }
    ApplyRule(kRecordRules, object.placement_rec, change);
    ApplyRule(kAiRules, object.ai, change);
    ApplyRule(kObjectRules, &object, change);
}

void mission_ApplyStateToGroup(int32_t group, const StateChange& change) {
    if (group == 0) return;
    dcb_ForEachInGroup({PoolId::kStatics}, group, [&](DCB& member) {
        if (member.placement_rec) mission_ApplyState(member, change);
    });
    dcb_ForEachInGroup({PoolId::kPeople, PoolId::kVehicles}, group,
                       [&](DCB& member) { mission_ApplyState(member, change); });
    const std::optional<uint8_t> alert = AlertOf(change);
    if (alert && mission_IsGroup(group)) MissionGroups[group].state = *alert;
}

void mission_ApplyStateToObject(int32_t ssn, const StateChange& change) {
    DCB* object =
        ssn != 0 ? dcb_FindByKeyInPools({PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}, ssn) : nullptr;
    if (object) mission_ApplyState(*object, change);
}

void mission_ApplyStateInArea(int team, const StateArea& area, const StateChange& change) {
    for (PersonDcb& soldier : dcb_People()) {
        const FixVec3 at = soldier.loc.pos;
        const bool inside = at.x >= area.min_x && at.x <= area.max_x && at.y >= area.min_y && at.y <= area.max_y;
        if (inside && soldier.team == team) mission_ApplyState(soldier, change);
    }
}
