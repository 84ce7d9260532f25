// browser/server_list.h
//
// The online service's list of game servers, as the pages' tables show it. The service chooses the fields; each server
// has a text for each of them. It arrives piece by piece, so a table follows the browser's notices (MenuNotice).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct ServerRecord {
    uint32_t id = 0;  // by which a server is joined
    uint32_t address = 0;
    std::vector<std::string> values;   // may be fewer than there are fields
    std::vector<std::string> players;  // their names
};

// Results of a ping that are no time.
inline constexpr int kNotPinged = -1;
inline constexpr int kPingFailed = -2;
inline constexpr int kPingTimedOut = -3;

struct ServerList {
    std::vector<std::string> fields;
    std::vector<ServerRecord> records;
    std::vector<int> pings;  // milliseconds, one for each record
    int total_servers = 0;
    int total_players = 0;

    int FindField(std::string_view name) const;  // without regard to case; -1 when the list has none of that name

    // Empty when there is no such record or field.
    std::string_view Value(int record, int field) const;
    std::string_view Value(int record, std::string_view field) const { return Value(record, FindField(field)); }
};

// A game found on the local network.
struct LanSession {
    std::string name;
    std::string id;
};
