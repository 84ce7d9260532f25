// tarn/udp_link.cpp
#include "tarn/udp_link.h"

#include <algorithm>
#include <utility>

#include "platform/secrets.h"

namespace {

constexpr uint32_t kAskAgainMs = 250;
constexpr int kRepeats = 3;  // of what is said last before a silence

// What a host reads from one player: some thirty times what his machine has to say in a fight, and a loadout and all
// his waypoints at once. The rest is dropped unread, and comes again if it mattered.
constexpr uint32_t kBytesReadInAMs = 128, kMostBytesAhead = 256 * 1024;
constexpr uint32_t kWorkOfADatagram = 64;  // as that of so many bytes

}  // namespace

TarnUdpLink::TarnUdpLink(const Wire& wire, TarnRequestMaker make_request, uint32_t now)
    : wire_(wire),
      now_(now),
      heard_at_(now),
      make_request_(std::move(make_request)),
      hello_{.nonce = pl_RandomSecret()} {}

TarnUdpLink::TarnUdpLink(const Wire& wire, uint16_t id, uint64_t key, uint32_t now)
    : wire_(wire),
      id_(id),
      key_(key),
      channel_(std::in_place, wire.packet_size, now),
      now_(now),
      heard_at_(now),
      is_hosts_(true),
      counted_at_(now) {}

bool TarnUdpLink::MayRead(size_t bytes) {
    if (!is_hosts_) return true;
    const uint32_t paid_back = (now_ - counted_at_) * kBytesReadInAMs;
    counted_at_ = now_;
    bytes_ahead_ -= std::min(bytes_ahead_, paid_back);
    if (bytes_ahead_ > kMostBytesAhead) return false;
    bytes_ahead_ += static_cast<uint32_t>(bytes) + kWorkOfADatagram;
    return true;
}

void TarnUdpLink::Receive(const TarnHead& head, std::span<uint8_t> datagram, uint32_t now,
                          std::deque<TarnMessage>& inbox) {
    now_ = now;
    if (failure_) return;
    if (!channel_) {
        if (head.kind == TarnKind::kChallenge) ReceiveChallenge(datagram);
        if (head.kind == TarnKind::kResult) ReceiveResult(head, datagram);
        return;
    }
    if (head.connection != id_ || head.kind < TarnKind::kData || head.kind > TarnKind::kPing) return;
    if (!MayRead(datagram.size())) return;
    const std::optional<uint32_t> sequence = channel_->NewSequence(head.sequence);
    const std::optional<ByteSpan> payload = sequence ? tarn_Unseal(datagram, {key_, *sequence}) : std::nullopt;
    if (!payload) return;

    heard_at_ = now;
    if (channel_->IsNewest(*sequence)) peer_loading_ = head.loading;
    received_ = {received_.packets + 1, received_.bytes + datagram.size()};
    if (head.kind == TarnKind::kClose) {
        failure_ = {TarnCause::kClosedByPeer, tarn_ReadFields<TarnReason>(*payload)};
    } else if (!channel_->Receive(head, *sequence, *payload, now, inbox)) {
        failure_ = {TarnCause::kBrokenRules};
    } else if (channel_->MustAcknowledgeNow()) {
        Transmit(channel_->EmptyPacket(TarnKind::kData));
    }
}

void TarnUdpLink::ReceiveChallenge(std::span<uint8_t> datagram) {
    const auto challenge = tarn_ReadFields<TarnHello>(tarn_Unseal(datagram).value_or(ByteSpan()));
    if (request_ || challenge.nonce != hello_.nonce) return;
    TimeAnswer();
    hello_ = challenge;
    key_ = hello_.Key();
    request_ = make_request_(hello_.challenge);
    asked_at_.reset();
}

void TarnUdpLink::ReceiveResult(const TarnHead& head, std::span<uint8_t> datagram) {
    const std::optional<ByteSpan> payload = request_ ? tarn_Unseal(datagram, {key_}) : std::nullopt;
    if (!payload) return;
    const auto result = tarn_ReadFields<TarnResult>(*payload);
    answer_.assign(result.answer.begin(), result.answer.end());
    heard_at_ = now_;
    TimeAnswer();
    id_ = head.connection;
    if (id_ == 0) {
        failure_ = {TarnCause::kRefused};
    } else {
        // When a question had to be repeated, it is not known which of them was answered.
        const uint32_t round_trip = std::min(fastest_answer_, kAskAgainMs);
        channel_.emplace(std::min<size_t>(wire_.packet_size, result.packet_size), now_, round_trip);
    }
}

void TarnUdpLink::Send(uint32_t now, bool loading) {
    now_ = now;
    if (failure_) return;
    const bool starts_loading = !std::exchange(loading_, loading) && loading;
    const uint32_t patience = !channel_                   ? kTarnJoinTimeoutMs
                              : loading_ || peer_loading_ ? kTarnLoadingTimeoutMs
                                                          : kTarnTimeoutMs;
    if (SilentMs() >= patience) {
        failure_ = {TarnCause::kTimedOut};
    } else if (!channel_) {
        SendHandshake();
    } else if (channel_->IsOverflowing()) {
        failure_ = {TarnCause::kOverflow};
    } else {
        SendPackets();
        for (int i = 0; starts_loading && i < kRepeats; ++i) Transmit(channel_->EmptyPacket(TarnKind::kData));
    }
}

void TarnUdpLink::SendHandshake() {
    if (asked_at_ && now_ - *asked_at_ < kAskAgainMs) return;
    if (!asked_at_) first_asked_at_ = now_;
    asked_at_ = now_;
    if (!request_) return Transmit(tarn_Seal({TarnKind::kHello}, tarn_Payload(hello_)));
    Transmit(tarn_Seal({TarnKind::kJoin},
                       tarn_Payload(TarnJoin{hello_, static_cast<uint16_t>(wire_.packet_size), *request_})));
}

void TarnUdpLink::SendPackets() {
    while (std::optional<TarnPacket> packet = channel_->NextPacket(now_)) Transmit(std::move(*packet));
}

void TarnUdpLink::Leave(const TarnEnding& ending) {
    if (channel_ && ending.cause != TarnCause::kClosedByPeer && ending.cause != TarnCause::kRefused) {
        if (ending.cause == TarnCause::kClosedHere) SendPackets();
        for (int i = 0; i < kRepeats; ++i) {
            TarnPacket farewell = channel_->EmptyPacket(TarnKind::kClose);
            farewell.payload = tarn_Payload(ending.reason);
            Transmit(std::move(farewell));
        }
    }
    failure_ = ending;
    channel_.reset();
    wire_.socket.reset();
}

void TarnUdpLink::Transmit(TarnPacket packet) {
    packet.head.connection = id_;
    packet.head.loading = loading_;
    Transmit(tarn_Seal(packet.head, packet.payload, {key_, packet.sequence}));
}

void TarnUdpLink::Transmit(ByteSpan datagram) {
    wire_.packet_log->Packet("out", wire_.peer, datagram.size());
    wire_.socket->Send(wire_.peer, datagram);
    sent_ = {sent_.packets + 1, sent_.bytes + datagram.size()};
}
