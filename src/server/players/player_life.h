// server/players/player_life.h
//
// A player's soldier on the host: his weapons, where he appears, and his coming back.
#pragma once

#include <cstdint>

#include "netgame/messages/message.h"

struct DCB;
struct LoadoutText;
struct PersonDcb;
struct SrvPlayer;

// Makes a soldier whom the mission has placed his: with a placement record, and the looks that he has chosen.
void server_AdoptSoldier(SrvPlayer& player, PersonDcb& soldier);

// Makes him one in a network game, hidden until he enters it; a spectator's stays so. Nothing for who has one already.
void server_GiveSoldier(SrvPlayer& player);

// Once a tick while he has a soldier: his death, and the scores that time brings.
void server_TickPlayer(SrvPlayer& player);

// Grants it, and tells him so.
void server_SetPosture(SrvPlayer& player, Posture posture);

// What he may carry of it by his side, his class and this game's rules, and what he is issued in any case.
LoadoutText server_AllowedLoadout(const SrvPlayer& player, const LoadoutText& wanted);

// From his next life on he comes without his main weapon, unless he has nothing else.
void server_LosePrimary(SrvPlayer& player);

// Fills `items` from `loadout`.
void server_BuildItemNameList(SrvPlayer& player);

// Gives his soldier the weapons and clips of `loadout` in place of those he has, and their weight. His machine is told.
void server_RefreshLoadout(SrvPlayer& player);

// Of the weapons and clips that he has now. His load, by which he runs, is on purpose without those that boxes and
// cases gave him: he takes them in passing, and could only walk from there on.
int32_t server_KitWeight(const SrvPlayer& player);

// Tells his machine what he carries, unless that is this one.
void server_SendInventory(const SrvPlayer& player, bool new_life);

// The soldier has taken a power-up.
void server_SendPickup(const DCB& powerup, DCB& taker);

// At the spawn point of that handle, if it is his team's; else, as for kNoHandle, where he began the mission.
void server_PlaceAtSpawnPoint(SrvPlayer& player, uint16_t point);

// A new life, with a full loadout.
void server_RespawnPlayer(SrvPlayer& player, uint16_t point);

// His soldier, who is dead, lives again where he lies, with what he carried.
void server_BringToLife(SrvPlayer& player);
