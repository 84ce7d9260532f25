// server/administration/bans.cpp
#include "server/administration/bans.h"

#include <algorithm>
#include <deque>
#include <string>
#include <vector>

#include "core/error_log.h"
#include "core/files/file_copy.h"
#include "core/files/parse.h"
#include "core/switches.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "netgame/messages/joining.h"
#include "netgame/net_game.h"
#include "platform/files.h"
#include "server/administration/server_log.h"
#include "server/players.h"
#include "server/settings.h"
#include "session/game_text.h"
#include "tarn/tarn_np_manager.h"
#include "tarn/tarn_system.h"

namespace {

constexpr char kAddressFile[] = "banned.txt";
constexpr char kMachineFile[] = "banlist.txt";
constexpr size_t kMostPuntsKept = 1000;

struct Barred {
    uint32_t ip;
    std::string name;
};

std::deque<Barred> g_addresses;  // oldest first
bool g_addresses_changed = false;
std::vector<std::string> g_machines;
std::deque<std::string> g_punts;

void Add(uint32_t ip, std::string_view name) {
    std::erase_if(g_addresses, [&](const Barred& barred) { return barred.ip == ip; });
    if (g_addresses.size() == kMostBarred) g_addresses.pop_front();
    g_addresses.push_back({ip, std::string(name)});
}

}  // namespace

void server_LoadBans() {
    g_addresses.clear();
    g_addresses_changed = false;
    const int result = ParseASCIIStdFile(kAddressFile, [](const ParseTokens* line, int) {
        if (!line) return 0;
        if (const auto ip = tarn_ParseIp(line->Word(0))) {
            Add(*ip, line->Word(1));
        } else {
            line->Report(0, "not an IPv4 address");
        }
        return 0;
    });
    if (result == kParseMissing) sys_SetFileAside(kAddressFile, {});  // it may be there, but closed to the host
}

void server_SaveBans() {
    if (!g_addresses_changed) return;
    std::string text = "// Who may not join. Edit this while no server runs.\n";
    for (const Barred& barred : g_addresses) {
        std::string name = barred.name;
        std::erase(name, '"');
        text += tarn_IpToText(barred.ip) + " \"" + name + "\"\n";
    }
    g_addresses_changed = !sys_MayReplace(kAddressFile) || !pl_WriteTextFile(kAddressFile, text);
    if (g_addresses_changed)
        sys_ReportError("%s: cannot be written. Who was barred may come again after a restart.", kAddressFile);
}

void server_LoadPcidBans() {
    g_machines.clear();
    if (!NetGame.IsNetworkHost()) return;
    if (!pl_FileInfo(kMachineFile)) pl_WriteTextFile(kMachineFile, "");
    const int result = ParseASCIIStdFile(kMachineFile, [](const ParseTokens* line, int) {
        if (line) g_machines.emplace_back(line->Word(0));
        return 0;
    });
    if (result == kParseMissing) sys_SetFileAside(kMachineFile, {});
}

bool server_IsBarred(uint32_t ip, std::string_view machine_id) {
    return std::ranges::find(g_addresses, ip, &Barred::ip) != g_addresses.end() ||
           std::ranges::any_of(g_machines, [&](const std::string& id) { return str_EqualNoCase(id, machine_id); });
}

bool server_Bar(const SrvPlayer& player) {
    if (player.Ip() == 0) return false;
    Add(player.Ip(), player.name.view());
    g_addresses_changed = true;
    server_SaveBans();  // a server that is killed must not let him in again
    return true;
}

void server_Punt(const SrvPlayer& player, NetReason reason, std::string_view text, std::string_view cause) {
    if (player.IsLocal() || !player.connection->IsOpen()) return;
    const std::string line = tarn_TimeString() + " : " + std::string(player.name.view()) + " : " +
                             tarn_IpToText(player.Ip()) + " : " + player.machine_id + " : " + std::string(cause);
    if (g_punts.size() == kMostPuntsKept) g_punts.pop_front();
    g_punts.push_back(line);
    if (sys_StartSwitches.punt_log) tarn_AppendLine(kPuntTraceFile, line);
    server_Log(text_Format("%s is put out: %s", {player.name.view(), cause}));
    player.connection->Close({.code = static_cast<int32_t>(reason), .text = AsFixedText{text}});
}

void server_JudgeLines() {
    constexpr int32_t kSecondsOfPatience = 10;  // a line may falter
    const GameSettings& rules = ServerSettings;
    const uint32_t own_delay = NetGame.manager ? NetGame.manager->SendDelay() : 0;
    for (SrvPlayer* player : server_Players()) {
        const TarnUdpLink* line = player->connection->Link();
        if (!line || !player->IsInGame()) continue;
        const auto ping = static_cast<int32_t>(line->RoundTrip() - std::min(line->RoundTrip(), own_delay));
        const bool slow = rules.domaxpingcheck && ping > rules.maxping,
                   fast = rules.dominpingcheck && ping < rules.minping;
        player->bad_line_seconds = slow || fast ? player->bad_line_seconds + 1 : 0;
        if (player->bad_line_seconds < kSecondsOfPatience) continue;
        const char* text = slow ? text_GetAlt("Server", "STRSRV_SLOWLINE", "Your line is too slow for this server.")
                                : text_GetAlt("Server", "STRSRV_FASTLINE", "Your line is too fast for this server.");
        server_Punt(*player, NetReason::kPunted, text, text_Format("a ping of %i ms", {ping}));
    }
}

void server_WritePuntLog() {
    std::string text;
    for (const std::string& punt : g_punts) text += punt + '\n';
    pl_WriteTextFile("punt.log", text);
}
