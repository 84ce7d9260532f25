// mission/script/script_state.h
//
// What the mission script remembers from pass to pass, and its variables that other rooms obey.
#pragma once

#include <array>
#include <cstdint>

inline constexpr int kWacVariables = 256;  // of each kind
inline constexpr int kWacIfs = 1024;
inline constexpr int kWacSequences = 1024;
inline constexpr int kWacWeapons = 10;  // categories
inline constexpr int kWacSquadSlots = 4;

// A saved game keeps it as it is.
struct WacRunState {
    std::array<int32_t, kWacVariables> v = {};  // V0 to V255; events share them
    std::array<int32_t, kWacVariables> declared = {};
    std::array<int32_t, kWacVariables> g = {};  // G0 to G255 pass on to the mission that a zone leads to

    std::array<int32_t, kWacIfs> if_time = {};   // `ticks` when its actions ran last
    std::array<int32_t, kWacIfs> if_fired = {};  // they have run
    std::array<uint8_t, kWacIfs> if_state = {};  // its condition held when it was asked last
    std::array<uint8_t, kWacSequences> sequence_position = {};
    std::array<uint8_t, kWacSequences> sequence_branch = {};
    uint32_t random = 0;

    std::array<int32_t, kWacWeapons> weapon_fired = {};    // by the local player, since the last pass
    std::array<int32_t, kWacWeapons> weapon_blocked = {};  // he cannot fire it

    std::array<int32_t, kWacSquadSlots> squad_type = {}, squad_object = {}, squad_sender = {}, squad_timer = {};

    int32_t tick_counter = 0;  // server ticks since the last pass
    int32_t ticks = 0;         // passes since the load

    int32_t seatbelt = 0;         // not 0: the player cannot leave his seat
    int32_t breathtime = 20;      // seconds under water
    int32_t fallmps = 13;         // a landing above so many metres a second hurts
    int32_t accuracyspread = 10;  // factor of the computer soldiers' aim error
};
static_assert(sizeof(WacRunState) == 14508);

inline WacRunState WacState;

inline int32_t AutoGainSwitch = 1;  // "autogain": the eye adapts to the light that it looks into
inline int32_t wac_ForcedAnim = 0;  // "forceanim": the action that every computer soldier asks for; 0 = none
inline int32_t wac_Humans = 0;      // "humans": players' soldiers that are in the world
