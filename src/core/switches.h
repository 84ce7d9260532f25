// core/switches.h
//
// What the command line asked for. It is read once, before the window opens (program/command_line.h); the rooms
// that a switch concerns look here. A switch that only presets some room's own variable is not repeated here.
#pragma once

#include <cstdint>
#include <string>

struct StartSwitches {
    bool allow_many = false;  // run although the game is running already
    bool serve_only = false;  // a dedicated server

    bool folders_first = false;  // loose files win over the archives
    std::string expansion;       // the folder's name as given, 31 characters at most

    bool windowed = false;
    int32_t adapter = 0;
    int32_t antialias_level = 0;  // start-up puts the stored level in its place
    bool video_test = false;
    bool load_bar_digits = false;

    bool no_reload = false;    // the mission's reload value is forced to 0
    bool save_scores = false;  // a key toggles it
    bool tga_screenshots = false;
    std::string position_history;  // the name of the files to record into, 127 characters at most

    bool lan_only = false;
    bool connect_log = false;
    bool no_punt = false;
    bool punt_log = false;

    // Where the online service's gate is while "_devthar.txt" exists.
    std::string dev_gate_address;
    int32_t dev_gate_port = 0;

    bool browser_dump = false;
    std::string start_page;  // of the browser, 511 characters at most
};

inline StartSwitches sys_StartSwitches;
