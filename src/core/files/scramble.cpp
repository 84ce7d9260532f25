// core/files/scramble.cpp
#include "core/files/scramble.h"

#include <algorithm>
#include <array>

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

constexpr uint16_t Step(uint32_t state) { return static_cast<uint16_t>(state * kMultiplier + kIncrement); }

Schedule ScheduleFor(std::string_view key) {
    uint32_t seed = static_cast<uint32_t>(key.size()) + kSeedAddend;
    for (uint32_t i = 0; i < key.size(); ++i) seed += static_cast<int8_t>(key[i]) * static_cast<int8_t>(key[i]) + i;
    const uint16_t first = Step(seed), second = Step(first);
    return {first, static_cast<uint16_t>(second + 1), Step(second)};
}

// Only the low byte of the stream's state shows. It runs through all 256 values before it comes round, so that every
// stream is a stretch of one circle; the table holds it twice, for stretches that pass its end.
constexpr size_t kCircle = 256;
struct Circle {
    std::array<uint8_t, 2 * kCircle> values;
    std::array<uint8_t, kCircle> place;
};
constexpr Circle kStates = [] {
    Circle circle{};
    uint8_t state = 0;
    for (size_t i = 0; i < circle.values.size(); ++i) {
        circle.values[i] = state;
        circle.place[state] = static_cast<uint8_t>(i % kCircle);
        state = static_cast<uint8_t>(Step(state));
    }
    return circle;
}();

template <Direction direction>
void AddKey(std::span<uint8_t> bytes, std::string_view key) {
    for (size_t i = 0, in_key = 0; !key.empty() && i < bytes.size(); ++i) {
        bytes[i] += direction * key[in_key];
        if (++in_key == key.size()) in_key = 0;
    }
}

template <Direction direction>
void AddStreams(std::span<uint8_t> bytes, Schedule schedule) {
    const uint8_t* states = &kStates.values[kStates.place[static_cast<uint8_t>(schedule.state)] + 1];
    auto ramp = static_cast<uint8_t>(schedule.ramp_start);
    const auto step = static_cast<uint8_t>(schedule.ramp_step);
    while (!bytes.empty()) {
        const std::span<uint8_t> stretch = bytes.first(std::min(bytes.size(), kCircle));
        for (size_t i = 0; i < stretch.size(); ++i) stretch[i] += direction * (ramp + step * i + states[i]);
        // 256 steps bring the ramp round too.
        bytes = bytes.subspan(stretch.size());
    }
}

}  // namespace

void scramble_Encode(std::span<uint8_t> bytes, std::string_view key) {
    const Schedule schedule = ScheduleFor(key);
    AddKey<kEncode>(bytes, key);
    if (schedule.Reverses()) std::reverse(bytes.begin(), bytes.end());
    AddStreams<kEncode>(bytes, schedule);
}

void scramble_Decode(std::span<uint8_t> bytes, std::string_view key) {
    const Schedule schedule = ScheduleFor(key);
    AddStreams<kDecode>(bytes, schedule);
    if (schedule.Reverses()) std::reverse(bytes.begin(), bytes.end());
    AddKey<kDecode>(bytes, key);
}
