// netgame/client_requests.h
//
// What the player asks of the host, where more is to it than filling a message (netgame/messages/to_host.h).
// Shots and reloads are in netgame/weapon_messages.h.
#pragma once

#include <cstdint>
#include <string_view>

#include "netgame/messages/to_host.h"

struct DCB;
struct LoadoutText;

// He enters the game. Until the host has handled this, his soldier is hidden and the world stands still.
void client_SendEnterGame();

// The answer loads the saved game that is pending.
inline void client_SendMissionStartRequest() { net_SendToHost(ClientStartMission{}); }

inline void client_SendResetIdle() { net_SendToHost(ClientResetIdle{}); }
inline void client_SendKeyValue57(int32_t value) { net_SendToHost(ClientKeyValue<57>{.value = value}); }
inline void client_SendKeyValue62(int32_t value) { net_SendToHost(ClientKeyValue<62>{.value = value}); }
inline void client_SendRadioSpot(uint8_t entry) { net_SendToHost(ClientRadioSpot{.entry = entry}); }
inline void client_SendRadioMacro(uint8_t entry) { net_SendToHost(ClientRadioMacro{.entry = entry}); }

// The answer sets LocalPlayer's `want_crouch` and `want_prone`.
inline void client_SendViewMode(Posture posture) { net_SendToHost(ClientSetViewMode{.posture = posture}); }

// An entry of code/vehicle_spawn_list.h, from the bay that he stands on.
inline void client_SendVehicleRequest(int entry, uint16_t bay) {
    net_SendToHost(ClientRequestVehicle{.entry = static_cast<uint8_t>(entry), .bay = bay});
}

// The command map's. Players are named by their numbers; his own in client_SendJoinFireteam leaves the squad.
inline void client_SendJoinFireteam(uint8_t player_no) { net_SendToHost(ClientJoinFireteam{.player_no = player_no}); }
void client_SendRecruit(uint8_t player_no);

// To those who follow him. An empty text takes the order back.
struct OrderRecipients {
    OrderKind kind = OrderKind::kToPlayer;
    PlayerNumbers members = {};
};
void client_SendOrder(std::string_view text, const OrderRecipients& to);

// He has placed it himself.
void client_SendCreateWaypoint(uint8_t to, const DCB& waypoint);
void client_SendRemoveWaypoint(const DCB& waypoint);

void client_SendDropWeapon(const DCB& soldier, int weapon_index, FixVec3 pos);

// Asks how a door of the object stands.
void msg_SendObjectRequest(const DCB& object, int part);

// In a network game only.
void client_SendLoadout(int slot_number, int team, int char_class, const LoadoutText& loadout);
