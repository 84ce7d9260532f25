// code/weapons/weapon_finish.cpp
//
// What becomes of a weapon when its block ends.
#include <algorithm>

#include "characters/animation/anim_map.h"
#include "code/items/itemdef.h"
#include "code/powerup.h"
#include "code/weapons/weapon_file.h"
#include "core/error_log.h"
#include "core/text/text.h"

namespace {

// The type ids that "items.def" leaves to the weapons.
constexpr int32_t kFirstPickupId = 9900;
constexpr int32_t kLastPickupId = 9999;

int32_t g_ids_skipped = 0;  // because other items had them; every later weapon moves up as well

// By WeaponState, for the weapons that find the table of actions full.
std::array<ItemAction, kWeaponStateCount> g_spare_actions;

void Report(const WeaponDef& weapon, std::string_view item, std::string_view param, std::string_view problem) {
    sys_ReportError("%s", wpn_Describe(weapon.name.view(), item, param, problem).c_str());
}

ItemAction& DefaultAction(const WeaponDef& weapon, size_t state) {
    const std::string_view state_name = kWeaponStateNames[state].word;
    const std::string name = text_Format("%s_%s", {weapon.name.view(), state_name});
    if (ItemAction* known = action_Find(name)) return *known;

    wpn_LogRemark(weapon, state_name, "generating default action");
    ItemAction* fresh = action_Declare(name);
    return fresh ? *fresh : g_spare_actions[state];
}

// Gives the animation's length; 0 when the action has none.
int32_t FindAnimation(const WeaponDef& weapon, ItemAction& action, std::string_view state) {
    action.anim_index = -1;
    if (action.anim_name.empty()) return 0;

    const int32_t index = anim_FindActionName(action.anim_name);
    if (!weapon.anim || index < 0 || !anim_HasAction(*weapon.anim, index)) {
        Report(weapon, state, action.anim_name,
               weapon.anim ? "could not find anim" : "Error, need to define a anim adm");
        return 0;
    }
    wpn_LogRemark(weapon, state, "anim for action found");
    action.anim_index = index;
    return anim_ActionTicks(*weapon.anim, index);
}

void FinishAction(WeaponDef& weapon, size_t state) {
    if (!weapon.actions[state]) weapon.actions[state] = &DefaultAction(weapon, state);
    ItemAction& action = *weapon.actions[state];
    const WeaponStateName& standard = kWeaponStateNames[state];
    if (action.routine == action_Run) {
        wpn_LogRemark(weapon, standard.word, "assigning default fcn");
        action.routine = standard.routine;
    }
    action_ResolveDelays(action, FindAnimation(weapon, action, standard.word));
}

decltype(ItemDefS::name) PickupName(const WeaponDef& weapon) {
    decltype(ItemDefS::name) name;
    name = text_Format("%s-pwrup", {weapon.name.view()});
    return name;
}

// 0 when there is none left for it.
int32_t FindFreeTypeId(const WeaponDef& weapon, int own_item) {
    int32_t id = kFirstPickupId + wpn_GetIndexOfRecord(&weapon) + g_ids_skipped;
    if (id > kLastPickupId) {
        sys_ReportError("weapon2: error, exceeded allocated item.def range for weapons: %s", weapon.name.c_str());
        return 0;
    }
    for (int other = item_IndexById(id); other != 0 && other != own_item; other = item_IndexById(id)) {
        sys_ErrLog(text_Format("weapon2: %s unable to assign type_id %i, item %s was there, trying higher",
                               {weapon.name.view(), id, ItemDef[other].name.view()}));
        ++g_ids_skipped;
        if (++id >= kLastPickupId) {
            sys_ReportError("weapon2: gave up trying to find a type id: %s", weapon.name.c_str());
            return 0;
        }
    }
    return id;
}

}  // namespace

void wpn_FinishRecord(WeaponDef& weapon, const WeaponBlock& block) {
    if (!block.anim_file.empty()) {
        AnimMap* map = animmap_Load(block.anim_file, block.seed);
        weapon.anim = map ? animmap_AddLayer(*map) : nullptr;
        if (!weapon.anim) Report(weapon, "animadm", block.anim_file, "failed to initialiaze anim object");
    }
    weapon.rounds_per_unit = std::max(weapon.rounds_per_unit, 1);
    for (size_t state = 0; state < weapon.actions.size(); ++state) FinishAction(weapon, state);

    const ItemAction& recoil = weapon.Action(WeaponState::kRecoil);
    // Without the shot's own start delay, on purpose.
    weapon.fire_cycle = weapon.Action(WeaponState::kFire).delay + recoil.start_delay + recoil.delay;

    if (weapon.anim) anim_RestartLayer(*weapon.anim);
    wpn_AssignItemTypeIds(weapon);
}

void action_ResolveDelays(ItemAction& action, int32_t anim_ticks) {
    if (action.start_delay == kAutoDelay) action.start_delay = anim_ticks;
    if (action.delay != kAutoDelay) return;
    // Where both are "auto" the animation counts twice, on purpose.
    action.delay = anim_ticks > action.start_delay ? anim_ticks - action.start_delay : anim_ticks;
}

void wpn_AssignItemTypeIds(WeaponDef& weapon) {
    const auto name = PickupName(weapon);
    int index = item_FindByName(name);
    const int32_t id = FindFreeTypeId(weapon, index);
    if (id == 0) return;
    if (index < 0) index = item_AddRecord();
    if (index < 0) return;

    ItemDefS& item = ItemDef[index];
    powerup_InitClass(item);
    item.name = name;
    item.type_id = weapon.pickup_type_id = id;
    item.graphic = item.graphicx = weapon.third_person_model ? weapon.third_person_model : weapon.first_person_model;
}

void wpn_ReleaseItemTypeIds() {
    g_ids_skipped = 0;
    for (const WeaponDef& weapon : wpn_Records()) {
        const int index = item_FindByName(PickupName(weapon));
        if (index >= 0) ItemDef[index].type_id = 0;
    }
}
