// platform/timer.h
//
// The one periodic timer: a thread of its own that calls a routine at a steady rate.
// A call that comes late is not made up for.
#pragma once

#include <cstdint>

// A timer that is running is stopped first.
void pl_StartTimer(uint32_t period_ms, void (*routine)());

// When this returns the routine is not running and will not run again. Harmless without a timer.
void pl_StopTimer();

// Tells the timer to end and returns at once. Takes no lock: this is the form for a fault handler.
void pl_AbandonTimer();
