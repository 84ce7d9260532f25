// netgame/check_values.cpp
#include "netgame/check_values.h"

#include <bit>

#include "code/ammo/ammodef.h"
#include "code/avatars/charattr.h"
#include "code/weapons/weapondef.h"
#include "mission/mission.h"
#include "session/game_record.h"

namespace {

constexpr uint32_t kClassKey = 0x5C1A55;

// The order of the records counts.
uint32_t Fold(int count, auto crc_of) {
    uint32_t all = 0;
    for (int index = 0; index < count; ++index) all = std::rotl(all, 5) ^ crc_of(index);
    return all;
}

}  // namespace

ClientCheckValues net_CheckValues(std::string_view mission_file) {
    mission_TakeCrc(mission_file);
    return {.mission = mission_GetCrc(),
            .weapons = Fold(static_cast<int>(wpn_Records().size()), wpn_GetRecordCrc),
            .ammunition = Fold(static_cast<int>(ammo_Defs().size()), ammo_GetRecordCrc),
            .classes = Fold(kClassEngineer + 1, [](int number) { return charattr_RecordCrc(number, kClassKey); })};
}

WrongData net_CompareData(const ClientCheckValues& players, const ClientCheckValues& hosts) {
    return {players.mission != hosts.mission && players.mission != kNoMissionCrc, players.weapons != hosts.weapons,
            players.ammunition != hosts.ammunition, players.classes != hosts.classes};
}
