// core/files/scramble.cpp
#include "core/files/scramble.h"

#include <algorithm>

namespace {

// Stored files and peers rely on these three.
constexpr uint32_t kMultiplier = 25173;
constexpr uint32_t kIncrement = 13849;
constexpr uint32_t kSeedAddend = 0x47A1;

enum Direction { kEncode = 1, kDecode = -1 };

struct Schedule {
    uint16_t ramp_start, ramp_step, state;

    bool Reverses() const { return state & 1; }
};

uint16_t Step(uint32_t state) { return static_cast<uint16_t>(state * kMultiplier + kIncrement); }

Schedule ScheduleFor(std::string_view key) {
    uint32_t seed = static_cast<uint32_t>(key.size()) + kSeedAddend;
    for (uint32_t i = 0; i < key.size(); ++i) seed += static_cast<int8_t>(key[i]) * static_cast<int8_t>(key[i]) + i;
    const uint16_t first = Step(seed), second = Step(first);
    return {first, static_cast<uint16_t>(second + 1), Step(second)};
}

void AddKey(std::span<uint8_t> bytes, std::string_view key, Direction direction) {
    if (key.empty()) return;
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] += direction * key[i % key.size()];
}

void AddStreams(std::span<uint8_t> bytes, Schedule schedule, Direction direction) {
    uint16_t ramp = schedule.ramp_start;
    for (uint8_t& byte : bytes) {
        schedule.state = Step(schedule.state);
        byte += direction * (ramp + schedule.state);
        ramp += schedule.ramp_step;
    }
}

}  // namespace

void scramble_Encode(std::span<uint8_t> bytes, std::string_view key) {
    const Schedule schedule = ScheduleFor(key);
    AddKey(bytes, key, kEncode);
    if (schedule.Reverses()) std::reverse(bytes.begin(), bytes.end());
    AddStreams(bytes, schedule, kEncode);
}

void scramble_Decode(std::span<uint8_t> bytes, std::string_view key) {
    const Schedule schedule = ScheduleFor(key);
    AddStreams(bytes, schedule, kDecode);
    if (schedule.Reverses()) std::reverse(bytes.begin(), bytes.end());
    AddKey(bytes, key, kDecode);
}
