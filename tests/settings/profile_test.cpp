/*
 * Puts the player's names, keys and loadouts through the program's own save and load, to show what
 * outlives a restart and what falls back to defaults. The tests start from the state that
 * StartProgram leaves; most then edit the active profile in memory or a file in the scratch
 * folder, and load again, so that what they check has come from disk. The profiles, the list of
 * keys and GameCfg are globals that outlive a test, so the fixture's destructor puts some of them
 * back and its constructor loads the rest anew.
 */
#include "settings/profile.h"

#include <gmock/gmock.h>

#include "core/files/expansion.h"
#include "platform/machine.h"
#include "session/input/joystick.h"
#include "session/input/key_actions.h"
#include "session/input/keyboard.h"
#include "settings/game_cfg.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/virtual_joystick.h"

namespace {

constexpr int16_t kForward = 152;

struct ProfileFiles : testing::Test {
    // The folder is a member, so it exists before this body runs, and the first load already looks
    // there.
    ProfileFiles() { StartProgram(); }
    ~ProfileFiles() override {
        // One test sets player_index to 2 and names an expansion. Left so, the next one would
        // begin with another player and other weapons.
        GameCfg = {};
        sys_ExpansionFolder.clear();
        input_OrderActionsById();
    }

    static void StartProgram() {
        input_OrderActionsById();
        keys_BuildList();
        profile_Load();
    }

    // The code must be among the active bindings, since the result of the search is dereferenced
    // unchecked. Look it up again after a load, which may fill the list in another order.
    static KeyBinding& BindingOf(int16_t code) {
        return *std::ranges::find(profile_Active().bindings, code, &KeyBinding::code);
    }

    ScratchFolder folder;
};

TEST_F(ProfileFiles, AFirstStartNamesThePlayerAndArmsEveryClass) {
    EXPECT_EQ(Profiles[0].name.view(), pl_UserName().substr(0, kMaxProfileName));
    EXPECT_EQ(std::pair(Profiles[0].flags, Profiles[1].flags), std::pair(0u, kProfileUnnamed));
    const auto medic = loadout_Read(profile_ActiveLoadouts().sides[1].ListOf(kClassMedic));
    ASSERT_EQ(medic.size(), 8u);
    // The first item is compared whole, so its counts must be those of a default LoadoutItem; of
    // the other two just the weapon counts.
    EXPECT_EQ(std::tuple(medic[0], medic[6].weapon, medic[7].weapon),
              std::tuple(LoadoutItem{"WPN_AK47AUTO"}, "WPN_KNIFE2", "WPN_MEDPACK"));
}

TEST_F(ProfileFiles, ANameAKeyAndALoadoutOutliveTheProgram) {
    GameCfg.player_index = 2;
    profile_Active().name = "Wren";
    BindingOf(kForward).keys.key1 = 'I';
    const LoadoutItem items[] = {{"WPN_X", 3, 1, 2}};
    profile_ActiveLoadouts().start = loadout_Write(items);
    ASSERT_TRUE(profile_Save());
    // The sizes pin the layout of both files: a field added to a stored structure fails here
    // before it makes players' files unreadable.
    EXPECT_EQ(std::pair(folder.Read("player.sav").size(), folder.Read("weapon.sav").size()),
              std::pair(77424ul, 337996ul));
    EXPECT_TRUE(folder.Read("weapon.sav").starts_with("FPBC0198"));

    StartProgram();
    profile_CopyStartValues();
    EXPECT_EQ(profile_Active().name.view(), "Wren");
    EXPECT_EQ(KeyActions[kForward].key1, 'I');
    EXPECT_THAT(loadout_Read(profile_ActiveLoadouts().start), testing::ElementsAreArray(items));

    sys_ExpansionFolder = "dunes";  // which has weapons of its own
    profile_Load();
    EXPECT_EQ(profile_ActiveLoadouts().start, profile_DefaultLoadout());
}

TEST_F(ProfileFiles, KeysOfCommandsThatAreGoneAreDroppedAndNewOnesGetTheirDefaults) {
    BindingOf(kForward) = {.code = 700, .index = 5000, .keys = {.key1 = 'I'}};
    profile_Save();
    profile_Load();
    EXPECT_EQ(BindingOf(kForward).keys.key1, 'W');
    EXPECT_EQ(std::ranges::count(profile_Active().bindings, 700, &KeyBinding::code), 0);
}

// Such a number ended the game as soon as a mission asked whether that key was down.
TEST_F(ProfileFiles, ADamagedKeyIsTheDefaultAgainAndHisOthersStay) {
    const BoundKeys defaults = BindingOf(kForward).keys;
    const BoundKeys own = {'I', kKeyPadEnter, 0, kKeyCtrl, kBindWheelBack, kKeyCtrl, 160, 1};
    const auto stored = [&](const BoundKeys& keys) {
        BindingOf(kForward).keys = keys;
        profile_Save();
        profile_Load();
        return BindingOf(kForward).keys;
    };
    EXPECT_EQ(stored(own), own);
    // One field is damaged at a time. With key1 at -30000, the result must have the default key1
    // and his own values in the other fields.
    for (const auto key : {&BoundKeys::key1, &BoundKeys::key2, &BoundKeys::key1_mod, &BoundKeys::key2_mod,
                           &BoundKeys::mouse, &BoundKeys::mouse_mod}) {
        BoundKeys damaged = own, mended = own;
        damaged.*key = -30000;
        mended.*key = defaults.*key;
        EXPECT_EQ(stored(damaged), mended);
    }
}

TEST_F(ProfileFiles, AShortOrForeignFileIsIgnoredAndADamagedOneDoesNoHarm) {
    profile_Active().name = "Wren";
    profile_Save();
    const std::string good = folder.Read("player.sav");
    // The first is too short, 77000 bytes of 77424; the second has the full length but another
    // version in its first eight characters.
    for (const std::string& bad : {good.substr(0, 77000), "FPBC0199" + good.substr(8)}) {
        folder.Put("player.sav", AsBytes(bad));
        profile_Load();
        EXPECT_NE(profile_Active().name.view(), "Wren");
        EXPECT_EQ(folder.Read("player.sav.old"), bad);  // the next save would end it
    }
    // With 400008 bytes both files pass for long enough and bear the right mark, so the filler
    // itself reaches the loader: as huge numbers, as -1, and as digits.
    for (const char filler : {'\x7F', '\xFF', '0'}) {
        for (const char* file : {"player.sav", "weapon.sav"})
            folder.Put(file, AsBytes("FPBC0198" + std::string(400000, filler)));
        profile_Load();
        profile_CopyStartValues();
        cfg_ApplyToGame();
        EXPECT_EQ(GameRecord.player_name, filler == '\x7F' ? "Player" : std::string(31, filler));
        EXPECT_EQ(profile_Active().binding_count, std::ssize(keys_List()));
        EXPECT_TRUE(loadout_Read(GameRecord.loadout).empty());
    }
    // cfg_ApplyToGame has copied the damaged profile into this global, which the fixture does not
    // clear.
    GameRecord = {};
}

TEST_F(ProfileFiles, AnEditedDumpOfTheKeysServesAsTheirDefaults) {
    ASSERT_TRUE(keys_DumpList());
    std::string dump = folder.Read("keylist.key");
    EXPECT_TRUE(dump.starts_with("v-0x38393130  "));
    // 0x98 is 152, the code of kForward, and 0x57 is W; the new text has 0x49, which is I.
    const std::string forward = "0x0098,     0x0057";
    dump.replace(dump.find(forward), forward.size(), "0x0098,     0x0049");
    dump += "9999, 1, 1,1,1,1,1,1,1,1\r\n0, 0x0098, 7,7,7,7,7,7,7,7\r\n";  // outside the list; another command's place
    folder.Put("default.key", AsBytes(dump));
    // A copy, because StartProgram builds the list anew.
    const std::vector<KeyBinding> before(keys_List().begin(), keys_List().end());

    StartProgram();
    // The two sides are equal when just the forward key has changed, so this also shows that the
    // two odd lines above had no effect.
    for (size_t i = 0; i < before.size(); ++i)
        EXPECT_EQ(keys_List()[i].keys == before[i].keys, before[i].code != kForward) << i;
    EXPECT_EQ(BindingOf(kForward).keys.key1, 'I');
}

// Or he could walk and fire with it, but never turn.
TEST_F(ProfileFiles, AStickThatIsPluggedInLaterIsUsedWhole) {
    VirtualJoystick stick(4);
    joy_Init();
    EXPECT_EQ(profile_Active().controls.rotation_axis, 0);
    // The fixture loaded the profile before there was a stick, and joy_Init alone leaves the axis
    // at 0. This call is what fills in the controls.
    profile_CopyStartValues();
    const PlayerProfile& profile = profile_Active();
    EXPECT_TRUE(profile.z_axis && profile.controls.rotation_axis && profile.controls.hat);
    joy_Shutdown();
}

}  // namespace
