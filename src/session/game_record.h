// session/game_record.h
//
// What a game is played with: the mission, who the player is, and his settings as they hold for this game.
// The menus choose the mission, and cfg_ApplyToGame fills the rest before every start. The host's rules are in
// server/settings.h; how the player steers is read from his profile (settings/profile.h).
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "browser/web_text.h"
#include "code/avatars/charattr.h"
#include "core/flag_set.h"
#include "settings/loadout_text.h"

enum class WindSetting : int32_t { kMission = 0, kNone = 1, kRandom = 2 };

// From the host's settings in a network game, else from the profile. Not 0 = yes.
struct RealismOptions {
    int32_t no_char_abilities;  // no class has any yet
    int32_t no_weapon_recoil;
    int32_t no_crosshair_spread;
    int32_t no_scope_drift;
    int32_t dropped_weapons_vanish;
    int32_t no_drop_weapons;
    int32_t no_respawn_with_primary;
    int32_t gps_icons;
    WindSetting wind;
};

// Rules for the local player that no setting changes.
struct SessionSwitches {
    bool weapon_page_anywhere = false;  // the "use" key opens it, not only in an armoury
    bool quick_switch = false;          // the weapon is not seen to go down when he changes it
    bool gun_hidden = false;            // no weapon before the camera
    bool zero_may_be_off = false;       // in a network game too
    bool no_auto_zero = false;          // a sliding sight mark does not follow the weapon's first distance
    uint32_t team_mask = 0;             // bit n: goals that are meant for team n are passed over
};

// The host's "mpattrib".
enum class GameAttribute : uint32_t {
    kNoTracers = 0x1,
    kTeamChange = 0x4,
    kNoFriendlyFireWarning = 0x8,
    kFirstPersonOnly = 0x40,
    kNoFriendlyFire = 0x200,
    kNoFriendlyTags = 0x400,
    kTeamTriggersClaymores = 0x8000,
};

// Who he is on one side.
struct SideChoice {
    uint8_t char_class = kClassRifleman;  // alone: the mission's player type, 1 to 3
    uint16_t avatar = 0;                  // a combo code
    uint8_t voice = 0;                    // his soldier's `loadout`
};

// Teams 1 and 3 are the first side.
constexpr size_t game_SideOfTeam(int team) { return team == 1 || team == 3 ? 0 : 1; }

inline constexpr int kLoadoutWeapons = 255;
using WeaponAvailability = std::array<int32_t, kLoadoutWeapons>;  // by row of settings/weapon_list.h
inline constexpr int32_t kWeaponNever = 0;
inline constexpr int32_t kWeaponAlways = 1;
inline constexpr int32_t kWeaponInArmoury = 2;
inline constexpr int32_t kWeaponByMission = 3;

inline constexpr uint16_t kAllClasses = 0x3FF;  // a bit for each class number

struct GameRecordValues {
    // The mission.
    std::string mission_file;
    bool loose_file = false;  // it lies in the folder, not in an archive
    std::string mission_title;
    std::string game_title;  // the same, shorter

    // The player.
    std::string player_name;
    std::array<SideChoice, 2> sides = {};
    LoadoutText loadout = {};               // what he starts with; a single-player mission puts its own list here
    std::vector<NamedValue> online_values;  // what the online service keeps of him

    // What he may have and do.
    WeaponAvailability weapon_availability = {};
    uint16_t class_mask = kAllClasses;
    RealismOptions realism = {};
    SessionSwitches switches;
    FlagSet<GameAttribute> attributes = {};
    int32_t difficulty = 0;  // alone: -1 easy, 0, 1 hard
    bool permanent_death = false;
    bool spectators_allowed = false;

    // What he sees and hears. Keys change some of these during a game.
    int32_t hud_color_index = 2;
    int32_t hud_detail = 0;
    int32_t crosshairs = 1;
    int32_t crosshairs_color = 2;
    int32_t optic_crosshair_color = 1;
    int32_t showgun = 3;
    bool chase_view = false;    // he starts behind his soldier
    int32_t view_value = 6;     // only saved games ask for it
    int32_t scope_scale = 128;  // 128 to 511
    bool no_blood = false;
    bool no_casings = false;  // what a gun throws out as it recoils
    bool no_smoke = false;    // of a hot barrel
    bool auto_medic = true;

    uint32_t carried_flags = 0;  // the mission flag word of the last mission that he won; kept in his profile

    const SideChoice& SideOf(int team) const { return sides[game_SideOfTeam(team)]; }
};

inline GameRecordValues GameRecord;
