// tarn/connection.h
//
// One end of a connection: messages go out by id, and those that came in wait for the manager's next Pump, which hands
// them to the connection's receiver. Nothing is ever called straight through, not even on the local link between a
// host and its own player: a request may free the very object whose update sent it.
// Its owner learns that it has ended by asking: State() is then kClosed, and Ending() says why.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>

#include "core/byte_reader.h"
#include "core/fixed_text.h"
#include "tarn/message.h"

class TarnUdpLink;

enum class TarnState : int32_t {
    kClosed = 0,
    kLocal = 1,  // the other end is in this program
    kJoining = 3,
    kJoined = 5,
};

enum class TarnCause : uint8_t {
    kClosedHere,
    kClosedByPeer,
    kRefused,
    kTimedOut,
    kBrokenRules,  // by the peer
    kOverflow,     // the peer does not keep up
};

// The game's own words for why somebody closes.
struct TarnReason {
    int32_t code = 0;
    FixedText<127> text = {};
    void Fields(auto& io) { io(code, text); }
};

struct TarnEnding {
    TarnCause cause;
    TarnReason reason = {};
};

class TarnNPConnection {
public:
    using Receiver = void (*)(TarnNPConnection& from, uint8_t id, ByteSpan body);

    TarnNPConnection(uint16_t id, Receiver receiver);
    ~TarnNPConnection();

    uint16_t Id() const { return id_; }  // the same at both ends; not 0 once it is open
    TarnState State() const { return state_; }
    bool IsOpen() const { return state_ == TarnState::kLocal || state_ == TarnState::kJoined; }
    const std::optional<TarnEnding>& Ending() const { return ending_; }

    // Address, round trip and traffic; null for the local link.
    const TarnUdpLink* Link() const { return link_.get(); }

    // False when the connection is not open or the body is too long.
    bool SendMessage(uint8_t id, ByteSpan body, TarnDelivery delivery = TarnDelivery::kReliable);

    // Closes both ends. What is queued for a remote peer gets one try; what has not been handed over here is dropped.
    void Close(const TarnReason& reason = {});

private:
    friend class TarnNPManager;

    void End(const TarnEnding& ending);

    uint16_t id_;
    Receiver receiver_;
    TarnState state_ = TarnState::kClosed;
    std::optional<TarnEnding> ending_;
    std::deque<TarnMessage> inbox_;

    // One of the two.
    TarnNPConnection* local_peer_ = nullptr;
    std::unique_ptr<TarnUdpLink> link_;
};

// Whoever uses a connection shares it with the manager, so a receiver may close the one that it is called for.
using TarnConnectionRef = std::shared_ptr<TarnNPConnection>;
