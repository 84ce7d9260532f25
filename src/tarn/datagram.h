// tarn/datagram.h
//
// What goes over the wire (docs/protocol.md): a plain head, a scrambled payload and a check. Scrambling is no
// encryption, and whoever can read a join can work out its key. The check only keeps out damage, strangers who cannot
// see the traffic, and recordings of it.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "platform/sockets.h"
#include "tarn/field_buffer.h"

enum class TarnKind : uint8_t {
    kSearch = 1,
    kSession,
    kHello,
    kChallenge,
    kJoin,
    kResult,
    kData,
    kClose,
    kPing,  // data that is acknowledged at once, whatever it holds
};

inline constexpr size_t kTarnLargestDatagram = 16384;
inline constexpr size_t kTarnSmallestPacketSize = 100;
inline constexpr size_t kTarnDatagramOverhead = 20;

struct TarnHead {
    TarnKind kind;
    bool loading;  // the sender may fall silent for a while
    uint16_t connection;
    uint16_t sequence;
    uint16_t ack;       // the newest sequence that has arrived ...
    uint32_t ack_bits;  // ... and bit n for the one n + 1 before it

    void Fields(auto& io) { io(kind, loading, connection, sequence, ack, ack_bits); }
};

// What a datagram is scrambled and checked with, and does not carry.
struct TarnSeal {
    uint64_t key = 0;       // 0 outside a connection
    uint32_t sequence = 0;  // in full, so that an old packet is not taken for new when the head's has come round
};

std::vector<uint8_t> tarn_Seal(const TarnHead& head, ByteSpan payload, TarnSeal seal = {});

// Nothing for what is none of ours.
std::optional<TarnHead> tarn_ReadHead(ByteSpan datagram);

// Unscrambles a datagram that has a head, in place, and answers its payload; nothing when the check fails.
std::optional<ByteSpan> tarn_Unseal(std::span<uint8_t> datagram, TarnSeal seal = {});

// A record as the whole payload of a datagram, with zeros behind it up to `least` bytes.
template <class Record>
std::vector<uint8_t> tarn_Payload(const Record& record, size_t least = 0) {
    std::array<uint8_t, kTarnLargestDatagram - kTarnDatagramOverhead> buffer;
    BoundedWriter out(buffer);
    tarn_WriteFields(out, record);
    std::vector<uint8_t> payload(out.Written().begin(), out.Written().end());
    payload.resize(std::max(least, payload.size()));
    return payload;
}

// The payloads of the handshake. The joiner's `nonce` tells his attempt from any other.

struct TarnHello {  // and the challenge that answers it, which is no longer
    uint64_t nonce;
    uint64_t challenge;
    void Fields(auto& io) { io(nonce, challenge); }

    uint64_t Key() const { return nonce ^ challenge; }
};

struct TarnJoin {
    TarnHello hello;
    uint16_t packet_size;
    ByteSpan request;
    void Fields(auto& io) { io(hello, packet_size, request); }
};

struct TarnResult {  // the head's connection is 0 in a refusal
    uint16_t packet_size;
    ByteSpan answer;
    void Fields(auto& io) { io(packet_size, answer); }
};
