// effects/trail_types.cpp
#include "effects/trail_types.h"

#include <array>

namespace {

constexpr TrailWobble kTracerWobble = {0x10000000, 0x400};
constexpr int32_t kSlowWobble = 0x8000000;
constexpr Argb kSmokeGrey = 0xC0C0C0;
constexpr int kRed = 16, kGreen = 8;  // where they lie in a colour

template <class Rule>
auto Table(int count, Rule rule) {
    std::vector<decltype(rule(0u))> table;
    for (int k = 0; k < count; ++k) table.push_back(rule(k));
    return table;
}

TrailType Tracer(std::vector<Argb> colors) {
    return {.colors = std::move(colors), .widths = {0.02f}, .wobble = kTracerWobble};
}

TrailType Smoke(float widening, float spacing, float texture_width) {
    return {Table(kMostTrailPoints, [](Argb k) { return (255 - 2 * k) * (255 - 2 * k) / 256 << 24 | kSmokeGrey; }),
            Table(32, [=](Argb k) { return k * widening; }),
            kSmokeGrey,
            {kSlowWobble, 0x4000},
            TrailMaterial::kSmoke,
            true,
            true,
            spacing,
            texture_width,
            1};
}

TrailType ShortSmoke() {
    TrailType type = Smoke(1.0f / 128, 8, 4);
    type.colors = Table(
        64, [](Argb k) { return ((255 - 3 * k) * (255 - 3 * k) * (255 - 3 * k) * 192 & 0xFF000000) | kSmokeGrey; });
    type.wobble.amplitude = 0x1000;
    type.distorts = false;
    return type;
}

TrailType Glow() {
    return {Table(32, [](Argb k) { return 6 * k << 24 | 0xFF2020; }),
            {0.01f},
            0xC04040,
            {kSlowWobble, 0},
            TrailMaterial::kGlow,
            true,
            false,
            2,
            2,
            0.1f};
}

// Hardly a colour: it is seen by what it does to the picture behind.
TrailType Heat(int tint) {
    const auto color = [tint](Argb k) -> Argb {
        return k < 4 ? 0xFF000000 | 0x18 << tint : (19 - k) << 28 | (k < 19 ? (19 - k) / 2 : 0) << tint;
    };
    return {Table(20, color),
            {0.04f, 0.05f, 0.06f, 0.07f, 0.08f, 0.09f, 0.1f},
            0,
            kTracerWobble,
            TrailMaterial::kAdded,
            true,
            true};
}

TrailType Line(int tint) {
    const auto color = [tint](Argb k) -> Argb { return k == 0 ? 0 : 2 * (32 - k) * (0x010101 + (1 << tint)); };
    return {.colors = Table(32, color), .widths = {0.006f}, .wobble = {kTracerWobble.rate, 0x100}};
}

// clang-format off
const std::array<TrailType, 12> kTypes = {
    Tracer({0, 0xE08080, 0xC08080, 0xA04040, 0x802020, 0x601010, 0x200000, 0x100000, 0x100000, 0x100000, 0x080000, 0}),
    Tracer({0, 0x80A080, 0x808880, 0x407040, 0x205820, 0x104010, 0x001400, 0x000800, 0x000800, 0x000800, 0x000400, 0}),
    Smoke(1.0f / 16, 1, 1),
    Smoke(1.0f / 32, 2, 1.5f),
    ShortSmoke(),
    Tracer({0, 0xE08080, 0xA04040, 0x200000, 0x100000, 0}),
    Tracer({0, 0x80A080, 0x407040, 0x001400, 0x000800, 0}),
    Glow(),
    Heat(kRed),
    Heat(kGreen),
    Line(kRed),
    Line(kGreen),
};
// clang-format on

}  // namespace

const TrailType& trail_Type(int32_t number) {
    return kTypes[number >= 1 && number <= std::ssize(kTypes) ? number - 1 : 0];
}
