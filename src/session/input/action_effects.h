// session/input/action_effects.h
//
// What key actions do, once key_DoAction has let them through. What moves a soldier, or is about what he has in hand,
// is in weapons/player/troop_actions.cpp, which is asked first; all others have a row in the tables here.
#pragma once

#include <span>

#include "session/input/key_actions.h"

struct ActionEffect {
    constexpr ActionEffect(int32_t id, void (*run)()) : id(id), run(run) {}
    constexpr ActionEffect(int32_t id, void (*run)(const InputAction&)) : id(id), run_with(run) {}

    int32_t id;
    void (*run)() = nullptr;
    void (*run_with)(const InputAction&) = nullptr;
};

// The tables, by subject. No id is in two of them.
extern const std::span<const ActionEffect> kGameEffects;  // the mission, overlays, pages and talking
extern const std::span<const ActionEffect> kViewEffects;  // camera, HUD and the developer's pages
extern const std::span<const ActionEffect> kHostEffects;

// Nothing for an action that has no row.
void key_RunEffect(const InputAction& action);

// The next of so many choices; after the last comes the first.
constexpr int32_t key_StepRound(int32_t value, int32_t count) {
    return value >= 0 && value + 1 < count ? value + 1 : 0;
}

inline bool key_Flip(bool& flag) { return flag = !flag; }

// The effect that is no more than that.
template <bool& kFlag>
void key_FlipFlag() {
    key_Flip(kFlag);
}

// Answers with a text of the group "Misc".
void key_ShowMisc(const char* item);
