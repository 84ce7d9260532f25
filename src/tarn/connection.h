// tarn/connection.h
//
// One end of a connection: messages of up to 4,096 bytes go out by id, and those that came in wait for the manager's
// next Pump, which hands them to the connection's receiver. Nothing is ever called straight through, not even on the
// local link between a host and its own player: a request may free the very object whose update sent it.
#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "core/byte_reader.h"

inline constexpr size_t kTarnMaxMessage = 4096;

enum class TarnDelivery : uint8_t {
    kReliable,    // once, and in the order sent
    kUnreliable,  // may be lost; never arrives after a newer one
};

enum class TarnState : int32_t {
    kClosed = 0,
    kLocal = 1,  // the other end is in this program
    kJoining = 3,
    kJoined = 5,
};

struct TarnMessage {
    uint8_t id;
    std::vector<uint8_t> body;
};

class TarnNPConnection {
public:
    using Receiver = void (*)(TarnNPConnection& from, uint8_t id, ByteSpan body);

    TarnNPConnection(uint16_t id, Receiver receiver) : id_(id), receiver_(receiver) {}

    uint16_t Id() const { return id_; }  // the same at both ends; never 0
    TarnState State() const { return state_; }
    bool IsOpen() const { return state_ == TarnState::kLocal || state_ == TarnState::kJoined; }

    // False when the connection is not open or the body is too long.
    bool SendMessage(uint8_t id, ByteSpan body, TarnDelivery delivery = TarnDelivery::kReliable);

    // Closes both ends. What has not been handed over yet is dropped.
    void Close();

private:
    friend class TarnNPManager;

    uint16_t id_;
    Receiver receiver_;
    TarnState state_ = TarnState::kClosed;
    TarnNPConnection* local_peer_ = nullptr;
    std::deque<TarnMessage> inbox_;
};
