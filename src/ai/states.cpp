// ai/states.cpp
#include "ai/states.h"

#include "ai/combat.h"
#include "ai/maneuvers.h"
#include "ai/messages.h"
#include "ai/route.h"
#include "ai/targets.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "mission/groups.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "terrain/sky/env_def.h"
#include "vehicles/wreck.h"
#include "weapons/rounds.h"

using enum AiState;
using enum AiTactic;

namespace {

constexpr int32_t kParkedThinkTicks = 64;
constexpr int32_t kLandingThinkTicks = 8;
constexpr int32_t kAlarmReach = 100 * kFixOne;
constexpr int32_t kCrashedDepth = kFixOne / 4;
constexpr int32_t kFlareHeight = 5 * kFixOne;  // below it a landing slows down ...
constexpr int32_t kTouchdownRate = 2114;       // ... to this

// Helicopters take turns in circling left and right. A new mission goes on with the count, on purpose.
int32_t g_combat_turns = -1;
int32_t g_evade_turns = 0;

void ChooseTurnSide(AiRecord& ai, int32_t& turns) {
    if (ai.turn_side == 0) ai.turn_side = --turns % 2 != 0 ? -1 : 1;
}

void CalmDown(DCB& vehicle, AiRecord& ai, int32_t think_interval) {
    if (vehicle.placement_rec) vehicle.placement_rec->alert = kAlertGreen;
    ai.alert = ai.alert_req = AiAlert::kGreen;
    ai.think_interval = think_interval;
}

// Parked, landing, and on the way

void EnterParked(DCB& vehicle, AiRecord& ai) { CalmDown(vehicle, ai, kParkedThinkTicks); }
void EnterFormation(DCB& vehicle, AiRecord& ai) { CalmDown(vehicle, ai, kCalmThinkTicks); }
void EnterRoute(DCB&, AiRecord& ai) { ai.think_interval = kCalmThinkTicks; }

void ThinkHeloParked(DCB& vehicle, AiRecord& ai) {
    if (vehicle.hit_points <= 0) ai_PostMessage(ai, {AiMessageKind::kDestroyedParked});
}

void ThinkGroundParked(DCB& vehicle, AiRecord& ai) {
    if (ai.def->subtype != AiSubtype::kBoat) return ThinkHeloParked(vehicle, ai);
    if (vehicle.hit_points <= 0) return ai_PostMessage(ai, {AiMessageKind::kDying});
    ai.goal = vehicle.loc;
    ai.goal.pos.z = EnvDef.water_level;
}

void EnterLanding(DCB& vehicle, AiRecord& ai) {
    CalmDown(vehicle, ai, kLandingThinkTicks);
    ai.climb_rate = ai.def->patrol_climb / 2;
    ai.goal = {{vehicle.loc.pos.x, vehicle.loc.pos.y, ai_GroundHeight(vehicle, 0)}, vehicle.loc.yaw};
    ai.ai_speed = ai.ai_heading = 0;
    if (ai.goal.pos.z - vehicle.loc.pos.z > kCrashedDepth) ai_PostMessage(ai, {AiMessageKind::kDead});
}

void ThinkLanding(DCB& vehicle, AiRecord& ai) {
    ai.goal.pos.z = ai_GroundHeight(vehicle, 0);
    ai.ai_speed = 0;
    const int32_t height = vehicle.loc.pos.z - ai.goal.pos.z;
    ai.climb_rate = height <= 0 ? 0 : height < kFlareHeight ? kTouchdownRate : ai.def->patrol_climb / 2;
    if (height > 0) return;
    vehicle.loc.pos.z = ai.goal.pos.z;
    ai.next_state = kHeloPretty;
}

template <const Breed& kBreed>
void ThinkOnRoute(DCB& vehicle, AiRecord& ai) {
    if (kBreed.reports_death(vehicle, ai)) return;
    DCB* found = ai.def->combat_flags.Has(kNoAction) ? nullptr : kBreed.select_target(vehicle);
    ai_ReleaseFlares(vehicle, ai, ai.think_interval);
    if (!found) return kBreed.follow_route(vehicle, ai);
    ai_Engage(vehicle, ai, *found);
    ai.next_state = kBreed.combat;
}

// Fighting

void EnterGroundCombat(DCB& vehicle, AiRecord& ai) {
    ai_RaiseAlarm(vehicle);
    ai.think_interval = 1;
}

void EnterHeloCombat(DCB& vehicle, AiRecord& ai) {
    EnterGroundCombat(vehicle, ai);
    ai.ai_speed = ai.cruise_speed;
    ai.cursor.step = ai.def->subtype == AiSubtype::kPlane ? Maneuver::kPlaneAttack : Maneuver::kHeloAttack;
    ChooseTurnSide(ai, g_combat_turns);
}

template <const Breed& kBreed>
void ThinkInCombat(DCB& vehicle, AiRecord& ai) {
    ai_Fight(vehicle, ai, kBreed);
}

void StopDrifting(DCB&, AiRecord& ai) { ai.ai_heading = 0; }

// Evading

// The change that is under way ends in this state instead.
void DivertTo(DCB& vehicle, AiRecord& ai, AiState state) {
    ai.next_state = state;
    ai_EnterState(vehicle, state);
}

// True when its flags or its death spare it the evasion.
bool SkipsEvasion(DCB& vehicle, AiRecord& ai, const Breed& breed) {
    if (ai.def->evade_flags.Has(kFollowWp)) {
        DivertTo(vehicle, ai, ai.enemy ? breed.combat : breed.route);
    } else if (ai.def->evade_flags.Has(kFlee)) {
        DivertTo(vehicle, ai, breed.combat);
    } else {
        return breed.reports_death(vehicle, ai);
    }
    return true;
}

void EnterGroundEvasion(DCB& vehicle, AiRecord& ai) {
    ai_RaiseAlarm(vehicle);
    if (SkipsEvasion(vehicle, ai, kGroundBreed)) return;
    ai.cursor.turn = INT32_MAX;
    ai.cursor.turning = 1;
    ai.goal = {ai.goal.pos, vehicle.loc.yaw + ai.cursor.turn};
    ai.ai_speed = ai.cruise_speed;
    ai.think_interval = kCalmThinkTicks;
}

void ThinkGroundEvasion(DCB& vehicle, AiRecord& ai) {
    if (kGroundBreed.reports_death(vehicle, ai)) return;
    ai_ReleaseFlares(vehicle, ai, ai.think_interval);
    if (ai.cursor.turning == 0) return ai_EndEvasion(ai, kGroundCombat);
    ai.ai_speed = ai.cruise_speed;  // a saved game may have caught it at a halt
    if (math_AngleBetween(vehicle.loc.yaw, ai.goal.yaw) < vehicle.def->physics.turn_rate) ai.cursor.turning = 0;
}

void EnterHeloEvasion(DCB& vehicle, AiRecord& ai) {
    ai_RaiseAlarm(vehicle);
    ai.ai_speed = ai.cruise_speed;
    if (!ai.enemy) ai_SetTarget(vehicle, ai.attacker);
    if (SkipsEvasion(vehicle, ai, kHeloBreed)) return;

    ai.combat_ticks = std::max(ai.combat_ticks, 0);
    ChooseTurnSide(ai, g_evade_turns);
    if (ai.def->subtype == AiSubtype::kPlane) return DivertTo(vehicle, ai, kHeloCombat);
    ai_ChooseEvasion(vehicle, ai);
    ai.think_interval = kCalmThinkTicks;
}

void ThinkHeloEvasion(DCB& vehicle, AiRecord& ai) {
    const bool plane = ai.def->subtype == AiSubtype::kPlane;
    if (!plane && kHeloBreed.reports_death(vehicle, ai)) return;
    ai_ReleaseFlares(vehicle, ai, ai.think_interval);
    if (plane) return;

    ai.cursor.last_result = ai_StepManeuver(vehicle, ai);
    if (ai.cursor.last_result != 0) return;
    ai_EndEvasion(ai, kHeloCombat);
    ai.goal.pos.z = std::max(ai.goal.pos.z, ai_GroundHeight(vehicle, kWideGround) + ai.def->min_agl);
    ai_ReleaseFlares(vehicle, ai, 0);  // one last volley, on purpose
}

// The table

// The states that the messages of damage lead to; kNone = the message changes none.
struct Reactions {
    bool takes_orders = false;
    bool notes_attacker = false;
    AiState hit = kNone, dying = kNone, dead = kNone, destroyed_parked = kNone;
};

constexpr Reactions kFlying = {true, true, kHeloEvade, kHeloDying, kHeloDead};
constexpr Reactions kLanding = {true, true, kNone, kHeloDying, kHeloDead};
constexpr Reactions kLanded = {.takes_orders = true, .destroyed_parked = kHeloDead};
constexpr Reactions kDriving = {true, true, kGroundEvade, kGroundDying, kGroundDead};
constexpr Reactions kStanding = {.takes_orders = true, .dying = kGroundDying, .destroyed_parked = kGroundDead};

using Routine = void (*)(DCB& vehicle, AiRecord& ai);

template <void (*kRoutine)(DCB&)>
void OfWreck(DCB& vehicle, AiRecord&) {
    kRoutine(vehicle);
}

struct AiStateOps {
    AiState state;
    Routine enter, think, exit;
    Reactions reactions;
};

// clang-format off
constexpr AiStateOps kStates[] = {
    {kHeloLand,        EnterLanding,       ThinkLanding,                nullptr,           kLanding},
    {kHeloFollowWp,    EnterRoute,         ThinkOnRoute<kHeloBreed>,    nullptr,           kFlying},
    {kHeloCombat,      EnterHeloCombat,    ThinkInCombat<kHeloBreed>,   StopDrifting,      kFlying},
    {kHeloEvade,       EnterHeloEvasion,   ThinkHeloEvasion,            StopDrifting,      kFlying},
    {kHeloFormation,   EnterFormation,     ThinkOnRoute<kHeloBreed>,    nullptr,           kFlying},
    {kHeloPretty,      EnterParked,        ThinkHeloParked,             nullptr,           kLanded},
    {kGroundFollowWp,  EnterRoute,         ThinkOnRoute<kGroundBreed>,  nullptr,           kDriving},
    {kGroundCombat,    EnterGroundCombat,  ThinkInCombat<kGroundBreed>, nullptr,           kDriving},
    {kGroundEvade,     EnterGroundEvasion, ThinkGroundEvasion,          nullptr,           kDriving},
    {kGroundFormation, EnterFormation,     ThinkOnRoute<kGroundBreed>,  nullptr,           kDriving},
    {kGroundPretty,    EnterParked,        ThinkGroundParked,           nullptr,           kStanding},
    {kHeloDying,   OfWreck<aiveh_HeloDyingEnter>,   OfWreck<aiveh_HeloDyingThink>,   nullptr, {.dead = kHeloDead}},
    {kHeloDead,    OfWreck<aiveh_HeloDeadEnter>,    OfWreck<aiveh_HeloDeadThink>},
    {kGroundDying, OfWreck<aiveh_GroundDyingEnter>, OfWreck<aiveh_GroundDyingThink>, nullptr, {.dead = kGroundDead}},
    {kGroundDead,  OfWreck<aiveh_GroundDeadEnter>,  OfWreck<aiveh_GroundDeadThink>},
};
// clang-format on

const AiStateOps& OpsOf(AiState state) {
    static constexpr AiStateOps kIdle = {};
    const auto row = std::ranges::find(kStates, state, &AiStateOps::state);
    return row != std::end(kStates) ? *row : kIdle;
}

// A routine may remove the vehicle, and its record with it.
void Run(Routine routine, DCB& vehicle) {
    if (routine && vehicle.ai) routine(vehicle, *vehicle.ai);
}

void ChangeState(DCB& vehicle, AiRecord& ai) {
    Run(OpsOf(ai.state).exit, vehicle);
    ai_EnterState(vehicle, ai.next_state);
    ai.state = ai.next_state;
}

AiState Reaction(AiRecord& ai, const Reactions& reactions, const AiMessage& message) {
    switch (message.kind) {
        case AiMessageKind::kDying: return reactions.dying;
        case AiMessageKind::kDead: return reactions.dead;
        case AiMessageKind::kDestroyedParked: return reactions.destroyed_parked;
        case AiMessageKind::kHit: break;
        default: return kNone;
    }
    DCB* attacker = dcb_FromHandle(static_cast<DcbHandle>(message.value));
    const bool hostile = attacker && attacker->type_index != 0 && ai_IsFoe(*ai.owner, *attacker);
    if (reactions.notes_attacker) ai.attacker = hostile ? attacker : nullptr;  // a friend's stray round is no attack
    return ai.next_state == reactions.dying || ai.def->evade_flags.Has(kNoAction) ? kNone : reactions.hit;
}

void NoteEmptyGuns(AiRecord& ai) {
    const bool spent = ai.primary.rounds == 0 && ai.secondary.rounds == 0;
    const bool unarmed = ai.def->primary.weapon == 0 && ai.def->secondary.weapon == 0;
    if ((spent || unarmed) && ai.gun_count == 0) ai.hold_fire = true;
}

// A computer soldier at the controls answers any change of the alert by evading.
void TakeUpAlert(const DCB& vehicle, AiRecord& ai, const Breed& breed) {
    const bool computer_drives = vehicle.holder && !vehicle.holder->flags.Has(DcbFlag::kPlayer);
    const bool alarmed = NetGame.is_host && computer_drives && ai.alert != ai.alert_req;
    if (alarmed && !ai.def->evade_flags.Has(kNoAction) && ai.state != breed.parked) ai.next_state = breed.evade;
    ai.alert = alarmed ? AiAlert::kRed : ai.alert_req;
}

void TakeEvent(DCB& vehicle, AiRecord& ai, ThinkEvent event, const ObjectHit& hit, const Breed& breed) {
    if (event == ThinkEvent::kThink) {
        if (NetGame.is_host || ai.state == breed.dying || ai.state == breed.dead) Run(OpsOf(ai.state).think, vehicle);
        if (!vehicle.ai) return;
        ++ai.think_count;
        vehicle.think_timer = ai.think_interval;
    } else if (event == ThinkEvent::kRoundHit) {
        ai_PostMessage(ai, {AiMessageKind::kHit, dcb_GetHandle(hit.round ? hit.round->holder : nullptr)});
    } else if (event == ThinkEvent::kDestroyed && NetGame.IsClient()) {
        vehicle.hit_points = 0;
        Run(OpsOf(ai.state).think, vehicle);
        ai_PostMessage(ai, {AiMessageKind::kDestroyedOnClient});
    }
}

// They go red at their next think.
void AlertNeighbours(const DCB& vehicle) {
    if (!vehicle.ai || !vehicle.placement_rec) return;
    for (DCB& other : dcb_Vehicles()) {
        if (&other == &vehicle || other.team != vehicle.team || other.hit_points <= 0) continue;
        if (other.flags.HasAny({DcbFlag::kDead, DcbFlag::kPlayer})) continue;
        if (other.ai && math_Length(other.loc.pos - vehicle.loc.pos) <= kAlarmReach)
            other.ai->alert_req = AiAlert::kRed;
    }
}

void HandleEvent(DCB& vehicle, ThinkEvent event, const ObjectHit& hit, const Breed& breed) {
    if (!vehicle.ai) return;
    AiRecord& ai = *vehicle.ai;
    NoteEmptyGuns(ai);
    TakeUpAlert(vehicle, ai, breed);
    TakeEvent(vehicle, ai, event, hit, breed);

    const AiState next = ai.next_state;
    const bool clients_follow =
        next == breed.route || next == breed.dying || next == breed.parked || next == breed.dead;
    if (!vehicle.ai || next == ai.state || !(NetGame.is_host || clients_follow)) return;
    ChangeState(vehicle, ai);
    vehicle.think_timer = 0;
}

}  // namespace

void ai_GroundEvent(DCB& vehicle, ThinkEvent event, const ObjectHit& hit) {
    HandleEvent(vehicle, event, hit, kGroundBreed);
}

void ai_HeloEvent(DCB& vehicle, ThinkEvent event, const ObjectHit& hit) {
    HandleEvent(vehicle, event, hit, kHeloBreed);
}

void ai_DeliverMessage(AiRecord& ai, const AiMessage& message) {
    const Reactions& reactions = OpsOf(ai.state).reactions;
    if (!reactions.takes_orders || !ai_HandleMessage(message, ai)) {
        if (const AiState next = Reaction(ai, reactions, message); next != kNone) ai.next_state = next;
    }
    if (ai.next_state != kNone && ai.next_state != ai.state) ChangeState(*ai.owner, ai);
}

void ai_EnterState(DCB& vehicle, AiState state) { Run(OpsOf(state).enter, vehicle); }

void ai_ForceState(AiRecord& ai, AiState state) {
    if (ai.next_state == kNone || ai.next_state == ai.state) ai.next_state = state;
    ai.state = state;
}

void ai_RaiseAlarm(DCB& vehicle) {
    if (vehicle.placement_rec) vehicle.placement_rec->alert = kAlertRed;
    if (vehicle.ai) vehicle.ai->alert = vehicle.ai->alert_req = AiAlert::kRed;
    if (mission_IsGroup(vehicle.mission_group)) MissionGroups[vehicle.mission_group].state = kAlertRed;
    AlertNeighbours(vehicle);
}
