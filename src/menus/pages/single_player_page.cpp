// menus/pages/single_player_page.cpp
#include "menus/pages/single_player_page.h"

#include <optional>

#include "browser/controls/list.h"
#include "core/state.h"
#include "core/text/strings.h"
#include "menus/game_data.h"
#include "menus/movies.h"
#include "session/game_loop.h"
#include "session/session.h"
#include "session/session_info.h"
#include "settings/mission_list.h"
#include "settings/single_player.h"

namespace {

constexpr char kScreen[] = "SINGLE_PLAYER";

int g_chosen = -1;  // the mission that he has pressed last

const MissionInfo* MissionOf(intptr_t number) {
    const std::span<const MissionInfo> missions = missionlist_Entries();
    return number >= 0 && number < std::ssize(missions) ? &missions[number] : nullptr;
}

void OnList(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndItemPressed && code != kWndItemChosen) return;
    const intptr_t number = static_cast<const ItemMsg&>(message).value;
    const MissionInfo* mission = MissionOf(number);
    if (!mission) return;
    g_chosen = static_cast<int>(number);
    menu_SetText(kScreen, "BRIEFING", mission->briefing);
    menu_Enable(kScreen, "ACCEPT");
    if (code == kWndItemChosen) sp_StartGame(static_cast<int>(number));
}

// A page may show a campaign's list in place of its own.
void OnAccept(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    const auto* campaign = menu_Find<_Window>(kScreen, "CA_MISSION_LIST");
    if (campaign && campaign->IsVisible()) return sp_StartGame(g_chosen);
    const auto* list = menu_Find<_ListWnd>(kScreen, "IA_LIST");
    if (!list || !list->IsVisible() || list->GetSelectedCount() == 0) return;
    sp_StartGame(static_cast<int>(list->GetSelectedValue()));
}

void Load() {
    menu_Listen(kScreen, {{"IA_LIST", kWndItemPressed, OnList}, {"ACCEPT", kWndActivate, OnAccept}});
    menu_Enable(kScreen, "ACCEPT", false);
}

void Show() {
    if (auto* list = menu_Find<_ListWnd>(kScreen, "IA_LIST")) {
        list->DeleteItem(-1);
        const std::span<const MissionInfo> missions = missionlist_Entries();
        for (int i = 0; i < std::ssize(missions); ++i) {
            if (!game_IsCoop(missions[i].game_type)) continue;
            const std::string& name = missions[i].title.empty() ? missions[i].file_name : missions[i].title;
            list->AddItem(missions[i].loose_file ? '*' + name : name, i);
        }
    }
    menu_Enable(kScreen, "ACCEPT", false);
    menu_SetText(kScreen, "BRIEFING", "");
    menu_ShowBackgroundMovies(false, true);
}

}  // namespace

const MenuPage kSinglePlayerPage = {.screen = kScreen, .load = Load, .show = Show};

void sp_StartGame(int number) {
    static std::optional<int> g_film_seen;
    const MissionInfo* mission = MissionOf(number);
    if (!mission) return;
    if (mission->flags & kMissionHasMovie && g_film_seen != number) {
        g_film_seen = number;
        return movie_PlayFile(mission->movie_name);
    }
    g_film_seen.reset();

    data_NoteExpansion();
    Menu.music_started = false;
    if (!sp_HostMission(*mission)) return;
    server_ResetTimers();
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
}
