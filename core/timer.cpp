// core/timer.cpp
#include "core/timer.h"

#include "audio/sound_system.h"
#include "core/sys.h"
#include "platform/timer.h"

namespace {

constexpr uint32_t kTimerPeriodMs = 33;

std::mutex g_sound_mutex;

void sys_TimerProc() {
    if (!SysBlock.has_focus) return;
    const auto lock = sys_LockSound();
    snd_TimerTick();
}

}  // namespace

void sys_StartTimer() { pl_StartTimer(kTimerPeriodMs, sys_TimerProc); }

void sys_StopTimer() { pl_StopTimer(); }

std::unique_lock<std::mutex> sys_LockSound() { return std::unique_lock(g_sound_mutex); }

void sys_StopSound() {
    const auto lock = sys_LockSound();
    snd_Stop();
}
