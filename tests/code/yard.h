// tests/code/yard.h
//
// The battlefield, with what the tests of the world's things need besides: a player, a vehicle with seats and a gun,
// and hits without a round.
#pragma once

#include <gmock/gmock.h>

#include "tests/support/battlefield.h"

class Yard : public testing::Test, public Battlefield {
protected:
    Yard();
    ~Yard() override;

    // The local player, of team 1, with a carbine in his hands. He neither moves nor thinks by himself.
    PersonDcb& PlacePlayer(double x, double y);

    // A lorry that stands still, with two passengers' seats (the points 1 and 2), the driver's (3), and a "Gun Post" on
    // its point 4, 2 m above its origin.
    struct Lorry {
        VehicleDcb& vehicle;
        VehicleDcb& gun;
    };
    Lorry PlaceLorry(FixVec3 position);

    VehicleDcb& PlaceThing(std::string_view item, FixVec3 position, int yaw_degrees = 0) const {
        return *AsVehicle(&Place(item, position, yaw_degrees));
    }

    // As the damage code tells of a round that came along +x.
    static void Hit(DCB& object, int part, int damage);

    static int CountOf(PoolId pool, std::string_view item);

private:
    std::unique_ptr<Inventory> slots_ = std::make_unique<Inventory>();
};

inline constexpr int kUseGunPoint = 1;  // of a "Gun Post"

MATCHER_P2(IsNear, point, metres, "") {
    *result_listener << "which is " << InMetres(math_Distance(arg, point)) << " m away";
    return InMetres(math_Distance(arg, point)) <= metres;
}
