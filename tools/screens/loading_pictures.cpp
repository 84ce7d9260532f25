// tools/screens/loading_pictures.cpp
//
// The game writes a server's texts into the top and the bottom of the picture, by pixels of 800 x 600, so both are kept
// dark and empty. It stretches the picture to the screen, so they are composed for a wide one and then squeezed.
#include "tools/menus/title_picture.h"
#include "tools/screens/brush.h"
#include "tools/screens/font_writer.h"
#include "tools/screens/scene.h"
#include "tools/screens/screens.h"

namespace {

constexpr int kWidth = 1066, kHeight = 600, kSqueezedWidth = 800;

Picture WideScene() {
    const Picture& scene = PaintScene();
    return Picture(kWidth, kHeight).Paint([&](int x, int y) {
        return scene.At(x * 3 / 2, y * 3 / 2 + kTitleSkippedRows);
    });
}

Bytes Squeezed(const Picture& picture) {
    return EncodePcx(Picture(kSqueezedWidth, kHeight).Paint([&](int x, int y) {
        const float at = (x + 0.5f) * (kWidth - 1) / kSqueezedWidth - 0.5f;
        const int left = std::max(static_cast<int>(at), 0);
        return ToArgb(Mix(ToRgb(picture.At(left, y)), ToRgb(picture.At(left + 1, y)), std::max(at - left, 0.0f)));
    }));
}

Picture Titled(Picture picture, std::string_view title, std::string_view subtitle) {
    constexpr float kMiddle = kWidth / 2;
    const int spacing = title.size() <= 9 ? 12 : 3;
    const auto large = OpenTypeface({"Liberation Sans Narrow", true}, 84);
    Brush shadow(picture, kSceneShadow, {kMiddle + 2, 93});
    shadow.opacity = 0.45f;
    shadow.Text(*large, title, spacing);
    Brush(picture, kSceneLettering, {kMiddle, 90}).Text(*large, title, spacing);
    Brush(picture, kSceneSunrise).Line({kMiddle - 254, 185}, {kMiddle + 258, 185}, 2);
    Brush(picture, kSceneLettering, {kMiddle, 194}).Text(*OpenTypeface({"Liberation Sans", true}, 17), subtitle, 7);
    return picture;
}

}  // namespace

void BuildLoadingPictures(GameFiles& game) {
    const Picture scene = WideScene();
    game.packed["loading.pcx"] = Squeezed(Titled(scene, "IRONMERE", "GALESWORN"));
    game.packed["loadscrn.pcx"] = Squeezed(Titled(scene, "IRONMERE", "GALESWORN"));
    game.packed["mnurelod.pcx"] = Squeezed(Titled(AtDusk(scene), "IRONMERE", "RETURNING TO BASE"));

    // A mission with a picture of its own waits for a key under it.
    game.packed["m6_harbour.pcx"] = Squeezed(Titled(AtDusk(scene), "BLACK HARBOUR", "A RAID BY NIGHT"));
    game.packed["m4_oreroad.pcx"] = Squeezed(Titled(scene, "THE ORE ROAD", "A CONVOY BY DAY"));
}
