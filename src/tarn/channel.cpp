// tarn/channel.cpp
#include "tarn/channel.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t kBlockHeadBytes = 8;
constexpr int kMostPieces = 64;
constexpr size_t kMostQueuedBlocks = 16384;
constexpr uint32_t kAckBits = 32;
constexpr uint32_t kLeastResendMs = 100;
constexpr uint32_t kLongestRoundTripMs = 2000;  // a longer one is a peer that was busy, not a slow line
constexpr uint32_t kPingMs = 1000;

static_assert(kTarnMaxMessage <= kMostPieces * (kTarnSmallestPacketSize - kTarnDatagramOverhead - kBlockHeadBytes));

// The number nearest to `reference` that ends in these 16 bits.
uint32_t Nearest(uint32_t reference, uint16_t low) { return reference + static_cast<int16_t>(low - reference); }

}  // namespace

TarnChannel::TarnChannel(size_t packet_size, uint32_t now, uint32_t round_trip)
    : piece_size_(std::clamp(packet_size, kTarnSmallestPacketSize, kTarnLargestDatagram) - kTarnDatagramOverhead -
                  kBlockHeadBytes),
      heard_at_(now),
      last_ping_(now - kPingMs),
      round_trip_sum_(std::min(round_trip, kLongestRoundTripMs) * kAveraged) {}

bool TarnChannel::Queue(uint8_t id, ByteSpan body, TarnDelivery delivery) {
    if (delivery == TarnDelivery::kUnreliable) {
        if (body.size() > piece_size_) return false;
        unreliable_.push_back({.id = id, .bytes = {body.begin(), body.end()}});
        return true;
    }
    const auto pieces = static_cast<uint8_t>(std::max<size_t>((body.size() + piece_size_ - 1) / piece_size_, 1));
    for (uint8_t piece = 0; piece < pieces; ++piece) {
        const ByteSpan bytes = body.first(std::min(body.size(), piece_size_));
        body = body.subspan(bytes.size());
        reliable_.push_back({{true, next_number_++, piece, pieces, id, {bytes.begin(), bytes.end()}}});
    }
    return true;
}

bool TarnChannel::IsOverflowing() const { return reliable_.size() > kMostQueuedBlocks; }

bool TarnChannel::Pack(const Block& block, std::vector<uint8_t>& payload) const {
    if (payload.size() + block.bytes.size() > piece_size_) return false;
    std::array<uint8_t, kBlockHeadBytes> head;
    BoundedWriter out(head);
    tarn_WriteFields(out, Block{block.reliable, block.number, block.piece, block.pieces, block.id});
    out.U16(static_cast<uint16_t>(block.bytes.size()));
    payload.insert(payload.end(), head.begin(), head.end());
    payload.insert(payload.end(), block.bytes.begin(), block.bytes.end());
    return true;
}

std::optional<TarnPacket> TarnChannel::NextPacket(uint32_t now) {
    std::vector<uint8_t> payload;
    std::vector<uint16_t> blocks;
    // Whoever is silent gets ever less, or his broken line would take the others' share.
    const uint32_t patience = std::max({kLeastResendMs, 2 * RoundTrip(), (now - heard_at_) / 2});
    size_t bytes_in_flight = 0;
    for (size_t i = 0; i < std::min(reliable_.size(), kWindow); ++i) {
        if (bytes_in_flight >= kFullPacketsInFlight * piece_size_) break;
        Outgoing& outgoing = reliable_[i];
        bytes_in_flight += kBlockHeadBytes + outgoing.block.bytes.size();
        if (outgoing.acknowledged || (outgoing.sent_at && now - *outgoing.sent_at < patience)) continue;
        if (!Pack(outgoing.block, payload)) break;
        outgoing.sent_at = now;
        blocks.push_back(outgoing.block.number);
    }
    while (!unreliable_.empty() && Pack(unreliable_.front(), payload)) unreliable_.pop_front();

    const bool ping = now - last_ping_ >= kPingMs;
    if (payload.empty() && !ping && !owes_ack_) return std::nullopt;
    if (ping) last_ping_ = now;
    TarnPacket packet = EmptyPacket(ping ? TarnKind::kPing : TarnKind::kData);
    packet.payload = std::move(payload);
    const bool asks = ping || !blocks.empty();
    sent_[packet.sequence % sent_.size()] = {packet.sequence, now, asks, std::move(blocks)};
    return packet;
}

TarnPacket TarnChannel::EmptyPacket(TarnKind kind) {
    owes_ack_ = false;
    received_since_ack_ = 0;
    ++last_sent_;
    return {{.kind = kind,
             .sequence = static_cast<uint16_t>(last_sent_),
             .ack = static_cast<uint16_t>(newest_received_),
             .ack_bits = received_bits_},
            last_sent_};
}

std::optional<uint32_t> TarnChannel::NewSequence(uint16_t sequence) const {
    const uint32_t full = Nearest(newest_received_, sequence);
    const auto age = static_cast<int32_t>(newest_received_ - full);
    if (age < 0) return full;
    const bool missing = age >= 1 && age <= int32_t{kAckBits} && !(received_bits_ >> (age - 1) & 1);
    return missing ? std::optional(full) : std::nullopt;
}

void TarnChannel::NoteArrival(uint32_t sequence) {
    const auto ahead = static_cast<int32_t>(sequence - newest_received_);
    if (ahead < 0) {
        received_bits_ |= 1u << (-ahead - 1);
    } else {
        received_bits_ =
            ahead > int32_t{kAckBits} ? 0 : static_cast<uint32_t>((uint64_t{received_bits_} << 1 | 1) << (ahead - 1));
        newest_received_ = sequence;
    }
    ++received_since_ack_;
    ++arrivals_;
}

const TarnChannel::SentPacket* TarnChannel::Acknowledge(uint32_t sequence) {
    SentPacket& packet = sent_[sequence % sent_.size()];
    if (packet.sequence != sequence || sequence == 0) return nullptr;
    packet.sequence = 0;
    for (const uint16_t number : packet.blocks) {
        const uint16_t place = number - static_cast<uint16_t>(next_number_ - reliable_.size());
        if (place < reliable_.size()) reliable_[place].acknowledged = true;
    }
    while (!reliable_.empty() && reliable_.front().acknowledged) reliable_.pop_front();
    return &packet;
}

bool TarnChannel::Receive(const TarnHead& head, uint32_t sequence, ByteSpan payload, uint32_t now,
                          std::deque<TarnMessage>& inbox) {
    const bool none_missing = sequence == newest_received_ + 1;
    NoteArrival(sequence);
    heard_at_ = now;
    owes_ack_ = owes_ack_ || head.kind == TarnKind::kPing;
    const uint32_t ack = Nearest(last_sent_, head.ack);
    const SentPacket* newest = Acknowledge(ack);
    bool asked = newest && newest->asks;
    for (uint32_t bit = 0; bit < kAckBits; ++bit) {
        const SentPacket* older = head.ack_bits >> bit & 1 ? Acknowledge(ack - 1 - bit) : nullptr;
        asked = asked || (older && older->asks);
    }
    // Only the newest is timed, and only when word of it can't have been lost once already. It, or one that the peer
    // has read with it, must have asked for an answer: else that was in no hurry.
    if (newest && asked && none_missing)
        round_trip_sum_ += std::min(now - newest->time, kLongestRoundTripMs) - RoundTrip();

    for (ByteReader in(payload); in.Left() > 0;) {
        auto block = tarn_ReadFields<Block>(in);
        const ByteSpan bytes = in.Take(in.U16());
        if (!in.Ok() || bytes.size() > kTarnMaxMessage) return false;
        block.bytes.assign(bytes.begin(), bytes.end());
        if (!block.reliable) {
            if (sequence == newest_received_) inbox.push_back({block.id, std::move(block.bytes)});
            continue;
        }
        owes_ack_ = true;
        if (static_cast<uint16_t>(block.number - expected_number_) < kWindow)
            early_[block.number % kWindow] = std::move(block);
        if (!DeliverInOrder(inbox)) return false;
    }
    return true;
}

bool TarnChannel::DeliverInOrder(std::deque<TarnMessage>& inbox) {
    while (std::optional<Block> block = std::exchange(early_[expected_number_ % kWindow], std::nullopt)) {
        ++expected_number_;
        const bool follows = joining_ ? block->piece == joining_->piece + 1 && block->pieces == joining_->pieces
                                      : block->piece == 0 && block->pieces >= 1 && block->pieces <= kMostPieces;
        if (!follows) return false;
        if (joining_) block->bytes.insert(block->bytes.begin(), joining_->bytes.begin(), joining_->bytes.end());
        if (block->bytes.size() > kTarnMaxMessage) return false;

        joining_.reset();
        if (block->piece + 1 == block->pieces) {
            inbox.push_back({block->id, std::move(block->bytes)});
        } else {
            joining_ = std::move(block);
        }
    }
    return true;
}

bool TarnChannel::MustAcknowledgeNow() const { return owes_ack_ && received_since_ack_ >= int{kAckBits / 2}; }
