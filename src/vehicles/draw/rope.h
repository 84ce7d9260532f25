// vehicles/draw/rope.h
//
// The rope of a helicopter with "FastRope". It hangs from the point "attach", and is the AI record's first attachment.
#pragma once

#include "ai/ai_record.h"

inline constexpr int kRopeSegments = 29;

inline int32_t aiveh_RopeSegmentLength(const AiRecord& ai) { return ai.attachments[0].position * 2 / 3; }

// At once, not through a draw list.
void aiveh_DrawFastRope(DCB& helicopter);
