// code/powerup.h
//
// Power-ups: things that lie in the world and give health, ammunition or a weapon to whoever touches them, are gone,
// and may come back. An item becomes one by naming a definition of "powerup.def" with "powerupdef".
#pragma once

#include <string_view>

#include "code/actions/item_action.h"
#include "code/classtables.h"
#include "code/weapons/invslot.h"

inline constexpr int32_t kPowerupFills = -1;  // as an amount: as much as he can have

struct PowerupDef {
    FixedText<16> name;
    ItemAction* pickup;  // null only when the table of actions is full
    ItemAction* respawn;
    int32_t respawn_time;  // seconds; 0 = it does not come back
    int32_t max_respawns;  // how often it can be taken; 0 = no limit
    int32_t hit_points;
    int32_t mana;
    int32_t weapon;  // its index; 0 and -1 = none
    bool all_ammo;
    AmmoCounts ammo;  // by ammunition class
};

inline constexpr int kMaxPowerupDefs = 64;

// When a mission starts, after the weapons. A wrong line is reported and the rest is kept. False, and there are no
// definitions, when the file cannot be read.
bool powerup_LoadDefs(const char* file);

// Releases the definitions. Harmless when there are none.
void powerup_FreeDefs();

// Without regard to case; null when there is none.
PowerupDef* powerup_FindDef(std::string_view name);

// Makes an item a power-up: what a weapon is while it lies in the world.
void powerup_InitClass(ItemDefS& item);

// Binds an object to its item's definition and shows its idle effect. Frees the object when there is no definition.
void powerup_Respawn(DCB& powerup);

// That for every power-up, once the definitions are loaded.
void powerup_ResetAll();

// It is away for so long.
void powerup_Await(DCB& powerup, int32_t ticks);

// A player's soldier touches it. Only the host knows what everybody carries, so a client waits to be told who takes it.
void powerup_Touch(DCB& powerup, DCB& taker);

// Runs its pick-up action, if it has one.
void powerup_Take(DCB& powerup, DCB& taker);

// The routines that the actions of "powerup.def" may name. The subject is the power-up, the actor who takes it.
void powerup_pickup(const ItemAction& action, ActionSubject subject, DCB* actor);
void powerup_respawn(const ItemAction& action, ActionSubject subject, DCB* actor);

// Its class routines.
void powerup_InitDcb(DCB& powerup);
void powerup_Tick(DCB& powerup);
void powerup_Restore(DCB& powerup, SavedObject& record, SavePhase phase);
