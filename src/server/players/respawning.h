// server/players/respawning.h
//
// When the fallen come back. A player names a place, and may think better of it while he waits: until he has lain for
// the host's "timeout", and at a spawn point until that lets its next men in ("spawnregulator_lfp" for one with a camp,
// "spawnregulator_psp" for the others). Nobody comes back where death is for good.
#pragma once

#include <cstdint>

struct SrvPlayer;

bool server_MayComeBack();

// Who leaves fallen and joins the mission again has not won a life by that, where death is for good: he lies there as
// before. He is known by his machine, or by his address if he does not name it.
void server_NoteFallen(const SrvPlayer& player);
void server_LetFallenLie(SrvPlayer& player);  // he has come into the mission
void server_ForgetFallen();

// Where he may appear, and when. The fallen are told each second.
void server_TellSpawnPoints(const SrvPlayer& player);

// The point is as in ClientRespawn; one that is not open to him stands for home. Who has only just come appears at
// once.
void server_AskForRespawn(SrvPlayer& player, uint16_t point);

// Where death is for good, the fallen may look on for the rest of the mission, if the host has spectators.
void server_AskToWatch(SrvPlayer& player);
void server_EndWatching(SrvPlayer& player);  // the mission is over

// Once a tick while he is dead: brings him back when it is time, and tells him each second how he stands.
void server_TickFallen(SrvPlayer& player);
