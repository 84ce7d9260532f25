// code/seats/seats.h
//
// Seats: the user points of a vehicle's or a gun's model at which a soldier can ride. A rider has `controlled`, `seat`
// and `ride_state`; the carrier has his handle in `seat_riders`, and him as `holder` when he steers or fires it.
// The host decides: a client only asks, and learns the answer from its soldier's state.
#pragma once

#include <optional>
#include <string_view>

#include "code/dcb.h"
#include "core/byte_reader.h"

struct Seat {
    DCB* carrier;   // the vehicle, or one of its guns
    uint8_t point;  // user point of the carrier's model
    SeatKind kind;  // kOnFoot for an armoury's point
};

// Asking

// kOnFoot for a point that is no seat.
SeatKind seat_KindOfName(std::string_view point_name);
SeatKind seat_KindOfPoint(const DCB& object, int point);

// Where that point is; where the object is when it has no such point.
FixVec3 seat_MountMatrix(DCB& object, int point);

// The best seat that is free or his own: the controls, else a gun, else a passenger's. The rider may be null.
std::optional<Seat> seat_FindFree(const DCB* rider, DCB& vehicle);

// Whether it has such a seat, and stands still or at its starting place.
bool seat_CanEnter(DCB& vehicle, const DCB* rider);

// The free seat, or the armoury's point, within 4 m that he looks at.
enum class SeatSearch { kSeats, kArmouries };
std::optional<Seat> seat_ChooseByView(DCB& viewer, SeatSearch search = SeatSearch::kSeats);

// The places that the seat keys lead to: the controls, the guns, the passengers' seats. The object is the vehicle or
// one of its guns; there are none unless players can drive it.
struct SeatPlaces {
    struct Place {
        DCB* carrier;
        int entry;  // of its `seat_riders`
    };
    std::array<Place, kSeatCount> places;
    int count;
};
SeatPlaces seat_GunSeatList(DCB& object);

// The vehicle that a seat's carrier belongs to, be it a gun on it. Null for null.
const DCB* seat_VehicleOf(const DCB* carrier);

bool seat_HasEnemyRider(const DCB& object, const DCB& viewer);
int seat_CountRiders(const DCB& object);  // also those who only stand on it
bool seat_NearMount(const DCB& object);   // within 8 m of where it was put

// What a rider does

// Turns him to the seat and takes it, or on a client asks for it.
void seat_Enter(int point, DCB& carrier, DCB& rider);
bool seat_ChooseAndEnter(DCB& rider);  // false when he looks at none

// The key that boards, changes to the seat in view, or leaves; and the keys of seat_GunSeatList.
void seat_UseVehicleKey(DCB& rider);
void seat_UseGun(int index, DCB& rider);

// Asks the host to let him out. Nothing unless he is the local player.
void seat_SendLeaveRequest(DCB& rider, DCB* vehicle);

// What the host does, and a client when it is told

struct SeatRequest {
    DcbHandle rider, carrier;
    uint8_t point;  // 0 in a request to leave
};
inline constexpr size_t kSeatRequestBytes = 6;

// Nothing for a body that is too short. Whether the rider is the sender's own soldier is for the caller to check.
std::optional<SeatRequest> seat_ReadRequest(ByteSpan body);

// False when it is refused.
bool seat_EnterRequest(const SeatRequest& request);

// Makes his seat the one that the network reports, or none for point 0. True when that changed something.
bool seat_SwitchRequest(DCB& rider, int point, DCB* vehicle);

// The vehicle may be null, or another than the one he sits in: he leaves both.
void seat_Leave(DCB* vehicle, DCB& rider);
void seat_LeaveIfHost(DCB& rider);
