// The player at the controls, on the island.
#include <gmock/gmock.h>

#include "ai/ai_record.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "core/math/geometry.h"
#include "server/settings.h"
#include "tests/support/mission_text.h"
#include "tests/support/proving_ground.h"
#include "tests/support/scripted_player.h"
#include "tools/island/island.h"

namespace {

constexpr int kFirstPersonKey = kKeyF1 + 1, kChaseKey = kKeyF4;

class Trip {
public:
    // The vehicle has the key 20.
    Trip(std::string name, const std::string& mission) : name_(std::move(name)) {
        PutMission(player.Folder(), "trip", mission + "\nterrain isle1\nweapon WPN_CARBINE");
        started_ = player.StartMission("trip.bms");
    }

    static VehicleDcb& Vehicle() { return *AsVehicle(dcb_FindByKey(20)); }

    bool Board() {
        if (!started_) return false;
        player.Wait(Seconds(1));
        player.AimAt(seat_MountMatrix(Vehicle(), Vehicle().def->seat_points[kControlSeat]));
        player.Picture(name_ + "_parked");
        player.Press('G');
        if (!player.WaitUntil([&] { return player.Soldier().controlled; }, Seconds(2), 4)) return false;
        player.Press(kChaseKey);
        return TakeSeat('1') == &Vehicle() && Vehicle().holder == &player.Soldier();
    }

    // Answers what he then sits in.
    DCB* TakeSeat(char digit) {
        player.Press(digit, kKeyCtrl);
        player.Wait(Seconds(0.5));
        return player.Soldier().controlled;
    }

    // It goes where he looks. False when he has not come past every point.
    bool Steer(std::initializer_list<FixVec3> course) {
        player.Hold('W');
        const bool arrived = std::ranges::all_of(course, [&](FixVec3 point) { return HeadFor(point); });
        player.Picture(name_ + "_under_way");
        player.Release('W');
        return arrived && player.WaitUntil([] { return KmPerHour(Vehicle()) < 1; }, Seconds(25), 30);
    }

    // With the gun in the second seat, at what has the key 30.
    bool ShootFromGun() {
        DCB* gun = TakeSeat('2');
        if (!gun || gun->parent != &Vehicle()) return false;
        player.Press(kFirstPersonKey);
        const DCB& target = *dcb_FindByKey(30);
        for (int shot = 0; shot < 4 && target.hit_points == target.def->hit_points; ++shot) {
            player.Wait(Seconds(1.5));  // the last shot has rocked the hull
            // A gun leans with its vehicle, so he goes by where the barrel points.
            const Placement barrel = objwpn_GetMountMatrix(nullptr, *gun, nullptr).loc, view = player.Soldier().loc;
            const FixVec3 way = target.loc.pos + Metres(0, 0, 1) - barrel.pos;
            player.Face(view.yaw + math_Bearing(way) - barrel.yaw, view.pitch + math_Elevation(way) - barrel.pitch);
            player.Wait(Seconds(1.5));
            player.Hold(Button::kLeft);
            player.Wait(Seconds(0.5));
            player.Picture(name_ + "_firing");
            player.Release(Button::kLeft);
        }
        player.Wait(Seconds(4));  // until his hands are free
        return target.hit_points < target.def->hit_points;
    }

    void GetOutAndWalkAway() {
        EXPECT_EQ(Vehicle().hit_points, Vehicle().def->hit_points);
        for (int tries = 0; tries < 4 && player.Soldier().controlled; ++tries) {
            player.Face(Vehicle().loc.yaw + math_Degrees(-60 * tries),
                        math_Degrees(20));  // a seat in view, he would take
            player.Press('G');
            player.Wait(Seconds(0.5));
        }
        ASSERT_FALSE(player.Soldier().controlled);
        const FixVec3 at = player.Soldier().loc.pos;
        EXPECT_LT(math_FlatLength(at - Vehicle().loc.pos), 3 * kFixOne) << "he was thrown clear of it";
        EXPECT_TRUE(
            player.WalkTo(at + math_AlongYaw(math_Bearing(at - Vehicle().loc.pos), 8 * kFixOne), 1.5, Seconds(15)));
        EXPECT_EQ(player.Soldier().hit_points, player.Soldier().def->hit_points);
    }

    ScriptedPlayer player{{.ticks_per_frame = 30}};

private:
    bool HeadFor(FixVec3 point) {
        for (int look = 0; look < 200; ++look) {
            if (math_FlatLength(point - Vehicle().loc.pos) < 18 * kFixOne) return true;
            player.Face(math_Bearing(point - Vehicle().loc.pos));
            player.Wait(12);
        }
        return false;
    }

    std::string name_;
    bool started_ = false;
};

// Down the road from the farm, and along the coast.
void DriveTheRoad(const std::string& name, const std::string& item, bool armed = false) {
    Trip trip(name, "start 293.3 -541 heading 90\nplace \"" + item + "\" 296 -540 heading 165 key 20\n" +
                        (armed ? "place \"Gun Truck\" 470 -752 side 2 key 30\n" : ""));
    ASSERT_TRUE(trip.Board());
    ASSERT_TRUE(trip.Steer({Metres(316, -610), Metres(356, -684), Metres(420, -732)}));
    if (armed) {
        EXPECT_TRUE(trip.ShootFromGun());
    } else if (Trip::Vehicle().def->seat_points[0] != 0) {
        trip.TakeSeat('2');
        EXPECT_EQ(trip.player.Soldier().ride_state, SeatKind::kPassenger);
    }
    trip.GetOutAndWalkAway();
}

// Somebody who has never played: he looks at the way ahead three times a second, and knows only the keys.
class Newcomer {
public:
    explicit Newcomer(ScriptedPlayer& player) : player_(player) {}

    void SteerTowards(FixVec3 point) {
        const VehicleDcb& vehicle = Trip::Vehicle();
        const int32_t error = math_Bearing(point - vehicle.loc.pos) - vehicle.loc.yaw;
        const int turn = error > math_Degrees(5) ? 'A' : error < -math_Degrees(5) ? 'D' : 0;
        HoldOnly(math_Abs(error) < math_Degrees(15) ? 'W' : 0, turn);
    }

    void HoldOnly(int key, int another = 0) {
        for (const int held : {held_[0], held_[1]}) {
            if (held != 0 && held != key && held != another) player_.Release(held);
        }
        for (const int wanted : {key, another}) {
            if (wanted != 0 && wanted != held_[0] && wanted != held_[1]) player_.Hold(wanted);
        }
        held_ = {key, another};
        player_.Wait(Seconds(0.33));
    }

private:
    ScriptedPlayer& player_;
    std::array<int, 2> held_ = {};
};

}  // namespace

PLAY(Driving, ANewcomerKeepsTheCarOnTheRoad) {
    constexpr double kLookAhead = 20;
    Trip trip("first_drive", "start 293.3 -541 heading 90\nplace \"Scout Car\" 296 -540 heading 165 key 20");
    ASSERT_TRUE(trip.Board());
    Road road = ShapeIsland().road;
    std::erase_if(road, [](Place place) { return place.row < 540; });  // it begins behind him
    Newcomer newcomer(trip.player);
    double furthest_off = 0, top_speed = 0;
    size_t next = 0;
    for (int looks = 0; looks < 300 && next + 1 < road.size(); ++looks) {
        const FixVec3 at = Trip::Vehicle().loc.pos;
        const Place here = {static_cast<float>(InMetres(at.x)), static_cast<float>(-InMetres(at.y))};
        while (next + 1 < road.size() && Distance(road[next], here) < kLookAhead) ++next;
        double off = kLookAhead;
        for (size_t i = next > 12 ? next - 12 : 0; i < next; ++i)
            off = std::min<double>(off, FootOnStretch(road, i, here).distance);
        furthest_off = std::max(furthest_off, off);
        top_speed = std::max(top_speed, KmPerHour(Trip::Vehicle()));
        newcomer.SteerTowards(Metres(road[next].column, -road[next].row));
    }
    EXPECT_EQ(next + 1, road.size());
    EXPECT_LT(furthest_off, kRoadHalfWidth + 1.5);  // two wheels on the grass
    EXPECT_GT(top_speed, 90);
    EXPECT_EQ(Trip::Vehicle().hit_points, Trip::Vehicle().def->hit_points);
}

PLAY(Driving, ANewcomerLandsTheHelicopter) {
    Trip trip("first_flight", "start 293.3 -541 heading 90\nplace \"Light Helicopter\" 296 -540 heading 165 key 20");
    ASSERT_TRUE(trip.Board());
    const VehicleDcb& helicopter = Trip::Vehicle();
    const FixVec3 meadow = Metres(250, -600);
    Newcomer newcomer(trip.player);
    int looks = 0;
    const auto patience = [&] { return ++looks < 200; };
    while (patience() && HeightAboveGround(helicopter) < 20) newcomer.HoldOnly('E');
    while (patience() && math_FlatLength(meadow - helicopter.loc.pos) > 35 * kFixOne) newcomer.SteerTowards(meadow);
    while (patience() && helicopter.flags.Has(DcbFlag::kAirborne)) newcomer.HoldOnly('Q');
    newcomer.HoldOnly(0);
    EXPECT_FALSE(helicopter.flags.Has(DcbFlag::kAirborne));
    EXPECT_LT(math_FlatLength(meadow - helicopter.loc.pos), 30 * kFixOne);
    EXPECT_EQ(helicopter.hit_points, helicopter.def->hit_points);
}

PLAY(Driving, TheCar) { DriveTheRoad("car", "Scout Car"); }
PLAY(Driving, TheTruck) { DriveTheRoad("truck", "Gun Truck", true); }
PLAY(Driving, TheTank) { DriveTheRoad("tank", "Tank", true); }
PLAY(Driving, TheMotorbike) { DriveTheRoad("bike", "Motorbike"); }
PLAY(Driving, TheAmphibian) { DriveTheRoad("atv", "Amphibian"); }

PLAY(Driving, TheBoat) {
    Trip trip("boat", R"(
        start 850 -624 z 9.6 heading 90
        place "Patrol Boat" 852 -624 z 8 heading 90 key 20
        place "Patrol Boat" 930 -790 z 8 side 2 key 30)");
    ASSERT_TRUE(trip.Board());
    ASSERT_TRUE(trip.Steer({Metres(930, -624), Metres(960, -700), Metres(940, -750)}));
    EXPECT_TRUE(trip.ShootFromGun());
    EXPECT_EQ(trip.TakeSeat('3'), &Trip::Vehicle());
    trip.GetOutAndWalkAway();
}

PLAY(Driving, TheHelicopter) {
    Trip trip("helicopter", "start 293.3 -541 heading 90\nplace \"Light Helicopter\" 296 -540 heading 165 key 20");
    ScriptedPlayer& player = trip.player;
    ASSERT_TRUE(trip.Board());
    const DCB& helicopter = Trip::Vehicle();
    player.Hold('E');
    ASSERT_TRUE(player.WaitUntil([&] { return HeightAboveGround(helicopter) > 25; }, Seconds(30), 15));
    player.Release('E');
    player.Press('X');  // at half speed
    ASSERT_TRUE(trip.Steer({Metres(316, -610), Metres(340, -660)}));
    player.Hold('Q');
    ASSERT_TRUE(player.WaitUntil([&] { return !helicopter.flags.Has(DcbFlag::kAirborne); }, Seconds(20), 15));
    player.Wait(Seconds(1));
    player.Release('Q');
    EXPECT_EQ(trip.TakeSeat('2'), &helicopter);
    trip.GetOutAndWalkAway();
}

PLAY(Driving, ThePilotFiresHisRockets) {
    Trip trip("rockets", R"(
        start 293.3 -541 heading 90
        place "Light Helicopter" 296 -540 heading 165 key 20
        place "Gun Truck" 316 -640 side 2 key 30)");
    ScriptedPlayer& player = trip.player;
    ASSERT_TRUE(trip.Board());
    const VehicleDcb& helicopter = Trip::Vehicle();
    const DCB& target = *dcb_FindByKey(30);
    player.Hold('E');
    ASSERT_TRUE(player.WaitUntil([&] { return HeightAboveGround(helicopter) > 15; }, Seconds(30), 15));
    player.Release('E');
    player.Press(kFirstPersonKey);
    for (int tries = 0; tries < 6 && target.hit_points == target.def->hit_points; ++tries) {
        player.AimAt(target.loc.pos);
        player.Wait(Seconds(2));
        player.Hold(Button::kLeft);
        player.Wait(Seconds(0.6));
        player.Picture("rockets_away");
        player.Release(Button::kLeft);
        player.Wait(Seconds(1.5));
    }
    EXPECT_LT(target.hit_points, target.def->hit_points);
    EXPECT_LT(helicopter.veh_slot.clip_rounds, 14);
}

PLAY(Driving, EveryWreckOnLandBurns) {
    ScriptedPlayer player({.ticks_per_frame = 30});
    PutMission(player.Folder(), "yard", R"(
        terrain isle1
        start 280 -612 heading 0
        place "Motorbike" 274 -592 heading 90 group yard key 20
        place "Scout Car" 281 -590 heading 90 group yard key 21
        place "Amphibian" 289 -591 heading 120 group yard key 22
        place "Galesworn Tank" 268 -580 heading 120 group yard key 23
        place "Ore Train" 282 -575 heading 100 group yard key 24
        place "Strike Plane" 298 -578 above 1.5 heading 220 group yard key 25
        place "Gunship" 258 -565 above 1.3 heading 120 group yard key 26
        when always after 2 do destroy yard)");
    ASSERT_TRUE(player.StartMission("yard.bms"));
    ServerSettings.unlimited_vehicles = 1;
    player.Wait(Seconds(1));
    player.Picture("yard");
    player.Wait(Seconds(9));
    player.Picture("wrecks");
    for (int32_t key = 20; key <= 26; ++key) {
        const VehicleDcb* wreck = AsVehicle(dcb_FindByKey(key));
        EXPECT_TRUE(wreck && wreck->flags.Has(DcbFlag::kHusk) && wreck->other_fx[0]) << key;
    }
}
