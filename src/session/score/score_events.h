// session/score/score_events.h
//
// Counts what happens in a game into the statistics of the players and teams concerned, by the game type's rules.
// The host decides when something has happened (server/rules/scoring.h).
#pragma once

#include <cstdint>

#include "netgame/game_type.h"

struct DCB;

enum class ScoreEvent : int32_t {
    kShot = 1,  // value: the weapon's index, as for kHit and kKillWeapon
    kHit = 2,   // other: who was hit
    kKill = 3,  // other: the victim. Without one it is the scorer's own death
    kHeal = 5,
    kRevive = 6,
    kRespawn = 7,  // counts nothing
    kFlagSaved = 8,
    kFlagCaptured = 9,  // other: the flag
    kFlagPickedUp = 10,
    kTargetDestroyed = 11,
    kItemPoints = 12,  // other: the item
    kPspAttempt = 13,
    kPspTakeover = 14,
    kInZone = 18,  // these three once in every ZONEQUANTUM
    kInAttackZone = 19,
    kInDefendZone = 20,
    kResult = 21,  // value: kResultWon
    kSample = 22,
    kKillWeapon = 23,
    kLfpTakeover = 24,
    kAlive = 25,  // once in every ALIVEQUANTUM
};

// Either object may be null. False when the game type has no rules, or they know no such event.
bool score_Event(GameType type, const DCB* scorer, ScoreEvent event, const DCB* other = nullptr, int32_t value = 0);
