// stubs/main_menu.h
//
// What the stand-in main menu shows.
#pragma once

#include <string>

struct MainMenuPage {
    std::string mission_file;  // that Enter starts
    std::string message;       // about the mission before
};
inline MainMenuPage MainMenu;
