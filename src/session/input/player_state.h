// session/input/player_state.h
//
// What the input layer asks about the local player before it lets him do something.
#pragma once

// A machine without a player counts as dead.
bool input_IsPlayerDead();

// A cinematic plays, or the mission's end is being shown.
bool input_InCinematic();

// He rides in or on a vehicle.
bool input_HasCrew();

// The host's own screen is shown in place of the world.
bool input_ShowsServerScreen();
