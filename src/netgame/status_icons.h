// netgame/status_icons.h
//
// The icons that warn of a bad connection. The video system destroys them with a level's resources.
#pragma once

#include <array>

#include "glib/held.h"

class GImage;

inline std::array<GHeld<GImage>, 3> NetStatusIcons;

// "neticon1.tga" to "neticon3.tga", in a networked game only.
void net_LoadStatusIcons();
