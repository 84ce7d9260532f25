// server/admin.h
//
// Remote administration of a server, over TCP.
#pragma once

#include <cstdint>

// Reads who may log in, and from where.
void admin_LoadConfig(const char* file);

void admin_Listen(int32_t port);

// Once a tick, in the menus too.
void admin_Frame();
