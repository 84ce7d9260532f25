// program/timer.cpp
#include "program/timer.h"

#include "audio/sound_system.h"
#include "platform/timer.h"

namespace {

constexpr uint32_t kTimerPeriodMs = 33;

// Recursive, because an error in starting the sound may close the window, which stops the sound.
std::recursive_mutex g_sound_mutex;

// It never waits for the lock: whoever holds it may be waiting for the timer to end.
void sys_TimerProc() {
    const std::unique_lock lock(g_sound_mutex, std::try_to_lock);
    if (lock) snd_TimerTick();
}

}  // namespace

void sys_StartTimer() { pl_StartTimer(kTimerPeriodMs, sys_TimerProc); }

void sys_StopTimer() { pl_StopTimer(); }

std::unique_lock<std::recursive_mutex> sys_LockSound() { return std::unique_lock(g_sound_mutex); }

void sys_StopSound() {
    const auto lock = sys_LockSound();
    snd_Stop();
}
