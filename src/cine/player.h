// cine/player.h
//
// The running cinematic: its events, its clock, its cameras, and what lies over the picture. The events write here,
// the views (cine/views.h) and the overlays read it, and the editor does both.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "cine/event.h"
#include "core/types.h"
#include "glib/glib.h"
#include "glib/points.h"

inline constexpr int kCineCameras = 4;  // 0 is the game's own view
inline constexpr int32_t kCineFov = 80 * kFixOne;

using CineEventList = std::vector<std::unique_ptr<CineEvent>>;

// Where a 16:9 picture lies in the player's viewport, and the bars above and below it. On a wider screen the picture
// is higher than the viewport, and the bars lie within it.
struct CineScreen {
    gfx::Rect view = {};
    GRectF picture = {}, top_bar = {}, bottom_bar = {};

    // From the virtual screen of 1024 x 768 to pixels.
    GPointF Place(GPointF at) const;
    // By the width alone, lines would overlap on a wide screen.
    float FontScale() const {
        return static_cast<float>(std::min(view.right - view.left, (view.bottom - view.top) * 4 / 3)) / 640;
    }
};

CineScreen cine_ScreenOf(const gfx::Rect& view);

struct CineBars {
    float opacity = 0;
    bool fading = false;  // drawn with the opacity
    bool shown = false;   // drawn opaque
};

struct CineScreenFade {
    bool on = false;  // no event begins one yet
    float amount = 0;
    Argb color = 0;
};

struct CineCrossFade {
    bool on = false;
    float amount = 0;  // of the other camera's picture, over the current one's
    int32_t other_camera = 0;
    int32_t other_fov = kCineFov;
};

enum class CineEditorFlag : uint32_t {
    kShowTicks = 0x1,        // times are tick numbers
    kUseSystemEvents = 0x2,  // the usual opening and closing are added by themselves
};

enum class CineEnding { kNone, kWon, kLost };

struct CineSummary {
    bool built = false;
    int32_t start = 0;        // the tick at which it is due
    int32_t shown_ticks = 0;  // since it was built
};

struct CinePlayerState {
    CineEventList events;
    int32_t tick = 0;  // -1 before the first
    bool playing = false;
    bool views_off = false;       // the scene is not drawn; nothing in the game asks for that
    bool overlays_drawn = false;  // since the end sequence began

    CineBars bars;
    CineScreenFade screen_fade;
    CineScreen screen;

    int32_t primary_camera = 0, camera = 0;
    int32_t fov = kCineFov;
    CineCrossFade cross_fade;
    std::array<Placement, kCineCameras> views = {};
    std::array<bool, kCineCameras> updated = {};  // in this tick, by a camera event

    std::string file;
    FlagSet<CineEditorFlag> editor_flags = {};
    std::string backup_folder;

    CineEnding ending = CineEnding::kNone;
    CineSummary summary;
};

inline CinePlayerState CinePlayer;

constexpr int32_t cine_ValidCamera(int32_t camera) { return camera >= 0 && camera < kCineCameras ? camera : 0; }

void cine_Tick();

struct CineExtent {
    int32_t first_start = 0x40000000;
    int32_t last_end = 0;
};
CineExtent cine_ComputeSpan();

void cine_ComputeLetterbox();

// To the primary camera, before the first tick, without a cross-fade or bars.
void cine_ResetCameras();

// The field of view that the editor's camera events give the two cameras at the editor's clock; else kCineFov.
void cine_RefreshFov();

// What a script's first lines say, before another is read. Whether the author reads ticks is his own affair, and so is
// the folder of his backups.
void cine_ForgetHeader();

// Clears `views_off` too.
void cine_PrepareAll();

void cine_SetFileName(std::string_view name);

void cine_DrawOverlays();

// The opening and the closing that every mission may have: the loading picture fades into the first shot, bars come
// and go, and the name of the place is typed out. They replace those of before.
void cine_RenewSystemEvents();
void cine_RemoveSystemEvents();

// The picture of a mission's end, step by step once a tick (cine/ending.cpp).
void cine_Epilogue();
void cine_EpilogueFailed();
