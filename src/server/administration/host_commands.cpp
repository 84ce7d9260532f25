// server/administration/host_commands.cpp
#include "server/administration/host_commands.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "netgame/client.h"
#include "netgame/messages/joining.h"
#include "netgame/net_game.h"
#include "netgame/online/service.h"
#include "server/administration/bans.h"
#include "server/host.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/chat.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/session.h"
#include "tarn/tarn_np_manager.h"
#include "tarn/tarn_system.h"

namespace {

constexpr int32_t kLongestDelayMs = 100;

void ListPlayer(const SrvPlayer& player) {
    const TarnUdpLink* link = player.connection->Link();
    msg_Answer(text_Format("%i %s %s team %i kills %i deaths %i%s",
                           {player.number, player.name.view(), link ? tarn_IpToText(link->Peer().ip) : "host",
                            player.team, player.stats.enemy_kills, player.stats.deaths, player.muted ? " muted" : ""}));
}

void Answer(std::string_view word, bool order) { msg_Answer(text_Format("%s: %s", {word, order ? "on" : "off"})); }
void Switch(bool& order, std::string_view word) { Answer(word, order = !order); }

void Mute(std::string_view number) {
    SrvPlayer* player =
        std::ranges::all_of(number, str_IsDigit) ? server_FindPlayerByNumber(parse_Int(number)) : nullptr;
    if (!player) return msg_Answer("mute: no such player; \"stat\" lists their numbers");
    server_Mute(*player, !player->muted);
    Answer(text_Format("mute %s", {player->name.view()}), player->muted);
}

}  // namespace

bool server_RunCommand(std::string_view line) {
    return server_AdminStat(line) || server_AdminBan(line) || server_AdminOrder(line) || client_RunTextCommand(line);
}

bool server_AdminStat(std::string_view line) {
    const std::vector<std::string> words = str_SplitArgs(line);
    if (!NetGame.IsNetworkHost() || words.size() != 1 || !str_EqualNoCase(words[0], "stat")) return false;
    msg_Answer(text_Format("Players: %i", {server_Players().size()}));
    for (const SrvPlayer* player : server_Players()) ListPlayer(*player);
    return true;
}

bool server_AdminBan(std::string_view line) {
    const std::vector<std::string> words = str_SplitArgs(line);
    if (!NetGame.IsNetworkHost() || words.empty() || !str_EqualNoCase(words[0], "ban")) return false;
    const bool is_number = words.size() == 2 && words[1].size() <= 3 && std::ranges::all_of(words[1], str_IsDigit);
    const SrvPlayer* player = is_number ? server_FindPlayerByNumber(parse_Int(words[1])) : nullptr;
    if (!player || player->IsLocal()) {
        msg_Answer("ban: no such player; \"stat\" lists their numbers");
        return true;
    }
    server_ShowPlayerLine(player->number);
    server_Punt(*player, NetReason::kBarred, "", "barred");
    return true;
}

bool server_AdminOrder(std::string_view line) {
    const std::vector<std::string> words = str_SplitArgs(line);
    if (!NetGame.IsNetworkHost() || words.empty()) return false;
    const auto is = [&](const char* word, size_t count) {
        return words.size() == count && str_EqualNoCase(words[0], word);
    };
    if (is("ceasefire", 1)) {
        Switch(MissionRun.cease_fire, words[0]);
        server_SendCeaseFire();
    } else if (is("halt", 1)) {
        Switch(Server.halted, words[0]);
    } else if (is("stopai", 1)) {
        Switch(Server.stop_ai, words[0]);
    } else if (is("mute", 2)) {
        Mute(words[1]);
    } else {
        return false;
    }
    return true;
}

void server_PuntByIndex(int player_no, const char* text_key, int32_t reason) {
    const SrvPlayer* player = NetGame.IsNetworkHost() ? server_FindPlayerByNumber(player_no) : nullptr;
    if (!player) return;
    const char* text = text_FindItem(GameTexts.main.get(), text_key);
    server_Punt(*player, NetReason::kPunted, text ? text : "", text_Format("by the host (%i)", {reason}));
}

void server_ShowPlayerLine(int player_no) {
    const SrvPlayer* player = NetGame.IsNetworkHost() ? server_FindPlayerByNumber(player_no) : nullptr;
    if (!player || !server_Bar(*player)) return;
    const std::string text = text_GetAlt("Server", "STRSRV18", "Barred from this server:");
    server_TellPlayer(*player, text);
    msg_Answer(text_Format("%s %s", {text, player->name.view()}));
}

void server_ShowDelay(int32_t milliseconds) {
    if (!NetGame.IsNetworkHost()) return;
    const int32_t delay = std::clamp(milliseconds, 0, kLongestDelayMs);
    NetGame.manager->SetSendDelay(delay);
    msg_Answer(text_Format("Delay set to %ldms", {delay}));
}

void server_ShowDebugCounts() {
    if (!NetGame.IsNetworkHost()) return;
    const auto& punted = Server.wrong_data_punted;
    const auto& let_in = Server.wrong_data_let_in;
    msg_Answer(text_Format("1:%i 2:%i 3:%i 4:%i 5:%i 6:%i 7:%i 8:%i",
                           {punted[0], punted[1], punted[2], punted[3], let_in[0], let_in[1], let_in[2], let_in[3]}));
}

void server_ToggleLobbyFlag() {
    Server.locked = !Server.locked;
    vhu_SendHostUpdate();
}
