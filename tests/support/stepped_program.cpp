// tests/support/stepped_program.cpp
#include "tests/support/stepped_program.h"

#include <sanitizer/common_interface_defs.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

#include "platform/memory.h"
#include "platform/time.h"
#include "program/entry.h"

// The sanitizer must be told of every change of stack. Builds without it lack these two.
#pragma weak __sanitizer_start_switch_fiber
#pragma weak __sanitizer_finish_switch_fiber

namespace {

// Runs sys_Main as a coroutine on a reserved stack, taking turns with the caller on one thread.
// Run sets a stop time and switches in; the program's Sleep moves the shared clock on and switches
// back once that time is reached. The clock hooks are static, so they find their object through a
// thread-local pointer, and a thread without one sleeps for real.
constexpr size_t kStackBytes = 16 << 20;

std::atomic<uint32_t> g_now_ms = 0;
thread_local SteppedProgram* t_program = nullptr;

}  // namespace

SteppedProgram::SteppedProgram(std::string command_line, uint32_t frame_ms, uint32_t now_ms)
    : command_line_(std::move(command_line)), frame_ms_(frame_ms) {
    g_now_ms = now_ms;
    static constexpr PlClock kClock = {Now, Sleep};
    t_program = this;
    pl_SetClock(&kClock);

    getcontext(&program_.context);
    program_.context.uc_stack = {.ss_sp = pl_ReserveRegion(kStackBytes), .ss_size = kStackBytes};
    program_.stack = program_.context.uc_stack.ss_sp;
    program_.stack_size = kStackBytes;
    makecontext(&program_.context, Main, 0);
    program_.context.uc_stack = {};  // or the sanitizer forgets what it knows of that stack at every switch
}

SteppedProgram::~SteppedProgram() {
    pl_SetClock(nullptr);
    t_program = nullptr;
    pl_Unpoison(program_.stack, kStackBytes);
    pl_ReleaseRegion(const_cast<void*>(program_.stack), kStackBytes);
}

void SteppedProgram::Run(uint32_t ms) {
    if (ended_) return;
    stop_ms_ = g_now_ms + ms;
    inside_ = true;
    Switch(caller_, program_);
    inside_ = false;
}

void SteppedProgram::Main() {
    SteppedProgram& self = *t_program;
    // On first entry this stack has no saved state to restore, hence the null. The call also
    // records the bounds of the caller's stack, which the switch back must name.
    if (__sanitizer_finish_switch_fiber)
        __sanitizer_finish_switch_fiber(nullptr, &self.caller_.stack, &self.caller_.stack_size);
    sys_Main(self.command_line_);
    self.ended_ = true;
    Switch(self.program_, self.caller_);
}

uint32_t SteppedProgram::Now() {
    if (t_program && t_program->inside_ && t_program->on_clock_read) t_program->on_clock_read();
    return g_now_ms;
}

void SteppedProgram::Sleep(uint32_t ms) {
    SteppedProgram* self = t_program;
    if (!self || !self->inside_) return std::this_thread::sleep_for(std::chrono::milliseconds(ms));
    // Sleep(0) counts as 1 ms, or a program that only sleeps zero would never move the clock to
    // its stop time.
    for (uint32_t slept = 0; slept < std::max(ms, 1u);) {
        while (static_cast<int32_t>(g_now_ms - self->stop_ms_) >= 0) Switch(self->program_, self->caller_);
        // With frame_ms_ 16 and 100 ms left, Sleep(1) moves the clock by 16; with 10 left, by 10,
        // so it never passes the stop time.
        const uint32_t step = std::min(self->stop_ms_ - g_now_ms, std::max(self->frame_ms_, ms - slept));
        g_now_ms += step;
        slept += step;
    }
}

// Not swapcontext: the sanitizer warns of that on every run.
void SteppedProgram::Switch(Side& from, Side& to) {
    void* saved = nullptr;
    // getcontext returns a second time when the other side switches back. Being volatile, the flag
    // is then read as true from this stack, and the switch is not repeated.
    volatile bool back = false;
    getcontext(&from.context);
    if (!back) {
        back = true;
        if (__sanitizer_start_switch_fiber) __sanitizer_start_switch_fiber(&saved, to.stack, to.stack_size);
        setcontext(&to.context);
    }
    if (__sanitizer_finish_switch_fiber) __sanitizer_finish_switch_fiber(saved, nullptr, nullptr);
}
