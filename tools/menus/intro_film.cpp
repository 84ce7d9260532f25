// tools/menus/intro_film.cpp
//
// The film before the first title: from the watchtower out over the island, to the very picture that the title page
// has.
#include <algorithm>
#include <cmath>

#include "tools/menus/film_writer.h"
#include "tools/menus/menus.h"
#include "tools/menus/title_picture.h"
#include "tools/screens/scene.h"
#include "tools/sounds/sample_sounds.h"

namespace {

constexpr int kWidth = 800, kHeight = 450;
constexpr float kSeconds = 9, kFadeIn = 1.6f, kArrives = 6, kTitled = 7.2f;

struct View {
    float left, top, width;  // of a wide part of the scene, in its pixels
};
constexpr View kFirstView = {90, 560, 640};
constexpr View kLastView = {0, kTitleSkippedRows, 1600};

// Four samples a pixel, which is right for the last view.
Picture Frame(const Picture& scene, const View& view, float light) {
    const float step = view.width / kWidth;
    return Picture(kWidth, kHeight).Paint([&](int x, int y) {
        Vec3 sum = {0, 0, 0};
        for (const float dy : {0.25f, 0.75f}) {
            for (const float dx : {0.25f, 0.75f}) {
                const int from_x = std::clamp<int>(view.left + (x + dx) * step, 0, scene.width - 1);
                const int from_y = std::clamp<int>(view.top + (y + dy) * step, 0, scene.height - 1);
                sum = sum + ToRgb(scene.At(from_x, from_y));
            }
        }
        return ToArgb(sum * (0.25f * light));
    });
}

Picture Blend(const Picture& from, const Picture& to, float share) {
    return Picture(from.width, from.height).Paint([&](int x, int y) {
        return ToArgb(Mix(ToRgb(from.At(x, y)), ToRgb(to.At(x, y)), share));
    });
}

}  // namespace

void BuildIntroFilm(GameFiles& game) {
    const Picture& scene = PaintScene();
    const Picture plain = Frame(scene, kLastView, 1), titled = Halved(PaintTitle());
    FilmWriter film(kWidth, kHeight, SynthesisePiece(game, "film.music", "prologue", kFilmSoundRate));
    for (int i = 0; i < kSeconds * kFilmRate; ++i) {
        const float now = i / float(kFilmRate);
        const float way = SmoothStep(0.5f, kArrives, now);
        const View view = {Mix(kFirstView.left, kLastView.left, way), Mix(kFirstView.top, kLastView.top, way),
                           Mix(kFirstView.width, kLastView.width, way)};
        film.Add(now < kArrives ? Frame(scene, view, SmoothStep(0, kFadeIn, now))
                                : Blend(plain, titled, SmoothStep(kArrives, kTitled, now)));
    }
    game.loose["prolog.bik"] = film.Finish();
}
