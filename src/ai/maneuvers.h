// ai/maneuvers.h
//
// What helicopters and planes fly in a fight: evasions, which end by themselves, and attack runs. The record's cursor
// names the maneuver; each step sets the goals that the move routine flies towards.
#pragma once

#include "ai/ai_record.h"

inline constexpr int32_t kAboutTurn = 0x7FFFFF80;

// Picks the evasion by where the threat is, and turns into it.
void ai_ChooseEvasion(DCB& vehicle, AiRecord& ai);

// One step. True while an evasion goes on; false at its end, for an attack run, and without a maneuver.
bool ai_StepManeuver(DCB& vehicle, AiRecord& ai);

// Along that heading, at its combat speed and altitude.
void ai_FlyAway(DCB& vehicle, AiRecord& ai, int32_t heading);
