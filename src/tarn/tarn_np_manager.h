// tarn/tarn_np_manager.h
//
// The network library's manager: it moves the messages of every connection, and owns the log. It has no thread:
// all receiving happens inside Pump, and that is where the receivers run.
#pragma once

#include <memory>
#include <vector>

#include "tarn/connection.h"
#include "tarn/tarn_log.h"

// Whoever uses a connection shares it with the manager, so a receiver may close the one that it is called for.
using TarnConnectionRef = std::shared_ptr<TarnNPConnection>;

struct TarnLocalLink {
    TarnConnectionRef host_end;
    TarnConnectionRef client_end;
};

inline constexpr uint16_t kTarnLocalConnectionId = 1;

class TarnNPManager {
public:
    // Two open ends that need no socket.
    TarnLocalLink OpenLocalLink(TarnNPConnection::Receiver host, TarnNPConnection::Receiver client);

    // Hands over what has arrived, and never waits. What the receivers send meanwhile is left for the next call;
    // a call from inside a receiver does nothing.
    void Pump();

    // The most that a datagram may hold.
    void SetPacketSize(int32_t bytes) { packet_size_ = bytes; }

    void FlushLogs() { net_log.Flush(); }

    TarnLog net_log;

private:
    std::vector<TarnConnectionRef> connections_;
    int32_t packet_size_ = 1300;
    bool pumping_ = false;
};
