// loop/steps.h
//
// A mission's start, its tick and its end are each a table of steps in a fixed order: when a step is due, and what it
// does. The same tables serve a single player, a host, a dedicated server and a client.
#pragma once

#include <span>

#include "netgame/net_game.h"

struct SessionStep {
    using Condition = bool (*)();

    constexpr SessionStep(Condition when, void (*run)()) : when(when), run(run) {}

    // A step that answers false ends the walk through its table.
    constexpr SessionStep(Condition when, bool (*attempt)()) : when(when), attempt(attempt) {}

    Condition when;
    void (*run)() = nullptr;
    bool (*attempt)() = nullptr;
};

inline bool game_RunSteps(std::span<const SessionStep> steps) {
    for (const SessionStep& step : steps) {
        if (!step.when()) continue;
        if (step.run) step.run();
        if (step.attempt && !step.attempt()) return false;
    }
    return true;
}

namespace when {

inline bool Always() { return true; }
inline bool Host() { return NetGame.is_host; }
inline bool Client() { return NetGame.IsClient(); }
inline bool Networked() { return NetGame.networked; }
inline bool Playing() { return NetGame.has_local_player; }

template <SessionStep::Condition... kConditions>
bool All() {
    return (kConditions() && ...);
}

template <SessionStep::Condition kCondition>
bool Not() {
    return !kCondition();
}

}  // namespace when
