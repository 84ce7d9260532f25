// ai/saved_record.cpp
#include "ai/saved_record.h"

#include <algorithm>
#include <cstring>

#include "ai/ai_record.h"
#include "code/dcb_pool.h"
#include "mission/waypoints.h"

namespace {

constexpr size_t kManeuverFlagAt = 1140;
constexpr size_t kManeuverIdAt = 1164;

struct ManeuverId {
    Maneuver maneuver;
    uint32_t id;
};

constexpr ManeuverId kManeuverIds[] = {
    {Maneuver::kBreakTurn, 0},         {Maneuver::kJink, 1},        {Maneuver::kReverse, 2},
    {Maneuver::kBackOff, 3},           {Maneuver::kStraightRun, 4}, {Maneuver::kHeloAttack, 0x10000},
    {Maneuver::kPlaneAttack, 0x10005},
};

// Calls row(offset, members...) for each run of members that lie one after the other.
void ForEachRun(auto& ai, auto row) {
    auto& target = ai.target;
    auto& [first, second] = ai.attachments;
    row(344, ai.state, ai.next_state, ai.home_state, ai.think_interval, ai.step_ticks, ai.flare_ticks);
    row(372, ai.ground_offset, ai.husk_ground_offset, target.kind, target.group, target.member);
    row(396, target.point, target.point_radius, target.heading, target.distance, target.arrival_radius,
        target.waypoint_yaw);
    row(456, ai.turn_step);
    row(468, ai.turn_scale);
    row(476, ai.assigned_target, ai.enemy, ai.attacker, ai.combat_ticks, ai.react_ticks, ai.eval_ticks);
    row(500, ai.aim_skill, ai.drive_skill, ai.turn_side, ai.alert_req, ai.alert, ai.hold_fire);
    row(524, ai.cruise_speed, ai.patrol_speed, ai.alt_offset);
    row(536, ai.primary.reload, ai.secondary.reload, ai.primary.rounds, ai.secondary.rounds);
    row(752, ai.last_weapon, ai.mount_rr, ai.use_waypoint_z);
    row(764, first.direction, second.direction, first.rate, second.rate, first.position, second.position);
    row(788, ai.turret_place, ai.turret_place2);
    row(844, ai.goal, ai.ai_heading_copy, ai.want_speed);
    row(880, ai.climb_rate);
    row(1113, ai.remote_fire);
    row(1116, ai.weapon_pitch);
    row(1144, ai.cursor.turn, ai.cursor.turning, ai.cursor.last_result, ai.cursor.step_ticks, ai.cursor.side);
}

struct Writer {
    uint8_t* at;

    void operator()(const auto& value) {
        std::memcpy(at, &value, sizeof value);
        at += sizeof value;
    }
    void operator()(DCB* object) { (*this)(uint32_t{dcb_GetHandle(object)}); }
};

struct Reader {
    const uint8_t* at;

    void operator()(auto& value) {
        std::memcpy(&value, at, sizeof value);
        at += sizeof value;
    }
    void operator()(bool& value) { value = *at++ != 0; }
    void operator()(DCB*& object) {
        uint32_t handle;
        (*this)(handle);
        object = dcb_FromHandle(static_cast<DcbHandle>(handle));
    }
};

template <typename Enum>
void ZeroUnlessUpTo(Enum& value, Enum last) {
    if (static_cast<uint32_t>(value) > static_cast<uint32_t>(last)) value = {};
}

void MakeSound(AiRecord& ai) {
    for (AiState* state : {&ai.state, &ai.next_state, &ai.home_state}) ZeroUnlessUpTo(*state, AiState::kGroundDead);
    for (AiAlert* alert : {&ai.alert, &ai.alert_req}) ZeroUnlessUpTo(*alert, AiAlert::kRed);
    for (int32_t* skill : {&ai.aim_skill, &ai.drive_skill}) *skill = std::clamp(*skill, 0, kMostAiSkill);
    for (AiAttachment& part : ai.attachments) part.position = std::clamp(part.position, 0, kFixOne);
    ZeroUnlessUpTo(ai.last_weapon, AiWeaponChoice::kSecondary);
    ai.think_interval = std::max(ai.think_interval, 1);

    AiTarget& target = ai.target;
    ZeroUnlessUpTo(target.kind, GoalKind::kPoint);
    target.marker = mission_Waypoint(target.group, target.member);
    if (target.kind == GoalKind::kWaypoint && !target.marker) target.kind = GoalKind::kNone;
}

}  // namespace

void ai_SaveRecord(const DCB& object, std::span<uint8_t> saved) {
    if (!object.ai || saved.size() < kSavedAiEnd) return;
    const AiRecord& ai = *object.ai;
    ForEachRun(ai, [&](size_t offset, const auto&... members) {
        Writer write{&saved[offset]};
        (write(members), ...);
    });

    const auto maneuver = std::ranges::find(kManeuverIds, ai.cursor.step, &ManeuverId::maneuver);
    if (maneuver == std::end(kManeuverIds)) return;
    Writer{&saved[kManeuverFlagAt]}(true);
    Writer{&saved[kManeuverIdAt]}(maneuver->id);
}

void ai_LoadRecord(DCB& object, std::span<const uint8_t> saved) {
    if (!object.ai || saved.size() < kSavedAiEnd) return;
    AiRecord& ai = *object.ai;
    const auto read_run = [&](size_t offset, auto&... members) {
        Reader read{&saved[offset]};
        (read(members), ...);
    };
    ForEachRun(ai, read_run);

    uint32_t has_maneuver, id;
    read_run(kManeuverFlagAt, has_maneuver);
    read_run(kManeuverIdAt, id);
    const auto maneuver = std::ranges::find(kManeuverIds, id, &ManeuverId::id);
    const bool flies_one = has_maneuver != 0 && ai.def->type == AiType::kHelo && maneuver != std::end(kManeuverIds);
    ai.cursor.step = flies_one ? maneuver->maneuver : Maneuver::kNone;
    ai.ai_speed = ai.want_speed;  // the record has no place for it, and one that flees keeps the speed that it has
    MakeSound(ai);
}
