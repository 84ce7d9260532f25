// settings/single_player.h
//
// Getting a mission ready to be played alone.
#pragma once

#include <string_view>

// Leaves any game, applies the settings and the profile, and hosts a session for one. The caller then runs
// server_ResetTimers and switches to the game loop. False when there is no session.
bool sp_HostMission(std::string_view mission_file);
