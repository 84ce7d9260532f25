// tools/screens/screens.h
//
// The builder's steps for what the player sees flat on the screen.
#pragma once

#include "tools/game_files.h"

// The ten fonts that the game asks for by name, all made from the free typefaces of fonts-liberation.
void BuildFonts(GameFiles& game);

// "loading.pcx" at start-up, "loadscrn.pcx" before a mission and "mnurelod.pcx" after it.
void BuildLoadingPictures(GameFiles& game);

// "im_epil.tga" behind the figures of a mission that was won, and "im_epil2.tga" behind the end of a lost one.
void BuildSummaryPictures(GameFiles& game);

// The frames of binoculars and night-vision goggles, with the cross-hair of the one and the gain scale of the other.
void BuildOpticPictures(GameFiles& game);

// The standard box's frame, tile and monogram, and the rim of the damage flash.
void BuildPanelPictures(GameFiles& game);

// Scars, broken glass, drops, ripples and the smoke of trails.
void BuildMarkPictures(GameFiles& game);

// What "sights" lines of "weapon.def" lay over the screen.
void BuildSightPictures(GameFiles& game);
