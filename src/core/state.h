// core/state.h
//
// The main loop. The game is a sequence of states, one at a time: the loop ticks the current state 62.5 times a
// second and draws it once per pass. A state pumps the window's messages in its tick, names its successor with
// state_Switch and ends by answering non-zero from its tick.
//
// The loop counts time in sixteenths of a millisecond.
#pragma once

#include <cstdint>

// Any routine may be null. A state without a tick ends at once.
struct GameState {
    const char* name;
    void (*enter)() = nullptr;
    int32_t (*tick)() = nullptr;
    void (*draw)() = nullptr;
    void (*leave)() = nullptr;
    const char* menu = "";  // the menu page that the state opens with; the loop does not read it
};

inline constexpr uint32_t kTickMs = 16;

// Taken every two seconds.
struct LoopFigures {
    int32_t frames_per_second = 0;
    int32_t slowest_frame_rate = 0;
    int32_t fastest_frame_rate = 0;
    int32_t tick_load = 0;  // percent of the 16 ms that a tick may take
};

// Since the program began.
struct LoopTotals {
    uint64_t ticks = 0;
    uint64_t frames = 0;
};

inline const GameState* state_Current = nullptr;
inline const GameState* state_Next = nullptr;  // when null as a state ends, the program ends

inline uint32_t state_FrameTime = 0;  // this pass's smoothed time, which the next pass smooths with; 0: no history
inline int32_t state_TicksThisPass = 0;
inline bool state_FirstTick = false;     // no tick of this pass has finished yet
inline bool state_LastTick = false;      // the running tick is the last of this pass
inline bool state_SkipDrawTime = false;  // a draw routine sets this when the game must not make up for its time
inline bool state_MusicActive = false;   // the loop feeds the music after every draw

inline LoopFigures LoopStats;
inline LoopTotals state_Totals;

// Names the state that follows when the current one ends, and drops waiting key events. Nothing is drawn until
// then. Null takes a switch back.
void state_Switch(const GameState* next);
