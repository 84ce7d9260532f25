// code/weapons/weapon_file.h
//
// What the files that read "weapon.def" and keep its table need of each other.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "code/avatars/charattr.h"
#include "code/weapons/weapon_states.h"
#include "code/weapons/weapondef.h"

struct ParseTokens;

// The character classes that "charfilter" and "classrounds" can name.
struct WeaponUser {
    std::string_view word;
    int char_class;
    CharFilter filter;
    size_t rounds_index;  // in `class_rounds`
};
inline constexpr WeaponUser kWeaponUsers[] = {
    {"medic", kClassMedic, CharFilter::kMedic, 1},          {"sniper", kClassSniper, CharFilter::kSniper, 2},
    {"gunner", kClassGunner, CharFilter::kGunner, 3},       {"rifleman", kClassRifleman, CharFilter::kRifleman, 5},
    {"engineer", kClassEngineer, CharFilter::kEngineer, 6},
};

// By WeaponState: what an "action" line calls it, and the routine of an action that names none.
struct WeaponStateName {
    std::string_view word;
    ActionFn routine;
};
inline constexpr WeaponStateName kWeaponStateNames[kWeaponStateCount] = {
    {"idle", wpn_std_idle},         {"emptyidle", wpn_std_emptyidle},   {"fire", wpn_std_fire},
    {"recoil", wpn_std_recoil},     {"reload", wpn_std_reload},         {"empty", wpn_std_empty},
    {"switchto", wpn_std_switchto}, {"switchfrom", wpn_std_switchfrom}, {"switchrank", wpn_std_switchrank},
    {"scopeup", wpn_std_scopeup},   {"scopedown", wpn_std_scopedown},   {"overheated", wpn_std_idle},
};

// The record of that name or else the next unused one, with nothing but the name. Null when the table is full.
WeaponDef* wpn_DeclareRecord(std::string_view name);

// Takes a line inside a block that sets a member. A wrong one is reported.
void wpn_ReadKeyword(WeaponDef& weapon, const ParseTokens& line);

// The class that the line's first value names, declared if need be; kNoAmmoClass, and a report, when it cannot be.
int wpn_ReadAmmoClass(const ParseTokens& line);

// `weapon.def: WPN_OWN in item rank with param 65: rank out of range`, without those that are empty.
std::string wpn_Describe(std::string_view weapon, std::string_view item, std::string_view param,
                         std::string_view message);

// What is worth a line in the error log, but is no fault of the file's.
void wpn_LogRemark(const WeaponDef& weapon, std::string_view item, std::string_view remark);

// What a block says beyond its record.
struct WeaponBlock {
    std::string anim_file;  // empty = it names none
    uint32_t seed = 0;
};

// Makes a record ready for use: its animation, an action with a routine and delays for every state, its item.
void wpn_FinishRecord(WeaponDef& weapon, const WeaponBlock& block);

// Puts an animation's length in place of the delays that are "auto".
void action_ResolveDelays(ItemAction& action, int32_t anim_ticks);

// Gives the weapon the item that it lies in the world as, which is created the first time; and takes all these
// items' ids back, before the table is filled anew.
void wpn_AssignItemTypeIds(WeaponDef& weapon);
void wpn_ReleaseItemTypeIds();
