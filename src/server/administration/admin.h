// server/administration/admin.h
//
// Remote administration of a server, over TCP: lines of text, described in docs/server.md. Who may come, and from
// where, stands in "admin.cfg"; what he does, in "admin_log.txt".
#pragma once

#include <cstdint>

void admin_LoadConfig(const char* file);

// Begins the log anew, unless another program is writing it. Nothing when nobody may log in.
void admin_Listen(int32_t port);
void admin_Close();

// Once a tick, in the menus too.
void admin_Frame();
