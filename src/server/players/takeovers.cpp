// server/players/takeovers.cpp
//
// Points change hands when more soldiers of another team than of their own stand there for long enough. One with an
// objective number has a camp too, which its holders set up and the others must destroy first.
#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "netgame/capture_progress.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/spawn_points.h"
#include "server/settings.h"
#include "session/score/score_events.h"
#include "session/session.h"
#include "session/team_spawn.h"

namespace {

struct Visit {
    const DCB* area;
    const DCB* soldier;
    bool operator==(const Visit&) const = default;
};
std::vector<Visit> g_visits;  // of this second
std::array<ProgressEntry, std::tuple_size_v<decltype(CaptureProgress)>> g_told;

bool HasCamp(const DCB& point) { return point.objective_no != 0; }

int32_t TakeoverTicks() { return std::max(ServerSettings.teamchange_time, 1) * kTicksPerSecond; }

// Who is there

bool IsThere(const DCB& soldier, const DCB& point) {
    if (std::ranges::count(g_visits, Visit{&point, &soldier}) != 0) return true;
    const int32_t radius = point.zone_radius * kFixOne;
    const FixVec3 way = soldier.loc.pos - point.loc.pos;
    return math_FlatLength(way) <= radius && math_Abs(way.z) <= radius / 2;
}

std::vector<const DCB*> SoldiersAt(const DCB& point) {
    std::vector<const DCB*> soldiers;
    for (const PersonDcb& soldier : dcb_People()) {
        const bool counts = (soldier.team == 1 || soldier.team == 2) && !soldier.flags.Has(DcbFlag::kDead) &&
                            !soldier.flags.Has(DcbFlag::kHidden);
        if (counts && IsThere(soldier, point)) soldiers.push_back(&soldier);
    }
    return soldiers;
}

// What they do there

void Score(const std::vector<const DCB*>& soldiers, int team, ScoreEvent event) {
    for (const DCB* soldier : soldiers) {
        if (soldier->team == team) score_Event(NetGame.game_type, soldier, event);
    }
}

void Move(ProgressBar& bar, int32_t rate) {
    bar.start = bar.value = std::clamp(bar.value + rate * kTicksPerSecond, 0, bar.total);
    bar.rate = rate;
}

void ChangeHands(ProgressEntry& entry, const std::vector<const DCB*>& soldiers) {
    DCB& point = *entry.object;
    obj_TakeOver(point, entry.team);
    entry.takeover = {.total = TakeoverTicks()};
    Score(soldiers, point.team, HasCamp(point) ? ScoreEvent::kLfpTakeover : ScoreEvent::kPspTakeover);
}

void Attack(ProgressEntry& entry, int team, int32_t rate, const std::vector<const DCB*>& soldiers) {
    if (entry.camp.value > 0) return Move(entry.camp, -rate);
    // What the one side has done at a point of nobody's is no use to the other.
    if (entry.team != team) entry.takeover = {.total = TakeoverTicks()};
    entry.team = static_cast<int8_t>(team);
    entry.camp.start = entry.camp.rate = 0;
    if (!entry.takeover.active) Score(soldiers, team, ScoreEvent::kPspAttempt);
    entry.takeover.active = true;
    Move(entry.takeover, rate);
    if (entry.takeover.value == entry.takeover.total) ChangeHands(entry, soldiers);
}

void Hold(ProgressEntry& entry, int32_t rate) {
    entry.team = entry.owner_team;
    entry.takeover = {.total = TakeoverTicks()};
    Move(entry.camp, entry.camp.value < entry.camp.total ? rate : 0);
}

void Rest(ProgressEntry& entry, bool deserted) {
    entry.camp.rate = entry.takeover.rate = 0;
    if (deserted) entry.takeover = {.total = TakeoverTicks()};
}

void Decide(ProgressEntry& entry) {
    DCB& point = *entry.object;
    const std::vector<const DCB*> soldiers = SoldiersAt(point);
    const auto count_of = [&](int team) {
        return static_cast<int32_t>(std::ranges::count(soldiers, team, &DCB::team));
    };
    const int strongest = count_of(2) > count_of(1) ? 2 : 1;
    const int32_t speed = HasCamp(point) ? std::max(ServerSettings.mp_lfp_takeoverspeed, 1) : 1;
    const int32_t rate = (count_of(strongest) - count_of(3 - strongest)) * speed;

    if (rate > 0 && strongest == point.team) {
        Hold(entry, rate);
    } else if (rate > 0 && spawn_CanUse(&point, strongest)) {
        Attack(entry, strongest, rate, soldiers);
    } else {
        Rest(entry, soldiers.empty());
    }
    point.zone_own = static_cast<uint8_t>(count_of(point.team));  // whose it is by now
    point.zone_others = static_cast<int16_t>(std::ssize(soldiers) - point.zone_own);
    if (HasCamp(point) && entry.camp.total > 0)
        point.capture = static_cast<int32_t>(int64_t{kFullyCaptured} * entry.camp.value / entry.camp.total);
}

ServerCapturePoint Describe(const ProgressEntry& entry) {
    return {.point = dcb_GetHandle(entry.object),
            .owner = entry.owner_team,
            .team = entry.team,
            .own = entry.object->zone_own,
            .others = static_cast<uint8_t>(entry.object->zone_others),
            .takeover = entry.takeover,
            .camp = entry.camp};
}

}  // namespace

void psp_ResetList() {
    g_visits.clear();
    g_told = CaptureProgress = {};
    if (!NetGame.is_host) return;
    auto free = CaptureProgress.begin();
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            const bool changes_hands = object.def && object.def->attrib.Has(ItemAttrib::kChangeTeam);
            if (!changes_hands || free == CaptureProgress.end()) continue;
            const int32_t camp = HasCamp(object) ? TakeoverTicks() : 0, built = object.team == kNoTeam ? 0 : camp;
            *free++ = {.object = &object,
                       .owner_team = object.team,
                       .team = object.team,
                       .takeover = {.total = TakeoverTicks()},
                       .camp = {.value = built, .start = built, .total = camp, .active = camp > 0}};
        }
    }
}

void psp_OnEnterArea(DCB& area, DCB& soldier) {
    if (std::ranges::count(g_visits, Visit{&area, &soldier}) == 0) g_visits.push_back({&area, &soldier});
}

void server_TickTakeovers() {
    constexpr uint32_t kCaptureGames = 0x30;  // as in soldier_TouchVolumes
    const bool counts =
        NetGame.is_host && server_GameGoesOn() && (static_cast<uint32_t>(NetGame.game_type) & kCaptureGames) != 0;
    if (!counts || gameTick % kTicksPerSecond != 0) return;
    for (size_t i = 0; i < CaptureProgress.size(); ++i) {
        ProgressEntry& entry = CaptureProgress[i];
        if (!entry.object || entry.object->flags.Has(DcbFlag::kDead)) continue;
        const int own = entry.object->zone_own, others = entry.object->zone_others;
        Decide(entry);
        const bool same = own == entry.object->zone_own && others == entry.object->zone_others;
        if (entry == g_told[i] && same) continue;
        g_told[i] = entry;
        net_SendMessage(kToOthers, Describe(entry));
    }
    g_visits.clear();
}

void server_SendCapturePoints(const SrvPlayer& to) {
    for (const ProgressEntry& entry : CaptureProgress) {
        if (entry.object) net_SendMessage(ToPlayer(to), Describe(entry));
    }
}
