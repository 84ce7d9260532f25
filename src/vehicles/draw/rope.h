// vehicles/draw/rope.h
//
// The rope of a helicopter with "FastRope". It hangs from the point "attach", and is the AI record's first attachment.
#pragma once

#include "ai/ai_record.h"
#include "code/dcb.h"

inline constexpr int kRopeSegments = 29;

inline int32_t aiveh_RopeSegmentLength(const AiRecord& ai) { return ai.attachments[0].position * 2 / 3; }

// Soldiers can then let go of its end.
inline bool aiveh_RopeIsOnTheGround(const DCB& helicopter) {
    return helicopter.ai && helicopter.ai->rope_end <= helicopter.ground_z - helicopter.ai->ground_offset;
}

// At once, not through a draw list.
void aiveh_DrawFastRope(DCB& helicopter);
