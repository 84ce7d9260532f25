// mission/events/event_records.h
//
// Events as a mission file and a saved game hold them. An event names a run of triggers and a run of actions by the
// index of the first and a count, so that several events may share them.
#pragma once

#include <array>
#include <cstdint>

#include "core/flag_set.h"

enum class EventFlag : uint32_t {
    kRearm = 0x1,    // may fire again
    kAtStart = 0x2,  // runs once, when the mission starts ...
    kAtLeave = 0x4,  // ... or when it is left
};

struct MissionEvent {
    FlagSet<EventFlag> flags;
    uint32_t first_trigger, first_action;
    uint16_t rearm_timer, rearm_delay;  // milliseconds; a timer of 0 is not running
    uint16_t action_timer, action_delay;
    uint8_t fired;
    uint8_t trigger_count;  // 0: its condition always holds
    int8_t action_count;
    uint8_t unused;
};
static_assert(sizeof(MissionEvent) == 24);

enum class TriggerFlag : uint32_t {
    kNot = 0x1,
    kOr = 0x2,  // how the result so far goes together with the NEXT trigger; neither is "and"
    kXor = 0x4,
};

enum class TriggerCategory : uint32_t {
    kNever = 0,
    kGroup = 1,     // param1 is the group; a SubjectCondition
    kObject = 2,    // param1 is the `ssn`; a SubjectCondition
    kEvent = 3,     // event param1 has fired and acted
    kVariable = 4,  // the script's V[param1] against param2; a Comparison
    kParity = 5,    // holds every other time that a mission is loaded
    kSession = 6,   // a SessionCondition
    kPlayer = 7,    // a PlayerCondition
};

// "It" is the group or the object; what it is compared with, or does something to, is param2.
enum class SubjectCondition : uint32_t {
    kSpottedGroup = 1,
    kEngagedGroup = 2,
    kOnRedAlert = 3,
    kDead = 4,
    kAlive = 5,
    kLostAtLeast = 6,   // members, or hit points
    kReachedPoint = 7,  // param3 of waypoint group param2
    kUnharmed = 9,
    kInArea = 10,
    kRidesGroup = 11,
    kHasAtLeast = 12,
    kDamagedGroup = 13,
    kOnYellowAlert = 14,
    kEngagedObject = 15,
    kSpottedObject = 16,
    kDamagedObject = 17,

    // Objects only. The distance is param3, in metres.
    kIsOn = 42,
    kIsNear = 43,
    kHasLineTo = 44,
    kSees = 45,
};

enum class Comparison : uint32_t { kEqual = 1, kLess = 2, kGreater = 3, kAtMost = 4, kAtLeast = 5 };

enum class SessionCondition : uint32_t { kPlayingAlone = 1, kParadropRunning = 2, kInsertionRunning = 3 };

// Between these lie conditions that each stand for one fixed bit of the key events.
enum class PlayerCondition : uint32_t {
    kHostileToAll = 18,
    kHudStateClear = 26,
    kHudStateSet = 27,
    kKeyEvent = 32,      // bit param1
    kHighKeyEvent = 33,  // bit param1 + 15
    kDialogSilent = 34,
    kDialogFinished = 35,
    kOutsideFor = 36,  // rounds of the schedule, of 64 ms each
    kSatchelInArea = 37,
    kAttachedTo = 38,
    kRides = 39,
    kDrives = 40,
    kOnGunOf = 41,
};

struct MissionTrigger {
    FlagSet<TriggerFlag> flags;
    TriggerCategory category;
    uint32_t condition;
    int32_t param1, param2, param3;  // once loaded, an area's id has become its index
    std::array<uint8_t, 8> unused;
};
static_assert(sizeof(MissionTrigger) == 32);

// Whom or what an action concerns is param1.
enum class ActionType : uint32_t {
    kNone = 0,
    kOrderGroup = 1,  // to waypoint group param2, at point param3 or with -1 at the nearest
    kDestroyGroup = 2,
    kChangeGroup = 3,  // the subtype is the kind of state change, param2 and param3 its values
    kRemoveGroup = 4,
    kChangeVariable = 5,  // the subtype is a VariableChange
    kShowText = 6,
    kPlayDialog = 7,  // param2 = 1: even after the mission has ended
    kSideOneWins = 8,
    kSideTwoWins = 9,
    kNobodyWins = 10,
    kSetGroupTimer = 11,
    kChangeSideTwoInArea = 12,  // once loaded the box is param1 to extra1 in x, param3 to extra2 in y
    kChangeSideOneInArea = 13,
    kWinConditionMet = 14,
    kLoseConditionMet = 15,
    kSetGroupSide = 16,
    kMergeGroup = 17,
    kMoveGroup = 18,  // to the marker whose key is param2
    kOrderObject = 19,
    kDestroyObject = 20,
    kChangeObject = 21,
    kRemoveObject = 22,
    kSetObjectSide = 24,
    kSetObjectGroup = 25,
    kMoveObject = 26,
    kStartEffect = 27,
    kInterface = 28,  // the subtype is an InterfaceChange
    kOpenDoors = 30,
    kCloseDoors = 31,
    kForgetGroupProgress = 32,
    kForgetObjectProgress = 33,
    kRearmEvent = 34,
    kShowWinDirective = 35,  // or with param2 = 0 hide it
    kShowLoseDirective = 36,
    kBoard = 37,
    kSwitchLights = 38,
    kReinforce = 39,  // the subtype is a Reinforcement; param2 is the marker's key
    kSwitchWaypointDisplay = 40,
    kFirstObjectTarget = 42,  // four types each, which set one of the target keys
    kFirstGroupTarget = 46,
};

enum class VariableChange : uint32_t { kSet = 1, kAdd = 2, kSubtract = 3, kIncrement = 4, kDecrement = 5 };
enum class InterfaceChange : uint32_t { kHudGroup = 37, kForgetKeyEvents = 38 };
enum class Reinforcement : uint32_t { kParadrop = 1, kInsertion = 2 };

struct MissionAction {
    uint32_t unused;
    ActionType type;
    uint32_t subtype;
    int32_t param1, param2, param3;
    int32_t extra1, extra2;
};
static_assert(sizeof(MissionAction) == 32);
