// tools/models/textures.cpp
//
// Patterns are functions of (u, v), both from 0 to 1 with v downwards; those of tiled paints repeat at the edges.
#include "tools/models/textures.h"

#include <cmath>

#include "tools/models/mesh.h"
#include "tools/models/paints.h"
#include "tools/noise.h"

namespace models {
namespace {

template <class Pattern>
Picture Sampled(int size, Pattern pattern) {
    return Picture(size, size).Paint([&](int x, int y) { return pattern((x + 0.5f) / size, (y + 0.5f) / size); });
}

template <class Pattern>
Picture Opaque(int size, Pattern pattern) {
    return Sampled(size, [&](float u, float v) { return ToArgb(pattern(u, v)); });
}

float Fraction(float value) { return value - std::floor(value); }

// About -1 to 1, with so many features across the picture.
float Mottle(float u, float v, int features, uint32_t seed) {
    return FractalNoise(u * features, v * features, 3, seed, features);
}

// The same, drawn out along u.
float Grain(float u, float v, uint32_t seed) {
    return 0.6f * SmoothNoise(u * 4, v * 32, seed, 4) + 0.4f * SmoothNoise(u * 8, v * 64, seed + 1, 8);
}

// A place in a wall of blocks whose rows are set off against each other.
struct Block {
    float u, v;   // within the block
    float shade;  // 0 to 1, the block's own
    float Rim(float aspect) const { return std::min(aspect * std::min(u, 1 - u), std::min(v, 1 - v)); }
};

Block BlockAt(float u, float v, int columns, int rows, uint32_t seed) {
    const int row = static_cast<int>(Fraction(v) * rows);
    const float along = Fraction(u + 0.5f * row / columns) * columns;
    return {Fraction(along), Fraction(v * rows), WhiteNoise(static_cast<int>(along), row, seed)};
}

Picture Swatches() {
    return Sampled(64, [](float u, float v) {
        const size_t swatch =
            static_cast<int>(v * kPaletteColumns) * kPaletteColumns + static_cast<int>(u * kPaletteColumns);
        return 0xFF000000 | kPalette[swatch % std::size(kPalette)];
    });
}

Picture Camouflage(Argb ground, Argb light, Argb dark, Argb darkest) {
    return Opaque(128, [=](float u, float v) {
        Vec3 color = ToRgb(ground);
        for (uint32_t seed = 11; const Argb blot : {light, dark, darkest}) {
            const float edge = 0.12f + 0.06f * (seed - 11);
            color = Mix(color, ToRgb(blot), SmoothStep(edge, edge + 0.04f, Mottle(u, v, 6, seed++)));
        }
        return color * (1 + 0.06f * Mottle(u, v, 32, 15));
    });
}

// Faded here, run down with dirt there.
Picture Weathered(Argb paint, Argb dirt, float strength) {
    return Opaque(128, [=](float u, float v) {
        const Vec3 faded = ToRgb(paint) * (1 + strength * (0.1f * Mottle(u, v, 4, 21) + 0.04f * Grain(v, u, 22)));
        return Mix(faded, ToRgb(dirt), 0.4f * strength * SmoothStep(0.15f, 0.7f, Mottle(u, v, 8, 24)));
    });
}

// Knitted, and worn in places.
Vec3 GloveCloth(float u, float v) {
    const float row = Fraction(v * 24), stitch = Fraction(u * 24 + (row < 0.5f ? 0.5f * row : 0.5f - 0.5f * row));
    const float raised = SmoothStep(0, 0.3f, std::min(stitch, 1 - stitch)) * (0.8f + 0.2f * SmoothStep(0, 0.3f, row));
    return ToRgb(0x6A624C) * ((0.8f + 0.23f * raised) * (1 + 0.1f * Mottle(u, v, 4, 151)));
}

// Blued steel, brushed along the barrel, and bare where it is scratched.
Vec3 WornMetal(float u, float v) {
    const Vec3 blued = ToRgb(kPalette[kGunMetal.swatch]) * (1 + 0.16f * Grain(u, v, 161) + 0.2f * Mottle(u, v, 4, 162));
    return Mix(blued, ToRgb(0x8C9092), 0.4f * SmoothStep(0.5f, 0.75f, Grain(u, v, 163)));
}

Vec3 Planks(float u, float v) {
    const Block plank = BlockAt(u, v, 1, 6, 31);
    const Vec3 wood = Mix(ToRgb(0x8C7048), ToRgb(0xA88C60), plank.shade) * (1 + 0.14f * Grain(u, v, 32));
    return wood * (0.5f + 0.5f * SmoothStep(0, 0.09f, std::min(plank.v, 1 - plank.v)));
}

Vec3 Stonework(float u, float v) {
    const Block stone = BlockAt(u + 0.012f * Mottle(u, v, 8, 41), v + 0.012f * Mottle(u, v, 8, 42), 3, 6, 43);
    const Vec3 face =
        Mix(ToRgb(0x74726C), ToRgb(0x9E9888), stone.shade) * (1.05f - 0.12f * stone.v + 0.14f * Mottle(u, v, 16, 44));
    return Mix(ToRgb(0x57544E), face, SmoothStep(0.03f, 0.11f, stone.Rim(2)));
}

Vec3 RoofTiles(float u, float v) {
    const Block tile = BlockAt(u, v, 8, 8, 51);
    const Vec3 clay = Mix(ToRgb(0x8A4630), ToRgb(0xA86040), tile.shade) * (1 + 0.12f * Mottle(u, v, 8, 52));
    const float under_the_row_above = 0.5f + 0.5f * SmoothStep(0, 0.35f, tile.v);
    return clay * (under_the_row_above * (0.7f + 0.3f * SmoothStep(0, 0.12f, std::min(tile.u, 1 - tile.u))));
}

// For paints with relief: alpha says how high a place lies, and with that how much it shines. Here the picture's own
// light and dark say it.
Picture Raised(Picture picture, float lowest, float highest) {
    const auto brightness = [](Argb pixel) {
        const Vec3 color = ToRgb(pixel);
        return (color.x + 2 * color.y + color.z) / 4;
    };
    const auto [darkest, brightest] = std::ranges::minmax(picture.cells, {}, brightness);
    const float low = brightness(darkest), range = std::max(brightness(brightest) - low, 1.0f);
    for (Argb& pixel : picture.cells)
        pixel = ToArgb(ToRgb(pixel), Mix(lowest, highest, (brightness(pixel) - low) / range));
    return picture;
}

Vec3 Bark(float u, float v) {
    return Mix(ToRgb(0x382C22), ToRgb(0x6E5A44),
               SmoothStep(-0.55f, 0.45f, Grain(v, u, 61) + 0.4f * Mottle(u, v, 8, 63)));
}

Vec3 MossyRock(float u, float v) {
    const Vec3 rock =
        Mix(ToRgb(0x605E58), ToRgb(0x908C82), SmoothStep(-0.6f, 0.6f, Mottle(u, v, 4, 171) + Mottle(u, v, 24, 172)));
    return Mix(rock, ToRgb(0x4E5A34), 0.7f * SmoothStep(0.05f, 0.4f, Mottle(u, v, 6, 173)));
}

// Plants are painted stroke by stroke. Where nothing is painted the picture is clear, but has the plant's colour, so
// that filtering gives the leaves no dark rim.
class Easel {
public:
    Easel(int size, Argb ground, uint32_t seed) : picture_(size, size, ground), seed_(seed) {}

    float Random(float from, float to) { return Mix(from, to, WhiteNoise(draws_++, 0, seed_)); }

    // A pointed leaf or blade; 0 degrees is up. It wraps round the edges.
    void Leaf(Vec2 foot, float degrees, float length, float half_width, Vec3 color, float bend = 0) {
        const int size = picture_.width, steps = static_cast<int>(length * size * 2);
        Vec3 at = {foot.u, foot.v, 0};
        for (int i = 0; i <= steps; ++i) {
            const float t = float(i) / steps;
            Dab(at.x * size, at.y * size, half_width * size * (0.35f + 3.4f * t) * (1 - t),
                ToArgb(color * (0.8f + 0.35f * t)));
            at += Turned({0, -length / steps, 0}, Axis::kZ, degrees + bend * t);
        }
    }

    Picture Done() const { return picture_; }

private:
    void Dab(float x, float y, float radius, Argb color) {
        const int mask = picture_.width - 1, reach = static_cast<int>(radius) + 1;
        for (int dy = -reach; dy <= reach; ++dy) {
            for (int dx = -reach; dx <= reach; ++dx) {
                const int px = static_cast<int>(std::floor(x)) + dx, py = static_cast<int>(std::floor(y)) + dy;
                if (Length({px + 0.5f - x, py + 0.5f - y, 0}) <= radius) picture_.At(px & mask, py & mask) = color;
            }
        }
    }

    Picture picture_;
    uint32_t seed_;
    int draws_ = 0;
};

constexpr Argb kShadedLeaf = 0x2F4822, kSunlitLeaf = 0x668438;

// Later leaves lie on top, and are lighter.
Vec3 LeafColor(Easel& easel, Argb shaded, Argb sunlit, float progress) {
    return Mix(ToRgb(shaded), ToRgb(sunlit), 0.6f * progress + easel.Random(0, 0.4f));
}

Picture LeafMass() {
    constexpr int kLeaves = 900;
    Easel easel(128, 0xFF000000 | kShadedLeaf, 71);
    for (int i = 0; i < kLeaves; ++i) {
        const Vec2 foot = {easel.Random(0, 1), easel.Random(0, 1)};
        const Vec3 color = LeafColor(easel, kShadedLeaf, kSunlitLeaf, 0.6f * i / kLeaves);
        easel.Leaf(foot, easel.Random(90, 270), 0.08f, 0.02f, color);
    }
    return easel.Done();
}

// Leaves that point away from `heart` and fill the arc of `spread` degrees about it.
Picture LeafCloud(Argb shaded, Argb sunlit, Vec2 heart, Vec2 radii, float spread, uint32_t seed) {
    constexpr int kLeaves = 520;
    Easel easel(256, ToArgb(Mix(ToRgb(shaded), ToRgb(sunlit), 0.5f), 0), seed);
    for (int i = 0; i < kLeaves; ++i) {
        const float degrees = easel.Random(-spread / 2, spread / 2);
        const float lobes = 0.85f + 0.15f * std::sin(degrees / 11);
        const Vec3 way = Turned({0, -lobes * std::sqrt(easel.Random(0, 1)), 0}, Axis::kZ, degrees);
        const Vec3 color = LeafColor(easel, shaded, sunlit, float(i) / kLeaves);
        easel.Leaf({heart.u + way.x * radii.u, heart.v + way.y * radii.v}, 0.8f * degrees + easel.Random(-40, 40),
                   0.08f, 0.018f, color);
    }
    return easel.Done();
}

// Hangs from the top row, and repeats from side to side.
Picture Boughs() {
    constexpr Argb kShaded = 0x1F3624, kSunlit = 0x48683C;
    constexpr int kBoughs = 19, kTwigs = 16;
    Easel easel(256, 0x00304C2E, 81);
    for (int bough = 0; bough < kBoughs; ++bough) {
        const float u = bough * 3.0f / kBoughs + easel.Random(-0.03f, 0.03f), length = easel.Random(0.55f, 0.88f);
        for (int twig = kTwigs; twig >= 0; --twig) {
            const float along = float(twig) / kTwigs, spread = 45 * (1 - along * along);
            for (const float side : {-1.0f, 0.0f, 1.0f}) {
                const Vec3 color = LeafColor(easel, kShaded, kSunlit, along * length);
                easel.Leaf({u, 0.012f + along * length}, 180 + side * spread, easel.Random(0.07f, 0.1f), 0.011f, color);
            }
        }
    }
    return easel.Done();
}

// The terrain multiplies its own colour into its plants, so theirs stay close to a middle grey.
constexpr Argb kShadedPlant = 0x525E48, kSunlitPlant = 0x98A07C;

// The picture repeats, so roots on its lower edge would show as a line along its upper one.
constexpr float kPlantRoots = 0.9f;

// Dark at the roots and bright at the tips: that is all that sets a plant off from the ground whose colour it has. It
// grows out of that without an edge.
Picture LitFromAbove(Picture plant) {
    return plant.Paint([&](int x, int y) {
        const Argb pixel = plant.At(x, y);
        const float v = float(y) / float(plant.height), shown = 1 - SmoothStep(0.8f, kPlantRoots, v);
        return ToArgb(ToRgb(pixel) * Mix(1.3f, 0.68f, v), shown * float(pixel >> 24));
    });
}

Picture GrassTuft() {
    constexpr int kBlades = 110;
    Easel easel(256, 0x00788064, 91);
    for (int i = 0; i < kBlades; ++i) {
        const float side = easel.Random(-1, 1), length = easel.Random(0.4f, 0.85f) * (1 - 0.55f * side * side);
        const Vec3 color = LeafColor(easel, kShadedPlant, kSunlitPlant, float(i) / kBlades);
        const float lean = 5 * side + easel.Random(-5, 5);
        const float foot = kPlantRoots - easel.Random(0, 0.08f);
        easel.Leaf({0.5f + 0.38f * side, foot}, lean, length, 0.0055f, color, 2 * lean);
    }
    return LitFromAbove(easel.Done());
}

Picture WindowPane() {
    Picture pane = Weathered(0x9CC0CC, 0xD8E4E4, 0.5f);
    for (Argb& pixel : pane.cells) pixel = (pixel & 0xFFFFFF) | 0x50000000;
    return pane;
}

// What one blade of a fast rotor leaves in the air, from the hub at the bottom to its marked tip.
Argb FastBlade(float u, float v) {
    const float ghost = std::exp(-80 * (u - 0.5f) * (u - 0.5f));
    const Vec3 color = Mix(ToRgb(0x24282A), ToRgb(0xD9A436), v < 0.07f ? 0.6f : 0);
    return ToArgb(color, (42 + 50 * ghost) * SmoothStep(0, 0.02f, v));
}

// Sky pictures are added to the sky, so black is clear. The pattern is given the offset from the middle, -1 to 1.
template <class Pattern>
Picture Glow(int size, Pattern pattern) {
    return Opaque(size, [&](float u, float v) {
        const Vec3 offset = {2 * u - 1, 2 * v - 1, 0};
        return pattern(offset, Length(offset)) * SmoothStep(0.98f, 0.6f, Length(offset));
    });
}

// Poured between boards, which left their seams and the holes of their ties.
Vec3 Concrete(float u, float v) {
    const Block slab = BlockAt(u, v, 2, 4, 131);
    const float seam = SmoothStep(0, 0.025f, slab.Rim(2));
    const float tie = SmoothStep(0.02f, 0.035f, std::hypot(2 * (std::abs(slab.u - 0.5f) - 0.3f), slab.v - 0.5f));
    const float stains = 0.07f * Mottle(u, v, 4, 132) + 0.04f * Mottle(u, v, 48, 133) + 0.04f * Grain(v, u, 134);
    return ToRgb(0xA2A098) * ((0.96f + 0.06f * slab.shade + stains) * (0.82f + 0.18f * seam) * (0.7f + 0.3f * tie));
}

Vec3 SunDisc(Vec3, float r) {
    return ToRgb(0xFFFAE8) * SmoothStep(0.25f, 0.2f, r) + ToRgb(0xFFD890) * (0.9f * std::exp(-4.5f * r));
}

Vec3 MoonDisc(Vec3 at, float r) {
    const float seas = SmoothStep(-0.25f, 0.55f, FractalNoise(3 * at.x + 7, 3 * at.y + 3, 4, 101));
    const Vec3 face = Mix(ToRgb(0xE0E2DC), ToRgb(0xA2A29E), seas) * (1 - 0.7f * r * r);
    return Mix(ToRgb(0x8090B0) * (0.9f * std::exp(-3 * r)), face, SmoothStep(0.5f, 0.475f, r));
}

Vec3 Glare(Vec3 at, float r) {
    const Vec3 way = Unit(at) * 5;
    const float rays = 1 + 0.45f * SmoothNoise(way.x, way.y, 111) * SmoothStep(0.05f, 0.3f, r);
    return ToRgb(0xFFE8C0) * (std::exp(-3.5f * r) * rays);
}

Vec3 StarPoint(Vec3, float r) { return ToRgb(0xF0F4FF) * std::exp(-7 * r * r); }

// Lies under soldiers and vehicles that are too many to throw a shadow of their own.
Picture ShadePatch() {
    return Sampled(64, [](float u, float v) {
        return ToArgb({}, 150 * (1 - SmoothStep(0.25f, 0.95f, 2 * std::hypot(u - 0.5f, v - 0.5f))));
    });
}

}  // namespace

std::vector<Texture> PaintTextures() {
    return {
        {kPaletteTexture, Swatches()},
        {kWoodlandCloth.texture, Camouflage(0x666C48, 0x8C8460, 0x44523A, 0x40362A)},
        {kSlateCloth.texture, Camouflage(0x6A7078, 0x92969A, 0x4A525C, 0x30343A)},
        {kArmyPaint.texture, Weathered(0x5C6644, 0x7C7254, 1)},
        {kBurntPaint.texture, Weathered(0x2E2A28, 0x74482C, 2)},
        {kSlatePaint.texture, Weathered(0x5A626C, 0x4A443C, 1.4f)},
        {kNavyPaint.texture, Weathered(0x7A868C, 0x6A6A62, 0.8f)},
        {kWornMetal.texture, Opaque(128, WornMetal)},
        {kGloveCloth.texture, Opaque(128, GloveCloth)},
        {kRedPaint.texture, Weathered(0x9A3324, 0x50301E, 1.6f)},
        {kCanvas.texture, Weathered(0x8A8260, 0x6C6448, 1.2f)},
        {kPlaster.texture, Weathered(0xD8D0BC, 0xB0A488, 0.7f)},
        {kPlanks.texture, Raised(Opaque(128, Planks), 20, 130)},
        {kStonework.texture, Raised(Opaque(128, Stonework), 20, 140)},
        {kConcrete.texture, Opaque(256, Concrete)},
        {kRoofTiles.texture, Raised(Opaque(128, RoofTiles), 20, 140)},
        {kMossyRock.texture, Opaque(128, MossyRock)},
        {kBark.texture, Opaque(128, Bark)},
        {kWindowPane.texture, WindowPane()},
        {kFastBlades.texture, Sampled(64, FastBlade)},
        {kLeafMass.texture, LeafMass()},
        {kLeafSpray.texture, LeafCloud(kShadedLeaf, kSunlitLeaf, {0.5f, 0.5f}, {0.4f, 0.4f}, 360, 72)},
        {kPineBoughs.texture, Boughs()},
        {kGrassBlades.texture, GrassTuft()},
        {kBushLeaves.texture,
         LitFromAbove(LeafCloud(kShadedPlant, kSunlitPlant, {0.5f, 0.86f}, {0.41f, 0.76f}, 170, 73))},
        {kSunDisc.texture, Glow(128, SunDisc)},
        {kMoonDisc.texture, Glow(128, MoonDisc)},
        {kGlare.texture, Glow(128, Glare)},
        {kStarPoint.texture, Glow(32, StarPoint)},
        {"shade.tga", ShadePatch()},
    };
}

}  // namespace models
