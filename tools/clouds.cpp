// tools/clouds.cpp
//
// The sky multiplies two pictures that drift at different speeds. The first repeats every 320 m, the second every
// 683 m, so the second carries the clouds' shapes and the first only frays them.
#include "tools/clouds.h"

#include "tools/noise.h"
#include "tools/picture.h"

namespace {

constexpr int kSide = 512;

// `shape` turns noise of about -1 to 1 into a share of white.
Bytes CloudPicture(int features, uint32_t seed, float (*shape)(float), const Palette& palette) {
    const float scale = static_cast<float>(features) / kSide;
    IndexedPicture picture(kSide, kSide);
    picture.Paint([=](int x, int y) {
        const float noise =
            FractalNoise(static_cast<float>(x) * scale, static_cast<float>(y) * scale, 5, seed, features);
        return static_cast<uint8_t>(255 * std::clamp(shape(noise), 0.0f, 1.0f));
    });
    return EncodePcx(picture, palette);
}

// The plain sky has no gradient behind its clouds, so the blue is in the pictures.
Palette BlueToWhite() {
    Palette palette;
    for (size_t i = 0; i < palette.size(); ++i)
        palette[i] = ToArgb(Mix(Vec3{112, 142, 178}, Vec3{182, 182, 184}, static_cast<float>(i) / 255));
    return palette;
}

float Heaps(float noise) { return 0.9f * SmoothStep(-0.22f, 0.62f, noise); }

float Fraying(float noise) { return 0.52f + 0.3f * noise; }

}  // namespace

void PaintClouds(GameFiles& game) {
    game.packed["cld_fray.pcx"] = CloudPicture(7, 1, Fraying, GreyPalette());
    game.packed["cld_heaps.pcx"] = CloudPicture(4, 2, Heaps, GreyPalette());
    game.packed["cld_day1.pcx"] = CloudPicture(7, 1, Fraying, BlueToWhite());
    game.packed["cld_day1b.pcx"] = CloudPicture(4, 2, Heaps, BlueToWhite());
}
