// ai/net_state.h
//
// A vehicle's state on its way from the host to a client: 21 bytes while it is whole, 15 as a wreck. Its position is
// relative to what it stands on, or else to the stream's reference point.
#pragma once

#include <cstdint>

struct StateStream;

inline constexpr int8_t kVehicleStateKind = 11;

// The network routine of the vehicle classes. False for another kind, for the client's modes, and for a state that is
// cut short, which changes nothing.
bool ai_NetPackVehicle(StateStream& stream);
