// tools/screens/loading_pictures.cpp
//
// The game writes a server's texts into the top and the bottom of the picture, by pixels of 800 x 600, so both are kept
// dark and empty.
#include "tools/screens/brush.h"
#include "tools/screens/font_writer.h"
#include "tools/screens/scene.h"
#include "tools/screens/screens.h"

namespace {

Picture Titled(Picture picture, std::string_view title, std::string_view subtitle) {
    constexpr float kMiddle = kWideWidth / 2;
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
    const Picture scene = WideBackdrop();
    game.packed["loading.pcx"] = EncodePcx(Squeezed(Titled(scene, "IRONMERE", "GALESWORN")));
    game.packed["loadscrn.pcx"] = EncodePcx(Squeezed(Titled(scene, "IRONMERE", "GALESWORN")));
    game.packed["mnurelod.pcx"] = EncodePcx(Squeezed(Titled(AtDusk(scene), "IRONMERE", "RETURNING TO BASE")));

    // A mission with a picture of its own waits for a key under it.
    game.packed["m6_harbour.pcx"] = EncodePcx(Squeezed(Titled(AtDusk(scene), "BLACK HARBOUR", "A RAID BY NIGHT")));
    game.packed["m4_oreroad.pcx"] = EncodePcx(Squeezed(Titled(scene, "THE ORE ROAD", "A CONVOY BY DAY")));
}
