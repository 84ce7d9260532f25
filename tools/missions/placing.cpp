// tools/missions/placing.cpp
//
// The statements that put things into the world. Each gives a place, then any of the options.
#include <cmath>
#include <numbers>

#include "core/math/math.h"
#include "tools/missions/mission_plan.h"
#include "tools/noise.h"

namespace {

constexpr size_t kListCapacity[kObjectLists] = {1200, 1200, 768, 256};
constexpr size_t kLongestName = 15;
constexpr int32_t kFarthest = 4000 * kFixOne;  // from the corner of the map

using enum MissionFlag;
constexpr FlagSet<MissionFlag> kBetweenPlayers = {
    kDeathmatch, kTeamDeathmatch,   kKingOfTheHill,   kTeamKingOfTheHill, kCaptureTheFlag,
    kFlagball,   kSearchAndDestroy, kAttackAndDefend, kAdvanceAndSecure,  kConquerAndControl};
constexpr int32_t kTrunkDepth = kFixOne / 4;  // on a slope a trunk must not stand on one edge

struct Placing {
    Statement& line;
    MissionPlan& plan;
    MissionObjectRec record = {};
    std::string name = {}, title = {};  // for the mission's text, and for the player
};

int32_t Byte(Placing& p) { return p.line.Whole(0, UINT8_MAX); }
int32_t Short(Placing& p) { return p.line.Whole(INT16_MIN, INT16_MAX); }
int32_t Count(Placing& p) { return p.line.Whole(0, INT16_MAX); }
int32_t Percent(Placing& p) { return p.line.Whole(0, 100); }

void CopyText(Placing& p, std::span<char> field, size_t longest) { p.line.Text(longest).copy(field.data(), longest); }

// The first object of a group gives it its name.
void ReadGroup(Placing& p) {
    Names& groups = p.plan.group_names;
    if (p.line.AtNumber()) {
        p.record.group = p.line.Whole(0, kMissionGroups - 1);
        return;
    }
    const bool known = !p.line.Done() && groups.numbers.contains(p.line.words[p.line.at].text);
    p.record.group = known ? groups.Find(p.line) : groups.Define(p.line);
}

void ReadAlert(Placing& p) {
    const std::string colour = p.line.Next("a colour").text;
    p.record.alert = colour == "red" ? 2 : colour == "yellow" ? 1 : 0;
    if (p.record.alert == 0 && colour != "green") p.line.Fail("expected green, yellow or red");
}

void ReadPlayerCounts(Placing& p) {
    p.record.min_players = p.line.Whole(0, INT8_MAX);
    p.record.max_players = p.line.Whole(p.record.min_players, INT8_MAX);
    p.record.flags.Set({RecordFlag::kMinPlayers, RecordFlag::kMaxPlayers});
}

void ReadEffect(Placing& p) {
    CopyText(p, p.record.effect_name, p.record.effect_name.size() - 1);
    const std::string& name = p.line.words[p.line.at - 1].text;
    if (!p.plan.effects.empty() && !p.plan.effects.contains(name)) p.line.Fail("there is no such particle effect");
}

void ReadGoalEvent(Placing& p) {
    p.record.goal_event = p.plan.event_names.Find(p.line);
    if (p.record.goal_event == 0) p.line.Fail("the mission's first event cannot complete a goal: put another first");
}

const std::map<std::string_view, void (*)(Placing&)> kOptions = {
    {"heading", [](Placing& p) { p.record.heading = Short(p); }},
    {"pitch", [](Placing& p) { p.record.pitch = Short(p); }},
    {"roll", [](Placing& p) { p.record.roll = Short(p); }},
    {"above", [](Placing& p) { p.record.position.z += p.line.Metres(); }},
    {"z", [](Placing& p) { p.record.position.z = p.line.Metres(); }},

    {"as", [](Placing& p) { p.name = p.line.Next("a name").text; }},
    {"key", [](Placing& p) { p.record.ssn = p.line.Whole(1, UINT16_MAX); }},
    {"called",
     [](Placing& p) {
         p.title = p.line.Text(kLongestName);
         p.record.name_no = p.plan.AddText("PeopleNames", "STRNAME", p.title);
     }},
    {"side", [](Placing& p) { p.record.team = Byte(p); }},
    {"group", ReadGroup},
    {"players", ReadPlayerCounts},

    {"sight", [](Placing& p) { p.record.sight_range = Count(p); }},
    {"fires", [](Placing& p) { p.record.fire_range = Count(p); }},
    {"closes", [](Placing& p) { p.record.close_range = Count(p); }},
    {"accuracy", [](Placing& p) { p.record.accuracy = p.record.accuracy_new = Percent(p); }},
    {"first_shots", [](Placing& p) { p.record.accuracy_new = Percent(p); }},
    {"interval", [](Placing& p) { p.record.fire_interval = Count(p); }},
    {"respawns", [](Placing& p) { p.record.respawn_time = Count(p); }},
    {"alert", ReadAlert},
    {"route", [](Placing& p) { p.record.route = p.plan.route_names.Find(p.line); }},
    {"from_point", [](Placing& p) { p.record.order_point = p.line.Whole(0, kMaxWaypoints - 1); }},
    {"ai", [](Placing& p) { CopyText(p, p.record.ai_name, p.record.ai_name.size()); }},
    {"gun_group", [](Placing& p) { p.record.gun_group = Byte(p); }},

    {"radius", [](Placing& p) { p.record.radius = Count(p); }},
    {"wait", [](Placing& p) { p.record.respawn_time = Count(p); }},
    {"until", ReadGoalEvent},
    {"effect", ReadEffect},
    {"marker", [](Placing& p) { p.record.order_point = p.plan.marker_names.Find(p.line); }},
    {"aims_at", [](Placing& p) { p.record.target_key = p.plan.object_names.Find(p.line); }},
    {"objective", [](Placing& p) { p.record.objective_no = Byte(p); }},
    {"budget", [](Placing& p) { p.record.budget = Byte(p); }},
};

const std::map<std::string_view, RecordFlag> kFlagOptions = {
    {"blind", RecordFlag::kBlind},
    {"guard", RecordFlag::kOnGuard},
    {"coward", RecordFlag::kCoward},
    {"berserk", RecordFlag::kHostileToAll},
    {"climbs", RecordFlag::kMayClimb},
    {"flying", RecordFlag::kHoldsHeight},
    {"hover", RecordFlag::kHover},
    {"indestructible", RecordFlag::kIndestructible},
    {"reflective", RecordFlag::kReflective},
    {"no_shadow", RecordFlag::kNoShadow},
    {"no_radar", RecordFlag::kNoRadar},
    {"single_only", RecordFlag::kSinglePlayerOnly},
    {"network_only", RecordFlag::kNetworkOnly},
    {"with_next", RecordFlag::kGoalChained},
};

const Ground& GroundOf(const Placing& p) {
    if (!p.plan.ground) p.line.Fail("the heights are unknown: name a terrain that the builder makes, or say \"flat\"");
    return *p.plan.ground;
}

void PutAt(Placing& p, int32_t x, int32_t y) { p.record.position = {x, y, GroundOf(p).HeightAt(x, y)}; }

// Scripts and events would only find the first. Things that are not always there may take turns.
void CheckKey(const Placing& p) {
    using enum RecordFlag;
    constexpr FlagSet<RecordFlag> kSometimes = {kSinglePlayerOnly, kNetworkOnly, kMinPlayers, kMaxPlayers};
    if (p.record.ssn == 0 || p.record.flags.HasAny(kSometimes)) return;
    for (const std::vector<MissionObjectRec>& list : p.plan.objects) {
        const auto other = std::ranges::find(list, p.record.ssn, &MissionObjectRec::ssn);
        if (other != list.end() && !other->flags.HasAny(kSometimes))
            p.line.Fail("another object has the key " + std::to_string(p.record.ssn));
    }
}

void GiveName(Placing& p) {
    if (p.name.empty()) return;
    Names& objects = p.plan.object_names;
    if (p.record.ssn == 0) p.record.ssn = objects.TakeFree(p.line);
    if (!objects.numbers.emplace(p.name, p.record.ssn).second) p.line.Fail("another object is named " + p.name);
}

// The options end with the statement, or with a route's next point.
void ReadPlaceAndOptions(Placing& p) {
    const int32_t x = p.line.Metres(), y = p.line.Metres();
    if (std::max(std::abs(x), std::abs(y)) > kFarthest)
        p.line.Fail("too far out: the map lies at x 0 to 1024 and y 0 to -1024");
    PutAt(p, x, y);
    while (!p.line.Done() && !p.line.AtNumber()) {
        const std::string word = p.line.Next("an option").text;
        if (kFlagOptions.contains(word))
            p.record.flags.Set(kFlagOptions.at(word));
        else if (kOptions.contains(word))
            kOptions.at(word)(p);
        else
            p.line.Fail("unknown option");
    }
    CheckKey(p);
    GiveName(p);
    // The display knows the points that are fought over by their place in the order.
    if (p.record.objective_no != 0 && !p.title.empty())
        p.plan.SetText("WPNames", "STRWPNAME", p.record.objective_no, p.title);
}

// Answers its slot.
int32_t Add(const Placing& p, ObjectList list) {
    std::vector<MissionObjectRec>& records = p.plan.objects[list];
    if (records.size() == kListCapacity[list]) p.line.Fail("a mission has no room for more things of this kind");
    records.push_back(p.record);
    return std::ssize(records) - 1;
}

const KnownItem& ReadItem(Statement& line, const MissionPlan& plan) {
    const Word& word = line.Next("an item");
    for (const KnownItem& item : plan.items) {
        const bool is_meant = std::ranges::equal(item.name, word.text, {}, str_UpperChar, str_UpperChar) ||
                              word.AsNumber() == item.type_id;
        if (item.type_id == 0 || !is_meant) continue;
        const KnownItem& first = *std::ranges::find(plan.items, item.type_id, &KnownItem::type_id);
        if (&first != &item) line.Fail("in \"items.def\" it has the same id as \"" + first.name + '"');
        return item;
    }
    line.Fail("\"items.def\" has no such item");
}

// A soldier whom the text leaves alone sees, closes in and hits.
void GiveUsualSkills(MissionObjectRec& soldier) {
    soldier.skill = {50, 50};
    soldier.sight_range = 150;
    soldier.fire_range = 120;
    soldier.close_range = 20;
    soldier.accuracy = soldier.accuracy_new = 85;
    soldier.fire_interval = 2;
}

}  // namespace

void ReadStart(Statement& line, MissionPlan& plan) {
    Placing p = {line, plan, {.type_id = kPlayerStartId, .team = 1, .group = kPlayersGroup}};
    ReadPlaceAndOptions(p);
    Add(p, kOrganicList);
}

void ReadPlace(Statement& line, MissionPlan& plan) {
    const KnownItem& item = ReadItem(line, plan);
    Placing p = {line, plan, {.type_id = item.type_id}};
    if (item.list == kOrganicList) GiveUsualSkills(p.record);
    ReadPlaceAndOptions(p);
    Add(p, item.list);
}

// The trees follow from the wood's place alone. Those that would not stand on grass are left out.
void ReadWood(Statement& line, MissionPlan& plan) {
    const KnownItem& item = ReadItem(line, plan);
    Placing p = {line, plan, {.type_id = item.type_id}};
    const int32_t x = line.Metres(), y = line.Metres();
    line.Expect("radius");
    const int32_t radius = line.Metres();
    line.Expect("trees");
    for (int tree = Count(p); tree > 0; --tree) {
        const auto chance = [&](int draw) { return WhiteNoise(tree, draw, x / kFixOne * 1024 + y / kFixOne); };
        const double out = radius * std::sqrt(chance(0)), bearing = 2 * std::numbers::pi * chance(1);
        PutAt(p, x + math_Trunc(out * std::cos(bearing)), y + math_Trunc(out * std::sin(bearing)));
        p.record.position.z -= kTrunkDepth;
        p.record.heading = static_cast<int16_t>(360 * chance(2));
        if (GroundOf(p).KindAt(p.record.position.x, p.record.position.y) == SurfaceKind::kGrass) Add(p, item.list);
    }
}

void ReadGoal(Statement& line, MissionPlan& plan) {
    constexpr int kFirstName = 101;  // those before are the names of points that are fought over
    Placing p = {line, plan, {.type_id = kGoalMarkerId, .radius = 5, .goal_event = -1}};
    p.record.waypoint_no = plan.AddText("WPNames", "STRWPNAME", line.Text(kLongestName), kFirstName);
    if (plan.header.flags.HasAny(kBetweenPlayers)) --p.record.waypoint_no;  // there the display counts from 0
    ReadPlaceAndOptions(p);
    Add(p, kMarkerList);
}

void ReadLocation(Statement& line, MissionPlan& plan) {
    Placing p = {line, plan, {.type_id = kLocationMarkerId}};
    p.record.name_no = plan.AddText("Locations", "LOCATION", line.Text(63));
    ReadPlaceAndOptions(p);
    Add(p, kMarkerList);
}

void ReadMarker(Statement& line, MissionPlan& plan) {
    Placing p = {line, plan, {.type_id = kEffectMarkerId, .order_point = plan.marker_names.Find(line)}};
    ReadPlaceAndOptions(p);
    Add(p, kMarkerList);
}

void ReadRoute(Statement& line, MissionPlan& plan) {
    const int32_t number = plan.route_names.Find(line);
    WaypointGroup& route = plan.routes[number];
    route.flags.SetIf(line.Accept("once"), WaypointFlag::kEndsAtLast);
    do {
        if (route.count == kMaxWaypoints) line.Fail("a route has at most 32 points");
        Placing p = {line, plan, {.radius = 2}};
        ReadPlaceAndOptions(p);
        // Only a goal marker keeps a wait, and every one of those is in the player's list of goals.
        p.record.type_id = p.record.respawn_time ? kGoalMarkerId : kRouteMarkerId;
        route.points[route.count++] = Add(p, kMarkerList);
    } while (!line.Done());
    for (const std::vector<MissionObjectRec>& list : plan.objects) {
        for (const MissionObjectRec& record : list) {
            if (record.route == number && record.order_point >= route.count)
                line.Fail("somebody starts from_point " + std::to_string(record.order_point) + ", and the last is " +
                          std::to_string(route.count - 1));
        }
    }
}

void ReadWay(Statement& line, MissionPlan& plan) {
    Walkway& way = plan.ways.emplace_back();
    do {
        Placing p = {line, plan};
        ReadPlaceAndOptions(p);
        way.push_back(p.record.position);
    } while (!line.Done());
}
