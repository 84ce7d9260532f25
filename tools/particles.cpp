// tools/particles.cpp
//
// A picture is a function of a place, -1 to 1 both ways. Its rim stays empty, as it lies beside others on a page.
// Those that are blended are near white, and get their colour from the effect; those that are added fade to black.
// A particle that points along its motion leads with +y.
#include "tools/particles.h"

#include <algorithm>
#include <cmath>

#include "tools/noise.h"
#include "tools/picture.h"

namespace {

constexpr Vec3 kWhite = {255, 255, 255};

float Unit(float value) { return std::clamp(value, 0.0f, 1.0f); }
float Radius(float x, float y) { return std::sqrt(x * x + y * y); }
float Within(float radius, float x, float y) { return 1 - SmoothStep(0, radius, Radius(x, y)); }
float Rim(float x, float y) { return 1 - SmoothStep(0.72f, 0.9f, Radius(x, y)); }

Argb Grey(float brightness, float cover) { return ToArgb(kWhite * Unit(brightness), 255 * Unit(cover)); }

// Round heaps with creases between them; about 0 to 1.
float Billows(float x, float y, uint32_t seed) {
    return std::abs(SmoothNoise(x * 1.9f + 9, y * 1.9f + 9, seed)) * 1.1f +
           std::abs(SmoothNoise(x * 4.3f + 9, y * 4.3f + 9, seed + 1)) * 0.55f +
           std::abs(SmoothNoise(x * 9 + 9, y * 9 + 9, seed + 2)) * 0.25f;
}

// From dull red over orange and yellow to white.
Vec3 Glowing(float heat) {
    return {255 * SmoothStep(0, 0.42f, heat), 235 * SmoothStep(0.08f, 0.95f, heat),
            190 * SmoothStep(0.45f, 1.25f, heat)};
}

Argb Smoke(float x, float y, uint32_t seed) {
    const float heaps = Billows(x, y, seed), slope = heaps - Billows(x + 0.05f, y + 0.07f, seed);
    const float cover = SmoothStep(0, 0.62f, 0.72f - Radius(x, y) + 0.42f * heaps);
    return Grey(0.68f + 0.3f * heaps + 0.45f * slope, cover * Rim(x, y));
}

Argb Dust(float x, float y, uint32_t seed) {
    const float wisps = FractalNoise(x * 2.2f + 9, y * 2.2f + 9, 4, seed);
    return Grey(0.92f + 0.15f * wisps, Within(0.92f, x, y) * (0.85f + 0.9f * wisps));
}

// Premultiplied: it hides what is behind it, so that it keeps its colour against a bright sky.
Argb Fire(float x, float y, uint32_t seed) {
    const float curl = 0.22f * FractalNoise(x * 2 + 9, y * 2 + 9, 3, seed + 7),
                heaps = Billows(x + curl, y - curl, seed);
    const float cover = SmoothStep(0, 0.4f, 0.62f - Radius(x, y) + 0.45f * heaps) * Rim(x, y);
    return ToArgb(Glowing(0.5f - 0.55f * Radius(x, y) + 0.75f * heaps) * cover, 190 * cover);
}

Argb Flash(float x, float y, uint32_t seed) {
    const float radius = std::max(Radius(x, y), 0.001f);
    const float prongs = std::pow(0.5f + 0.5f * std::cos(5 * std::atan2(y, x)), 2.0f);
    const float reach = 0.42f + 0.42f * prongs + 0.2f * SmoothNoise(x / radius * 3 + 9, y / radius * 3 + 9, seed);
    const float heat = Unit(1 - radius / reach) * (1.5f + 0.5f * FractalNoise(x * 6 + 9, y * 6 + 9, 2, seed));
    return ToArgb(Glowing(0.35f + heat) * (SmoothStep(0, 0.6f, heat) * Rim(x, y)));
}

Argb Glow(float x, float y, uint32_t) { return ToArgb(kWhite * std::pow(Within(0.9f, x, y), 2.0f)); }

Argb Spark(float x, float y, uint32_t) {
    const float heat = Within(0.13f, x, 0) * SmoothStep(-0.9f, 0.6f, y) * (1 - SmoothStep(0.6f, 0.88f, y));
    return ToArgb(Glowing(0.3f + heat) * heat);
}

// Specks of many sizes, one to a cell at most; ragged, long ones lying any way.
float Specks(float x, float y, float cells, uint32_t seed) {
    const float ragged = 0.2f / cells;
    x += ragged * SmoothNoise(x * cells * 2.5f + 50, y * cells * 2.5f + 50, seed + 4);
    y += ragged * SmoothNoise(x * cells * 2.5f + 90, y * cells * 2.5f + 90, seed + 5);
    const int column = static_cast<int>((x + 1) * cells), row = static_cast<int>((y + 1) * cells);
    const float size = 0.3f * WhiteNoise(column, row, seed), turn = 3.14f * WhiteNoise(column, row, seed + 6);
    const float right = (x + 1) * cells - column - Mix(0.3f, 0.7f, WhiteNoise(column, row, seed + 1));
    const float up = (y + 1) * cells - row - Mix(0.3f, 0.7f, WhiteNoise(column, row, seed + 2));
    const float along = right * std::cos(turn) + up * std::sin(turn),
                across = up * std::cos(turn) - right * std::sin(turn);
    return size < 0.1f ? 0 : 1 - SmoothStep(size * 0.5f, size, Radius(along, 1.4f * across));
}

// Clods and crumbs in the dust that they trail.
Argb Grit(float x, float y, uint32_t seed) {
    const float middle = Within(1.1f, x, y),
                dust = 0.3f * middle * (0.5f + FractalNoise(x * 3 + 9, y * 3 + 9, 3, seed + 8));
    const float clods = Specks(x, y, 4.6f, seed) + Specks(x, y, 9, seed + 10) * middle;
    return Grey(0.8f + 0.2f * SmoothNoise(x * 9 + 9, y * 9 + 9, seed + 9) + 0.3f * (1 - Unit(clods)),
                (clods + dust) * Rim(x, y));
}

// Drops of all sizes, in the spray that they tear into.
Argb Drops(float x, float y, uint32_t seed) {
    const float middle = Within(1.1f, x, y);
    const float spray = 0.45f * middle * SmoothStep(-0.1f, 0.5f, FractalNoise(x * 4 + 9, y * 4 + 9, 4, seed + 8));
    const float drops = Specks(x, y, 13, seed) * middle + Specks(x, y, 21, seed + 10) + Specks(x, y, 34, seed + 20);
    return Grey(1, (0.9f * drops + spray) * Rim(x, y));
}

Argb Chip(float x, float y, uint32_t seed) {
    const float edge = std::max({std::abs(x + 0.3f * y) * 1.25f, std::abs(y - 0.2f * x), (x + y) * 0.95f});
    return Grey(x > y * 0.4f ? 1 : 0.62f, (0.55f + 0.15f * SmoothNoise(x * 2 + 9, y * 2 + 9, seed) - edge) * 12);
}

Argb Leaf(float x, float y, uint32_t) { return Grey(x > 0 ? 1 : 0.7f, (0.3f - 0.55f * y * y - std::abs(x)) * 12); }

// Thrown earth or water: torn along its way.
Argb Jet(float x, float y, uint32_t seed) {
    const float fan = x / (0.42f + 0.14f * y), streaks = FractalNoise(fan * 3.2f + 20, y * 1.6f + 9, 4, seed);
    const float body = Within(0.95f, fan, y);
    return Grey(0.9f + 0.25f * streaks,
                (body * (1.15f + 1.7f * streaks) + Specks(x, y * 0.6f, 14, seed) * Unit(body * 5)) * Rim(x, y));
}

Argb Ring(float x, float y, uint32_t seed) {
    const float band = SmoothStep(0.42f, 0.76f, Radius(x, y)) * (1 - SmoothStep(0.76f, 0.88f, Radius(x, y)));
    return Grey(1, band * (0.65f + 0.7f * FractalNoise(x * 6 + 9, y * 6 + 9, 3, seed)));
}

Argb Foam(float x, float y, uint32_t seed) {
    return Grey(1, Within(0.92f, x, y) * (1.7f - 1.9f * Billows(x * 1.8f, y * 1.8f, seed)));
}

Argb Bubble(float x, float y, uint32_t) {
    const float skin = 0.15f + 0.7f * SmoothStep(0.4f, 0.68f, Radius(x, y)) + Within(0.25f, x + 0.25f, y - 0.25f);
    return Grey(1, skin * (1 - SmoothStep(0.66f, 0.76f, Radius(x, y))));
}

// The grey is a height, by whose slopes the picture behind is bent.
Argb Haze(float x, float y, uint32_t seed) {
    return Grey(0.5f + 0.6f * FractalNoise(x * 3 + 9, y * 3 + 9, 2, seed), Within(0.9f, x, y));
}

struct Recipe {
    const char* name;
    int side;
    Argb (*paint)(float x, float y, uint32_t seed);
};

// clang-format off
constexpr Recipe kPictures[] = {
    {"smoke1", 128, Smoke}, {"smoke2", 128, Smoke}, {"dust1", 128, Dust},   {"dust2", 128, Dust},
    {"fire1", 128, Fire},   {"fire2", 128, Fire},   {"flash1", 128, Flash}, {"flash2", 128, Flash},
    {"jet1", 128, Jet},     {"jet2", 128, Jet},     {"grit", 256, Grit},    {"ring", 128, Ring},
    {"foam", 128, Foam},    {"glow", 64, Glow},     {"spark", 64, Spark},   {"haze", 64, Haze},
    {"chip", 32, Chip},     {"leaf", 32, Leaf},     {"bubble", 32, Bubble}, {"drops", 256, Drops},
};
// clang-format on

struct Curve {
    const char* name;
    float (*at)(float age);  // both 0 to 1; as a size, 0.5 is the particle's own
};

// clang-format off
constexpr Curve kCurves[] = {
    {"fade",      [](float t) { return 1 - t; }},
    {"fade_fast", [](float t) { return (1 - t) * (1 - t) * (1 - t); }},
    {"fade_late", [](float t) { return 1 - SmoothStep(0.5f, 1, t); }},
    {"puff",      [](float t) { return SmoothStep(-0.02f, 0.05f, t) * (1 - t) * std::sqrt(1 - t); }},
    {"drift",     [](float t) { return SmoothStep(0, 0.14f, t) * (1 - SmoothStep(0.2f, 1, t)); }},
    {"grow",      [](float t) { return 0.12f + 0.88f * std::sqrt(t); }},
    {"swell",     [](float t) { return 0.2f + 0.8f * t; }},
    {"burst",     [](float t) { return 1 - 0.8f * std::pow(1 - t, 5.0f); }},
    {"lick",      [](float t) { return (0.25f + 0.5f * SmoothStep(0, 0.3f, t)) * (1 - 0.65f * t * t); }},
};
// clang-format on

std::string CurveRecord(const Curve& curve) {
    std::string text = std::string("[tabledef]\n{\nid = ") + curve.name + ";\n";
    for (int i = 0; i < 256; ++i) {
        text += i % 8 == 0 ? "tl" + std::to_string(i / 8 + 1) + " = " : ", ";
        text += std::to_string(std::lround(255 * Unit(curve.at(i / 255.0f)))) + (i % 8 == 7 ? ";\n" : "");
    }
    return text + "}\n";
}

}  // namespace

void PaintParticles(GameFiles& game) {
    uint32_t seed = 0;
    for (const Recipe& recipe : kPictures) {
        seed += 16;
        const auto place = [&](int pixel) { return (pixel + 0.5f) * 2 / recipe.side - 1; };
        Picture picture(recipe.side, recipe.side);
        picture.Paint([&](int x, int y) { return recipe.paint(place(x), place(y), seed); });
        game.packed[std::string("ptl_") + recipe.name + ".tga"] = EncodeTga(picture);
    }

    std::string curves;
    for (const Curve& curve : kCurves) curves += CurveRecord(curve);
    game.packed["curves.ptl"] = WithCrLf(curves);
}
