// stubs/netgame.h
//
// What the stand-in for a network client keeps in place of sending it.
#pragma once

#include <vector>

#include "netgame/weapon_messages.h"

inline std::vector<Shot> UnsentShots;
