// characters/soldier/net_state.h
//
// A soldier's state on the network. The host describes every soldier to each client (the world state); a client
// describes its own soldier to the host (the own state). The reader only notes where the soldier should be: his move
// routine takes him there over the next ticks. Fields that a short record lacks read as 0.
#pragma once

#include <cstdint>

struct DCB;
struct StateStream;

// StateStream::kind
inline constexpr int8_t kSoldierOwnState = 10;
inline constexpr int8_t kSoldierWorldState = 11;

// The network routines of a player's soldier and of a computer soldier, who has no own state. False for a mode or a
// kind that the class does not have, and for a record that finds no room, of which nothing is written then.
bool soldier_NetSyncPlyr(StateStream& stream);
bool soldier_NetSyncOrg(StateStream& stream);

// His health in three bands and his character class, in one byte. He comes out in the middle of his band.
uint8_t soldier_PackHealthClass(const DCB* soldier);
void soldier_UnpackHealthClass(uint8_t packed, DCB* soldier);
