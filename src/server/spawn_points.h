// server/spawn_points.h
//
// The points that teams fight over and spawn at, and the vehicles that come back or can be asked for.
// The chain that the points form is in session/team_spawn.h.
#pragma once

struct DCB;
struct SrvPlayer;

// Lists the mission's points (netgame/capture_progress.h).
void psp_ResetList();

// The soldier stands in the object's area in this tick.
void psp_OnEnterArea(DCB& area, DCB& soldier);

// Once a tick: points are taken, and their camps grow and fall.
void server_TickTakeovers();
void server_SendCapturePoints(const SrvPlayer& to);  // to one who has just come

// How many vehicles of each kind a team may have: as many as the mission gave it.
void spawn_FreeMarkerBudgets();
void spawn_MarkerBudgetAdd(const DCB& vehicle);
void spawn_BuildMarkerLists();

void spawn_CollectRespawnables();
void spawn_FreeRespawnables();
