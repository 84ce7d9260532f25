// mission/events/triggers.cpp
#include "code/items/itemdef.h"
#include "code/objects/mission_queries.h"
#include "code/objects/search.h"
#include "code/weapons/placed_charges.h"
#include "hud/hud.h"
#include "mission/areas.h"
#include "mission/dialogs.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/events/relations.h"
#include "mission/object_tests.h"
#include "mission/placement_rec.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "weapons/local_player.h"

namespace {

using enum PoolId;
using enum SubjectCondition;

// The player's conditions that stand for one bit of the key events each.
constexpr std::pair<uint32_t, int32_t> kKeyConditions[] = {{19, 26}, {20, 27}, {21, 28}, {22, 10}, {23, 11},
                                                           {24, 12}, {25, 13}, {28, 29}, {29, 14}, {30, 15}};
constexpr int32_t kFirstHighKey = 15;

bool IsInArea(const DCB& object, uint32_t area_index) {
    if (area_index >= mission_Areas().size() || (AsPerson(&object) && object.flags.Has(DcbFlag::kHidden))) return false;
    return mission_Areas()[area_index].Holds(object.loc.pos);
}

bool RidesGroup(const DCB& object, int32_t group) {
    return AsPerson(&object) && object.controlled && object.controlled->mission_group == group;
}

bool AnyMember(int32_t group, auto test) {
    bool found = false;
    dcb_ForEachInGroup({kPeople, kVehicles}, group, [&](const DCB& member) { found = found || test(member); });
    return found;
}

// Null for a condition that is about none.
const Relation* RelationOf(SubjectCondition condition) {
    if (condition == kSpottedGroup || condition == kSpottedObject) return &MissionRelations.spotting;
    if (condition == kEngagedGroup || condition == kEngagedObject) return &MissionRelations.engaging;
    return condition == kDamagedGroup || condition == kDamagedObject ? &MissionRelations.damaging : nullptr;
}

bool IsAboutObject(SubjectCondition condition) { return condition >= kEngagedObject && condition <= kDamagedObject; }

bool TestGroup(SubjectCondition condition, int32_t number, int32_t value, int32_t point) {
    if (!mission_IsGroup(number)) return false;
    if (const Relation* relation = RelationOf(condition))
        return IsAboutObject(condition) ? relation->group_object.Has(value, number)
                                        : relation->group_group.Has(number, value);

    const MissionGroup& group = MissionGroups[number];
    switch (condition) {
        case kOnRedAlert: return group.state == kAlertRed;
        case kOnYellowAlert: return group.state == kAlertYellow;
        case kDead: return mission_IsGroupDead(number);
        case kAlive: return group.living > 0;
        case kUnharmed: return group.living == group.total;
        case kLostAtLeast: return group.total - group.living >= value;
        case kHasAtLeast: return group.living >= value;
        case kReachedPoint: return event_GroupReached(number, value, point);
        case kInArea: return AnyMember(number, [=](const DCB& member) { return IsInArea(member, value); });
        case kRidesGroup: return AnyMember(number, [=](const DCB& member) { return RidesGroup(member, value); });
        default: return false;
    }
}

// Key 0 names nothing.
DCB* Find(std::initializer_list<PoolId> pools, int32_t ssn) { return ssn ? dcb_FindByKeyInPools(pools, ssn) : nullptr; }
DCB* FindAnywhere(int32_t ssn) { return Find({kPeople, kVehicles, kStatics, kMarkers}, ssn); }

bool IsAlive(int32_t ssn) {
    const DCB* object = Find({kPeople, kVehicles, kStatics}, ssn);
    return object && !object->flags.Has(DcbFlag::kDead);
}

bool TestPair(SubjectCondition condition, DCB* a, DCB* b, int32_t metres) {
    if (!a || !b) return false;
    const int32_t distance = metres * kFixOne;
    switch (condition) {
        case kIsOn: return mission_IsOn(*a, *b);
        case kIsNear: return mission_Distance(*a, *b) <= distance;
        case kHasLineTo: return mission_HasLineTo(*a, *b, distance);
        case kSees: return mission_Sees(*a, *b, distance);
        default: return false;
    }
}

bool TestMover(SubjectCondition condition, const DCB* object, int32_t value) {
    if (!object || !object->def) return false;
    switch (condition) {
        case kUnharmed: return object->hit_points >= object->def->hit_points;
        case kLostAtLeast: return object->def->hit_points - value >= object->hit_points;
        case kHasAtLeast: return object->hit_points >= value;
        case kInArea: return IsInArea(*object, value);
        case kRidesGroup: return RidesGroup(*object, value);
        default: return false;
    }
}

bool TestObject(SubjectCondition condition, int32_t ssn, int32_t value, int32_t second) {
    if (const Relation* relation = RelationOf(condition))
        return IsAboutObject(condition) ? relation->object_object.Has(ssn, value)
                                        : relation->object_group.Has(ssn, value);
    if (condition >= kIsOn && condition <= kSees)
        return TestPair(condition, FindAnywhere(ssn), FindAnywhere(value), second);

    switch (condition) {
        case kOnRedAlert: return mission_ObjectStateIs(ssn, kAlertRed);
        case kOnYellowAlert: return mission_ObjectStateIs(ssn, kAlertYellow);
        case kDead: return !IsAlive(ssn);
        case kAlive: return IsAlive(ssn);
        case kReachedPoint: return event_ObjectReached(ssn, value, second);
        default: return TestMover(condition, Find({kPeople, kVehicles}, ssn), value);
    }
}

bool HasActed(uint32_t number) {
    return number < MissionEvents.events.size() && MissionEvents.events[number].fired &&
           MissionEvents.events[number].action_timer == 0;
}

bool TestVariable(Comparison comparison, uint32_t number, int32_t value) {
    if (number >= WacState.v.size()) return false;
    const int32_t variable = WacState.v[number];
    switch (comparison) {
        case Comparison::kEqual: return variable == value;
        case Comparison::kLess: return variable < value;
        case Comparison::kGreater: return variable > value;
        case Comparison::kAtMost: return variable <= value;
        case Comparison::kAtLeast: return variable >= value;
    }
    return false;
}

bool TestSession(SessionCondition condition) {
    if (condition == SessionCondition::kPlayingAlone) return !NetGame.networked;
    return (condition == SessionCondition::kParadropRunning || condition == SessionCondition::kInsertionRunning) &&
           event_InsertionsRunning();
}

// It is gone for good only if the event fires.
bool TakeKeyEvent(uint32_t bit) {
    const uint32_t mask = bit < 32 ? 1u << bit : 0;
    const bool pending = MissionEvents.keys_left & mask;
    MissionEvents.keys_left &= ~mask;
    return pending;
}

bool TestPlayer(uint32_t number, int32_t value) {
    for (const auto& [condition, bit] : kKeyConditions) {
        if (condition == number) return TakeKeyEvent(bit);
    }
    const auto about_object = [value](bool (*test)(const DCB&)) {
        const DCB* object = FindAnywhere(value);
        return object && test(*object);
    };
    switch (PlayerCondition{number}) {
        using enum PlayerCondition;
        case kHostileToAll: return LocalPlayer.dcb && placement_Has(*LocalPlayer.dcb, PlacementFlag::kHostileToAll);
        case kHudStateClear: return !(HudState & 1);
        case kHudStateSet: return HudState & 1;
        case kKeyEvent: return TakeKeyEvent(value);
        case kHighKeyEvent: return TakeKeyEvent(value + kFirstHighKey);
        case kDialogSilent: return !dlgmgr_IsQueued(value);
        case kDialogFinished: return dlgmgr_IsFinished(value);
        case kOutsideFor: return MissionEvents.rounds_outside >= value;
        case kSatchelInArea: return objwpn_SatchelInBox(value);
        case kAttachedTo: return about_object(mission_PlayerSitsIn);
        case kRides: return about_object(mission_PlayerRides);
        case kDrives: return about_object(mission_PlayerDrives);
        case kOnGunOf: return about_object(mission_PlayerMans);
    }
    return false;
}

}  // namespace

bool event_TestTrigger(const MissionTrigger& trigger) {
    const auto& [flags, category, condition, first, second, third, unused] = trigger;
    switch (category) {
        case TriggerCategory::kGroup: return TestGroup(SubjectCondition{condition}, first, second, third);
        case TriggerCategory::kObject: return TestObject(SubjectCondition{condition}, first, second, third);
        case TriggerCategory::kEvent: return HasActed(first);
        case TriggerCategory::kVariable: return TestVariable(Comparison{condition}, first, second);
        case TriggerCategory::kParity: return MissionEvents.parity != 0;
        case TriggerCategory::kSession: return TestSession(SessionCondition{condition});
        case TriggerCategory::kPlayer: return TestPlayer(condition, first);
        default: return false;
    }
}
