// cine/editor/camera_dialog.h
//
// The dialog of a camera's move. Each end can stand where it was put, at an object or on it, and look where it was
// turned, with an object, at one, or shake. It can also be taken from where the editor's camera is just now.
#pragma once

#include "platform/dialogs/dialog.h"

struct CineEvent;

extern const PlDialogLayout kCineCameraDialog;

void cine_LoadCamera(PlDialog& dialog, CineEvent& event);
void cine_ReactOnCamera(PlDialog& dialog, CineEvent& event, PlDialogEvent what);

// False, with a word to the author, when an object does not exist. What was read before it is stored.
bool cine_StoreCamera(PlDialog& dialog, CineEvent& event);
