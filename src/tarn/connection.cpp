// tarn/connection.cpp
#include "tarn/connection.h"

#include <utility>

#include "tarn/udp_link.h"

TarnNPConnection::TarnNPConnection(uint16_t id, Receiver receiver) : id_(id), receiver_(receiver) {}

TarnNPConnection::~TarnNPConnection() = default;

bool TarnNPConnection::SendMessage(uint8_t id, ByteSpan body, TarnDelivery delivery) {
    if (!IsOpen() || body.size() > kTarnMaxMessage) return false;
    if (link_) return link_->Queue(id, body, delivery);
    local_peer_->inbox_.push_back({id, {body.begin(), body.end()}});
    return true;
}

void TarnNPConnection::Close(const TarnReason& reason) { End({TarnCause::kClosedHere, reason}); }

void TarnNPConnection::End(const TarnEnding& ending) {
    if (std::exchange(state_, TarnState::kClosed) == TarnState::kClosed) return;
    ending_ = ending;
    inbox_.clear();
    if (link_) link_->Leave(ending);
    if (TarnNPConnection* peer = std::exchange(local_peer_, nullptr))
        peer->End({TarnCause::kClosedByPeer, ending.reason});
}
