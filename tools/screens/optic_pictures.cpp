// tools/screens/optic_pictures.cpp
//
// The two frames are stretched over the screen; their shapes are round on one that is half as wide again as high,
// between the usual ones.
#include <cmath>

#include "tools/screens/brush.h"
#include "tools/screens/screens.h"

namespace {

constexpr float kScreenShape = 1.5f;
constexpr int kGainSteps = 5;

// Black but for two overlapping circles. Lengths are shares of the screen's height.
Picture Eyepieces(float apart, float radius, float blur) {
    constexpr int kSize = 512;
    return Picture(kSize, kSize).Paint([=](int x, int y) {
        const float across = std::abs((x + 0.5f) / kSize - 0.5f) * kScreenShape, down = (y + 0.5f) / kSize - 0.5f;
        const float out = std::hypot(across - apart / 2, down);
        const float shade = 0.3f * SmoothStep(0.6f * radius, radius, out) * SmoothStep(0, apart / 2, across);
        return ToArgb({}, 255 * Mix(shade, 1.0f, SmoothStep(radius - blur, radius, out)));
    });
}

// A cross with a gap in its middle and a scale along its arms.
Picture RangingCross() {
    constexpr int kSize = 256;
    Picture marks(kSize, kSize, 0xFF000000);
    Brush brush(marks, {255, 255, 255}, {kSize / 2.0f, kSize / 2.0f});
    for (const Spot arm : {Spot{1, 0}, {0, 1}, {-1, 0}, {0, -1}}) {
        const auto at = [arm](float along, float aside) {
            return Spot{arm.x * along + arm.y * aside, arm.y * along + arm.x * aside};
        };
        brush.Line(at(6, 0), at(122, 0), 2);
        for (int mark = 1; mark <= 6; ++mark) {
            const float reach = mark % 2 ? 4 : 8;
            brush.Line(at(20.0f * mark, -reach), at(20.0f * mark, reach), 2);
        }
    }
    for (Argb& pixel : marks.cells) pixel = ToArgb({}, 0.85f * ToRgb(pixel).y);
    return marks;
}

// A square frame for each step, with one more of its rising bars lit. It is added to the picture.
Picture GainScale() {
    constexpr int kSize = 32;
    return Picture(kSize, kSize * kGainSteps).Paint([](int x, int y) -> Argb {
        const int bar = (x - 1) / 6, above_foot = kSize - 3 - y % kSize;
        const bool on_bar =
            x >= 1 && bar < kGainSteps && (x - 1) % 6 < 4 && above_foot >= 0 && above_foot < 6 + 5 * bar;
        return !on_bar ? 0xFF000000 : bar <= y / kSize ? 0xFF50E050 : 0xFF103010;
    });
}

}  // namespace

void BuildOpticPictures(GameFiles& game) {
    game.packed["Binoculr.tga"] = EncodeTga(Eyepieces(0.54f, 0.45f, 0.03f));
    game.packed["BinoCH.tga"] = EncodeTga(RangingCross());
    game.packed["NVG.tga"] = EncodeTga(Eyepieces(0.3f, 0.6f, 0.1f));
    game.packed["NVGScale.tga"] = EncodeTga(GainScale());
}
