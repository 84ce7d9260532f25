// tarn/ping_manager.cpp
#include "tarn/ping_manager.h"

#include <algorithm>
#include <array>
#include <cerrno>

#include "tarn/datagram.h"
#include "tarn/tarn_system.h"

namespace {

constexpr size_t kAtOnce = 16;
constexpr int kTries = 2;
constexpr uint32_t kPatienceMs = 1500;
constexpr int kMostEchoesInOneUpdate = 256;
constexpr uint16_t kNobodysPort = 7;

struct Echo {
    static constexpr uint8_t kRequest = 8, kReply = 0;

    uint8_t type, code;
    uint16_t checksum, identifier;
    uint16_t number;
    uint8_t attempt;  // so that a late answer to the first is not timed from the second
    void Fields(auto& io) { io(type, code, checksum, identifier, number, attempt); }
};

std::optional<TarnPingResult> AnswerTo(PlStream& knock) {
    const PlStreamState state = knock.State();
    if (state == PlStreamState::kConnecting) return std::nullopt;
    const bool answered = state == PlStreamState::kOpen || knock.ErrorCode() == ECONNREFUSED;
    return answered ? TarnPingResult::kOk : TarnPingResult::kUnreachable;
}

}  // namespace

void TarnPingManager::AddEntry(std::string host, int32_t user_value) {
    const std::optional<uint32_t> address = tarn_ParseIp(host);
    entries_.push_back({std::move(host), user_value, ++last_number_, address});
}

void TarnPingManager::Start() {
    socket_ = PlDatagramSocket::OpenEcho();
    running_ = true;
}

void TarnPingManager::Stop() {
    socket_ = PlDatagramSocket();
    running_ = false;
}

std::vector<TarnPingReport> TarnPingManager::Update(uint32_t now) {
    if (!running_) return {};
    ReceiveEchoes();
    std::vector<TarnPingReport> reports;
    for (Entry& entry : std::span(entries_).first(std::min(entries_.size(), kAtOnce))) {
        if (!entry.result) entry.result = Advance(entry, now);
        if (!entry.result) continue;
        reports.push_back(
            {entry.user_value, *entry.result, entry.result == TarnPingResult::kOk ? now - entry.sent_at : 0});
    }
    std::erase_if(entries_, [](const Entry& entry) { return entry.result.has_value(); });
    return reports;
}

void TarnPingManager::ReceiveEchoes() {
    std::array<uint8_t, 64> buffer;
    for (int i = 0; i < kMostEchoesInOneUpdate; ++i) {
        const std::optional<PlDatagram> datagram = socket_.Receive(buffer);
        if (!datagram) return;
        const auto echo = tarn_ReadFields<Echo>(datagram->bytes);
        const auto entry = std::ranges::find(entries_, echo.number, &Entry::number);
        if (entry == entries_.end() || entry->tries == 0 || entry->tries != echo.attempt) continue;
        if (echo.type == Echo::kReply && entry->address == datagram->from.ip) entry->result = TarnPingResult::kOk;
    }
}

std::optional<TarnPingResult> TarnPingManager::Advance(Entry& entry, uint32_t now) const {
    if (!entry.address) {
        if (!entry.lookup) entry.lookup.emplace(entry.host);
        if (!entry.lookup->IsDone()) return std::nullopt;
        entry.address = entry.lookup->Address();
        if (!entry.address) return TarnPingResult::kUnknownHost;
    }
    const auto answer = entry.tries > 0 && !socket_ ? AnswerTo(entry.knock) : std::nullopt;
    if (answer || (entry.tries > 0 && now - entry.sent_at < kPatienceMs)) return answer;
    if (entry.tries++ == kTries) return TarnPingResult::kTimedOut;

    entry.sent_at = now;
    if (!socket_) {
        entry.knock = PlStream::Connect({*entry.address, kNobodysPort});
        return std::nullopt;
    }
    const Echo echo = {.type = Echo::kRequest, .number = entry.number, .attempt = static_cast<uint8_t>(entry.tries)};
    return socket_.Send({*entry.address}, tarn_Payload(echo)) ? std::nullopt
                                                              : std::optional(TarnPingResult::kUnreachable);
}
