// stubs/main_menu.cpp
//
// Stands in for the main menu until menus/ is built: it flies round the sample island, lets the player try the display
// modes on that and on the loading picture, and ends the program on Escape or when the window closes.
#include <algorithm>
#include <utility>

#include "core/switches.h"
#include "core/sys.h"
#include "core/text/text.h"
#include "glib/images/image_import.h"
#include "glib/load_screen.h"
#include "glib/text/text_draw.h"
#include "menus/game_cfg.h"
#include "menus/menu_states.h"
#include "render/video/video.h"
#include "session/input/keyboard.h"
#include "session/session.h"
#include "stubs/flight.h"

namespace {

constexpr uint32_t kPictureKey = kKeyF1;
constexpr uint32_t kNextSizeKey = kKeyF1 + 1;
constexpr uint32_t kFullScreenKey = kKeyF1 + 2;
constexpr DisplayMode kSizes[] = {kMode640x480, kMode1024x768, kMode1280x720, kMode1920x1080};

constexpr Argb kTextColor = 0xFFF6EEDE;
constexpr int kTicksPerPercent = 2;

VideoState g_wanted;
FontRef g_font;
int g_picture_ticks = 0;
bool g_flying = false;
bool g_picture_wanted = false;

// At its own size a font is crisp, so a larger screen gets a larger font, not a stretched one.
void LoadFont() {
    font_Release(g_font);
    g_font = font_Create(HudScreen.height < 700    ? "Arial12b.fnt"
                         : HudScreen.height < 1000 ? "Arial16b.fnt"
                                                   : "Arial22.fnt");
}

int NextSize(int mode) {
    const auto larger = std::ranges::upper_bound(kSizes, mode);
    return larger == std::end(kSizes) ? kSizes[0] : *larger;
}

void FollowWantedMode() {
    if (g_wanted == VideoSystem) return;
    if (vid_ChangeDisplayMode(g_wanted)) {
        GameCfg.game_res = VideoSystem.mode;
        LoadFont();
    }
    g_wanted = VideoSystem;
}

void Enter() {
    g_wanted = VideoSystem;
    PffImage picture;
    if (ImportPCXFromPff32(picture, "loadscrn.pcx") == ImportResult::kOk) vid_CreateLoadScreen(picture);
    g_flying = !sys_StartSwitches.serve_only && flight_Load();
    g_picture_wanted = false;
    LoadFont();
}

bool ShowsPicture() { return g_picture_wanted || !g_flying; }

void OnKey(uint32_t key) {
    if (key == kKeyEscape) MissionState = MissionCode::kQuit;
    if (key == kPictureKey) g_picture_wanted = !g_picture_wanted;
    if (key == kNextSizeKey) g_wanted.mode = NextSize(g_wanted.mode);
    if (key == kFullScreenKey) g_wanted.windowed = !g_wanted.windowed;
}

int32_t Tick() {
    sys_PumpMessages();
    while (const std::optional<KeyEvent> event = key_GetEvent()) {
        if (!event->repeat) OnKey(event->key);
    }
    g_picture_ticks = ShowsPicture() ? g_picture_ticks + 1 : 0;
    if (g_flying) flight_Tick();
    return sys_QuitFlag || MissionState == MissionCode::kQuit;
}

void DrawTexts() {
    const std::string mode = text_Format(
        "%d x %d, %s", {HudScreen.width, HudScreen.height, VideoSystem.windowed ? "in a window" : "full screen"});
    font_DrawLeftScaled(g_font, {24, 734}, kTextColor, mode);
    font_DrawRightScaled(g_font, {1000, 734}, kTextColor, sys_VersionText);
    font_DrawCentreScaled(g_font, {512, 704}, kTextColor,
                          "<c7D5934>F1<co>  island or picture      <c7D5934>F2<co>  next size      "
                          "<c7D5934>F3<co>  window or full screen      <c7D5934>Esc<co>  quit");
}

bool BeginPictureFrame() {
    if (GLib::BeginScene() != GERR_OK) return false;
    GLib::SetClearColor(0);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    vid_DrawLoadScreenImage();
    vid_DrawLoadGauge(std::min(g_picture_ticks / kTicksPerPercent, 100));
    return true;
}

void Draw() {
    FollowWantedMode();
    if (GLib::CheckDevice() != GERR_OK) return;
    if (!(ShowsPicture() ? BeginPictureFrame() : flight_BeginFrame(flight_Eye()))) return;
    DrawTexts();
    GLib::EndScene();
    GLib::Present();
}

void Leave() {
    font_Release(g_font);
    vid_ReleaseLoadScreen();
    if (std::exchange(g_flying, false)) flight_Unload();
}

}  // namespace

const GameState kMainMenuState = {"MainMenu", Enter, Tick, Draw, Leave, "startup"};
