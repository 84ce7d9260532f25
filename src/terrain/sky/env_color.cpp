// terrain/sky/env_color.cpp
#include "terrain/sky/env_color.h"

#include <cstdlib>

namespace {

constexpr int kChannelShift = 20;
constexpr int32_t kFastFade = 40 << kChannelShift;  // levels in a tick
constexpr int32_t kFullyDimmed = 0x8000;
constexpr int32_t kHoursPerDay = 24 * kFixOne;

int32_t TargetOf(const EnvColor& record, int channel) {
    return static_cast<int32_t>(record.target >> 8 * channel & 255) << kChannelShift;
}

void JumpToTarget(EnvColor& record) {
    record.output = record.target;
    for (int channel = 0; channel < 4; ++channel) record.channels[channel] = TargetOf(record, channel);
}

Argb env_LerpColor(Argb from, Argb to, int32_t weight) {
    return env_PerChannel([weight](int a, int b) { return ((b - a) * weight + a * kFixOne + 0x8000) >> 16; }, from, to);
}

int32_t HoursFrom(int32_t earlier, int32_t later) { return later - earlier + (later < earlier ? kHoursPerDay : 0); }

}  // namespace

void env_SetColor(EnvColor& record, Argb color) {
    record.base = record.target = color;
    JumpToTarget(record);
}

void env_SnapColor(EnvColor& record) {
    JumpToTarget(record);
    record.step_limits.fill(kFastFade);
    record.flash = 0;
}

void env_FadeStep(int32_t ticks, EnvColor& record) {
    if (ticks == 0) ticks = 1;
    for (int channel = 0; channel < 4; ++channel) {
        const int64_t way = int64_t{TargetOf(record, channel)} - record.channels[channel];
        record.step_limits[channel] = static_cast<int32_t>(std::abs(way + ticks / 2) / ticks);
    }
}

void env_StepColor(EnvColor& record, Argb gain, int32_t dim_level) {
    record.raw_plus_flash = 0;
    for (int channel = 0; channel < 4; ++channel) {
        int32_t& value = record.channels[channel];
        const int32_t limit = record.step_limits[channel];
        value += std::max(std::min((TargetOf(record, channel) - value) >> 3, limit), -limit);

        const int32_t raw = (value + (1 << (kChannelShift - 1))) >> kChannelShift;
        const auto flash = static_cast<int32_t>(record.flash >> 8 * channel & 255);
        record.raw_plus_flash |= static_cast<Argb>(std::clamp(raw + flash, 0, 255)) << 8 * channel;
    }
    const int32_t brightness = std::max(kFullyDimmed - dim_level, 0) >> 4;
    record.output = env_PerChannel([brightness](int c, int g) { return (c * g >> 1) * brightness >> 16; },
                                   record.raw_plus_flash, gain);
}

EnvKeyframe env_BlendKeyframes(const EnvKeyframe& from, const EnvKeyframe& to, int32_t weight) {
    constexpr int32_t kAsGoodAsThere = 63356;  // not 65,536, on purpose
    weight = weight > kAsGoodAsThere ? kFixOne : std::max(weight, 0);
    EnvKeyframe blend = from;
    blend.sun = env_LerpColor(from.sun, to.sun, weight);
    blend.moon = env_LerpColor(from.moon, to.moon, weight);
    for (const auto [record, color] : kKeyframeRecords) blend.*color = env_LerpColor(from.*color, to.*color, weight);
    return blend;
}

EnvKeyframe env_ColorsAt(const EnvKeyTable& table, int32_t hour) {
    int current = table.count - 1;  // before the first keyframe, yesterday's last still counts
    for (int i = 0; i < table.count; ++i) {
        if (table.keys[i].time <= hour) current = i;
    }
    const EnvKeyframe &from = table.keys[current], &to = table.keys[(current + 1) % table.count];
    const int32_t span = HoursFrom(from.time, to.time);
    return env_BlendKeyframes(from, to,
                              span ? static_cast<int32_t>(int64_t{HoursFrom(from.time, hour)} * kFixOne / span) : 0);
}
