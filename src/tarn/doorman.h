// tarn/doorman.h
//
// The host's half of the handshake. A hello costs the host nothing: its challenge is worked out from the sender's
// address and a secret, and is checked the same way when it comes back. So only somebody who really is at his address
// gets to be heard, and each challenge buys one hearing.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <vector>

#include "platform/secrets.h"
#include "tarn/datagram.h"

class TarnDoorman {
public:
    TarnDoorman();

    // For everybody, as often as he asks: it is no longer than his question, and an allowance could be used up by
    // others in his name.
    TarnHello Challenge(PlAddress from, uint64_t nonce, uint32_t now);

    // Whether he was given that challenge, in the last 16 seconds at least, and his address has not been heard ten
    // times in this second.
    bool MayJoin(PlAddress from, const TarnHello& hello, uint32_t now);

    // A join that comes again, lost or recorded, gets the datagram that it got before.
    const std::vector<uint8_t>* EarlierResult(const TarnHello& hello) const;
    void KeepResult(const TarnHello& hello, std::vector<uint8_t> datagram);

private:
    struct Caller {
        uint32_t ip = 0;
        uint32_t since = 0;
        int hearings = 0;
    };

    struct Result {
        uint64_t challenge;
        uint32_t period;
        std::vector<uint8_t> datagram;
    };

    void Advance(uint32_t now);
    uint64_t Hash(PlAddress from, uint64_t nonce, uint32_t period) const;

    PlHashKey secret_;
    std::array<Caller, 1024> callers_;  // by a hash of the address; a newcomer takes the place
    std::deque<Result> results_;        // oldest first
    uint32_t period_ = 0;               // never comes round, unlike the clock
    uint32_t period_start_ = 0;
};
