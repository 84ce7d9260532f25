// code/seats/seat_change.cpp
//
// Getting in, changing over and getting out, of code/seats/seats.h.
#include "audio/positional.h"
#include "audio/sound_profiles.h"
#include "characters/model_points.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/seats/gunner.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_play.h"
#include "code/weapons/weapondef.h"
#include "effects/effect_instance.h"
#include "hud/tips.h"
#include "mission/script/script_state.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "terrain/sky/env_def.h"
#include "vehicles/body/noises.h"
#include "vehicles/crew.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

using enum WeaponState;

constexpr int kLastHandWeaponCategory = 10;

constexpr uint8_t kHelicopterUnit = 3, kFirstBoatUnit = 5, kLastBoatUnit = 8;
constexpr int kHornSlot = SoundSlotNamed("SSAudio1");

bool HasHandsFree(const DCB& rider) {
    return !rider.cur_slot || rider.cur_slot->state == kIdle || rider.cur_slot->state == kEmptyIdle ||
           rider.cur_slot->state == kOverheated;
}

// A gunner may let go of a gun that is running hot in his hands, and of an empty one. While it reloads or recoils he
// stays, on purpose: a gun that is let go is ready at once, so it would fire faster for whoever jumps off and on.
bool MayUseVehicleKey(const DCB& rider) {
    return HasHandsFree(rider) || rider.cur_slot->state == kEmpty || rider.cur_slot->request == kOverheated;
}

bool FiresFromSeat(SeatKind kind) { return kind == SeatKind::kGunner || kind == SeatKind::kController; }

void StandUp(DCB& rider) {
    rider.control_bits.Clear({Control::kProne, Control::kCrouch});
    if (player_IsLocal(rider)) LocalPlayer.want_prone = LocalPlayer.want_crouch = false;
}

Tip TipFor(const DCB& carrier, SeatKind kind) {
    if (kind == SeatKind::kGunner) return Tip::kEmplacedGun;
    if (kind == SeatKind::kPassenger || !dcb_IsVehicle(carrier)) return Tip::kNone;
    const uint8_t unit = carrier.def->unit_type;
    if (unit >= kFirstBoatUnit && unit <= kLastBoatUnit) return Tip::kBoat;
    if (unit == kHelicopterUnit) return Tip::kHelicopter;
    return sfx_ProfileSound(carrier, kHornSlot) ? Tip::kGroundVehicleH : Tip::kGroundVehicle;
}

// False when the seat stays another's. A client does not ask: the host has decided.
bool ClearSeat(DCB& carrier, int entry, const DCB& rider) {
    if (carrier.seat_riders[entry] == kNoHandle) return true;
    if (NetGame.is_host) return false;
    DCB* occupant = dcb_FromHandle(carrier.seat_riders[entry]);
    if (occupant && occupant != &rider && occupant->controlled == &carrier) seat_Leave(&carrier, *occupant);
    carrier.seat_riders[entry] = kNoHandle;
    return true;
}

// What the carrier would refuse is found out first, so that he does not lose the seat that he has.
bool WouldTake(const DCB& carrier, SeatKind kind, const DCB& rider) {
    if (kind == SeatKind::kPassenger) return true;
    if (kind != SeatKind::kGunner && !carrier.def->attrib.Has(ItemAttrib::kPlayerControl)) return false;
    return !NetGame.is_host || !carrier.holder || carrier.holder == &rider;
}

InvSlot* OwnWeaponOfLocalPlayer(const DCB& rider) {
    InvSlot* before = rider.prev_slot;
    if (before && before->weapon && before->weapon->category <= kLastHandWeaponCategory) return before;
    const bool has_choice =
        LocalPlayer.slots && static_cast<size_t>(LocalPlayer.wanted_slot) < LocalPlayer.slots->size();
    return has_choice ? &(*LocalPlayer.slots)[LocalPlayer.wanted_slot] : nullptr;
}

void TakeUpOwnWeapon(DCB& rider) {
    // A slot that has a handle lies in an object's record: it is a gun's, and no soldier's.
    const bool holds_a_gun = dcb_GetHandle(rider.cur_slot) != kNoHandle;
    if (!rider.flags.Has(DcbFlag::kPlayer)) {
        rider.cur_slot = nullptr;
        rider.weapon_index = kNoWeapon;
    } else if (!player_IsLocal(rider)) {
        if (holds_a_gun) rider.cur_slot = rider.prev_slot;
    } else if (InvSlot* own = FiresFromSeat(rider.ride_state) ? OwnWeaponOfLocalPlayer(rider) : nullptr) {
        if (holds_a_gun) objwpn_LetGo(*rider.cur_slot);
        if (holds_a_gun || LocalPlayer.chosen_slot != rider.cur_slot) player_RefreshWeapon(*own);
    }
}

void SwitchOff(VehicleDcb& vehicle, const DCB& driver) {
    objwpn_LetGo(vehicle.veh_slot);
    sfx_VehicleLoop(0, vehicle, 0, 0, 0, false, 0);
    if (!env_IsUnderWater(driver.loc.pos.z + driver.view_offset.z)) {
        sfx_Play3DFull(&driver, sfx_ProfileSound(vehicle, SoundSlotNamed("enginestop")), driver.loc.pos);
    }
    if (vehicle.ai) aiveh_Unlatch(vehicle, Noise::kEngine);  // or its next tick would play the same once more
    ptl_DetachFromObject(vehicle);
}

void Vacate(DCB* carrier, DCB& rider) {
    if (!carrier) return;
    std::ranges::replace(carrier->seat_riders, dcb_GetHandle(&rider), kNoHandle);
    if (carrier->holder != &rider || rider.carried == carrier) return;
    carrier->holder = nullptr;

    VehicleDcb* record = AsVehicle(carrier);
    if (!record || !record->def) return;
    if (record->def->attrib.Has(ItemAttrib::kPlayerControl)) SwitchOff(*record, rider);
    if (objwpn_IsMountedGun(*record)) objwpn_LetGo(record->gun_slot);
    // His hands go on to his own weapon without a pause.
    if (player_IsLocal(rider) && dcb_GetHandle(rider.cur_slot) != kNoHandle)
        rider.cur_slot->status = SlotStatus::kReplayed;
}

}  // namespace

void seat_Enter(int point, DCB& carrier, DCB& rider) {
    const int32_t yaw_before = rider.loc.yaw;
    if (const std::optional<Placement> node = model_FindNode(carrier, point)) {
        const VehicleDcb* gun = seat_KindOfPoint(carrier, point) == SeatKind::kGunner ? AsVehicle(&carrier) : nullptr;
        rider.loc.yaw = gun ? carrier.loc.yaw - (gun->gun_yaw << 16) : node->yaw;
    }
    const SeatRequest request = {dcb_GetHandle(&rider), dcb_GetHandle(&carrier), static_cast<uint8_t>(point)};
    if (NetGame.is_host) {
        if (!seat_EnterRequest(request)) rider.loc.yaw = yaw_before;
    } else {
        net_SendToHost(ClientEnterSeat{.rider = request.rider, .carrier = request.carrier, .point = request.point});
    }
}

bool seat_ChooseAndEnter(DCB& rider) {
    const std::optional<Seat> seat = seat_ChooseByView(rider);
    if (seat) seat_Enter(seat->point, *seat->carrier, rider);
    return seat.has_value();
}

void seat_UseVehicleKey(DCB& rider) {
    if (!MayUseVehicleKey(rider)) return;
    DCB* vehicle = rider.controlled;
    if (vehicle && (!vehicle->def || (player_IsLocal(rider) && WacState.seatbelt != 0))) return;
    if (!seat_ChooseAndEnter(rider) && vehicle) seat_SendLeaveRequest(rider, vehicle);
}

void seat_UseGun(int index, DCB& rider) {
    if (!rider.controlled || !HasHandsFree(rider)) return;
    const SeatPlaces list = seat_GunSeatList(*rider.controlled);
    if (index < 0 || index >= list.count) return;

    const auto [carrier, entry] = list.places[index];
    DCB* occupant = dcb_FromHandle(carrier->seat_riders[entry]);
    if (occupant && (!rider.flags.Has(DcbFlag::kPlayer) || occupant->flags.Has(DcbFlag::kPlayer))) return;
    const uint8_t point = carrier->def->seat_points[entry];
    if (seat_KindOfPoint(*carrier, point) != SeatKind::kOnFoot) seat_Enter(point, *carrier, rider);
}

void seat_SendLeaveRequest(DCB& rider, DCB* vehicle) {
    if (player_IsLocal(rider))
        net_SendToHost(ClientLeaveSeat{.rider = dcb_GetHandle(&rider), .carrier = dcb_GetHandle(vehicle)});
}

std::optional<SeatRequest> seat_ReadRequest(ByteSpan body) {
    if (body.size() < kSeatRequestBytes) return std::nullopt;
    ByteReader in(body);
    return SeatRequest{in.U16(), in.U16(), in.U8()};
}

bool seat_EnterRequest(const SeatRequest& request) {
    DCB* rider = AsPerson(dcb_FromHandle(request.rider));
    DCB* carrier = AsVehicle(dcb_FromHandle(request.carrier));
    if (!rider || !carrier || !rider->def || !carrier->def) return false;
    if (rider->flags.Has(DcbFlag::kDead) || carrier->flags.Has(DcbFlag::kDead)) return false;
    if (NetGame.is_host && (!HasHandsFree(*rider) || seat_HasEnemyRider(*carrier, *rider))) return false;

    const SeatKind kind = seat_KindOfPoint(*carrier, request.point);
    const auto& points = carrier->def->seat_points;
    const int entry = static_cast<int>(std::ranges::find(points, request.point) - points.begin());
    if (kind == SeatKind::kOnFoot || entry == kSeatCount) return false;
    if (!WouldTake(*carrier, kind, *rider) || !ClearSeat(*carrier, entry, *rider)) return false;

    if (rider->controlled) seat_Leave(rider->controlled, *rider);
    const bool seated = kind == SeatKind::kGunner
                            ? objwpn_SetOccupant(*carrier, *rider, request.point, !NetGame.is_host)
                            : aiveh_EnterSeat(*rider, *carrier, request.point, kind);
    if (!seated) return false;
    StandUp(*rider);
    if (const Tip tip = TipFor(*carrier, kind); player_IsLocal(*rider) && tip != Tip::kNone) hud_ShowTip(tip);
    return true;
}

bool seat_SwitchRequest(DCB& rider, int point, DCB* vehicle) {
    if (point == 0 || !vehicle) {
        if (!rider.controlled) return false;
        seat_Leave(rider.controlled, rider);
        return true;
    }
    const SeatKind kind = seat_KindOfPoint(*vehicle, point);
    const bool is_in_charge = kind == SeatKind::kPassenger || kind == SeatKind::kOnFoot || vehicle->holder == &rider;
    if (rider.seat == point && rider.controlled == vehicle && is_in_charge) return false;
    seat_EnterRequest({dcb_GetHandle(&rider), dcb_GetHandle(vehicle), static_cast<uint8_t>(point)});
    return true;
}

void seat_Leave(DCB* vehicle, DCB& rider) {
    if (!rider.controlled) return;
    StandUp(rider);
    TakeUpOwnWeapon(rider);
    if (player_IsLocal(rider)) hud_FadeTip();

    // The vehicle may be any object that a message names, and a charge's holder is no rider of it.
    if (vehicle) std::ranges::replace(vehicle->seat_riders, dcb_GetHandle(&rider), kNoHandle);
    Vacate(rider.controlled, rider);

    rider.flags.Clear(DcbFlag::kOnGuard);
    rider.controlled = nullptr;
    rider.seat = 0;
    rider.ride_state = SeatKind::kOnFoot;
}

void seat_LeaveIfHost(DCB& rider) {
    if (NetGame.is_host) seat_Leave(rider.controlled, rider);
}
