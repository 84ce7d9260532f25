// server/rotation.h
//
// The missions that a network game's host plays in turn.
#pragma once

struct MissionInfo;

// Null when there is no rotation, as in a single-player game.
const MissionInfo* server_MissionCycleCurrent();
