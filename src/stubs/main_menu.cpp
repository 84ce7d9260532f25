// stubs/main_menu.cpp
//
// Stands in for the menus until menus/ is built: one page, on which the player chooses a mission and the display mode.
// When the program has just started and he presses no key, the sample mission starts by itself.
#include <algorithm>
#include <utility>

#include "core/switches.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "glib/images/image_import.h"
#include "glib/load_screen.h"
#include "glib/text/text_draw.h"
#include "menus/game_cfg.h"
#include "menus/menu_states.h"
#include "menus/settings/mission_list.h"
#include "menus/settings/single_player.h"
#include "render/video/video.h"
#include "session/game_loop.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/keyboard.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "session/session_info.h"
#include "stubs/main_menu.h"

namespace {

// Runs the menu as one state of the game: Enter loads the picture and fonts, Tick turns keys into
// choices and starts the mission, Draw applies the wanted display mode and paints the page, and
// Leave releases what Enter loaded. The chosen mission and the message are kept in MainMenu, the
// wanted mode in g_wanted, which the key handler changes and Draw acts on. After a mission,
// AfterMission turns its outcome into the message and switches back to the menu unless the program
// is to quit.
constexpr char kSampleMission[] = "range1.bms";
constexpr uint32_t kNextSizeKey = kKeyF1 + 1;
constexpr uint32_t kFullScreenKey = kKeyF1 + 2;
// Must stay in ascending order of DisplayMode, because OnKey searches it with upper_bound.
constexpr DisplayMode kSizes[] = {kMode640x480, kMode1024x768, kMode1280x720, kMode1920x1080};
constexpr Argb kTextColor = 0xFFF6EEDE;

// Keys change only this copy. FollowWantedMode applies it at the next Draw.
VideoState g_wanted;
// Lowered once per Tick, so the twentieth quiet call starts the mission. It then stays 0, and a
// later return to the menu waits for the player.
int g_ticks_to_start = 20;  // 0 once a key was pressed
bool g_first_visit = true;

void ChooseNextMission(int step) {
    const std::span<const MissionInfo> missions = missionlist_Entries();
    if (missions.empty()) return;
    const MissionInfo* chosen = missionlist_Find(MainMenu.mission_file);
    // Adding the size keeps the sum from going negative before the remainder. With 5 missions, one
    // step back from the first gives 0 - 1 + 5 = 4, the last; one step on from the last gives 4 +
    // 1 + 5 = 10, which wraps to 0. A file that is not in the list leads to the first mission.
    const ptrdiff_t next = chosen ? chosen - missions.data() + step + std::ssize(missions) : 0;
    MainMenu.mission_file = missions[next % missions.size()].file_name;
}

void StartMission() {
    // On failure this returns before it switches the state, so the player stays in the menu.
    if (!sp_HostMission(MainMenu.mission_file)) return;
    server_ResetTimers();
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
}

void OnKey(uint32_t key) {
    // Any key stops the countdown, even one without a function. Clearing it here, before
    // StartMission, also keeps Tick from starting the mission a second time in the same call.
    g_ticks_to_start = 0;
    if (key == kKeyEscape) MissionState = MissionCode::kQuit;
    if (key == kKeyEnter) StartMission();
    if (key == kKeyUp || key == kKeyDown) ChooseNextMission(key == kKeyUp ? -1 : 1);
    if (key == kFullScreenKey) g_wanted.windowed = !g_wanted.windowed;
    if (key == kNextSizeKey) {
        // Takes the first size above the wanted one, which also works when the current mode is not
        // in the list. Past the last entry it wraps to the first.
        const auto larger = std::ranges::upper_bound(kSizes, g_wanted.mode);
        g_wanted.mode = larger == std::end(kSizes) ? kSizes[0] : *larger;
    }
}

void FollowWantedMode() {
    if (g_wanted != VideoSystem && vid_ChangeDisplayMode(g_wanted)) {
        GameCfg.game_res = VideoSystem.mode;
        // True for pictures wider than 3:2. At 1280x720 it compares 2560 with 2160 and holds; at
        // 1024x768 it compares 2048 with 2304 and does not.
        GameCfg.quality.display_16x9 = HudScreen.width * 2 > HudScreen.height * 3;
        // The fonts are loaded for a screen width, so a new mode needs them again.
        game_LoadFonts(HudScreen.width);
    }
    // Copied back after a refused change too, or the same change would be tried again on each
    // frame.
    g_wanted = VideoSystem;
}

void Enter() {
    if (std::exchange(g_first_visit, false)) {
        MainMenu.mission_file = kSampleMission;
        // A program that only serves, or one without the sample mission, waits in the menu instead
        // of starting by itself.
        if (sys_StartSwitches.serve_only || !missionlist_Find(kSampleMission)) g_ticks_to_start = 0;
    }
    g_wanted = VideoSystem;
    PffImage picture;
    if (ImportPCXFromPff32(picture, "loadscrn.pcx") == ImportResult::kOk) vid_CreateLoadScreen(picture);
    game_LoadFonts(HudScreen.width);
}

int32_t Tick() {
    sys_PumpMessages();
    if (sys_QuitFlag) return 1;
    while (const std::optional<KeyEvent> event = key_GetEvent()) {
        // Repeats of a held key are skipped, so holding F3 does not flip between window and full
        // screen.
        if (!event->repeat) OnKey(event->key);
    }
    if (g_ticks_to_start > 0 && --g_ticks_to_start == 0) StartMission();
    return state_Next != nullptr || MissionState == MissionCode::kQuit;
}

void DrawTexts() {
    const MissionInfo* chosen = missionlist_Find(MainMenu.mission_file);
    // The positions suit a page 1024 wide: 512 is its middle, and 24 and 1000 leave equal margins
    // at the sides.
    font_DrawCentreScaled(GameFonts.bold, {512, 620}, kTextColor, MainMenu.message);
    font_DrawCentreScaled(GameFonts.title, {512, 654}, kTextColor,
                          chosen && !chosen->title.empty() ? chosen->title : MainMenu.mission_file);
    font_DrawCentreScaled(GameFonts.bold, {512, 704}, kTextColor,
                          "<c7D5934>Enter<co>  play      <c7D5934>Up, Down<co>  mission      <c7D5934>F2<co>  next "
                          "size      <c7D5934>F3<co>  window or full screen      <c7D5934>Esc<co>  quit");
    font_DrawLeftScaled(GameFonts.bold, {24, 734}, kTextColor,
                        text_Format("%d x %d", {HudScreen.width, HudScreen.height}));
    font_DrawRightScaled(GameFonts.bold, {1000, 734}, kTextColor, sys_VersionText);
}

void Draw() {
    // Done before the scene is opened, so that the page is drawn with the new size and fonts.
    FollowWantedMode();
    if (GLib::CheckDevice() != GERR_OK || GLib::BeginScene() != GERR_OK) return;
    GLib::SetClearColor(0);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    vid_DrawLoadScreenImage();
    DrawTexts();
    GLib::EndScene();
    GLib::Present();
}

void Leave() {
    game_ReleaseFonts();
    vid_ReleaseLoadScreen();
}

const char* HowItEnded() {
    // Tested before the result, since a mission that could not be loaded would otherwise be
    // reported by whatever the result holds.
    if (MissionState == MissionCode::kBadMission)
        return "Error - Mission requires assets or an expansion that is not present";
    if (MissionRun.result == MissionResult::kOpen) return "";
    return MissionRun.result == MissionResult::kWon ? "Mission accomplished" : "Mission failed";
}

int32_t AfterMission() {
    game_EndSessionCleanup();
    // Reads MissionState and MissionRun after the cleanup, so the cleanup must leave both as the
    // mission set them.
    MainMenu.message = HowItEnded();
    if (MissionState != MissionCode::kQuit && !sys_QuitFlag) state_Switch(&kMainMenuState);
    return 1;
}

}  // namespace

const GameState kMainMenuState = {"MainMenu", Enter, Tick, Draw, Leave, "startup"};
// Has no function for entering: its one Tick does all the work and answers 1 at once.
const GameState kPostMenuState = {"Post Menu", nullptr, AfterMission};
