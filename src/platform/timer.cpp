// platform/timer.cpp
#include "platform/timer.h"

#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>

#include "platform/crash.h"

namespace {

// A plain thread handle: a std::thread still running at exit would abort the process.
std::optional<pthread_t> g_thread;
std::chrono::milliseconds g_period;
void (*g_routine)() = nullptr;

std::atomic<bool> g_ending = false;
std::mutex g_mutex;
std::condition_variable g_wake;

// False when the timer is to end.
bool WaitUntil(std::chrono::steady_clock::time_point due) {
    std::unique_lock lock(g_mutex);
    return !g_wake.wait_until(lock, due, [] { return g_ending.load(); });
}

void* RunTimer(void*) {
    const PlFaultStack fault_stack;
    auto due = std::chrono::steady_clock::now() + g_period;
    while (WaitUntil(due)) {
        g_routine();
        due = std::max(due + g_period, std::chrono::steady_clock::now());
    }
    return nullptr;
}

}  // namespace

void pl_StartTimer(uint32_t period_ms, void (*routine)()) {
    pl_StopTimer();
    g_period = std::chrono::milliseconds(period_ms);
    g_routine = routine;
    g_ending = false;
    if (pthread_t thread; pthread_create(&thread, nullptr, RunTimer, nullptr) == 0) g_thread = thread;
}

void pl_StopTimer() {
    if (!g_thread) return;
    {
        const std::lock_guard lock(g_mutex);
        g_ending = true;
    }
    g_wake.notify_one();
    pthread_join(*g_thread, nullptr);
    g_thread.reset();
}

void pl_AbandonTimer() { g_ending = true; }
