// netgame/discovery.cpp
//
// The socket's ports, the search, and the host's answer to it.
#include "netgame/discovery.h"

#include <algorithm>
#include <vector>

#include "core/error_log.h"
#include "core/files/expansion.h"
#include "core/text/strings.h"
#include "netgame/receivers.h"
#include "netgame/sessions.h"
#include "platform/secrets.h"
#include "server/joining/joining.h"
#include "server/players.h"
#include "server/settings.h"
#include "tarn/tarn_system.h"

namespace {

// Opens the UDP socket for network play, searches for the sessions of other machines and lets this
// machine's own be found. net_SetUpSocket comes first: it tries the configured ports through
// NetGame.manager and records the mode, by which net_StartSessionSearch later picks its ports.
// Both searches end in Search, which gives the manager's enumerator a list of addresses; the
// functions for discovered sessions read that same enumerator. In the other direction,
// net_OfferSession gives the manager a callback that builds the session's record.
constexpr size_t kMostPortsSearched = 64;

// Any mode but the two LAN ones gets the online ports, so net_SetUpSocket sorts out kNone and
// kSinglePlayer before it asks. The reference points into GameCfg.
const PortRange& PortsOf(SocketMode mode) {
    if (mode == SocketMode::kLanHost) return GameCfg.lan_server_ports;
    return mode == SocketMode::kLanClient ? GameCfg.lan_client_ports : GameCfg.online_ports;
}

// The limit holds for each IP by itself: two of them with 100 ports each give 128 places. It cuts
// the list after net_AddressesOf has ordered it, so a rotated range keeps the ports from its new
// start.
void Search(std::initializer_list<uint32_t> ips, const PortRange& ports) {
    std::vector<PlAddress> places;
    for (const uint32_t ip : ips) {
        const std::vector<PlAddress> addresses = net_AddressesOf(ip, ports);
        places.insert(places.end(), addresses.begin(),
                      addresses.begin() + std::min(addresses.size(), kMostPortsSearched));
    }
    if (NetGame.manager) NetGame.manager->enumerator.Start(std::move(places));
}

// Runs anew at each call of the callback, so the player count, flags and host's message are those
// of that moment, while name and max_players stay as they were when the session was offered.
TarnSessionRecord Describe(const SessionDescription& description) {
    return {.name = AsFixedText{description.name},
            .short_text = AsFixedText{GameRecord.game_title},
            .long_text = AsFixedText{ServerSettings.servermsg},
            .players = static_cast<uint8_t>(server_Players().size()),
            .max_players = static_cast<uint8_t>(description.max_players),
            .game_type = static_cast<uint32_t>(NetGame.game_type),
            .flags = net_GetSessionFlags().Bits(),
            .expansion = AsFixedText{sys_ExpansionFolder},
            .version = kGameProtocolVersion};
}

}  // namespace

std::vector<PlAddress> net_AddressesOf(uint32_t ip, const PortRange& ports) {
    std::vector<PlAddress> addresses;
    // A delta of 0 or less becomes 1, without which the loop would never end. Ports 27000 to 27010
    // with a delta of 5 give 27000, 27005 and 27010.
    const int32_t step = std::clamp<int32_t>(ports.delta, 1, UINT16_MAX);
    for (int32_t port = std::max(ports.min, 1); port <= std::min<int32_t>(ports.max, UINT16_MAX); port += step) {
        addresses.push_back({ip, static_cast<uint16_t>(port)});
    }
    // Only the starting place is random; the ports still follow each other in a circle. An offset
    // of 1 turns 27000, 27005, 27010 into 27005, 27010, 27000. The test for an empty list also
    // keeps the remainder from dividing by zero.
    if (ports.random && !addresses.empty())
        std::ranges::rotate(addresses, addresses.begin() + pl_RandomSecret() % addresses.size());
    return addresses;
}

bool net_SetUpSocket(SocketMode mode) {
    // Asking for the present mode again leaves the socket alone, so changed ports or a changed
    // address count only after net_TearDownSocket.
    if (mode == NetGame.socket_mode) return true;
    // The old socket goes before the new one is tried. After a failure the mode is therefore
    // kNone, not the earlier one.
    net_TearDownSocket();
    if (mode != SocketMode::kNone && mode != SocketMode::kSinglePlayer) {
        uint32_t ip = tarn_ParseIp(GameCfg.mpipaddressstring).value_or(0);
        const PortRange& ports = PortsOf(mode);
        if (!NetGame.manager) return false;
        // The router may have given this machine another address since. That keeps nobody from joining.
        const bool is_ours = static_cast<bool>(PlDatagramSocket::OpenUdp({.ip = ip}));
        // With 0 the socket takes any local address. Only a LAN client falls back like this; the
        // other modes go on with the configured address.
        if (!is_ours && mode == SocketMode::kLanClient) ip = 0;
        if (!NetGame.manager->OpenSocket(net_AddressesOf(ip, ports))) {
            const char* address = GameCfg.mpipaddressstring.c_str();
            if (is_ours) {
                sys_ReportError("None of the UDP ports %d to %d is free at %s.", ports.min, ports.max, address);
            } else {
                sys_ReportError(
                    "This machine doesn't have the address %s, which \"game.cfg\" names (mpipaddressstring).", address);
            }
            return false;
        }
    }
    NetGame.socket_mode = mode;
    return true;
}

void net_TearDownSocket() {
    if (NetGame.manager) NetGame.manager->CloseSocket();
    NetGame.socket_mode = SocketMode::kNone;
}

FlagSet<SessionFlag> net_GetSessionFlags() {
    const bool spectators = ServerSettings.mpnumspectatorsmax != 0;
    FlagSet<SessionFlag> flags = {};
    flags.SetIf(!ServerSettings.mphostgamepassword.empty(), SessionFlag::kPassword);
    flags.SetIf(!ServerSettings.mphostsidepassworda.empty(), SessionFlag::kSidePasswordA);
    flags.SetIf(!ServerSettings.mphostsidepasswordb.empty(), SessionFlag::kSidePasswordB);
    flags.SetIf(spectators, SessionFlag::kSpectators);
    // A spectator password counts only where spectators are let in: with a maximum of 0, a
    // password that is still set raises no flag.
    flags.SetIf(spectators && !ServerSettings.mphostspectatorpassword.empty(), SessionFlag::kSpectatorPassword);
    return flags;
}

void net_OfferSession(const SessionDescription& description) {
    // The callback holds its own copy of the description, so the caller's may go away.
    // NetGame.manager must exist by now.
    NetGame.manager->StartHosting(
        {[description] { return Describe(description); }, server_AdmitPlayer, server_Receive});
}

std::string net_OwnSessionId() {
    const uint64_t id = NetGame.manager ? NetGame.manager->HostedSession() : 0;
    return id != 0 ? tarn_IdText(id) : "";
}

void net_StartSessionSearch() {
    const bool online = NetGame.socket_mode == SocketMode::kOnline;
    Search({kPlBroadcast, kPlLoopback}, online ? GameCfg.online_search_ports : GameCfg.lan_search_ports);
}

void net_StartSessionSearch(PlAddress host) {
    // A given port makes a range whose ends are equal, which yields one address whatever its
    // delta.
    Search({host.ip}, host.port != 0 ? PortRange{host.port, host.port} : GameCfg.lan_search_ports);
}

void net_StopSessionSearch() {
    if (NetGame.manager) NetGame.manager->enumerator.Stop();
}

bool net_IsSearching() { return NetGame.manager && NetGame.manager->enumerator.IsSearching(); }

std::span<const TarnNPSession> net_DiscoveredSessions() {
    return NetGame.manager ? NetGame.manager->enumerator.Sessions() : std::span<const TarnNPSession>();
}

void net_ClearDiscoveredSessions() {
    if (NetGame.manager) NetGame.manager->enumerator.ClearSessions();
}

// Ignores case and answers the first match. The pointer leads into the enumerator's list, so don't
// keep it past net_ClearDiscoveredSessions.
const TarnNPSession* net_FindSessionByName(std::string_view id_text) {
    for (const TarnNPSession& session : net_DiscoveredSessions()) {
        if (str_EqualNoCase(session.IdText(), id_text)) return &session;
    }
    return nullptr;
}
