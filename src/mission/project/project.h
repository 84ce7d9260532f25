// mission/project/project.h
//
// Mission projects: what an editor writes, as a mark-up document in plain text (".npj") or compressed (".npz").
// A project places objects and routes like a mission file, but has no events, areas or zones: its script is its plot.
// Its heights count from the ground, so the terrain is loaded after it and mission_PlaceOnTerrain ends the work.
#pragma once

#include <optional>
#include <string_view>

#include "mission/mission_header.h"

// Takes the place of mission_Open and mission_Load. False, with a line that says why, when the file is missing or
// damaged.
bool npz_LoadMission(std::string_view file, bool loose);

// For the mission list: a header with the project's flags, name and designer.
std::optional<MissionHeader> npz_ReadHeader(std::string_view file, bool loose);

// On the host, once the terrain and the models are there: lifts the objects onto the ground, and gives the world the
// project's sky, clock and tiles.
void mission_PlaceOnTerrain();
