// session/spectator.h
//
// A player who only watches: he flies a free camera with the movement keys, or follows another player's soldier.
#pragma once

#include <cstdint>

struct DCB;

enum class SpectateMode : int32_t { kFree = 0, kFollow = 1 };

struct SpectatorState {
    bool on = false;
    bool free_choice = false;  // the host may name any object to follow
    SpectateMode mode = SpectateMode::kFree;
    DCB* target = nullptr;
    int32_t label_ticks = 0;  // that the HUD names the mode

    bool Follows() const { return on && mode == SpectateMode::kFollow && target; }
};
inline SpectatorState Spectator;

// The local player looks on from now on, or plays again. The HUD shows him what a spectator needs.
void spectate_Switch(bool on);

// Follows that object, when it is another player's living soldier.
void spectate_SetTarget(DCB* object);

// Follows the next such soldier (1) or the one before (-1). Without one the free camera returns.
void spectate_CycleTarget(int direction);

// Gives movement actions their meaning for a spectator. True when the action is thereby done.
bool spectate_MapKeyAction(int32_t value, int32_t action);

// Switches between the free camera and following.
void spectate_KeyAction();

// Puts his own soldier, whom nobody sees, at the camera: the host tells him most of what is near that.
void spectate_GoAlong();
