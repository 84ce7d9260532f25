// characters/computer/decision.cpp
#include "characters/computer/decision.h"

namespace {

constexpr int32_t kFallingNod = 0x800000;

void Obey(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    const int32_t heading = soldier.heading;
    if (soldier.wait_ticks > 0) --soldier.wait_ticks;
    trooper_FollowOrders(decision);
    if (soldier.flags.Has(DcbFlag::kOnGuard)) soldier.heading = heading;
}

void WeighEnemyAndDuties(Decision& decision) {
    if (decision.tick.Every(64) && decision.soldier.alert_count > 0) --decision.soldier.alert_count;
    if (decision.tick.Every(32)) trooper_SearchForEnemy(decision);
    if (trooper_Stagger(decision)) return;

    trooper_Fight(decision);
    trooper_Aim(decision);
    trooper_YieldToDuties(decision);
    trooper_ChooseMovement(decision);
    trooper_ChooseVariant(decision);
}

void Act(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    trooper_ShowParachute(soldier);
    soldier_AskAction(soldier, decision.action);
    soldier_NoteDriver(soldier);
    trooper_ChooseWatchDirection(soldier);
    if (soldier.anim_request == kAnimStop && !decision.Knows(kAnimStop)) soldier.anim_request = kAnimIdle;
    soldier_ShowActionOnFace(soldier);
}

}  // namespace

bool trooper_Decide(const SoldierTick& tick, std::optional<FixVec3> rope_hold) {
    PersonDcb& soldier = tick.soldier;
    if (!soldier.placement_rec) return false;
    Decision decision = {tick, soldier, *soldier.placement_rec, rope_hold};

    if (decision.record.order != kOrderFollow) decision.record.order_obj = nullptr;
    if (tick.Every(64)) trooper_TakeBetterSeat(decision);

    // Who falls decides nothing; each holds his head in his own way meanwhile.
    if (soldier.flags.Has(DcbFlag::kAirborne) && !soldier.flags.Has(DcbFlag::kHoldsHeight)) {
        soldier.target_pitch = (((soldier.ssn + 16) & 31) - 16) * kFallingNod;
        return false;
    }

    Obey(decision);
    WeighEnemyAndDuties(decision);
    Act(decision);
    trooper_NoticePeople(decision);
    trooper_LookAround(decision);
    return decision.fires;
}
