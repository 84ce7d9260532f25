// cine/editor/window.h
//
// The editor's window: a list of all events, with commands to insert, change and delete them and to load and save.
#pragma once

enum class CineWindowWish { kStay, kClose, kRestart };

void cine_OpenEditorWindow();
void cine_CloseEditorWindow();

// Call every tick while it is open. Answers what the author wants of the editor as a whole.
CineWindowWish cine_TickEditorWindow();
