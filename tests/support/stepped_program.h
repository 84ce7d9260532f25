// tests/support/stepped_program.h
//
// The whole program, run a stretch at a time on the caller's own thread. It has a stack of its own and a clock that
// moves only while it sleeps; when it sleeps and the stretch is over, the caller goes on. Once in a process.
#pragma once

#include <ucontext.h>

#include <cstdint>
#include <functional>
#include <string>

class SteppedProgram {
public:
    // No sleep is stretched beyond `frame_ms`, so that is the most that one pass of its loop makes up for.
    // The clock begins at `now_ms`.
    SteppedProgram(std::string command_line, uint32_t frame_ms, uint32_t now_ms);
    SteppedProgram(const SteppedProgram&) = delete;
    SteppedProgram& operator=(const SteppedProgram&) = delete;
    ~SteppedProgram();

    // With 0 it runs until it first sleeps. Nothing once it has ended.
    void Run(uint32_t ms);

    bool HasEnded() const { return ended_; }

    // Runs inside the program whenever that looks at the clock, as it does while it loads.
    std::function<void()> on_clock_read;

private:
    struct Side {
        ucontext_t context;
        const void* stack = nullptr;
        size_t stack_size = 0;
    };

    static void Main();
    static uint32_t Now();
    static void Sleep(uint32_t ms);
    static void Switch(Side& from, Side& to);

    std::string command_line_;
    uint32_t frame_ms_;
    uint32_t stop_ms_ = 0;
    Side caller_, program_;
    bool inside_ = false;
    bool ended_ = false;
};
