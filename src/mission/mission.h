// mission/mission.h
//
// Mission files (".bms"): the header, the placed objects, the routes, areas and zones, and the events.
// A mission starts with mission_Open, the terrain that the header names, mission_Load, then mission_InitAllObjects
// (mission/create_object.h), the start events and the group counts. Projects are in mission/project/project.h.
//
// A `loose` file is a plain path; any other is found through the file layer.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "mission/mission_header.h"
#include "netgame/game_type.h"

// Takes the file's checksum and reads its header into BmsHeader. False, with a line that says why, when the file is
// missing or no mission.
bool mission_Open(std::string_view file, bool loose);

// Clears the mission and the script, then reads everything and creates the objects. After false, for a file that is
// missing, no mission or cut short, the mission is empty.
bool mission_Load(std::string_view file, bool loose);

// Empties the object pools, the events and every table of the mission.
void mission_Clear();

// Of the file that mission_Open or npz_LoadMission read, for the host to compare with its players' and for saved games.
inline constexpr uint32_t kNoMissionCrc = 0xCCCCCCCC;  // the file layer did not find it
uint32_t mission_GetCrc();
void mission_TakeCrc(std::string_view file);

// The header alone, leaving the running mission as it is. Loose files win over the archives.
std::optional<MissionHeader> mission_ReadHeader(std::string_view file);

// What the mission list wants to know. The lists are those of mission/loadout.h, the first normalised.
struct MissionOutline {
    MissionHeader header;
    std::string loadout;
    std::string availability;  // a weapon's name, then a number
};
std::optional<MissionOutline> mission_ReadHeaderArchive(std::string_view file);
std::optional<MissionOutline> mission_ReadHeaderPlain(std::string_view path);

// 1 team deathmatch, 2 co-operative, 3 team king of the hill, 4 king of the hill, 5 search and destroy, 6 attack and
// defend, 7 capture the flag, 8 flagball, 9 advance and secure, 10 conquer and control, 11 deathmatch; -1 for none.
int mission_GameTypeFromFlags(FlagSet<MissionFlag> flags);

inline GameType mission_GameType(const MissionHeader& header) {
    return game_TypeFromNumber(mission_GameTypeFromFlags(header.flags));
}

// A fifth of the score, in the share of the mission's time limit that is left.
int32_t mission_TimeBonusScore(int32_t elapsed_ticks, int32_t score);

// Writes NAME.nfo, which counts the objects by their items. Nothing for a name without a dot.
void mission_WriteObjectUsage(std::string_view file);
