#include "code/seats/seats.h"

#include "code/weapons/weapondef.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "tests/code/yard.h"

namespace {

class Seats : public Yard {
protected:
    bool Ask(DCB& rider, DCB& carrier, uint8_t point) {
        return seat_EnterRequest({dcb_GetHandle(&rider), dcb_GetHandle(&carrier), point});
    }

    const Lorry lorry_ = PlaceLorry(At(0, 0, 0));
    VehicleDcb &vehicle_ = lorry_.vehicle, &gun_ = lorry_.gun;
};

TEST_F(Seats, FillUpFromTheDriversOverTheGunToThePassengers) {
    for (const SeatKind expected : {SeatKind::kDriver, SeatKind::kGunner, SeatKind::kPassenger, SeatKind::kPassenger}) {
        PersonDcb& soldier = PlaceSoldier(0, 3);
        const std::optional<Seat> seat = seat_FindFree(&soldier, vehicle_);
        ASSERT_TRUE(seat);
        seat_Enter(seat->point, *seat->carrier, soldier);
        EXPECT_EQ(soldier.ride_state, expected);
        EXPECT_TRUE(seat_CanEnter(vehicle_, &soldier));
    }
    EXPECT_FALSE(seat_CanEnter(vehicle_, &PlaceSoldier(0, 3)));

    const SeatPlaces list = seat_GunSeatList(gun_);
    ASSERT_EQ(list.count, 4);
    EXPECT_TRUE(list.places[0].entry == kControlSeat && list.places[1].carrier == &gun_ && list.places[3].entry == 1);
}

TEST_F(Seats, OrdersAndMotionKeepASoldierOut) {
    PersonDcb& soldier = PlaceSoldier(0, 3);
    soldier.placement_rec->order = 123;
    EXPECT_EQ(seat_FindFree(&soldier, vehicle_)->kind, SeatKind::kPassenger);

    vehicle_.loc.pos.x += 17;
    EXPECT_TRUE(seat_CanEnter(vehicle_, &soldier));
    vehicle_.start_loc.pos.y += 9 * kFixOne;
    EXPECT_FALSE(seat_CanEnter(vehicle_, &soldier));
    --vehicle_.loc.pos.x;
    EXPECT_TRUE(seat_CanEnter(vehicle_, nullptr));
}

TEST_F(Seats, TheHostRefusesWhatAClientObeys) {
    PersonDcb &first = PlaceSoldier(0, 3), &second = PlaceSoldier(1, 3), &enemy = PlaceSoldier(2, 3, 1);
    ASSERT_TRUE(Ask(first, gun_, kUseGunPoint));
    ASSERT_TRUE(Ask(second, vehicle_, 1));
    second.loc.yaw = math_Degrees(77);
    seat_Enter(kUseGunPoint, gun_, second);
    EXPECT_EQ(std::pair(second.seat, second.loc.yaw), std::pair(uint8_t{1}, math_Degrees(77)));
    EXPECT_FALSE(Ask(second, vehicle_, 4));  // the mount is no seat
    EXPECT_FALSE(Ask(enemy, vehicle_, 2));
    EXPECT_EQ(second.seat, 1);

    NetGame = {.networked = true, .is_host = false};
    EXPECT_TRUE(seat_SwitchRequest(second, kUseGunPoint, &gun_));
    EXPECT_FALSE(seat_SwitchRequest(second, kUseGunPoint, &gun_));
    EXPECT_TRUE(gun_.holder == &second && !first.controlled);
    EXPECT_THAT(vehicle_.seat_riders, testing::Each(kNoHandle));
    EXPECT_TRUE(seat_SwitchRequest(second, 0, nullptr));
    EXPECT_EQ(gun_.holder, nullptr);
}

TEST_F(Seats, APlayerTakesTheOneThatHeLooksAtWithinFourMetres) {
    DCB& post = Place("Gun Post", At(50, 0, 0));
    PersonDcb& player = PlacePlayer(47, 0);
    const FixVec3 seat = seat_MountMatrix(post, kUseGunPoint) + FixVec3{0, 0, 0x3000};
    const auto finds = [&](int32_t distance, int degrees_aside) {
        player.loc = {seat - player.view_offset - FixVec3{distance, 0, 0}, math_Degrees(degrees_aside)};
        return seat_ChooseByView(player).has_value();
    };
    EXPECT_TRUE(finds(4 * kFixOne, 0));
    EXPECT_FALSE(finds(4 * kFixOne + 1, 0));
    EXPECT_TRUE(finds(kFixOne, 89));
    EXPECT_FALSE(finds(kFixOne, 91));
    post.flags.Set(DcbFlag::kHidden);
    EXPECT_FALSE(finds(kFixOne, 0));
    EXPECT_TRUE(seat_FindFree(&player, post)) << "a mission may man what it hides";
    post.flags.Clear(DcbFlag::kHidden);

    player.controlled = &vehicle_;
    EXPECT_TRUE(finds(kFixOne, 4));
    EXPECT_FALSE(finds(kFixOne, 6));
    player.controlled = nullptr;
    PlaceBlock(At(48, 0, 0), {0.1f, 2, 3});
    EXPECT_FALSE(finds(2 * kFixOne, 0));
}

}  // namespace
