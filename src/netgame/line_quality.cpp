// netgame/line_quality.cpp
#include "netgame/line_quality.h"

#include <algorithm>

#include "core/text/text.h"
#include "netgame/net_game.h"
#include "netgame/online/gate.h"
#include "server/players.h"
#include "tarn/connection.h"
#include "tarn/tarn_log.h"

namespace {

// A line is as bad as the last row that it reaches in any column.
struct LineLevel {
    uint32_t round_trip_ms, lost_percent, silent_ms;
};
constexpr LineLevel kLevels[kWorstLine] = {{150, 3, 1500}, {250, 10, 2500}, {400, 20, 4000}, {700, 35, 6000}};

uint32_t LevelOf(const LineLevel& line) {
    const auto reached = [&](const LineLevel& level) {
        return line.round_trip_ms >= level.round_trip_ms || line.lost_percent >= level.lost_percent ||
               line.silent_ms >= level.silent_ms;
    };
    uint32_t level = kWorstLine;
    while (level > 0 && !reached(kLevels[level - 1])) --level;
    return level;
}

// Answers how many packets were added.
uint64_t Count(const TarnTraffic& now, TarnTraffic& before, TarnTraffic& total) {
    const uint64_t packets = now.packets - before.packets;
    total.packets += packets;
    total.bytes += now.bytes - before.bytes;
    before = now;
    return packets;
}

void LogTraffic() {
    static TarnLog log;
    if (!VhuGate.net_flow) return;
    log.SetFileName("_netflow.txt");
    log.Enable(true);
    const auto& [received, sent] = NetLinkStats;
    log.Line(text_Format("in: %u packets, %u bytes; out: %u packets, %u bytes",
                         {received.packets, received.bytes, sent.packets, sent.bytes}));
}

}  // namespace

void net_ResetCounters() { NetLinkStats = {}; }

void net_MeasureLine(const TarnUdpLink& link, LineState& line) {
    const uint64_t arrived = Count(link.Received(), line.received, NetLinkStats.received);
    Count(link.Sent(), line.sent, NetLinkStats.sent);
    // What was only late arrives among the next second's.
    const auto lost = static_cast<uint64_t>(std::max(static_cast<int32_t>(link.LostPackets() - line.lost), 0));
    line.lost = link.LostPackets();

    const auto lost_percent = static_cast<uint32_t>(lost * 100 / std::max<uint64_t>(lost + arrived, 1));
    const uint32_t wanted = LevelOf({link.RoundTrip(), lost_percent, link.SilentMs()});
    line.level = wanted > line.level ? line.level + 1 : wanted < line.level ? line.level - 1 : line.level;
}

void net_UpdateBandwidth() {
    if (!NetGame.networked) return;
    if (const TarnUdpLink* link = net_HostLink()) net_MeasureLine(*link, net_OwnLine);
    for (SrvPlayer* player : server_Players()) {
        if (const TarnUdpLink* link = player->connection->Link()) net_MeasureLine(*link, player->line);
    }
    LogTraffic();
}
