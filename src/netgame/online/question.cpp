// netgame/online/question.cpp
#include "netgame/online/question.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/files/parse.h"
#include "core/files/scramble.h"
#include "core/files/seeds.h"
#include "core/text/strings.h"
#include "netgame/discovery.h"
#include "platform/secrets.h"
#include "settings/game_cfg.h"
#include "tarn/tarn_system.h"

namespace {

constexpr uint32_t kMsBetweenTries = 1000;
constexpr uint32_t kMostTries = 15;
constexpr size_t kMostBytes = 8192;

std::string OneLine(std::string_view text) {
    std::string line(text);
    std::ranges::replace_if(
        line, [](char c) { return static_cast<uint8_t>(c) < ' '; }, ' ');
    return line;
}

}  // namespace

std::string_view vhu_ValueOf(const VhuLines& lines, std::string_view name) {
    const auto found =
        std::ranges::find_if(lines, [&](const NamedValue& line) { return str_EqualNoCase(line.name, name); });
    return found == lines.end() ? std::string_view() : std::string_view(found->value);
}

std::vector<uint8_t> vhu_Pack(std::string_view head, const VhuLines& lines) {
    std::string text(head);
    text += '\n';
    for (const NamedValue& line : lines) text += line.name + '=' + OneLine(line.value) + '\n';
    std::vector<uint8_t> datagram(text.begin(), text.end());
    scramble_Encode(datagram, kOnlineServiceKey);
    return datagram;
}

std::optional<VhuLines> vhu_Unpack(std::string_view head, ByteSpan datagram) {
    std::vector<uint8_t> bytes(datagram.begin(), datagram.end());
    scramble_Decode(bytes, kOnlineServiceKey);
    std::string_view text = AsText(bytes);
    const auto take_line = [&] {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        return line;
    };
    if (take_line() != head) return std::nullopt;
    VhuLines lines;
    while (!text.empty()) {
        const std::string_view line = take_line();
        const size_t equals = line.find('=');
        if (equals != std::string_view::npos)
            lines.push_back({std::string(line.substr(0, equals)), OneLine(line.substr(equals + 1))});
    }
    return lines;
}

bool VhuQuestion::Ask(std::span<const std::string> servers, VhuLines lines) {
    Drop();
    for (const PlAddress& local : net_AddressesOf(0, GameCfg.gate_ports)) {
        socket_ = PlDatagramSocket::OpenUdp(local);
        if (socket_) break;
    }
    if (!socket_) return false;
    for (const std::string& server : servers) {
        const size_t colon = server.find(':');
        const int32_t port = colon == std::string::npos ? 0 : parse_Int(std::string_view(server).substr(colon + 1));
        const std::string host = server.substr(0, colon);
        const std::optional<uint32_t> ip = tarn_ParseIp(host);
        servers_.push_back({{ip.value_or(0), port > 0 && port <= UINT16_MAX ? static_cast<uint16_t>(port) : kVhuPort},
                            ip ? std::nullopt : std::optional(PlHostLookup(host))});
    }
    number_ = tarn_IdText(pl_RandomSecret());
    lines.push_back({"request", number_});
    datagram_ = vhu_Pack(kVhuHead, lines);
    state_ = State::kWaiting;
    return true;
}

VhuQuestion::State VhuQuestion::Poll(uint32_t now) {
    if (state_ == State::kWaiting) FindServers(now);
    if (state_ == State::kWaiting) Receive();
    if (state_ != State::kWaiting || (times_asked_ > 0 && now - asked_at_ < kMsBetweenTries)) return state_;
    if (times_asked_ == kMostTries) return state_ = State::kNoAnswer;
    const Server& server = servers_[times_asked_++ % servers_.size()];
    if (!server.lookup) socket_.Send(server.address, datagram_);
    asked_at_ = now;
    return state_;
}

// One whose name took its time to be found is asked at once.
void VhuQuestion::FindServers(uint32_t now) {
    std::erase_if(servers_, [&](Server& server) {
        if (!server.lookup || !server.lookup->IsDone()) return false;
        const std::optional<uint32_t> ip = std::exchange(server.lookup, std::nullopt)->Address();
        server.address.ip = ip.value_or(0);
        if (ip && times_asked_ > 0) {
            socket_.Send(server.address, datagram_);
            asked_at_ = now;
        }
        return !ip;
    });
    if (servers_.empty()) state_ = State::kUnknownHost;
}

void VhuQuestion::Receive() {
    std::array<uint8_t, kMostBytes> buffer;
    while (const std::optional<PlDatagram> received = socket_.Receive(buffer)) {
        if (std::ranges::find(servers_, received->from, &Server::address) == servers_.end()) continue;
        std::optional<VhuLines> lines = vhu_Unpack(kVhuHead, received->bytes);
        if (!lines || vhu_ValueOf(*lines, "request") != number_) continue;
        answer_ = std::move(*lines);
        answered_by_ = received->from;
        state_ = State::kAnswered;
        socket_ = {};
        return;
    }
}
