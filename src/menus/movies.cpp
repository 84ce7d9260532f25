// menus/movies.cpp
#include "menus/movies.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>

#include "core/files/expansion.h"
#include "core/sys.h"
#include "glib/glib.h"
#include "glib/held.h"
#include "glib/materials/material_flags.h"
#include "glib/screen.h"
#include "glib/textures/texture.h"
#include "menus/menu.h"
#include "platform/files.h"
#include "platform/movie.h"
#include "platform/time.h"
#include "session/input/keyboard.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

constexpr int kMostMovies = 4;
constexpr float kClearDepth = 0.99997f;
constexpr uint32_t kFrameMaterial = kMatColorTexture | kMatNoDepth;

class ShownMovie {
public:
    ShownMovie(std::unique_ptr<PlMovie> film, const GRectF& area, int number) : film_(std::move(film)), area_(area) {
        const PlSize size = film_->Size();
        sheet_ = GSheet::Make("movie" + std::to_string(number),
                              {film_->Pixels(), GFormatIndex::Argb, size.width, size.height, kTexOneLevel | kTexClamp},
                              kFrameMaterial);
    }
    ShownMovie(ShownMovie&&) = default;
    ShownMovie& operator=(ShownMovie&&) = default;
    void Free() { sheet_.Free(); }

    // Takes the next frame when its time has come. False at the end.
    bool Turn() {
        const PlMovie::Step step = film_->Turn();
        if (step == PlMovie::kNewFrame && sheet_.texture.Get())
            GLib::SetTextureBits(sheet_.texture.Get(), film_->Pixels());
        return step != PlMovie::kEnded;
    }
    void Rewind() { film_->Rewind(); }

    void Draw() const {
        if (sheet_.Select()) GLib::DrawRect(kWholeTexture, area_);
    }

    bool visible = true;

private:
    std::unique_ptr<PlMovie> film_;
    GRectF area_;
    GSheet sheet_;
};

// A movie keeps its place until it is closed, so that its number stays good.
std::array<std::optional<ShownMovie>, kMostMovies> g_movies;

struct BackgroundMovies {
    int main = kNoMovie, header = kNoMovie, footer = kNoMovie;
};
BackgroundMovies g_background;

GRectF ToFloats(const gfx::Rect& rect) {
    return {float(rect.left), float(rect.top), float(rect.right), float(rect.bottom)};
}

// As large as the screen allows without changing the picture's shape.
GRectF FittedArea(PlSize film) {
    const float width = HudScreen.width, height = HudScreen.height;
    const float scale = std::min(width / film.width, height / film.height);
    const float left = (width - film.width * scale) / 2, top = (height - film.height * scale) / 2;
    return {left, top, width - left, height - top};
}

std::string OfExpansion(const std::string& file) {
    const std::string own = "expansion\\" + sys_ExpansionFolder + '\\' + file;
    return !sys_ExpansionFolder.empty() && pl_FileInfo(own) ? own : file;
}

void DrawFrame(const ShownMovie& movie) {
    if (GLib::CheckDevice() != GERR_OK || GLib::BeginScene() != GERR_OK) return;
    GLib::SetClearColor(0);
    GLib::SetClearDepth(kClearDepth);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    movie.Draw();
    GLib::EndScene();
    GLib::Present();
}

bool PlayerSkips() {
    while (const std::optional<KeyEvent> event = key_GetEvent()) {
        if (event->key == kKeyEscape || event->key == ' ') return true;
    }
    return false;
}

}  // namespace

int movie_Open(std::string_view file, const gfx::Rect& pixels) {
    for (int place = 0; place < kMostMovies; ++place) {
        if (g_movies[place]) continue;
        std::unique_ptr<PlMovie> film = PlMovie::Open(file);
        if (!film) return kNoMovie;
        g_movies[place].emplace(std::move(film), ToFloats(pixels), place);
        return place;
    }
    return kNoMovie;
}

void movie_Close(int movie) {
    if (movie < 0 || movie >= kMostMovies || !g_movies[movie]) return;
    g_movies[movie]->Free();
    g_movies[movie].reset();
}

void movie_SetVisible(int movie, bool visible) {
    if (movie >= 0 && movie < kMostMovies && g_movies[movie]) g_movies[movie]->visible = visible;
}

void movie_DrawAll() {
    for (std::optional<ShownMovie>& movie : g_movies) {
        if (!movie) continue;
        if (!movie->Turn()) movie->Rewind();
        if (movie->visible) movie->Draw();
    }
}

void movie_PlayFile(std::string_view file) {
    const bool has_place = std::ranges::any_of(g_movies, [](const auto& movie) { return !movie; });
    if (GameCfg.no_anim == 1 || GLib::GetDevice() == nullptr || !has_place) return;
    std::unique_ptr<PlMovie> film = PlMovie::Open(file);
    if (!film) film = PlMovie::Open(sys_GameFolder() + "\\IMData\\" + std::string(file));
    if (!film) return;

    const GRectF area = FittedArea(film->Size());
    ShownMovie movie(std::move(film), area, kMostMovies);
    key_ClearEvents();
    while (!sys_QuitFlag && movie.Turn() && !PlayerSkips()) {
        DrawFrame(movie);
        sys_PumpMessages();
        pl_Sleep(1);
    }
    movie.Free();
    key_ClearEvents();
}

void menu_PlayIntro() {
    if (Menu.skip_intro || sys_StartSwitches.serve_only) return;
    for (const char* file : {"prolog.bik", "intro.bik"}) movie_PlayFile(OfExpansion(file));
    for (PlayerProfile& profile : Profiles) profile.intro = 0;
    profile_Save();
}

void menu_OpenBackgroundMovies() {
    const auto open = [](const char* file, float top, float bottom) {
        const auto pixels = [](float units) { return static_cast<int>(units / 600 * HudScreen.height); };
        return movie_Open(OfExpansion(file), {0, pixels(top), HudScreen.width, pixels(bottom)});
    };
    g_background = {open("main.bik", 75, 525), open("header.bik", 0, 75), open("footer.bik", 525, 600)};
}

void menu_CloseBackgroundMovies() {
    for (const int movie : {g_background.main, g_background.header, g_background.footer}) movie_Close(movie);
    g_background = {};
}

void menu_ShowBackgroundMovies(bool main, bool header_and_footer) {
    movie_SetVisible(g_background.main, main);
    movie_SetVisible(g_background.header, header_and_footer);
    movie_SetVisible(g_background.footer, header_and_footer);
}
