// tools/island/ground_textures.cpp
//
// All of these multiply the ground by twice their colour, so grey 128 changes nothing.
#include "tools/island/island.h"
#include "tools/noise.h"

namespace {

constexpr int kSide = 256;  // pixels; the near layers cover 4 metres, the far one 64
constexpr Vec3 kNeutral = {128, 128, 128};

// Tiles, with so many features across and down the picture.
float Grain(int x, int y, int features, int octaves, uint32_t seed) {
    const float scale = static_cast<float>(features) / kSide;
    return FractalNoise(static_cast<float>(x) * scale, static_cast<float>(y) * scale, octaves, seed, features);
}

// Each layer is -1 to 1 about its mean, with little in it that is large enough to show the repetition.
float Turf(int x, int y) {
    return 0.3f * Grain(x, y, 12, 2, 1) + 0.6f * Grain(x, y, 64, 2, 2) + 0.7f * (WhiteNoise(x, y, 3) - 0.5f);
}

float Grit(int x, int y) {
    const float pebbles = SmoothStep(0.45f, 0.7f, Grain(x, y, 56, 1, 4));
    return 0.16f * Grain(x, y, 10, 3, 5) + 0.45f * (WhiteNoise(x, y, 6) - 0.5f) + 0.4f * pebbles;
}

float Cracks(int x, int y, int features, uint32_t seed) {
    return SmoothStep(0.09f, 0, std::abs(Grain(x, y, features, 4, seed)));
}

float Rock(int x, int y) {
    return 0.6f * Grain(x, y, 10, 5, 8) + 0.25f * (WhiteNoise(x, y, 9) - 0.5f) - 0.55f * Cracks(x, y, 5, 7) + 0.08f;
}

Bytes Layer(float (*layer)(int, int), Vec3 contrast) {
    return EncodeTga(
        Picture(kSide, kSide).Paint([=](int x, int y) { return ToArgb(kNeutral + contrast * layer(x, y)); }));
}

// For simpler devices: the three layers in red, green and blue, and in alpha the one that serves without shaders.
Argb AllLayers(int x, int y) {
    return ToArgb(kNeutral + Vec3{Turf(x, y), Grit(x, y), Rock(x, y)} * 44, 128 + 40 * Turf(x, y));
}

Argb FarLayers(int x, int y) {
    return ToArgb(kNeutral + Vec3{15 * Grain(x, y, 24, 3, 10), 6 * Grain(x, y, 20, 3, 11),
                                  30 * Grain(x, y, 20, 4, 12) - 34 * Cracks(x, y, 6, 13) + 12});
}

Bytes Scorch(uint32_t seed, Vec3 centre_color) {
    constexpr int kScorchSide = 64;
    return EncodeTga(Picture(kScorchSide, kScorchSide).Paint([=](int x, int y) {
        const float out = Distance(PlaceAt(x, y), {31.5f, 31.5f}) / 31;
        const float ragged = out * (1.25f + 0.4f * Grain(4 * x, 4 * y, 7, 3, seed));
        return ToArgb(Mix(kNeutral, centre_color, SmoothStep(1, 0.25f, ragged) * SmoothStep(1, 0.85f, out)));
    }));
}

}  // namespace

void PaintGroundTextures(GameFiles& game) {
    game.packed["turf.tga"] = Layer(Turf, {50, 46, 36});
    game.packed["grit.tga"] = Layer(Grit, {42, 42, 42});
    game.packed["rock.tga"] = Layer(Rock, {50, 48, 46});
    game.packed["isle1d.tga"] = EncodeTga(Picture(kSide, kSide).Paint(AllLayers));
    game.packed["isle1d2.tga"] = EncodeTga(Picture(kSide, kSide).Paint(FarLayers));

    for (const uint32_t n : {1, 2, 3})
        game.packed["trscrch" + std::to_string(n) + ".tga"] = Scorch(20 + n, {48, 40, 36});
    game.packed["qburn01.tga"] = Scorch(30, {34, 28, 30});
}
