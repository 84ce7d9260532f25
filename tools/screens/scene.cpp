// tools/screens/scene.cpp
#include "tools/screens/scene.h"

#include <algorithm>
#include <cmath>

#include "tools/menus/title_picture.h"
#include "tools/noise.h"
#include "tools/screens/brush.h"

namespace {

constexpr int kWidth = 800, kHeight = 600;
constexpr int kFine = kSceneDetail;  // pixels for each unit
constexpr int kHorizon = 392;
constexpr Spot kSun = {566, 338};

constexpr Vec3 kSunlight = {255, 214, 150};
constexpr Vec3 kDeepWater = {10, 26, 40};
constexpr Vec3 kHeadland = {9, 12, 16};

// From the top of the picture down to the horizon.
constexpr Vec3 kSkyBands[] = {{11, 22, 42},    {22, 45, 74},   {52, 76, 104},
                              {134, 112, 116}, {232, 146, 92}, {250, 178, 104}};

// The island's ridges, from the farthest on.
struct Ridge {
    float centre, half_width, height;
    int shore;
    Vec3 color;
};
constexpr Ridge kRidges[] = {
    {700, 190, 52, kHorizon, {168, 118, 104}},
    {330, 290, 104, kHorizon + 1, {104, 86, 100}},
    {215, 260, 74, kHorizon + 6, {58, 58, 78}},
    {400, 150, 30, kHorizon + 12, {33, 39, 55}},
};

float Bell(float distance, float reach) { return 1 / (1 + distance * distance / (reach * reach)); }

Vec3 Sky(float x, float y) {
    const float band = y / kHorizon * (std::size(kSkyBands) - 1);
    const int upper = std::min<int>(band, std::size(kSkyBands) - 2);
    const float from_sun = std::hypot((x - kSun.x) * 0.6f, y - kSun.y);
    Vec3 color = Mix(Mix(kSkyBands[upper], kSkyBands[upper + 1], band - upper), kSunlight, 0.85f * Bell(from_sun, 52));

    // The clouds lie on a ceiling, so they flatten towards the horizon.
    const float depth = 520 / (kHorizon + 70 - y);
    const float cloud = FractalNoise((x - kWidth / 2) * depth / 420, depth * 2.6f, 4, 11);
    const Vec3 lit = Mix(Vec3{30, 38, 58}, Vec3{255, 176, 124}, std::min(1.25f * Bell(from_sun, 150), 1.0f));
    color = Mix(color, lit, 0.75f * SmoothStep(0.02f, 0.5f, cloud));
    return Mix(color, Vec3{255, 246, 220}, SmoothStep(17, 14, std::hypot(x - kSun.x, y - kSun.y)));
}

void PaintRidge(Picture& picture, const Ridge& ridge, uint32_t seed) {
    for (int column = 0; column < kWidth * kFine; ++column) {
        const float x = column / float(kFine);
        const float swell = SmoothStep(ridge.half_width, 0, std::abs(x - ridge.centre));
        const float crest =
            kFine * (ridge.shore - ridge.height * swell * (1 + 0.42f * FractalNoise(x / 74, 0.5f, 5, seed)));
        for (int row = static_cast<int>(crest); row < ridge.shore * kFine; ++row) {
            const Vec3 misty =
                Mix(ridge.color, kSkyBands[4], 0.16f * SmoothStep(44, 0, ridge.shore - row / float(kFine)));
            picture.At(column, row) =
                ToArgb(Mix(ToRgb(picture.At(column, row)), misty, std::min(row + 1 - crest, 1.0f)));
        }
    }
}

// What the water can mirror of a colour. The sun's own white would be a blue patch among the yellow round it.
Vec3 Dimmed(Vec3 color) {
    return {std::min(color.x, kSunlight.x), std::min(color.y, kSunlight.y), std::min(color.z, kSunlight.z)};
}

// Mirrors what stands above the horizon, broken up by the waves.
Vec3 Sea(const Picture& above, float x, float y) {
    const float below = y - kHorizon + 1;
    const float depth = 420 / (below + 14);
    const float wave = FractalNoise((x - kWidth / 2) * depth / 130, depth * 7, 2, 23);
    const int mirror_x = std::clamp<int>(kFine * (x + wave * (2 + below * 0.12f)), 0, kFine * kWidth - 1);
    const int mirror_y = std::clamp<int>(kFine * (kHorizon - below * (1.25f + 0.55f * wave)), 0, kFine * kHorizon - 1);
    const Vec3 water = Mix(kDeepWater, Dimmed(ToRgb(above.At(mirror_x, mirror_y))), 0.22f + 0.5f * Bell(below, 60));
    const float glitter = Bell(x - kSun.x, 10 + below * 0.32f) * SmoothStep(-0.15f, 0.6f, wave);
    return Mix(water, kSunlight, (0.18f * Bell(x - kSun.x, 26) + 0.7f * glitter) * Bell(below, 110));
}

float HeadlandTop(float x) {
    return 524 - 72 * SmoothStep(360, 40, x) - 30 * SmoothStep(600, 800, x) + 7 * FractalNoise(x / 60, 0.5f, 4, 31);
}

void PaintPine(Picture& picture, float x, float height) {
    Brush brush(picture, kHeadland, {kFine * x, kFine * (HeadlandTop(x) + 3)}, kFine * height);
    brush.Line({0, 0}, {0, -0.5f}, 0.035f);
    for (int tier = 0; tier < 9; ++tier) {
        const float y = -0.14f - 0.085f * tier;
        const auto reach = [&](int side) {
            return 0.02f * (10 - tier) * (0.8f + 0.45f * WhiteNoise(x, 2 * tier + side, 5));
        };
        brush.Polygon({{-reach(0), y + 0.02f}, {0, y - 0.19f}, {reach(1), y + 0.02f}, {0, y - 0.015f}});
    }
}

void PaintWatchtower(Picture& picture, float x) {
    Brush brush(picture, kHeadland, {kFine * x, kFine * (HeadlandTop(x) + 12)}, kFine);
    const auto leg = [](float side, int storey) { return Spot{side * (23 - 3.3f * storey), -30.0f * storey}; };
    for (const float side : {-1.0f, 1.0f}) {
        brush.Line(leg(side, 0), leg(side, 3), 3);
        for (int storey = 0; storey < 3; ++storey) brush.Line(leg(side, storey), leg(-side, storey + 1), 1.4f);
        brush.Line({side * 17, -100}, {side * 17, -120}, 2);
    }
    for (int storey = 1; storey < 3; ++storey) brush.Line(leg(-1, storey), leg(1, storey), 1.6f);
    brush.Line({-20, -96}, {20, -96}, 14);
    brush.Polygon({{-26, -118}, {0, -131}, {26, -118}});
    brush.Line({12, -122}, {12, -156}, 0.9f);

    brush.Ring({5, -112.5f}, 0, 2.4f);  // the sentry
    brush.Polygon({{1, -102}, {1.5f, -109.5f}, {8.5f, -109.5f}, {9, -102}});
}

void PaintHelicopter(Picture& picture, Spot at, float scale, Vec3 color) {
    Brush brush(picture, color, {kFine * at.x, kFine * at.y}, kFine * scale);
    brush.Polygon({{30, 3},
                   {26, -3},
                   {17, -8},
                   {8, -9},
                   {5, -12},
                   {-10, -12},
                   {-16, -6},
                   {-50, -5},
                   {-57, -17},
                   {-60, -17},
                   {-56, -1},
                   {-18, 3},
                   {-10, 9},
                   {20, 9},
                   {28, 7}});
    brush.Line({0, -11}, {0, -17}, 2);
    brush.Line({-10, 14}, {24, 14}, 1.4f);
    for (const float x : {-3.0f, 15.0f}) brush.Line({x, 8}, {x, 14}, 1.3f);
    brush.opacity = 0.65f;
    brush.Line({-46, -19}, {48, -14}, 1.3f);
    brush.opacity = 0.3f;
    brush.Ring({-58, -14}, 0, 8);
}

void PaintHeadland(Picture& picture) {
    for (int x = 0; x < kWidth * kFine; ++x) {
        const float grass = kFine * (HeadlandTop(x / float(kFine)) - 5 * std::pow(WhiteNoise(x, 0, 41), 3.0f));
        for (int y = static_cast<int>(grass); y < kHeight * kFine; ++y) {
            picture.At(x, y) = ToArgb(Mix(ToRgb(picture.At(x, y)), kHeadland, std::min(y + 1 - grass, 1.0f)));
        }
    }
    constexpr Spot kPines[] = {{14, 150}, {52, 112}, {84, 70}, {712, 48}, {746, 84}, {782, 118}};  // place and height
    for (const Spot pine : kPines) PaintPine(picture, pine.x, pine.y);
    PaintWatchtower(picture, 148);
}

Picture PaintWhole() {
    Picture above(kWidth * kFine, kHeight * kFine);
    above.Paint(
        [](int x, int y) { return y < kHorizon * kFine ? ToArgb(Sky(x / float(kFine), y / float(kFine))) : 0; });
    uint32_t seed = 50;
    for (const Ridge& ridge : kRidges) PaintRidge(above, ridge, ++seed);

    Picture scene = above;
    scene.Paint([&](int x, int y) {
        return y < kHorizon * kFine ? above.At(x, y) : ToArgb(Sea(above, x / float(kFine), y / float(kFine)));
    });
    seed = 50;
    for (const Ridge& ridge : kRidges) PaintRidge(scene, ridge, ++seed);  // the near shores lie before the sea

    PaintHelicopter(scene, {652, 272}, 0.8f, {30, 30, 42});
    PaintHelicopter(scene, {500, 296}, 0.42f, {84, 66, 72});
    PaintHeadland(scene);
    return scene;
}

}  // namespace

const Picture& PaintScene() {
    static const Picture scene = PaintWhole();
    return scene;
}

Picture WideBackdrop() {
    const Picture& scene = PaintScene();
    return Picture(kWideWidth, kWideHeight).Paint([&](int x, int y) {
        return scene.At(x * 3 / 2, y * 3 / 2 + kTitleSkippedRows);
    });
}

Picture Squeezed(const Picture& wide) {
    constexpr int kWidth = 800;
    return Picture(kWidth, kWideHeight).Paint([&](int x, int y) {
        const float at = (x + 0.5f) * (kWideWidth - 1) / kWidth - 0.5f;
        const int left = std::max(static_cast<int>(at), 0);
        return ToArgb(Mix(ToRgb(wide.At(left, y)), ToRgb(wide.At(left + 1, y)), std::max(at - left, 0.0f)));
    });
}

Picture AtDusk(Picture picture) {
    for (Argb& pixel : picture.cells) {
        const Vec3 color = ToRgb(pixel);
        pixel = ToArgb({color.x * 0.4f, color.y * 0.47f, color.z * 0.62f});
    }
    return picture;
}

Picture Halved(const Picture& picture) {
    return Picture(picture.width / 2, picture.height / 2).Paint([&](int x, int y) {
        const auto at = [&](int dx, int dy) { return ToRgb(picture.At(2 * x + dx, 2 * y + dy)); };
        return ToArgb((at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1)) * 0.25f);
    });
}
