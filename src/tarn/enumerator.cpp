// tarn/enumerator.cpp
#include "tarn/enumerator.h"

#include <algorithm>

#include "platform/secrets.h"

namespace {

constexpr int kRounds = 30;
constexpr uint32_t kRoundMs = 1000;

}  // namespace

void TarnNPEnumerator::Start(std::vector<PlAddress> places) {
    places_ = std::move(places);
    token_ = pl_RandomSecret();
    rounds_ = 0;
}

void TarnNPEnumerator::Send(const PlDatagramSocket& socket, uint32_t now) {
    if (!IsSearching() || (rounds_ > 0 && now - asked_at_ < kRoundMs)) return;
    if (rounds_++ == kRounds) return Stop();
    asked_at_ = now;
    const std::vector<uint8_t> question = tarn_Seal({TarnKind::kSearch}, tarn_Payload(token_, kTarnSearchBytes));
    for (const PlAddress& place : places_) socket.Send(place, question);
}

void TarnNPEnumerator::Receive(PlAddress from, ByteSpan payload) {
    const auto answer = tarn_ReadFields<TarnSearchAnswer>(payload);
    if (!IsSearching() || answer.token != token_) return;

    // A host on this machine answers twice, from two addresses.
    const auto known =
        std::ranges::find_if(sessions_, [&](const TarnNPSession& s) { return s.record.id == answer.record.id; });
    if (known == sessions_.end()) {
        const auto of_his = std::ranges::count(sessions_, from.ip, [](const auto& s) { return s.address.ip; });
        if (sessions_.size() < kMostSessions && of_his < kMostOfAMachine) sessions_.push_back({answer.record, from});
    } else if (known->address == from) {
        known->record = answer.record;
    }
}
