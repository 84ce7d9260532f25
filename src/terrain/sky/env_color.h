// terrain/sky/env_color.h
//
// The arithmetic of the environment's colours. It works channel by channel on bytes and saturates, so that every
// machine arrives at the same light.
#pragma once

#include <algorithm>

#include "terrain/sky/env_def.h"

inline constexpr Argb kGainOfOne = 0x404040;

// The record that each colour of a keyframe feeds. The sun's and the moon's take turns in EnvDef.light.
struct KeyframeRecord {
    EnvColor Environment::*record;
    Argb EnvKeyframe::*color;
};

inline constexpr KeyframeRecord kKeyframeRecords[] = {
    {&Environment::sky, &EnvKeyframe::sky},
    {&Environment::ambient, &EnvKeyframe::ambient},
    {&Environment::fog, &EnvKeyframe::fog},
    {&Environment::sky_fog, &EnvKeyframe::sky_fog},
    {&Environment::sky_base, &EnvKeyframe::sky_base},
    {&Environment::sky_bright, &EnvKeyframe::sky_bright},
    {&Environment::sky_highlight, &EnvKeyframe::sky_highlight},
    {&Environment::cloud_base, &EnvKeyframe::cloud_base},
    {&Environment::cloud_highlight, &EnvKeyframe::cloud_highlight},
    {&Environment::cloud_edge, &EnvKeyframe::cloud_edge},
};

// Red, green and blue of the result are combine(...) of those of the colours, held within a byte. Alpha is 0.
template <class Combine, class... Colors>
constexpr Argb env_PerChannel(Combine combine, Colors... colors) {
    Argb result = 0;
    for (const int shift : {16, 8, 0}) {
        result |=
            static_cast<Argb>(std::clamp<int32_t>(combine(static_cast<int32_t>(colors >> shift & 255)...), 0, 255))
            << shift;
    }
    return result;
}

constexpr Argb env_MultiplyColors(Argb a, Argb b) {
    return env_PerChannel([](int x, int y) { return x * y / 256; }, a, b);
}

// Puts a record at a colour at once, and for good.
void env_SetColor(EnvColor& record, Argb color);

// Puts it at its target, with a fast fade from now on and no flash.
void env_SnapColor(EnvColor& record);

// Has it reach its target in about so many ticks.
void env_FadeStep(int32_t ticks, EnvColor& record);

// One tick towards its target. The output is that, with the flash, times `gain` (0x40 is 1.0), dimmed.
void env_StepColor(EnvColor& record, Argb gain, int32_t dim_level);

// All twelve colours; `weight` is 16.16.
EnvKeyframe env_BlendKeyframes(const EnvKeyframe& from, const EnvKeyframe& to, int32_t weight);

// The colours of a table, which must not be empty, at an hour (16.16): between two keyframes, across midnight too.
EnvKeyframe env_ColorsAt(const EnvKeyTable& table, int32_t hour);
