// server/rules/score_list.h
//
// The players' scores, as every player's machine lists them during a game (hud/kill_list.h). Their columns come with
// the rules.
#pragma once

struct SrvPlayer;

// Tells everybody what has changed, every other second.
void server_TickScores();

// The whole list, to one who has just come.
void server_SendScores(const SrvPlayer& to);
