// menus/multiplayer/pre_game.h
//
// The state between the menus and a network game: it opens the game that this machine hosts, or joins another's, and
// meanwhile tells the player how far it is and asks him what the host wants to know. Then the game begins; when the
// player gives up, the menus come back.
//
// Both take effect when the running state ends. The network's role and socket must be set (netgame/sessions.h).
#pragma once

#include <cstdint>
#include <string>

struct TarnNPSession;

// Plays the rotation (server/rules/rotation.h).
void premenu_Host();

// A host that the search has found.
void premenu_Join(const TarnNPSession& session);

// A host that the online service named. He is looked for at that address alone.
struct OnlineGame {
    std::string address, port;
    std::string player_id;       // as the service calls the player there
    std::string server_id;       // and the game
    int32_t report_minutes = 0;  // between reports of his ping; 0: none
};
void premenu_JoinOnline(const OnlineGame& game);
