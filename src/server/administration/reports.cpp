// server/administration/reports.cpp
#include "server/administration/reports.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "core/files/expansion.h"
#include "core/release_marks.h"
#include "core/sys.h"
#include "core/text/text.h"
#include "mission/mission_header.h"
#include "netgame/discovery.h"
#include "netgame/net_game.h"
#include "netgame/online/gate.h"
#include "netgame/online/service.h"
#include "platform/secrets.h"
#include "platform/time.h"
#include "server/host.h"
#include "server/players.h"
#include "server/server_setup.h"
#include "server/settings.h"
#include "session/game_text.h"
#include "session/session_info.h"
#include "tarn/tarn_np_manager.h"
#include "tarn/tarn_system.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr std::string_view kReportHead = "METPROTOCOL";

struct Session {
    std::string id;
    bool reported = false;
    std::optional<ServerPhase> phase;
    uint32_t phase_since = 0;
    std::array<uint32_t, 5> ms_in_phase = {};  // by ServerPhase
    int32_t missions_before = 0;               // of Server.missions_started
};
Session g_session;

void Report(std::string_view kind, VhuLines lines) {
    const VhuGateValues values = vhu_GateValues();
    const bool has_address =
        values.post_ip_address != 0 && values.post_ip_port > 0 && values.post_ip_port <= UINT16_MAX;
    if (!StatsEnabled || !has_address) return;
    if (!g_session.id.empty()) lines.insert(lines.begin(), {"session", g_session.id});
    lines.insert(lines.begin(), {"report", std::string(kind)});
    const PlAddress to = {values.post_ip_address, static_cast<uint16_t>(values.post_ip_port)};
    PlDatagramSocket::OpenUdp({}).Send(to, vhu_Pack(kReportHead, lines));
}

void CountPhase() {
    const uint32_t now = pl_Ticks();
    if (g_session.phase) g_session.ms_in_phase[static_cast<size_t>(*g_session.phase)] += now - g_session.phase_since;
    g_session.phase_since = now;
}

std::string CamouflageText() {
    constexpr const char* kKeys[] = {"STRTHAR07", "STRTHAR08", "STRTHAR09"};
    const auto number = static_cast<size_t>(BmsHeader.camouflage);
    return number < std::size(kKeys) ? text_Get("Server", kKeys[number]) : "";
}

}  // namespace

void met_StateTimesSetState(ServerPhase phase) {
    CountPhase();
    g_session.phase = phase;
}

void met_StartSession() {
    g_session = {.id = tarn_IdText(pl_RandomSecret()), .missions_before = Server.missions_started};
}

void met_ReportId() {
    if (g_session.reported) return;
    g_session.reported = true;
    server_LobbyReport();
    Report("id", VhuListing);
}

void met_ReportServerTimes() {
    if (!g_session.reported) return;
    CountPhase();
    const auto ms = [](ServerPhase phase) { return std::to_string(g_session.ms_in_phase[static_cast<size_t>(phase)]); };
    Report("times", {{"loading", ms(ServerPhase::kLoading)},
                     {"startdelay", ms(ServerPhase::kStartDelay)},
                     {"running", ms(ServerPhase::kRunning)},
                     {"ended", ms(ServerPhase::kEnded)},
                     {"missions", std::to_string(Server.missions_started - g_session.missions_before)}});
    g_session = {};
}

void met_ReportPing(const std::string& player_id, const std::string& server_id, uint32_t round_trip_ms) {
    Report("ping", {{"check", player_id}, {"server", server_id}, {"ms", std::to_string(round_trip_ms)}});
}

void server_LobbyReport() {
    constexpr const char* kTimesOfDay[] = {"", "dawn", "day", "dusk", "night"};
    const int players = static_cast<int>(server_Players().size());
    VhuListing = {{"name", ServerSettings.game_name},
                  {"message", ServerSettings.servermsg},
                  {"port", std::to_string(NetGame.manager ? NetGame.manager->Address().port : 0)},
                  {"gsid", net_OwnSessionId()},
                  {"mission", GameRecord.game_title},
                  {"gametype", game_GameTypeName(NetGame.game_type, GameTypeForm::kLong)},
                  {"players", std::to_string(players)},
                  {"maxplayers", std::to_string(ServerSettings.mpmaxplayers)},
                  {"dedicated", NetGame.has_local_player ? "0" : "1"},
                  {"locked", Server.locked ? "1" : "0"},
                  {"password", ServerSettings.mphostgamepassword.empty() ? "0" : "1"},
                  {"lanonly", ServerSettings.mpvestrahubhostlanonly ? "1" : "0"},
                  {"country", ServerSettings.country},
                  {"expansion", sys_ExpansionFolder},
                  {"version", sys_VersionText},
                  {"channel", std::to_string(sys_ReleaseMarks.channel_word)},
                  {"timeofday", kTimesOfDay[static_cast<size_t>(EnvTimeOfDayLabel)]},
                  {"camouflage", CamouflageText()}};
    for (const SrvPlayer* player : server_Players()) {
        const uint32_t id = player->online_id_valid ? player->online_id : 0;
        VhuListing.push_back({"player", text_Format("%u %s", {id, player->name.view()})});
        if (player->online_id != id) VhuListing.push_back({"check", std::to_string(player->online_id)});
    }
}

void server_ConfirmOnlineId(uint32_t id) {
    const std::span<SrvPlayer* const> players = server_Players();
    const auto player = std::ranges::find(players, id, &SrvPlayer::online_id);
    if (id != 0 && player != players.end()) (*player)->online_id_valid = true;
}
