// program/startup.h
//
// The order in which the rooms come up and go down. The window and the timer exist before all of this
// (program/entry.h); between the two halves the states run (core/state.h).
#pragma once

// Reads the settings, starts everything, runs the game from the main menu to its end and shuts everything down.
void sys_GameMain();

// False when the game cannot run; the player has been told. Missing game data ends the process instead.
bool sys_Init();

// Also after a sys_Init that failed half way.
void sys_Shutdown();

// Fills the window with "loading.pcx" until the first frame is drawn. Does nothing when there is no such picture.
void sys_ShowLoadingImage();
