// mission/object_deeds.cpp
#include "mission/object_deeds.h"

#include "code/classes/doors.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "mission/placement_rec.h"

namespace {

void Strike(DCB& object) {
    const bool is_marker = dcb_PoolIndexOf(&object, PoolId::kMarkers) >= 0;
    object.hit_points = 0;
    if (object.ai_fn) object.ai_fn(object, is_marker ? ThinkEvent::kDestroyed : ThinkEvent::kRoundHit, {});
}

}  // namespace

void mission_Destroy(DCB& object) {
    object.death_timer = 0;
    if (PersonDcb* person = AsPerson(&object)) person->death_action = 0;
    Strike(object);
}

// Unlike mission_Destroy it leaves `death_timer` and `death_action` alone, on purpose.
void mission_DestroyGroup(int32_t group) {
    if (group != 0) dcb_ForEachInGroup({PoolId::kStatics, PoolId::kPeople, PoolId::kVehicles}, group, Strike);
}

void mission_MoveDoors(PoolId pool, int32_t group, ThinkEvent event) {
    dcb_ForEachInGroup({pool}, group, [event](DCB& object) {
        if (object.ai_fn == door_Think) door_Think(object, event, {});
    });
}

void mission_Follow(DCB& soldier, DCB& leader) {
    if (!soldier.placement_rec) return;
    soldier.placement_rec->order = kOrderFollow;
    soldier.placement_rec->order_obj = &leader;
    soldier.placement_rec->order_key = leader.ssn;
    soldier.wait_ticks = 0;
}

bool mission_Board(DCB& soldier) {
    PlacementRec* orders = soldier.placement_rec;
    if (!orders || !orders->order_obj || soldier.controlled || !AsPerson(&soldier)) return false;
    const std::optional<Seat> seat = seat_FindFree(&soldier, *orders->order_obj);
    orders->order_obj = seat ? seat->carrier : nullptr;
    if (seat) seat_Enter(seat->point, *seat->carrier, soldier);
    if (soldier.controlled) return true;
    soldier.flags.Clear(DcbFlag::kOnGuard);
    soldier.ride_state = SeatKind::kOnFoot;
    return false;
}
