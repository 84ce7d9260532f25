// code/classes/palm.h
//
// The class "palm": a tree that breaks where it is shot, low in the trunk or under the crown. What comes off is an
// object of the item 900 ("psec"), which tumbles to the ground in the same way on every machine.
//
// Tree and pieces share one model, of which each shows other parts: 0 the stump, 1 the upper trunk, 2 the crown, and
// the splinters of a break, 3 on the stump, 4 under the upper trunk, 5 on top of it. Its two offsets are where it
// breaks.
#pragma once

#include "code/classtables.h"

// DCB::break_state of a tree ...
inline constexpr int32_t kPalmWhole = 0, kPalmStump = 1, kPalmBare = 2;
// ... and of a piece.
inline constexpr int32_t kPalmTrunkAndCrown = 16, kPalmCrown = 17, kPalmTrunk = 32;

void palm_Think(DCB& tree, ThinkEvent event, const ObjectHit& hit);

// As a hit on that part would, if there is something left there to break off. Without room for the piece it vanishes.
void palm_Break(DCB& tree, int part);

void palm_MovePiece(DCB& piece);

std::span<PartMatrix> palm_Pose(GpmModel& model, DCB& object);
void palm_Draw(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level);
