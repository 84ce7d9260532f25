// program/timer.h
//
// The timer that drives the sound mixer: every 33 ms, on a thread of its own.
#pragma once

#include "core/sound_lock.h"

void sys_StartTimer();

// No mixer tick runs once this has returned.
void sys_StopTimer();

// Stops the sound output, under the lock.
void sys_StopSound();
