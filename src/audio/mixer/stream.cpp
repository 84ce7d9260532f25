// audio/mixer/stream.cpp
#include "audio/mixer/stream.h"

#include <algorithm>
#include <tuple>

#include "audio/mixer/mixer.h"
#include "core/sound_lock.h"

namespace {

constexpr uint32_t kStreamRate = 0x8000;
constexpr uint32_t kFirstStreamSerial = 2;
constexpr size_t kAdpcmBlockBytes = 1024;
constexpr size_t kRunBytes = 4;  // the two sides take turns
constexpr uint32_t kFewestPairs = 4, kMostPairs = 2048;

struct Side {
    Sample sample;
    std::array<int16_t, 4096 + kGuardBytes / 2> values;
};
using Slot = std::array<Side, 2>;  // left, right

std::array<Slot, kFullStream + 1> StreamRing;
uint32_t g_slot_counter = 0;
uint8_t g_volume = 0;

Slot& TakeSlot(int32_t count, uint8_t value_bytes, uint32_t shifts) {
    const uint32_t index = ++g_slot_counter % StreamRing.size();
    Slot& slot = StreamRing[index];
    for (uint32_t side = 0; side < 2; ++side) {
        slot[side].values = {};
        slot[side].sample = {kFirstStreamSerial + index * 2 + side,
                             count,
                             kStreamRate,
                             value_bytes,
                             snd_Attenuation(static_cast<uint8_t>(shifts >> 8 * side)),
                             reinterpret_cast<uint8_t*>(slot[side].values.data())};
    }
    return slot;
}

void Queue(const Slot& slot) {
    const auto lock = sys_LockSound();
    SndPlayRequest request = {.pitch = kNormalPitch, .volume = g_volume, .low_volume = g_volume};
    for (const auto& [channel, side, pan] : {std::tuple{kLeftStreamChannel, 0, 64}, {kRightStreamChannel, 1, 192}}) {
        request.sample = &slot[side].sample;
        request.pan = static_cast<uint8_t>(pan);
        snd_QueueRequest(channel, request);
    }
}

// The right side comes first.
void DecodeBlock(ByteReader block, std::array<int16_t*, 2>& next) {
    std::array<ImaState, 2> states;
    for (const int side : {1, 0}) {
        states[side] = mix_ReadImaState(block);
        *next[side]++ = states[side].predictor;
    }
    for (int side = 1; block.Left() >= kRunBytes; side ^= 1) {
        uint32_t codes = block.U32();
        for (size_t i = 0; i < 2 * kRunBytes; ++i, codes >>= 4) {
            states[side] = mix_ImaStep(codes & 15, states[side]);
            *next[side]++ = states[side].predictor;
        }
    }
}

}  // namespace

int mix_StreamPending() {
    const auto lock = sys_LockSound();
    const MixerChannel& left = snd_Channel[kLeftStreamChannel];
    return (left.write_index - left.read_index + kQueuedRequests) % kQueuedRequests;
}

void mix_QueueStreamAdpcm(ByteSpan source, int32_t count) {
    if (count < 1 || count > kMostAdpcmBlockValues) return;
    Slot& slot = TakeSlot(count, 2, 0);
    std::array<int16_t*, 2> next = {slot[0].values.data(), slot[1].values.data()};
    ByteReader in(source);
    for (int blocks = (count + 1051) / 1024; blocks > 0 && in.Left() > 0; --blocks)
        DecodeBlock(ByteReader(in.Take(std::min(kAdpcmBlockBytes, in.Left()))), next);
    Queue(slot);
}

void mix_QueueStreamPcm8(ByteSpan source, uint32_t byte_count, uint32_t shifts) {
    const uint32_t pairs = byte_count / 2;
    if (pairs < kFewestPairs || pairs > kMostPairs) return;
    Slot& slot = TakeSlot(pairs, 1, shifts);
    for (uint32_t side = 0; side < 2; ++side) {
        uint8_t* const values = slot[side].sample.data;
        for (uint32_t i = 0; i < std::min<size_t>(pairs, source.size() / 2); ++i)
            values[i] = source[2 * i + side] - 128;
        std::fill_n(values + pairs, 4, values[pairs - 1]);
    }
    Queue(slot);
}

void mix_StopStream() {
    const auto lock = sys_LockSound();
    snd_StopChannelIndex(kLeftStreamChannel);
    snd_StopChannelIndex(kRightStreamChannel);
}

void snd_SetStreamVolume(uint32_t volume) { g_volume = static_cast<uint8_t>(std::min(volume, 255u)); }
