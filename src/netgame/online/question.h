// netgame/online/question.h
//
// How the game talks with the servers of the online service: a datagram of lines "name=value", which is answered by
// another of the kind. A question is asked once a second and given up after a quarter of a minute.
//
// The datagrams are scrambled, which is no encryption: they hold no password, and what an answer says is checked.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "browser/web_text.h"
#include "core/byte_reader.h"
#include "platform/host_names.h"
#include "platform/sockets.h"
#include "platform/time.h"

using VhuLines = std::vector<NamedValue>;

// Empty when there is no such line.
std::string_view vhu_ValueOf(const VhuLines& lines, std::string_view name);

// `head` is the first line, which tells the datagrams of the service and the reports apart.
inline constexpr std::string_view kVhuHead = "VESTRAHUB 1";
std::vector<uint8_t> vhu_Pack(std::string_view head, const VhuLines& lines);

// Nothing when the head is another.
std::optional<VhuLines> vhu_Unpack(std::string_view head, ByteSpan datagram);

inline constexpr uint16_t kVhuPort = 7597;

class VhuQuestion {
public:
    // Of servers "host" or "host:port", which are asked in turn. False, and nothing is asked, without a socket.
    bool Ask(std::span<const std::string> servers, VhuLines lines);
    void Drop() { *this = {}; }

    enum class State { kNone, kWaiting, kAnswered, kNoAnswer, kUnknownHost };
    State Poll(uint32_t now = pl_Ticks());
    const VhuLines& Answer() const { return answer_; }
    PlAddress AnsweredBy() const { return answered_by_; }

private:
    struct Server {
        PlAddress address;
        std::optional<PlHostLookup> lookup;  // until the address is known
    };

    void FindServers(uint32_t now);
    void Receive();

    std::vector<Server> servers_;
    std::vector<uint8_t> datagram_;
    std::string number_;  // that the answer must repeat
    PlDatagramSocket socket_;
    State state_ = State::kNone;
    uint32_t asked_at_ = 0;
    uint32_t times_asked_ = 0;
    VhuLines answer_;
    PlAddress answered_by_;
};
