// tarn/tarn_np_manager.h
//
// The network library's manager: it owns the machine's one socket, moves the messages of every connection, answers
// searches and joins while it hosts, and keeps the log. It has no thread: all receiving happens inside Pump, and that
// is where the receivers run.
//
//     manager.OpenSocket(ports);                       manager.OpenSocket(ports);
//     manager.StartHosting({describe, admit, receive}); connection = manager.Join(address, request, receive);
//     for (;;) manager.Pump();                         while (connection->State() == kJoining) manager.Pump();
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/time.h"
#include "tarn/connection.h"
#include "tarn/doorman.h"
#include "tarn/enumerator.h"
#include "tarn/tarn_log.h"
#include "tarn/udp_link.h"

struct TarnLocalLink {
    TarnConnectionRef host_end;
    TarnConnectionRef client_end;
};

inline constexpr uint16_t kTarnLocalConnectionId = 1;

// Somebody who wants in, and has shown that he is at his address.
struct TarnApplicant {
    TarnConnectionRef connection;  // open already; keep it to let him in
    uint64_t challenge;
    ByteSpan request;
};

struct TarnVerdict {
    bool accepted = false;
    std::vector<uint8_t> answer;
};

struct TarnHosting {
    std::function<TarnSessionRecord()> describe;  // the manager gives it its id
    std::function<TarnVerdict(const TarnApplicant&)> admit;
    TarnNPConnection::Receiver receiver;
};

class TarnNPManager {
public:
    ~TarnNPManager();

    // Two open ends that need no socket.
    TarnLocalLink OpenLocalLink(TarnNPConnection::Receiver host, TarnNPConnection::Receiver client);

    // On the first of these that is free. False when none is.
    bool OpenSocket(std::span<const PlAddress> choices);

    // Ends hosting, the search and every connection over it.
    void CloseSocket();
    PlAddress Address() const;  // all 0 without a socket

    void StartHosting(TarnHosting hosting);
    void StopHosting() { host_.reset(); }                                     // those who are in stay
    uint64_t HostedSession() const { return host_ ? host_->session_id : 0; }  // the id in its record

    // It is joining until a Pump brings the host's answer. Null without a socket.
    TarnConnectionRef Join(PlAddress host, TarnRequestMaker request, TarnNPConnection::Receiver receiver,
                           uint32_t now = pl_Ticks());

    // Hands over what has arrived, sends what is due, and never waits. What the receivers send over a local link is
    // left for the next call; a call from inside a receiver does nothing.
    void Pump(uint32_t now = pl_Ticks());

    // The sending half alone, for what was queued since.
    void Flush(uint32_t now = pl_Ticks());

    // The most that a packet of later connections may hold; the smaller of the two sides' sizes counts.
    void SetPacketSize(int32_t bytes);

    // Connections send at most once in so many milliseconds, so that there are fewer packets.
    void SetSendDelay(uint32_t ms) { send_delay_ = ms; }
    uint32_t SendDelay() const { return send_delay_; }

    // While either side loads, a silence may last longer.
    void SetLoading(bool loading) { loading_ = loading; }

    void FlushLogs() {
        packet_log.Flush();
        net_log.Flush();
        connect_log.Flush();
    }

    TarnNPEnumerator enumerator;
    TarnLog packet_log;  // every datagram, in and out
    TarnLog net_log;
    TarnLog connect_log;  // others write to its file too

private:
    struct Host {
        TarnHosting hosting;
        uint64_t session_id;
        TarnDoorman doorman;
    };

    void HearBroadcasts();
    void ReceiveDatagrams(uint32_t now);
    void Route(const TarnHead& head, const PlDatagram& datagram, uint32_t now);
    void AnswerStranger(TarnKind kind, PlAddress from, ByteSpan payload, uint32_t now);
    std::vector<uint8_t> Admit(PlAddress from, const TarnJoin& join, uint32_t now);
    TarnNPConnection* FindByPeer(PlAddress peer) const;
    uint16_t NextConnectionId();
    void Dispatch();
    void Log(const TarnNPConnection& connection, std::string_view event);

    std::shared_ptr<const PlDatagramSocket> socket_;
    PlDatagramSocket broadcasts_;  // which a socket with an address of its own is not given
    uint32_t cards_seen_at_ = 0;
    std::shared_ptr<Host> host_;
    std::vector<TarnConnectionRef> connections_;
    uint16_t last_id_ = kTarnLocalConnectionId;
    size_t packet_size_ = 1300;
    uint32_t send_delay_ = 0, sent_at_ = 0;
    bool loading_ = false;
    bool pumping_ = false;
};
