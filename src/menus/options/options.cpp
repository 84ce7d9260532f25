// menus/options/options.cpp
#include "menus/options/options.h"

#include <algorithm>
#include <utility>

#include "audio/music.h"
#include "audio/sound_effects.h"
#include "audio/sound_system.h"
#include "browser/controls/list.h"
#include "browser/controls/scroll_bar.h"
#include "cine/player.h"
#include "core/sound_lock.h"
#include "core/switches.h"
#include "core/text/text.h"
#include "glib/glib.h"
#include "glib/screen.h"
#include "hud/textures.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "menus/movies.h"
#include "menus/options/control_mapping.h"
#include "menus/options/settings_rows.h"
#include "mission/create_object.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "picture/video/video.h"
#include "platform/joystick.h"
#include "platform/time.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/input/input_frame.h"
#include "session/input/joystick.h"
#include "session/input/mouse.h"
#include "session/messages.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

constexpr uint32_t kAskingMs = 10000;

struct OptionsPage {
    OptionsState state = OptionsState::kNone;
    VideoState wanted, before;
    bool changed = false;   // the device took the new mode
    uint32_t deadline = 0;  // pl_Ticks
    float gamma_before = 1;
};
OptionsPage g_page;

// The display

void SelectIn(std::string_view window, int value) {
    if (_ListWnd* list = menu_ListOf({}, window)) list->SelectByValue(value);
}

void GoBack() {
    if (g_page.changed) options_ChangeMode(g_page.before);
    g_page.wanted = VideoSystem;
    g_page.state = OptionsState::kNone;
    SelectIn("RESOLUTION", VideoSystem.mode);
    SelectIn("ANTIALIAS", VideoSystem.antialias);
    menu_Show({}, "QUERY_WINDOW", false);
    cfg_Write();  // whatever else he accepted with the mode
}

// The settings are kept, and so is the mode.
void Finish() {
    GameCfg.game_res = VideoSystem.mode;
    GameCfg.quality.antialias_mode = VideoSystem.antialias;
    cfg_Write();
    if (!Menu.in_game_open) return Menu.browser->PopScreen();
    menu_Show({}, "OPTIONS_WRAPPER", false);
    menu_Show({}, "MAIN_WRAPPER", true);
    key_Init();
    menu_ResetFlags();
    if (!NetGame.networked) SessionClock.paused = false;
}

void TryMode() {
    g_page.before = VideoSystem;
    g_page.changed = options_ChangeMode(g_page.wanted);
    g_page.state = OptionsState::kAsking;
    g_page.deadline = pl_Ticks() + kAskingMs;
}

// Where the page has no such question, or has gone, nobody can answer: the mode goes back when the time is up.
void AskWhetherToKeepIt() {
    const auto left = static_cast<int32_t>(g_page.deadline - pl_Ticks());
    if (!g_page.changed || left < 0) {
        GoBack();
        menu_Show({}, "ERROR_WINDOW");
        return;
    }
    const std::string question = menu_PageText("KEEP_REZ_TIMER", menu_Find<_Window>({}, "STATIC_QUESTION"));
    menu_SetText({}, "STATIC_QUESTION", text_Format(question, {std::min(left / 1000 + 1, 10)}));
    menu_Show({}, "QUERY_WINDOW");
}

void OnAnswer(WndCode code, const WndMsg&, intptr_t keep) {
    if (code != kWndActivate || g_page.state != OptionsState::kAsking) return;
    if (!keep) return GoBack();
    g_page.state = OptionsState::kNone;
    menu_Show({}, "QUERY_WINDOW", false);
    Finish();
}

void OnResolution(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndItemPressed) g_page.wanted.mode = static_cast<int>(static_cast<const ItemMsg&>(message).value);
}

void FillResolutions() {
    _ListWnd* list = menu_ListOf({}, "RESOLUTION");
    if (!list) return;
    list->DeleteItem(-1);
    for (int mode = 1; mode <= kVideoModeCount; ++mode) {
        const GSize size = vid_ModeSize(mode);
        const std::string key = text_Format("RES_%dx%d", {size.width, size.height}), text = menu_PageText(key, list);
        if (GameCfg.tested_modes & vid_ModeBit(mode) && text != key) list->AddItem(text, mode);
    }
    list->SelectByValue(VideoSystem.mode);
}

void FillAntialias() {
    _ListWnd* list = menu_ListOf({}, "ANTIALIAS");
    if (!list) return;
    // How the levels are named, by how many the device has.
    constexpr const char* kNames[][4] = {{"AA_LOW"},
                                         {"AA_LOW", "AA_HIGH"},
                                         {"AA_LOW", "AA_MEDIUM", "AA_HIGH"},
                                         {"AA_LOW", "AA_MEDIUM", "AA_HIGH", "AA_HIGHEST"}};
    const int levels = std::clamp(GLib::GetDisplayInfo().antialias_modes, 0, 4);
    list->DeleteItem(-1);
    list->AddItem(menu_PageText("TT_OFF", list), 0);
    for (int level = 1; level <= levels; ++level)
        list->AddItem(menu_PageText(kNames[levels - 1][level - 1], list), level);
    list->SelectByValue(VideoSystem.antialias);
    menu_Enable({}, "ANTIALIAS", levels > 1);
}

// What acts at once

void OnGamma(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndScrolled) return;
    GameCfg.gamma = static_cast<const ItemMsg&>(message).value * 0.1f;
    GLib::SetGamma(GameCfg.gamma);
}

void FollowJoystick() {
    const bool enabled = menu_IsChecked({}, "ENABLE_JOYSTICK");
    menu_Enable({}, "INVERT_JOYSTICK", enabled);
    menu_Enable({}, "ENABLE_FORCE_FEEDBACK", enabled);
}

void OnJoystick(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) FollowJoystick();
}

void FillGamma() {
    g_page.gamma_before = GameCfg.gamma;
    auto* bar = menu_Find<_ScrollWnd>({}, "GAMMA");
    if (!bar) return;
    bar->SetPageSize(2);
    bar->SetRange(5, 20);
    bar->SetPos(static_cast<int>(GameCfg.gamma * 10));  // as floats: 0.7 is 7
}

// A running mission takes up what it was started with.
void TellTheMission() {
    sfx_EffectsVolume = GameCfg.SFXLevel;
    sfx_DialogueVolume = GameCfg.DialogueLevel;
    game_AutoReload = profile_Active().auto_reload && !sys_StartSwitches.no_reload;
    const bool calls_medic = profile_Active().auto_medic_off == 0;
    if (std::exchange(GameRecord.auto_medic, calls_medic) != calls_medic && NetGame.networked)
        net_SendToHost(ClientAutoMedic{.calls = calls_medic});
    hud_LoadCrosshair();
}

void RestartSound() {
    const auto lock = sys_LockSound();
    snd_Stop();
    snd_Start({GameCfg.audio_channels, GameCfg.audio_rate});
}

void ApplyChangedVideo(const QualitySettings& before) {
    const QualitySettings& now = GameCfg.quality;
    if (before.texfilter_level == now.texfilter_level && before.shader_usage_level == now.shader_usage_level) return;
    Menu.browser->SetCursor(0, "hourglas.tga", kStandardTransparent);
    if (!Menu.in_game_open) menu_DrawNow();
    vid_ApplyShaderLevel();  // first: the effects are rebuilt for it
    vid_ApplyFilterLevel();
    Menu.browser->ResetCursor();
}

}  // namespace

OptionsState options_State() { return g_page.state; }
void options_SetState(OptionsState state) { g_page.state = state; }

void options_Tick() {
    switch (g_page.state) {
        case OptionsState::kNone: return;
        case OptionsState::kCatchingKey: return ctlmap_Catch();
        case OptionsState::kModePending: return TryMode();
        case OptionsState::kAsking: return AskWhetherToKeepIt();
    }
}

void options_Listen(std::string_view screen) {
    menu_Listen(screen, {{"GAMMA", kWndScrolled, OnGamma},
                         {"RESOLUTION", kWndItemPressed, OnResolution},
                         {"ENABLE_JOYSTICK", kWndActivate, OnJoystick},
                         {"QUERY_YES", kWndActivate, OnAnswer, 1},
                         {"QUERY_NO", kWndActivate, OnAnswer, 0}});
    ctlmap_Listen(screen);
    g_page.state = OptionsState::kNone;
}

void options_Fill() {
    g_page.wanted = VideoSystem;
    FillResolutions();
    FillAntialias();
    FillGamma();
    options_FillQuality(GameCfg.quality);
    options_FillValues();
    FollowJoystick();
    ctlmap_Load();
}

void options_ProposeMode(int mode, int antialias) {
    SelectIn("ANTIALIAS", antialias);
    if (!(GameCfg.tested_modes & vid_ModeBit(mode))) return;
    g_page.wanted.mode = mode;
    SelectIn("RESOLUTION", mode);
}

bool options_ChangeMode(const VideoState& mode) {
    if (!vid_ChangeDisplayMode(mode)) return false;
    Menu.browser->SetResolution(HudScreen.width, HudScreen.height);
    Mouse_CenterCursor();  // its old place lies elsewhere now
    game_LoadFonts();
    if (Menu.in_game_open) {
        msg_RewrapLines();
        cine_ComputeLetterbox();
    } else {
        menu_CloseBackgroundMovies();
        menu_OpenBackgroundMovies();
        menu_ShowBackgroundMovies(false, true);
    }
    return true;
}

void options_Store() {
    if (g_page.state == OptionsState::kModePending || g_page.state == OptionsState::kAsking) return;
    const QualitySettings before = GameCfg.quality;
    const auto sound_before = std::pair(GameCfg.audio_channels, GameCfg.audio_rate);
    options_ReadQuality(GameCfg.quality);
    options_ReadValues();
    g_page.gamma_before = GameCfg.gamma;
    ctlmap_Store();
    ApplyChangedVideo(before);
    if (before.object_polydetail == 0 && GameCfg.quality.object_polydetail > 0) mission_GiveShadowsAndFaces();
    if (sound_before != std::pair(GameCfg.audio_channels, GameCfg.audio_rate)) RestartSound();
    if (Menu.in_game_open) TellTheMission();
    if (profile_Active().controls.joystick_enabled && !pl_PadRead(kSelectedPad)) joy_Init();  // plugged in since
    profile_CopyStartValues();
    profile_Save();

    if (const _ListWnd* list = menu_ListOf({}, "ANTIALIAS"); list && list->GetSelectedCount() != 0)
        g_page.wanted.antialias = static_cast<int>(list->GetSelectedValue());
    if (g_page.wanted == VideoSystem) return Finish();
    g_page.state = OptionsState::kModePending;
}

void options_UndoLiveChanges() {
    GameCfg.gamma = g_page.gamma_before;
    GLib::SetGamma(GameCfg.gamma);
    music_SetVolume(GameCfg.music_volume);
    Menu.browser->SetSoundLevel(static_cast<uint8_t>(GameCfg.SFXLevel));
}
