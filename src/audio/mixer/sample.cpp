// audio/mixer/sample.cpp
#include "audio/mixer/sample.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <new>
#include <optional>

#include "audio/mixer/mixer.h"
#include "core/files/file.h"
#include "session/session.h"

namespace {

constexpr uint32_t kLastSerial = (1 << 26) - 1;
constexpr int kMostChunkSteps = 12;
constexpr uint32_t kLongestSkippedChunk = 2048;
constexpr uint16_t kImaFormatTag = 0x11;
constexpr size_t kImaHeaderBytes = 4;

// clang-format off
constexpr std::array<int32_t, 89> kImaSteps = {
    7, 8, 9, 10, 11, 12, 13, 14, 16, 17, 19, 21, 23, 25, 28, 31, 34, 37, 41, 45, 50, 55, 60, 66, 73, 80, 88, 97, 107,
    118, 130, 143, 157, 173, 190, 209, 230, 253, 279, 307, 337, 371, 408, 449, 494, 544, 598, 658, 724, 796, 876, 963,
    1060, 1166, 1282, 1411, 1552, 1707, 1878, 2066, 2272, 2499, 2749, 3024, 3327, 3660, 4026, 4428, 4871, 5358, 5894,
    6484, 7132, 7845, 8630, 9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794,
    32767,
};
// clang-format on
constexpr std::array<int32_t, 8> kImaIndexChanges = {-1, -1, -1, -1, 2, 4, 6, 8};

struct WaveFormat {
    uint16_t tag, channels;
    uint32_t rate;
    uint16_t block_bytes;
    uint8_t bits;
};

uint32_t g_next_serial = kFirstLoadedSerial;

int32_t ClampStepIndex(int32_t index) { return std::clamp<int32_t>(index, 0, kImaSteps.size() - 1); }

// All zeros, in one block with its record.
Sample* NewSample(size_t count, uint32_t rate, uint8_t value_bytes, const char* tag) {
    if (count == 0 || count > kMostSampleValues) return nullptr;
    MemBytes block = mem_AllocBytes(sizeof(Sample) + count * value_bytes + kGuardBytes, tag);
    if (!block) return nullptr;
    std::ranges::fill(block, 0);
    uint8_t* const bytes = block.Release();
    if (g_next_serial > kLastSerial) g_next_serial = kFirstLoadedSerial;
    return new (bytes)
        Sample{g_next_serial++, static_cast<int32_t>(count), rate, value_bytes, 0, bytes + sizeof(Sample)};
}

// A sample that ends loud is taken for a loop, and its guard is its beginning.
void WriteGuard(Sample& sample) {
    uint8_t* const end = sample.data + sample.count * sample.value_bytes;
    const bool loud = sample.value_bytes == 2 ? std::abs(reinterpret_cast<int16_t*>(end)[-1]) >= 2048
                                              : std::abs(static_cast<int8_t>(end[-1])) >= 8;
    for (int i = 0; loud && i < kGuardBytes; ++i) end[i] = sample.data[i];
}

Sample* CopyValues(ByteSpan values, uint32_t rate, uint8_t value_bytes, const char* tag) {
    Sample* sample = NewSample(values.size() / value_bytes, rate, value_bytes, tag);
    if (sample) std::copy_n(values.begin(), sample->count * value_bytes, sample->data);
    return sample;
}

Sample* ReadOwnFormat(ByteReader& in) {
    const uint32_t count = in.U32(), rate = in.U32();
    const uint8_t value_bytes = in.U8() == 2 ? 2 : 1, attenuation = in.U8();
    in.Skip(2);
    Sample* sample = CopyValues(in.Take(size_t{count} * value_bytes), rate, value_bytes, "Audio1");
    if (sample) sample->attenuation = snd_Attenuation(attenuation);
    return sample;
}

void DecodeIma(ByteSpan data, size_t block_bytes, std::span<int16_t> values) {
    auto next = values.begin();
    for (ByteReader blocks(data); blocks.Left() >= kImaHeaderBytes && next != values.end();) {
        ByteReader block(blocks.Take(std::min(block_bytes, blocks.Left())));
        ImaState state = mix_ReadImaState(block);
        *next++ = state.predictor;
        for (const uint8_t codes : block.Take(block.Left())) {
            for (const int code : {codes & 15, codes >> 4}) {
                if (next == values.end()) return;
                state = mix_ImaStep(code, state);
                *next++ = state.predictor;
            }
        }
    }
}

Sample* ConvertWave(const WaveFormat& format, std::optional<uint32_t> fact, ByteSpan data) {
    if (format.channels != 1) return nullptr;
    const uint32_t rate = static_cast<uint32_t>((uint64_t{format.rate} * 65536 + kFullRate / 2) / kFullRate);
    if (format.bits == 16) return CopyValues(data, rate, 2, "Audio_16");
    if (format.bits == 8) {
        Sample* sample = CopyValues(data, rate, 1, "Audio_8");
        for (int32_t i = 0; sample && i < sample->count; ++i) sample->data[i] -= 128;
        return sample;
    }
    if (format.bits != 4 || format.tag != kImaFormatTag || !fact || format.block_bytes <= kImaHeaderBytes)
        return nullptr;
    Sample* sample = NewSample(*fact, rate, 2, "Audio_4");
    if (sample) DecodeIma(data, format.block_bytes, {reinterpret_cast<int16_t*>(sample->data), *fact});
    return sample;
}

WaveFormat ReadWaveFormat(ByteReader& in) {
    WaveFormat format = {.tag = in.U16(), .channels = in.U16(), .rate = in.U32()};
    in.Skip(4);
    format.block_bytes = in.U16();
    format.bits = in.U8();
    return format;
}

Sample* ReadWave(ByteReader& in) {
    in.Skip(4);
    if (in.Text(4) != "WAVE") return nullptr;
    std::optional<WaveFormat> format;
    std::optional<uint32_t> fact;
    for (int step = 0; step < kMostChunkSteps && in.Ok(); ++step) {
        const std::string_view id = in.Text(4);
        const uint32_t length = in.U32();
        const ByteSpan body = in.Take(id == "RIFF" ? 4 : length);
        if (id == "data" && length != 0) return format ? ConvertWave(*format, fact, body) : nullptr;
        if (body.size() > kLongestSkippedChunk || (id == "fmt " && format)) return nullptr;

        ByteReader fields(body);
        if (id == "fmt ") format = ReadWaveFormat(fields);
        if (id == "fact") fact = fields.U32();
        if (!fields.Ok()) return nullptr;
    }
    return nullptr;
}

}  // namespace

Sample* snd_DecodeSample(ByteSpan file) {
    ByteReader in(file);
    const std::string_view magic = in.Text(4);
    Sample* sample = magic == "AUD1" ? ReadOwnFormat(in) : magic == "RIFF" ? ReadWave(in) : nullptr;
    if (sample) WriteGuard(*sample);
    return sample;
}

Sample* snd_LoadSample(std::string_view file) {
    const std::optional<size_t> size = file_GetSize(file);
    MemBytes bytes = size ? mem_TempBytes(*size) : MemBytes{};
    if (!bytes || !file_ReadAll(file, bytes)) return nullptr;
    bytes = DeCompressBFCTemp(std::move(bytes));
    return snd_DecodeSample(bytes);
}

void snd_FreeSample(Sample* sample) {
    if (!sample) return;
    snd_StopSampleUsers(*sample);
    mem_Free(sample);
}

SampleLength snd_SampleLength(const Sample& sample) { return {sample.count, static_cast<int32_t>(sample.rate)}; }

int32_t snd_SampleTicks(const Sample& sample) {
    const auto [count, rate_factor] = snd_SampleLength(sample);
    const int64_t rate = (int64_t{rate_factor} * 44100 + 0x8000) >> 16;
    return rate > 0 ? static_cast<int32_t>((int64_t{count} * kTicksPerSecond + rate) / rate) : 0;
}

uint8_t snd_Attenuation(uint8_t stored) { return std::min<uint8_t>(stored, 15); }

ImaState mix_ReadImaState(ByteReader& in) {
    const ImaState state = {in.I16(), ClampStepIndex(in.U8())};
    in.Skip(1);
    return state;
}

// Unlike most decoders it rounds once, and not each part, on purpose.
ImaState mix_ImaStep(int code, ImaState state) {
    const int magnitude = code & 7;
    const int32_t eighths = (code & 8 ? -1 : 1) * (2 * magnitude + 1) * kImaSteps[state.step_index];
    return {static_cast<int16_t>(std::clamp(state.predictor + (eighths >> 3), -32768, 32767)),
            ClampStepIndex(state.step_index + kImaIndexChanges[magnitude])};
}
