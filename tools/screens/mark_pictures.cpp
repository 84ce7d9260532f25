// tools/screens/mark_pictures.cpp
//
// The pictures of the small effects: scars, broken glass, drops, ripples and the smoke of trails.
#include <cmath>
#include <numbers>

#include "tools/noise.h"
#include "tools/picture.h"
#include "tools/screens/screens.h"

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// From the middle: 1 at the sides, and the share of a turn.
struct Polar {
    float radius, turn;
};

template <class Painter>
Bytes Square(int side, Painter paint) {
    return EncodeTga(
        Picture(side, side).Paint([&](int x, int y) { return paint((x + 0.5f) / side, (y + 0.5f) / side); }));
}

template <class Painter>
Bytes Round(int side, Painter paint) {
    return Square(side, [&](float x, float y) {
        return paint(Polar{2 * std::hypot(x - 0.5f, y - 0.5f), std::atan2(y - 0.5f, x - 0.5f) / kTurn + 0.5f});
    });
}

float Around(Polar at, int lobes, uint32_t seed) { return SmoothNoise(at.turn * lobes, 0.5f, seed, lobes); }

// A dark hole, a chipped pale rim, and soot.
Bytes BulletMark(uint32_t seed) {
    return Round(64, [=](Polar at) {
        const float ragged = at.radius * (1 + 0.35f * Around(at, 7, seed) + 0.2f * Around(at, 19, seed));
        const float rim = SmoothStep(0.13f, 0.22f, ragged) * SmoothStep(0.45f, 0.3f, ragged);
        const float cover = SmoothStep(0.5f, 0.28f, ragged) * 0.6f + SmoothStep(0.95f, 0.3f, at.radius) * 0.4f;
        return ToArgb(Mix(Vec3{14, 13, 12}, Vec3{150, 143, 132}, rim), 255 * cover);
    });
}

Bytes Burn() {
    return Round(128, [](Polar at) {
        const float reach = 0.75f + 0.2f * Around(at, 9, 5) + 0.15f * Around(at, 37, 6);
        return ToArgb({16, 14, 12}, 235 * SmoothStep(std::min(reach, 1.0f), 0.1f, at.radius));
    });
}

// Cracks run out from a crushed middle, with shorter ones across between them.
Bytes Cracks(int side, int rays, uint32_t seed) {
    return Round(side, [=](Polar at) {
        const float fan =
            at.turn * rays + 0.45f * Around(at, rays, seed) + 0.06f * SmoothNoise(at.radius * 9, 0.5f, seed);
        const float off_ray = std::abs(fan - std::round(fan)) * kTurn * at.radius / rays;
        const float rings = std::sqrt(at.radius) * 7 + WhiteNoise(static_cast<int>(fan + rays) % rays, 0, seed);
        const float off_ring =
            std::abs(rings - std::round(rings)) * 0.3f * std::sqrt(at.radius) + at.radius * at.radius * 0.02f;
        const float line = SmoothStep(2.4f / side, 0, std::min(off_ray, off_ring));
        return ToArgb({225, 235, 240},
                      240 * std::max(line * SmoothStep(0.98f, 0.6f, at.radius), SmoothStep(0.12f, 0.03f, at.radius)));
    });
}

// These two fill a triangle whose apex is at the top.
Argb RainDrop(float x, float y) {
    return ToArgb({214, 218, 222}, 230 * SmoothStep(0, 0.7f, y) * SmoothStep(0.3f * y, 0.08f * y, std::abs(x - 0.5f)) *
                                       SmoothStep(1, 0.7f, y));
}

Argb SnowFlake(float x, float y) {
    return ToArgb({255, 255, 255}, 255 * SmoothStep(0.31f, 0.14f, std::hypot(x - 0.5f, y - 0.68f)));
}

Argb Foam(float x, float y) {
    const float waves = std::sin(kTurn * (3 * y + 0.35f * SmoothNoise(4 * x, 4 * y, 3, 4)));
    return ToArgb({205, 212, 215}, 200 * SmoothStep(0, 1.3f, waves + FractalNoise(16 * x, 16 * y, 2, 4, 16)));
}

// From a ripple's middle to its rim.
Argb RippleFade(float, float y) {
    return ToArgb({200, 200, 200}, 255 * SmoothStep(0.05f, 0.3f, y) * SmoothStep(0.97f, 0.4f, y));
}

// What it takes away from the smoke.
Bytes SmokeGaps() {
    constexpr int kSide = 128, kPuffs = 4;
    const auto gap = [](int x, int y) {
        return static_cast<uint8_t>(
            110 *
            SmoothStep(-0.4f, 0.7f, FractalNoise(1.0f * x * kPuffs / kSide, 1.0f * y * kPuffs / kSide, 4, 8, kPuffs)));
    };
    return EncodePcx(IndexedPicture(kSide, kSide).Paint(gap), GreyPalette());
}

}  // namespace

void BuildMarkPictures(GameFiles& game) {
    for (uint32_t take = 1; take <= 4; ++take) game.packed["scorch" + std::to_string(take) + ".tga"] = BulletMark(take);
    game.packed["bigscar.tga"] = Burn();
    game.packed["bhole1.tga"] = Cracks(32, 7, 1);
    game.packed["eurgls1.tga"] = Cracks(256, 13, 2);
    game.packed["eurgls2.tga"] = Cracks(256, 11, 3);
    game.packed["eraindrp.tga"] = Square(32, RainDrop);
    game.packed["jsnwflk.tga"] = Square(32, SnowFlake);
    game.packed["wake5.tga"] = Square(128, Foam);
    game.packed["wakegrad.tga"] = Square(32, RippleFade);
    game.packed["smoktest.pcx"] = SmokeGaps();
}
