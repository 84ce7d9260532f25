// core/random.h
//
// The game's randomness: one small step, applied to several states so that each group of users draws from a stream of
// its own. Three streams start anew with every mission, which therefore always begins alike. Game thread only.
#pragma once

#include <bit>
#include <cstdint>

inline uint32_t math_RandState = 0;   // scars, weather, water, soldiers, weapons, the server
inline uint32_t math_RandStateA = 0;  // the terrain's noise, AI messages
inline uint32_t math_RandStateB = 0;  // trails, world objects, debris
inline uint32_t math_RandStateC = 0;  // lines of sight, scripts, rounds; runs on from mission to mission

// The step, for modules with a state of their own. Answers 0 to 65,535.
constexpr int32_t math_RandStep(uint32_t& state) {
    state = std::rotl(std::rotl(state, 11) + state, 4) ^ 1;
    return static_cast<int32_t>(state & 0xFFFF);
}

inline int32_t math_Rand16() { return math_RandStep(math_RandState); }
inline int32_t math_Rand16A() { return math_RandStep(math_RandStateA); }
inline int32_t math_Rand16B() { return math_RandStep(math_RandStateB); }
inline int32_t math_Rand16C() { return math_RandStep(math_RandStateC); }

// Call at the start of a mission.
inline void math_SeedMissionStreams() {
    math_RandState = 0x1A10101A;
    math_RandStateA = 0x10101010;
    math_RandStateB = 0x5ADEADA5;
}
