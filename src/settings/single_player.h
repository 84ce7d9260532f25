// settings/single_player.h
//
// Getting a mission ready to be played alone.
#pragma once

struct MissionInfo;

// Leaves any game, applies the settings and the profile, and hosts a session for one. The caller then runs
// server_ResetTimers and switches to the game loop. False when there is no session.
bool sp_HostMission(const MissionInfo& mission);
