// code/objects/explosions.h
//
// Explosions at a point: effect, sound and fragments. The host and its clients each play them, and throw the same
// fragments when their random streams agree. The object, who answers for the damage, may be null.
#pragma once

#include "core/types.h"

struct DCB;

inline constexpr int kMaxFragments = 8;

// The attacker of a kill zone that no player's round has made.
inline constexpr int16_t kWorldAttackerId = 1;

void dcb_ExplosionAt(int fragments, const Placement& at, DCB* object);

// With a grenade's kill zone. Its fragments fly only in a single-player game.
void dcb_BlastAt(const Placement& at, DCB* object, int fragments);

// The two kill zones of a building that blows up, one for people and one for things, as wide as its item's "kz".
void dcb_BlowUp(DCB& structure);

// For the message that announces one of the two. This host announces only blasts.
enum class BlastKind : uint8_t { kBlast = 0, kExplosion = 2 };
