// ai/gunnery.h
//
// Bringing a vehicle's own weapon to bear: which mount fires, whether the enemy is in its cone, and the turret's turn.
#pragma once

#include <optional>

#include "ai/ai_record.h"

// Within a burst nobody looks again whether something has come between.
enum class Sight { kTraced, kAssumed };

// Where the next shot leaves and where it points; `from` is the vehicle's placement, and `beside` how far to the left
// of the enemy it aims. Turns the turret. Nothing without an enemy, unless the weapon is pitch-locked; when he is
// hidden or outside the cone; and while the turret still turns.
std::optional<Placement> ai_AimWeapon(DCB& vehicle, const AiWeaponDef& def, const AiWeapon& weapon,
                                      const Placement& from, Sight sight, int32_t beside = 0);

// Whether it sees its enemy along a weapon that has rounds.
bool ai_TargetInSight(DCB& vehicle);
