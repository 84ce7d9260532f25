// The player's pages in the running game: his soldier on the title's page, the armoury and the motor pool in a mission.
#include <gmock/gmock.h>

#include <map>

#include "browser/controls/combo_box.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/load_request.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "netgame/client.h"
#include "server/players.h"
#include "session/game_record.h"
#include "session/saved_game.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

// Opens a combo box and clicks the item of that text.
bool Choose(ScriptedPlayer& player, const std::string& window, std::string_view text) {
    if (!player.ClickWindow(window)) return false;
    _ListWnd* list = menu_ListOf({}, window);
    for (int item = 0; list && item < list->GetItemCount(); ++item) {
        if (list->GetItemText(item) != text) continue;
        player.Wait(2);
        list->ScrollTo(item);
        const WndRect pixels = Menu.browser->ScaleRect(list->PlaceOfItem(item));
        player.PointAt({(pixels.left + pixels.right) / 2, (pixels.top + pixels.bottom) / 2});
        player.Wait(1);
        player.Click();
        return true;
    }
    return false;
}

std::string_view Chosen(std::string_view window) {
    const _ListWnd* list = menu_ListOf({}, window);
    return list ? list->GetItemText(list->GetSelectedIndex()) : "";
}

bool Holds(std::string_view weapon) { return player_HeldWeapon() && player_HeldWeapon()->name.view() == weapon; }

PLAY(PlayersPages, AreReachedFromTheTitleAndKeepWhatHeSets) {
    ScriptedPlayer player;
    player.Launch();
    ASSERT_TRUE(player.ClickWindow("PLAYER"));
    player.Wait(100);
    player.Picture("profile");
    EXPECT_TRUE(Choose(player, "PLAYERCLASS", "Engineer"));
    EXPECT_TRUE(Choose(player, "ACCESSORY", "Vehicle mines"));
    player.Wait(10);
    player.Picture("profile_engineer");
    ASSERT_TRUE(player.ClickWindow("ACCEPT"));
    EXPECT_EQ(Menu.browser->GetScreenName(), "STARTUP");
    const SideLoadouts& half = profile_ActiveLoadouts().sides[0];
    EXPECT_EQ(half.char_class, kClassEngineer);
    EXPECT_EQ(loadout_Read(half.lists[kClassEngineer - kClassMedic])[3].weapon, "WPN_MINE");

    ASSERT_TRUE(player.ClickWindow("ITEMS"));
    player.Wait(10);
    player.Picture("showroom");
    ASSERT_TRUE(player.ClickWindow("ITEM_LIST", 5));
    player.Wait(40);
    player.Picture("showroom_helicopter");
    ASSERT_TRUE(player.ClickWindow("BACK"));
    ASSERT_TRUE(player.StartMission()) << "the pages have given the renderer back";
    player.Wait(20);
    player.Picture("mission_after_pages");
}

PLAY(Armoury, GivesHimTheWeaponsThatHeChooses) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    EXPECT_TRUE(Holds("WPN_M4AUTO"));
    ASSERT_TRUE(player.WalkTo(Metres(254.6, -764), 0.5));
    player.Wait(20);
    player.Picture("armoury");
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil(menu_IsOpenInGame, Seconds(2)));
    player.Wait(4);
    player.Picture("armoury_page");
    EXPECT_EQ(Chosen("PRIMARY"), "Carbine") << "it shows what he carries";
    EXPECT_TRUE(Choose(player, "PRIMARY", "Burst rifle"));
    EXPECT_TRUE(Choose(player, "PRIMARY_AMMO1_TYPE", "Armour-piercing"));
    EXPECT_TRUE(Choose(player, "PRIMARY_AMMO1", "90 - 5.56 mm"));
    EXPECT_TRUE(Choose(player, "SECONDARY", "Shotgun"));
    player.Picture("armoury_chosen");
    ASSERT_TRUE(player.ClickWindow("ACCEPT"));
    EXPECT_TRUE(player.WaitUntil([] { return !menu_IsOpenInGame(); }, Seconds(1)));

    EXPECT_TRUE(player.WaitUntil([&] { return Holds("WPN_M16BURST"); }, Seconds(3)));
    EXPECT_EQ(inv_GetClipsAvailable(player.Soldier(), *player_HeldSlot()), 3);
    player.Wait(Seconds(1));
    player.Picture("burst_rifle");
    player.Press('2');
    EXPECT_TRUE(player.WaitUntil([&] { return Holds("WPN_RemmingtonSG"); }, Seconds(3)));
    player.Wait(Seconds(1));
    player.Picture("shotgun");
    player.Hold(Button::kRight);
    player.Wait(30);
    player.Release(Button::kRight);
    player.Picture("shotgun_aimed");
    player.Click();
    player.Wait(14);
    player.Picture("shotgun_pumped");

    // Of all that the mission gave him nothing comes back with a saved game.
    ASSERT_TRUE(game_Save(1, "armed"));
    game_RequestLoad(save_MakeFileName(GameCfg.player_index, GameRecord.mission_file, 1));
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMission() && !LoadRequest.pending; }, Seconds(10)));
    EXPECT_TRUE(Holds("WPN_RemmingtonSG"));
    EXPECT_EQ(server_LocalPlayer()->ammo_variant[wpn_FindByName("WPN_M16BURST")->round_type], 1);
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil(menu_IsOpenInGame, Seconds(2)));
    EXPECT_EQ(Chosen("PRIMARY"), "Burst rifle");

    // He goes on with it, and a new try of the next mission begins with it too.
    ASSERT_TRUE(player.ClickWindow("CANCEL"));
    MissionState = MissionCode::kNextMission;
    player.Wait(Seconds(1));
    ASSERT_TRUE(player.IsInMission() && player.RestartMission());
    EXPECT_EQ(server_LocalPlayer()->ammo_variant[wpn_FindByName("WPN_M16BURST")->round_type], 1);
    ASSERT_TRUE(player.WalkTo(Metres(254.6, -764), 0.5));
    player.Wait(20);
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil(menu_IsOpenInGame, Seconds(2)));
    EXPECT_EQ(Chosen("PRIMARY"), "Burst rifle");
}

// By weapon, with the rounds that he has for it.
std::map<std::string, int32_t> Carried(ScriptedPlayer& player) {
    std::map<std::string, int32_t> rounds;
    for (const InvSlot& slot : *LocalPlayer.slots) {
        if (slot.weapon) rounds[std::string(slot.weapon->name.view())] = inv_GetClipsAvailable(player.Soldier(), slot);
    }
    return rounds;
}

// The key that opens the page takes what it shows, and no armoury could give him these again.
PLAY(Armoury, LeavesHimWhatOnlyAMissionHandsOut) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission("m4_oreroad.bms"));
    std::map<std::string, int32_t> before = Carried(player);
    before.erase("WPN_GRENADE");  // the armoury has the same by another name
    ASSERT_TRUE(player.WalkTo(Metres(272, -545), 0.6));
    player.Wait(20);
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil(menu_IsOpenInGame, Seconds(2)));
    player.Wait(4);
    player.Picture("armoury_of_the_ore_road");
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([] { return !menu_IsOpenInGame(); }, Seconds(1)));
    player.Wait(20);
    const std::map<std::string, int32_t> after = Carried(player);
    EXPECT_THAT(after, testing::IsSupersetOf(before));
    EXPECT_LT(player.Soldier().carried_weight, 67 * kFixOne) << "he could only walk";
}

// They stand in a row before the convoy, and it is 600 m to the harbour.
PLAY(Armoury, WhoPassesTheCasesOfWeaponsCanStillRun) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission("m4_oreroad.bms"));
    const int32_t load = player.Soldier().carried_weight;
    ASSERT_TRUE(player.WalkTo(Metres(275.5, -541), 0.3) && player.WalkTo(Metres(271, -538), 0.3));
    EXPECT_TRUE(Carried(player).contains("WPN_SEEKER"));
    EXPECT_EQ(player.Soldier().carried_weight, load);
}

PLAY(MotorPool, SendsTheVehicleThatHeCallsFor) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission("m2_depot.bms"));
    const _ListWnd* offers = player.OpenMotorPool(Metres(259, -634));
    ASSERT_TRUE(offers);
    EXPECT_EQ(offers->GetItemCount(), 5);
    player.Picture("motor_pool_page");
    DCB* motorbike = player.CallVehicle(2);
    ASSERT_TRUE(motorbike);
    EXPECT_EQ(motorbike->def->name.view(), "Motorbike");
    ASSERT_TRUE(player.AimAt(motorbike->loc.pos));
    player.Picture("motor_pool_delivery");
    ASSERT_TRUE(player.WalkTo(motorbike->loc.pos, 1.6, Seconds(15)));
    player.Press('G');
    EXPECT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled == motorbike; }, Seconds(3)));

    ClientSession.got_vehicle_list = false;
    player.Wait(Seconds(2));
    EXPECT_FALSE(ClientSession.got_vehicle_list) << "he still asks the host for it";

    ASSERT_TRUE(player.RestartMission() && player.WalkTo(Metres(259, -634), 0.6));
    player.Wait(Seconds(1));
    player.Press('G');
    player.Wait(4);
    ASSERT_TRUE(menu_IsOpenInGame());
    EXPECT_EQ(menu_ListOf({}, "ITEM_LIST")->GetItemCount(), 5) << "he has to wait for the offers";
}

}  // namespace
