// server/world_state.h
//
// Where everything is that moves, as one player's machine is told it some twenty times a second.
#pragma once

#include <cstdint>

struct DCB;
struct SrvPlayer;

// In ticks. Nobody is left without word of anything for longer, or his machine would freeze what it has not heard of.
inline constexpr int32_t kLongestSilence = 124;

// What he should know most comes first, as much as one packet holds; the rest follows in the next.
void server_SendWorldState(SrvPlayer& player);

// Something has happened to it that everybody should see in his next state.
void server_HurryState(const DCB& object);
