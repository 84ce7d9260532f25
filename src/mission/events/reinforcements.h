// mission/events/reinforcements.h
//
// Two troopers come for a soldier on the map, talk to him and take him away: out of a helicopter that waits for them
// (an insertion), or on foot from a marker (a paradrop).
#pragma once

#include <array>
#include <cstdint>

#include "code/dcb.h"

inline constexpr int kMaxInsertions = 8;

enum class InsertionState : int32_t {
    kMeet = 0,
    kTalk = 1,
    kBoard = 2,
    kBoarded = 3,
    kApproach = 4,
    kArrive = 5,
    kHover = 6,
    kLiftOff = 7,
    kLeave = 8,
    kFinished = 9,
};

// An object that may die and leave its slot to another: it is still there while all three match.
struct InsertionMember {
    DcbHandle handle = kNoHandle;
    int32_t ssn = 0;
    int32_t type_index = 0;
};

struct InsertionSlot {
    InsertionMember caller, trooper_a, trooper_b, transport;
    FixVec3 destination = {};
    int32_t heading = 0;  // of the transport while it waits
    InsertionState state = InsertionState::kFinished;
    bool started = false;  // the troopers are on their way
    bool reached = false;  // the first of them has reached the caller
    int32_t deadline = 0;  // the tick at which the talk ends
};

struct InsertionTable {
    std::array<InsertionSlot, kMaxInsertions> slots;  // in the order of their start
    int32_t count = 0;
};

// Nothing happens without that soldier, that effect marker or a free slot.
void event_StartInsertion(int32_t caller_ssn, int32_t marker_key);
void event_StartParadrop(int32_t caller_ssn, int32_t marker_key);

// Call once a tick.
void event_InsertionsFrame();

bool event_InsertionsRunning();

// At the start of a mission: forgets them all; loads the models of the troopers and the transport.
void event_InsertionsClear();
void event_InsertionsPreload();

// For saved games.
InsertionTable event_InsertionsSave();
void event_InsertionsLoad(const InsertionTable& saved);
