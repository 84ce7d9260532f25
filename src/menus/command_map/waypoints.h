// menus/command_map/waypoints.h
//
// The waypoints that this player has placed on the command map. Each is an object of the world, and his squad sees it.
#pragma once

#include <span>
#include <string_view>

#include "core/types.h"

struct DCB;

inline constexpr size_t kMostUserWaypoints = 16;

std::span<DCB* const> waypoints_Own();

// False when there are kMostUserWaypoints, or the world has no room for it.
bool waypoints_Place(int32_t x, int32_t y, std::string_view name);
void waypoints_Remove(DCB& waypoint);
void waypoints_RemoveAll();

// The objects have gone with their mission.
void waypoints_Forget();
