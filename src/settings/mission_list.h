// settings/mission_list.h
//
// The missions that can be chosen: those in the program's folder and in the mission archives, by file name.
// The list is built anew when the expansion changes, so keep an entry's number or file name, never its address.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "netgame/game_type.h"
#include "session/game_record.h"

inline constexpr uint32_t kMissionCompleted = 0x4;
inline constexpr uint32_t kMissionHasMovie = 0x8;

struct MissionInfo {
    std::string file_name;
    bool loose_file = false;
    std::string title;  // may be empty
    std::string briefing;
    GameType game_type = GameType::kCoop;

    // Its place in a campaign. No mission has one yet: what a won one leaves in the profile waits for that.
    int32_t list_index = -1;
    int32_t slot = 0;
    uint32_t flags = 0;  // kMissionCompleted, kMissionHasMovie
    std::string movie_name;

    // What its header says.
    int32_t player_type = 0;
    LoadoutText loadout = {};
    WeaponAvailability weapon_availability = {};
    uint16_t class_mask = kAllClasses;

    // On the host's page.
    bool selected = false;
    bool repeat = false;  // played twice, with the sides swapped

    int32_t hi_score = 0;
};

// Answers how many there are.
int missionlist_Build();
void missionlist_Free();

std::span<MissionInfo> missionlist_Entries();

// Without regard to case; null when there is none. A loose mission may have the name of an archive's, and is found
// first unless the caller says which one he means.
MissionInfo* missionlist_Find(std::string_view file_name, std::optional<bool> loose_file = {});

// "hiscore.txt" holds a number for each mission. Saving answers false when it fails.
void hiscore_Load();
bool hiscore_Save();
