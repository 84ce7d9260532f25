// tests/support/forger.h
//
// Somebody who controls one of the two machines: what he sends keeps to the rules of packets, but says something else
// than the game would. He sits in a LossyRelay, learns the connection's key from its join, and now and then spoils a
// message on its way.
//
//     Forger forger(seed);
//     line.on_datagram = [&](std::vector<uint8_t>& datagram, bool upwards) { forger.Forge(datagram, upwards); };
//     forger.up = 10;  // one in ten of the client's messages
#pragma once

#include <array>
#include <cstdint>
#include <random>
#include <vector>

#include "tarn/datagram.h"

class Forger {
public:
    explicit Forger(uint32_t seed) : random_(seed) {}

    void Forge(std::vector<uint8_t>& datagram, bool upwards);

    // Of so many messages that way one is spoilt; 0: none.
    int up = 0, down = 0;
    int forged = 0;  // so far

private:
    void Spoil(std::vector<uint8_t>& body);
    std::vector<uint8_t> ForgePayload(ByteSpan payload, int one_in);

    std::minstd_rand random_;
    uint64_t key_ = 0;
    std::array<uint32_t, 2> newest_ = {};  // sequence, up and down
};
