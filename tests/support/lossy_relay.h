// tests/support/lossy_relay.h
//
// A bad line on 127.0.0.1. One client talks to the relay's address in place of the host's, and the relay passes the
// datagrams on, both ways, as badly as it is told to. It has no thread and no clock: pump it with the test's time.
#pragma once

#include <cstdint>
#include <functional>
#include <random>
#include <vector>

#include "platform/sockets.h"

struct LineQuality {
    int lost_percent = 0;
    int doubled_percent = 0;
    int damaged_percent = 0;  // one byte changed
    uint32_t delay_ms = 0;
    uint32_t jitter_ms = 0;  // up to so much more, so that datagrams overtake each other
};

class LossyRelay {
public:
    LossyRelay(PlAddress host, const LineQuality& line);

    PlAddress Address() const { return socket_.LocalAddress(); }

    void Pump(uint32_t now);

    // Sends it to the host as if the client had.
    void Inject(std::span<const uint8_t> datagram) const { socket_.Send(host_, datagram); }

    LineQuality quality;
    std::function<void(std::vector<uint8_t>& datagram, bool upwards)> on_datagram;  // may change it
    std::vector<std::vector<uint8_t>> from_client;                                  // everything that he has sent
    size_t longest_datagram = 0;

private:
    struct Held {
        PlAddress to;
        std::vector<uint8_t> bytes;
        uint32_t due;
    };

    bool Chance(int percent) { return static_cast<int>(random_() % 100) < percent; }

    PlDatagramSocket socket_ = PlDatagramSocket::OpenUdp({kPlLoopback});
    PlAddress host_, client_;
    std::vector<Held> held_;
    std::minstd_rand random_;
};
