// code/seats/seat_search.cpp
//
// The questions of code/seats/seats.h: which seats there are, and who is in them.
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "core/math/geometry.h"
#include "core/text/strings.h"
#include "mission/placement_rec.h"
#include "render/models/gpm_model.h"
#include "weapons/collide.h"
#include "weapons/line_of_sight.h"

namespace {

// PlacementRec::order of a computer soldier who is sent aboard.
constexpr int32_t kOrderRideAlong = 123, kOrderKeepOffControls = 124;

constexpr int32_t kNearStart = 8 * kFixOne;
constexpr int32_t kStandstill = 16;  // in a tick

constexpr int32_t kReach = 4 * kFixOne;
constexpr int32_t kSeatAbovePoint = 0x3000;
constexpr int32_t kRidersTolerance = math_Degrees(5), kWalkersTolerance = math_Degrees(90),
                  kWidestError = math_Degrees(100);

bool HasAttrib(const DCB* object, ItemAttrib attrib) {
    return object && object->def && object->def->attrib.Has(attrib);
}

bool MayHaveSeats(const DCB& object) {
    return !object.flags.Has(DcbFlag::kDead) && object.def && object.graphic && !object.graphic->userpoints.empty();
}

// The lower, the better.
int Rank(SeatKind kind) { return kind == SeatKind::kPassenger ? 2 : kind == SeatKind::kGunner ? 1 : 0; }

bool OrdersAllow(const DCB* rider, SeatKind kind) {
    const int32_t order = rider && rider->placement_rec ? rider->placement_rec->order : 0;
    if (order == kOrderRideAlong) return kind == SeatKind::kPassenger;
    return order != kOrderKeepOffControls || kind != SeatKind::kController;
}

// The seats that are empty, or that have that rider.
void ForEachFreeSeat(DCB& carrier, DcbHandle rider, auto visit) {
    for (int entry = 0; entry < kSeatCount; ++entry) {
        const uint8_t point = carrier.def->seat_points[entry];
        if (point == 0 || (carrier.seat_riders[entry] != kNoHandle && carrier.seat_riders[entry] != rider)) continue;
        const SeatKind kind = seat_KindOfPoint(carrier, point);
        if (kind != SeatKind::kOnFoot) visit(Seat{&carrier, point, kind});
    }
}

void ForEachArmouryPoint(DCB& object, auto visit) {
    if (!HasAttrib(&object, ItemAttrib::kArmory)) return;
    for (uint8_t number = 0; const GpmUserpoint& point : object.graphic->userpoints) {
        ++number;
        if (str_PrefixNoCase(point.name, "armory")) visit(Seat{&object, number, SeatKind::kOnFoot});
    }
}

bool IsHeldByTheEnemy(const DCB& object, const DCB& viewer) {
    if (dcb_IsVehicle(object)) return seat_HasEnemyRider(object, viewer);
    return object.def->type == ItemType::kObject && HasAttrib(object.parent, ItemAttrib::kPlayerControl) &&
           !object.parent->flags.Has(DcbFlag::kDead) && seat_HasEnemyRider(*object.parent, viewer);
}

// Lower is better. Nothing for a seat that is out of his reach or his view.
std::optional<int32_t> ViewScore(const DCB& viewer, const Seat& seat) {
    const FixVec3 eye = viewer.loc.pos + viewer.view_offset;
    const FixVec3 place = seat_MountMatrix(*seat.carrier, seat.point) + FixVec3{0, 0, kSeatAbovePoint};
    const FixVec3 towards = place - eye;
    const int32_t distance = math_Length(towards);
    const int32_t error =
        math_Length(std::min(math_AngleBetween(math_Bearing(towards), viewer.loc.yaw), kWidestError),
                    std::min(math_AngleBetween(math_Elevation(towards), viewer.loc.pitch), kWidestError));
    if (distance > kReach || error > (viewer.controlled ? kRidersTolerance : kWalkersTolerance)) return std::nullopt;

    // A vehicle's own hull does not hide the seats of its guns.
    const DCB* gun = seat.carrier;
    const bool is_on_vehicle = objwpn_IsMountedGun(*gun) && !HasAttrib(gun, ItemAttrib::kPlayerControl) &&
                               gun->parent && dcb_IsVehicle(*gun->parent);
    if (!los_TraceObject({eye, &viewer}, {place, is_on_vehicle ? gun->parent : gun}, 0, true)) return std::nullopt;
    return distance + (error >> 9);
}

bool IsGunOnAMountOf(DCB& part, const DCB& vehicle) {
    if (part.parent != &vehicle || part.flags.Has(DcbFlag::kHidden)) return false;
    if (!objwpn_IsMountedGun(part) || HasAttrib(&part, ItemAttrib::kPlayerControl)) return false;
    return std::ranges::count(vehicle.def->attached_weapons, objwpn_MountSlot(part), &AttachedWeapon::point) != 0;
}

}  // namespace

SeatKind seat_KindOfName(std::string_view point_name) {
    if (str_PrefixNoCase(point_name, "sitex")) return SeatKind::kPassenger;
    if (str_PrefixNoCase(point_name, "ctrlx")) return SeatKind::kController;
    if (str_PrefixNoCase(point_name, "drvrx")) return SeatKind::kDriver;
    return str_EqualNoCase(point_name, std::string_view("UseGun")) ? SeatKind::kGunner : SeatKind::kOnFoot;
}

SeatKind seat_KindOfPoint(const DCB& object, int point) {
    const GpmUserpoint* found = object.def ? dcb_Userpoint(object.graphic, point) : nullptr;
    return found ? seat_KindOfName(found->name) : SeatKind::kOnFoot;
}

FixVec3 seat_MountMatrix(DCB& object, int point) {
    const GpmUserpoint* found = dcb_Userpoint(object.graphic, point);
    return found ? math_TransformPoint(dcb_CurrentMatrix(object), found->position) : object.loc.pos;
}

std::optional<Seat> seat_FindFree(const DCB* rider, DCB& vehicle) {
    std::optional<Seat> best;
    const auto search = [&](DCB& carrier) {
        if (!MayHaveSeats(carrier)) return;
        ForEachFreeSeat(carrier, dcb_GetHandle(rider), [&](const Seat& seat) {
            if (OrdersAllow(rider, seat.kind) && (!best || Rank(seat.kind) < Rank(best->kind))) best = seat;
        });
    };
    search(vehicle);
    for (DCB* near : collide_Partners(vehicle)) {
        if (near->parent == &vehicle) search(*near);
    }
    return best;
}

bool seat_CanEnter(DCB& vehicle, const DCB* rider) {
    if (!MayHaveSeats(vehicle)) return false;
    const FixVec3 moved = vehicle.loc.pos - vehicle.prev_loc.pos;
    const bool under_way = vehicle.flags.Has(DcbFlag::kAirborne) || !math_WithinBox({moved.x, moved.y, 0}, kStandstill);
    if (under_way && !(rider && rider->parent == &vehicle) && !seat_NearMount(vehicle)) return false;
    return seat_FindFree(rider, vehicle).has_value();
}

std::optional<Seat> seat_ChooseByView(DCB& viewer, SeatSearch search) {
    std::optional<Seat> best;
    int32_t best_score = INT32_MAX;
    const auto weigh = [&](const Seat& seat) {
        const std::optional<int32_t> score = ViewScore(viewer, seat);
        if (!score || *score >= best_score) return;
        best = seat;
        best_score = *score;
    };
    for (DCB* near : collide_Partners(viewer)) {
        const bool in_sight = !near->flags.Has(DcbFlag::kHidden);  // a mission may man what it hides, nobody else
        if (!in_sight || !MayHaveSeats(*near) || IsHeldByTheEnemy(*near, viewer)) continue;
        search == SeatSearch::kArmouries ? ForEachArmouryPoint(*near, weigh) : ForEachFreeSeat(*near, kNoHandle, weigh);
    }
    return best;
}

SeatPlaces seat_GunSeatList(DCB& object) {
    SeatPlaces list = {};
    DCB* vehicle = HasAttrib(&object, ItemAttrib::kPlayerControl) ? &object : object.parent;
    if (!HasAttrib(vehicle, ItemAttrib::kPlayerControl) || vehicle->def->seat_points[kControlSeat] == 0) return list;

    const auto add = [&](DCB& carrier, int entry) {
        if (carrier.def->seat_points[entry] != 0 && list.count < kSeatCount)
            list.places[list.count++] = {&carrier, entry};
    };
    add(*vehicle, kControlSeat);
    for (VehicleDcb& part : dcb_Vehicles()) {
        if (IsGunOnAMountOf(part, *vehicle)) add(part, kGunSeat);
    }
    for (int entry = 0; entry < kPassengerSeats; ++entry) add(*vehicle, entry);
    return list;
}

const DCB* seat_VehicleOf(const DCB* carrier) {
    return carrier && !dcb_IsVehicle(*carrier) && carrier->parent ? carrier->parent : carrier;
}

bool seat_HasEnemyRider(const DCB& object, const DCB& viewer) {
    const DCB* whole = dcb_IsEWeapCarrier(object) && object.parent ? object.parent : &object;
    const bool fights_all = placement_Has(viewer, PlacementFlag::kHostileToAll);
    for (const PersonDcb& soldier : dcb_People()) {
        const DCB* ridden = soldier.controlled;
        if (!ridden || &soldier == &viewer || soldier.flags.Has(DcbFlag::kDead)) continue;
        if (soldier.team == viewer.team && !fights_all && !placement_Has(soldier, PlacementFlag::kHostileToAll))
            continue;
        if (ridden == whole || (ridden->parent == whole && objwpn_IsMountedGun(*ridden))) return true;
    }
    return false;
}

int seat_CountRiders(const DCB& object) {
    int riders = 0;
    for (const PersonDcb& soldier : dcb_People()) {
        if (!soldier.def || !soldier.parent || soldier.flags.Has(DcbFlag::kDead)) continue;
        riders += soldier.parent == &object || soldier.parent->parent == &object;
    }
    return riders;
}

bool seat_NearMount(const DCB& object) {
    const DCB* anchor = object.start_parent;
    if (anchor && anchor->flags.Has(DcbFlag::kDead)) return false;
    const FixVec3 away =
        object.loc.pos - (anchor ? dcb_LocalToWorld(object.start_loc, anchor->loc) : object.start_loc).pos;
    return math_Length(away.x, away.y, away.z >> 1) <= kNearStart;
}
