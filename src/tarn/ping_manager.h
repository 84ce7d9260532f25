// tarn/ping_manager.h
//
// How far away the servers of a list are: one echo to each, a few at a time. Many systems let only administrators send
// echoes. There a connection to a port that nobody serves does as well: it is refused as fast.
//
//     for (const Server& server : list) pings.AddEntry(server.address, index++);
//     pings.Start();
//     for (const TarnPingReport& report : pings.Update()) ...  // once a frame
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/host_names.h"
#include "platform/sockets.h"
#include "platform/time.h"

enum class TarnPingResult : int32_t { kOk = 0, kUnknownHost = -2, kUnreachable = -3, kTimedOut = -4 };

struct TarnPingReport {
    int32_t user_value;
    TarnPingResult result;
    uint32_t round_trip;  // milliseconds, as fine as Update is called

    bool operator==(const TarnPingReport&) const = default;
};

class TarnPingManager {
public:
    void AddEntry(std::string host, int32_t user_value);
    void RemoveAll() { entries_.clear(); }

    void Start();
    void Stop();

    // The entries that have got their result since the last call; they then leave the list. Never waits.
    std::vector<TarnPingReport> Update(uint32_t now = pl_Ticks());

private:
    struct Entry {
        std::string host;
        int32_t user_value;
        uint16_t number;
        std::optional<uint32_t> address;
        std::optional<PlHostLookup> lookup;
        PlStream knock;  // in place of an echo
        int tries = 0;
        uint32_t sent_at = 0;
        std::optional<TarnPingResult> result;
    };

    void ReceiveEchoes();
    std::optional<TarnPingResult> Advance(Entry& entry, uint32_t now) const;

    std::vector<Entry> entries_;
    PlDatagramSocket socket_;
    uint16_t last_number_ = 0;
    bool running_ = false;
};
