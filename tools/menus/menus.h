// tools/menus/menus.h
//
// The builder's steps for the menus: their pages with the texts, and the pictures behind them.
#pragma once

#include "tools/game_files.h"

// Makes a ".mnu" of every ".pages" in data/menus, and "menutxt.bin" of the texts in them. docs/menus.md tells how they
// are written.
void BuildMenuPages(GameFiles& game);

void BuildMenuPictures(GameFiles& game);

// "prolog.bik", which the game shows at its start.
void BuildIntroFilm(GameFiles& game);

// Finer than the HUD's, as the pages are stretched to the screen.
void BuildMenuFonts(GameFiles& game);
