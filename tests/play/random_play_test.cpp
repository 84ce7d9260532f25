// A child at the keyboard: random keys, clicks and movements over menus and missions, with saves, loads, restarts and
// changes of resolution. The same seed plays the same. The ordinary run takes half a minute of the game's time; an hour
// is for the long nights:
//
//     GALESWORN_SEED=7 build/test/tests_play --gtest_also_run_disabled_tests --gtest_filter='*RandomPlay.DISABLED*'
#include <unistd.h>

#include <cstdio>
#include <random>

#include "browser/controls/combo_box.h"
#include "browser/controls/list.h"
#include "browser/window_roles.h"
#include "code/dcb_pool.h"
#include "code/seats/seats.h"
#include "glib/glib.h"
#include "glib/object.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "menus/options/options.h"
#include "picture/video/video.h"
#include "platform/gfx/device.h"
#include "session/game_loop.h"
#include "session/input/key_actions.h"
#include "session/input/text_entry.h"
#include "session/overlays.h"
#include "session/session.h"
#include "settings/mission_list.h"
#include "tests/support/network_game.h"
#include "tests/support/run_time_heap.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

constexpr unsigned kMostRealSecondsOfAStep = 400;  // a step that takes longer hangs

uint32_t SeedFromEnvironment() {
    const char* seed = std::getenv("GALESWORN_SEED");
    return seed ? std::atoi(seed) : 1;
}

struct Held {
    size_t heap, run_time_bytes;
    int graphics_objects, device_objects;
};

void CollectWorkable(_Window& window, std::vector<_Window*>& found) {
    if (!window.IsVisible()) return;
    const std::string& name = window.GetName();
    if (window.IsActive() && name != "EXIT" && name != "UPDATE") found.push_back(&window);
    for (_Window* child : window.GetChildren()) CollectWorkable(*child, found);
}

class Child : public ScriptedPlayer {
public:
    explicit Child(uint32_t seed) : ScriptedPlayer({.ticks_per_frame = 30, .opening = true}), random_(seed) {
        Launch();
        first_mode_ = VideoSystem;
        for (const KeyAction& action : KeyActions) {
            if (action.id == kActionQuit) continue;
            if (!std::string_view(action.config_name).empty()) commands_.emplace_back(action.config_name);
            for (const int key : {action.key1, action.key2}) {
                if (key != 0) keys_.insert(keys_.end(), action.category == ActCategory::kSystem ? 1 : 4, key);
            }
        }
        keys_.insert(keys_.end(), {kKeyShift, kKeyCtrl, kKeyBackspace, kKeyEnter, kKeyEscape});
    }

    void RoamMenus(int steps) {
        for (int step = 0; step < steps && IsInMenu(); ++step) {
            alarm(kMostRealSecondsOfAStep);
            if (Menu.browser->GetScreenName() == "STARTUP" || Below(6) != 0) {
                ClickAnything();
            } else {
                Press(AnyKey());
            }
            Wait(1 + Below(20));
        }
    }

    // One of those for a single player.
    bool StartAnyMission() {
        std::vector<std::string> files;
        if (!GoToTitle() || !ClickWindow("SP")) return false;
        const auto* list = menu_Find<_ListWnd>({}, "IA_LIST");
        for (int item = 0; list && item < list->GetItemCount(); ++item)
            files.push_back(missionlist_Entries()[list->GetItemValue(item)].file_name);
        if (files.empty()) return false;
        return Start(files[next_mission_++ % files.size()]);
    }

    // With nobody else there.
    bool HostAnyGame() {
        constexpr const char* kFiles[] = {"quay.bms",      "hilltop.bms",  "farmgate.bms", "headland.bms",
                                          "cape.bms",      "lowwater.bms", "twocamps.bms", "aerial.bms",
                                          "southroad.bms", "fourposts.bms"};
        const MissionInfo* mission = missionlist_Find(kFiles[next_hosted_++ % std::size(kFiles)]);
        if (!mission || !GoToTitle()) return false;
        Tell("hosts " + mission->file_name);
        return HostRotation(*this, {*mission}, SessionRole::kPlayingHost) != 0;
    }

    bool Start(const std::string& file) {
        Tell(file);
        if (!ChooseMission(file)) return false;
        for (int presses = 0; presses < Seconds(10) && !IsInMission() && !IsInMenu(); ++presses) Press(kKeyShift);
        return IsInMission();
    }

    void RoamMission(double seconds) {
        const uint64_t end = state_Totals.ticks + Seconds(seconds);
        while (state_Totals.ticks < end && !IsInMenu() && !HasEnded()) {
            alarm(kMostRealSecondsOfAStep);
            const uint32_t before = gameTick;
            if (IsInMission() && Below(40) == 0) {
                DoSomethingBig();
            } else if (menu_IsOpenInGame() && Below(2) == 0) {
                ClickAnything();
            } else {
                Fidget();
            }
            if ((input_IsTyping() || SessionClock.paused) && Below(8) == 0) Press(kKeyEscape);
            if (IsInMission() && LocalPlayer.dcb && Soldier().hit_points > 0 && gameTick > before)
                ticks_alive += gameTick - before;
        }
        LetGo();
    }

    // From wherever he is.
    bool GoToTitle() {
        LetGo();
        for (int tries = 0; tries < 60 && !HasEnded(); ++tries) {
            if (IsInMenu() && Menu.browser->GetScreenName() == "STARTUP") return true;
            const auto* leave = menu_IsOpenInGame() ? menu_Find<_Window>({}, "ABORT") : nullptr;
            if (leave && leave->IsActive() && ClickWindow("ABORT") && ClickWindow("CONFIRM_YES")) continue;
            if (OverlayState.mission_prompt) Press('Y');  // a host's own screen has no menu
            if ((IsInMenu() || menu_IsOpenInGame()) && tries % 8 == 7) ClickAnything();
            Press(WndRoles.focus ? kKeyEnter : kKeyEscape);  // a field that is typed into has all keys
            Wait(10);
        }
        if (HasEnded()) {
            ADD_FAILURE() << "he has quit the game: try another seed";
            return false;
        }
        ADD_FAILURE() << "he is stuck on " << Menu.browser->GetScreenName() << ", where he can work " << Workable();
        return false;
    }

    // In the title, after the same short mission, at the same resolution.
    Held Measure() {
        const VideoState before = VideoSystem;
        EXPECT_TRUE(GoToTitle());
        options_ChangeMode(first_mode_);
        EXPECT_TRUE(Start("m1_range.bms"));
        EXPECT_TRUE(GoToTitle());
        const Held held = {HeapBytesInUse(), RunTimeBytes(), static_cast<int>(GObject::LiveCount()),
                           static_cast<int>(GLib::GetDevice()->LiveObjectCount())};
        options_ChangeMode(before);
        return held;
    }

    bool talks = false;
    uint64_t ticks_alive = 0;  // in missions that were not paused

private:
    static std::string Workable() {
        std::string names;
        std::vector<_Window*> windows;
        if (auto* root = menu_Find<_Window>({}, Menu.browser->GetScreenName())) CollectWorkable(*root, windows);
        for (const _Window* window : windows) names += window->GetName() + ' ';
        for (const auto& [role, window] : {std::pair{"; focus ", WndRoles.focus},
                                           {"; capture ", WndRoles.capture},
                                           {"; overlay ", WndRoles.overlay}})
            if (window) names += role + window->GetName();
        return names;
    }

    int Below(int count) { return static_cast<int>(random_() % count); }
    int AnyKey() { return keys_[Below(static_cast<int>(keys_.size()))]; }

    void Tell(const std::string& what) const {
        if (!talks) return;
        std::printf("%7.1f s: %s\n", state_Totals.ticks / 62.5, what.c_str());
        std::fflush(stdout);
    }

    void LetGo() {
        for (const Button button : {Button::kLeft, Button::kRight, Button::kMiddle}) Release(button);
        for (const int key : keys_) Release(key);
        Wait(2);
    }

    void Fidget() {
        switch (Below(10)) {
            case 0: Hold(static_cast<Button>(Below(3))); break;
            case 1: Release(static_cast<Button>(Below(3))); break;
            case 2: TurnWheel(Below(5) - 2); break;
            case 3: MoveMouse(Below(801) - 400, Below(81) - 40); break;
            case 4: Hold(AnyKey()); break;
            case 5:
            case 6: Release(AnyKey()); break;
            default: Press(AnyKey(), Below(5) == 0 ? kKeyCtrl : kKeyNone);
        }
        Wait(1 + Below(30));
    }

    // Somewhere in a window of the page, perhaps with a pull.
    void ClickAnything() {
        const std::string page(Menu.browser->GetScreenName());
        _Window* root = menu_Find<_Window>({}, page);
        std::vector<_Window*> windows;
        if (root) CollectWorkable(*root, windows);
        if (windows.empty()) return Fidget();
        if (page != page_) Tell("page " + page);
        page_ = page;
        const gfx::Rect place = Menu.browser->ScaleRect(windows[Below(static_cast<int>(windows.size()))]->ScreenRect());
        PointAt({place.left + Below(std::max(1, place.right - place.left)),
                 place.top + Below(std::max(1, place.bottom - place.top))});
        Wait(2);
        if (Below(8) != 0) return Click(Below(10) == 0 ? Button::kRight : Button::kLeft);
        Hold(Button::kLeft);
        MoveMouse(Below(201) - 100, Below(201) - 100);
        Wait(2);
        Release(Button::kLeft);
    }

    void DoSomethingBig() {
        switch (Below(8)) {
            case 0: return Save();
            case 1: return Load();
            case 2: Tell("restart"); return void(RestartMission());
            case 3: return ChangeResolution();
            case 4: return Command("ironhide");
            case 5: return Command(commands_[Below(static_cast<int>(commands_.size()))]);
            default: return Board();
        }
    }

    void Save() {
        Tell("save");
        Press(kKeyPause);
        Press('S');
        TypeLine("x" + std::to_string(Below(100)));
    }

    void Load() {
        Tell("load");
        Press(kKeyPause);
        Press('1' + Below(3));
    }

    void Command(const std::string& line) {
        Tell("console: " + line);
        Press(kKeyBackquote);
        TypeLine(line);
    }

    void ChangeResolution() {
        const VideoState mode = {.windowed = Below(2) == 0, .mode = 1 + Below(kMode1920x1080)};
        Tell("mode " + std::to_string(mode.mode));
        options_ChangeMode(mode);
    }

    // He stands beside a vehicle or a gun, and gets in.
    void Board() {
        std::vector<DCB*> free;
        for (const PoolId pool : kAllPools) {
            for (DCB& object : dcb_Objects(pool)) {
                if (!dcb_IsPerson(object) && seat_FindFree(nullptr, object)) free.push_back(&object);
            }
        }
        if (free.empty() || !LocalPlayer.dcb || Soldier().controlled) return Press('G');
        DCB& vehicle = *free[Below(static_cast<int>(free.size()))];
        Tell("vehicle " + std::to_string(vehicle.type_index));
        const Seat seat = *seat_FindFree(nullptr, vehicle);
        const FixVec3 place = seat_MountMatrix(*seat.carrier, seat.point);
        Soldier().loc.pos = Soldier().prev_loc.pos = place - Metres(1.5, 0);
        AimAt(place);
        Press('G');
        Hold('W');
    }

    std::mt19937 random_;
    std::vector<int> keys_;
    std::vector<std::string> commands_;
    std::string page_;
    size_t next_mission_ = 0, next_hosted_ = 0;
    VideoState first_mode_;
};

}  // namespace

PLAY(RandomPlay, HalfAMinuteOfItDoesNoHarm) {
    Child child(SeedFromEnvironment());
    child.RoamMenus(40);
    ASSERT_TRUE(child.StartAnyMission());
    child.RoamMission(30);
    ASSERT_TRUE(child.GoToTitle());
}

PLAY(RandomPlay, DISABLED_AnHourOfItDoesNoHarmAndLeavesNothingOver) {
    const uint32_t seed = SeedFromEnvironment();
    Child child(seed);
    child.talks = true;
    Held first = {};
    for (int round = 0; state_Totals.ticks < Seconds(3600) || round < 2; ++round) {
        child.RoamMenus(150);
        ASSERT_TRUE(child.StartAnyMission());
        child.RoamMission(180);
        ASSERT_TRUE(child.HostAnyGame());
        child.RoamMission(60);
        if (round % 4 != 1) continue;
        const Held now = child.Measure();
        if (round == 1) first = now;
        std::printf("seed %u, %4.0f s: heap %zu, run time %zu, graphics objects %d, device objects %d, alive %.0f s\n",
                    seed, state_Totals.ticks / 62.5, now.heap, now.run_time_bytes, now.graphics_objects,
                    now.device_objects, child.ticks_alive / 62.5);
        EXPECT_NEAR(double(now.heap), double(first.heap), 200'000);
        EXPECT_LT(now.run_time_bytes, first.run_time_bytes + 1'000'000);
        EXPECT_EQ(now.graphics_objects, first.graphics_objects);
        EXPECT_EQ(now.device_objects, first.device_objects);
    }
}
