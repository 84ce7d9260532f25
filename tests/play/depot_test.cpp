// "The Depot": the things of the world, as a player meets them. The numbers are the keys of
// data/missions/m2_depot.mission.
#include "code/ammo/ammo_counts.h"
#include "code/classes/anim_states.h"
#include "code/classes/palm.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "session/session.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

enum Key { kGate = 1, kFirstAid, kAmmunition, kRifleCase, kLift, kDispatches, kMinefield, kTruck };
enum Range {
    kGun = 10,
    kTargets,
    kBarrel,
    kNextBarrel,
    kPalm,
    kOtherPalm,
    kOak,
    kShed,
    kHut = 20,
    kTower,
    kCraneBase,
    kCraneTop
};

VehicleDcb& Thing(int key) {
    VehicleDcb* thing = AsVehicle(dcb_FindByKey(key));
    if (!thing) throw std::runtime_error("the depot has no object " + std::to_string(key));
    return *thing;
}

bool IsDown(int key) { return Thing(key).flags.Has(DcbFlag::kDead); }
double Height(const DCB& object) { return object.loc.pos.z / 65536.0 - 10; }

class Visitor : public ScriptedPlayer {
public:
    bool EnterYard() { return StartMission("m2_depot.bms") && WalkTo(Metres(250, -622), 0.5, Seconds(15)); }
    bool WalkOnto(int key) { return WalkTo(Thing(key).loc.pos, 0.4, Seconds(15)); }
    bool Holds(const char* weapon) const {
        return Soldier().cur_slot && Soldier().cur_slot->weapon == wpn_FindByName(weapon);
    }

    bool ManGun() {
        if (!WalkTo(Metres(250, -612), 0.3) || !AimAt(Thing(kGun).loc.pos + Metres(0, 0, 1))) return false;
        Press('G');
        return WaitUntil([&] { return Holds("WPN_POST_MG") && Soldier().cur_slot->IsAtRest(); }, Seconds(4));
    }

    // In bursts, which keep a gun cool.
    bool FireAt(FixVec3 point, const std::function<bool()>& is_done) {
        for (int burst = 0; burst < 20 && !is_done(); ++burst) {
            AimAt(point);
            Hold(Button::kLeft);
            WaitUntil(is_done, 16);
            Release(Button::kLeft);
            WaitUntil(is_done, 40);
        }
        return is_done();
    }

    // A vehicle goes where its driver looks.
    bool DriveTruckTo(FixVec3 place) {
        const FixVec3 wheel = seat_MountMatrix(Thing(kTruck), Thing(kTruck).def->seat_points[kControlSeat]);
        WalkTo(wheel, 2.6, Seconds(15));
        Look(wheel, "truck");
        Press('G');
        if (!WaitUntil([&] { return Soldier().controlled; }, Seconds(2))) return false;
        Press('1', kKeyCtrl);
        Wait(Seconds(0.5));
        Face(math_Bearing(place - Soldier().loc.pos));
        Hold('W');
        const bool arrived =
            WaitUntil([&] { return math_FlatLength(place - Thing(kTruck).loc.pos) < 3 * kFixOne; }, Seconds(8));
        Release('W');
        return arrived;
    }

    void Look(FixVec3 at, const std::string& picture) {
        AimAt(at);
        Wait(8);
        Picture(picture);
    }
};

}  // namespace

PLAY(Depot, TheGateOpensWhenHeWalksIntoIt) {
    Visitor player;
    ASSERT_TRUE(player.StartMission("m2_depot.bms"));
    ASSERT_TRUE(player.WalkTo(Metres(250, -631), 0.3));
    const AnimState& door = *animstate_OfDoor(Thing(kGate), 0);
    player.Look(Metres(250, -626, 11.5), "gate_shut");
    EXPECT_EQ(door.state, PartState::kClosed);

    EXPECT_TRUE(player.WalkTo(Metres(250, -620), 0.5, Seconds(10)));
    player.Wait(Seconds(1));
    player.Look(Metres(250, -626, 11.5), "gate_open");
    EXPECT_EQ(door.state, PartState::kOpen);
    EXPECT_FALSE(player.WalkTo(Metres(256, -634), 0.5, Seconds(3))) << "he has walked through the wall";
}

PLAY(Depot, TheLiftTakesHimUpToTheDispatches) {
    Visitor player;
    ASSERT_TRUE(player.EnterYard() && player.WalkTo(Metres(254, -618), 0.3));
    player.Look(Metres(262, -618, 14), "lift_below");
    ASSERT_TRUE(player.WalkOnto(kLift));
    player.Wait(Seconds(3));
    player.Look(Metres(250, -620, 10), "lift_rising");
    EXPECT_TRUE(player.WaitUntil([] { return Height(Thing(kLift)) == 8; }, Seconds(10)));
    EXPECT_NEAR(Height(player.Soldier()), 9.1, 0.2);
    player.Look(Thing(kDispatches).loc.pos, "lift_above");

    ASSERT_TRUE(player.WalkOnto(kDispatches));
    EXPECT_EQ(player.Soldier().carried, &Thing(kDispatches));
    player.Look(Metres(250, -580, 12), "from_the_lookout");
    EXPECT_TRUE(player.WaitUntil([] { return Height(Thing(kLift)) == 0; }, Seconds(10)));
    EXPECT_NEAR(Height(player.Soldier()), 9.1, 0.2);
    player.Picture("carrying");
}

PLAY(Depot, AMineWoundsHimAndTheBoxesMakeUpForIt) {
    Visitor player;
    ASSERT_TRUE(player.EnterYard() && player.WalkTo(Metres(247, -616), 0.3));
    PersonDcb& soldier = player.Soldier();
    const int whole = soldier.hit_points, carbine_class = soldier.cur_slot->weapon->ammo_class;
    const int pouches = inv_GetAmmoCount(soldier, carbine_class);
    player.Look(Metres(243, -621, 10), "boxes");
    ASSERT_TRUE(player.WalkOnto(kFirstAid));
    EXPECT_NE(Thing(kFirstAid).graphic, nullptr) << "he is whole";

    ASSERT_TRUE(player.WalkTo(Metres(245, -616), 0.3) && player.WalkTo(Metres(233, -616), 0.3));
    player.Look(Metres(226, -616, 10), "minefield");
    ASSERT_TRUE(player.WalkTo(Metres(228, -616), 0.4));
    EXPECT_TRUE(player.WaitUntil([&] { return soldier.hit_points < whole; }, Seconds(1)));
    EXPECT_EQ(Thing(kMinefield).hidden_parts, 1u);
    ASSERT_TRUE(player.WalkTo(Metres(233, -616), 0.3));
    player.Look(Metres(226, -616, 10), "minefield_after");

    player.Click();
    player.Wait(Seconds(0.5));
    player.Press('R');
    ASSERT_TRUE(player.WaitUntil([&] { return inv_GetAmmoCount(soldier, carbine_class) < pouches; }, Seconds(6)));
    ASSERT_TRUE(player.WalkTo(Metres(245, -617), 0.5) && player.WalkOnto(kFirstAid) && player.WalkOnto(kAmmunition) &&
                player.WalkOnto(kRifleCase));
    EXPECT_EQ(soldier.hit_points, whole);
    EXPECT_EQ(inv_GetAmmoCount(soldier, carbine_class), pouches);
    const WeaponDef* rifle = wpn_FindByName("WPN_MARKSMAN");
    EXPECT_EQ((*LocalPlayer.slots)[rifle->SlotNumber()].weapon, rifle);

    ASSERT_TRUE(player.WalkTo(Metres(247, -616), 0.3));
    player.Look(Metres(243, -621, 10), "boxes_taken");
    const auto boxes = [] {
        return !!Thing(kFirstAid).graphic + !!Thing(kAmmunition).graphic + !!Thing(kRifleCase).graphic;
    };
    EXPECT_EQ(boxes(), 0);
    player.Wait(Seconds(20));
    EXPECT_EQ(boxes(), 2);
    player.Wait(Seconds(10));
    EXPECT_EQ(boxes(), 3);
    player.Picture("boxes_back");
}

PLAY(Depot, HeFiresTheGunUntilItIsTooHotAndLeavesItWithHisOwnRifle) {
    Visitor player;
    ASSERT_TRUE(player.EnterYard() && player.WalkTo(Metres(252.5, -613), 0.3));
    player.Look(Metres(250, -610, 11), "gun_post");
    ASSERT_TRUE(player.ManGun());
    const InvSlot& gun = Thing(kGun).gun_slot;
    player.Look(Metres(250, -560, 30), "gun_manned");

    player.Hold(Button::kLeft);
    ASSERT_TRUE(player.WaitUntil([&] { return wpn_HeatLevel(gun) > kHottestToFire; }, Seconds(15)));
    player.Wait(8);
    const int left = gun.clip_rounds;
    EXPECT_NEAR(left, 145, 15);
    player.Wait(Seconds(3));
    EXPECT_LT(left - gun.clip_rounds, 15) << "a cool gun fires 26 in that time";
    player.Release(Button::kLeft);
    player.Wait(Seconds(1));
    player.Picture("gun_hot");

    player.Press('G');
    EXPECT_TRUE(player.WaitUntil([&] { return player.Holds("WPN_M4AUTO"); }, Seconds(3)));
    EXPECT_FALSE(player.Soldier().controlled || Thing(kGun).holder);
    EXPECT_TRUE(player.WalkTo(Metres(250, -616), 0.5, Seconds(5)));
    const int loaded = inv_LoadedRounds(*player.Soldier().cur_slot, player.Soldier());
    player.Click();
    player.Wait(20);
    EXPECT_LT(inv_LoadedRounds(*player.Soldier().cur_slot, player.Soldier()), loaded);
    player.Look(Metres(250, -610, 11), "gun_left");
}

PLAY(Depot, HisRifleDropsATargetBreaksAPalmAndSetsTheBarrelsOff) {
    Visitor player;
    ASSERT_TRUE(player.EnterYard() && player.WalkTo(Metres(244, -606), 0.3));
    player.Look(Metres(241, -597, 12), "targets_and_palms");
    const AnimState& plate = *animstate_OfDoor(Thing(kTargets), 1);
    EXPECT_TRUE(player.FireAt(dcb_PartCentre(Thing(kTargets), 2), [&] { return plate.state != PartState::kClosed; }));

    EXPECT_TRUE(player.FireAt(dcb_PartCentre(Thing(kPalm), 0), [] { return Thing(kPalm).break_state == kPalmStump; }));
    player.Look(Metres(241, -597, 12), "palm_falling");
    EXPECT_TRUE(
        player.FireAt(dcb_PartCentre(Thing(kOtherPalm), 2), [] { return Thing(kOtherPalm).break_state == kPalmBare; }));
    player.Wait(Seconds(4));
    player.Look(Metres(241, -597, 12), "target_down_palms_broken");

    ASSERT_TRUE(player.WalkTo(Metres(256, -600), 0.3));
    const VehicleDcb &first = Thing(kBarrel), &next = Thing(kNextBarrel);
    player.Look(first.loc.pos, "barrels");
    const int untouched = next.hit_points;
    EXPECT_TRUE(player.FireAt(dcb_GetCentre(first), [&] { return first.hit_points <= 0; }));
    EXPECT_EQ(next.hit_points, untouched);
    EXPECT_TRUE(player.WaitUntil([] { return !dcb_FindByKey(kBarrel) && !dcb_FindByKey(kNextBarrel); }, Seconds(3)));
    player.Picture("barrels_bursting");
    player.Wait(Seconds(3));
    player.Picture("barrels_gone");
}

PLAY(Depot, TheGunBringsTheDepotDownAndTheTruckOnItsPadAndThePapersWin) {
    Visitor player;
    ASSERT_TRUE(player.EnterYard() && player.ManGun());
    const FixVec3 all = Metres(252, -568, 15);
    player.Look(all, "structures");

    EXPECT_TRUE(player.FireAt(Metres(240, -572, 12.2), [] { return IsDown(kHut); }));
    player.Wait(20);
    player.Picture("hut_falling");

    EXPECT_TRUE(player.FireAt(dcb_PartCentre(Thing(kTower), 1), [] { return IsDown(kTower); }));
    player.Wait(24);
    player.Picture("tower_falling");
    player.Wait(16);
    player.Picture("tower_landing");

    EXPECT_TRUE(player.FireAt(Thing(kCraneBase).loc.pos, [] { return IsDown(kCraneBase); }));
    player.Wait(16);
    player.Picture("crane_falling");
    EXPECT_TRUE(player.WaitUntil([] { return IsDown(kCraneTop); }, Seconds(3)));
    player.Wait(Seconds(2));
    player.Look(all, "structures_down");

    // A wreck there needs no rounds. The truck comes back to its place.
    DCB& truck = Thing(kTruck);
    truck.loc.pos = Metres(284, -632, 10);
    truck.hit_points = 0;
    truck.ai_fn(truck, ThinkEvent::kRoundHit, {});
    EXPECT_TRUE(player.WaitUntil([&] { return truck.hit_points > 0; }, Seconds(30)));
    const auto is_won = [] { return MissionRun.result == MissionResult::kWon; };
    ASSERT_FALSE(is_won());

    player.Press('G');
    ASSERT_TRUE(player.WalkTo(Metres(250, -622), 1) && player.WalkTo(Metres(250, -635), 1));
    EXPECT_TRUE(player.DriveTruckTo(Metres(284, -632)));
    player.Picture("truck_on_the_pad");
    EXPECT_FALSE(player.WaitUntil(is_won, Seconds(10))) << "the papers are still in the lookout";

    player.Press('G');
    ASSERT_TRUE(player.WalkTo(Metres(250, -635), 1, Seconds(15)) && player.WalkTo(Metres(250, -622), 1));
    ASSERT_TRUE(player.WalkOnto(kLift) && player.WaitUntil([] { return Height(Thing(kLift)) == 8; }, Seconds(10)));
    ASSERT_TRUE(player.WalkOnto(kDispatches));
    EXPECT_TRUE(player.WaitUntil(is_won, Seconds(10)));
}
