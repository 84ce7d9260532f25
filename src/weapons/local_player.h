// weapons/local_player.h
//
// The user's own soldier, and what belongs to the user rather than to him.
#pragma once

#include <cstdint>

#include "code/weapons/invslot.h"
#include "core/fixed_text.h"

struct DCB;

struct LocalPlayerState {
    // His weapons.
    Inventory* slots = nullptr;       // null before a mission starts
    InvSlot* chosen_slot = nullptr;   // what he is switching to, or else has in hand
    InvSlot* special_slot = nullptr;  // the "QuickSwitch" weapon
    AmmoCounts class_counts = {};     // loose rounds, by ammunition class
    AmmoCounts bucket_counts = {};    // rounds in shared clips, by ammunition bucket
    bool aimed = false;               // the weapon is raised to the eye
    bool aimed_saved = false;         // it was when the reload began, and will be again

    // The line in the middle of the screen, such as what he has just picked up.
    FixedText<255> centre_text = {};
    uint32_t centre_text_tick = 0;

    DCB* dcb = nullptr;    // null before a mission starts
    bool nvg = false;      // night vision is on
    int32_t nvg_gain = 0;  // 0 to 4

    bool binocular_view = false;  // in this tick
    int32_t jitter[2] = {};       // the binoculars look this far beside the aim: yaw and pitch
    int32_t view_shake = 0;       // ticks
};

inline LocalPlayerState LocalPlayer;

// At full strength night vision shows this share of the light that is there, and adds this much for each step of the
// environment's gain.
inline constexpr float kNvgLightShare = 0.25f;
inline constexpr float kNvgGlow = 0.0015625f;
inline float player_NvgStrength() { return static_cast<float>(LocalPlayer.nvg_gain + 1) * 0.2f; }

inline bool player_IsLocal(const DCB& object) { return &object == LocalPlayer.dcb; }

// Raises his weapon to the eye, or lowers it.
void player_ToggleAim();

// Moves the first-person weapon up into view, or down out of it.
void player_StartGunRaise(bool raise);

// Switches to a usable weapon in the category of that slot.
void player_SwitchWeaponSlot(int slot_number);

// Whether the weapon that he holds or mans shows the world by its heat.
bool player_UsesHeatSight();

// Whether he looks through a "Scoped" weapon's optic, or over a "Sighted" one's sights, and the zoom step: 1 or more.
bool player_GetWeaponZoom();
bool player_GetScopeZoom();
int32_t player_GetZoomLevel();

// Whether the weapon is a mounted one, whose optic is the view itself.
bool player_WeaponFlagCheck();
