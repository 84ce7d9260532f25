// weapons/local_player.h
//
// The user's own soldier, and what belongs to the user rather than to him: his inventory, his optics, the flashes on
// his screen, his goals. There is one record; player_initPlayer fills it when a mission starts, and player_UpdateFrame
// keeps it up. What he does with his weapon is in weapons/player/. Units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>

#include "code/weapons/invslot.h"
#include "core/fixed_text.h"

struct DCB;
struct HudMarker;
struct WeaponDef;

inline constexpr int kMaxGoals = 129;
inline constexpr int32_t kFullFlash = 255;
inline constexpr int32_t kMostNvgGain = 4;
inline constexpr int32_t kSightDotSizes = 3;
inline constexpr int32_t kEyeHeight = 0xB333;  // above his `loc`, until his skeleton says where it is

struct LocalPlayerState {
    DCB* dcb = nullptr;  // null before a mission starts

    // His weapons.
    Inventory* slots = nullptr;       // null before a mission starts
    InvSlot* chosen_slot = nullptr;   // what he is switching to, or else has in hand
    InvSlot* special_slot = nullptr;  // the "QuickSwitch" weapon ...
    InvSlot* return_slot = nullptr;   // ... and what he goes back to after it
    int32_t wanted_slot = 0;          // the number of the one he chose last
    AmmoCounts class_counts = {};     // loose rounds, by ammunition class
    AmmoCounts bucket_counts = {};    // rounds in shared clips, by ammunition bucket
    int32_t fire_hold_tick = 0;       // when he began to wind up a throw; 0 = he does not

    // His aim.
    bool aimed = false;                // the weapon is raised to the eye
    bool aimed_saved = false;          // it was when the reload began, and will be again
    int32_t sight_dot = 0;             // size of the sights' dots, 0 to 2
    int32_t scope_range = 0;           // that a "ForceScoped" weapon's sight is set to
    int32_t absorb_pitch = 0;          // elevation of an "AbsorbPitch" weapon, above its lowest
    std::array<int32_t, 3> sway = {};  // offset, speed and push of the view, up and down

    // The weapon before the camera.
    Placement gun_offset = {};  // from its pose at rest
    Placement weapon_loc = {};
    FixMatrix weapon_matrix = {};

    // Where his shell would come down.
    FixVec3 impact_point = {};  // his own position when there is no such place
    int32_t impact_range = 0;
    int32_t impact_spread = 0;           // twice what his aiming error makes of that range
    HudMarker* impact_marker = nullptr;  // that shows it on the map

    // His body.
    bool want_crouch = false, want_prone = false;  // as the host has granted
    bool moving_keys = false;                      // one of them is down
    int32_t saved_pitch = 0;                       // when he last stepped off a ladder; only saved
    int32_t location_id = 0;                       // number of the place he is in
    int32_t death_tick = 0;                        // when he last died or came back
    int32_t medic_wait = 0;                        // until he may call for one again

    // His optics.
    bool binoculars = false;        // switched on, ...
    bool binocular_raised = false;  // ... held up in this tick, ...
    bool binocular_view = false;    // ... and looked through
    int32_t jitter[2] = {};         // the binoculars look this far beside the aim: yaw and pitch
    bool nvg = false;               // night vision is on
    int32_t nvg_gain = 0;           // 0 to 4
    bool nvg_scoped = false;        // switching it on took the weapon from his eye

    // His screen. The three flashes fade from at most kFullFlash.
    int32_t hurt_level = 0;  // shakes his view
    int32_t hit_flash = 0;   // red
    int32_t whiteout = 0;    // white
    int32_t fade_count = 0;  // a shade that the host sets and clears
    int32_t lock_warn = 0;   // ticks left of the warning of a missile

    // The free view.
    DCB* view_target = nullptr;
    int32_t view_yaw = 0, view_pitch = 0;

    // His map.
    int32_t radar_scale = 0, map_scale = 0;  // 16.16
    DCB* map_cursor = nullptr;
    std::array<DCB*, 16> marked = {};  // two rows of eight

    // His goals.
    DCB* goal = nullptr;  // that the display points to
    int32_t goal_count = 0;
    std::array<DCB*, kMaxGoals> goal_list = {};
    uint32_t finish_tick = 0;  // of the world, when a single-player mission ended: for a time bonus

    // Saved games have room for these, and nothing else has a use for them.
    int32_t play_phase = 0, radio_tick = 0;
    int32_t session_mode = 0;  // GameRecord.view_value at the start
    int32_t map_switch_a = 0, map_switch_b = 0;
    uint32_t display_bits = 0, objective_bits = 0;

    // The line in the middle of the screen, such as what he has just picked up.
    FixedText<255> centre_text = {};
    uint32_t centre_text_tick = 0;
};

inline LocalPlayerState LocalPlayer;

// For trying out a weapon: two key actions raise and lower it. No weapon asks for it at present.
inline int32_t wpn_AdjustValue = 0;

// At full strength night vision shows this share of the light that is there, and adds this much for each step of the
// environment's gain.
inline constexpr float kNvgLightShare = 0.25f;
inline constexpr float kNvgGlow = 0.0015625f;
inline float player_NvgStrength() { return static_cast<float>(LocalPlayer.nvg_gain + 1) * 0.2f; }

inline bool player_IsLocal(const DCB& object) { return &object == LocalPlayer.dcb; }

// Clears the record, finds his soldier, arms him and lists his goals. When there is no such soldier that is reported,
// the answer is false, and the game goes on without one.
bool player_initPlayer();

// Once a tick, on a machine with a local player.
void player_UpdateFrame();

// The player's soldier with this machine's connection id; null when there is none.
DCB* player_FindOwnDcb();

// His slot, when it holds a weapon, and that weapon; else null.
InvSlot* player_HeldSlot();
WeaponDef* player_HeldWeapon();

// Carrying his inventory from one mission over to the next, where it lies in the host's record of him.
void player_KeepLocalSlots();
void player_AdoptLocalSlots();

void player_ResetCrosshair();

// Clears the record's links to an object that is being freed, his own soldier aside.
void player_ForgetObject(const DCB& object);

// He has been hurt: the screen flashes, and the display shows from where. There may be no attacker.
void player_DamageFeedback(const DCB* attacker, FixVec3 source);
