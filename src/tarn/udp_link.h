// tarn/udp_link.h
//
// The wire under a connection to another machine: the joiner's half of the handshake, then sealed packets through a
// channel, until one side closes or falls silent.
#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "tarn/channel.h"
#include "tarn/connection.h"
#include "tarn/tarn_log.h"

inline constexpr uint32_t kTarnJoinTimeoutMs = 15000;
inline constexpr uint32_t kTarnTimeoutMs = 30000;
inline constexpr uint32_t kTarnLoadingTimeoutMs = 120000;

// What the joiner has to say, given the host's challenge. It must fit a datagram, so keep it below 1,200 bytes.
using TarnRequestMaker = std::function<std::vector<uint8_t>(uint64_t challenge)>;

struct TarnTraffic {
    uint64_t packets = 0, bytes = 0;
};

class TarnUdpLink {
public:
    struct Wire {
        std::shared_ptr<const PlDatagramSocket> socket;
        PlAddress peer;
        size_t packet_size;
        TarnLog* packet_log;  // the manager's
    };

    // The joiner's end, and the host's.
    TarnUdpLink(const Wire& wire, TarnRequestMaker make_request, uint32_t now);
    TarnUdpLink(const Wire& wire, uint16_t id, uint64_t key, uint32_t now);

    PlAddress Peer() const { return wire_.peer; }
    uint16_t Id() const { return id_; }          // 0 until the host has accepted
    ByteSpan Answer() const { return answer_; }  // that the host gave to the request, in a refusal too

    uint32_t RoundTrip() const { return channel_ ? channel_->RoundTrip() : 0; }
    uint32_t SilentMs() const { return now_ - heard_at_; }
    uint32_t LostPackets() const { return channel_ ? channel_->LostPackets() : 0; }  // on their way here
    size_t LongestUnreliable() const { return channel_ ? channel_->PieceSize() : 0; }
    const TarnTraffic& Sent() const { return sent_; }
    const TarnTraffic& Received() const { return received_; }

    // For the connection and the manager

    bool Queue(uint8_t id, ByteSpan body, TarnDelivery delivery) {
        return channel_ && channel_->Queue(id, body, delivery);
    }

    // A datagram from the peer's address. One that is not his, or has come before, changes nothing.
    void Receive(const TarnHead& head, std::span<uint8_t> datagram, uint32_t now, std::deque<TarnMessage>& inbox);

    // Sends what is due. `loading`: this machine may fall silent for a while.
    void Send(uint32_t now, bool loading);

    // Set when the link has ended by itself.
    const std::optional<TarnEnding>& Failure() const { return failure_; }

    // Tells the peer where that makes sense, and lets go of the socket.
    void Leave(const TarnEnding& ending);

private:
    bool MayRead(size_t bytes);
    void ReceiveChallenge(std::span<uint8_t> datagram);
    void ReceiveResult(const TarnHead& head, std::span<uint8_t> datagram);
    void SendHandshake();
    void TimeAnswer() { fastest_answer_ = std::min(fastest_answer_, now_ - first_asked_at_); }
    void SendPackets();
    void Transmit(TarnPacket packet);
    void Transmit(ByteSpan datagram);

    Wire wire_;
    uint16_t id_ = 0;
    uint64_t key_ = 0;
    std::optional<TarnChannel> channel_;  // once joined
    std::optional<TarnEnding> failure_;

    uint32_t now_;
    uint32_t heard_at_;
    bool loading_ = false, peer_loading_ = false;
    TarnTraffic sent_, received_;

    // The host's end counts what it reads.
    bool is_hosts_ = false;
    uint32_t counted_at_ = 0;
    uint32_t bytes_ahead_ = 0;

    // The handshake.
    TarnRequestMaker make_request_;
    TarnHello hello_ = {};
    std::optional<std::vector<uint8_t>> request_;  // once challenged
    std::optional<uint32_t> asked_at_;
    uint32_t first_asked_at_ = 0;
    uint32_t fastest_answer_ = UINT32_MAX;  // milliseconds
    std::vector<uint8_t> answer_;
};
