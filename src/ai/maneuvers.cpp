// ai/maneuvers.cpp
#include "ai/maneuvers.h"

#include "ai/combat.h"
#include "ai/gunnery.h"
#include "ai/route.h"
#include "ai/targets.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "session/session.h"

namespace {

constexpr int32_t kHedgeHeight = 5 * kFixOne;  // evasions are flown low
constexpr int32_t kAttackCeiling = 50 * kFixOne;
constexpr int32_t kDrift = kFixOne / 4;
constexpr int32_t kQuarterInSteps = 64;  // of ai_CoarseAngle

constexpr int32_t Seconds(int32_t seconds) { return seconds * kTicksPerSecond; }

struct Evasion {
    int32_t threat_within;  // off the nose, see ai_CoarseAngle
    Maneuver maneuver;
    int32_t turn;
};

constexpr Evasion kEvasions[] = {
    {11, Maneuver::kJink, math_Degrees(90)},
    {32, Maneuver::kBreakTurn, math_Degrees(90)},
    {64, Maneuver::kReverse, math_Degrees(179)},
};

bool Fights(const AiRecord& ai) { return !ai.def->combat_flags.Has(AiTactic::kNoAction); }

void Level(AiRecord& ai) { ai.goal.pitch = ai.goal.roll = 0; }

void ClimbHard(AiRecord& ai) { ai.climb_rate = ai.def->combat_climb / 2 * 3; }

bool GoOn(AiRecord& ai) {
    ai.cursor.step_ticks += ai.think_interval;
    return true;
}

DCB* FindThreat(DCB& vehicle, AiRecord& ai) {
    if (!ai.enemy && Fights(ai)) ai_SetTarget(vehicle, ai.attacker ? ai.attacker : ai_SelectTargetHelo(vehicle));
    return ai.enemy;
}

void HoverLow(DCB& vehicle, AiRecord& ai) {
    ai.goal.pos = {vehicle.loc.pos.x, vehicle.loc.pos.y, ai_GroundHeight(vehicle, kNearGround) + kHedgeHeight};
    ai.ai_speed = 0;
    ClimbHard(ai);
}

// Evasions

// False when the time is over. That ends the evasion, so a gunship goes back to the fight at once and backs off only
// where ai_ChooseEvasion says so, on purpose: fights are as hard as that makes them.
bool StayLow(DCB& vehicle, AiRecord& ai, int32_t ticks) {
    ClimbHard(ai);
    Level(ai);
    ai.ai_heading = 0;
    if (ai.cursor.step_ticks >= ticks) {
        ai.cursor.step = Maneuver::kBackOff;
        ai.cursor.step_ticks = 0;
        return false;
    }
    ai.goal.pos.z = ai_GroundHeight(vehicle, kWideGround) + kHedgeHeight;
    return true;
}

bool Jink(DCB& vehicle, AiRecord& ai) {
    ai.ai_speed = ai.cruise_speed;
    if (!StayLow(vehicle, ai, Seconds(6))) return false;
    if (ai.cursor.step_ticks >= Seconds(3)) {
        if (const DCB* threat = FindThreat(vehicle, ai)) ai.goal.yaw = ai_BearingTo(vehicle, *threat);
    } else if (ai.cursor.step_ticks + ai.think_interval >= Seconds(3)) {
        ai.goal.yaw += math_Degrees(ai.cursor.side != 0 ? 90 : -90);
    }
    return GoOn(ai);
}

bool BackOff(DCB& vehicle, AiRecord& ai) {
    ai.ai_speed = 0;
    ClimbHard(ai);
    Level(ai);
    if (ai.cursor.step_ticks >= Seconds(12)) {
        ai_EndEvasion(ai, AiState::kHeloCombat);
        return false;
    }
    HoverLow(vehicle, ai);
    ai.goal.yaw = vehicle.loc.yaw + (ai.hold_fire ? 0 : kAboutTurn);
    ai.ai_heading = ai.hold_fire ? ai.turn_side * kDrift : 0;

    const DCB* threat = FindThreat(vehicle, ai);
    if (!threat || !Fights(ai) || ai.hold_fire) return GoOn(ai);
    ai.goal.yaw = ai_BearingTo(vehicle, *threat);
    if (ai.cursor.step_ticks <= Seconds(6)) return GoOn(ai);
    ai.next_state = AiState::kHeloCombat;
    return false;
}

bool RunStraight(DCB& vehicle, AiRecord& ai) {
    ai.ai_speed = ai.cruise_speed;
    ai.climb_rate = ai.def->combat_climb;
    ai.goal = {{ai.goal.pos.x, ai.goal.pos.y, ai.def->combat_altitude + ai.alt_offset}, vehicle.loc.yaw};
    if (ai.cursor.step_ticks <= Seconds(8)) return GoOn(ai);
    ai_EndEvasion(ai, AiState::kHeloCombat);
    return false;
}

// Attack runs

// One way, straight on, then the other way.
void Weave(const DCB& vehicle, AiRecord& ai, int32_t turn, int32_t straight_after, int32_t back_after) {
    ai.goal.yaw = vehicle.loc.yaw + (ai.combat_ticks <= straight_after ? turn
                                     : ai.combat_ticks <= back_after   ? 0
                                                                       : -turn);
    ai.ai_speed = ai.patrol_speed;
    ai.climb_rate = ai.def->patrol_climb;
}

void KeepFaithIfSeen(DCB& vehicle, AiRecord& ai) {
    if (ai_TargetInSight(vehicle)) ai.combat_ticks = 0;
}

int32_t WithinSpeeds(const AiRecord& ai, int32_t speed) {
    return speed < ai.def->min_speed ? ai.def->min_speed : std::min(speed, ai.cruise_speed);
}

void HoldAttackHeight(AiRecord& ai, int32_t ground) {
    int32_t height = ai.goal.pos.z - ground;
    if (height < ai.def->min_agl) {
        height = ai.def->min_agl;
    } else if (height > kAttackCeiling) {
        height = kAttackCeiling + ai.alt_offset;
    }
    ai.goal = {{0, 0, ground + height}, ai.goal.yaw};
    ai.climb_rate = ai.def->combat_climb;
}

// It comes down to the enemy's height and circles him, no nearer than its least distance.
void Circle(DCB& vehicle, AiRecord& ai, int32_t distance, bool faces_him) {
    const DCB& enemy = *ai.enemy;
    ai.goal.pos.z = enemy.loc.pos.z + ai.alt_offset;
    ai.ai_heading = ai.turn_side * kDrift;
    const int32_t room = distance - ai.def->min_chase_dist;
    if (room < 0) {
        const bool face_to_face = faces_him && ai_OffNose(enemy, vehicle) <= kQuarterInSteps;
        ai.ai_speed = face_to_face ? -ai_SpeedOf(enemy) : ai_SpeedOf(enemy);
    } else {
        ai.ai_speed = std::min(ai.cruise_speed / 4, room / std::max(ai.think_interval, 1));
    }
    if (room < 0 || faces_him) KeepFaithIfSeen(vehicle, ai);
}

void AttackAsHelo(DCB& vehicle, AiRecord& ai) {
    ai.ai_heading = 0;
    if (!ai.enemy && !ai.hold_fire) return Weave(vehicle, ai, math_Degrees(90), Seconds(2), Seconds(5));
    if (!ai.enemy) {
        ai.goal.yaw = vehicle.loc.yaw + kAboutTurn;
        return HoverLow(vehicle, ai);
    }
    ai.goal.yaw = ai_BearingTo(vehicle, *ai.enemy);
    if (ai.hold_fire) return ai_FlyAway(vehicle, ai, ai.goal.yaw + kAboutTurn);

    const int32_t ground = ai_GroundHeight(vehicle, kWideGround);
    const int32_t distance = math_FlatLength(ai.enemy->loc.pos - vehicle.loc.pos);
    const bool faces_him = ai_OffNose(vehicle, *ai.enemy) <= kQuarterInSteps;
    ai.goal.pos.z = ground + ai.def->combat_altitude + ai.alt_offset;
    if (distance > ai.def->radar_dist) {
        if (ai.combat_ticks > kPatience) return ai_GiveUp(vehicle, ai);
    } else if (distance < ai.def->max_chase_dist) {
        Circle(vehicle, ai, distance, faces_him);
    } else {
        if (faces_him) KeepFaithIfSeen(vehicle, ai);
        ai.ai_speed = ai.cruise_speed;
    }
    HoldAttackHeight(ai, ground);
    ai.ai_speed = ai.ai_speed < 0 ? -WithinSpeeds(ai, -ai.ai_speed) : WithinSpeeds(ai, ai.ai_speed);
}

void Dive(DCB& vehicle, AiRecord& ai, int32_t distance, bool passed) {
    const DCB& enemy = *ai.enemy;
    if (!passed) KeepFaithIfSeen(vehicle, ai);
    ai.ai_speed = ai.cruise_speed;
    if (distance >= ai.def->max_chase_dist) return;
    ai.goal.pos.z = enemy.loc.pos.z + ai.alt_offset;
    if (distance >= ai.def->min_chase_dist) return;
    ai.goal.yaw = vehicle.loc.yaw;
    if (!passed) ai.ai_speed = math_FlatLength(enemy.loc.pos - enemy.prev_loc.pos);
}

// Having passed its enemy, a plane flies on for a while before it turns back.
void AttackAsPlane(DCB& vehicle, AiRecord& ai) {
    if (!ai.enemy) return Weave(vehicle, ai, math_Degrees(35), Seconds(5), Seconds(10));
    const int32_t bearing = ai_BearingTo(vehicle, *ai.enemy);
    const int32_t distance = math_FlatLength(ai.enemy->loc.pos - vehicle.loc.pos);
    const bool passed = ai_OffNose(vehicle, *ai.enemy) >= kQuarterInSteps;
    ai.goal.yaw = passed && ai.combat_ticks <= Seconds(3) ? vehicle.loc.yaw : bearing;
    ai.goal.pos.z = ai.def->combat_altitude + ai.alt_offset;

    if (ai.hold_fire) {
        ai_FlyAway(vehicle, ai, bearing + kAboutTurn);
    } else if (distance <= ai.def->radar_dist) {
        Dive(vehicle, ai, distance, passed);
    } else if (ai.combat_ticks > kPlanePatience) {
        return ai_GiveUp(vehicle, ai);
    }
    HoldAttackHeight(ai, ai_GroundHeight(vehicle, kWideGround));
    ai.ai_speed = WithinSpeeds(ai, ai.ai_speed);
}

}  // namespace

void ai_ChooseEvasion(DCB& vehicle, AiRecord& ai) {
    ai.cursor.step = Maneuver::kBackOff;
    ai.cursor.last_result = ai.cursor.step_ticks = 0;
    const DCB* threat = ai.enemy ? ai.enemy : ai.attacker;
    if (!threat) return;

    const int32_t off_nose = ai_BearingTo(vehicle, *threat) - vehicle.loc.yaw;
    for (const Evasion& evasion : kEvasions) {
        if (ai_CoarseAngle(off_nose) >= evasion.threat_within) continue;
        ai.cursor.step = evasion.maneuver;
        ai.cursor.side = off_nose < 0;
        // Towards the threat's side, on purpose.
        ai.goal.yaw = vehicle.loc.yaw + (off_nose < 0 ? -evasion.turn : evasion.turn);
        return;
    }
}

bool ai_StepManeuver(DCB& vehicle, AiRecord& ai) {
    switch (ai.cursor.step) {
        case Maneuver::kBreakTurn: return StayLow(vehicle, ai, Seconds(4)) && GoOn(ai);
        case Maneuver::kReverse: return StayLow(vehicle, ai, Seconds(7)) && GoOn(ai);
        case Maneuver::kJink: return Jink(vehicle, ai);
        case Maneuver::kBackOff: return BackOff(vehicle, ai);
        case Maneuver::kStraightRun: return RunStraight(vehicle, ai);
        case Maneuver::kHeloAttack: AttackAsHelo(vehicle, ai); break;
        case Maneuver::kPlaneAttack: AttackAsPlane(vehicle, ai); break;
        case Maneuver::kNone: break;
    }
    return false;
}

void ai_FlyAway(DCB& vehicle, AiRecord& ai, int32_t heading) {
    const AiDef& def = *ai.def;
    const int32_t ground = ai_GroundHeight(vehicle, kWideGround);
    const int32_t altitude = def.combat_altitude + ai.alt_offset + (def.subtype == AiSubtype::kPlane ? 0 : ground);
    ai.goal = {{ai.goal.pos.x, ai.goal.pos.y, std::max(altitude, ground + def.min_agl)}, heading};
    ai.ai_speed = ai.cruise_speed;
    ai.climb_rate = def.combat_climb;
}
