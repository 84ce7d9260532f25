// characters/computer/decision.h
//
// Four times a second the host decides what a computer soldier does next. His orders name a goal, his enemy may
// overrule them, and the outcome is one animation action and a heading: the action's root motion does the rest.
// The steps hand one Decision on; trooper_Decide (decision.cpp) is the list of them.
#pragma once

#include "characters/soldier/steps.h"
#include "mission/placement_rec.h"

inline constexpr uint32_t kDecisionTicks = 16;

// Why he moves or stands; PersonDcb::last_mode keeps the last.
enum class Intent : uint8_t {
    kStand = 0,
    kCloseIn = 1,  // on his enemy
    kHunt = 2,     // where he last saw him
    kObey = 3,
    kNextWaypoint = 4,
    kReachRope = 6,
    kFight = 7,
    kGiveUpHunt = 8,
    kHoldStill = 12,
};

struct Decision {
    const SoldierTick& tick;
    PersonDcb& soldier;
    PlacementRec& record;
    std::optional<FixVec3> rope_hold;

    int32_t action = kAnimIdle;
    Intent intent = Intent::kStand;
    FixVec3 goal = {};
    int32_t distance = 0;              // to the goal; 0 = he stays where he is
    int32_t radius = math_Metres(10);  // within which he has arrived
    bool walks_in = false;             // he slows down before the goal

    int32_t enemy_distance = math_Metres(1000);
    bool attacks = false;  // `action` is an attack
    bool has_aimed = false;
    bool fires = false;  // in this tick, without waiting for his animation

    void Stay(Intent why = Intent::kStand) {
        intent = why;
        distance = 0;
    }
    void Go(Intent why, FixVec3 where, int32_t how_far, int32_t arrival_radius) {
        intent = why;
        goal = where;
        distance = how_far;
        radius = arrival_radius;
    }

    bool Knows(int32_t any_action) const { return anim_HasAction(soldier, any_action); }
    bool IsAlarmed() const { return soldier.alert_count != 0 || record.alert != kAlertGreen; }
    bool IsWounded() const { return soldier.hit_points <= soldier.def->hit_points / 2; }
};

// One decision. True when he fires in this tick.
bool trooper_Decide(const SoldierTick& tick, std::optional<FixVec3> rope_hold);

// orders.cpp

void trooper_TakeBetterSeat(Decision& decision);
void trooper_FollowOrders(Decision& decision);

// combat.cpp

void trooper_SearchForEnemy(Decision& decision);
bool trooper_Stagger(Decision& decision);  // true while a hit keeps him from all else
void trooper_Fight(Decision& decision);

// aiming.cpp

void trooper_Aim(Decision& decision);
void trooper_Fire(const SoldierTick& tick, bool decided);  // also at his animation's markers
void trooper_FireMountedGun(const SoldierTick& tick);

// movement.cpp

void trooper_YieldToDuties(Decision& decision);  // reloading, ladders, posts and scripts
void trooper_ChooseMovement(Decision& decision);
void trooper_ChooseVariant(Decision& decision);

// steering.cpp

// Sets his `heading` for the goal: along the mission's nodes unless `direct`, and round what he has bumped into.
void soldier_SteerTo(PersonDcb& soldier, FixVec3 goal, bool direct);

// attention.cpp

void trooper_ChooseWatchDirection(PersonDcb& soldier);
void trooper_NoticePeople(Decision& decision);
void trooper_LookAround(Decision& decision);
