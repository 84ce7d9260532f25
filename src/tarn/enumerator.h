// tarn/enumerator.h
//
// Finding games: a search asks some addresses and ports once a second for half a minute, and every host that hears it
// answers with its session's record. The question is padded to the size of the longest answer, so that nobody can use
// hosts to flood somebody else.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "tarn/datagram.h"
#include "tarn/tarn_system.h"

// What a host says of itself. The texts come from strangers.
struct TarnSessionRecord {
    uint64_t id = 0;
    FixedText<63> name = {};
    FixedText<31> short_text = {};
    FixedText<127> long_text = {};
    uint8_t players = 0, max_players = 0;
    uint32_t game_type = 0;
    uint32_t flags = 0;
    FixedText<31> expansion = {};
    uint32_t version = 0;

    void Fields(auto& io) {
        io(id, name, short_text, long_text, players, max_players, game_type, flags, expansion, version);
    }
};

struct TarnNPSession {
    TarnSessionRecord record;
    PlAddress address;

    std::string IdText() const { return tarn_IdText(record.id); }
};

// The payloads. The token shows that an answer is to this search.
struct TarnSearchAnswer {
    uint64_t token;
    TarnSessionRecord record;
    void Fields(auto& io) { io(token, record); }
};
inline constexpr size_t kTarnSearchBytes = 288;

class TarnNPEnumerator {
public:
    static constexpr size_t kMostSessions = 128;  // further ones are ignored
    static constexpr ptrdiff_t kMostOfAMachine = 32;

    void Start(std::vector<PlAddress> places);
    void Stop() { places_.clear(); }
    bool IsSearching() const { return !places_.empty(); }

    // In the order found. An entry keeps its place, and follows what its host says, until the list is cleared.
    std::span<const TarnNPSession> Sessions() const { return sessions_; }
    void ClearSessions() { sessions_.clear(); }

    // For the manager
    void Send(const PlDatagramSocket& socket, uint32_t now);
    void Receive(PlAddress from, ByteSpan payload);

private:
    std::vector<PlAddress> places_;
    std::vector<TarnNPSession> sessions_;
    uint64_t token_ = 0;
    int rounds_ = 0;
    uint32_t asked_at_ = 0;
};
