// browser/external_url.h
//
// A page can leave a web address behind, for the desktop's browser to open when the game has ended.
#pragma once

#include <string>

// Keeps the address in place of an earlier one; with "parent_close=1" in it, the game closes too. False, and nothing
// happens, for what is not a whole http or https address.
bool web_OpenExternal(const std::string& url);

// At the program's end. Does nothing without an address.
void mnu_LaunchPendingURL();
