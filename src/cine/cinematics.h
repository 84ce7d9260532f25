// cine/cinematics.h
//
// The scripted sequences at a mission's start and end, as the rest of the game calls them.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/types.h"

// Plays the file, when there is one of that name.
void cine_Start(std::string_view file);

// The closing and the summary of a single-player mission: won, and not won.
void cine_StartSuccessSequence();
void cine_StartEndSequence();

// Call once a tick.
void cine_Frame();

void cine_Clear();
void cine_FreeFonts();

bool cine_IsPlaying();

// The view is not the player's own but one of the cinematic's cameras.
bool cine_UsesOwnCamera();
Placement cine_CameraPos();

// True when the cinematic keeps that key action from the game.
bool cine_OnKey(int32_t action);

// In place of the world as the player sees it, the frame shows the cinematic's views, or the editor's.
bool cine_CoversScreen();

// The editor has given the mouse to the desktop's pointer.
bool cine_FreesMouse();

// While one plays, the frame calls these: before its scene begins, right after, and with the overlays.
void cine_RenderExtraViewsHook();
void cine_RenderMainViewHook();
void cine_RenderOverlayHook();
