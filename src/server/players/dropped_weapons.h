// server/players/dropped_weapons.h
//
// Weapons that players have laid down. One lies in the world as its "-pwrup" item with the rounds of its clip, until
// a player who has room for it walks over it, or for a minute where the game's rules let them vanish.
#pragma once

#include "core/types.h"

struct DCB;
struct SrvPlayer;
struct WeaponDef;

// Takes it from him with its sub-classes. Nothing when he does not carry it, may not drop it, or there is no room.
void server_DropWeapon(SrvPlayer& player, const WeaponDef& weapon, FixVec3 pos);

bool server_IsDroppedWeapon(const DCB& object);

// Once a tick, on the host.
void server_TickDroppedWeapons();
