// ai/states.h
//
// The state machine of the vehicles' AI. A state has four routines: it is entered, thinks every `think_interval` ticks,
// takes messages, and is left. They ask for another state through `next_state`; the change follows the think or the
// message. Only the machine that runs the world thinks for living vehicles.
#pragma once

#include "ai/ai_record.h"

struct AiMessage;

// The think interval outside a fight, and the step in which a fight's clocks go.
inline constexpr int32_t kCalmThinkTicks = 16;

// The think routines of the vehicle classes.
void ai_GroundEvent(DCB& vehicle, ThinkEvent event, const ObjectHit& hit);
void ai_HeloEvent(DCB& vehicle, ThinkEvent event, const ObjectHit& hit);

// Hands the message to the record's state, and makes the change that it asks for.
void ai_DeliverMessage(AiRecord& ai, const AiMessage& message);

// Runs that state's enter routine, and no more.
void ai_EnterState(DCB& vehicle, AiState state);

// For the move routines: puts the record into a state without leaving or entering any, on purpose: a driven vehicle
// that has fought goes on thinking in every tick. A change that was asked for stays pending.
void ai_ForceState(AiRecord& ai, AiState state);

// Turns the vehicle, its mission group and its neighbours red.
void ai_RaiseAlarm(DCB& vehicle);
