// server/players/teams.h
//
// Which side a player fights on. Where the sides have different passwords, nobody leaves the one that he was let in to.
#pragma once

#include <cstdint>

struct DCB;
struct SrvPlayer;

// For the mission that begins. Who comes anew gets the side that he asks for, unless the host's settings call it
// crowded; else the smaller one.
int8_t server_ChooseTeam(SrvPlayer& player);

// Between two missions, where the host's settings ask for it: the last comers of a side that has too many go over.
void server_BalanceTeams();

// He was put on a side for the balance's sake, and reads so once he is there.
void server_ExplainTeam(SrvPlayer& player);

// At his own wish. Nothing while he fights, nor where nobody may. Who has a password for his side only, or has changed
// a short while ago, reads why not. His next life begins there, with the looks that he has chosen for that side.
void server_ChangeTeam(SrvPlayer& player);

// The mission puts a soldier or a thing on that side. A player stays on it when he comes back to life.
void server_SetSide(DCB& object, int8_t team);
