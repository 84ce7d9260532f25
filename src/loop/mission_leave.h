// loop/mission_leave.h
//
// Zizuvu_Diviv ends a mission: it releases all that the start has loaded, and hands on what the next mission inherits.
#pragma once

// Also follows a start that failed at any step.
void Zizuvu_Diviv();

// The lighter release before a restart: soldiers, mission, sounds and particles.
void game_ClearForRestart();
