// tools/screens/summary_pictures.cpp
//
// The game writes over both: by units of 1024 x 768, a won mission's figures from (192, 160) to (692, 336) and a lost
// one's texts across the middle, from 120 down; what the keys do stands at 700 and at 600.
#include <algorithm>
#include <cmath>

#include "tools/noise.h"
#include "tools/screens/brush.h"
#include "tools/screens/font_writer.h"
#include "tools/screens/scene.h"
#include "tools/screens/screens.h"

namespace {

constexpr Vec3 kNight = {7, 12, 22};
constexpr Vec3 kGold = {232, 176, 104};
constexpr Vec3 kRain = {150, 168, 190};

constexpr int kLeft = 150;  // of the figures

// Dark from the left side to beyond the figures.
void ShadeForFigures(Picture& picture) {
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            Argb& pixel = picture.At(x, y);
            const float shade =
                0.78f * SmoothStep(660, 430, static_cast<float>(x)) * SmoothStep(325, 255, static_cast<float>(y));
            pixel = ToArgb(Mix(ToRgb(pixel), kNight, shade));
        }
    }
}

Picture PaintWon(Picture scene) {
    ShadeForFigures(scene);
    const auto headline = OpenTypeface({"Liberation Sans Narrow", true}, 33);
    Brush(scene, kSceneLettering, {kLeft + 195, 62}).Text(*headline, "MISSION ACCOMPLISHED", 3);
    Brush(scene, kGold).Line({kLeft, 108}, {541, 108}, 2);
    Brush(scene, kGold).Line({kLeft, 276}, {541, 276}, 1);
    return scene;
}

// A rifle stands in the ground, with its owner's helmet on the stock.
void PaintRifleAndHelmet(Picture& picture, Spot foot, float scale) {
    Brush brush(picture, {4, 6, 9}, foot, scale);
    brush.Line({0, 4}, {0, -44}, 2);
    brush.Polygon({{-3, -40}, {3, -40}, {4, -72}, {-3, -72}});
    brush.Polygon({{3, -58}, {11, -50}, {13, -54}, {4, -66}});
    brush.Line({-3, -66}, {-8, -60}, 2);
    brush.Polygon({{-3, -70}, {4, -70}, {5, -92}, {-4, -92}});
    brush.Line({-2, -88}, {-15, -46}, 1.1f);  // the sling
    brush.Line({-15, -46}, {-2, -24}, 1.1f);
    brush.Polygon(
        {{-17, -88}, {-15, -97}, {-9, -104}, {0, -107}, {9, -104}, {15, -97}, {17, -88}, {19, -86}, {-19, -86}});
}

void PaintRain(Picture& picture) {
    Brush brush(picture, kRain);
    for (int drop = 0; drop < 900; ++drop) {
        const auto any = [drop](int salt) { return WhiteNoise(drop, salt, 77); };
        const float x = any(1) * 860 - 30, y = any(2) * 640 - 40, length = 12 + 26 * any(3);
        brush.opacity = 0.05f + 0.13f * any(3);
        brush.Line({x, y}, {x - length * 0.22f, y + length}, 1);
    }
}

Picture PaintLost(const Picture& scene) {
    Picture picture = AtDusk(scene);
    for (Argb& pixel : picture.cells) {
        const Vec3 color = ToRgb(pixel);
        const float grey = 0.3f * color.x + 0.59f * color.y + 0.11f * color.z;
        pixel = ToArgb(Mix(color, Vec3{grey * 0.9f, grey, grey * 1.15f}, 0.75f));
    }
    PaintRifleAndHelmet(picture, {612, 524}, 1.3f);
    PaintRain(picture);
    return picture;
}

}  // namespace

void BuildSummaryPictures(GameFiles& game) {
    const Picture scene = Halved(PaintScene());
    game.packed["im_epil.tga"] = EncodeTga(PaintWon(scene));
    game.packed["im_epil2.tga"] = EncodeTga(PaintLost(scene));
}
