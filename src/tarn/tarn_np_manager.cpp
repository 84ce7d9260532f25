// tarn/tarn_np_manager.cpp
#include "tarn/tarn_np_manager.h"

#include <utility>

TarnLocalLink TarnNPManager::OpenLocalLink(TarnNPConnection::Receiver host, TarnNPConnection::Receiver client) {
    const TarnLocalLink link = {std::make_shared<TarnNPConnection>(kTarnLocalConnectionId, host),
                                std::make_shared<TarnNPConnection>(kTarnLocalConnectionId, client)};
    link.host_end->local_peer_ = link.client_end.get();
    link.client_end->local_peer_ = link.host_end.get();
    link.host_end->state_ = link.client_end->state_ = TarnState::kLocal;
    connections_.insert(connections_.end(), {link.host_end, link.client_end});
    return link;
}

void TarnNPManager::Pump() {
    if (std::exchange(pumping_, true)) return;
    std::erase_if(connections_, [](const TarnConnectionRef& c) { return c->State() == TarnState::kClosed; });

    std::vector<std::pair<TarnConnectionRef, std::deque<TarnMessage>>> arrived;
    for (const TarnConnectionRef& connection : connections_) {
        if (!connection->inbox_.empty()) arrived.emplace_back(connection, std::exchange(connection->inbox_, {}));
    }
    for (const auto& [connection, messages] : arrived) {
        for (const TarnMessage& message : messages) {
            if (connection->IsOpen()) connection->receiver_(*connection, message.id, message.body);
        }
    }
    pumping_ = false;
}
