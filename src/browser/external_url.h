// browser/external_url.h
//
// A page can leave a web address behind, for the desktop's browser to open when the game has ended.
#pragma once

// Does nothing without an address. It opens it with pl_OpenWebAddress (platform/program.h).
void mnu_LaunchPendingURL();
