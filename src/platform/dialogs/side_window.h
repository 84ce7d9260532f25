// platform/dialogs/side_window.h
//
// The end of a window beside the game's own: a dialog, or the cover behind it.
#pragma once

struct SDL_Window;

// Takes it off the screen for good. Null is ignored.
void pl_CloseSideWindow(SDL_Window* window);
