// netgame/fired_rounds.h
//
// A shot on its way between machines. Who fires works out where the round goes; the others fire the same round again.
#pragma once

#include <cstdint>

#include "netgame/messages/message.h"

struct RoundSlot;
struct Shot;

// Fires it here. Null for ammunition that acts at once.
RoundSlot* net_FireShot(const Shot& shot, int16_t attacker_id);

// The round may be null.
FiredRound net_DescribeShot(const Shot& shot, const RoundSlot* round);

// Fires here what was fired elsewhere, and shows what the weapon does. Nothing without its shooter, or for ammunition
// that does not exist.
void net_FireAgain(const FiredRound& fired, int16_t attacker_id);
