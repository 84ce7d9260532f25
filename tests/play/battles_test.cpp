// The house fight and the two great missions, each played from its first step to its win. Guards and raiders fight
// without the player too, so he does here what an able one does: he moves on, shoots whom he sees, and looks after his
// skin.
#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "mission/object_tests.h"
#include "session/session.h"
#include "tests/support/relay_station.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

constexpr int kBurst = 12, kPause = 14;  // ticks

bool IsWon() { return MissionRun.result == MissionResult::kWon; }
bool IsDown(int key) { return dcb_FindByKey(key)->flags.Has(DcbFlag::kDead); }

class Fighter : public ScriptedPlayer {
public:
    Fighter() : ScriptedPlayer({.ticks_per_frame = 30}) {}

    bool Lives() const { return IsInMission() && !Soldier().flags.Has(DcbFlag::kDead); }

    // Shoots the nearest enemy in sight, over and over. True as soon as the condition holds.
    bool FightUntil(const std::function<bool()>& done, double most_seconds, int within_metres) {
        for (const uint32_t end = gameTick + Seconds(most_seconds); Lives() && !done() && gameTick < end;) {
            PersonDcb* enemy = NearestInSight(within_metres * kFixOne);
            enemy ? FireAt(*enemy) : Wait(30);
        }
        return done();
    }
    void Fight(double seconds, int within_metres) {
        FightUntil([] { return false; }, seconds, within_metres);
    }

    // Crouched, as behind a crate or a wall.
    bool FightFrom(FixVec3 cover, double seconds, int within_metres) {
        if (!WalkTo(cover, 0.8)) return false;
        Press('X');
        Fight(seconds, within_metres);
        if (Lives()) Press('C');
        return Lives();
    }

    bool Board(int key) {
        const std::optional<Seat> seat = seat_FindFree(nullptr, *dcb_FindByKey(key));
        if (!seat) return false;
        const FixVec3 place = seat_MountMatrix(*seat->carrier, seat->point);
        WalkTo(place, 2.6, Seconds(20));
        AimAt(place);
        Wait(4);
        Press('G');
        return WaitUntil([&] { return Soldier().controlled; }, Seconds(2));
    }

    // A vehicle goes where its driver looks.
    bool DriveTo(FixVec3 point, int most_seconds) {
        const auto way = [&] { return point - Soldier().loc.pos; };
        Hold('W');
        for (int step = 0; step < 4 * most_seconds && Lives() && math_FlatLength(way()) > 12 * kFixOne; ++step) {
            Face(math_Bearing(way()));
            Wait(16);
        }
        Release('W');
        return math_FlatLength(way()) <= 12 * kFixOne;
    }

    void LayCharge(FixVec3 beside, FixVec3 at) {
        WalkTo(beside, 1, Seconds(30));
        Press('7');
        Wait(Seconds(2));
        AimAt(at);
        Click();
        Wait(Seconds(2));
    }

private:
    PersonDcb* NearestInSight(int32_t within) {
        PersonDcb* nearest = nullptr;
        for (PersonDcb& person : dcb_People()) {
            if (person.team != 2 || person.hit_points <= 0 || person.flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden}))
                continue;
            const int32_t distance = math_Distance(person.loc.pos, Soldier().loc.pos);
            if (distance >= within || !mission_HasLineTo(Soldier(), person, within)) continue;
            within = distance;
            nearest = &person;
        }
        return nearest;
    }

    void FireAt(const PersonDcb& enemy) {
        AimAt(enemy.loc.pos + math_Scale(enemy.view_offset, kFixOne / 2));
        Hold(Button::kLeft);
        Wait(kBurst);
        Release(Button::kLeft);
        Wait(kPause);
        const InvSlot* held = player_HeldSlot();
        if (!held || inv_LoadedRounds(*held, Soldier()) != 0) return;
        Press('R');
        Wait(Seconds(3));
    }
};

// The least distance between two neighbours of a column, in metres.
struct Spacing {
    std::vector<int> column;
    double least = 1000;

    void Measure() {
        for (size_t i = 0; i + 1 < column.size(); ++i) {
            const FixVec3 gap = dcb_FindByKey(column[i])->loc.pos - dcb_FindByKey(column[i + 1])->loc.pos;
            least = std::min(least, math_FlatLength(gap) / 65536.0);
        }
    }
};

}  // namespace

PLAY(Battles, TheStationIsClearedDownToItsCellar) {
    const FixVec3 kFirstAid = Metres(218, -573.5);
    Fighter player;
    ASSERT_TRUE(player.StartMission("m3_relay.bms"));
    ASSERT_TRUE(player.FightFrom(Metres(226, -608.6), 12, 60));
    ASSERT_TRUE(player.WalkTo(Metres(222, -609), 1) && player.FightFrom(Metres(219.4, -581.5), 15, 60));
    ASSERT_TRUE(player.WalkTo(Metres(222, -582), 0.8) && player.WalkTo(Metres(222, -573), 1));
    ASSERT_TRUE(player.WalkTo(kFirstAid, 0.6));
    player.Fight(8, 30);
    ASSERT_TRUE(player.WalkTo(Metres(224, -569), 1));
    for (const auto& [x, y] : kWayToTheCellar) {
        if (IsWon()) break;
        player.WalkTo(Metres(x, y), 0.4, Seconds(8));
        player.Fight(2, 20);
        player.Picture("station_" + std::to_string(static_cast<int>(-10 * y)));
    }
    EXPECT_TRUE(player.WaitUntil(IsWon, Seconds(5)));
}

// The numbers are the keys of data/missions/m6_harbour.mission.
PLAY(Battles, TheHarbourIsRaidedByNight) {
    enum { kMast = 1, kShed, kBoat, kWren = 70 };
    Fighter player;
    ASSERT_TRUE(player.StartMission("m6_harbour.bms"));
    ASSERT_TRUE(player.FightFrom(Metres(818, -735), 10, 60));
    ASSERT_TRUE(player.FightFrom(Metres(812, -700), 15, 70));
    player.Picture("raid_quay");
    ASSERT_TRUE(player.FightFrom(Metres(790, -676), 30, 60));
    player.Picture("raid_helicopter");
    ASSERT_TRUE(player.FightFrom(Metres(772, -660), 25, 60));
    ASSERT_TRUE(player.WalkTo(Metres(757, -670), 2) && player.WalkTo(Metres(754.5, -664), 2));
    player.Wait(Seconds(2));
    player.Picture("raid_wren");
    ASSERT_TRUE(player.WalkTo(Metres(754, -650), 2) && player.WalkTo(Metres(768, -634), 2));
    player.Fight(15, 60);

    player.LayCharge(Metres(761.5, -645), Metres(759, -643, 11));
    player.Fight(5, 40);
    player.LayCharge(Metres(764, -616), Metres(766, -616, 11));
    player.Press('3');
    player.Fight(10, 60);
    ASSERT_TRUE(player.WalkTo(Metres(763, -600), 2) && player.WalkTo(Metres(796, -594), 2));
    player.Press('8');
    player.Wait(Seconds(2));
    player.AimAt(Metres(768, -616, 12));
    player.Click();
    player.Wait(Seconds(0.5));
    player.Picture("raid_blast");
    EXPECT_TRUE(player.WaitUntil([] { return IsDown(kMast) && IsDown(kShed); }, Seconds(3)));

    player.Wait(Seconds(4));
    ASSERT_TRUE(player.Board(kBoat));
    EXPECT_TRUE(
        player.WaitUntil([] { return mission_IsOn(*dcb_FindByKey(kWren), *dcb_FindByKey(kBoat)); }, Seconds(4)));
    player.DriveTo(Metres(870, -626), 20);
    player.Picture("raid_at_sea");
    player.DriveTo(Metres(960, -626), 20);
    EXPECT_TRUE(player.WaitUntil(IsWon, Seconds(5)));
}

// The numbers are the keys of data/missions/m4_oreroad.mission.
PLAY(Battles, TheOreTrainIsBroughtToTheShip) {
    enum { kLead = 20, kTruck, kTrain, kTank };
    Fighter player;
    Spacing spacing = {{kLead, kTruck, kTrain, kTank}};
    ASSERT_TRUE(player.StartMission("m4_oreroad.bms"));
    const auto ride = [&] {
        if (!player.Board(kTruck)) return false;
        player.Press('2', kKeyCtrl);
        player.WaitUntil([] { return player_HeldSlot()->weapon == wpn_FindByName("WPN_TRUCK_MG"); }, 60);
        return player.FightUntil(
            [&] {
                spacing.Measure();
                return IsWon();
            },
            420, 150);
    };
    // Now and then he falls at the bend, and begins again as anybody would. Twice in a row, and it is too hard.
    EXPECT_TRUE(ride() || (player.LeaveSummary() && player.StartMission("m4_oreroad.bms") && ride()));
    EXPECT_GT(spacing.least, 8) << "one vehicle of the column stood on another's heels";
}
