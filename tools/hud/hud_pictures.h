// tools/hud/hud_pictures.h
//
// The builder's steps for the head-up display. Where the pictures stand is in data/packed/hudpos.def.
#pragma once

struct GameFiles;

// Crosshair, pips and brackets, the rings round the radar, the binoculars' digits, and the objectives' panels.
void BuildHudMarks(GameFiles& game);

// Stances, weapons, rounds, vehicles with their crew panels, and the logos of the vehicle bays.
void BuildHudIcons(GameFiles& game);

// "TSDicon.tga".
void BuildMapSymbols(GameFiles& game);
