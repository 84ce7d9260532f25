// server/rules/game_rules.h
//
// How a game between players is won: by its game type's own rule, or by who leads when the time is up.
// Co-operative missions are decided by their events and scripts, and lost when nobody is left who may come back.
#pragma once

#include <cstdint>

// Once a tick. Ends the mission when its winner is known.
void server_TickGameRules();

// How a side stands, by what the game type counts.
int32_t server_TeamScore(int team);

// Whether the game remembers who has won: only some types do.
bool server_CountsWins();

// Notes the result and what everybody did in GameOverResult, on every machine. 0 = no team has won.
void server_ShowResult(int32_t winner);
