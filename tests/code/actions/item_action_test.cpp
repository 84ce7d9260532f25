// tests/code/actions/item_action_test.cpp
#include "code/actions/item_action.h"

#include <gmock/gmock.h>

#include "code/dcb.h"
#include "code/weapons/weapon_states.h"
#include "core/files/parse.h"
#include "render/models/control_drivers.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/game_files.h"
#include "weapons/local_player.h"

namespace {

using testing::HasSubstr;

class Actions : public testing::Test {
protected:
    static void ReadFile(std::string_view owner) {
        action_ResetParser();
        const auto read = [&](const ParseTokens* line, int) {
            if (line) action_ParseKeyword(owner, *line);
            return 0;
        };
        ParseASCIIFile("weapon.def", read, 0);
    }

    std::string Read(const std::string& text, std::string_view owner = "Rifle") {
        folder_.PutText("weapon.def", text);
        return ErrorsOf([&] { ReadFile(owner); });
    }

    const ScratchFolder folder_;
};

TEST_F(Actions, ABlockFillsTheActionOfItsOwnerAndStartsAfreshTheNextTime) {
    EXPECT_EQ(Read("action fire\nfunction WPN_STD_FIRE\ndelaystart 2\ndelayend auto\nanim shoot\nctrlreg door_03\n"
                   "ctrlreginc 100\ndupsound 3 10\naction_value 7\nparticleuserpoint muzzle\nend\ndelaystart 9"),
              "");
    const ItemAction* fire = action_Find("rifle_FIRE");
    ASSERT_NE(fire, nullptr);
    EXPECT_EQ(fire->routine, wpn_std_fire);
    EXPECT_EQ(std::pair(fire->start_delay, fire->delay), std::pair(2, kAutoDelay));
    EXPECT_EQ(std::pair(fire->control_register, fire->ramp_step), std::pair(19, 100));
    EXPECT_EQ(std::pair(fire->echo_count, fire->echo_interval), std::pair(3, 10));
    EXPECT_EQ(fire->anim_name.view(), "shoot");
    EXPECT_EQ(fire->particle_point_name.view(), "muzzle");
    EXPECT_EQ(fire->value, 7);

    Read("action Rifle_fire\ndupsound 1 10", "");
    EXPECT_EQ(action_OpenAction(), fire);
    EXPECT_EQ(fire->routine, action_Run);
    EXPECT_EQ(fire->ramp_step, 8192);
    EXPECT_EQ(fire->echo_count, 0);
}

TEST_F(Actions, ARoutinesNumbersArePackedIntoOneWord) {
    const std::pair<const char*, uint32_t> cases[] = {
        {"", 0},
        {"-2", 0xFFFFFFFE},
        {"3 4", 0x00030004},
        {"3 -1", 0x0003FFFF},
        {"258 -1 4", 0x0102FF04},
        {"1 2 3 260", 0x01020304},
        {"1 2 3 4 5", 0},
    };
    for (const auto& [numbers, packed] : cases) {
        Read(std::string("action fire\nfunction null ") + numbers);
        EXPECT_EQ(action_OpenAction()->parameter, packed) << numbers;
    }
}

TEST_F(Actions, AWrongLineIsReportedAndTheBlockGoesOn) {
    const std::pair<const char*, const char*> cases[] = {
        {"ctrlreg LOD_FRAC", "Couldn't find ctrlreg (LOD_FRAC) for action (Rifle_fire)"},
        {"function fly", "Couldn't find function (fly) for action (Rifle_fire)"},
        {"soundset NONE", "Couldn't find soundset (NONE) for action (Rifle_fire)"},
        {"action recoil", "Error parsing action recoil: forgot an end"},
        {"dealy 3", "weapon.def, line 2, \"dealy\": unknown keyword"},
    };
    for (const auto& [line, report] : cases) {
        EXPECT_EQ(Read(std::string("action fire\n") + line + "\ndelay 4\nend"), std::string(report) + "\n");
        EXPECT_EQ(action_Find("Rifle_fire")->delay, 4);
        EXPECT_EQ(action_Find("Rifle_fire")->routine, action_Run);
    }
}

TEST_F(Actions, ABlockWithTooLongANameIsIgnored) {
    EXPECT_EQ(Read("action fire\nend", std::string(54, 'w')), "");
    EXPECT_THAT(Read("action fire\ndelay 4", std::string(55, 'w')), HasSubstr("name too long"));
    EXPECT_EQ(action_OpenAction(), nullptr);
}

TEST_F(Actions, DamagedBlocksDoNoHarm) {
    const Bytes file = WithCrLf("action fire\nfunction null 1 2 3 4\nctrlreg TALK\nanim a\ndelay auto\nend\n");
    ErrorsOf([&] {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder_.Put("weapon.def", damaged);
            ReadFile("Rifle");
        });
    });
}

TEST(ActionRamps, FallFromTheTopWithASubjectAndRiseFirstWithoutOne) {
    const ItemAction action = {.control_register = ControlDriver("WPN_HAMMER")};
    const auto readings = [&](ActionSubject subject, int ticks) {
        DCB actor = {};
        action_Run(action, subject, &actor);
        std::vector<int32_t> values;
        while (std::ssize(values) < ticks) {
            action_UpdateRunning();
            values.push_back(ControlRegisters[action.control_register].value);
        }
        return values;
    };
    InvSlot slot = {};
    EXPECT_THAT(readings({.slot = &slot}, 10),
                testing::ElementsAre(65535, 57343, 49151, 40959, 32767, 24575, 16383, 8191, 8191, 8191));
    EXPECT_THAT(readings({}, 17), testing::ElementsAre(8192, 16384, 24576, 32768, 40960, 49152, 57344, 65535, 57343,
                                                       49151, 40959, 32767, 24575, 16383, 8191, 8191, 8191));
}

TEST(ActionRamps, ThirtyRunAtOnceAndARepeatGoesThroughZero) {
    const ItemAction action = {.control_register = ControlDriver("WPN_TRIGGER"), .ramp_step = 70000};
    for (int number = 0; number < 30; ++number) EXPECT_EQ(action_AddRunning(action, 2, 0), number);
    EXPECT_EQ(action_AddRunning(action, 1, 0), -1);

    for (const int32_t expected : {65535, 0, 65535, 65535}) {
        action_UpdateRunning();
        EXPECT_EQ(ControlRegisters[action.control_register].value, expected);
    }
    EXPECT_EQ(action_AddRunning(action, 1, 0), 0);
    for (int tick = 0; tick < 2; ++tick) action_UpdateRunning();
}

// Otherwise thirty shots of such a weapon stop every trigger and hammer for the rest of the run.
TEST(ActionRamps, OneWithoutAStepSetsItsRegisterAndMakesRoom) {
    const ItemAction action = {.control_register = ControlDriver("WPN_TRIGGER"), .ramp_step = 0};
    for (const int32_t value : {65535, 7}) {
        EXPECT_EQ(action_AddRunning(action, 1, value), 0);
        action_UpdateRunning();
        EXPECT_EQ(ControlRegisters[action.control_register].value, value);
    }
}

TEST(ActionText, IsShownToTheLocalPlayerOnly) {
    DCB player = {}, other = {};
    LocalPlayer.dcb = &player;
    action_ShowText({.text = "Ammunition"}, player);
    action_ShowText({.text = "Health"}, other);
    EXPECT_EQ(LocalPlayer.centre_text.view(), "Ammunition");
    LocalPlayer = {};
}

}  // namespace
