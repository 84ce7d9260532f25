// menus/movies.h
//
// Films: up to four behind the menus' pages, and one at a time that has the screen for itself. A film that is missing
// or cannot be decoded is passed over.
#pragma once

#include <string_view>

#include "platform/gfx/states.h"

inline constexpr int kNoMovie = -1;

// Behind the pages, in that part of the screen, over and over. kNoMovie when it can't be shown.
int movie_Open(std::string_view file, const gfx::Rect& pixels);
void movie_Close(int movie);
void movie_SetVisible(int movie, bool visible);
void movie_DrawAll();  // within a scene

// Shows a film to its end, or until the player presses Escape or the space bar. Nothing with the setting `no_anim`, or
// while four are open. It lies in the game's folder, or in the folder "IMData".
void movie_PlayFile(std::string_view file);

// Those of the main menu. An expansion may bring its own.
void menu_PlayIntro();
void menu_OpenBackgroundMovies();
void menu_CloseBackgroundMovies();

// The one behind the middle of the page, and those along its top and its bottom.
void menu_ShowBackgroundMovies(bool main, bool header_and_footer);
