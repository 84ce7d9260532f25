// mission/mission_header.h
//
// The header of a mission file: its names, world, game type and objectives, and how long the blocks behind it are.
// That of the running mission stays in BmsHeader, and the host sends it to joining players as it is.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>

#include "core/fixed_text.h"
#include "core/flag_set.h"

enum class MissionFlag : uint32_t {
    kWaterLevel = 0x1,  // these three say that the header's value stands in for the terrain's
    kFogDistance = 0x2,
    kFogColor = 0x4,
    kRespawn = 0x40,          // in a single-player game too
    kNight = 0x100000,        // soldiers keep their voices down
    kNightVision = 0x400000,  // is on at the start

    // The game type; a single-player mission has none.
    kAdvanceAndSecure = 0x10000,
    kConquerAndControl = 0x20000,
    kAttackAndDefend = 0x800000,
    kCoop = 0x1000000,
    kDeathmatch = 0x2000000,
    kKingOfTheHill = 0x4000000,
    kFlagball = 0x8000000,
    kCaptureTheFlag = 0x10000000,
    kTeamDeathmatch = 0x20000000,
    kTeamKingOfTheHill = 0x40000000,
    kSearchAndDestroy = 0x80000000,
};

enum class Camouflage : uint32_t { kDesert = 0, kJungle = 1, kArctic = 2 };  // a file may hold any other number

inline constexpr int8_t kMissionVersion = 19;  // the oldest that is read
inline constexpr int kMissionConditions = 8;   // to win, and as many to lose; they count from 1

struct MissionHeader {
    std::array<char, 3> magic;  // "BMS"
    int8_t version;
    FixedText<31> name;
    FixedText<31> designer;
    FixedText<63> terrain;
    Camouflage camouflage;
    FlagSet<MissionFlag> flags;
    std::array<uint8_t, 12> unused_a;
    int32_t water_level;   // half metres
    int32_t fog_distance;  // 16.16
    uint32_t fog_color;    // 0x00RRGGBB

    int32_t item_count, decoration_count, marker_count, organic_count;  // records of the four object lists
    int32_t event_count;
    std::array<uint8_t, 4> unused_b;

    // The number of each objective's texts ("STRWINMSG001"); 0 or 255 ends the list.
    std::array<uint8_t, kMissionConditions> win_texts, lose_texts;
    std::array<uint8_t, 16> unused_c;

    FixedText<25> environment;
    std::array<uint8_t, 3> water_color;  // red, green, blue; all 0 = the terrain's
    uint8_t water_murk;                  // hundredths; 0 = the terrain's
    std::array<uint8_t, 2> unused_d;
    int32_t wind_speed;
    int32_t wind_direction;  // compass degrees
    std::array<uint8_t, 2> unused_e;

    uint8_t final_wins, final_losses;  // bit n - 1: the text of objective n is the mission's result

    // What holds outside every zone of the kind, see mission/areas.h.
    int32_t heal_rate, mana_rate;
    int32_t music_value;  // music variable 1 starts with it
    int32_t reverb;

    FixedText<255> tile_set;  // a tile strip in place of the terrain's own; may be empty
    std::array<uint8_t, 18> unused_f;
    uint8_t player_class;  // of a single-player game: 1 to 3, anything else stands for 1
    uint8_t saves_allowed;
    std::array<uint8_t, kMissionConditions> win_points;  // in hundreds
    std::array<uint8_t, 8> unused_g;
    float map_zoom;  // the map starts at 1 less this

    int16_t area_count;           // in BmsHeader never more than the table holds
    int16_t loadout_length;       // bytes
    int16_t time_limit;           // minutes, for the time bonus; 0 stands for 15
    int16_t availability_length;  // bytes
    int16_t start_hour;
    int16_t time_rate;  // for env_SetTodRate
    std::array<uint8_t, 28> unused_h;

    // Ends every text within its field. Call it on any header that comes from outside.
    void TerminateTexts() {
        const auto terminate = [](auto& text) { reinterpret_cast<char*>(&text)[sizeof text - 1] = '\0'; };
        terminate(name), terminate(designer), terminate(terrain), terminate(environment), terminate(tile_set);
    }
};
static_assert(sizeof(MissionHeader) == 616 && offsetof(MissionHeader, environment) == 0xDC &&
              offsetof(MissionHeader, tile_set) == 0x118 && offsetof(MissionHeader, map_zoom) == 0x23C);

inline int32_t mission_WinObjectiveCount(const MissionHeader& header) {
    int32_t count = 0;
    while (count < kMissionConditions && header.win_texts[count] != 0 && header.win_texts[count] != 255) ++count;
    return count;
}

// The loaders set both; on a client they come from the server.
inline MissionHeader BmsHeader;
inline std::string MissionFileName;
