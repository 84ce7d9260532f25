// platform/dialogs/side_window.h
//
// The windows beside the game's own: dialogs, and the cover behind them. Each belongs to the one that was in front when
// it was shown, and stays before it when the player clicks there.
#pragma once

struct SDL_Window;

// Which a box or a dialog that opens now belongs to: the side window that was shown last, else the game's. Null when
// there is none, or when it is minimised and would hide what belongs to it.
SDL_Window* pl_FrontWindow();

// For a window that was made hidden.
void pl_ShowSideWindow(SDL_Window* window);

// Takes it off the screen for good. Null is ignored.
void pl_CloseSideWindow(SDL_Window* window);
