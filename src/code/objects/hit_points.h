// code/objects/hit_points.h
//
// How much an object can take, and how a soldier falls when it was too much.
#pragma once

#include <cstdint>

#include "code/dcb_flags.h"
#include "core/flag_set.h"

struct DCB;

// Those of its item; the difficulty doubles or halves them for the local player of a single-player game.
// 0 for an object without an item.
int16_t dcb_GetMaxHitPoints(const DCB& object);

void dcb_HealToMax(DCB& object);  // leaves more than the maximum alone
void dcb_ResetHitPoints(DCB& object);

// Its scars and the effects that it gave off as a whole end. With kHusk the wreck takes its place. The time is noted
// unless it has been before.
void dcb_MarkDestroyed(DCB& object, FlagSet<DcbFlag> flags = {DcbFlag::kDead, DcbFlag::kHusk});

enum class DeathKind : int32_t {
    kByPart = 1,       // the pose shows where he was hit, and from which side
    kByDirection = 2,  // only from which side
    kFirstPlain = 3,
    kSecondPlain = 4,  // also for any other number
    kThirdPlain = 5,
};

// The number of the death animation. A part outside 0 to 31 and a direction outside 0 to 3 count as 0.
int32_t dcb_DeathPoseId(int hit_part, int direction, DeathKind kind);
