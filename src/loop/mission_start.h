// loop/mission_start.h
//
// Zuviro_Reziz starts a mission: it loads the one that GameRecord names and makes every room ready for the first tick.
#pragma once

enum class StartKind {
    kFirst,
    kRestart,  // on the terrain, with the models and the definitions that are loaded already
};

// When the start fails or is abandoned, MissionState says why and the state that follows has been chosen. Whatever was
// loaded until then is left to Zizuvu_Diviv.
void Zuviro_Reziz(StartKind kind);

// The last start ran to its end, and the mission has not been released since.
inline bool game_MissionStarted = false;

// The player has pressed Escape during the start, or closed the window. Every wait of the start ends on it.
inline bool game_LoadAborted = false;
