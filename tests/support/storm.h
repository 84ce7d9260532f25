// tests/support/storm.h
//
// What a hostile program may say: every message there is, with bodies of any length in which handles and small numbers
// abound. The same seed says the same.
//
//     Storm storm(1, {mallory.soldier, wren.soldier});
//     for (size_t length = 0; length < 150; length += Storm::Step(length))
//         storm.Gust(length, [&](uint8_t id, ByteSpan body, TarnDelivery how) { mallory.Say(id, body, how); });
#pragma once

#include <random>
#include <vector>

#include "core/byte_reader.h"
#include "tarn/message.h"

class Storm {
public:
    // The handles are of things that are there.
    explicit Storm(uint32_t seed = 1, std::vector<uint16_t> handles = {0x1000, 0x1001})
        : random_(seed), handles_(std::move(handles)) {}

    // Each message once, from that one on: of a host who takes only so many at once the last may not be heard.
    void Gust(size_t length, auto say, size_t first = 0) {
        for (size_t i = 0; i < 128; ++i)
            say(static_cast<uint8_t>((first + i) % 128), ByteSpan(Body(length)),
                random_() % 2 ? TarnDelivery::kReliable : TarnDelivery::kUnreliable);
    }

    // Most messages are short, so the short lengths are tried one by one.
    static size_t Step(size_t length) { return 1 + length / 16; }

private:
    std::vector<uint8_t> Body(size_t length) {
        std::vector<uint8_t> body;
        const auto put = [&](uint32_t value, int width) {
            for (int i = 0; i < width; ++i) body.push_back(static_cast<uint8_t>(value >> 8 * i));
        };
        while (body.size() < length) {
            switch (random_() % 6) {
                case 0:
                case 1: put(handles_[random_() % handles_.size()], 2); break;
                case 2: put(static_cast<uint32_t>(random_() % 5 << 12 | random_() % 24), 2); break;
                case 3: put(random_() % 4, 1 << random_() % 3); break;
                case 4: put(~0u, 1 << random_() % 3); break;
                case 5: put(static_cast<uint32_t>(random_()), 4); break;
            }
        }
        body.resize(length);
        return body;
    }

    std::minstd_rand random_;
    std::vector<uint16_t> handles_;
};
