// tests/platform/gfx/reference_color.h
//
// Colours and registers as four floats, for working out on the processor what the card should draw.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "core/types.h"

namespace test {

using Float4 = std::array<float, 4>;  // red, green, blue, alpha

inline constexpr int kChannelShifts[] = {16, 8, 0, 24};

inline Float4 ToFloat4(Argb color) {
    Float4 channels;
    for (int i = 0; i < 4; ++i) channels[i] = (color >> kChannelShifts[i] & 0xFF) / 255.0f;
    return channels;
}

inline Argb ToArgb(const Float4& channels) {
    Argb color = 0;
    for (int i = 0; i < 4; ++i)
        color |= static_cast<Argb>(std::lround(std::clamp(channels[i], 0.0f, 1.0f) * 255)) << kChannelShifts[i];
    return color;
}

}  // namespace test
