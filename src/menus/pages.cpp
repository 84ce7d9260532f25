// menus/pages.cpp
#include "menus/pages.h"

#include "core/text/strings.h"
#include "menus/command_map/command_map.h"
#include "menus/multiplayer/pages.h"
#include "menus/online/online.h"
#include "menus/options/options_page.h"
#include "menus/pages/death_page.h"
#include "menus/pages/in_game_page.h"
#include "menus/pages/single_player_page.h"
#include "menus/pages/startup_page.h"
#include "menus/pages/statistics_page.h"
#include "menus/player/item_database.h"
#include "menus/player/loadout_page.h"
#include "menus/player/profile_page.h"
#include "menus/player/vehicle_page.h"

const MenuPage* menu_PageOf(std::string_view screen) {
    static const MenuPage* const kMenuPages[] = {
        &kStartupPage, &kSinglePlayerPage, &kOptionsPage,   &kInGamePageCode,     &kStatisticsPageCode,
        &kProfilePage, &kItemDatabasePage, &kLoadoutPage,   &kVehicleListPage,    &kLanPage,
        &kHostPage,    &kPreGamePage,      &kDeathPageCode, &kCommandMapPageCode, &kOnlinePage,
    };
    for (const MenuPage* page : kMenuPages) {
        if (str_EqualNoCase(screen, page->screen)) return page;
    }
    return nullptr;
}
