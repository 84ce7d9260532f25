// characters/computer/combat.cpp
//
// Whom a soldier fights, and how: he attacks an enemy in range, closes in between his attacks, and goes to where he
// last saw one whom he has lost. `lock_target` is the enemy in sight, `target_obj` the one he remembers, and
// `state_timer` counts the decisions until his next attack.
#include "characters/computer/decision.h"
#include "characters/computer/enemy_search.h"
#include "characters/ground.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr int32_t kNearSearch = math_Metres(6);
constexpr int32_t kAlarmOfAFind = 12, kAlarmedEnough = 15;
constexpr int8_t kCowardsTeam = 2;  // as which one without a team looks for enemies

constexpr int32_t kHuntEndsWithin = math_Metres(2);
constexpr int32_t kArmsLength = math_Metres(3), kClose = math_Metres(9), kPressing = math_Metres(10);

// Searching

// Of four searches one goes all the way and one half of it.
int32_t SearchRange(const Decision& decision, uint32_t turn) {
    const bool calm = !decision.IsAlarmed() && !decision.soldier.alert;
    const int32_t sight = calm ? decision.record.sight_range / 2 : decision.record.sight_range;
    const int32_t near = std::min(sight, kNearSearch);
    return turn == 0 ? sight : turn == 2 ? std::max(sight / 2, near) : near;
}

DCB* LookForEnemy(Decision& decision, int32_t range) {
    PersonDcb& soldier = decision.soldier;
    const int8_t team = soldier.team;
    if (team == kNoTeam && decision.record.flags.Has(PlacementFlag::kCoward)) soldier.team = kCowardsTeam;
    DCB* enemy = ai_FindNearestEnemy(range, soldier);
    soldier.team = team;
    return enemy;
}

DCB* AttackerInSight(const Decision& decision) {
    const PersonDcb& soldier = decision.soldier;
    DCB* attacker = soldier.last_attacker;
    if (!attacker || attacker->team == soldier.team || decision.record.flags.Has(PlacementFlag::kBlind)) return nullptr;
    return los_CheckPair({soldier.loc.pos, &soldier}, {attacker->loc.pos, attacker}, 0) ? attacker : nullptr;
}

bool IsAliveBeyond(const DCB& soldier, const DCB* enemy, int32_t range) {
    return enemy && enemy->hit_points > 0 && math_Distance(enemy->loc.pos, soldier.loc.pos) > range;
}

// Hunting

bool MayLeaveHisPlace(const PlacementRec& record) { return record.close_range < record.sight_range; }

void Hunt(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (soldier.alert_count == 0) soldier.target_obj = nullptr;
    if (!soldier.target_obj || !MayLeaveHisPlace(decision.record)) return;

    const bool fallen = soldier.target_obj != &soldier && soldier.target_obj->hit_points <= 0;
    const bool checks_the_body = fallen && decision.Knows(kAnimPostAttack);
    if (checks_the_body) soldier.aim_point = soldier.target_obj->loc.pos;

    const int32_t distance = math_SquatLength(soldier.aim_point - soldier.loc.pos);
    const bool over = distance <= kHuntEndsWithin || !obj_IsAboveGround(soldier, soldier.aim_point);
    if (over) {
        decision.action = checks_the_body ? kAnimPostAttack : kAnimIdle2;
        decision.Stay(Intent::kGiveUpHunt);
    } else {
        decision.Go(Intent::kHunt, soldier.aim_point, distance, kHuntEndsWithin);
    }
    if (fallen && (over || !checks_the_body)) soldier.target_obj = nullptr;
}

// Attacking

void ChooseAttack(Decision& decision, const DCB& enemy) {
    PersonDcb& soldier = decision.soldier;
    const int32_t distance = decision.enemy_distance;
    const Intent before{soldier.last_mode};

    // The last that fits and that his map has is taken.
    const struct {
        bool fits;
        int32_t action;
    } attacks[] = {
        {true, kAnimAttack},
        {soldier.alert != 0, kAnimCoverAttack},
        {decision.IsWounded(), kAnimAttack4},
        {distance < kClose, kAnimAttack3},
        {distance < kArmsLength, kAnimAttack2},
        {distance < kArmsLength && soldier.alert, kAnimCoverAttack2},
        {before == Intent::kStand || before == Intent::kObey || before == Intent::kNextWaypoint, kAnimPreAttack},
        {distance < kArmsLength && enemy.hit_points <= 0, kAnimPostAttack},
    };
    for (const auto& attack : attacks) {
        if (!attack.fits || !decision.Knows(attack.action)) continue;
        decision.action = attack.action;
        decision.attacks = true;
    }
    if (decision.attacks && decision.action == kAnimPostAttack) soldier.target_obj = nullptr;
    soldier.state_timer = decision.record.fire_interval / static_cast<int32_t>(kDecisionTicks);
}

void CloseInOrStand(Decision& decision, const DCB& enemy) {
    const PlacementRec& record = decision.record;
    if (!MayLeaveHisPlace(record) || record.order == kOrderHoldGround) return;
    if (decision.enemy_distance > record.close_range && obj_IsAboveGround(decision.soldier, enemy.loc.pos)) {
        decision.Go(Intent::kCloseIn, enemy.loc.pos, decision.enemy_distance, kPressing);
    } else if (decision.Knows(kAnimIdle3)) {
        decision.action = kAnimIdle3;
        decision.Stay(Intent::kFight);
    }
}

// An enemy who is near, or in his sights already, is attacked more often.
void CoolDown(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    int32_t steps = 1;
    if (!decision.record.flags.Has(PlacementFlag::kCoward)) {
        const int32_t distance = decision.enemy_distance;
        steps += (soldier.anim_request == kAnimIdle3) + (distance < kArmsLength) + (distance < kPressing);
    }
    soldier.state_timer = std::max(soldier.state_timer - steps, 0);
}

}  // namespace

void trooper_SearchForEnemy(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    DCB*& locked = decision.record.lock_target;
    const uint32_t turn = decision.tick.beat / 32 % 4;
    const int32_t range = SearchRange(decision, turn);

    DCB* enemy = LookForEnemy(decision, range);
    if (!enemy && (turn == 0 || !locked)) enemy = AttackerInSight(decision);
    soldier.last_attacker = nullptr;

    if (enemy) {
        soldier.aim_point = enemy->loc.pos;
        soldier.target_obj = enemy;
        if (soldier.alert_count < kAlarmedEnough) soldier.alert_count += kAlarmOfAFind;
    }
    // A short search says nothing about an enemy beyond it.
    if (enemy || turn == 0 || !IsAliveBeyond(soldier, locked, range)) {
        soldier.sight_count = enemy && enemy == locked ? soldier.sight_count + 1 : 0;
        locked = enemy;
    }
    soldier.flags.Clear(DcbFlag::kHasFired);
}

bool trooper_Stagger(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (soldier.hit_reaction == 0) return false;

    const int32_t action = soldier_HitReactionAction(soldier);
    if (action != kAnimReset && decision.Knows(action)) {
        decision.action = action;
    } else {
        soldier.hit_reaction = 0;
    }
    soldier_CountHitReaction(soldier);
    return soldier.hit_reaction != 0;
}

void trooper_Fight(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    const DCB* enemy = decision.record.lock_target;
    if (enemy) decision.enemy_distance = math_SquatLength(enemy->loc.pos - soldier.loc.pos);

    if (!soldier.flags.Has(DcbFlag::kIgnoresEnemies)) {
        if (!enemy) Hunt(decision);
        if (enemy && decision.enemy_distance < decision.record.fire_range && soldier.state_timer == 0)
            ChooseAttack(decision, *enemy);
        if (enemy && !decision.attacks) CloseInOrStand(decision, *enemy);
    }
    CoolDown(decision);
    soldier.aim_yaw = soldier.heading;
}
