// ai/combat.cpp
#include "ai/combat.h"

#include "ai/gunnery.h"
#include "ai/maneuvers.h"
#include "ai/messages.h"
#include "ai/route.h"
#include "ai/states.h"
#include "ai/targets.h"
#include "code/ammo/ammo_effects.h"
#include "code/ammo/ammodef.h"
#include "code/dcb.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "mission/events/relations.h"
#include "render/models/gpm_model.h"
#include "session/session.h"

using enum AiState;
using enum AiTactic;

namespace {

constexpr int32_t kVolleyTicks = 187;
constexpr int32_t kSweepStep = 0x2AA6;
constexpr int32_t kAimErrorStep = 8947848;            // three quarters of a degree
constexpr int32_t kLevelFlareRise = kFixOne * 3 / 8;  // a flare point that looks level throws upwards

// A ground vehicle that has lost its enemy turns, drives straight on between these ticks, and turns again.
constexpr int32_t kStraightFrom = 125;
constexpr int32_t kStraightUntil = 435;

// Firing

struct Gun {
    AiWeaponChoice choice;
    const AiWeaponDef& def;
    AiWeapon& state;

    bool IsReady() const { return state.rounds != 0 && state.reload >= def.rate; }
};

Gun GunOf(AiRecord& ai, AiWeaponChoice choice) {
    if (choice == AiWeaponChoice::kPrimary) return {choice, ai.def->primary, ai.primary};
    return {choice, ai.def->secondary, ai.secondary};
}

Placement Sum(const Placement& a, const Placement& b, int32_t sign) {
    return {sign > 0 ? a.pos + b.pos : a.pos - b.pos, a.yaw + sign * b.yaw, a.pitch + sign * b.pitch,
            a.roll + sign * b.roll};
}

int32_t AimError(const AiRecord& ai) {
    const int32_t error = ai_Rand16() % (kMostAiSkill + 2 - ai.aim_skill) * kAimErrorStep;
    return ai_Rand16() % 2 != 0 ? error : -error;
}

// A round spares its shooter and what he sits in. With nobody at the controls the vehicle itself must be the shooter,
// or it would fly into its own rockets.
void Shoot(DCB& vehicle, const Placement& muzzle, int ammo) {
    (vehicle.holder ? wpn_PlayFireEffect : wpn_LaunchRound)(muzzle, &vehicle, ammo);
}

void Launch(DCB& vehicle, AiRecord& ai, Gun gun, const Placement& muzzle) {
    if (vehicle.flags.Has(DcbFlag::kHidden)) return;  // its shots would come out of nothing
    if (gun.state.rounds > 0) --gun.state.rounds;
    gun.state.reload = 0;
    ai.last_weapon = gun.choice;
    vehicle.weapon_index = gun.def.weapon;
    Shoot(vehicle, muzzle, gun.def.weapon);
}

std::optional<Placement> Aim(DCB& vehicle, AiRecord& ai, Gun gun, const Placement& from, Sight sight) {
    const FlagSet<AiTactic> tactics = ai.def->combat_flags;
    const int32_t beside = tactics.Has(kATeam) ? ai.sweep : tactics.Has(kATeamLock) ? -kSweepReach : 0;
    const std::optional<Placement> muzzle = ai_AimWeapon(vehicle, gun.def, gun.state, from, sight, beside);
    if (muzzle && tactics.Has(kATeamLock)) gun.state.lock = Sum(*muzzle, vehicle.loc, -1);
    return muzzle;
}

void FollowThrough(DCB& vehicle, AiRecord& ai) {
    if (ai.def->combat_flags.Has(kATeam)) {
        if ((ai.sweep += kSweepStep) <= kSweepReach) return;
        ai.sweep = -kSweepReach;
        ai_SetTarget(vehicle, nullptr);
    } else if (ai.def->combat_flags.Has(kATeamLock)) {
        ai.lock_ticks = 1;
    }
}

bool FireAtEnemy(DCB& vehicle, AiRecord& ai, Gun gun, const Placement& from, Sight sight) {
    std::optional<Placement> muzzle = gun.IsReady() ? Aim(vehicle, ai, gun, from, sight) : std::nullopt;
    if (!muzzle) return false;
    if (ai.aim_skill != kMostAiSkill) {
        muzzle->yaw += AimError(ai);
        muzzle->pitch += AimError(ai);
    }
    Launch(vehicle, ai, gun, *muzzle);
    FollowThrough(vehicle, ai);
    return true;
}

bool FireFresh(DCB& vehicle, AiRecord& ai, Gun gun) {
    return FireAtEnemy(vehicle, ai, gun, vehicle.loc, Sight::kTraced);
}

bool FireAsTold(DCB& vehicle, AiRecord& ai, Gun gun) {
    const auto muzzle =
        gun.IsReady() ? ai_AimWeapon(vehicle, gun.def, gun.state, vehicle.loc, Sight::kTraced) : std::nullopt;
    if (muzzle) Launch(vehicle, ai, gun, *muzzle);
    return muzzle.has_value();
}

void FireEither(DCB& vehicle, AiRecord& ai, bool (*fire)(DCB&, AiRecord&, Gun)) {
    if (fire(vehicle, ai, GunOf(ai, AiWeaponChoice::kPrimary))) return;
    if (fire(vehicle, ai, GunOf(ai, AiWeaponChoice::kSecondary))) return;
    ai.last_weapon = AiWeaponChoice::kNone;
}

void KeepTurretOnEnemy(DCB& vehicle, AiRecord& ai) {
    for (const AiWeaponChoice choice : {AiWeaponChoice::kPrimary, AiWeaponChoice::kSecondary}) {
        const Gun gun = GunOf(ai, choice);
        if (!gun.def.flags.Has(AiWeaponFlag::kTurret)) continue;
        Aim(vehicle, ai, gun, vehicle.loc, Sight::kAssumed);
        return;
    }
}

void GoOnFiring(DCB& vehicle, AiRecord& ai, const Breed& breed) {
    if (ai.last_weapon == AiWeaponChoice::kNone) return KeepTurretOnEnemy(vehicle, ai);
    Placement from = vehicle.loc;
    if (!breed.flies && ai.last_weapon == AiWeaponChoice::kPrimary) from.pitch = 0;
    FireAtEnemy(vehicle, ai, GunOf(ai, ai.last_weapon), from, Sight::kAssumed);
}

void GoOnWithVolley(DCB& vehicle, AiRecord& ai) {
    if (ai.hold_fire || ai.last_weapon == AiWeaponChoice::kNone) return;
    const Gun gun = GunOf(ai, ai.last_weapon);
    if (gun.IsReady()) Launch(vehicle, ai, gun, Sum(vehicle.loc, gun.state.lock, 1));
}

// The fight

// True in every sixteenth tick, in which it looks about and steers.
bool RunClocks(DCB& vehicle, AiRecord& ai) {
    for (AiWeapon* weapon : {&ai.primary, &ai.secondary}) {
        weapon->reload = static_cast<int16_t>(std::min<int32_t>(weapon->reload + ai.think_interval, INT16_MAX));
    }
    if (ai.def->combat_flags.Has(kATeamLock) && ai.lock_ticks != 0) {
        ai.lock_ticks = ai.lock_ticks < kVolleyTicks ? ai.lock_ticks + ai.think_interval : 0;
    }
    if ((ai.step_ticks += ai.think_interval) < kCalmThinkTicks) return false;

    ai_ReleaseFlares(vehicle, ai, 0);
    ai.step_ticks = 0;
    ai.combat_ticks += kCalmThinkTicks;
    ai.eval_ticks += kCalmThinkTicks;
    ai.react_ticks = std::max(ai.react_ticks - kCalmThinkTicks, 0);
    ai.flare_ticks = std::max(ai.flare_ticks - kCalmThinkTicks, 0);
    return true;
}

// False when it does not keep to its route in a fight.
bool KeepToRoute(DCB& vehicle, AiRecord& ai, const Breed& breed) {
    if (ai.def->combat_flags.Has(kFollowWp)) breed.follow_route(vehicle, ai);
    return ai.def->combat_flags.Has(kFollowWp);
}

void AwaitOrderToFire(DCB& vehicle, AiRecord& ai) {
    if (ai.remote_fire) {
        ai.combat_ticks = 0;
        if (!ai.hold_fire) FireEither(vehicle, ai, FireAsTold);
        return;
    }
    if (ai.combat_ticks >= kPatience) ai.next_state = ai.home_state;
}

// True when it has found one.
bool LookForEnemy(DCB& vehicle, AiRecord& ai, const Breed& breed) {
    DCB* found = breed.select_target(vehicle);
    if (found) ai_Engage(vehicle, ai, *found);
    return found != nullptr;
}

void Attack(DCB& vehicle, AiRecord& ai, const Breed& breed) {
    // The mission does not hear of another to whom it turns, on purpose.
    ai_EvaluateTarget(vehicle);
    if (!ai.enemy) return;  // it has lost sight of him, and searches from now on
    const int32_t off_nose = ai_OffNose(vehicle, *ai.enemy);
    if (!KeepToRoute(vehicle, ai, breed)) breed.pursue(vehicle, ai);
    if (ai.enemy && off_nose <= (ai_FieldOfView(ai.def->view_fov, breed.flies) | 3) / 2)
        FireEither(vehicle, ai, FireFresh);
}

// Aircraft

bool ReportsHeloDeath(DCB& vehicle, AiRecord& ai) {
    if (vehicle.hit_points > 0) return false;
    const bool aloft = ai_GroundHeight(vehicle, 0) <= vehicle.loc.pos.z;
    ai_PostMessage(ai, {aloft ? AiMessageKind::kDying : AiMessageKind::kDead});
    return true;
}

void SearchFromTheAir(DCB& vehicle, AiRecord& ai) {
    const AiDef& def = *ai.def;
    ai.goal = {{0, 0, def.combat_altitude + ai_GroundHeight(vehicle, kWideGround) + ai.alt_offset}, ai.goal.yaw};
    ai.ai_speed = ai.cruise_speed;
    ai.climb_rate = def.combat_climb;
    if (def.combat_flags.Has(kFollowWp)) {
        ai_FlyRoute(vehicle, ai);
    } else if (def.combat_flags.Has(kFlee)) {
        ai_FlyAway(vehicle, ai, vehicle.loc.yaw);
    } else {
        ai_StepManeuver(vehicle, ai);
        if (LookForEnemy(vehicle, ai, kHeloBreed)) return;
    }
    if (ai.combat_ticks >= (def.subtype == AiSubtype::kPlane ? kPlanePatience : kPatience)) ai_GiveUp(vehicle, ai);
}

void PursueFromTheAir(DCB& vehicle, AiRecord& ai) {
    if (ai.def->combat_flags.Has(kFlee) || ai.hold_fire)
        return ai_FlyAway(vehicle, ai, ai_BearingTo(vehicle, *ai.enemy) + kAboutTurn);
    ai_StepManeuver(vehicle, ai);
}

// Ground vehicles

bool ReportsGroundDeath(DCB& vehicle, AiRecord& ai) {
    if (vehicle.hit_points > 0) return false;
    ai_PostMessage(ai, {math_FlatLength(vehicle.vel) >= kSlidingSpeed ? AiMessageKind::kDying : AiMessageKind::kDead});
    return true;
}

void SearchOnTheGround(DCB& vehicle, AiRecord& ai) {
    ai.goal.pos.x = ai.goal.pos.y = 0;
    if (ai.def->combat_flags.Has(kFollowWp)) {
        ai_FollowWaypoint(vehicle, ai);
    } else if (ai.def->combat_flags.Has(kFlee)) {
        ai.goal.yaw = vehicle.loc.yaw;
    } else {
        const bool straight = ai.combat_ticks >= kStraightFrom && ai.combat_ticks < kStraightUntil;
        ai.goal = {ai.goal.pos, vehicle.loc.yaw + (straight ? 0 : math_Degrees(90))};
        ai.ai_speed = ai.patrol_speed;
        if (LookForEnemy(vehicle, ai, kGroundBreed)) return;
    }
    if (ai.combat_ticks > kPatience) ai_GiveUp(vehicle, ai);
}

void PursueOnTheGround(DCB& vehicle, AiRecord& ai) {
    const bool flees = ai.def->combat_flags.Has(kFlee) || ai.hold_fire;
    const int32_t distance = math_FlatLength(ai.enemy->loc.pos - vehicle.loc.pos);
    ai.goal = {{0, 0, ai.goal.pos.z}, ai_BearingTo(vehicle, *ai.enemy) + (flees ? kAboutTurn : 0)};
    ai.climb_rate = 0;
    if (!flees && distance > ai.def->radar_dist) {
        if (ai.combat_ticks > kPatience) return ai_GiveUp(vehicle, ai);
    } else if (!flees) {
        if (ai_TargetInSight(vehicle)) ai.combat_ticks = 0;
        const bool close = distance < ai.def->max_chase_dist && distance < ai.def->min_chase_dist;
        ai.ai_speed = close ? ai_SpeedOf(*ai.enemy) : ai.cruise_speed;
    }
    ai.ai_speed = std::max(std::min(ai.ai_speed, ai.cruise_speed), 0);
}

}  // namespace

const Breed kHeloBreed = {.route = kHeloFollowWp,
                          .combat = kHeloCombat,
                          .evade = kHeloEvade,
                          .dying = kHeloDying,
                          .parked = kHeloPretty,
                          .dead = kHeloDead,
                          .flies = true,
                          .reports_death = ReportsHeloDeath,
                          .select_target = ai_SelectTargetHelo,
                          .follow_route = ai_FlyRoute,
                          .search = SearchFromTheAir,
                          .pursue = PursueFromTheAir};
const Breed kGroundBreed = {.route = kGroundFollowWp,
                            .combat = kGroundCombat,
                            .evade = kGroundEvade,
                            .dying = kGroundDying,
                            .parked = kGroundPretty,
                            .dead = kGroundDead,
                            .flies = false,
                            .reports_death = ReportsGroundDeath,
                            .select_target = ai_SelectTargetGround,
                            .follow_route = ai_FollowWaypoint,
                            .search = SearchOnTheGround,
                            .pursue = PursueOnTheGround};

void ai_Engage(DCB& vehicle, AiRecord& ai, DCB& enemy) {
    event_NoteSpotting(vehicle, enemy);
    event_NoteEngaging(vehicle, enemy);
    ai_SetTarget(vehicle, &enemy);
    ai.combat_ticks = 0;
    ai.react_ticks = ai.def->react_time;
    ai.last_weapon = AiWeaponChoice::kNone;  // or its last burst would go on, at him

    const bool drives_onto_soldier = (ai.state == kGroundFollowWp || ai.state == kGroundFormation) && !enemy.ai;
    if (drives_onto_soldier) {
        ai.react_ticks += math_Rand16() % kTicksPerSecond;
    } else if (ai.react_ticks != 0) {
        ai.react_ticks += ai_Rand16() % kTicksPerSecond;
    }
}

void ai_Fight(DCB& vehicle, AiRecord& ai, const Breed& breed) {
    if (breed.reports_death(vehicle, ai)) return;
    const bool looks_about = RunClocks(vehicle, ai);

    if (ai.def->combat_flags.Has(kRcFire)) {
        AwaitOrderToFire(vehicle, ai);
        if (looks_about) ai_SetTarget(vehicle, nullptr);
        if (looks_about) KeepToRoute(vehicle, ai, breed);
    } else if (ai.def->combat_flags.Has(kATeamLock) && ai.lock_ticks != 0) {
        GoOnWithVolley(vehicle, ai);
        if (looks_about) KeepToRoute(vehicle, ai, breed);
    } else if (!ai.enemy) {
        ai.sweep = -kSweepReach;
        breed.search(vehicle, ai);
    } else if (ai.enemy->hit_points <= 0 || ai.enemy->flags.Has(DcbFlag::kHidden)) {
        ai_SetTarget(vehicle, nullptr);
    } else if (!looks_about && !ai.hold_fire) {
        GoOnFiring(vehicle, ai, breed);
    } else if (ai.react_ticks != 0) {
        KeepToRoute(vehicle, ai, breed);
    } else {
        Attack(vehicle, ai, breed);
    }
}

void ai_GiveUp(DCB& vehicle, AiRecord& ai) {
    ai_SetTarget(vehicle, nullptr);
    ai.combat_ticks = 0;  // the next alarm finds it as patient as this one
    ai.next_state = ai.home_state;
}

void ai_EndEvasion(AiRecord& ai, AiState combat) {
    ai.next_state = ai.def->combat_flags.Has(kNoAction) ? ai.home_state : combat;
}

int32_t ai_SpeedOf(const DCB& enemy) { return enemy.ai ? enemy.ai->want_speed : math_FlatLength(enemy.vel); }

void ai_ReleaseFlares(DCB& vehicle, AiRecord& ai, int32_t ticks) {
    if (ai.def->evade_flags.Has(kCounter) && ai.flare_ticks > 0) ai_DropFlares(vehicle);
    ai.flare_ticks = std::max(ai.flare_ticks - ticks, 0);
}

void ai_DropFlares(DCB& vehicle) {
    if (!vehicle.ai) return;
    const AiMounts& mounts = vehicle.ai->flare_mounts;
    const int ammo = ammo_FindByName(vehicle.ai->def->type == AiType::kGround ? "GROUND_FLARE" : "FLARE");
    if (mounts.count == 0) return wpn_PlayFireEffect(vehicle.loc, &vehicle, ammo);

    const FixMatrix frame = dcb_BuildMatrix(vehicle);
    for (const GpmUserpoint* point : std::span(mounts.points).first(mounts.count)) {
        FixVec3 direction = point->direction;
        if (direction.z == 0) direction.z = kLevelFlareRise;
        direction = mtx_TransformFixed(frame, direction);
        wpn_PlayFireEffect(
            {math_TransformPoint(frame, point->position), math_Bearing(direction), math_Elevation(direction)}, &vehicle,
            ammo);
    }
}
