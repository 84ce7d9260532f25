// ai/targets.h
//
// Whom a vehicle attacks. Every object counts the vehicles that have it for their enemy, so that they spread out.
#pragma once

#include <cstdint>
#include <optional>

#include "code/classtables.h"

struct AiRecord;
struct DCB;

// The size of an angle in 256ths of a turn, 0 to 128: the AI's fields of view are no finer.
constexpr int32_t ai_CoarseAngle(int32_t angle) {
    const auto steps = static_cast<int32_t>(static_cast<uint32_t>(angle) >> 24);
    return steps < 128 ? steps : 256 - steps;
}

// In the same steps. That of an aircraft is signed, on purpose: from half a turn on it is negative, and such a one
// attacks only whom the mission assigns to it.
constexpr int32_t ai_FieldOfView(int32_t angle, bool flies) { return flies ? angle >> 24 : (angle >> 24) & 0xFF; }

// Whether it may attack him: he is of another side, or it is hostile to all.
bool ai_IsFoe(const DCB& vehicle, const DCB& other);

int32_t ai_BearingTo(const DCB& from, const DCB& to);
int32_t ai_OffNose(const DCB& from, const DCB& to);  // coarse

// Makes `enemy` (null = nobody) the one it attacks. Nothing for an object without AI or placement record.
void ai_SetTarget(DCB& object, DCB* enemy);

// The target routine of the vehicle classes: the enemy and where he is.
std::optional<Destination> ai_GetTarget(DCB& object);

// Assigns it the object with that `ssn`; none for 0, for an unknown key and for a dead person.
void ai_FindByKey(AiRecord& ai, int32_t key);

// The best enemy in sight; null when there is none.
DCB* ai_SelectTargetGround(DCB& object);
DCB* ai_SelectTargetHelo(DCB& object);

// Every four seconds of a fight, chooses the enemy anew and answers him. Null in between, and when nobody is in
// sight: it then has no enemy.
DCB* ai_EvaluateTarget(DCB& object);
