// The weapon in the player's hands, played: its sights, changing and dropping it, and the goals that he walks to.
#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "mission/debug_page.h"
#include "picture/optics/optics.h"
#include "picture/video/video.h"
#include "render/context.h"
#include "session/game_flags.h"
#include "session/input/key_actions.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/weapon_choice.h"
#include "weapons/rounds.h"

namespace {

bool Start(ScriptedPlayer& player, const std::string& text) {
    PutMission(player.Folder(), "hands", text + "\nterrain isle1\nhour 10");
    if (!player.StartMission("hands.bms")) return false;
    player.Wait(Seconds(1));
    return true;
}

std::string_view InHand() { return player_HeldWeapon() ? player_HeldWeapon()->name.view() : ""; }

DCB& Enemy(int number) { return *dcb_Pool(PoolId::kPeople).Slot(number); }

// He puts the middle of his screen on the point, wherever the barrel is for that, and fires once.
void FireWithSightsOn(ScriptedPlayer& player, FixVec3 point) {
    const InvSlot& slot = *player_HeldSlot();
    for (int correction = 0; correction < 3; ++correction) {
        const FixVec3 line = point - (player.Soldier().loc.pos + player.Soldier().view_offset);
        player.Face(math_Bearing(line), math_Elevation(line) + slot.zero_range);
    }
    player.Click();
    player.Wait(Seconds(2));
}

}  // namespace

// The island has no range so long: the targets hang over the sea.
PLAY(WeaponInHand, AScopeZeroedTo300MetresHitsThereAndFallsShortAt600) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, R"(
        weapon WPN_MARKSMAN
        place "Galesworn Gunner" 262 -1070 z 18 side 2 blind flying
        place "Galesworn Gunner" 272 -1370 z 24 side 2 blind flying
        start 262 -770 heading 180)"));
    DCB &near = Enemy(0), &far = Enemy(1);
    const int16_t unhurt = far.hit_points;
    const FixVec3 chest = Metres(0, 0, 0.3);
    player.Press('Z');
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    ASSERT_TRUE(render_IsOpticView());
    player.TurnWheel(2);
    player.Press(kKeyApostrophe, kKeyCtrl);
    ASSERT_EQ(std::pair(player_GetZoomLevel(), int{player_HeldSlot()->zero}), std::pair(10, 3));

    FireWithSightsOn(player, near.loc.pos + chest);
    player.Picture("scope_300");
    EXPECT_LT(near.hit_points, unhurt);

    for (int shot = 0; shot < 3; ++shot) FireWithSightsOn(player, far.loc.pos + chest);
    EXPECT_EQ(far.hit_points, unhurt);

    for (int click = 0; click < 3; ++click) player.Press(kKeyApostrophe, kKeyCtrl);
    for (int shot = 0; shot < 6 && far.hit_points == unhurt; ++shot) FireWithSightsOn(player, far.loc.pos + chest);
    EXPECT_LT(far.hit_points, unhurt) << "with the right zero it is within reach";
}

PLAY(WeaponInHand, HeChangesWeaponsDropsOneAndPicksItUpAgain) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, R"(
        weapon WPN_CARBINE
        weapon WPN_PISTOL
        weapon WPN_GRENADE
        start 262 -700)"));
    const auto after = [&](auto step) {
        step();
        player.Wait(Seconds(1.5));
        return InHand();
    };
    EXPECT_EQ(InHand(), "WPN_CARBINE");
    EXPECT_EQ(after([&] { player.Press('2'); }), "WPN_PISTOL");
    EXPECT_EQ(after([&] { player.TurnWheel(1); }), "WPN_CARBINE");
    EXPECT_EQ(after([&] { player.Hold('F'); }), "WPN_GRENADE");
    EXPECT_EQ(after([&] { player.Click(), player.Release('F'); }), "WPN_CARBINE");
    EXPECT_EQ(rounds_CountActive(), 1) << "he has thrown it";

    // The action has no key until the player gives it one.
    const int32_t lying = player_HeldWeapon()->pickup_type_id;
    EXPECT_EQ(after([&] { input_QueueAction({.id = kActionDropWeapon}); }), "WPN_PISTOL");
    EXPECT_EQ(after([&] { player.Press('3'); }), "WPN_PISTOL");
    const DCB* dropped = nullptr;
    for (const DCB& thing : dcb_Objects(PoolId::kVehicles)) dropped = thing.def->type_id == lying ? &thing : dropped;
    ASSERT_TRUE(dropped);
    player.AimAt(dropped->loc.pos);
    player.Picture("dropped");

    player.WalkTo(dropped->loc.pos + Metres(0, 1), 0.3);
    EXPECT_EQ(after([&] { player.Press('3'); }), "WPN_CARBINE");
}

// When this fails, he cannot take back a tilt of his view, or serves the mortar standing.
PLAY(WeaponInHand, HeKneelsAndLooksLevelWheneverTheMortarIsInHisHands) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, R"(
        weapon WPN_CARBINE
        weapon WPN_MORTAR
        place "Scout Car" 266 -700
        start 262 -700)"));
    player.TurnWheel(1);
    player.Wait(10);
    player.Face(0, math_Degrees(20));
    player.Wait(Seconds(1.5));
    ASSERT_EQ(InHand(), "WPN_MORTAR");
    EXPECT_EQ(player.Soldier().loc.pitch, 0);

    for (const bool rides : {true, false}) {
        player.Press('G');
        player.Wait(Seconds(1));
        ASSERT_EQ(player.Soldier().controlled != nullptr, rides);
        EXPECT_EQ(player.Soldier().control_bits.Has(Control::kCrouch), !rides);
    }
}

// When this fails, he faces his enemy with an empty hand, or with a weapon that reloads.
PLAY(WeaponInHand, WhatIsEmptyOrReloadsGivesWayAtOnce) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, R"(
        weapon WPN_CARBINE
        weapon WPN_PISTOL
        weapon WPN_GRENADE 1
        start 262 -700)"));
    player.Press('5');
    player.Wait(Seconds(1.5));
    ASSERT_EQ(InHand(), "WPN_GRENADE");
    player.Click();
    EXPECT_TRUE(player.WaitUntil([] { return InHand() == "WPN_CARBINE"; }, Seconds(3)));
    player.Wait(Seconds(1));

    player.Click();
    player.Wait(20);
    player.Press('R');
    player.Wait(20);
    ASSERT_EQ(player_HeldSlot()->state, WeaponState::kReload);
    player.Press('2');
    player.Wait(Seconds(1.2));
    EXPECT_EQ(InHand(), "WPN_PISTOL");
}

PLAY(WeaponInHand, ItsOwnKeyRightAfterAShotDoesNotHurryTheBolt) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, "weapon WPN_MARKSMAN\nstart 262 -700"));
    const InvSlot& rifle = *player_HeldSlot();
    const int32_t rounds = rifle.clip_rounds;
    for (int tries = 0; tries < 5; ++tries) {
        player.Click();
        player.Press('3');
    }
    EXPECT_EQ(rounds - rifle.clip_rounds, 1) << "a shot a second";
}

PLAY(WeaponInHand, AHeldTriggerEmptiesTheMagazineAndTheReloadBringsTheSightsBack) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, "weapon WPN_CARBINE\nstart 262 -700"));
    const InvSlot& slot = *player_HeldSlot();
    const auto loose = [&] { return inv_GetAmmoCount(player.Soldier(), slot.weapon->ammo_class); };
    const int32_t before = loose();
    player.Click(Button::kRight);
    player.Wait(30);
    player.Hold(Button::kLeft);
    ASSERT_TRUE(player.WaitUntil([&] { return slot.state == WeaponState::kReload; }, Seconds(3)));
    player.Wait(Seconds(1));
    EXPECT_FALSE(LocalPlayer.aimed);
    player.Wait(Seconds(2));
    EXPECT_EQ(std::tuple(slot.clip_rounds, loose(), LocalPlayer.aimed), std::tuple(30, before - 30, true));

    player.Release(Button::kLeft);
    player.Hold(Button::kLeft);
    player.Wait(10);
    player.Click(Button::kRight);
    const int32_t left = slot.clip_rounds;
    player.Wait(30);
    EXPECT_LT(slot.clip_rounds, left - 4) << "moving the sights does not stop him";
}

PLAY(WeaponInHand, ALauncherComesDownAfterItsShotAlsoWhereHeReloadsHimself) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, "weapon WPN_LAUNCHER\nstart 262 -770 heading 180"));
    game_AutoReload = false;
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    ASSERT_TRUE(LocalPlayer.aimed);
    player.Click();
    player.Wait(Seconds(8));
    EXPECT_FALSE(LocalPlayer.aimed);
    EXPECT_EQ(LocalPlayer.gun_offset, Placement{}) << "it is still at the eye";
}

PLAY(WeaponInHand, WhatHePressesWhileAWeaponComesUpCountsForIt) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, R"(
        weapon WPN_CARBINE
        weapon WPN_PISTOL
        weapon WPN_MORTAR
        start 262 -700)"));
    const auto choose = [&](int key, int then_wait) {
        player.Press(key);
        player.Wait(then_wait);
    };
    for (const int wait : {40, 55}) {
        SCOPED_TRACE(wait);
        InvSlot& pistol = (*LocalPlayer.slots)[inv_SlotNumber(2, 0)];
        pistol.clip_rounds = 12;
        choose('2', wait);
        player.Press('R');
        player.Wait(Seconds(3));
        EXPECT_EQ(std::pair(InHand(), int{pistol.clip_rounds}), std::pair(std::string_view("WPN_PISTOL"), 15));

        choose('3', wait);
        player.Click(Button::kRight);
        player.Wait(Seconds(1.5));
        EXPECT_TRUE(LocalPlayer.aimed);
        EXPECT_NE(LocalPlayer.gun_offset, Placement{}) << "it is at his eye, not at the hip";

        choose('9', wait);
        player.Press('C');
        player.Wait(Seconds(1.5));
        EXPECT_TRUE(player.Soldier().control_bits.Has(Control::kCrouch)) << "the mortar stands on the ground";
        choose('3', wait);
        player.Press('C');
        player.Wait(Seconds(1.5));
        EXPECT_FALSE(player.Soldier().control_bits.Has(Control::kCrouch));
    }
}

PLAY(WeaponInHand, AGoalThatHeReachesGivesWayToTheNext) {
    ScriptedPlayer player;
    ASSERT_TRUE(Start(player, R"(
        start 262 -700
        goal "First"  262 -680 radius 4
        goal "Second" 282 -680 radius 4
        goal "Third"  282 -660 radius 4)"));
    for (int reached = 0; reached < 3; ++reached) {
        ASSERT_EQ(LocalPlayer.goal, LocalPlayer.goal_list[reached]);
        ASSERT_TRUE(player.WalkTo(LocalPlayer.goal->loc.pos));
    }
    EXPECT_EQ(LocalPlayer.goal->loc.pos.y, Metres(282, -660).y);
}

namespace {

// Raises, fires and reloads it, as far as it does these.
void TryOut(ScriptedPlayer& player, InvSlot& slot, const std::string& picture) {
    player_SelectSlot(slot);
    player.Wait(Seconds(1.5));
    ASSERT_EQ(player_HeldSlot(), &slot);
    player.Picture(picture + "_hip");
    if (slot.weapon->HasSights()) {
        player.Click(Button::kRight);
        player.Wait(30);
        EXPECT_TRUE(render_IsOpticView());
        player.Picture(picture + "_aimed");
        player.Click(Button::kRight);
        player.Wait(30);
    }

    player.Click();
    const WeaponState due = slot.weapon->Has(WeaponFlag::kOnlyFireLocked) ? WeaponState::kEmpty : WeaponState::kFire;
    ASSERT_TRUE(player.WaitUntil([&] { return slot.state == due || slot.state == WeaponState::kRecoil; }, 10));
    player.Wait(std::min(slot.weapon->Action(WeaponState::kFire).start_delay, 14));
    player.Picture(picture + "_firing");
    player.WaitUntil([&] { return slot.state == WeaponState::kIdle || slot.state == WeaponState::kReload; }, Seconds(3),
                     16);
    if (!slot.weapon->HasClips() || !inv_CanUse(slot, player.Soldier()) || due == WeaponState::kEmpty ||
        player_HeldSlot() != &slot)
        return;

    player.Press('R');
    player.Wait(slot.weapon->Action(WeaponState::kReload).start_delay * 2 / 3);
    player.Picture(picture + "_reloading");
    EXPECT_TRUE(player.WaitUntil([&] { return slot.state == WeaponState::kIdle; }, Seconds(4), 30));
    EXPECT_EQ(slot.clip_rounds, slot.weapon->clip_size);
}

}  // namespace

// With GALESWORN_PICTURES this is the album of all weapons. A hidden screen is 4:3; GALESWORN_WIDE makes it 16:9.
PLAY(WeaponInHand, EveryWeaponIsRaisedFiredAndReloaded) {
    ScriptedPlayer player({.ticks_per_frame = 30});
    std::string mission = "include isle1.scenery\nstart 266 -600\n";
    for (const char* name : {"KNIFE", "PISTOL", "CARBINE", "MARKSMAN", "MACHINE_GUN", "LAUNCHER", "SEEKER",
                             "TOP_ATTACK", "GUIDED", "GRENADE", "STONE", "AIR_FLARE", "GROUND_FLARE", "MEDIC_KIT",
                             "SATCHEL", "CLAYMORE", "MINE", "MORTAR", "RADIO"}) {
        mission.append("weapon WPN_").append(name).append("\n");
    }
    ASSERT_TRUE(Start(player, mission));
    if (std::getenv("GALESWORN_WIDE")) {
        ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode1280x720}));
        render_SetAspect(true);
    }
    player.Soldier().flags.Set(DcbFlag::kIndestructible);
    DebugPage.shown = true;
    player.Wait(1);
    player.Picture("debug_page");
    DebugPage.shown = false;
    for (InvSlot& slot : *LocalPlayer.slots) {
        if (!slot.weapon) continue;
        SCOPED_TRACE(slot.weapon->name.view());
        TryOut(player, slot, slot.weapon->name.c_str());
    }
}
