// server/players/player_entries.h
//
// What every player's machine is told of who plays (netgame/player_list.h).
#pragma once

struct SrvPlayer;

// To everybody, when he comes, goes, or anything in his entry changes.
void server_AnnouncePlayer(const SrvPlayer& player);
void server_AnnounceDeparture(const SrvPlayer& player);

// The whole list, to one who has just come.
void server_SendPlayerList(const SrvPlayer& to);
