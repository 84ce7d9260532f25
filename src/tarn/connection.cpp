// tarn/connection.cpp
#include "tarn/connection.h"

#include <utility>

bool TarnNPConnection::SendMessage(uint8_t id, ByteSpan body, TarnDelivery) {
    if (!IsOpen() || body.size() > kTarnMaxMessage) return false;
    local_peer_->inbox_.push_back({id, {body.begin(), body.end()}});
    return true;
}

void TarnNPConnection::Close() {
    state_ = TarnState::kClosed;
    inbox_.clear();
    if (TarnNPConnection* peer = std::exchange(local_peer_, nullptr)) peer->Close();
}
