// menus/main_menu.cpp
//
// The state "MainMenu": the browser between the games, and what it tells the game.
#include <utility>

#include "audio/music.h"
#include "audio/sound_system.h"
#include "core/files/expansion.h"
#include "core/state.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "glib/device/frame.h"
#include "glib/glib.h"
#include "menus/game_data.h"
#include "menus/menu.h"
#include "menus/menu_input.h"
#include "menus/menu_states.h"
#include "menus/movies.h"
#include "menus/multiplayer/hosting.h"
#include "menus/multiplayer/pages.h"
#include "menus/online/online.h"
#include "menus/options/options.h"
#include "menus/pages.h"
#include "menus/player/character_preview.h"
#include "menus/updater.h"
#include "picture/video/video.h"
#include "server/administration/admin.h"
#include "server/host.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"

namespace {

constexpr char kCookieFile[] = "vh_cdata.coo";
constexpr char kGameVersion[] = "3";
constexpr float kFarthestDepth = 0.999f;

// The browser's events

void FollowScreenMusic() {
    if (const std::optional<int> value = Menu.browser->GetScreenMusicVar()) music_SetVar(kMusicVarBuilding, *value);
}

void Run(void (*routine)()) {
    if (routine) routine();
}

void OnScreenEvent(HostEvent event, std::string_view screen) {
    if (const MenuPage* page = menu_PageOf(screen)) {
        if (event == kScreenBuilt) Run(page->load);
        if (event == kScreenDestroyed) Run(page->release);
        if (event == kScreenEntered) Run(page->show);
        if (event == kScreenLeft) Run(page->hide);
    }
    if (event == kScreenEntered) FollowScreenMusic();
}

// The service may send a host's page of its own.
void OnWindowChanged(const HostMsg& change) {
    const bool was_made = change.value != 0;
    if (!was_made || !str_EqualNoCase(change.text, kOnlineScreen)) return;
    if (str_EqualNoCase(change.name, "HOSTMNX")) {
        kHostPage.load();
        kHostPage.show();
    }
    online_OnWindow(change.name);
}

void OnBrowserEvent(WndCode code, const WndMsg& message, intptr_t) {
    const auto event = static_cast<HostEvent>(code);
    const auto& host = static_cast<const HostMsg&>(message);
    switch (event) {
        case kScreenBuilt:
        case kScreenDestroyed:
        case kScreenEntered:
        case kScreenLeft: return OnScreenEvent(event, message.name);
        case kJoinTitle: return online_OnJoinTitle(host.text);
        case kJoinRecord: return online_OnServerChosen(std::to_string(host.value));
        case kRestartTitle: return menu_LeaveOnlineService();
        case kLanSearch: return online_OnLanSearch();
        case kLanJoin: return online_OnLanJoin(host.id);
        case kWindowChanged: return OnWindowChanged(host);
        case kFetchFailed:
            if (host.value == 1) menu_ShowError(menu_PageText("ERR_CANTOPENURL"));
            return;
        case kAppMessage:
            if (str_EqualNoCase(host.text, "UPDATE")) menu_LaunchUpdater();
            return;
        default: return;
    }
}

// The state

// The sound may come on while the menu is open: he was at another window when the program started, or had no
// headphones on.
void StartMusic() {
    if (Menu.music_started || !sfx_SoundOn) return;
    Menu.music_started = true;
    const ExpansionFiles& files = sys_ExpansionFiles();
    music_Play(files.menu_music_bank, files.menu_music_script, "music");
    music_SetVolume(GameCfg.music_volume);
    FollowScreenMusic();
}

void MakeBrowser() {
    Menu.browser = mnu_Create(HudScreen.width, HudScreen.height, kGameVersion,
                              sys_StartSwitches.browser_dump ? uint32_t{kMenuSessionLog} : 0);
    Menu.browser->LoadDefines("menu_style.mns");
    Menu.browser->LoadCookies(kCookieFile);
    online_RememberLogin(GameCfg.rememberlogin != 0);
    Menu.browser->AddHandler({}, {}, kAllEvents, OnBrowserEvent);
    Menu.browser->LoadPage("main.mnu");
    Menu.browser->SetScreen("STARTUP", true);
}

void ComeBack() {
    Mouse_CenterCursor();  // a game leaves it on the pages' headings
    Menu.browser->SetResolution(HudScreen.width, HudScreen.height);
    Menu.browser->PopToHistoryMark(true);
    if (!Menu.pending_error.empty()) {
        menu_ShowError(std::exchange(Menu.pending_error, {}));
    } else if (Menu.return_to_online) {
        Menu.browser->PopScreen(true);
        online_OpenStartPage();
    }
}

// What could not be written is known here alone. He hears of it once, while he can still do something about it.
void ReadSettings() {
    static bool told = false;
    const bool unwritten = cfg_Unwritten || profile_Unwritten;
    if (unwritten && !told && Menu.pending_error.empty()) Menu.pending_error = kNothingKept;
    told = unwritten;
    // Whoever hosts may have written to the file while his server ran.
    const bool is_edited = sys_StartSwitches.serve_only && Server.missions_started > 0;
    if (!cfg_Unwritten) cfg_Load(is_edited ? CfgMistakes::kReported : CfgMistakes::kPassedOver);
    if (!profile_Unwritten) profile_Load();
}

void Enter() {
    ReadSettings();
    GameCfg.quality_limits = vid_SettingLimits();
    GLib::SetGamma(GameCfg.gamma);
    if (sys_StartSwitches.serve_only) return host_ServeOnly();
    if (std::exchange(Menu.play_intro, false)) menu_PlayIntro();

    state_Switch(nullptr);
    Menu.redraw = false;
    state_MusicActive = true;
    game_LoadFonts();
    menu_OpenBackgroundMovies();
    Menu.browser ? ComeBack() : MakeBrowser();
    Menu.browser->SetSoundLevel(static_cast<uint8_t>(GameCfg.SFXLevel));
    menu_TakeInput();
}

int32_t Tick() {
    sys_PumpMessages();
    if (sys_QuitFlag || MissionState == MissionCode::kQuit) {
        profile_Save();  // whoever closes the window means what "EXIT" says
        Menu.destroy_on_leave = true;
        state_Switch(nullptr);
        return 1;
    }
    if (state_Next) return 1;
    StartMusic();
    Menu.browser->Update();
    Menu.redraw = true;
    options_Tick();
    charpreview_Frame();
    lan_Tick();
    online_Tick();
    admin_Frame();
    if (Menu.reload_requested && options_State() == OptionsState::kNone) {
        Menu.reload_requested = false;
        data_ReloadFromMenu(Menu.next_expansion);
    }
    return state_Next != nullptr;
}

void Draw() {
    if (!Menu.browser || !Menu.redraw || GLib::CheckDevice() != GERR_OK) return;
    GLib::SetClearDepth(kFarthestDepth);
    GLib::SetClearColor(0);
    if (GLib::BeginScene() != GERR_OK) return;
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    movie_DrawAll();
    Menu.browser->Draw();
    Menu.redraw = false;
    GLib::EndScene();
    GLib::Present();
}

void Leave() {
    if (!Menu.browser) return;  // a server has no pages
    game_ReleaseFonts();
    menu_CloseBackgroundMovies();
    menu_ReleaseInput();
    mnu_UpdateCaches();
    Menu.redraw = state_MusicActive = false;
    if (std::exchange(Menu.destroy_on_leave, false)) {
        menu_Shutdown();
    } else {
        Menu.return_to_online = str_EqualNoCase(Menu.browser->GetScreenName(), kOnlineScreen);
        Menu.browser->StopLoading();  // nothing of the online service shall come up over the game
        Menu.browser->PushHistoryMark();
        Menu.browser->LeaveScreen();
    }
    hiscore_Save();
}

}  // namespace

const GameState kMainMenuState = {"MainMenu", Enter, Tick, Draw, Leave, "startup"};

void menu_Shutdown() {
    if (!Menu.browser) return;
    Menu.browser->SaveCookies(kCookieFile);
    mnu_Destroy(std::exchange(Menu.browser, nullptr));
}

void menu_DrawNow() {
    Menu.redraw = true;
    Draw();
}
