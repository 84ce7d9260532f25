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

constexpr int kLeft = 200, kRight = 722;  // of the figures

// Dark from the left side to beyond the figures.
void ShadeForFigures(Picture& picture) {
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            Argb& pixel = picture.At(x, y);
            const float shade =
                0.78f * SmoothStep(790, 600, static_cast<float>(x)) * SmoothStep(325, 255, static_cast<float>(y));
            pixel = ToArgb(Mix(ToRgb(pixel), kNight, shade));
        }
    }
}

Picture PaintWon(Picture scene) {
    ShadeForFigures(scene);
    const auto headline = OpenTypeface({"Liberation Sans Narrow", true}, 40);
    Brush(scene, kSceneLettering, {(kLeft + kRight) / 2, 57}).Text(*headline, "MISSION ACCOMPLISHED", 5);
    Brush(scene, kGold).Line({kLeft, 108}, {kRight, 108}, 2);
    Brush(scene, kGold).Line({kLeft, 276}, {kRight, 276}, 1);
    return scene;
}

// A rifle stands in the ground between its owner's boots, with his helmet on the butt.
void PaintRifleAndHelmet(Picture& picture, Spot foot, float scale) {
    Brush brush(picture, {4, 6, 9}, foot, scale);
    for (const float x : {-9.0f, 7.0f}) {
        brush.Polygon({{x - 2, 4}, {x - 2, -17}, {x + 3, -17}, {x + 3, -9}, {x + 8, -6}, {x + 8, 4}});
    }
    brush.Line({0, 4}, {0, -40}, 1.4f);
    brush.Polygon({{0, -33}, {0, -38}, {-5, -36}});  // the front sight
    brush.Polygon({{-2.5f, -38}, {2.5f, -38}, {3, -60}, {-3, -60}});
    brush.Polygon({{-3, -60}, {4, -60}, {4, -82}, {-3, -82}});
    brush.Polygon({{3, -61}, {16, -55}, {18, -61}, {3, -69}});  // the magazine
    brush.Polygon({{3, -75}, {12, -80}, {13, -84}, {3, -81}});  // the grip
    brush.Polygon({{-3, -62}, {-6, -65}, {-6, -76}, {-3, -80}});
    brush.Polygon({{-2, -82}, {3, -82}, {7, -106}, {-3, -106}});
    brush.Line({-9, -97}, {-6, -86}, 0.8f);  // the chin strap
    brush.Line({-6, -86}, {2, -93}, 0.8f);
    brush.Polygon(
        {{-11, -96}, {-10, -105}, {-6, -112}, {1, -115}, {9, -112}, {14, -100}, {16, -95}, {2, -98}, {-12, -94}});
}

void PaintRain(Picture& picture) {
    Brush brush(picture, kRain);
    for (int drop = 0; drop < 900; ++drop) {
        const auto any = [drop](int salt) { return WhiteNoise(drop, salt, 77); };
        const float x = any(1) * 1126 - 30, y = any(2) * 640 - 40, length = 12 + 26 * any(3);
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
    PaintRifleAndHelmet(picture, {816, 544}, 1.7f);
    PaintRain(picture);
    return picture;
}

}  // namespace

void BuildSummaryPictures(GameFiles& game) {
    const Picture scene = WideBackdrop();
    game.packed["im_epil.tga"] = EncodeTga(Squeezed(PaintWon(scene)));
    game.packed["im_epil2.tga"] = EncodeTga(Squeezed(PaintLost(scene)));
}
