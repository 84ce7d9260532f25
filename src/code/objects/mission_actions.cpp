// code/objects/mission_actions.cpp
//
// Orders, removals and moves. The changes of state are in code/objects/state_changes.cpp.
#include "code/objects/mission_actions.h"

#include "ai/ai_record.h"
#include "ai/route.h"
#include "characters/soldier.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "core/math/geometry.h"
#include "mission/object_record.h"
#include "mission/placement_rec.h"
#include "mission/script/command_table.h"
#include "mission/script/script_messages.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "weapons/collide.h"

namespace {

using enum PoolId;

void GiveOrder(DCB& object, int32_t target, int32_t point) {
    PlacementRec& record = *object.placement_rec;
    record.patrol = 1;
    record.order = target;
    record.order_key = point == kNearestWaypoint ? ai_NearestGroupPoint(target, object) : point;
    if (!object.ai) return;
    object.ai->target.kind = GoalKind::kWaypoint;
    object.ai->target.group = record.order;
    object.ai->target.member = record.order_key;
}

// He does not wait out the time at his last point.
void SendAtOnce(DCB& object) {
    object.placement_rec->order_obj = nullptr;
    object.wait_ticks = 0;
}

void OrderSoldier(DCB& soldier, int32_t target, int32_t point, bool gets_out) {
    if (gets_out) seat_LeaveIfHost(soldier);
    SendAtOnce(soldier);
    GiveOrder(soldier, target, point);
}

void OrderVehicle(DCB& vehicle, int32_t target, int32_t point) {
    SendAtOnce(vehicle);
    mission_GiveOrder(vehicle, target, point);
}

DCB* FindOrderable(PoolId pool, int32_t ssn) {
    for (DCB& object : dcb_Objects(pool)) {
        if (object.ssn == ssn && object.placement_rec) return &object;
    }
    return nullptr;
}

void PutAt(DCB& object, const DCB& marker) {
    object.loc = marker.loc;
    object.flags.Clear(DcbFlag::kStatic);
    object.mat = dcb_BuildMatrix(object);
}

// What has no state of its own on the network would stay where it was on the machines of guests.
void TellPlace(const DCB& object, int32_t marker_key) {
    if (object.def && !object.def->ai.net)
        wac_SendCommand(*wac_FindCommand("teleSSN"), {.values = {dcb_GetHandle(&object), marker_key}});
}

}  // namespace

void mission_OrderObject(int32_t ssn, int32_t target, int32_t point) {
    if (DCB* soldier = FindOrderable(kPeople, ssn)) return OrderSoldier(*soldier, target, point, true);
    if (DCB* vehicle = FindOrderable(kVehicles, ssn)) OrderVehicle(*vehicle, target, point);
}

void mission_OrderGroup(int32_t point, int32_t group, int32_t target) {
    dcb_ForEachInGroup({kPeople, kVehicles}, group, [&](DCB& member) {
        if (!member.placement_rec) return;
        member.flags.Clear(DcbFlag::kHasFired);
        if (AsPerson(&member)) return OrderSoldier(member, target, point, !member.flags.Has(DcbFlag::kPlayer));
        OrderVehicle(member, target, point);
    });
}

void mission_GiveOrder(DCB& object, int32_t target, int32_t point) {
    GiveOrder(object, target, point);
    AiRecord* ai = object.ai;
    if (!ai) return;
    ai_TargetHeading(object, ai->target);
    const int32_t pace = std::max((ai->turn_scale >> 15) + 32, 1);
    ai->turn_step = math_AngleBetween(object.loc.yaw, ai->target.heading) / pace * 32;
}

void mission_RemoveObject(int32_t ssn) {
    if (NetGame.is_host && ssn != 0)
        server_RemoveObject(dcb_FindByKeyInPools({kPeople, kVehicles, kStatics, kMarkers}, ssn));
}

void mission_RemoveGroup(int32_t group) {
    if (!NetGame.is_host || group == 0) return;
    dcb_ForEachInGroup({kStatics, kPeople, kVehicles, kMarkers}, group,
                       [](DCB& member) { server_RemoveObject(&member); });
}

void mission_MoveObjectToMarker(int32_t marker_key, int32_t ssn) {
    const DCB* marker = mission_FindEffectMarker(marker_key);
    DCB* object = dcb_FindByKeyInPools({kPeople, kVehicles, kStatics}, ssn);
    if (!marker || !object) return;
    mission_PutOnMarker(*object, *marker);
    TellPlace(*object, marker_key);
}

void mission_MoveGroupToMarker(int32_t marker_key, int32_t group) {
    const DCB* marker = mission_FindEffectMarker(marker_key);
    if (!marker || group == 0) return;
    dcb_ForEachInGroup({kPeople, kVehicles, kStatics}, group, [&](DCB& member) {
        PutAt(member, *marker);
        if (!dcb_IsVehicle(member)) member.prev_loc = member.loc;  // only a vehicle renews it by itself
        soldier_Reset(member);
        TellPlace(member, marker_key);
    });
    collide_BuildLists();
    dcb_ForEachInGroup({kPeople, kVehicles, kStatics}, group, collide_ResolveObject);
}

const DCB* mission_FindEffectMarker(int32_t marker_key) {
    for (const DCB& marker : dcb_Objects(kMarkers)) {
        if (marker.def && marker.def->type_id == kEffectMarkerId && marker.marker_key == marker_key) return &marker;
    }
    return nullptr;
}

void mission_PutOnMarker(DCB& object, const DCB& marker) {
    PutAt(object, marker);
    object.prev_loc = marker.loc;
    if (AsPerson(&object)) {
        object.flags.SetIf(marker.flags.Has(DcbFlag::kParachuteOpen), DcbFlag::kParachuteOpen);
        return soldier_Reset(object);
    }
    collide_BuildLists();
    collide_ResolveObject(object);
}
