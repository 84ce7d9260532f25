// core/timer.h
//
// The timer that drives the sound mixer: every 33 ms, on a thread of its own, while the window has the focus.
#pragma once

#include <mutex>

void sys_StartTimer();

// No mixer tick runs once this has returned.
void sys_StopTimer();

// No mixer tick runs while the lock is held. The game's thread takes it to start, stop or reopen the sound output.
[[nodiscard]] std::unique_lock<std::recursive_mutex> sys_LockSound();

// Stops the sound output, under the lock.
void sys_StopSound();
