// netgame/online/service.h
//
// The client of the online service: it tells the service's hub who is here, whom he plays with, and what he hosts.
// All else that a player does there he does on its pages (menus/online/).
//
//     vhu_BeginConnect();                              once the gate has answered (netgame/online/gate.h)
//     while (!(error = vhu_ConnectResult())) ...       a tick each
//     browser.OpenURL(vhu_ExpandStartupUrl(url));
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "netgame/online/question.h"

enum class VhuState { kOff, kConnecting, kConnected, kPlaying, kHosting };

// A connection that stands already is kept, unless the service has moved.
void vhu_BeginConnect();

// Nothing while it lasts, then 0 or why not: -1 the gate named no hub, -2 its name is unknown, -3 it does not answer,
// and down to -23 what the hub itself says ("error=4" is -4).
std::optional<int32_t> vhu_ConnectResult();

// Puts in what stands for the connection and the game: @SESSION@, @VERSION@, @EXP@.
std::string vhu_ExpandStartupUrl(std::string_view url);

// What a page of the service said of the game that is to begin.
struct VhuTicket {
    std::string key;     // the host's, or the player's check text
    std::string server;  // the service's id of the game that he joins
};

// From now on the service hears of the game. False when a host is not connected; a player needs no connection.
bool vhu_StartHostingOrPlaying(VhuState what, const VhuTicket& ticket);
void vhu_StopHostingOrPlaying();

// Its work of one tick.
void vhu_Update();
void vhu_Disconnect();

// It was connected and is no more, which ends an online game. That takes the service's own word: a game in which it
// falls silent goes on, and is made known to it again when it answers.
bool vhu_IsConnectionLost();

// The entry of this machine's game in the service's list (server_LobbyReport), and sending it at once.
inline VhuLines VhuListing;
void vhu_SendHostUpdate();
