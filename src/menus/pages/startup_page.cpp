// menus/pages/startup_page.cpp
#include "menus/pages/startup_page.h"

#include "core/sys.h"
#include "menus/movies.h"
#include "menus/online/online.h"
#include "menus/updater.h"
#include "netgame/net_game.h"
#include "netgame/online/service.h"
#include "netgame/sessions.h"

namespace {

constexpr char kScreen[] = "STARTUP";

void OnExit(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) menu_EndProgram();
}

void OnUpdate(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) menu_LaunchUpdater();
}

void OnOnline(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) online_OpenStartPage();
}

void Load() {
    menu_Listen(kScreen, {{"EXIT", kWndActivate, OnExit},
                          {"UPDATE", kWndActivate, OnUpdate},
                          {"VH_MULTI_PLAYER", kWndActivate, OnOnline}});
}

// Whoever is back at the title has left every game.
void Show() {
    if (!Menu.return_to_online) {
        vhu_Disconnect();
        net_CloseConnection();
        net_SetRole(SessionRole::kNone);
        net_SetConnectType(ConnectType::kNone);
        net_TearDownSocket();
    }
    menu_SetText(kScreen, "VERSION", sys_VersionText);
    menu_ShowBackgroundMovies(true, false);
}

}  // namespace

const MenuPage kStartupPage = {.screen = kScreen, .load = Load, .show = Show};
