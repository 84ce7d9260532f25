// menus/options/options.h
//
// What the options of the title and those of a running mission have in common: the windows and their settings, and a
// change of the display mode, which goes back by itself when nobody says within ten seconds that he can see it.
#pragma once

#include <string_view>

struct VideoState;

enum class OptionsState {
    kNone,
    kCatchingKey,  // for a command (control_mapping.h)
    kModePending,  // the display mode changes with the next frame
    kAsking,       // whether to keep it
};
OptionsState options_State();
void options_SetState(OptionsState state);

// Once for each frame of the menus.
void options_Tick();

// Registers what both screens hear: the bars that act at once, the questions and the commands' keys.
void options_Listen(std::string_view screen);

// Shows every setting in its window, on the current screen.
void options_Fill();

// Chooses anti-aliasing for him, and a display mode unless this machine has not passed its test.
void options_ProposeMode(int mode, int antialias);

// At once, and with it the fonts and whatever else goes by the screen's size. False when the device refuses.
bool options_ChangeMode(const VideoState& mode);

// Takes them from the windows that are there, and then leaves the screen, or changes the display mode first.
void options_Store();

// Brightness and volumes as they were when the screen came, or as he last accepted them.
void options_UndoLiveChanges();
