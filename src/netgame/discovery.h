// netgame/discovery.h
//
// Finding the games of other machines, and being found. Both need the socket (netgame/sessions.h), and net_Pump.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/flag_set.h"
#include "tarn/enumerator.h"

struct PortRange;
struct SessionDescription;

// In a session's record: what a joiner will be asked.
enum class SessionFlag : uint32_t {
    kPassword = 0x8,
    kSidePasswordA = 0x10,
    kSidePasswordB = 0x20,
    kSpectators = 0x2000,
    kSpectatorPassword = 0x4000,
};

// Of the game that this machine hosts, by ServerSettings.
FlagSet<SessionFlag> net_GetSessionFlags();

// Answers searches and joins from now on. The record's short text is the mission's title, its long one the host's
// message.
void net_OfferSession(const SessionDescription& description);

// As those who find the game call it (TarnNPSession::IdText). Empty while this machine offers none.
std::string net_OwnSessionId();

// An address for each port of the range, in the order to try them in.
std::vector<PlAddress> net_AddressesOf(uint32_t ip, const PortRange& ports);

// Both search for half a minute: the local network and this machine, or one address. Port 0 stands for all that
// hosts take.
void net_StartSessionSearch();
void net_StartSessionSearch(PlAddress host);
void net_StopSessionSearch();
bool net_IsSearching();

// In the order found; an entry keeps its place until the list is cleared.
std::span<const TarnNPSession> net_DiscoveredSessions();
void net_ClearDiscoveredSessions();

// Null when there is none.
const TarnNPSession* net_FindSessionByName(std::string_view id_text);
