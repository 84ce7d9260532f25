// tests/support/mission_text.h
//
// A mission for one test, from a text in the form of docs/missions.md:
//
//     PutMission(folder, "duel", R"(
//         terrain isle1
//         start 280 -560
//         place "Galesworn Rifleman" 280 -520 heading 180 side 2 group raiders
//         when raiders dead do win)");
#pragma once

#include "tests/support/scratch_folder.h"
#include "tools/missions/mission_builder.h"

// The sample game's items, scenery and island. An "items.def" that lies in the working folder stands in for its own.
MissionKit SampleMissionKit();

// Writes NAME.bms, NAME.bin and, unless the script is empty, NAME.wac. A mistake in the text throws.
void PutMission(const ScratchFolder& folder, const std::string& name, std::string_view text,
                std::string_view script = "");
