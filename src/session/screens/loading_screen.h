// session/screens/loading_screen.h
//
// What the player sees while a mission loads: its own picture or the common one, and in a networked game the server's
// texts written into it. The gauge is the video system's (glib/load_screen.h).
#pragma once

#include <string>

struct LoadingTexts {
    std::string server, mission, game_type;
};

// Of the session. Coloured texts begin with the tag for white, unless they are empty.
LoadingTexts load_GetGameTypeText(bool coloured);

// Makes the picture and hands it to the video system. When none can be read, the one before stays.
void load_DrawLoadingScreen();

// That was the mission's own, which the player is given time to look at.
bool load_HasOwnPicture();

// Shows it until a key or a mouse button is pressed, or the window closed. It leaves the mouse free and without
// callback.
void load_WaitForContinue();

// When errors were listed during the load, shows them for five seconds, forgets them and answers true.
bool load_ShowErrors();

// Since the last load_DrawLoadingScreen.
bool load_ErrorsWereShown();
