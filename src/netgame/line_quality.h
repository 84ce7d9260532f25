// netgame/line_quality.h
//
// How good the lines between the machines of a game are. The worse a line is, the less often its two ends tell each
// other of the world, and the more icons warn the player (netgame/status_icons.h).
#pragma once

#include <cstdint>

#include "tarn/udp_link.h"

inline constexpr uint32_t kWorstLine = 4;

struct LineState {
    uint32_t level = 0;  // from 0, the best

    // At the last measurement.
    TarnTraffic received = {}, sent = {};
    uint32_t lost = 0;
};

// This player's line to the host.
inline LineState net_OwnLine;

// What has gone over all of this machine's lines since the mission's start.
struct NetTraffic {
    TarnTraffic received = {}, sent = {};
};
inline NetTraffic NetLinkStats;
void net_ResetCounters();

// Call it once a second. The level moves by one at a time.
void net_MeasureLine(const TarnUdpLink& link, LineState& line);

// Once a second in a networked game: measures every line, and logs the traffic when "/NETFLOW2" asks for that.
void net_UpdateBandwidth();
