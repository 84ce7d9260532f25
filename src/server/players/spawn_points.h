// server/players/spawn_points.h
//
// The points that teams fight over and spawn at, and the vehicles that come back or can be asked for.
// The chain that the points form is in session/team_spawn.h.
#pragma once

#include <cstdint>

struct DCB;
struct SrvPlayer;

// Lists the mission's points (netgame/capture_progress.h).
void psp_ResetList();

// The soldier stands in the object's area in this tick.
void psp_OnEnterArea(DCB& area, DCB& soldier);

// Once a tick: points are taken, and their camps grow and fall.
void server_TickTakeovers();
void server_SendCapturePoints(const SrvPlayer& to);  // to one who has just come

// What a team may call for at its vehicle bays. While lost vehicles come back ("unlimited_vehicles") that is any
// number; else as many of each kind as the mission has placed for it, or names as a vehicle's budget, and what is lost
// is lost.
inline constexpr int32_t kAnyNumberOfVehicles = 255;
struct VehicleCount {
    int32_t left = 0, total = 0;
};
void spawn_FreeMarkerBudgets();
void spawn_MarkerBudgetAdd(const DCB& vehicle);  // one that the mission has placed
VehicleCount spawn_VehiclesFor(int team, int32_t type_id);
void spawn_TakeVehicle(int team, int32_t type_id);

// Mounted guns that stand by themselves come back too, in games between players.
void spawn_CollectRespawnables();
void spawn_FreeRespawnables();
void spawn_TickRespawnables();  // once a tick
