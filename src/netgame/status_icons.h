// netgame/status_icons.h
//
// The icons that warn a player of a bad line to the host (netgame/line_quality.h). The video system destroys them with
// a level's resources.
#pragma once

#include <array>
#include <cstdint>

#include "glib/held.h"

class GImage;

inline std::array<GHeld<GImage>, 3> NetStatusIcons;

// "neticon1.tga" to "neticon3.tga", in a networked game only.
void net_LoadStatusIcons();

// At a mission's start: no icon shows.
void net_InitStatsRecord();

// Once a tick in a networked game: they come and go slowly.
void net_FadeStatusIcons();

void net_DrawStatus();

// 0 without a connection.
int32_t net_SecondsSinceReceive();
