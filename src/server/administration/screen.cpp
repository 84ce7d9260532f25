// server/administration/screen.cpp
//
// What a dedicated server shows, and a playing host when he asks for it: how the game stands, who plays, and what has
// been said. Of server/administration/host_commands.h.
#include <algorithm>

#include "code/dcb_pool.h"
#include "core/text/text.h"
#include "hud/hud.h"
#include "hud/overlays/overlay.h"
#include "menus/in_game_menu.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/administration/host_commands.h"
#include "server/host.h"
#include "server/players.h"
#include "server/rules/game_rules.h"
#include "server/settings.h"
#include "session/input/text_entry.h"
#include "session/overlays.h"
#include "session/score/player_stats.h"
#include "session/score/score_texts.h"
#include "session/session.h"
#include "tarn/tarn_system.h"
#include "tarn/udp_link.h"

namespace {

constexpr int kLineStep = 22;
constexpr int kShownPlayers = 16;
constexpr int kFirstRow = 216;
constexpr uint32_t kStandsForMs = 250;

int g_first_player = 0;   // the first that is shown
uint32_t g_drawn_at = 0;  // pl_Ticks

// Without a graphics card each picture costs a server much of its time. Whoever works it must see at once what he does.
bool MayStand() {
    const bool is_worked = menu_IsOpenInGame() || OverlayState.mission_prompt || input_IsTyping();
    return NetGame.IsDedicated() && !is_worked && pl_Ticks() - g_drawn_at < kStandsForMs;
}

void Write(GPoint at, std::string_view text, Argb color = kHudWhite, uint32_t flags = 0) {
    font_DrawLeftScaled(GameFonts.bold, at, color, text, flags);
}

std::string_view Text(const char* item) { return text_GetAlt("Server", item, item); }

std::string TimeLeft() {
    if (Server.start_delay > 0)
        return text_Format(Text("STRSRV_STARTSIN"), {(Server.start_delay + kTicksPerSecond - 1) / kTicksPerSecond});
    if (missionTimer < 0) return std::string(Text("STRSRV_NOLIMIT"));
    const int32_t seconds = missionTimer / kTicksPerSecond;
    return text_Format(Text("STRSRV_TIMELEFT"), {seconds / 60, seconds % 60});
}

void DrawGame() {
    hud_DrawOverlayBox({8, 8, 1016, 136}, ServerSettings.game_name);
    Write({32, 36}, text_Format("%s - %s",
                                {GameRecord.mission_title, game_GameTypeName(NetGame.game_type, GameTypeForm::kLong)}));
    Write({32, 36 + kLineStep}, TimeLeft());
    Write({32, 36 + 2 * kLineStep},
          text_Format(Text("STRSRV_PLAYERS"), {server_Players().size(), ServerSettings.mpmaxplayers}));
    Write({32, 36 + 3 * kLineStep}, text_Format(Text("STRSRV_FRAMES"), {SessionFrames.last_second}));
    if (Server.locked) Write({320, 36 + 2 * kLineStep}, Text("STRSRV_LOCKED"), kHudRed);
    if (Server.last_game) Write({520, 36 + 2 * kLineStep}, Text("STRSRV_LASTGAME"), kHudRed);
}

// How the teams stand in this mission, and what they have won in all.
void DrawTeams() {
    if (!NetGame.IsTeamGame()) return;
    constexpr struct {
        int team;
        const char* name;
        Argb color;
    } kTeams[] = {{1, "STROVER_BLUETEAM", kHudLightBlue}, {2, "STROVER_REDTEAM", kHudRed}};
    for (const auto& [team, name, color] : kTeams) {
        const char* form = server_CountsWins() ? "STRSRV_TEAM" : "STRSRV_TEAMNOW";
        Write({640, 36 + (team - 1) * kLineStep},
              text_Format(Text(form), {hud_OverlayText(name), score_StandingText(server_TeamScore(team)),
                                       Server.team_wins[team - 1]}),
              color);
    }
}

std::string AddressOf(const SrvPlayer& player) {
    const TarnUdpLink* link = player.connection->Link();
    return link ? tarn_IpToText(link->Peer().ip) : std::string(Text("STRSRV_THISMACHINE"));
}

struct Column {
    int x;
    const char* title;
    std::string (*text)(const SrvPlayer& player);
};

constexpr Column kFigures[] = {
    {32, "STRSRV_NUMBER", [](const SrvPlayer& player) { return std::to_string(player.number); }},
    {96, "STRSRV_NAME", [](const SrvPlayer& player) { return std::string(player.name.view()); }},
    {460, "STRSRV_KILLS", [](const SrvPlayer& player) { return std::to_string(player.stats.enemy_kills); }},
    {580, "STRSRV_DEATHS", [](const SrvPlayer& player) { return std::to_string(player.stats.deaths); }},
    {720, "STRSRV_SCORE",
     [](const SrvPlayer& player) {
         return score_StandingText(stats_GetRankValue(NetGame.game_type, player.stats, player.zone_seconds));
     }},
};
constexpr Column kAddresses[] = {
    kFigures[0],
    kFigures[1],
    {460, "STRSRV_ADDRESS", AddressOf},
    {720, "STRSRV_STATE",
     [](const SrvPlayer& player) {
         return std::string(Text(!player.IsInGame()                                             ? "STRSRV_LOADING"
                                 : player.spectating                                            ? "STRSRV_WATCHING"
                                 : !player.soldier || player.soldier->flags.Has(DcbFlag::kDead) ? "STRSRV_DEAD"
                                                                                                : "STRSRV_PLAYING"));
     }},
};

void DrawPlayers(std::span<const Column> columns) {
    hud_DrawOverlayBox({8, 160, 1016, kFirstRow + kShownPlayers * kLineStep + 16}, Text("STRSRV_PLAYERLIST"));
    const std::span<SrvPlayer* const> players = server_Players();
    const int last = std::max(static_cast<int>(players.size()) - kShownPlayers, 0);
    g_first_player = std::min(g_first_player, last);
    for (const Column& column : columns) Write({column.x, kFirstRow - kLineStep - 4}, Text(column.title), kHudGreen);
    for (int row = 0; row < kShownPlayers && g_first_player + row < std::ssize(players); ++row) {
        const SrvPlayer& player = *players[g_first_player + row];
        const Argb color = player.team == 1 ? kHudLightBlue : player.team == 2 ? kHudRed : kHudWhite;
        for (const Column& column : columns)
            Write({column.x, kFirstRow + row * kLineStep}, column.text(player), color, kFontNoTags);
    }
}

}  // namespace

void server_DrawScreen() {
    if (MayStand()) return;
    g_drawn_at = pl_Ticks();
    if (GLib::CheckDevice() != GERR_OK || GLib::BeginScene() != GERR_OK) return;
    GLib::SetClearColor(0);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    DrawGame();
    DrawTeams();
    Server.screen_list_page ? DrawPlayers(kAddresses) : DrawPlayers(kFigures);
    hud_DrawServerLines({32, 596});
    menu_DrawInGame();
    hud_DrawOverlays2();
    if (OverlayState.mission_prompt) hud_DrawQuitPrompt();
    GLib::EndScene();
    GLib::Present();
}

void server_ScreenScrollUp() { g_first_player = std::max(g_first_player - 1, 0); }
void server_ScreenScrollDown() { ++g_first_player; }
