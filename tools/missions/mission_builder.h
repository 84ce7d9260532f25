// tools/missions/mission_builder.h
//
// Missions from their readable form, which docs/missions.md describes:
//
//     terrain isle1
//     start 290 -780
//     place "Galesworn Rifleman" 272 -481 heading 180 side 2 group raiders
//     when raiders dead do say "Area clear", win
#pragma once

#include <algorithm>

#include "core/text/strings.h"
#include "tools/game_files.h"

// The game finds files, items, weapons and particle effects by their names in any letter case.
struct AnyCase {
    bool operator()(std::string_view a, std::string_view b) const {
        return std::ranges::lexicographical_compare(a, b, {}, str_UpperChar, str_UpperChar);
    }
};

// What a mission's text draws on, by file name: "items.def", the files it includes, "TERRAIN.ground", and for the names
// in it "weapon.def", the files of particles and one for each sample; without one of those, any name is taken.
using MissionKit = std::map<std::string, Bytes, AnyCase>;

struct BuiltMission {
    Bytes file;     // NAME.bms
    Bytes texts;    // NAME.bin
    Bytes dialogs;  // NAME.dbf; none without a "dialog"
    Bytes nodes;    // NAME.ain; none without a "way"

    std::vector<std::string> samples;  // the files that the dialogs play, from the bank NAME.lwf

    std::string lacks;  // the statement without which nobody can play it; empty when all are there
};

// Throws std::runtime_error with the file and line of the first mistake.
BuiltMission BuildMission(const std::string& file_name, std::string_view text, const MissionKit& kit);

// The builder's step for data/missions: each NAME.mission is built, the scenery is kept for them to include, and
// scripts and projects are packed as they are. So is each NAME.mission of an expansion, with the expansion's own items
// and scenery before the game's. It comes after the island and the source files.
void BuildMissions(GameFiles& game);
