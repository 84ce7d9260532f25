#include "program/loop.h"

#include <gmock/gmock.h>

#include <functional>
#include <span>

#include "settings/game_cfg.h"

namespace {

using testing::ElementsAre;

uint32_t g_now = 0;
uint32_t g_oversleep_ms = 0;  // the next sleep takes that much longer
uint64_t g_pictures = 0;
constexpr LoopClock kTestClock = {[] { return g_now; },
                                  [](uint32_t ms) { g_now += ms + std::exchange(g_oversleep_ms, 0); },
                                  [] { return g_pictures; }};

struct Pass {
    uint32_t time;  // when it was drawn, from the start
    uint32_t frame_time;
    int ticks;
    LoopFigures stats;
};

struct Scene {
    bool locked = false;
    uint32_t until_ms = 0;
    std::function<uint32_t(size_t pass)> draw_ms;
    uint32_t tick_ms = 0;
    bool changes_by_tick = false;  // it draws nothing otherwise, as a menu does
};

// Runs a state whose ticks and draws take the scene's times. The clock wraps a second after the start.
std::vector<Pass> Play(const Scene& scene) {
    constexpr uint32_t kStart = -1000u;
    static const Scene* playing;
    static std::vector<Pass> passes;
    static int ticks;
    playing = &scene;
    passes.clear();
    ticks = 0;
    g_now = kStart;
    GameCfg.lock_framerate = scene.locked;

    const GameState state = {
        .name = "Scene",
        .enter = [] {},
        .tick = []() -> int32_t {
            EXPECT_EQ(state_FirstTick, ticks == 0);
            EXPECT_EQ(state_LastTick, ++ticks == state_TicksThisPass);
            g_now += playing->tick_ms;
            return !passes.empty() && passes.back().time >= playing->until_ms;
        },
        .draw =
            [] {
                EXPECT_EQ(ticks, state_TicksThisPass);
                g_pictures += ticks > 0 || !playing->changes_by_tick;
                passes.push_back({g_now - kStart, state_FrameTime, std::exchange(ticks, 0), LoopStats});
                g_now += playing->draw_ms(passes.size() - 1);
            },
    };
    state_Run(state, kTestClock);
    return passes;
}

int TicksBetween(const std::vector<Pass>& passes, uint32_t from_ms, uint32_t to_ms) {
    int ticks = 0;
    for (const Pass& pass : passes) ticks += pass.time >= from_ms && pass.time < to_ms ? pass.ticks : 0;
    return ticks;
}

TEST(Loop, SmoothsTimeAndCarriesWhatIsLeftOver) {
    const auto passes = Play({.until_ms = 50, .draw_ms = [](size_t pass) { return pass == 3 ? 20 : 10; }});
    std::vector<std::pair<uint32_t, int>> seen;
    for (const Pass& pass : std::span(passes).first(5)) seen.emplace_back(pass.frame_time, pass.ticks);
    using P = std::pair<uint32_t, int>;
    EXPECT_THAT(seen, ElementsAre(P{16, 0}, P{36, 0}, P{56, 0}, P{76, 1}, P{108, 0}));
}

// Every speed and every timer of the game counts on this.
TEST(Loop, TenSecondsGive625TicksAtAnyFrameRate) {
    for (const bool locked : {false, true}) {
        for (const uint32_t frame_ms : {1, 5, 16, 17, 25, 33}) {
            const auto passes = Play({locked, 12'100, [&](size_t) { return frame_ms; }});
            EXPECT_NEAR(TicksBetween(passes, 2000, 12'000), 625, 1) << frame_ms << " ms, locked " << locked;
        }
    }
}

TEST(Loop, AStallIsMadeUpForByHalfASecondAtMostAndTheGameDoesNotRace) {
    // The last is so long that its sixteenths of a millisecond fill 32 bits.
    for (const uint32_t stall_ms : {600u, 2000u, 1u << 28}) {
        const uint32_t resumed = 200 * 16 + stall_ms;
        const auto passes = Play({false, resumed + 3300, [&](size_t pass) { return pass == 200 ? stall_ms : 16; }});
        EXPECT_NEAR(passes[201].ticks, 31.5, 0.5) << stall_ms;
        EXPECT_NEAR(TicksBetween(passes, resumed + 1, resumed + 3201), 200, 1) << stall_ms;
    }
    // A shorter one is paid back in full over the next passes, but for what the smoothing holds.
    const auto passes = Play({false, 7000, [](size_t pass) { return pass == 200 ? 400 : 16; }});
    EXPECT_NEAR(TicksBetween(passes, 3200, 6800), 225, 2);
}

TEST(Loop, AStallWhileTheLockWaitsIsMadeUpForByHalfASecondToo) {
    const auto passes = Play({true, 12'000, [](size_t pass) {
                                  g_oversleep_ms = pass == 200 ? 5000 : 0;
                                  return 1;
                              }});
    const auto resumed = std::ranges::max_element(passes, {}, &Pass::ticks);
    EXPECT_NEAR(resumed->ticks, 31.5, 0.5);
    EXPECT_NEAR(TicksBetween(passes, resumed->time + 1, resumed->time + 3201), 200, 1);
}

TEST(Loop, ADrawCanAskNotToBeMadeUpFor) {
    const auto passes = Play({false, 7000, [](size_t pass) {
                                  state_SkipDrawTime = pass == 200;
                                  return pass == 200 ? 400 : 16;
                              }});
    EXPECT_NEAR(TicksBetween(passes, 3200, 6800), 200, 1);
}

TEST(Loop, TheLockHoldsFastFramesBackAndLeavesSlowOnesAlone) {
    const auto frames_in_ten_seconds = [](uint32_t frame_ms) {
        const auto passes = Play({true, 12'100, [&](size_t) { return frame_ms; }});
        return std::ranges::count_if(passes, [](const Pass& pass) { return pass.time >= 2000 && pass.time < 12'000; });
    };
    EXPECT_NEAR(frames_in_ten_seconds(2), 625, 1);
    EXPECT_EQ(frames_in_ten_seconds(40), 250);
}

// Without it a core is busy for nothing in the menus, and behind a minimised window.
TEST(Loop, RestsWithoutTheLockTooWhileThereIsNothingNewToShow) {
    const auto passes = Play({.until_ms = 12'100, .draw_ms = [](size_t) { return 1; }, .changes_by_tick = true});
    EXPECT_NEAR(TicksBetween(passes, 2000, 12'000), 625, 1);
    const auto is_counted = [](const Pass& pass) { return pass.time >= 2000 && pass.time < 12'000; };
    EXPECT_LE(std::ranges::count_if(passes, is_counted), 2 * 625 + 2);
}

TEST(Loop, PublishesFrameRatesAndTheTicksLoad) {
    const auto passes = Play({.until_ms = 7000, .draw_ms = [](size_t) { return 12; }, .tick_ms = 4});
    EXPECT_EQ(passes[100].stats.frames_per_second, 0);  // not two seconds yet
    const LoopFigures stats = passes.back().stats;
    EXPECT_NEAR(stats.frames_per_second, 62, 1);
    EXPECT_NEAR(stats.tick_load, 25, 1);
    EXPECT_LE(stats.slowest_frame_rate, stats.frames_per_second);
    EXPECT_GE(stats.fastest_frame_rate, stats.frames_per_second);
    EXPECT_NEAR(stats.fastest_frame_rate, stats.slowest_frame_rate, 15);
}

TEST(Loop, StatesFollowOneAnotherAndNothingIsDrawnWhileASwitchWaits) {
    static std::string log;
    static const GameState last = {"last", [] { log += "[last "; }, nullptr, [] { log += "draw "; },
                                   [] { log += "]"; }};
    static const GameState brief = {"brief", nullptr,
                                    []() -> int32_t {
                                        log += state_Current->name;
                                        state_Switch(&last);
                                        return 1;
                                    },
                                    [] { log += "draw "; }};
    const GameState first = {"first", [] { log += "[first "; },
                             []() -> int32_t {
                                 static int tick = 0;
                                 log += std::to_string(++tick) + ' ';
                                 if (tick == 2) state_Switch(&last);
                                 if (tick == 3) state_Switch(nullptr);
                                 if (tick == 4) state_Switch(&brief);
                                 return tick == 5;
                             },
                             [] { log += "draw "; }, [] { log += "]"; }};
    GameCfg.lock_framerate = 1;
    state_Run(first, kTestClock);
    EXPECT_EQ(log, "[first 1 draw 2 3 draw 4 5 ]brief[last ]");
    EXPECT_EQ(state_Current, nullptr);
}

}  // namespace
