// tests/menus/player_pages_test.cpp
//
// The player's pages of the sample game, worked by the mouse.
#include <gmock/gmock.h>

#include "audio/sound_effects.h"
#include "browser/controls/check_box.h"
#include "browser/controls/combo_box.h"
#include "browser/controls/scroll_bar.h"
#include "browser/controls/spin_list.h"
#include "browser/controls/table.h"
#include "code/avatars/avatars.h"
#include "core/files/seeds.h"
#include "menus/menu.h"
#include "menus/options/options.h"
#include "menus/options/options_page.h"
#include "menus/pages/in_game_page.h"
#include "menus/player/character_preview.h"
#include "menus/player/item_database.h"
#include "menus/player/loadout_form.h"
#include "menus/player/profile_page.h"
#include "picture/video/video.h"
#include "session/game_flags.h"
#include "session/game_text.h"
#include "session/input/key_actions.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "settings/weapon_list.h"
#include "tests/support/model_stage.h"
#include "tests/support/page_player.h"

namespace {

class PlayerPages : public testing::Test {
protected:
    explicit PlayerPages(const PageStage& stage = {.sample_game = true})
        : player_(std::make_unique<PagePlayer>("", stage)) {
        GameTexts.menu = text_LoadResourceKeep("game.bin");
        Menu.browser = player_->operator->();
        GameCfg = {};
        EXPECT_TRUE(combo_LoadDefs());
        wpndef_Load();
        profile_Load();
    }
    ~PlayerPages() override {
        if (page_ && page_->hide) page_->hide();
        Menu.browser = nullptr;
        player_.reset();
        GameTexts.menu.reset();
    }

    void Open(const MenuPage& page, const char* file) {
        page_ = &page;
        ASSERT_TRUE(Menu.browser->LoadPage(file, page.screen));
        Menu.browser->SetScreen(page.screen);
        page.load();
        page.show();
        player_->Frame();
    }

    static _ListWnd& List(std::string_view window) { return *menu_ListOf({}, window); }
    static std::string Chosen(std::string_view window) {
        return std::string(List(window).GetItemText(List(window).GetSelectedIndex()));
    }

    // As a click on the item does.
    void Choose(std::string_view window, std::string_view text) {
        _ListWnd& list = List(window);
        for (int item = 0; item < list.GetItemCount(); ++item) {
            if (list.GetItemText(item) != text) continue;
            list.SelectItem(-1, false);
            list.SelectItem(item);
            auto& combo = player_->Get<_ComboWnd>(window);
            ItemMsg message;
            message.from = &combo, message.name = window, message.index = item, message.value = list.GetItemValue(item);
            combo.Send(kWndItemPressed, message);
            return;
        }
        FAIL() << window << " has no item " << text;
    }

    static std::vector<LoadoutItem> Kit(int side, int of_class) {
        return loadout_Read(profile_ActiveLoadouts().sides[side].ListOf(of_class));
    }

    std::unique_ptr<PagePlayer> player_;
    const MenuPage* page_ = nullptr;
};

// He finds his kit as it is, changes it, and has the change when he comes back.
TEST_F(PlayerPages, TheProfileKeepsWhatIsChosenForEachSideAndClass) {
    Open(kProfilePage, "player.mnu");
    EXPECT_EQ(Chosen("PRIMARY"), "Carbine");
    EXPECT_EQ(Chosen("PRIMARY_AMMO1"), "240 - 5.56 mm");
    EXPECT_EQ(Chosen("ACCESSORY"), "Satchel charges");
    EXPECT_EQ(List("PRIMARY").GetItemText(0), "None");

    Choose("PRIMARY", "Burst rifle");
    Choose("PRIMARY_AMMO1", "60 - 5.56 mm");
    Choose("GRENADE_AMMO1", "0 - grenades");
    menu_Find<_ButtonWnd>({}, "SIDE_RED")->SendActivate();
    EXPECT_EQ(Chosen("PRIMARY"), "Assault rifle");
    Choose("PLAYERCLASS", "Marksman");
    EXPECT_EQ(Chosen("SECONDARY"), "Revolver");

    const std::vector<LoadoutItem> kit = Kit(0, kClassRifleman);
    EXPECT_EQ(kit[0].weapon, "WPN_KNIFE");
    EXPECT_EQ(kit[1], (LoadoutItem{"WPN_M16BURST", 2, -1, -1}));
    EXPECT_EQ(Kit(1, kClassRifleman)[0].weapon, "WPN_KNIFE2");
}

TEST_F(PlayerPages, ANameOfLettersIsHisAndOneWithABlankAtItsEndIsNone) {
    Open(kProfilePage, "player.mnu");
    menu_SetText({}, "PLAYERNAME", "");
    player_->Get("PLAYERNAME").SetFocus();
    player_->Type("J\xF6#rg B.");
    EXPECT_EQ(profile_Active().name.view(), "J\xF6rg B.");
    EXPECT_EQ(Chosen("PLAYER"), "Profile 1 (J\xF6rg B.)");
    player_->Type(" ");
    menu_Find<_ButtonWnd>({}, "ACCEPT")->SendActivate();
    EXPECT_EQ(Chosen("PLAYER"), "Profile 1 (No name)");
}

// Weights are pounds, as those that slow him down.
TEST_F(PlayerPages, TheWeightFollowsEveryChoice) {
    Open(kProfilePage, "player.mnu");
    const auto weight = [] { return std::stof(menu_GetText({}, "STATIC_TOTAL_WEIGHT").substr(7)); };
    for (const char* window : {"PRIMARY", "SECONDARY", "ACCESSORY"}) Choose(window, "None");
    for (const char* window : {"GRENADE_AMMO1", "GRENADE_AMMO2", "GRENADE_AMMO3"})
        Choose(window, List(window).GetItemText(0));
    EXPECT_EQ(weight(), 0);
    Choose("PRIMARY", "Carbine");
    Choose("PRIMARY_AMMO1", "60 - 5.56 mm");
    EXPECT_NEAR(weight(), 6.8f + 2 * 1.1f, 0.05f);
}

// The key that opens an armoury takes what its page shows: a look must not cost him what no armoury gives back.
TEST_F(PlayerPages, AloneHeKeepsWhatOnlyAMissionHandsOutUntilHeChoosesAnotherInItsPlace) {
    ASSERT_TRUE(Menu.browser->LoadPage("weapon.mnu", "WEAPON"));
    Menu.browser->SetScreen("WEAPON");
    const auto carried = [] {
        std::vector<std::string> names;
        for (const LoadoutItem& item : loadout_Read(loadoutform_Text())) names.push_back(item.weapon);
        return names;
    };
    const LoadoutItem handed_out[] = {{"WPN_AIR_FLARE"}, {"WPN_MEDIC_KIT"}};
    loadoutform_Fill("WEAPON", {.side = 0, .char_class = 1}, loadout_Write(handed_out));
    EXPECT_THAT(carried(), testing::IsSupersetOf({"WPN_AIR_FLARE", "WPN_MEDIC_KIT"}));
    Choose("ACCESSORY", "Satchel charges");
    EXPECT_THAT(carried(), testing::Not(testing::Contains("WPN_MEDIC_KIT")));
}

// Options

void Activate(_Window& button) { button.Send(kWndActivate, {&button, button.GetName()}); }

// He tries a mode and turns a volume down. The mode is refused; the volume stays.
TEST_F(PlayerPages, ARefusedDisplayModeTakesNoOtherSettingWithIt) {
    GameCfg.tested_modes = vid_ModeBit(kMode1024x768) | vid_ModeBit(kMode1920x1080);
    VideoSystem.mode = GameCfg.game_res = kMode1024x768;
    Open(kOptionsPage, "main.mnu");
    Choose("RESOLUTION", "1920 x 1080");
    player_->Get<_ScrollWnd>("SOUNDFXVOLUME").SetPos(7);
    Activate(player_->Get("ACCEPT"));
    options_Tick();
    ASSERT_EQ(options_State(), OptionsState::kAsking);

    Activate(player_->Get("QUERY_NO"));
    EXPECT_EQ(List("RESOLUTION").GetSelectedValue(), kMode1024x768);
    cfg_Load();
    EXPECT_EQ(GameCfg.SFXLevel, 7);
}

// Smooth edges cost more than any other setting, so "Speed" must take them away.
TEST_F(PlayerPages, APresetChoosesAntialiasingAndTheShapeOfThePictureToo) {
    Open(kOptionsPage, "main.mnu");
    auto& shape = player_->Get<_SpinListWnd>("16x9DISPLAY");
    shape.SelectByValue(1);
    Activate(player_->Get("VIDEOQUALITY"));
    EXPECT_EQ(List("ANTIALIAS").GetSelectedValue(), vid_DetectPresets(QualityBias::kQuality).antialias_mode);
    EXPECT_GT(List("ANTIALIAS").GetSelectedValue(), 0);
    EXPECT_EQ(shape.GetSelectedValue(), 0) << "each preset is for 4:3";
    Activate(player_->Get("VIDEOPERFORMANCE"));
    EXPECT_EQ(List("ANTIALIAS").GetSelectedValue(), 0);
}

// The last click on the table may have been a mistake: he accepts, or leaves the page, all the same.
TEST_F(PlayerPages, ACommandThatWaitsForItsKeyHoldsNothingUp) {
    input_OrderActionsById();
    keys_BuildList();
    profile_Load();
    Open(kOptionsPage, "main.mnu");
    auto& table = player_->Get<_TableWnd>("CONTROL_MAPPING");
    const auto leave = [] { kOptionsPage.hide(); };
    const auto accept = [&] { Activate(player_->Get("ACCEPT")); };
    for (const std::function<void()>& go : {std::function<void()>(leave), std::function<void()>(accept)}) {
        table.Send(kWndItemChosen, ItemMsg{{&table, table.GetName()}, 0, 0, table.GetRowValue(0)});
        ASSERT_EQ(options_State(), OptionsState::kCatchingKey);
        go();
        EXPECT_EQ(options_State(), OptionsState::kNone);
    }
}

TEST_F(PlayerPages, ARunningMissionTakesUpWhatHeAccepts) {
    Menu.in_game_open = true;
    Open(kInGamePageCode, "game.mnu");
    player_->Get<_ScrollWnd>("SOUNDFXVOLUME").SetPos(7);
    player_->Get<_CheckWnd>("OPTIONS_AUTORELOAD").SetChecked(false);
    Activate(player_->Get("OPT_ACCEPT"));
    Menu.in_game_open = false;
    EXPECT_EQ(std::exchange(sfx_EffectsVolume, 255), 7);
    EXPECT_FALSE(std::exchange(game_AutoReload, true));
}

}  // namespace
