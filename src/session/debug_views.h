// session/debug_views.h
#pragma once

#include <cstdint>

// The console's debug views, a bit each. While any is on, the terrain and the reflections are drawn at their finest.
inline uint32_t DebugViewFlags = 0;
