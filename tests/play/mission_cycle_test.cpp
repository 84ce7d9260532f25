// Missions that start, fail to start, restart and follow each other, for as long as somebody likes.
#include <gmock/gmock.h>

#include <random>

#include "code/dcb_pool.h"
#include "core/random.h"
#include "core/sys.h"
#include "glib/glib.h"
#include "menus/menu.h"
#include "platform/gfx/device.h"
#include "session/game_record.h"
#include "session/input/key_actions.h"
#include "session/input/text_entry.h"
#include "session/session.h"
#include "tests/support/mission_text.h"
#include "tests/support/run_time_heap.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

using testing::HasSubstr;

// He begins within sight of the farm, and nothing ends it.
constexpr std::string_view kSkirmish = R"(
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL
weapon WPN_GRENADE
include isle1.scenery
start 266 -545
route yard 258 -484, 280 -505 wait 2, 250 -510
place "Galesworn Rifleman" 270 -496 heading 180 side 2
place "Galesworn Rifleman" 258 -484 heading 150 side 2 route yard
place "Galesworn Medic" 274 -476 heading 230 side 2
place "Gun Truck" 272 -540 heading 300
place "Scout Car" 260 -541 heading 270
place Crate 266 -538)";

constexpr std::string_view kStroll = "terrain isle1\nweapon WPN_CARBINE\nstart 262 -770\n";

void MakeHimTough(ScriptedPlayer& player) {
    player.Wait(Seconds(1));
    player.Press(kKeyBackquote);
    player.TypeLine("ironhide");
}

// One thing that a restless hand might do.
void Fidget(ScriptedPlayer& player, std::mt19937& random, std::span<const int> keys) {
    const auto below = [&](size_t count) { return static_cast<int>(random() % count); };
    const int key = keys[below(keys.size())];
    switch (below(10)) {
        case 0: player.Hold(static_cast<Button>(below(3))); break;
        case 1: player.Release(static_cast<Button>(below(3))); break;
        case 2: player.TurnWheel(below(5) - 2); break;
        case 3: player.MoveMouse(below(801) - 400, below(81) - 40); break;
        case 4: player.Hold(key); break;
        case 5:
        case 6: player.Release(key); break;
        default: player.Press(key, below(5) == 0 ? kKeyCtrl : kKeyNone);
    }
    player.Wait(1 + below(30));
}

std::vector<int32_t> WorldNow() {
    std::vector<int32_t> world = {static_cast<int32_t>(math_RandState), static_cast<int32_t>(math_RandStateA),
                                  static_cast<int32_t>(math_RandStateB), static_cast<int32_t>(math_RandStateC)};
    for (const PoolId pool : kAllPools) {
        for (const DCB& object : dcb_Objects(pool)) {
            const Placement& loc = object.loc;
            world.insert(world.end(), {object.type_index, loc.pos.x, loc.pos.y, loc.pos.z, loc.yaw, loc.pitch, loc.roll,
                                       object.hit_points, static_cast<int32_t>(object.flags.Bits())});
        }
    }
    return world;
}

PLAY(MissionCycle, TheSameInputGivesTheSameWorld) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "skirmish", kSkirmish);
    const auto play = [&] {
        constexpr int kKeys[] = {'W', 'A', 'S', 'D', 'X', 'C', 'R', '2', '3', '5', kKeySpace};
        std::mt19937 random(7);
        std::vector<std::vector<int32_t>> worlds;
        math_RandStateC = 0;
        EXPECT_TRUE(player.StartMission("skirmish.bms"));
        MakeHimTough(player);
        while (player.IsInMission() && gameTick < 5000) {
            Fidget(player, random, kKeys);
            worlds.push_back(WorldNow());
        }
        EXPECT_LT(player.Soldier().hit_points, 0x4000) << "there was no fight";
        for (const Button button : {Button::kLeft, Button::kRight, Button::kMiddle}) player.Release(button);
        EXPECT_TRUE(player.LeaveMission());
        return worlds;
    };
    const auto first = play(), second = play();
    ASSERT_EQ(first.size(), second.size());
    for (size_t step = 0; step < first.size(); ++step) {
        const size_t same = std::ranges::mismatch(first[step], second[step]).in1 - first[step].begin();
        ASSERT_EQ(same, first[step].size()) << "after step " << step;
    }
}

struct Holdings {
    size_t heap_bytes, graphics_objects, device_objects, world_objects;
    bool operator==(const Holdings&) const = default;
};

void PrintTo(const Holdings& held, std::ostream* out) {
    *out << held.heap_bytes << " bytes, " << held.graphics_objects << " and " << held.device_objects
         << " graphics objects, " << held.world_objects << " world objects";
}

Holdings Held() {
    size_t objects = 0;
    for (const PoolId pool : kAllPools) objects += dcb_Pool(pool).used;
    return {HeapBytesInUse(), static_cast<size_t>(GObject::LiveCount()),
            static_cast<size_t>(GLib::GetDevice()->LiveObjectCount()), objects};
}

PLAY(MissionCycle, TwentyStartsRestartsAndLeavesLeaveNothingOver) {
    ScriptedPlayer player({.ticks_per_frame = 30});
    std::vector<Holdings> started, left;
    std::vector<size_t> run_time_bytes;
    for (auto* list : {&started, &left}) list->reserve(20);
    run_time_bytes.reserve(20);
    for (int round = 0; round < 20; ++round) {
        ASSERT_TRUE(player.StartMission());
        for (int life = 0; life < 2; ++life) {
            player.Wait(Seconds(0.5));
            player.Click();
            ASSERT_TRUE(player.RestartMission());
            player.Wait(Seconds(0.5));
            if (life == 0) started.push_back(Held());
        }
        EXPECT_EQ(Held(), started.back()) << "a restart, in round " << round;
        ASSERT_TRUE(player.LeaveMission());
        left.push_back(Held());
        run_time_bytes.push_back(RunTimeBytes());
    }
    EXPECT_EQ(started.back(), started[1]);
    EXPECT_EQ(left.back(), left[1]);
    EXPECT_EQ(left.back().world_objects, 0u);
    EXPECT_LE(run_time_bytes.back(), run_time_bytes[4] + 16384);  // the allocator keeps some at hand
}

PLAY(MissionCycle, OneThatFailsToLoadSaysWhyAndTheNextStarts) {
    ScriptedPlayer player;
    const SampleGame& folder = player.Folder();
    for (const char* name : {"gone", "noground", "short", "garbled", "good"}) PutMission(folder, name, kSkirmish);
    player.Launch();

    std::string bytes = folder.Read("good.bms");
    folder.Put("short.bms", AsBytes(bytes.substr(0, bytes.size() / 2)));
    folder.Put("garbled.bms", AsBytes("JUNK" + bytes.substr(4)));
    folder.Put("noground.bms", AsBytes(bytes.replace(bytes.find("isle1"), 5, "isle9")));
    std::filesystem::remove("gone.bms");

    for (const auto& [file, named] : {std::pair{"gone.bms", "gone.bms"},
                                      {"noground.bms", "isle9"},
                                      {"short.bms", "short.bms"},
                                      {"garbled.bms", "garbled.bms"}}) {
        EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(player.StartMission(file)); }), HasSubstr(named));
        EXPECT_THAT(menu_GetText({}, "MESSAGE"), HasSubstr("needs files")) << file;
        ASSERT_TRUE(player.StartMission("good.bms")) << "after " << file;
        player.Wait(Seconds(0.5));
        ASSERT_TRUE(player.LeaveMission());
    }

    // Errors that were only listed on the way end it too, once.
    player.WhileLoading([] { sys_AddError(LoadError::kFileNotFound, "crate.3di", "Models"); });
    EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(player.StartMission("good.bms")); }), HasSubstr("crate.3di"));
    ASSERT_TRUE(player.StartMission("good.bms"));

    // The file may also go while it is being played.
    std::filesystem::remove("good.bms");
    EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(player.RestartMission()); }), HasSubstr("good.bms"));
    EXPECT_TRUE(player.StartMission());
}

PLAY(MissionCycle, EscapeAbandonsTheLoadAndANameWithAPathIsRefused) {
    ScriptedPlayer player;
    player.WhileLoading([&] { player.Hold(kKeyEscape); });
    EXPECT_FALSE(player.StartMission());
    EXPECT_TRUE(player.IsInMenu());
    player.Release(kKeyEscape);

    ASSERT_TRUE(player.StartMission());
    GameRecord.mission_file = "../m1_range.bms";
    MissionState = MissionCode::kNextMission;
    EXPECT_THAT(ErrorsOf([&] { EXPECT_TRUE(player.WaitUntil([&] { return player.IsInMenu(); }, 8)); }),
                HasSubstr("no name for a mission"));
}

PLAY(MissionCycle, WithoutAPlayerStartItIsRefusedAndAnotherBegins) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "empty", "terrain isle1\nplace \"Galesworn Rifleman\" 270 -496 side 2");
    ErrorsOf([&] { EXPECT_FALSE(player.StartMission("empty.bms")); });
    EXPECT_TRUE(player.IsInMenu());
    EXPECT_TRUE(player.StartMission());
}

PLAY(MissionCycle, HeTakesWhatHeCarriesIntoTheNextMissionAndItsRestart) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "first", kStroll);
    PutMission(player.Folder(), "second", kStroll);
    ASSERT_TRUE(player.StartMission("first.bms"));
    player.Wait(Seconds(2));
    const int full_clip = player_HeldSlot()->clip_rounds;
    player.Click();
    player.Wait(Seconds(1));
    const int left = player_HeldSlot()->clip_rounds;
    ASSERT_LT(left, full_clip);

    GameRecord.mission_file = "second.bms";
    MissionState = MissionCode::kNextMission;
    player.Wait(Seconds(2));
    ASSERT_TRUE(player.IsInMission());
    EXPECT_EQ(player_HeldSlot()->clip_rounds, left);
    player.Click();
    player.Wait(Seconds(1));
    ASSERT_TRUE(player.RestartMission());
    player.Wait(Seconds(1));
    EXPECT_EQ(player_HeldSlot()->clip_rounds, left);
}

PLAY(MissionCycle, TenMinutesOfRandomKeysDoNoHarm) {
    ScriptedPlayer player({.ticks_per_frame = 30});
    PutMission(player.Folder(), "skirmish", kSkirmish);
    std::vector<int> keys = {kKeyShift, kKeyCtrl, kKeyBackspace, kKeyBackslash};
    player.Launch();
    for (const KeyAction& action : KeyActions) {
        for (const int key : {action.key1, action.key2}) {
            const bool interrupts = action.category == ActCategory::kSystem;
            if (key != 0) keys.insert(keys.end(), interrupts ? 1 : 4, key);
        }
    }
    const char* seed = std::getenv("GALESWORN_SEED");
    std::mt19937 random(seed ? std::atoi(seed) : 1);
    for (uint32_t played = 0; played < Seconds(600);) {
        if (player.IsInMenu()) {
            ASSERT_TRUE(player.StartMission("skirmish.bms"));
            if (random() % 4 != 0) MakeHimTough(player);
        }
        const uint32_t before = gameTick;
        Fidget(player, random, keys);
        if ((input_IsTyping() || SessionClock.paused) && random() % 8 == 0) player.Press(kKeyEscape);
        played += gameTick > before ? gameTick - before : 0;
        ASSERT_FALSE(player.HasEnded());
    }
}

}  // namespace
