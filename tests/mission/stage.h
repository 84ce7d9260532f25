// tests/mission/stage.h
//
// One of everything that triggers, actions and script commands can be about.
#pragma once

#include "ai/ai_record.h"
#include "code/classes/anim_states.h"
#include "mission/placement_rec.h"
#include "tests/mission/small_world.h"
#include "weapons/local_player.h"

// The player stands 10 m south of raider 11 and looks at him; 12 stands 3 m east of 11, and the jeep 40 m east of him.
inline constexpr std::string_view kStage = R"(
flat 10
objective clear "Clear the yard" "The yard is clear" points 300
failure alive "Stay alive" "You are dead"
text Names MOSS "Sergeant Moss"
start 100 -110
place Raider 100 -100 heading 180 side 2 group 2 key 11
place Raider 103 -100 side 2 group 2 key 12
place Jeep 140 -110 above 1 side 1 group 3 key 20
place Gate 200 -200 group 4 key 30
marker 7 300 -300 heading 90
route 1 50 -50, 100 -95, 150 -50
area 5 90 -105 101 -95
area 6 90 -120 110 -108 heights 20 30 boundary
zone location 9 90 -105 101 -95
dialog 1 hello "Hello"
)";

inline std::string StageWith(std::string_view more) { return std::string(kStage).append(more); }

inline DCB& Raider() { return Object(11); }
inline DCB& Comrade() { return Object(12); }  // the raider's
inline DCB& Jeep() { return Object(20); }
inline DCB& Player() { return *LocalPlayer.dcb; }
inline PlacementRec& Orders() { return *Raider().placement_rec; }
inline PartState& GateState() { return animstate_OfDoor(Object(30), 0)->state; }

inline void Seat(DCB& rider, SeatKind kind) {
    rider.parent = rider.controlled = &Jeep();
    rider.ride_state = kind;
}

// For the rows of tables: what is done before a case, and what must hold after it.
#define GIVEN(...) [] { __VA_ARGS__; }
#define SO(...) [] { return static_cast<bool>(__VA_ARGS__); }
