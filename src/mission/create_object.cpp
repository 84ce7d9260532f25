// mission/create_object.cpp
#include "mission/create_object.h"

#include <vector>

#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/gun_groups.h"
#include "core/error_log.h"
#include "core/text/text.h"
#include "mission/areas.h"
#include "mission/object_record.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/session.h"

namespace {

constexpr int kPlacementRecords = 1456;
constexpr size_t kLongestName = 15;

// Objects begin their thinking at different ticks.
constexpr int32_t kStaggerStep = 11, kStaggerSpan = 60;

// At night all but the worst shots get worse.
constexpr int32_t kNightSkillFloor = 0x4CCC, kNightSkillLoss = 0x2666;

constexpr std::pair<RecordFlag, DcbFlag> kObjectFlags[] = {
    {RecordFlag::kIndestructible, DcbFlag::kIndestructible},
    {RecordFlag::kReflective, DcbFlag::kReflected},
    {RecordFlag::kNoShadow, DcbFlag::kNoShadow},
};

// The number of a bit of the record's flags, and the number that it has in the placement record's.
constexpr std::pair<int, int> kPlacementBits[] = {{0, 0},   {8, 13},  {9, 16}, {10, 8},  {11, 9},  {12, 10},
                                                  {13, 11}, {15, 15}, {16, 3}, {18, 19}, {19, 20}, {20, 21}};

std::array<PlacementRec, kPlacementRecords> g_placements;
int32_t g_stagger = 0;
bool g_player_placed = false;
std::vector<PlayerStart> g_player_starts;

std::string_view TextIn(std::span<const char> field) {
    const std::string_view text(field.data(), field.size());
    return text.substr(0, text.find('\0'));
}

// Empty when there is none.
std::string_view NumberedText(const TextTable* texts, std::string_view group, std::string_view item, int32_t number) {
    const char* text = texts ? text_Find(texts, group, text_Format(item, {number})) : nullptr;
    return text ? text : "";
}

bool FitsPlayerCount(const MissionObjectRec& record) {
    if (!NetGame.networked) return !record.flags.HasAny({RecordFlag::kMinPlayers, RecordFlag::kNetworkOnly});
    const int32_t players = NetGame.server_player_count;
    if (record.flags.Has(RecordFlag::kMinPlayers) && players < record.min_players) return false;
    if (record.flags.Has(RecordFlag::kMaxPlayers) && players > record.max_players) return false;
    return !record.flags.Has(RecordFlag::kSinglePlayerOnly);
}

// Games against each other may be played without computer soldiers. Players' soldiers are not made from records there.
bool FitsHostsChoice(const ItemDefS& item) {
    const bool is_unwanted = NetGame.networked && !game_IsCoop(NetGame.game_type) && !ServerSettings.enable_ai;
    return !is_unwanted || item.type != ItemType::kPerson;
}

bool FitsTeams(const MissionObjectRec& record, const ItemDefS& item) {
    const bool four_teams = ServerSettings.mp_numteams == 4;
    if (!item.attrib.Has(ItemAttrib::kFourTeam)) return four_teams || (record.team != 3 && record.team != 4);
    const GameType game = NetGame.game_type;
    return NetGame.networked && four_teams &&
           (game == GameType::kTeamDeathmatch || game == GameType::kTeamKingOfTheHill || game == GameType::kFlagball);
}

// The file chooses the pool, and the routines of soldiers and vehicles need the record of their own.
bool FitsPool(const DCB& slot, const ItemDefS& item) {
    if ((item.type == ItemType::kPerson) != (AsPerson(&slot) != nullptr)) return false;
    return item.type != ItemType::kVehicle || dcb_PoolIndexOf(&slot, PoolId::kVehicles) >= 0;
}

// 0 for a record that is refused.
int ChooseItem(const DCB& slot, const MissionObjectRec& record, int32_t type_id) {
    const bool host_has_it = NetGame.IsClient();
    if (!host_has_it && !FitsPlayerCount(record)) return 0;
    const int index = item_IndexById(type_id);
    if (index != 0 && FitsPool(slot, ItemDef[index]))
        return host_has_it || (FitsTeams(record, ItemDef[index]) && FitsHostsChoice(ItemDef[index])) ? index : 0;
    sys_ReportError("%s: item %d %s", MissionFileName.c_str(), type_id,
                    index ? "stands in the wrong list of the mission" : "is not in \"items.def\"");
    return 0;
}

Placement PlaceOf(const MissionObjectRec& record) {
    return {record.position, mission_YawOfHeading(record.heading), mission_Angle(record.pitch),
            mission_Angle(record.roll)};
}

void TakeIdentity(DCB& object, int item_index, const MissionObjectRec& record) {
    object.type_index = item_index;
    object.def = &ItemDef[item_index];
    object.ai_fn = object.def->ai.think;
    object.move_fn = object.def->move_fn;
    object.think_timer = g_stagger % kStaggerSpan;
    g_stagger += kStaggerStep;

    object.loc = PlaceOf(record);
    object.ssn = record.ssn;
    object.team = static_cast<int8_t>(record.team);
    object.mission_group = record.group;
    object.player_no = kNoPlayer;
    object.weapon_index = kNoWeapon;
    object.seat_riders.fill(kNoHandle);
    for (const auto& [in_record, in_object] : kObjectFlags) object.flags.SetIf(record.flags.Has(in_record), in_object);
    object.flags2.SetIf(record.flags.Has(RecordFlag::kNoRadar), DcbFlag2::kNoRadar);
}

void MakePlayers(DCB& soldier, int32_t char_class) {
    soldier.char_class = char_class;
    soldier.flags.Set(DcbFlag::kPlayer);
    soldier.player_no = 0;
    soldier.net_id = net_GetLocalConnectionId();
    g_player_placed = true;
}

void TakeObjectiveValues(DCB& object, const MissionObjectRec& record) {
    object.objective_no = record.objective_no;
    object.budget = record.budget;
    object.target_key = record.target_key;
    object.zone_radius = static_cast<int16_t>(record.radius);
    if (record.objective_no == 0) return;
    object.capture = kFullyCaptured;
    object.zone_radius = std::max<int16_t>(object.zone_radius, 0);
}

void TakeSkills(PlacementRec& placement, const MissionObjectRec& record) {
    const auto range = [&](int32_t metres) { return (metres ? metres : record.sight_range) * kFixOne; };
    placement.sight_range = range(record.sight_range);
    placement.close_range = range(record.close_range);
    placement.fire_range = range(record.fire_range);
    placement.aim_error = placement_AimError(record.accuracy);
    placement.aim_error_new = placement_AimError(record.accuracy_new);
    placement.respawn_time = record.respawn_time * kTicksPerSecond;
    placement.spare_time = record.spare_time * kTicksPerSecond;
    placement.fire_interval = record.fire_interval * kTicksPerSecond;
    placement.last_time = record.last_time * kTicksPerSecond;
    placement.angle = record.angle * 256 / 360;
    placement.ai_values = {record.ai_values[0], record.ai_values[1]};
    placement.skill = {record.skill[0] * kFixOne / 100, record.skill[1] * kFixOne / 100};
    if (BmsHeader.flags.Has(MissionFlag::kNight) && placement.skill[0] > kNightSkillFloor)
        placement.skill[0] -= kNightSkillLoss;  // the first alone, on purpose
}

void TakeBehaviour(DCB& object, const MissionObjectRec& record) {
    PlacementRec* placement = dcb_AllocPlacementRecord(object);
    if (!placement) return;
    TakeSkills(*placement, record);
    for (const auto& [from, to] : kPlacementBits)
        placement->flags.Set(PlacementFlag{(record.flags.Bits() >> from & 1) << to});
    object.flags.SetIf(record.flags.Has(RecordFlag::kOnGuard), DcbFlag::kOnGuard);
    object.flags.SetIf(record.flags.Has(RecordFlag::kHoldsHeight), DcbFlag::kHoldsHeight);
    placement->alert = record.alert;
    placement->ai_name = TextIn(record.ai_name);
    if (record.route <= 0) return;
    placement->patrol = 1;
    placement->order = record.route;
    placement->order_key = record.order_point;
}

void TakeGoal(DCB& goal, const MissionObjectRec& record, const TextTable* texts) {
    goal.state_timer = record.respawn_time * kTicksPerSecond;
    goal.goal_teams = record.goal_teams;
    goal.goal_claim = record.goal_event;
    goal.goal_chain = record.flags.Has(RecordFlag::kGoalChained);
    goal.name = NumberedText(texts, "WPNames", "STRWPNAME%03i", record.waypoint_no).substr(0, kLongestName);
}

// When the table is full, further locations share its last name.
void TakeLocation(DCB& marker, int32_t number, const TextTable* texts) {
    marker.location = std::min(MissionPlaces.location_count, kMaxLocations - 1);
    if (MissionPlaces.location_count == kMaxLocations) return;
    const std::string key = text_Format("LOCATION%03i", {number});
    const std::string_view name = NumberedText(texts, "Locations", "LOCATION%03i", number);
    MissionPlaces.location_names[MissionPlaces.location_count++] = name.empty() ? key : name;
}

void TakeMarkerValues(DCB& marker, const MissionObjectRec& record, const TextTable* texts) {
    const bool is_waypoint = record.type_id == kGoalMarkerId || record.type_id == kZoneMarkerId;
    if (is_waypoint) marker.name_no = record.waypoint_no;
    if (is_waypoint || record.type_id == kLocationMarkerId || record.type_id == kRouteMarkerId)
        marker.bound_radius = record.radius ? record.radius * kFixOne : kFixOne / 2;
    if (record.type_id == kGoalMarkerId) TakeGoal(marker, record, texts);
    if (record.type_id == kLocationMarkerId) TakeLocation(marker, static_cast<int32_t>(record.name_no), texts);
    if (record.type_id != kEffectMarkerId) return;
    marker.effect_name = TextIn(record.effect_name);
    marker.marker_key = record.order_point;
}

void TakeStructureValues(VehicleDcb& object, const MissionObjectRec& record) {
    if (record.flags.Has(RecordFlag::kHover)) mission_StartRotor(object);
    object.door_slot = kNoAnimState;
    const ItemDefS& item = *object.def;
    if ((item.type == ItemType::kBuilding || item.type == ItemType::kDecoration) && item.attrib.Has(ItemAttrib::kDoor))
        animstate_AttachDoors(object);
}

uint8_t FreeGunGroup() {
    for (size_t number = 1; number < GunGroups.size(); ++number) {
        if (!GunGroups[number].in_use) return static_cast<uint8_t>(number);
    }
    return 0;
}

void Mount(VehicleDcb& gun, DCB& carrier, int mount_index) {
    gun.loc = {carrier.loc.pos, carrier.loc.yaw, carrier.loc.pitch};
    gun.flags = carrier.flags;
    gun.mission_group = carrier.mission_group;
    gun.parent = &carrier;
    gun.mount_index = static_cast<uint8_t>(mount_index);
    mission_BindToItem(gun);
}

// Answers those that it has made. They are still to be completed.
std::vector<VehicleDcb*> CreateMounted(DCB& object) {
    std::vector<VehicleDcb*> guns;
    for (int index = 0; object.def && index < std::ssize(object.def->attached_weapons); ++index) {
        const AttachedWeapon& weapon = object.def->attached_weapons[index];
        if (weapon.name.empty()) continue;
        if (object.gun_group == 0) objwpn_JoinGroup(object, FreeGunGroup());
        VehicleDcb* gun = AsVehicle(dcb_PoolFindFree(PoolId::kVehicles, Reuse::kYes));
        if (!gun) break;

        const MissionObjectRec record = {
            .type_id = weapon.type_id, .team = static_cast<uint8_t>(object.team), .gun_group = object.gun_group};
        if (!mission_CreateObject(*gun, record, nullptr)) continue;
        Mount(*gun, object, index);
        guns.push_back(gun);
    }
    return guns;
}

// With the guns of those guns. A thing that is mounted on its like has none: they would fill the pool.
void CreateAllMounted(DCB& object) {
    for (const DCB* carrier = object.parent; carrier; carrier = carrier->parent) {
        if (carrier->type_index == object.type_index) return;
    }
    for (VehicleDcb* gun : CreateMounted(object)) CreateAllMounted(*gun);
}

}  // namespace

PlacementRec* dcb_AllocPlacementRecord(DCB& object) {
    const auto free = std::ranges::find(g_placements, nullptr, &PlacementRec::object);
    if (free == g_placements.end()) return nullptr;
    *free = {&object};
    return object.placement_rec = &*free;
}

bool mission_CreateObject(DCB& slot, const MissionObjectRec& record, const TextTable* texts) {
    dcb_ClearRecord(slot);
    // A second soldier of the player's would count as a human, and keep his group alive.
    const bool is_start = record.type_id == kPlayerStartId;
    if (is_start && NetGame.networked) mission_AddPlayerStart({PlaceOf(record), record.team});
    if (is_start && (NetGame.networked || g_player_placed)) return false;
    const int32_t char_class = GameRecord.SideOf(record.team).char_class;
    const int item_index = ChooseItem(slot, record, is_start ? kClassSoldierIdBase + char_class : record.type_id);
    if (item_index == 0) return false;

    TakeIdentity(slot, item_index, record);
    if (is_start) MakePlayers(slot, char_class);
    if (record.name_no != 0)
        slot.name = NumberedText(texts, "PeopleNames", "STRNAME%03i", record.name_no).substr(0, kLongestName);
    objwpn_JoinGroup(slot, record.gun_group);
    TakeObjectiveValues(slot, record);
    if (slot.def->attrib.Has(ItemAttrib::kAidata)) TakeBehaviour(slot, record);
    TakeMarkerValues(slot, record, texts);
    if (VehicleDcb* structure = AsVehicle(&slot)) TakeStructureValues(*structure, record);
    return true;
}

void mission_CreateSubObjects(DCB& object) {
    for (VehicleDcb* gun : CreateMounted(object)) {
        dcb_InitFromDef(*gun);
        mission_RunInitRoutine(*gun);
    }
}

void mission_CreateAllSubObjects() {
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (!object.parent) CreateAllMounted(object);
        }
    }
}

void mission_StartRotor(VehicleDcb& helicopter) {
    helicopter.rotor_speed = 0x0CCCCCC0;  // a twentieth of a turn
    helicopter.rotor_accel = kFixOne;
}

void mission_ResetCreation() {
    g_placements = {};
    g_stagger = 0;
    g_player_placed = false;
    g_player_starts.clear();
}

void mission_AddPlayerStart(const PlayerStart& start) { g_player_starts.push_back(start); }
std::span<PlayerStart> mission_PlayerStarts() { return g_player_starts; }
