// settings/profile.h
//
// The five players who may share this machine: each has a name, his progress, his options and keys ("player.sav") and
// his loadouts ("weapon.sav", one for each expansion). The files hold the records as they are.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "core/fixed_text.h"
#include "session/game_record.h"
#include "settings/key_list.h"
#include "settings/loadout_text.h"

inline constexpr int kProfileCount = 5;
inline constexpr int kChatMacros = 10;
inline constexpr size_t kMaxProfileName = 15;
inline constexpr uint32_t kProfileUnnamed = 0x1;

// How he steers. Not 0 = yes.
struct ControlOptions {
    int32_t mouse_enabled;
    int32_t mouse_sensitivity;  // 1 to 511
    int32_t invert_mouse;
    int32_t joystick_enabled;
    int32_t invert_joystick;
    int32_t rotation_axis;
    int32_t force_feedback;  // with the joystick only
    int32_t invert_z;
    int32_t invert_rotation;
    int32_t hat;
};

// The file also has options that no page offers and no rule asks for. They have only a number here, and are kept.
struct PlayerProfile {
    std::array<char, 4> version;
    FixedText<31> name;
    std::array<uint8_t, 16> spare1;
    uint32_t flags;  // kProfileUnnamed
    uint32_t carried_flags;

    int32_t last_mission;                               // its `list_index`
    std::array<std::array<uint8_t, 32>, 16> completed;  // by `list_index` and `slot`
    std::array<FixedText<39>, kChatMacros> macros;
    std::array<uint8_t, 356> spare2;
    int32_t completed_count;

    // When he plays alone. No page offers these, on purpose: missions are made for what a new profile has.
    RealismOptions realism;
    int32_t difficulty;
    std::array<int32_t, 7> spare3;

    int32_t intro;  // not 0 = the films have yet to be played
    int32_t option_1408;
    ControlOptions controls;
    int32_t last_weapon;
    int32_t option_1456, option_1460, option_1464, option_1468;
    int32_t scope_scale;  // less 128
    int32_t gun_view;     // 0 no gun, 1 the gun, 2 from behind
    int32_t near_view;
    int32_t option_1484, option_1488;
    int32_t keyboard_tips, gameplay_tips;
    int32_t option_1500;
    int32_t z_axis;  // of the joystick
    int32_t auto_reload;
    int32_t option_1512, option_1516;
    int32_t auto_medic_off;

    std::array<uint8_t, 2> voices;  // by side; 0 = the character's own
    std::array<uint8_t, 270> spare4;

    int32_t binding_count;
    std::array<KeyBinding, kMaxKeyBindings> bindings;
};
static_assert(sizeof(PlayerProfile) == 15480);
static_assert(offsetof(PlayerProfile, last_mission) == 60 && offsetof(PlayerProfile, macros) == 576 &&
              offsetof(PlayerProfile, completed_count) == 1332 && offsetof(PlayerProfile, difficulty) == 1372 &&
              offsetof(PlayerProfile, controls) == 1412 && offsetof(PlayerProfile, gun_view) == 1476 &&
              offsetof(PlayerProfile, z_axis) == 1504 && offsetof(PlayerProfile, voices) == 1524 &&
              offsetof(PlayerProfile, binding_count) == 1796);

struct SideLoadouts {
    uint8_t char_class;
    uint8_t nationality;
    uint8_t division;
    uint8_t spare;
    uint16_t avatar;                    // a combo code
    std::array<LoadoutText, 16> lists;  // by class, from kClassMedic

    // A class that players cannot choose has the nearest one's.
    LoadoutText& ListOf(int of_class);
};
static_assert(sizeof(SideLoadouts) == 32774);

struct ProfileLoadouts {
    std::array<SideLoadouts, 2> sides;
    LoadoutText start;  // what he starts with when the mission does not say
};
static_assert(sizeof(ProfileLoadouts) == 67596);

inline std::array<PlayerProfile, kProfileCount> Profiles;
inline std::array<ProfileLoadouts, kProfileCount> ProfileLoadoutBlocks;

// Those that GameCfg.player_index names.
PlayerProfile& profile_Active();
ProfileLoadouts& profile_ActiveLoadouts();

// A file that is missing, foreign or short leaves the defaults: the first profile is then named after the user.
void profile_Load();

// False when a file could not be written; it is then as it was.
bool profile_Save();
inline bool profile_Unwritten = false;  // the last time failed

void profile_Reset(PlayerProfile& profile, ProfileLoadouts& loadouts);

// What a new profile starts a mission with.
LoadoutText profile_DefaultLoadout();

// What a new profile has for that side and class.
LoadoutText profile_ClassKit(size_t side, int char_class);

// The current list of commands, with the profile's keys for those that it knows.
void profile_MergeBindings(PlayerProfile& profile);

// Makes the active profile's keys those of the game.
void profile_CopyStartValues();

// Notes a mission that was won alone, and saves.
void profile_RecordGameEnd();
