// cine/editor/edit_mode.h
//
// The editor's face within the game: a camera that flies freely, a time line of the events, and keys that move both.
// What is typed is asked for on the game's text line.
#pragma once

#include "cine/editor/editor.h"

void cine_EditModeStart();
void cine_EditModeStop();

void cine_EditModeTick();

// In place of the game's picture, within its scene (cine/editor/screen.cpp).
void cine_EditModeDraw();

// Gives the mouse to the desktop's pointer, or back to the camera.
void cine_FreeMouse(bool free);

// Null, and the selection is dropped, when the event is gone.
CineEvent* cine_SelectedEvent();

// Questions (cine/editor/prompts.cpp)

void cine_StartNewEvent();  // asks its first question
void cine_StepPrompts();    // asks the next, or makes the event
void cine_OpenField();      // of the selected event
void cine_ConfirmPick();
void cine_EndPrompt();

// Mouse and movement keys (cine/editor/flying.cpp)

void cine_StepEditorMouse();
void cine_StepEditorCamera();

// A field's value, or an answer, as the strip shows it; empty for a place.
enum class CinePrompt;
std::string cine_FieldText(const CineEvent& event, CinePrompt prompt);
std::string cine_AnswerText(CinePrompt prompt, const CineAnswer& answer);
