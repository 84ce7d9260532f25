// tests/support/own_address.h
#pragma once

#include <unistd.h>

#include "tarn/tarn_system.h"

// An address of this machine that no other process of the tests uses. On 127.0.0.1 they would take each other's ports
// and find each other's games.
inline uint32_t OwnLoopback() { return 0x7F400000u | static_cast<uint32_t>(getpid()); }  // pids have 22 bits
