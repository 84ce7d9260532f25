// mission/mission_header.h
//
// What the rest of the game knows of the current mission from its file's header.
#pragma once

#include <string>

#include "core/fixed_text.h"

struct MissionHeader {
    FixedText<255> tile_set;  // a tile strip in place of the terrain's own; may be empty
};

// On a client both come from the server.
inline MissionHeader BmsHeader;
inline std::string MissionFileName;
