// core/sound_lock.h
//
// The lock between the game's thread and the timer that drives the sound mixer (program/timer.h).
#pragma once

#include <mutex>

// No mixer tick runs while the lock is held. The game's thread takes it to start, stop or reopen the sound output.
[[nodiscard]] std::unique_lock<std::recursive_mutex> sys_LockSound();
