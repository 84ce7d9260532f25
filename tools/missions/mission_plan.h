// tools/missions/mission_plan.h
//
// A mission while its text is being read: the records of the file, the texts, and the names that the text gives.
#pragma once

#include <map>
#include <set>

#include "mission/areas.h"
#include "mission/events/event_records.h"
#include "mission/groups.h"
#include "mission/object_record.h"
#include "mission/waypoints.h"
#include "tools/missions/ground.h"
#include "tools/missions/statements.h"
#include "tools/node_file_writer.h"

// The things of one kind. A text calls one by a name, and leaves its number to the builder, or by its number.
struct Names {
    const char* kind;
    int32_t first, last;
    std::map<std::string, int32_t> numbers;
    std::set<int32_t> taken;
    std::set<int32_t> given = {};  // those of them that a definition has said

    // The next word is a new thing's name or number.
    int32_t Define(Statement& line);
    int32_t DefineNumber(Statement& line);

    // The next word is the name of a thing that is defined, or any number.
    int32_t Find(Statement& line) const;

    int32_t TakeFree(const Statement& line);
};

enum ObjectList { kItemList, kDecorationList, kMarkerList, kOrganicList, kObjectLists };  // in the file's order

struct KnownItem {
    std::string name;
    int32_t type_id = 0;
    ObjectList list = kMarkerList;
};

struct SpokenLine {
    std::string sample;
    uint8_t pause;  // before it, in tenths of a second
};

using KnownNames = std::set<std::string, AnyCase>;

struct KnownWeapon {
    int category = 0, rank = 0, max_clips = 0;
};
using KnownWeapons = std::map<std::string, KnownWeapon, AnyCase>;
using WeaponEntry = KnownWeapons::value_type;

struct MissionPlan {
    const MissionKit& kit;
    std::vector<KnownItem> items;
    KnownWeapons weapons;  // like the next, empty when they are unknown
    KnownNames effects;
    std::optional<Ground> ground;

    MissionHeader header = {};
    std::string loadout, availability;
    std::map<std::pair<int, int>, const WeaponEntry*> loadout_places;  // by category and rank
    std::array<std::vector<MissionObjectRec>, kObjectLists> objects;
    std::array<WaypointGroup, kWaypointGroups> routes = {};
    std::vector<Walkway> ways;
    std::map<int32_t, std::vector<SpokenLine>> dialogs;  // by number
    std::vector<MissionArea> areas;
    std::vector<MissionZone> zones;
    std::vector<MissionEvent> events;
    std::vector<MissionTrigger> triggers;
    std::vector<MissionAction> actions;
    std::map<std::string, std::map<std::string, std::string>> texts;  // by group and item

    Names group_names = {"group", kPlayersGroup + 1, kMissionGroups - 1, {{"player", kPlayersGroup}}};
    Names object_names = {"object", 1, kFirstPlayerSsn - 1, {{"player", kFirstPlayerSsn}}};
    Names marker_names = {"marker", 1, INT16_MAX};
    Names route_names = {"route", 1, 122};
    Names area_names = {"area", 1, INT16_MAX};
    Names event_names = {"event", 0, INT16_MAX};
    Names objective_names = {"objective", 1, kMissionConditions};
    Names failure_names = {"failure", 1, kMissionConditions};

    // Sets the item of that name and a number of three digits; adds the group's next one and answers its number.
    void SetText(const std::string& group, const std::string& item, int number, const std::string& text);
    int32_t AddText(const std::string& group, const std::string& item, const std::string& text, int32_t first = 1);
};

// What "items.def" offers.
std::vector<KnownItem> ReadKnownItems(std::string_view definitions);

// The statements that place things, and those that make events. The keyword has been read.
void ReadStart(Statement& line, MissionPlan& plan);
void ReadPlace(Statement& line, MissionPlan& plan);
void ReadWood(Statement& line, MissionPlan& plan);
void ReadGoal(Statement& line, MissionPlan& plan);
void ReadLocation(Statement& line, MissionPlan& plan);
void ReadMarker(Statement& line, MissionPlan& plan);
void ReadRoute(Statement& line, MissionPlan& plan);
void ReadWay(Statement& line, MissionPlan& plan);
void ReadDialog(Statement& line, MissionPlan& plan);
void ReadEvent(Statement& line, MissionPlan& plan);

Bytes EncodeMission(const MissionPlan& plan);
Bytes EncodeMissionTexts(const MissionPlan& plan);
Bytes EncodeDialogs(const MissionPlan& plan);  // empty without any
