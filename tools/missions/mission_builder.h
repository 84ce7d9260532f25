// tools/missions/mission_builder.h
//
// Missions from their readable form, which docs/missions.md describes:
//
//     terrain isle1
//     start 290 -780
//     place "Galesworn Rifleman" 272 -481 heading 180 side 2 group raiders
//     when raiders dead do say "Area clear", win
#pragma once

#include "tools/game_files.h"

// What a mission's text draws on, by file name: "items.def", the files it includes, "TERRAIN.ground", and for the names
// in it "weapon.def", the files of particles and one for each sample; without one of those, any name is taken.
using MissionKit = std::map<std::string, Bytes>;

struct BuiltMission {
    Bytes file;     // NAME.bms
    Bytes texts;    // NAME.bin
    Bytes dialogs;  // NAME.dbf; none without a "dialog"
    Bytes nodes;    // NAME.ain; none without a "way"

    std::string lacks;  // the statement without which nobody can play it; empty when all are there
};

// Throws std::runtime_error with the file and line of the first mistake.
BuiltMission BuildMission(const std::string& file_name, std::string_view text, const MissionKit& kit);

// The builder's step for data/missions: each NAME.mission is built, the scenery is kept for them to include, and
// scripts and projects are packed as they are. So is each NAME.mission of an expansion, with the expansion's own items
// and scenery before the game's. It comes after the island and the source files.
void BuildMissions(GameFiles& game);
