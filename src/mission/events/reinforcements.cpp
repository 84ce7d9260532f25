// mission/events/reinforcements.cpp
#include "mission/events/reinforcements.h"

#include "ai/ai_record.h"
#include "ai/messages.h"
#include "characters/animation/anim_map.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/objects/mission_actions.h"
#include "code/objects/object_bounds.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "mission/create_object.h"
#include "mission/groups.h"
#include "mission/object_deeds.h"
#include "mission/object_tests.h"
#include "mission/placement_rec.h"
#include "mission/script/command_table.h"
#include "mission/script/script_messages.h"
#include "server/objects.h"
#include "session/session.h"
#include "terrain/query.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

using enum InsertionState;

// Soldiers know these keys: they take their places beside the transport by them.
struct Newcomer {
    int32_t type_id, ssn;
};
constexpr Newcomer kTransport = {1281, 11000}, kTrooperA = {4529, 12000}, kTrooperB = {4520, 12001};

constexpr int16_t kTrooperGroup = kMissionGroups - 1;

constexpr int32_t Metres(double metres) { return math_FloatToFix(metres); }

// From the marker to where the transport appears, and vanishes again.
constexpr FixVec3 kFarAway = {Metres(600), 0, Metres(80)};
constexpr int32_t kApproachHeight = Metres(35), kHoverHeight = Metres(20), kClimbHeight = Metres(55);
constexpr int32_t kLookAhead = Metres(240), kDescent = Metres(1), kFirmlyDown = Metres(0.25);
constexpr int32_t kCruiseSpeed = 120, kApproachSpeed = 20;  // km/h
constexpr int32_t kTalkTicks = 5 * kTicksPerSecond;

InsertionTable g_insertions;

InsertionMember Remember(const DCB* object) {
    return object ? InsertionMember{dcb_GetHandle(object), object->ssn, object->type_index} : InsertionMember{};
}

DCB* Recall(const InsertionMember& member) {
    DCB* object = dcb_FromHandle(member.handle);
    return object && member.type_index != 0 && object->type_index == member.type_index && object->ssn == member.ssn
               ? object
               : nullptr;
}

// A wreck carries nobody.
DCB* InService(DCB* transport) { return transport && !transport->flags.Has(DcbFlag::kDead) ? transport : nullptr; }

// A slot's objects in this tick; any may be missing.
struct Party {
    InsertionSlot& slot;
    DCB* caller = Recall(slot.caller);
    DCB* first = Recall(slot.trooper_a);
    DCB* second = Recall(slot.trooper_b);
    DCB* transport = InService(Recall(slot.transport));
    AiRecord* pilot = transport ? transport->ai : nullptr;
};

// Making them

// False when "items.def" has no such item of that type.
bool Prepare(DCB& prepared, Newcomer who, ItemType type, const Placement& place, PlacementRec& orders) {
    prepared.type_index = item_IndexById(who.type_id);
    if (prepared.type_index == 0 || ItemDef[prepared.type_index].type != type) return false;
    dcb_EnableItemType(prepared.type_index);
    prepared.def = &ItemDef[prepared.type_index];
    prepared.ai_fn = prepared.def->ai.think;
    prepared.move_fn = prepared.def->move_fn;
    prepared.flags = DcbFlag::kFromTemplate;
    prepared.ssn = who.ssn;
    prepared.loc = place;
    prepared.placement_rec = &orders;
    prepared.player_no = kNoPlayer;
    prepared.weapon_index = kNoWeapon;
    mission_BindToItem(prepared);
    return true;
}

void Complete(DCB& object, const DCB& caller) {
    object.team = caller.team;
    dcb_InitFromDef(object);
    mission_RunInitRoutine(object);
}

DCB* event_SpawnTrooper(Newcomer who, const Placement& place, const DCB& caller) {
    const int32_t range = Metres(50);
    PlacementRec orders = {.alert = kAlertRed,
                           .aim_error = 100,
                           .aim_error_new = 100,
                           .fire_range = range,
                           .close_range = range,
                           .sight_range = range,
                           .fire_interval = 620,
                           .respawn_time = 620,
                           .skill = {0x8000, 0x8000},
                           .angle = 14,
                           .spare_time = 124,
                           .further_time = 620,
                           .last_time = 310};
    PersonDcb prepared = {};
    if (!Prepare(prepared, who, ItemType::kPerson, place, orders)) return nullptr;
    prepared.mission_group = kTrooperGroup;
    if (who.ssn == kTrooperA.ssn) orders.fire_range = 0;  // he will have his hands full

    DCB* trooper = dcb_CopyOrganicTemplate(prepared);
    if (!trooper) return nullptr;
    anim_SetUpFromItem(*trooper);
    Complete(*trooper, caller);
    return trooper;
}

DCB* event_SpawnTransport(FixVec3 destination, const DCB& caller) {
    constexpr int32_t kFacingWest = 0x7FFFFF80;
    PlacementRec orders = {};
    orders.ai_name = "H_BHawkN";
    VehicleDcb prepared = {};
    if (!Prepare(prepared, kTransport, ItemType::kVehicle, {destination + kFarAway, kFacingWest}, orders))
        return nullptr;
    prepared.door_slot = -1;

    VehicleDcb* transport = dcb_CopyItemTemplate(prepared);
    if (!transport) return nullptr;
    Complete(*transport, caller);
    render_CalcObjectSphere(*transport);
    mission_StartRotor(*transport);
    transport->flags.Set(DcbFlag::kAirborne);
    return transport;
}

// In the cabin, or without a transport at the marker.
DCB* SpawnAboard(Newcomer who, DCB* transport, int32_t aside, const DCB& marker, const DCB& caller) {
    if (!transport) return event_SpawnTrooper(who, marker.loc, caller);
    const FixVec3 seat = math_AlongYaw(transport->loc.yaw, Metres(0.25)) + FixVec3{aside, aside, -Metres(1.5)};
    DCB* trooper = event_SpawnTrooper(who, {transport->loc.pos + seat, transport->loc.yaw - 0x3FFFFFC0}, caller);
    if (!trooper) return nullptr;
    trooper->parent = transport;
    AsPerson(trooper)->respawns = 0;  // he would come back in the air
    return trooper;
}

DCB* event_NearestFriendToPlayer() {
    const DCB* player = mission_LocalPlayer();
    DCB* nearest = nullptr;
    for (DCB& soldier : dcb_People()) {
        if (!player || soldier.team != player->team || soldier.flags.HasAny({DcbFlag::kPlayer, DcbFlag::kDead}))
            continue;
        const FixVec3 way = soldier.loc.pos - player->loc.pos;
        if (!math_WithinBox({way.x, way.y, 0}, Metres(40))) continue;
        if (!nearest || mission_Distance(soldier, *player) < mission_Distance(*nearest, *player)) nearest = &soldier;
    }
    return nearest;
}

// Heard on every machine, as by the script.
void Greet(const DCB& speaker) {
    const WacCommand& speak = *wac_FindCommand("SSNwave");
    const WacArguments greeting = {.values = {dcb_GetHandle(&speaker), 0, Metres(100)}, .text = "DltB086C.wav"};
    wac_SendCommand(speak, greeting);
    speak.routine(greeting);
}

// Null when it cannot start.
InsertionSlot* Start(int32_t caller_ssn, int32_t marker_key, bool by_air) {
    DCB* caller = caller_ssn ? dcb_FindByKeyInPool(PoolId::kPeople, caller_ssn) : nullptr;
    const DCB* marker = mission_FindEffectMarker(marker_key);
    if (!caller || !marker || g_insertions.count == kMaxInsertions) return nullptr;

    DCB* transport = by_air ? event_SpawnTransport(marker->loc.pos, *caller) : nullptr;
    const DCB* first = SpawnAboard(kTrooperA, transport, -Metres(0.125), *marker, *caller);
    const DCB* second = SpawnAboard(kTrooperB, transport, Metres(0.125), *marker, *caller);
    collide_GatherObjects();  // with the transport, whose floor carries the troopers
    collide_GatherPairs();
    caller->state_timer = by_air ? 30000 : 10000;  // so long his body lies, or he does not shoot
    InsertionSlot& slot = g_insertions.slots[g_insertions.count++];
    slot = {Remember(caller), Remember(first), Remember(second), Remember(transport), marker->loc.pos};
    return &slot;
}

// Steering them

void FlyTo(Party& party, FixVec3 point) {
    if (!party.pilot) return;
    party.pilot->target.kind = GoalKind::kPoint;
    party.pilot->target.point = point;
}

// High enough for the hills on its way to the point.
int32_t SafeAltitude(FixVec3 at, FixVec3 point) {
    int32_t altitude = point.z;
    for (int32_t ahead = 0; ahead < std::min(math_FlatLength(point - at), kLookAhead); ahead += kLookAhead / 16) {
        const FixVec3 spot = at + math_AlongYaw(math_Bearing(point - at), ahead);
        altitude = std::max(altitude, polytrn_GetHeightInterp(spot.x, spot.y) + kHoverHeight);
    }
    return altitude;
}

// With nobody at its controls it knows only a height above the ground, so that is set anew in every tick. It comes
// down gently, and stands from its arrival until all are aboard.
void SetHeight(Party& party) {
    const VehicleDcb* transport = AsVehicle(party.transport);
    if (!transport || !party.pilot) return;
    const FixVec3 at = transport->loc.pos;
    const bool lands = party.slot.state == kHover || party.slot.state < kApproach;
    const int32_t wanted = lands ? transport->ground_z : SafeAltitude(at, party.pilot->target.point);
    const int32_t height = std::max(wanted, at.z - kDescent) - transport->ground_z;
    party.pilot->lift_height = height > 0 ? height : -kFirmlyDown;  // with 0 its rotor would stop
}

void SetSpeed(Party& party, int32_t speed) {
    if (party.pilot) ai_PostMessage(*party.pilot, {AiMessageKind::kSetPatrolSpeed, speed});
}

void KeepHeading(Party& party) {
    if (party.pilot) party.pilot->goal.yaw = party.slot.heading;
}

// A transport that is gone is not waited for.
bool HasComeWithin(const Party& party, int32_t distance) {
    return !party.pilot || (party.pilot->target.distance != 0 && party.pilot->target.distance < distance);
}

bool IsDown(const DCB* trooper) { return !trooper || trooper->flags.Has(DcbFlag::kDead); }

bool IsAt(const DCB* trooper, const DCB* place, int32_t distance) {
    return trooper && place && mission_Distance(*trooper, *place) <= distance;
}

void Send(DCB* trooper, DCB* leader) {
    if (!trooper || !leader || !trooper->placement_rec) return;
    mission_Follow(*trooper, *leader);
    trooper->placement_rec->alert = kAlertRed;
}

void SendToCaller(Party& party) {
    Send(party.first, party.caller);
    Send(party.second, party.first);
    party.slot.reached = false;
    party.slot.state = kMeet;
}

void Wave(DCB* caller) {
    constexpr int32_t kSwing = 0x0FA4FA40, kWidestSwing = 0x0AAAAAA0;  // 22 and 15 degrees
    if (!caller || caller->flags.Has(DcbFlag::kPlayer)) return;        // it would shake his view
    const uint32_t fast = gameTick << 26, slow = gameTick << 22;
    int32_t across = math_MulRot(math_MulRot(kSwing, math_Cos(fast)), math_Cos(slow));
    const int32_t along = math_MulRot(math_MulRot(kSwing, math_Sin(fast)), math_Sin(slow));
    if (math_Abs(across) > kWidestSwing) across = 0;  // not held at the widest, on purpose
    caller->head_roll = across >> 3;
    caller->aim_dip = (across - along) >> 2;
}

// The states

void Arrive(Party& party) {
    Wave(party.caller);
    if (party.slot.state == kApproach && HasComeWithin(party, Metres(40))) {
        SetSpeed(party, kApproachSpeed);
        party.slot.state = kArrive;
    }
    if (party.slot.state != kArrive || !HasComeWithin(party, Metres(5))) return;
    FlyTo(party, party.slot.destination);
    SetSpeed(party, 0);
    party.slot.state = kHover;
}

// It turns its door to the caller, and lets the troopers out once it stands.
void Hover(Party& party) {
    constexpr int32_t kDoorSide = 0x42000000;
    if (!party.transport || !party.caller) return SendToCaller(party);
    const FixVec3 at = party.transport->loc.pos;
    party.slot.heading = kDoorSide + math_Bearing(party.caller->loc.pos - at);
    KeepHeading(party);
    FlyTo(party, party.slot.destination + math_AlongYaw(party.slot.heading, Metres(30)));
    if (at.z == party.transport->prev_loc.pos.z && !party.transport->flags.Has(DcbFlag::kAirborne)) SendToCaller(party);
}

void Meet(Party& party) {
    Wave(party.caller);
    KeepHeading(party);
    party.slot.started = true;
    party.slot.reached = !IsDown(party.first) && IsAt(party.first, party.caller, Metres(1.125));
    if (!party.slot.reached && !IsDown(party.first) && party.caller) return;
    party.slot.deadline = 0;
    party.slot.state = kTalk;
}

void Talk(Party& party) {
    const auto now = static_cast<int32_t>(gameTick);
    if (party.slot.deadline == 0) {
        party.slot.deadline = now + kTalkTicks;
        if (party.first) party.first->flags.Set(DcbFlag::kOnGuard);
    }
    KeepHeading(party);
    if (now - party.slot.deadline <= 0) return;

    PersonDcb *const casualty = AsPerson(party.caller), *const bearer = AsPerson(party.first);
    if (party.slot.reached && casualty && bearer) casualty->drag_link = bearer->drag_link = bearer;
    for (DCB* trooper : {party.first, party.second}) {
        Send(trooper, party.transport);
        if (trooper) trooper->flags.Clear(DcbFlag::kOnGuard);
    }
    party.slot.state = kBoard;
}

void Board(Party& party) {
    KeepHeading(party);
    const DCB* awaited = IsDown(party.first) ? party.second : party.first;
    if (!party.transport || IsDown(awaited) || IsAt(awaited, party.transport, Metres(2))) party.slot.state = kBoarded;
}

void LiftOff(Party& party) {
    const FixVec3 place = party.slot.destination;
    if (party.pilot && party.transport->loc.pos.z < place.z + kApproachHeight)
        return FlyTo(party, {party.pilot->target.point.x, party.pilot->target.point.y, place.z + kClimbHeight});
    FlyTo(party, place + kFarAway);
    SetSpeed(party, kCruiseSpeed);
    if (party.pilot) party.pilot->target.distance = 0;
    party.slot.state = kLeave;
}

// A player's soldier is never taken out of the game: it could not go on without him.
void Leave(Party& party) {
    if (!HasComeWithin(party, Metres(30))) return;
    const bool stranded = party.slot.transport.handle != kNoHandle && !party.transport;
    party.slot.state = kFinished;
    if (stranded) return;  // their helicopter was shot down: they stay, and so does he
    for (DCB* object : {party.caller, party.first, party.second, party.transport}) {
        if (!object || object->flags.Has(DcbFlag::kPlayer)) continue;
        server_RemoveObject(object);
    }
}

void Advance(InsertionSlot& slot) {
    Party party = {slot};
    SetHeight(party);
    switch (slot.state) {
        case kApproach:
        case kArrive: return Arrive(party);
        case kHover: return Hover(party);
        case kMeet: return Meet(party);
        case kTalk: return Talk(party);
        case kBoard: return Board(party);
        case kBoarded: slot.state = kLiftOff; return;
        case kLiftOff: return LiftOff(party);
        case kLeave: return Leave(party);
        default: slot.state = kFinished;
    }
}

}  // namespace

void event_StartInsertion(int32_t caller_ssn, int32_t marker_key) {
    InsertionSlot* slot = Start(caller_ssn, marker_key, true);
    if (!slot) return;
    Party party = {*slot};
    slot->state = kApproach;
    FlyTo(party, slot->destination + FixVec3{0, 0, kApproachHeight});
    if (party.pilot)
        ai_PostMessage(*party.pilot, {AiMessageKind::kOrder, static_cast<int32_t>(AiOrder::kFollowWaypoints)});
    SetSpeed(party, kCruiseSpeed);
}

void event_StartParadrop(int32_t caller_ssn, int32_t marker_key) {
    InsertionSlot* slot = Start(caller_ssn, marker_key, false);
    if (!slot) return;
    Party party = {*slot};
    SendToCaller(party);
    if (const DCB* friend_nearby = event_NearestFriendToPlayer()) Greet(*friend_nearby);
}

void event_InsertionsFrame() {
    const auto running = std::span(g_insertions.slots).first(g_insertions.count);
    g_insertions.count -= std::ssize(std::ranges::remove(running, kFinished, &InsertionSlot::state));
    for (InsertionSlot& slot : running.first(g_insertions.count)) Advance(slot);
}

bool event_InsertionsRunning() { return g_insertions.count > 0; }

void event_InsertionsClear() { g_insertions = {}; }

void event_InsertionsPreload() {
    for (const Newcomer who : {kTrooperA, kTrooperB, kTransport}) {
        if (const int index = item_IndexById(who.type_id)) dcb_EnableItemType(index);
    }
}

InsertionTable event_InsertionsSave() { return g_insertions; }

void event_InsertionsLoad(const InsertionTable& saved) {
    g_insertions = saved;
    g_insertions.count = std::clamp(saved.count, 0, kMaxInsertions);
}
