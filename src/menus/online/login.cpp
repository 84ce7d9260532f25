// menus/online/login.cpp
//
// The frame's own buttons, and the fields of the service's login page. A login that the player wants remembered comes
// from the service as a cookie, scrambled; the page then posts that, and his password is never shown.
#include <array>

#include "core/files/seeds.h"
#include "core/text/settings_list.h"
#include "core/text/strings.h"
#include "menus/movies.h"
#include "menus/online/online.h"
#include "menus/online/online_screen.h"
#include "netgame/messages/to_clients.h"
#include "settings/game_cfg.h"
#include "tarn/tarn_system.h"

namespace {

constexpr char kCookieFile[] = "vh_cdata.coo";
constexpr char kLoginCookie[] = "PERSISTENTREMEMBERLOGINDATA";
constexpr char kValuesCookie[] = "CHARGLSVSSDATA", kValuesSection[] = "IM";
constexpr char kHiddenPassword[] = "STATIC_VH_PASSWORD_HIDDEN";

bool g_login_edited = false;   // he has clicked into its fields since the page came
bool g_login_pending = false;  // he has logged in, and has not got the pages that follow

bool IsPasswordHidden() {
    const auto* hidden = menu_Find<_Window>(kOnlineScreen, kHiddenPassword);
    return hidden && hidden->IsVisible();
}

void CheckLogin() {
    for (const char* window : {"NAME", "PASSWORD", "LOGIN", kHiddenPassword}) {
        if (!menu_Find<_Window>(kOnlineScreen, window)) return;
    }
    const bool has_password = !menu_GetText(kOnlineScreen, "PASSWORD").empty() || IsPasswordHidden();
    menu_Enable(kOnlineScreen, "LOGIN", !menu_GetText(kOnlineScreen, "NAME").empty() && has_password);
}

void RestoreLogin() {
    const std::string kept = GameCfg.rememberlogin ? Menu.browser->GetCookie(kLoginCookie).value_or("") : "";
    if (const auto login = tarn_DecodePair(kept, kRememberedLoginKey); login && !login->first.empty()) {
        menu_SetText(kOnlineScreen, "NAME", login->first);
        if (g_login_pending) {
            Menu.browser->SetCookie(kLoginCookie, "");  // it led nowhere
        } else {
            menu_Show(kOnlineScreen, kHiddenPassword);
            menu_SetText(kOnlineScreen, "REMEMBERLOGINDATA", kept);
        }
    }
    menu_SetChecked(kOnlineScreen, "REMEMBER_LOGIN", GameCfg.rememberlogin);
    CheckLogin();
    g_login_edited = false;
}

void DropRememberedLogin(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate || std::exchange(g_login_edited, true)) return;
    menu_Show(kOnlineScreen, kHiddenPassword, false);
    menu_SetText(kOnlineScreen, "REMEMBERLOGINDATA", "");
    CheckLogin();
}

void OnLoginKey(WndCode, const WndMsg&, intptr_t) { CheckLogin(); }

void OnRememberLogin(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) online_RememberLogin(menu_IsChecked(kOnlineScreen, "REMEMBER_LOGIN"));
}

void OnLogin(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) g_login_pending = true;
}

// A field of the form tells the service which help he wants.
void OnForgotten(WndCode code, const WndMsg&, intptr_t what) {
    constexpr const char* kActions[] = {"ForgotName", "ForgotPassword", "ForgotBoth"};
    if (code == kWndActivate) menu_SetText(kOnlineScreen, "ACTION", kActions[what]);
}

// Only the last letter is looked at, on purpose: one that is typed further left stays, and the service answers it.
void OnCharacterName(WndCode, const WndMsg&, intptr_t) {
    const std::string name = menu_GetText(kOnlineScreen, "NEWCHARACTERNAME");
    if (name.empty()) return;
    const char last = str_UpperChar(name.back());
    const bool allowed = (last >= 'A' && last <= 'Z') || str_IsDigit(last) || last == ' ' || last == '-' || last == '.';
    if (!allowed) menu_SetText(kOnlineScreen, "NEWCHARACTERNAME", std::string_view(name).substr(0, name.size() - 1));
}

void OnGamesTab(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) menu_CharacterInfo();
}

// The button itself leads back to the page before.
void OnBack(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    online_StopConnecting();
    Menu.browser->StopLoading();
    Menu.browser->DeleteWindow(kOnlineScreen, kOnlineContents);
    Menu.pending_error.clear();
    if (Menu.return_to_online) online_OpenStartPage();
}

void Load() {
    menu_Listen(kOnlineScreen, {{"BACK", kWndActivate, OnBack},
                                {"RADIO_TAB_GAMES", kWndActivate, OnGamesTab},
                                {"NAME", kWndActivate, DropRememberedLogin},
                                {"PASSWORD", kWndActivate, DropRememberedLogin},
                                {kHiddenPassword, kWndActivate, DropRememberedLogin},
                                {"NAME", kWndChar, OnLoginKey},
                                {"PASSWORD", kWndChar, OnLoginKey},
                                {"REMEMBER_LOGIN", kWndActivate, OnRememberLogin},
                                {"LOGIN", kWndActivate, OnLogin},
                                {"SWITCH_BACK_BUTTON", kWndActivate, OnForgotten, 2},
                                {"FORGOT_NAME_BUTTON", kWndActivate, OnForgotten, 0},
                                {"FORGOT_PASSWORD_BUTTON", kWndActivate, OnForgotten, 1},
                                {"FORGOT_BOTH_BUTTON", kWndActivate, OnForgotten, 2},
                                {"NEWCHARACTERNAME", kWndChar, OnCharacterName}});
}

void Show() { menu_ShowBackgroundMovies(false, true); }

// Also when the browser ends, which saves them itself.
void Hide() {
    if (Menu.browser) Menu.browser->SaveCookies(kCookieFile);
}

}  // namespace

void online_RememberLogin(bool remembers) {
    GameCfg.rememberlogin = remembers;
    Menu.browser->SetVariable("REMEMBER_LOGIN", remembers ? "CHECKED" : "UNCHECKED");
}

const MenuPage kOnlinePage = {.screen = kOnlineScreen, .load = Load, .show = Show, .hide = Hide};

// Two windows that show nothing mark the page with the login, and those that only follow a good one.
void online_OnWindow(std::string_view name) {
    if (!str_EqualNoCase(name, kOnlineContents)) return;
    if (menu_Find<_Window>(kOnlineScreen, "ENABLE_BACK_BUTTON")) RestoreLogin();
    if (menu_Find<_Window>(kOnlineScreen, "ENABLE_HOME_TABS")) {
        Menu.browser->SaveCookies(kCookieFile);
        g_login_pending = false;
        menu_CharacterInfo();
    }
}

void menu_CharacterInfo() {
    static int32_t g_kills_shown = 0;
    menu_SetText({}, "MAIN_ACTIVE_NAME", Menu.browser->GetCookie("CHAR").value_or(""));
    std::array<SettingsEntry, 32> room;
    SettingsList values = {room};
    settings_Read(values, Menu.browser->GetCookie(kValuesCookie).value_or("").c_str());
    for (const SettingsEntry& entry : std::span(room).first(values.count)) {
        if (!str_EqualNoCase(entry.section, kValuesSection) || !str_EqualNoCase(entry.name, "KILLS")) continue;
        menu_SetText({}, "MAIN_ACTIVE_KILLS", std::to_string(entry.value));
        if (std::exchange(g_kills_shown, entry.value) != entry.value) Menu.browser->BroadcastServerData();
    }
}

void online_CountDeeds(const ServerPlayerStats& told) {
    if (!Menu.browser) return;
    std::array<SettingsEntry, 32> room;
    SettingsList values = {room};
    settings_Read(values, Menu.browser->GetCookie(kValuesCookie).value_or("").c_str());
    const std::string character = Menu.browser->GetCookie("CHAR").value_or("");
    bool changed = false;
    for (SettingsEntry& entry : std::span(room).first(values.count)) {
        const bool is_his = entry.subsection[0] == '\0' || str_EqualNoCase(entry.subsection, character);
        if (!str_EqualNoCase(entry.section, kValuesSection) || !is_his) continue;
        for (const ServerPlayerStats::Deed& deed : told.deeds.Items()) {
            if (deed.count == 0 || !str_EqualNoCase(entry.name, deed.name)) continue;
            entry.value += deed.count;
            changed = true;
        }
    }
    std::array<char, 512> text;
    if (changed && settings_Write(values, text)) Menu.browser->SetCookie(kValuesCookie, text.data());
}
