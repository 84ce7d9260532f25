// weapons/player/hurt.h
//
// What a player sees when he is hurt. The host decides that he is; his own machine shows it.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;

// The kinds of hud_AddHitDirection that are hits.
enum class HurtBy : uint8_t { kAnybody = 0, kSniper = 2, kHimself = 255 };

// Shows it to the local player: a flash, and from where it came.
void player_FeelHurt(HurtBy by, FixVec3 source);

// Shows it to the player whose soldier it is, wherever he sits. Nothing for a computer's soldier, and on a client.
// `attacker` is the round, or who set off the blast; it may be null.
void player_TellHurt(const DCB& victim, const DCB* attacker, FixVec3 source);
