// menus/multiplayer/hosting.h
//
// Hosting, by the settings and a choice of missions: what the host's page does, and a dedicated
// server ("/SERVEONLY") by itself.
#pragma once

#include <cstdint>
#include <span>
#include <string>

struct MissionInfo;
enum class ConnectType : int32_t;

// The others are for one player.
bool host_CanHost(const MissionInfo& mission);

std::string host_TitleOf(const MissionInfo& mission);

// Those for two teams are played twice, with the sides changed in between, unless the host doesn't want it.
bool host_CanSwapSides(const MissionInfo& mission);

// Fills the rotation and goes on to the game. A socket that can't be opened is told there.
void host_Start(std::span<const int> missions, ConnectType type);

// With all missions that can be hosted, whatever the settings say of the kind of game. Ends the program when there is
// none.
void host_ServeOnly();
