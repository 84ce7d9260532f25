// server/joining/loading.h
//
// What the host gives a player's machine while that loads a mission, one answer for each of its requests
// (docs/protocol.md). The host's own player needs none of it.
#pragma once

struct DCB;
struct SrvPlayer;

// The host begins to load a mission, and so must everybody else.
void server_TellMissionStart();

void server_SendSessionInfo(SrvPlayer& player);
void server_SendSessionSetup(SrvPlayer& player);
void server_SendMission(SrvPlayer& player);

// All objects, his own soldier among them; from then on he is told of every change.
void server_SendWorld(SrvPlayer& player);

// He has entered the game.
void server_SendWelcome(const SrvPlayer& player);

// One object, to him and to everybody. Nothing for one without an item.
void server_SendObject(const SrvPlayer& player, const DCB& object);
void server_AnnounceObject(const DCB& object);
