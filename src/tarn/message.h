// tarn/message.h
//
// What a connection carries: an id and up to 4,096 bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

inline constexpr size_t kTarnMaxMessage = 4096;

enum class TarnDelivery : uint8_t {
    kReliable,    // once, and in the order sent
    kUnreliable,  // may be lost; never arrives after a newer one. It must fit one packet
};

struct TarnMessage {
    uint8_t id;
    std::vector<uint8_t> body;
};
