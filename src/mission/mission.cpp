// mission/mission.cpp
#include "mission/mission.h"

#include <vector>

#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/gun_groups.h"
#include "core/error_log.h"
#include "core/text/text.h"
#include "mission/areas.h"
#include "mission/create_object.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/waypoints.h"
#include "platform/files.h"
#include "session/session.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kUsualTimeLimit = 15;  // minutes

// Of several flags the first counts.
constexpr std::pair<MissionFlag, int> kGameTypeNumbers[] = {
    {MissionFlag::kDeathmatch, 11},       {MissionFlag::kTeamDeathmatch, 1},     {MissionFlag::kCoop, 2},
    {MissionFlag::kTeamKingOfTheHill, 3}, {MissionFlag::kKingOfTheHill, 4},      {MissionFlag::kSearchAndDestroy, 5},
    {MissionFlag::kAttackAndDefend, 6},   {MissionFlag::kCaptureTheFlag, 7},     {MissionFlag::kFlagball, 8},
    {MissionFlag::kAdvanceAndSecure, 9},  {MissionFlag::kConquerAndControl, 10},
};

constexpr std::pair<PoolId, const char*> kUsageLines[] = {
    {PoolId::kPeople, "\nNumber of OITEMS (people and players)        :\t%d\n"},
    {PoolId::kVehicles, "\nNumber of MITEMS (vehicles and moving things):\t%d\n"},
    {PoolId::kStatics, "\nNumber of DITEMS (static things)             :\t%d\n"},
    {PoolId::kMarkers, "\nNumber of MARKERS (You Know Markers)         :\t%d\n\n"},
};

std::vector<int32_t> CountByItem() {
    std::vector<int32_t> counts(ItemDef.Count());
    for (const PoolId pool : kAllPools) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (object.type_index > 0 && object.type_index < ItemDef.Count()) ++counts[object.type_index];
        }
    }
    return counts;
}

}  // namespace

void mission_Clear() {
    BmsHeader = {};
    BmsHeader.name = "No Name Loaded";
    WaypointGroups = {};
    MissionGroups = {};
    MissionPlaces = {};
    animstate_Clear();
    mission_ResetCreation();
    collide_ClearLists();
    dcb_PoolsClear();
    mission_FreeSlotTable(GunGroups);
    event_Free();
}

int mission_GameTypeFromFlags(FlagSet<MissionFlag> flags) {
    for (const auto& [flag, number] : kGameTypeNumbers) {
        if (flags.Has(flag)) return number;
    }
    return -1;
}

int32_t mission_TimeBonusScore(int32_t elapsed_ticks, int32_t score) {
    const int32_t limit = (BmsHeader.time_limit ? BmsHeader.time_limit : kUsualTimeLimit) * 60;
    const int32_t left = limit - elapsed_ticks / kTicksPerSecond;
    return left <= 0 || score <= 0 ? 0 : static_cast<int32_t>(int64_t{score} * left / (5 * limit));
}

void mission_WriteObjectUsage(std::string_view file) {
    const size_t dot = file.substr(0, 27).find('.');
    if (dot == std::string_view::npos) return;

    std::string report = text_Format("Object usage for %s", {file});
    for (const auto& [pool, line] : kUsageLines) report += text_Format(line, {dcb_Pool(pool).used});
    const std::vector<int32_t> counts = CountByItem();
    for (int index = 1; index < ItemDef.Count(); ++index) {
        const ItemDefS& item = ItemDef[index];
        if (counts[index] == 0) continue;
        report += text_Format("type id-%07d  count-%04d  %s \n", {item.type_id, counts[index], item.name.view()});
    }

    const std::string name = std::string(file.substr(0, dot)) + ".nfo";
    if (!pl_WriteTextFile(name, report + "\n\n")) sys_ReportError("%s: cannot be written", name.c_str());
}
