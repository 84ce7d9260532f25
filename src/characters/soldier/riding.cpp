// characters/soldier/riding.cpp
//
// A soldier moves and turns with whatever he stands on, and is held in a seat that he has taken.
#include "characters/model_points.h"
#include "characters/soldier/steps.h"
#include "code/objects/frames.h"
#include "code/seats/gunner.h"
#include "code/seats/seats.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"

namespace {

using enum DcbFlag;

constexpr int kSeatKindLetters = 5;  // "sitex", before the two digits of the posture
constexpr int kMostSeatPosture = 30;
constexpr int32_t kBikeLeaning = 0x4444440;  // 6 degrees
constexpr int32_t kBikeStanding = 200;
constexpr int32_t kSeatedLeanRate = 0x1400000;
constexpr int32_t kSeatedAimRate = 0x2000000;
constexpr int32_t kMostDriverTicks = 240;

// A driver's view steers his vehicle, so that it must not be turned by it as well.
bool SteersByView(const PersonDcb& soldier, const DCB& carrier) {
    return carrier.holder == &soldier && dcb_HasAttrib(carrier, ItemAttrib::kPlayerControl) &&
           !soldier.control_bits.Has(Control::kFreeLook);
}

int32_t ViewTurn(const SoldierTick& tick, const DCB& carrier, int32_t turn) {
    const PersonDcb& soldier = tick.soldier;
    if (tick.of_player && SteersByView(soldier, carrier)) {
        const DCB* outer = carrier.parent;
        return outer ? outer->loc.yaw - outer->prev_loc.yaw : 0;
    }
    if (soldier_IsSeated(soldier) && soldier.controlled->def->attrib2.Has(ItemAttrib2::kIsTurret)) return 0;
    const DCB* enemy = !tick.of_player && soldier.placement_rec ? soldier.placement_rec->lock_target : nullptr;
    return enemy && enemy->parent != &carrier ? 0 : turn;
}

void TurnWithCarrier(const SoldierTick& tick, const DCB& carrier, SpinRates turn) {
    PersonDcb& soldier = tick.soldier;
    for (int32_t* yaw : {&soldier_BodyYaw(soldier), &soldier.heading, &soldier.step_yaw_a, &soldier.step_yaw_b,
                         &soldier.step_target_a, &soldier.step_target_b}) {
        *yaw += turn.yaw;
    }
    const int32_t view_turn = ViewTurn(tick, carrier, turn.yaw);
    soldier.loc.yaw += view_turn;
    soldier.aim_yaw += view_turn;

    // Who looks across the deck feels its rolling as pitching.
    const SinCos across = math_SinCos(soldier.loc.yaw - carrier.loc.yaw);
    const int32_t pitch = math_MulRot(turn.pitch, across.cos) + math_MulRot(turn.roll, across.sin);
    soldier.loc.roll += math_MulRot(turn.roll, across.cos) - math_MulRot(turn.pitch, across.sin);
    soldier_BodyPitch(soldier) += pitch;
    (tick.of_player ? soldier.pitch_follow : soldier.target_pitch) += pitch;
}

int32_t BikeAction(const DCB& bike) {
    if (math_Abs(bike.speed) < kBikeStanding) return kAnimSit24Stop;
    if (bike.speed < 0) return kAnimSit24Back;
    // Leaning to the right he plays "left", on purpose: authors' clips are made for it.
    if (bike.loc.roll > kBikeLeaning) return kAnimSit24Left;
    return bike.loc.roll < -kBikeLeaning ? kAnimSit24Right : kAnimSit24;
}

int32_t SeatAction(const DCB& vehicle, int seat) {
    const std::string_view name = model_PointName(vehicle, seat);
    int posture = 0;
    for (const char digit : name.substr(std::min<size_t>(name.size(), kSeatKindLetters), 2)) {
        if (digit < '0' || digit > '9') break;
        posture = posture * 10 + digit - '0';
    }
    const int32_t action = kAnimSit + (posture <= kMostSeatPosture ? posture : 0);
    return action == kAnimSit24 ? BikeAction(vehicle) : action;
}

bool WasOrderedAboard(const PersonDcb& soldier, const DCB& vehicle) {
    const PlacementRec* record = soldier.placement_rec;
    if (!record || record->order < kFirstObjectOrder || record->order > kOrderFollow) return false;
    return record->order_key == vehicle.ssn || (vehicle.parent && record->order_key == vehicle.parent->ssn);
}

// The vehicle has become a wreck without that seat.
void LoseSeat(const SoldierTick& tick, DCB& vehicle) {
    if (!NetGame.is_host) return;
    if (!tick.of_player && WasOrderedAboard(tick.soldier, vehicle)) soldier_Perish(tick.soldier, vehicle.killer);
    seat_LeaveIfHost(tick.soldier);
}

void Sit(const SoldierTick& tick, DCB& vehicle) {
    PersonDcb& soldier = tick.soldier;
    const std::optional<Placement> seat = model_FindNode(vehicle, soldier.seat);
    if (!seat) return LoseSeat(tick, vehicle);

    soldier.loc.pos = seat->pos;
    soldier_BodyYaw(soldier) = seat->yaw;
    soldier_BodyPitch(soldier) = seat->pitch;
    soldier.loc.roll = seat->roll;
    soldier_SetAction(soldier, SeatAction(vehicle, soldier.seat));
}

void LeaveAirAndWater(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    soldier.flags.Clear({kParachuteOpen, kInVehicleBay, kAirborne, kInWater, kOnLadder, kDiveSplashMade, kInArmoury});
    soldier.vel.z = 0;
    soldier.support_count = 0;  // out of the seat, he may have nothing under him
    if (!tick.of_player) return;
    soldier.flags2.Clear(DcbFlag2::kPitchRecovery);
    soldier.canopy = {};
}

DCB* TeamMateAtTheControls(const PersonDcb& soldier, const DCB* vehicle) {
    DCB* driver = vehicle ? vehicle->holder : nullptr;
    return driver && driver != &soldier && driver->team == soldier.team ? driver : nullptr;
}

}  // namespace

void soldier_MoveWithCarrier(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (!soldier.parent) return;
    const DCB& carrier = *soldier.parent;
    if (tick.of_player && !soldier.controlled &&
        math_Distance(soldier.loc.pos, carrier.loc.pos) > carrier.bound_radius) {
        soldier.parent = nullptr;
        return;
    }

    const Placement &now = carrier.loc, &before = carrier.prev_loc;
    soldier.loc.pos += now.pos - before.pos;
    const SpinRates turn = {now.yaw - before.yaw, now.pitch - before.pitch, now.roll - before.roll};
    if (turn.yaw == 0 && turn.pitch == 0 && turn.roll == 0) return;

    const FixVec3 knees_to_pelvis = {0, 0, tick.motion.h / 2};
    soldier.loc.pos = now.pos + dcb_TurnedWith(carrier, soldier.loc.pos - knees_to_pelvis - now.pos) + knees_to_pelvis;
    TurnWithCarrier(tick, carrier, turn);
}

void soldier_HoldSeat(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    LeaveAirAndWater(tick);
    if (soldier.ride_state == SeatKind::kGunner) {
        objwpn_PlaceGunner(soldier, *soldier.controlled);
        soldier_SetAction(soldier, soldier_GunnerAction(soldier, soldier_GunPose(soldier)));
    } else {
        Sit(tick, *soldier.controlled);
    }

    soldier.parent = soldier.controlled;
    soldier.interior_refs = soldier.controlled ? soldier.controlled->interior_refs : std::array<uint32_t, 4>{};
    soldier.flags.SetIf(soldier.controlled && soldier.controlled->flags.Has(kIndoors), kIndoors);
    soldier_PlantLegs(soldier, soldier_BodyYaw(soldier));

    if (!tick.of_player) {
        math_Ease(soldier.loc.yaw, soldier.aim_yaw, 2, kSeatedAimRate);
        math_Ease(soldier.loc.pitch, soldier.target_pitch, 3);
        trooper_KeepViewNearBody(soldier);
    } else if (soldier.ride_state == SeatKind::kPassenger) {
        player_Lean(soldier, kSeatedLeanRate);
    }
}

void soldier_NoteDriver(PersonDcb& soldier) {
    DCB* driver = TeamMateAtTheControls(soldier, soldier.parent);
    if (!driver && soldier.parent) driver = TeamMateAtTheControls(soldier, soldier.parent->parent);

    if (driver) {
        soldier.holder = driver;
        soldier.holder_ticks = std::min(soldier.holder_ticks + 4, kMostDriverTicks);
    } else {
        soldier.holder_ticks = std::max(soldier.holder_ticks - 1, 0);
        if (soldier.holder_ticks == 0) soldier.holder = nullptr;
    }
}
