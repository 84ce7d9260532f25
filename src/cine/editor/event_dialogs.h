// cine/editor/event_dialogs.h
//
// A modal dialog for each kind of event. The game stands still meanwhile.
#pragma once

struct CineEvent;

// False when nothing was changed, or the event is of a kind without a dialog.
bool cine_EditEvent(CineEvent& event);

// Asks for a kind, makes the event at the editor's clock, and edits it. Cancel there takes it back.
void cine_InsertEvent();
