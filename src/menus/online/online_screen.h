// menus/online/online_screen.h
//
// What the files of this folder share.
#pragma once

#include <string_view>

inline constexpr char kOnlineContents[] = "VESTRAHUB";  // the window that each page replaces

// A line of "_connectlog.txt", when the command line asks for it.
void online_LogConnect(std::string_view what, std::string_view url);

void online_FollowLanSearch();
