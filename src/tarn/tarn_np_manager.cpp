// tarn/tarn_np_manager.cpp
#include "tarn/tarn_np_manager.h"

#include <algorithm>
#include <utility>

#include "core/text/text.h"
#include "tarn/tarn_system.h"

namespace {

constexpr int kMostDatagramsInOnePump = 4096;  // a flood must not hold up the game's tick
constexpr size_t kHelloBytes = 16;
constexpr uint32_t kCardsMs = 10'000;

// By TarnCause.
constexpr const char* kCauses[] = {"closed",    "closed by the peer", "refused",
                                   "timed out", "broke the rules",    "fell behind"};

}  // namespace

TarnNPManager::~TarnNPManager() {
    for (const TarnConnectionRef& connection : connections_) connection->Close();
}

TarnLocalLink TarnNPManager::OpenLocalLink(TarnNPConnection::Receiver host, TarnNPConnection::Receiver client) {
    const TarnLocalLink link = {std::make_shared<TarnNPConnection>(kTarnLocalConnectionId, host),
                                std::make_shared<TarnNPConnection>(kTarnLocalConnectionId, client)};
    link.host_end->local_peer_ = link.client_end.get();
    link.client_end->local_peer_ = link.host_end.get();
    link.host_end->state_ = link.client_end->state_ = TarnState::kLocal;
    connections_.insert(connections_.end(), {link.host_end, link.client_end});
    return link;
}

bool TarnNPManager::OpenSocket(std::span<const PlAddress> choices) {
    CloseSocket();
    for (const PlAddress& local : choices) {
        if (PlDatagramSocket socket = PlDatagramSocket::OpenUdp(local)) {
            socket_ = std::make_shared<PlDatagramSocket>(std::move(socket));
            HearBroadcasts();
            return true;
        }
    }
    return false;
}

// A VPN that connects anew is another network card, and the old one's socket hears nothing any more.
void TarnNPManager::HearBroadcasts() {
    const PlAddress own = Address();
    if (own.ip == 0 || own.ip == kPlLoopback || broadcasts_.HearsNetworkOf(own.ip)) return;
    broadcasts_ = {};  // the port is taken until then
    broadcasts_ = PlDatagramSocket::OpenBroadcasts(own);
}

void TarnNPManager::CloseSocket() {
    for (const TarnConnectionRef& connection : connections_) {
        if (connection->link_) connection->Close();
    }
    enumerator.Stop();
    StopHosting();
    socket_.reset();
    broadcasts_ = {};
}

PlAddress TarnNPManager::Address() const { return socket_ ? socket_->LocalAddress() : PlAddress(); }

void TarnNPManager::StartHosting(TarnHosting hosting) {
    host_ = std::make_shared<Host>(Host{std::move(hosting), pl_RandomSecret(), {}});
}

TarnConnectionRef TarnNPManager::Join(PlAddress host, TarnRequestMaker request, TarnNPConnection::Receiver receiver,
                                      uint32_t now) {
    if (!socket_) return nullptr;
    if (TarnNPConnection* earlier = FindByPeer(host)) earlier->Close();
    const auto connection = connections_.emplace_back(std::make_shared<TarnNPConnection>(0, receiver));
    connection->link_ = std::make_unique<TarnUdpLink>(TarnUdpLink::Wire{socket_, host, packet_size_, &packet_log},
                                                      std::move(request), now);
    connection->state_ = TarnState::kJoining;
    return connection;
}

void TarnNPManager::Pump(uint32_t now) {
    if (std::exchange(pumping_, true)) return;
    ReceiveDatagrams(now);
    if (host_ && now - cards_seen_at_ >= kCardsMs) {
        cards_seen_at_ = now;
        HearBroadcasts();
    }
    Dispatch();
    Flush(now);

    // Only now, so that a peer's last words are heard.
    for (const TarnConnectionRef& connection : connections_) {
        if (connection->link_ && connection->link_->Failure()) connection->End(*connection->link_->Failure());
        if (const auto& ending = connection->Ending()) Log(*connection, kCauses[static_cast<size_t>(ending->cause)]);
    }
    std::erase_if(connections_, [](const TarnConnectionRef& c) { return c->State() == TarnState::kClosed; });
    pumping_ = false;
}

void TarnNPManager::Flush(uint32_t now) {
    if (!socket_) return;
    enumerator.Send(*socket_, now);
    if (now - sent_at_ < send_delay_) return;
    sent_at_ = now;
    for (const TarnConnectionRef& connection : connections_) {
        if (connection->link_) connection->link_->Send(now, loading_);
    }
}

void TarnNPManager::SetPacketSize(int32_t bytes) {
    packet_size_ = std::clamp<int32_t>(bytes, kTarnSmallestPacketSize, kTarnLargestDatagram);
}

void TarnNPManager::ReceiveDatagrams(uint32_t now) {
    std::array<uint8_t, kTarnLargestDatagram> buffer;
    for (int i = 0; socket_ && i < kMostDatagramsInOnePump; ++i) {
        std::optional<PlDatagram> datagram = socket_->Receive(buffer);
        if (!datagram && broadcasts_) datagram = broadcasts_.Receive(buffer);
        if (!datagram) return;
        packet_log.Packet("in", datagram->from, datagram->bytes.size());
        if (const std::optional<TarnHead> head = tarn_ReadHead(datagram->bytes)) Route(*head, *datagram, now);
    }
}

void TarnNPManager::Route(const TarnHead& head, const PlDatagram& datagram, uint32_t now) {
    using enum TarnKind;
    if (head.kind == kSearch || head.kind == kSession || head.kind == kHello || head.kind == kJoin) {
        const std::optional<ByteSpan> payload = tarn_Unseal(datagram.bytes);
        if (payload && head.kind == kSession) return enumerator.Receive(datagram.from, *payload);
        if (payload && host_) AnswerStranger(head.kind, datagram.from, *payload, now);
    } else if (TarnNPConnection* connection = FindByPeer(datagram.from)) {
        connection->link_->Receive(head, datagram.bytes, now, connection->inbox_);
        if (connection->state_ != TarnState::kJoining || connection->link_->Id() == 0) return;
        connection->id_ = connection->link_->Id();
        connection->state_ = TarnState::kJoined;
        Log(*connection, "joined");
    }
}

// Until he has returned a challenge, no answer is longer than his question.
void TarnNPManager::AnswerStranger(TarnKind kind, PlAddress from, ByteSpan payload, uint32_t now) {
    const auto host = host_;  // the game's routines may stop hosting
    const auto answer_him = [this, from, socket = socket_](ByteSpan datagram) {
        packet_log.Packet("out", from, datagram.size());
        socket->Send(from, datagram);
    };
    if (kind == TarnKind::kSearch && payload.size() >= kTarnSearchBytes) {
        TarnSearchAnswer answer = {tarn_ReadFields<uint64_t>(payload), host->hosting.describe()};
        answer.record.id = host->session_id;
        answer_him(tarn_Seal({TarnKind::kSession}, tarn_Payload(answer)));
    } else if (kind == TarnKind::kHello && payload.size() >= kHelloBytes) {
        const uint64_t nonce = tarn_ReadFields<TarnHello>(payload).nonce;
        answer_him(tarn_Seal({TarnKind::kChallenge}, tarn_Payload(host->doorman.Challenge(from, nonce, now))));
    } else if (kind == TarnKind::kJoin) {
        const auto join = tarn_ReadFields<TarnJoin>(payload);
        if (!host->doorman.MayJoin(from, join.hello, now)) return;
        if (!host->doorman.EarlierResult(join.hello)) host->doorman.KeepResult(join.hello, Admit(from, join, now));
        answer_him(*host->doorman.EarlierResult(join.hello));
    }
}

std::vector<uint8_t> TarnNPManager::Admit(PlAddress from, const TarnJoin& join, uint32_t now) {
    // His program has started again, on the port that it had.
    if (TarnNPConnection* earlier = FindByPeer(from)) earlier->End({TarnCause::kClosedByPeer});

    const TarnUdpLink::Wire wire = {socket_, from, std::min<size_t>(packet_size_, join.packet_size), &packet_log};
    const auto connection = std::make_shared<TarnNPConnection>(NextConnectionId(), host_->hosting.receiver);
    connection->link_ = std::make_unique<TarnUdpLink>(wire, connection->Id(), join.hello.Key(), now);
    connection->state_ = TarnState::kJoined;
    connections_.push_back(connection);

    const TarnVerdict verdict = host_->hosting.admit({connection, join.hello.challenge, join.request});
    verdict.accepted ? Log(*connection, "joined") : connection->End({TarnCause::kRefused});
    const TarnHead head = {.kind = TarnKind::kResult, .connection = verdict.accepted ? connection->Id() : uint16_t{0}};
    return tarn_Seal(head, tarn_Payload(TarnResult{static_cast<uint16_t>(wire.packet_size), verdict.answer}),
                     {join.hello.Key()});
}

TarnNPConnection* TarnNPManager::FindByPeer(PlAddress peer) const {
    for (const TarnConnectionRef& c : connections_) {
        if (c->link_ && c->link_->Peer() == peer && c->State() != TarnState::kClosed) return c.get();
    }
    return nullptr;
}

uint16_t TarnNPManager::NextConnectionId() {
    const auto is_taken = [&](const TarnConnectionRef& connection) { return connection->Id() == last_id_; };
    do {
        ++last_id_;
    } while (last_id_ <= kTarnLocalConnectionId || std::ranges::any_of(connections_, is_taken));
    return last_id_;
}

void TarnNPManager::Dispatch() {
    std::vector<std::pair<TarnConnectionRef, std::deque<TarnMessage>>> arrived;
    for (const TarnConnectionRef& connection : connections_) {
        if (!connection->inbox_.empty()) arrived.emplace_back(connection, std::exchange(connection->inbox_, {}));
    }
    for (const auto& [connection, messages] : arrived) {
        for (const TarnMessage& message : messages) {
            if (connection->IsOpen()) connection->receiver_(*connection, message.id, message.body);
        }
    }
}

void TarnNPManager::Log(const TarnNPConnection& connection, std::string_view event) {
    if (!connection.link_ || !(net_log.IsOn() || connect_log.IsOn())) return;
    const PlAddress peer = connection.link_->Peer();
    const std::string line =
        text_Format("connection %u, %s:%u, %s", {connection.Id(), tarn_IpToText(peer.ip), peer.port, event});
    net_log.Line(line);
    connect_log.Line(line);
    connect_log.Flush();
}
