// weapons/player/goals.cpp
#include "weapons/player/goals.h"

#include <algorithm>
#include <span>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/messages.h"
#include "terrain/query.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kGoalMarkerId = 6005;
constexpr int32_t kWaypointId = 6089;
constexpr int16_t kPlayersWaypoint = 3;  // its `marker_mode`
constexpr int16_t kReachedByWalking = -1;
constexpr std::string_view kNameless = "Unknown";

// Type ids by team, from 1. A team that has none here goes for any goal.
constexpr int32_t kFlagToTake[] = {kFlagOfTeam2, kFlagOfTeam1};
constexpr int32_t kHomeBase[] = {4098, 4100, 4103, 4102};  // team 3 has 4103, on purpose
constexpr int32_t kAnyType = 0;

constexpr int32_t kFlags[] = {kFlagOfTeam1, kFlagOfTeam2, kFlagOfNobody};

std::span<DCB*> Goals() { return std::span(LocalPlayer.goal_list).first(LocalPlayer.goal_count); }
bool Exists(const DCB* goal) { return goal && goal->def; }
bool IsObjective(const DCB& goal) { return goal.def->attrib.Has(ItemAttrib::kSearchAndDestroy); }
int OwnTeam() { return LocalPlayer.dcb ? LocalPlayer.dcb->team : kNoTeam; }

int32_t TypeForOwnTeam(std::span<const int32_t> by_team) {
    return OwnTeam() >= 1 && OwnTeam() <= std::ssize(by_team) ? by_team[OwnTeam() - 1] : kAnyType;
}

bool StillStands(const DCB& goal) { return !IsObjective(goal) || goal.hit_points >= 1; }

bool IsGameOfObjectives() {
    return NetGame.game_type == GameType::kAttackAndDefend || NetGame.game_type == GameType::kSearchAndDestroy;
}

bool IsGameOfFlags() {
    return NetGame.game_type == GameType::kCaptureTheFlag || NetGame.game_type == GameType::kFlagball;
}

// What the teams fight over.
bool IsPrize(const DCB& object) {
    if (!NetGame.networked || !object.def) return false;
    if (IsGameOfObjectives()) return IsObjective(object);
    const auto is_one_of = [&](const auto& types) { return std::ranges::count(types, object.def->type_id) != 0; };
    return IsGameOfFlags() && (is_one_of(kFlags) || is_one_of(kHomeBase));
}

void ListGoal(DCB& goal) {
    if (LocalPlayer.goal_count < kMaxGoals) LocalPlayer.goal_list[LocalPlayer.goal_count++] = &goal;
}

// Round the list, and last of all the goal that he has. False when none is wanted.
template <class Test>
bool GoOnToNext(int direction, Test is_wanted) {
    const std::span<DCB*> goals = Goals();
    const auto count = std::ssize(goals);
    const auto start = (std::ranges::find(goals, LocalPlayer.goal) - goals.begin()) % count;
    for (int step = 1; step <= count; ++step) {
        DCB* goal = goals[(start + (direction < 0 ? count - step : step)) % count];
        if (!Exists(goal) || !is_wanted(*goal)) continue;
        LocalPlayer.goal = goal;
        return true;
    }
    return false;
}

void GoToNearest(std::initializer_list<int32_t> types, bool hidden_too) {
    if (!LocalPlayer.dcb || !IsGameOfFlags() || Goals().size() < 2) return;
    int32_t nearest = INT32_MAX;
    for (DCB* goal : Goals()) {
        if (!Exists(goal)) continue;
        if (!std::ranges::count(types, kAnyType) && !std::ranges::count(types, goal->def->type_id)) continue;
        const int32_t distance = math_FlatLength(goal->loc.pos - LocalPlayer.dcb->loc.pos);
        if (distance >= nearest || (!hidden_too && goal->flags.Has(DcbFlag::kHidden))) continue;
        nearest = distance;
        LocalPlayer.goal = goal;
    }
}

void StartWithFirstGoal() {
    LocalPlayer.goal = LocalPlayer.goal_list.front();
    player_CurrentGoal();
}

// By the distance over an octagon.
bool HasReached(const DCB& goal) {
    const FixVec3 way = goal.loc.pos - LocalPlayer.dcb->loc.pos;
    const auto [shorter, longer] = std::minmax<int64_t>({math_Abs(way.x), math_Abs(way.y)});
    return longer + shorter / 2 < goal.bound_radius;
}

void FollowCheckpoints() {
    DCB* goal = LocalPlayer.goal;
    if (!goal) return StartWithFirstGoal();
    if (NetGame.IsClient()) goal->goal_claim = kReachedByWalking;
    if (goal->goal_claim >= 0) return;

    const GoalTeams teams = goal_TeamAllowed(*goal);
    if (teams == GoalTeams::kMatched) {
        player_StepGoal(1);
    } else if (teams == GoalTeams::kAnybody && goal != Goals().back() && HasReached(*goal)) {
        goal->goal_done = true;
        player_CurrentGoal();
    }
}

}  // namespace

void player_ListGoals() {
    LocalPlayer.goal = nullptr;
    LocalPlayer.goal_count = 0;
    for (DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (marker.def && marker.def->type_id == kGoalMarkerId) ListGoal(marker);
    }
    for (const bool own : {false, true}) {
        for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
            for (DCB& object : dcb_Objects(pool)) {
                if (IsPrize(object) && (object.team == OwnTeam()) == own) ListGoal(object);
            }
        }
    }
}

void player_UpdateGoal() {
    if (Goals().empty()) return;
    if (Goals().size() == 1) {
        LocalPlayer.goal = Goals().front();
    } else if (game_IsCoop(NetGame.game_type)) {
        FollowCheckpoints();
    } else if (!LocalPlayer.goal) {
        IsGameOfFlags() ? player_FindNearestGoal() : StartWithFirstGoal();
    }
}

GoalTeams goal_TeamAllowed(const DCB& goal) {
    GoalTeams answer = GoalTeams::kAnybody;
    for (size_t i = 0; i < goal.goal_teams.size(); ++i) {
        if (goal.goal_teams[i] == 0) continue;
        if ((GameRecord.switches.team_mask & 2u << i) == 0) return GoalTeams::kRefused;
        answer = GoalTeams::kMatched;
    }
    return answer;
}

bool player_StepGoal(int direction) {
    if (Goals().size() < 2) return false;
    const bool skips_wrecks = NetGame.networked && IsGameOfObjectives();
    if (skips_wrecks && GoOnToNext(direction, StillStands)) return true;
    if (!GoOnToNext(direction, [](const DCB&) { return true; })) LocalPlayer.goal_count = 0;
    return true;
}

DCB* player_CurrentGoal() {
    const DCB* start = LocalPlayer.goal;
    for (int step = 0; step < LocalPlayer.goal_count && LocalPlayer.goal && LocalPlayer.goal->goal_done; ++step) {
        if (!player_StepGoal(1) || LocalPlayer.goal == start) break;
    }
    return LocalPlayer.goal;
}

void player_CycleGoal(int direction) {
    const int32_t flag = TypeForOwnTeam(kFlagToTake);
    if (Goals().size() < 2 || flag == kAnyType) return;
    if (IsGameOfObjectives()) {
        const int enemy = OwnTeam() == 1 ? 2 : 1;
        GoOnToNext(direction, [&](const DCB& goal) { return IsObjective(goal) && goal.team == enemy; });
    } else if (NetGame.game_type == GameType::kCaptureTheFlag) {
        GoOnToNext(direction, [&](const DCB& goal) { return goal.def->type_id == flag; });
    }
}

void player_FindNearestGoal() { GoToNearest({TypeForOwnTeam(kFlagToTake), kFlagOfNobody}, false); }

void player_FindNearestBase() { GoToNearest({TypeForOwnTeam(kHomeBase)}, true); }

void player_SetGoal(DCB& object) {
    if (!object.flags.Has(DcbFlag::kPlayer) || object.team == OwnTeam()) LocalPlayer.goal = &object;
}

DCB* player_ReceiveWaypoint(int32_t x, int32_t y, std::string_view name, DCB* owner) {
    if (ItemDef.Count() == 0) return nullptr;
    decltype(DCB::name) kept_name;
    kept_name = name.empty() ? kNameless : name;
    for (DCB& old : dcb_Objects(PoolId::kWaypoints)) {
        const bool same_place = old.loc.pos.x == x && old.loc.pos.y == y;
        if (same_place && old.holder == owner && str_EqualNoCase(old.name.view(), kept_name.view()))
            dcb_ClearRecord(old);
    }

    DCB* waypoint = dcb_PoolFindFree(PoolId::kWaypoints, Reuse::kYes);
    if (!waypoint) return nullptr;
    dcb_ClearRecord(*waypoint);
    const int item = item_IndexById(kWaypointId);
    waypoint->def = &ItemDef[item];
    waypoint->type_index = std::max(item, 1);  // 0 would leave the slot free
    waypoint->loc.pos = {x, y, polytrn_GetHeightInterp(x, y)};
    waypoint->name = kept_name;
    waypoint->holder = owner;
    waypoint->marker_mode = kPlayersWaypoint;

    if (!owner || !player_IsLocal(*owner)) {
        const std::string_view sender = owner ? owner->name.view() : kNameless;
        msg_AddConsoleLine(text_Format("Waypoint \"%s\" received from %s.", {kept_name.view(), sender}));
    }
    return waypoint;
}
