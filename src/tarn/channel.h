// tarn/channel.h
//
// Messages over packets that may be lost, doubled or overtaken. A channel cuts reliable messages into numbered blocks,
// packs blocks into packets, and sends a block again until a packet that held it is acknowledged. It knows no socket
// and no clock; times are milliseconds that may wrap.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

#include "tarn/datagram.h"
#include "tarn/message.h"

struct TarnPacket {
    TarnHead head;      // its kind, sequence and acknowledgements
    uint32_t sequence;  // in full
    std::vector<uint8_t> payload;
};

class TarnChannel {
public:
    // `round_trip`: as far as it is known already.
    TarnChannel(size_t packet_size, uint32_t now, uint32_t round_trip = 100);

    // Sending

    // The longest body that fits one packet.
    size_t PieceSize() const { return piece_size_; }

    // False for an unreliable message that does not fit one.
    bool Queue(uint8_t id, ByteSpan body, TarnDelivery delivery);

    // The peer has fallen so far behind that it will not catch up.
    bool IsOverflowing() const;

    // Ask until there is none.
    std::optional<TarnPacket> NextPacket(uint32_t now);

    // One without blocks, whether due or not.
    TarnPacket EmptyPacket(TarnKind kind);

    // Receiving

    // The full sequence that the head's most likely stands for. Nothing when that has come already, or is too old.
    std::optional<uint32_t> NewSequence(uint16_t sequence) const;

    // Nothing sent later has come yet.
    bool IsNewest(uint32_t sequence) const { return static_cast<int32_t>(sequence - newest_received_) > 0; }

    // Takes a packet with such a sequence, and appends the messages that are now complete. False when it breaks the
    // rules, which no honest peer does.
    bool Receive(const TarnHead& head, uint32_t sequence, ByteSpan payload, uint32_t now,
                 std::deque<TarnMessage>& inbox);

    // So many packets wait for their acknowledgement that one head soon cannot name them all.
    bool MustAcknowledgeNow() const;

    uint32_t RoundTrip() const { return round_trip_sum_ / kAveraged; }
    uint32_t LostPackets() const { return newest_received_ - arrivals_; }  // on their way here

private:
    // Reliable blocks in flight: so many small ones, or as much as fills so many packets.
    static constexpr size_t kWindow = 1024, kFullPacketsInFlight = 128;

    struct Block {
        bool reliable = false;
        uint16_t number = 0;
        uint8_t piece = 0, pieces = 1;
        uint8_t id = 0;
        std::vector<uint8_t> bytes;

        void Fields(auto& io) { io(reliable, number, piece, pieces, id); }
    };

    struct Outgoing {
        Block block;
        std::optional<uint32_t> sent_at;
        bool acknowledged = false;
    };

    struct SentPacket {
        uint32_t sequence = 0;  // 0: it is not waited for
        uint32_t time = 0;
        bool asks = false;  // for an answer at once
        std::vector<uint16_t> blocks;
    };

    bool Pack(const Block& block, std::vector<uint8_t>& payload) const;
    const SentPacket* Acknowledge(uint32_t sequence);  // null unless it was waited for
    void NoteArrival(uint32_t sequence);
    bool DeliverInOrder(std::deque<TarnMessage>& inbox);

    size_t piece_size_;

    std::deque<Outgoing> reliable_;  // from the oldest that is not acknowledged
    std::deque<Block> unreliable_;
    uint16_t next_number_ = 0;
    uint32_t last_sent_ = 0;             // sequences count from 1
    std::array<SentPacket, 2048> sent_;  // more than go out before word of the first is back, on the longest line
    uint32_t heard_at_;
    uint32_t last_ping_;
    static constexpr uint32_t kAveraged = 8;
    uint32_t round_trip_sum_;  // of so many; a mean that is rounded each time would rise less far than it falls

    uint32_t newest_received_ = 0;
    uint32_t received_bits_ = 0;
    uint32_t arrivals_ = 0;
    bool owes_ack_ = false;
    int received_since_ack_ = 0;
    uint16_t expected_number_ = 0;
    std::array<std::optional<Block>, kWindow> early_;  // by number
    std::optional<Block> joining_;                     // the pieces so far of a message, as the last of them
};
