// server/rules/rotation.cpp
#include "server/rules/rotation.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "core/text/strings.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/settings.h"
#include "settings/mission_list.h"

namespace {

std::vector<MissionInfo> g_rotation;
size_t g_current = 0;
std::optional<size_t> g_chosen;  // to come next
bool g_second_half = false;
bool g_sides_changed = false;

bool EndsHere() { return g_current + 1 == g_rotation.size() && !ServerSettings.replay; }
bool HasSecondHalf() { return g_rotation[g_current].repeat && !g_second_half; }

}  // namespace

void server_MissionCycleReset() {
    g_rotation.clear();
    g_current = 0;
    g_chosen.reset();
    g_second_half = g_sides_changed = false;
}

void server_MissionCycleAdd(const MissionInfo& mission) { g_rotation.push_back(mission); }
size_t server_MissionCycleLength() { return g_rotation.size(); }
const MissionInfo* server_MissionCycleCurrent() { return g_rotation.empty() ? nullptr : &g_rotation[g_current]; }

bool server_MissionCycleChooseNext(std::string_view file_name) {
    const auto found = std::ranges::find_if(
        g_rotation, [&](const MissionInfo& mission) { return str_EqualNoCase(mission.file_name, file_name); });
    if (found == g_rotation.end()) return false;
    g_chosen = found - g_rotation.begin();
    return true;
}

const MissionInfo* server_MissionCycleNext() {
    if (g_rotation.empty() || Server.last_game) return nullptr;
    if (g_chosen) {
        g_second_half = false;
        g_current = *std::exchange(g_chosen, std::nullopt);
    } else if (HasSecondHalf()) {
        g_second_half = true;
    } else if (EndsHere()) {
        return nullptr;
    } else {
        g_second_half = false;
        g_current = (g_current + 1) % g_rotation.size();
    }
    return &g_rotation[g_current];
}

int8_t server_SideOfClan(int8_t clan) { return g_sides_changed ? static_cast<int8_t>(3 - clan) : clan; }

void server_PlayMission(const MissionInfo& mission) {
    GameRecord.mission_file = mission.file_name;
    GameRecord.loose_file = mission.loose_file;
    NetGame.game_type = mission.game_type;
}

void server_SwapSidesIfDue() {
    const MissionInfo* ended = server_MissionCycleCurrent();
    if (!ended || !ended->repeat || Server.last_game || game_IsCoop(NetGame.game_type)) return;
    if (g_chosen && !g_second_half) return;  // another mission comes in place of the second half
    g_sides_changed = !g_sides_changed;
    std::swap(Server.team_wins[0], Server.team_wins[1]);  // they are those men's, not the colour's
    for (SrvPlayer* player : server_Players()) {
        if (player->team == 1 || player->team == 2) player->wanted_team = static_cast<int8_t>(3 - player->team);
    }
}
