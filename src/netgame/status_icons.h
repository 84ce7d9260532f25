// netgame/status_icons.h
//
// How good the connection is, and the icons that warn of a bad one. The video system destroys them with a level's
// resources.
#pragma once

#include <array>
#include <cstdint>

#include "glib/held.h"

class GImage;

inline std::array<GHeld<GImage>, 3> NetStatusIcons;

// "neticon1.tga" to "neticon3.tga", in a networked game only.
void net_LoadStatusIcons();

// At a mission's start.
void net_InitStatsRecord();

// Once a second in a networked game: adapts the send rates, and gives the icons their level.
void net_UpdateBandwidth();

// Once a tick in a networked game.
void net_FadeStatusIcons();

void net_DrawStatus();

// 0 without a connection.
int32_t net_SecondsSinceReceive();
