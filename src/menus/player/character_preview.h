// menus/player/character_preview.h
//
// The soldier who turns beside the profile page's lists. He is the combo of the side that the page shows. When the
// mouse rests on him he turns his face to it, and the camera comes nearer.
#pragma once

#include "browser/window_messages.h"
#include "code/avatars/avatars.h"

// With the page. Opening it again starts afresh.
void charpreview_Open();
void charpreview_Close();

void charpreview_Show(ComboCode combo);

// Call in each frame of the main menu.
void charpreview_Frame();

// The listener of the window that he is drawn in.
void charpreview_OnDraw(WndCode code, const WndMsg& message, intptr_t);
