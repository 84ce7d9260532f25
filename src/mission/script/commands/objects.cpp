// mission/script/commands/objects.cpp
//
// Most of these answer 1 when there was something to do it to.
#include "server/objects.h"
#include "ai/messages.h"
#include "characters/face.h"
#include "code/items/itemdef.h"
#include "code/objects/hit_points.h"
#include "code/objects/mission_actions.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "mission/groups.h"
#include "mission/object_deeds.h"
#include "mission/object_record.h"
#include "mission/placement_rec.h"
#include "mission/script/commands/routines.h"
#include "mission/waypoints.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

using enum PoolId;

constexpr int32_t kFaceTicks = 80;

bool Switch(auto& flags, auto flag, bool on) {
    flags.SetIf(on, flag);
    return true;
}

bool Set(auto& field, int32_t value) {
    field = static_cast<std::remove_reference_t<decltype(field)>>(value);
    return true;
}

int32_t AsHitPoints(int32_t value) { return std::clamp<int32_t>(value, INT16_MIN, INT16_MAX); }

bool SetHitPoints(DCB& object, int32_t hit_points) {
    object.death_timer = 0;
    return Set(object.hit_points, AsHitPoints(hit_points));
}

// True when it went beyond what the object can have.
bool AddHitPoints(DCB& object, int32_t change) {
    const int64_t wanted = int64_t{object.hit_points} + change;
    const int64_t most = dcb_GetMaxHitPoints(object);
    object.hit_points = static_cast<int16_t>(std::max<int64_t>(std::min(wanted, most), 0));
    if (object.hit_points == wanted) object.death_timer = 0;
    return object.hit_points != wanted;
}

template <int32_t PlacementRec::*kRange>
bool SetRange(DCB& object, int32_t distance) {
    if (object.placement_rec) object.placement_rec->*kRange = distance;
    return true;
}

bool SetAccuracy(DCB& object, int32_t first_shots, int32_t later) {
    if (!object.placement_rec) return false;
    object.placement_rec->aim_error_new = placement_AimError(first_shots);
    object.placement_rec->aim_error = placement_AimError(later);
    return true;
}

bool SetRespawns(DCB& object, int32_t count) { return !AsPerson(&object) || Set(AsPerson(&object)->respawns, count); }

bool Turn(DCB& object, int32_t heading) {
    return !AsPerson(&object) || Set(AsPerson(&object)->heading, mission_YawOfHeading(heading));
}

bool Rename(DCB& object, std::string_view name) {
    if (!name.empty()) object.name = name;
    return !name.empty();
}

bool PullFace(DCB& object, int32_t face) {
    if (face >= 0 && face < kFaceStates) face_QueueState(object.face_id, FaceState{face}, kFaceTicks);
    return object.face_id != kNoFace;
}

bool Tell(DCB& object, AiMessageKind kind, int32_t value) {
    if (object.ai) ai_PostMessage(*object.ai, {kind, value});
    return true;
}

bool SendAlong(DCB& object, int32_t route) {
    if (!mission_IsWaypointGroup(route)) return false;
    if (object.placement_rec) mission_GiveOrder(object, route, kNearestWaypoint);
    return true;
}

bool SendGroupAlong(int32_t group, int32_t route) {
    if (!mission_IsGroup(group) || !mission_IsWaypointGroup(route)) return false;
    mission_OrderGroup(kNearestWaypoint, group, route);
    return true;
}

bool Release(DCB& object) {
    if (!object.controlled) return false;
    seat_LeaveIfHost(object);
    if (object.placement_rec) object.placement_rec->order = object.placement_rec->patrol = 0;
    return true;
}

bool Follow(DCB& follower, DCB& leader) {
    if (!follower.placement_rec) return false;
    if (follower.controlled) seat_LeaveIfHost(follower);
    mission_Follow(follower, leader);
    return true;
}

bool Teleport(DCB& object, int32_t marker_key) {
    const DCB* marker = mission_FindEffectMarker(marker_key);
    if (marker) mission_PutOnMarker(object, *marker);
    return marker;
}

bool Remove(int32_t handle) {
    server_RemoveObject(wac_Object(handle));
    return dcb_FromHandle(static_cast<DcbHandle>(handle));
}

// Group 0 is everything that has none, on purpose.
bool ForGroup(std::initializer_list<PoolId> pools, int32_t group, auto change) {
    if (mission_IsGroup(group)) dcb_ForEachInGroup(pools, group, change);
    return mission_IsGroup(group);
}

template <int32_t PlacementRec::*kRange>
bool SetGroupRange(int32_t group, int32_t distance) {
    return ForGroup({kPeople}, group, [distance](DCB& member) { SetRange<kRange>(member, distance); });
}

bool MoveDoors(int32_t group, ThinkEvent event) {
    if (mission_IsGroup(group)) mission_MoveDoors(kStatics, group, event);
    return mission_IsGroup(group);
}

int32_t ForScriptGroup(uint32_t group, auto change) {
    if (group >= WacGroups.size()) return 0;
    for (const int32_t object : WacGroups[group].members) {
        if (DCB* member = wac_Object(object)) change(*member);
    }
    return 0;
}

// For those who try a mission out: he lands on the object, and survives it.
bool TakePlayerTo(DCB& object) {
    DCB* player = LocalPlayer.dcb;
    if (!player || player == &object) return false;
    player->hit_points = 20000;
    player->loc.pos = player->prev_loc.pos = object.loc.pos;
    player->parent = &object;
    collide_GatherPairs();
    collide_ResolveObject(*player);
    return true;
}

bool LiftPlayer() {
    return LocalPlayer.dcb && Set(LocalPlayer.dcb->loc.pos.z, LocalPlayer.dcb->loc.pos.z + 500 * kFixOne);
}

// clang-format off
constexpr WacNamedRoutine kRoutines[] = {
    // One object.
    {"SSNHP",       [](DCB& o, int32_t hit_points) { return SetHitPoints(o, hit_points); }},
    {"SSNADDHP",    [](DCB& o, int32_t change) { return AddHitPoints(o, change); }},
    {"killSSN",     [](DCB& o) { return mission_Destroy(o), 1; }},
    {"removeSSN",   [](int32_t handle) { return Remove(handle); }},
    {"hideSSN",     [](DCB& o) { return Switch(o.flags, DcbFlag::kHidden, true); }},
    {"unhideSSN",   [](DCB& o) { return Switch(o.flags, DcbFlag::kHidden, false); }},
    {"disableSSN",  [](DCB& o) { return Switch(o.flags, DcbFlag::kDisabled, true); }},
    {"enableSSN",   [](DCB& o) { return Switch(o.flags, DcbFlag::kDisabled, false); }},
    {"holdSSN",     [](DCB& o) { return Switch(o.flags2, DcbFlag2::kHoldsStill, true); }},
    {"unholdSSN",   [](DCB& o) { return Switch(o.flags2, DcbFlag2::kHoldsStill, false); }},
    {"ssnguard",    [](DCB& o, int32_t on) { return Switch(o.flags, DcbFlag::kOnGuard, on); }},
    {"SSNanim",     [](DCB& o, int32_t action) { return Set(o.anim_request, action); }},
    {"ssnturn",     [](DCB& o, int32_t heading) { return Turn(o, heading); }},
    {"ssnname",     [](DCB& o, int32_t token) { return Rename(o, wac_TextToken(token)); }},
    {"ssnface",     [](DCB& o, int32_t face) { return PullFace(o, face); }},
    {"SSNSpawn",    [](DCB& o, int32_t count) { return SetRespawns(o, count); }},
    {"SSNAtt",      [](DCB& o, int32_t distance) { return SetRange<&PlacementRec::fire_range>(o, distance); }},
    {"SSNMin",      [](DCB& o, int32_t distance) { return SetRange<&PlacementRec::close_range>(o, distance); }},
    {"SSNMax",      [](DCB& o, int32_t distance) { return SetRange<&PlacementRec::sight_range>(o, distance); }},
    {"setaccuracy", [](DCB& o, int32_t first_shots, int32_t later) { return SetAccuracy(o, first_shots, later); }},
    {"SSNtoWP",     [](DCB& o, int32_t route) { return SendAlong(o, route); }},
    {"ssnpspd",     [](DCB& o, int32_t speed) { return Tell(o, AiMessageKind::kSetPatrolSpeed, speed); }},
    {"ssncspd",     [](DCB& o, int32_t speed) { return Tell(o, AiMessageKind::kSetCombatSpeed, speed); }},
    {"ssnrelease",  [](DCB& o) { return Release(o); }},
    {"ssn2ssn",     [](DCB& follower, DCB& leader) { return Follow(follower, leader); }},
    {"ssnuse",      [](DCB& o) { return mission_Board(o); }},
    {"teleSSN",     [](DCB& o, int32_t marker) { return Teleport(o, marker); }},

    // A mission group.
    {"GroupAtt",   [](int32_t group, int32_t distance) { return SetGroupRange<&PlacementRec::fire_range>(group, distance); }},
    {"GroupMin",   [](int32_t group, int32_t distance) { return SetGroupRange<&PlacementRec::close_range>(group, distance); }},
    {"GroupMax",   [](int32_t group, int32_t distance) { return SetGroupRange<&PlacementRec::sight_range>(group, distance); }},
    {"GtoWP",      [](int32_t group, int32_t route) { return SendGroupAlong(group, route); }},
    {"kill",       [](int32_t group) { return mission_DestroyGroup(mission_GroupRow(group)), 0; }},
    {"remove",     [](int32_t group) { return mission_RemoveGroup(mission_GroupRow(group)), 0; }},
    {"teleport",   [](int32_t group, int32_t marker) { return mission_MoveGroupToMarker(marker, group), 0; }},
    {"opendoors",  [](int32_t group) { return MoveDoors(group, ThinkEvent::kOpen); }},
    {"closedoors", [](int32_t group) { return MoveDoors(group, ThinkEvent::kClose); }},
    {"GroupHP", [](int32_t group, int32_t hit_points) {
        return ForGroup({kPeople, kVehicles, kStatics}, group, [=](DCB& member) {
            Set(member.hit_points, AsHitPoints(hit_points));  // leaves death_timer, unlike "SSNHP", on purpose
        });
    }},
    {"GroupSpawn", [](int32_t group, int32_t count) {
        return ForGroup({kPeople}, group, [=](DCB& member) { SetRespawns(member, count); });
    }},
    {"Gsetaccuracy", [](int32_t group, int32_t first_shots, int32_t later) {
        return ForGroup({kPeople}, group, [=](DCB& member) { SetAccuracy(member, first_shots, later); });
    }},

    // A group of the script's.
    {"Gkill",   [](int32_t group) { return ForScriptGroup(group, mission_Destroy); }},
    {"Gremove", [](int32_t group) { return ForScriptGroup(group, [](DCB& member) { server_RemoveObject(&member); }); }},

    // The local player. "anim" and "face" answer 0 when they were done.
    {"tele", [](DCB& o) { return TakePlayerTo(o); }},
    {"fall", [] { return LiftPlayer(); }},
    {"anim", [](int32_t action) { return !LocalPlayer.dcb || !Set(LocalPlayer.dcb->anim_request, action); }},
    {"face", [](int32_t face) { return !LocalPlayer.dcb || (PullFace(*LocalPlayer.dcb, face), false); }},
};
// clang-format on

}  // namespace

std::span<const WacNamedRoutine> wac_ObjectRoutines() { return kRoutines; }
