// characters/hit_reaction.h
//
// What a hit does to a soldier besides hurting him: he is alarmed, he staggers, he is thrown, and the local player's
// picture flashes. An attacker may be null, and a victim who is no person is left alone.
#pragma once

#include <cstdint>

#include "core/types.h"

struct AMMODEF;
struct DCB;

// An ammunition's "kz_physics".
enum class Knockback : uint8_t {
    kNone = 0,
    kBlast = 1,  // throws him up and away
    kShove = 2,  // pushes him along the ground
    kStun = 3,   // blinds the local player
    kNudge = 4,
};

// He is alarmed and remembers the attacker. `ammo` is what hit him, or null.
void soldier_HitReaction(DCB& victim, const AMMODEF* ammo, DCB* attacker);

// `reaction` is an ammunition's "secondary_anim": 1 to 4 choose the action that he staggers with, 0 none.
// The push leads away from `source`.
void soldier_HitKnockback(uint8_t reaction, DCB& victim, Knockback kind, FixVec3 source, const DCB* attacker);
