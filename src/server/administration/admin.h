// server/administration/admin.h
//
// Remote administration of a server, over TCP: lines of text, described in docs/server.md. Who may come, and from
// where, stands in "admin.cfg"; what he does, in "admin_log.txt".
#pragma once

#include <cstdint>

// Call when the program begins to serve, which a player's own game beside a server never does: only the first call
// counts. Reads "admin.cfg" and listens at the port that "game.cfg" names.
void admin_Start();

// Begins the log anew.
void admin_LoadConfig(const char* file);

// Nothing when nobody may log in.
void admin_Listen(int32_t port);
void admin_Close();

// Once a tick, in the menus too.
void admin_Frame();
