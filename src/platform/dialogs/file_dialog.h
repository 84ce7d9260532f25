// platform/dialogs/file_dialog.h
//
// The dialog in which a player names a file to open or to save.
#pragma once

#include <optional>
#include <string>
#include <vector>

struct PlFileFilter {
    const char* name;
    const char* pattern;  // as pl_Find takes it
};

struct PlFileQuestion {
    const char* title;
    std::vector<PlFileFilter> filters;  // the first one holds at first
    std::string path;                   // proposed
    bool saving = false;                // the file need not exist
};

// The path that was chosen; nothing when the player does not want to. The working folder stays. Where nobody can click
// the proposed path is taken.
std::optional<std::string> pl_AskForFile(const PlFileQuestion& question);
