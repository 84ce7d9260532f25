// settings/weapon_list.h
//
// The weapons as the menus offer them: their own view of "weapon.def", which they need before any mission has loaded
// the real definitions. Row 0 is "None"; the rows are numbered as the game's weapons are.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "session/game_record.h"

struct LoadoutWeapon {
    std::string name;
    bool selectable = false;
    int32_t subclasses = 0;  // so many rows after it are its variants
    bool is_variant = false;
    std::string menu_text;
    std::string tooltip;  // the armoury shows none
    std::string icon;
    WeaponClass weapon_class = WeaponClass::kAccessory;
    FlagSet<TeamFilter> team_filter = {};
    FlagSet<CharFilter> char_filter = {};
    FlagSet<WeaponFlag> flags = {};
    FlagSet<WeaponFlag2> flags2 = {};
    float weapon_weight = 0;  // pounds

    // A variant has only these.
    std::string round_type;  // as the player reads it
    int32_t start_rounds = 0;
    int32_t clip_size = 0;
    int32_t max_clips = 0;
    float clip_weight = 0;
};

// Reads "weapon.def". Weapons beyond kLoadoutWeapons are left out.
void wpndef_Load();

// The same for another expansion. What the player allows of the weapons (GameCfg.avail_wpn) goes by their names.
void cfg_LoadWeaponList();

std::span<const LoadoutWeapon> wpndef_Rows();

// Without regard to case.
std::optional<int> wpndef_FindByName(std::string_view name);

// Whether a soldier of that side (0 blue, 1 red) and class may choose it. Classes below kClassMedic, who play alone,
// may carry everything.
bool wpndef_MayCarry(const LoadoutWeapon& weapon, size_t side, int char_class);

// What he has without choosing it: his side's knife, and a medic his bag.
std::vector<LoadoutItem> wpndef_StandardIssue(size_t side, int char_class);

// From a mission's list: for each weapon its name and its value, both ended by a zero. A weapon that it does not name
// is always there, and a variant is as its weapon.
WeaponAvailability wpndef_SetAvailability(std::span<const char> list = {});

// From a value for each row, where -1 leaves it to the mission.
WeaponAvailability wpndef_SetAvailability(const WeaponAvailability& by_row);

// The weapons of a loadout, each followed by its sub-classes; the other entries are left empty.
void wpndef_WeaponList(std::span<LoadoutEntry> entries, const LoadoutText& loadout);
