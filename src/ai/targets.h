// ai/targets.h
//
// Whom a vehicle attacks. Every object counts the vehicles that have it for their enemy, so that they spread out.
#pragma once

#include <cstdint>
#include <optional>

#include "code/classtables.h"

struct AiRecord;
struct DCB;

// Makes `enemy` (null = nobody) the one it attacks. Nothing for an object without AI or placement record.
void ai_SetTarget(DCB& object, DCB* enemy);

// The target routine of the vehicle classes: the enemy and where he is.
std::optional<Destination> ai_GetTarget(DCB& object);

// Assigns it the object with that `ssn`; none for 0, for an unknown key and for a dead person.
void ai_FindByKey(AiRecord& ai, int32_t key);

// The best enemy in sight; null when there is none.
DCB* ai_SelectTargetGround(DCB& object);
DCB* ai_SelectTargetHelo(DCB& object);

// Every four seconds of a fight, chooses the enemy anew and answers him. Null in between.
DCB* ai_EvaluateTarget(DCB& object);
