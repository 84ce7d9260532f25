// characters/computer/enemy_search.cpp
#include "characters/computer/enemy_search.h"

#include "characters/soldier/body.h"
#include "mission/events/relations.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "weapons/target_sight.h"

namespace {

constexpr uint32_t kFieldOfView = 0x31C71C40;  // 70 degrees to either side
constexpr uint32_t kAllRound = 0x7FFFFF80;
constexpr int32_t kFarthestBehindHim = math_Metres(40);

SightMode ModeOf(const DCB& soldier) {
    if (soldier.controlled) return SightMode::kSoldier2;
    return dcb_HasAttrib(soldier, ItemAttrib::kMissile) ? SightMode::kVehiclesFirst : SightMode::kSoldier;
}

}  // namespace

DCB* ai_FindNearestEnemy(int32_t range, DCB& soldier) {
    using enum SightFlag;
    if (placement_Has(soldier, PlacementFlag::kBlind)) return nullptr;

    const int32_t behind_him = soldier.flags.Has(DcbFlag::kOnGuard) ? 0 : std::min(range >> 1, kFarthestBehindHim);
    const SightQuery query = {.eye = soldier.loc,
                              .asker = &soldier,
                              .flags = {kRadar, kEyes, kPeople, kVehicles, kStatics, kMarkedHostile},
                              .mode = ModeOf(soldier),
                              .radar = {range, kFieldOfView},
                              .eyes = {behind_him, kAllRound},
                              .team = soldier.team};
    DCB* enemy = los_GatherTargets(query).best;
    if (enemy && NetGame.is_host) {
        event_NoteSpotting(soldier, *enemy);
        event_NoteEngaging(soldier, *enemy);
    }
    return enemy;
}
