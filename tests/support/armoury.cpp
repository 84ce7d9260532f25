// tests/support/armoury.cpp
#include "tests/support/armoury.h"

#include "audio/sound_banks.h"
#include "characters/animation/anim_map.h"
#include "code/ammo/ammo_counts.h"
#include "code/ammo/ammodef.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "core/files/seeds.h"
#include "netgame/net_game.h"
#include "render/models/model_cache.h"
#include "session/session.h"
#include "tests/support/reset_game.h"
#include "weapons/local_player.h"
#include "weapons/player/gun_pose.h"
#include "weapons/rounds.h"

// Both files are read even if the first fails, so that the errors of both are reported. Ammunition
// comes first; a weapon's round_type is an index into it.
bool LoadArmoury() {
    sfx_LoadBank("game.lwf", 0);
    const bool ammo_read = ammo_LoadDefs("ammo.def");
    animmap_Init();
    wpn_ResetTable();
    const bool weapons_read = wpn_LoadDefs("weapon.def", kTextSeed);
    wpn_ResolveSpecialItems();
    return ammo_read && weapons_read;
}

ArmouryScope::~ArmouryScope() {
    wpn_ResetTable();
    ammo_FreeAll();
    item_FreeAll();
    modelgpm_UnloadAll();
    animmap_Shutdown();
    sfx_FreeBanks();
}

Armoury::Armoury() { item_AddRecord(); }

std::string Armoury::Load(std::string_view weapons, std::string_view ammo) const {
    folder.PutText("weapon.def", weapons);
    folder.PutText("ammo.def", ammo);
    // LoadArmoury empties the weapons' table but not this one, so a second Load would otherwise
    // add to the first one's ammunition.
    ammo_FreeAll();
    animmap_Init();  // without a game's data it misses its own clip, which is no fault of these files
    return ErrorsOf(LoadArmoury);
}

LocalSoldier::LocalSoldier() {
    NetGame.is_host = true;
    gameTick = 0;
    soldier.loc.pos.z = 10 * kFixOne;
    inv_Clear(*slots, soldier);
    LocalPlayer.dcb = &soldier;
    LocalPlayer.slots = slots.get();
    AimTransition = RaiseTransition = {};  // another fixture may have left its own
}

LocalSoldier::~LocalSoldier() {
    // Rounds keep a pointer to their shooter, and this soldier goes with the pools right after
    // this body.
    rounds_Init();  // those that he has fired
    ResetGame();
}

// The name must be in the table. The class's count is set, not added to, and has to be set before
// the clips are packed from it.
InvSlot& LocalSoldier::Give(std::string_view name) {
    WeaponDef& weapon = *wpn_FindByName(name);
    InvSlot& slot = (*slots)[weapon.SlotNumber()];
    inv_InitSlot(slot, &soldier, &weapon);
    inv_SetAmmoCount(soldier, weapon.ammo_class, weapon.start_rounds);
    inv_RepackClips(weapon.SlotNumber(), soldier);
    return slot;
}

InvSlot& LocalSoldier::Take(std::string_view name) {
    InvSlot& slot = Give(name);
    slot.status = SlotStatus::kDone;
    // Current and chosen slot are the same, so no change of weapon is pending.
    soldier.cur_slot = LocalPlayer.chosen_slot = &slot;
    return slot;
}

void LocalSoldier::Tick(int ticks) const {
    for (; ticks > 0; --ticks) {
        pose_StepTransitions();
        wpn_UpdateAll();
        ++gameTick;
    }
}

std::vector<int> LocalSoldier::HoldTrigger(int ticks) const {
    std::vector<int> shots;
    for (; ticks > 0; --ticks) {
        // Noted before Tick raises gameTick, so a round that leaves in tick 5 is listed as 5.
        const int tick = static_cast<int>(gameTick);
        const int32_t before = inv_LoadedRounds(*soldier.cur_slot, soldier);
        if (before > 0 && inv_IsSlotReady(soldier.cur_slot)) wpn_RequestFireSimple(soldier.cur_slot);
        Tick();
        // A reload raises the count and so is not taken for a shot.
        if (inv_LoadedRounds(*soldier.cur_slot, soldier) < before) shots.push_back(tick);
    }
    return shots;
}
