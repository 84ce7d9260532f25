// program/loop.cpp
#include "program/loop.h"

#include <algorithm>
#include <utility>

#include "audio/music.h"
#include "glib/glib.h"
#include "netgame/net_game.h"
#include "platform/gfx/device.h"
#include "platform/time.h"
#include "session/input/keyboard.h"
#include "settings/game_cfg.h"

namespace {

constexpr uint32_t kUnitsPerMs = 16;
constexpr uint32_t kUnitsPerSecond = 1000 * kUnitsPerMs;
constexpr uint32_t kStepsPerTick = 4;
constexpr uint32_t kTickTime = kTickMs * kUnitsPerMs;
constexpr uint32_t kStepTime = kTickTime / kStepsPerTick;
constexpr uint32_t kLongestPass = kUnitsPerSecond / 2;  // what a stall takes beyond this is lost to the game
constexpr uint32_t kMostGatheredMs = 1000;  // more than any pass keeps; the units of a pause of days would wrap
constexpr uint32_t kStatsPeriod = 2 * kUnitsPerSecond;
constexpr int kMostLockWaits = 500;

uint64_t PicturesShown() {
    const gfx::Device* device = GLib::GetDevice();
    return device ? device->Stats().presents : 0;
}

// What the next LoopStats are made from.
struct StatsPeriod {
    uint32_t frames = 0;
    uint32_t time = 0;
    uint32_t ticks = 0;
    uint32_t ms_in_ticks = 0;
    uint32_t shortest_frame = kStatsPeriod;
    uint32_t longest_frame = 1;
};

class Loop {
public:
    explicit Loop(const LoopClock& clock) : clock_(clock) {}

    void RunState(const GameState& state) {
        if (state.enter != nullptr) {
            state.enter();
            ForgetThePast();
        }
        last_ms_ = clock_.now_ms();
        while (RunPass(state)) {
        }
        if (state.leave != nullptr) state.leave();
    }

private:
    // Entering may have loaded for seconds, which say nothing about the frames to come.
    void ForgetThePast() {
        due_ = kUnitsPerMs;
        step_ = 0;
        state_FrameTime = 0;
        frame_time_ = 0;
        LoopStats = {};
        period_ = {.shortest_frame = period_.shortest_frame, .longest_frame = period_.longest_frame};
    }

    // False when the state has ended.
    bool RunPass(const GameState& state) {
        GatherTime();
        SmoothTime();
        if (GameCfg.lock_framerate != 0 || NetGame.IsDedicated() || showed_nothing_) WaitForATick();
        CountFrame();
        if (state.tick == nullptr) return false;

        const bool goes_on = RunTicks(state);
        period_.ms_in_ticks += clock_.now_ms() - last_ms_;
        if (state_Next != nullptr) return goes_on;
        if (goes_on && state.draw != nullptr) Draw(state);
        if (state_MusicActive) music_Update();
        return goes_on;
    }

    void GatherTime() {
        const uint32_t now = clock_.now_ms();
        const uint32_t passed = std::min(now - last_ms_, kMostGatheredMs) * kUnitsPerMs;
        due_ += passed;
        frame_time_ += passed;
        last_ms_ = now;
    }

    void SmoothTime() {
        if (due_ > kLongestPass) {
            // As history, the stall would be paid out again over the next passes, and the game would race.
            due_ = kLongestPass;
            state_FrameTime = 0;
            return;
        }
        if (state_FrameTime != 0) due_ = (7 * state_FrameTime + due_ + 4) >> 3;
        state_FrameTime = due_;
    }

    // A fast machine spends most of its time here, so this is where a stall is likeliest to find it.
    void WaitForATick() {
        for (int waits = 0; due_ < kTickTime && waits < kMostLockWaits; ++waits) {
            clock_.sleep((kTickTime - due_ + kUnitsPerMs - 1) / kUnitsPerMs);
            GatherTime();
        }
        due_ = std::min(due_, kLongestPass);
    }

    void CountFrame() {
        const uint32_t time = std::exchange(frame_time_, 0);  // what is due also holds what the last pass left over
        period_.time += time;
        period_.frames += 1;
        period_.longest_frame = std::max(period_.longest_frame, time);
        period_.shortest_frame = std::min(period_.shortest_frame, time);
        if (period_.time < kStatsPeriod) return;

        LoopStats.tick_load = period_.ms_in_ticks * 100 / (kTickMs * std::max(period_.ticks, 1u));
        LoopStats.frames_per_second = period_.frames * kUnitsPerSecond / period_.time;
        LoopStats.fastest_frame_rate = kUnitsPerSecond / std::max(period_.shortest_frame, kUnitsPerMs);
        LoopStats.slowest_frame_rate = kUnitsPerSecond / period_.longest_frame;
        period_ = {};
    }

    // Time is spent in steps of 4 ms, and every fourth step is a tick. False when a tick has ended the state.
    bool RunTicks(const GameState& state) {
        const uint32_t steps_since_tick = (step_ + kStepsPerTick - 1) % kStepsPerTick;
        state_TicksThisPass = (steps_since_tick + due_ / kStepTime) / kStepsPerTick;
        state_FirstTick = true;

        bool goes_on = true;
        for (; goes_on && due_ >= kStepTime; ++step_) {
            due_ -= kStepTime;
            state_LastTick = due_ < kTickTime;
            if (step_ % kStepsPerTick != 0) continue;
            ++period_.ticks;
            ++state_Totals.ticks;
            goes_on = state.tick() == 0;
            state_FirstTick = false;
        }
        return goes_on;
    }

    void Draw(const GameState& state) {
        const uint64_t pictures = clock_.pictures();
        state_SkipDrawTime = false;
        state.draw();
        showed_nothing_ = clock_.pictures() == pictures;
        ++state_Totals.frames;
        if (state_SkipDrawTime) last_ms_ = clock_.now_ms();
    }

    LoopClock clock_;
    uint32_t last_ms_ = 0;        // time up to here is in due_
    uint32_t frame_time_ = 0;     // since the last pass was counted
    uint32_t due_ = kUnitsPerMs;  // time that the game has not lived through yet
    uint32_t step_ = 0;
    bool showed_nothing_ = false;  // a menu between its ticks, a minimised window: only a tick can change that
    StatsPeriod period_ = {.shortest_frame = 2000};
};

}  // namespace

void state_Switch(const GameState* next) {
    key_ClearEvents();
    state_Next = next;
}

void state_Run(const GameState& first) { state_Run(first, {pl_Ticks, pl_Sleep, PicturesShown}); }

void state_Run(const GameState& first, const LoopClock& clock) {
    Loop loop(clock);
    state_Next = &first;
    while ((state_Current = state_Next) != nullptr) {
        state_Next = nullptr;
        loop.RunState(*state_Current);
    }
}
