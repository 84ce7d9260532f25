// characters/computer/hearing.cpp
#include "characters/computer/hearing.h"

#include "characters/soldier/body.h"
#include "code/dcb_pool.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"

namespace {

constexpr int32_t kEarshot = math_Metres(60);
constexpr int32_t kAlarmOfANoise = 15;  // it takes about as many seconds to wear off

bool HasEars(const PersonDcb& person) {
    if (!person.placement_rec || person.placement_rec->flags.Has(PlacementFlag::kBlind)) return false;
    return !person.flags.Has(DcbFlag::kPlayer) && !soldier_IsDead(person);
}

}  // namespace

void trooper_HearNoise(FixVec3 place, const DCB* maker) {
    if (NetGame.IsClient()) return;
    for (PersonDcb& soldier : dcb_People()) {
        if (soldier.alert_count >= kAlarmOfANoise || &soldier == maker || !HasEars(soldier)) continue;
        const FixVec3 way = place - soldier.loc.pos;
        if (!math_WithinSphere(way, kEarshot)) continue;
        if (soldier.alert_count == 0) soldier.heading = math_Bearing(way);
        soldier.alert_count = kAlarmOfANoise;
    }
}
