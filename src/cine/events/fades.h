// cine/events/fades.h
//
// The events that lay pictures, colours and bars over the view, and the cross-fade between two cameras.
#pragma once

#include "cine/event.h"
#include "core/fixed_text.h"
#include "core/types.h"
#include "glib/held.h"
#include "glib/images/image.h"

// Any other number that a script may hold counts as kStay.
enum class CineFade : int32_t { kIn = 1, kOut = 2, kStay = 3 };

enum class CineFadeSource : int32_t { kImage = 0, kColor = 1 };

// A picture or a plain colour over all of the viewport.
struct CineImageFade final : CineEvent {
    FixedText<255> file = {};
    CineFade fade = CineFade::kIn;
    CineFadeSource source = CineFadeSource::kImage;
    int32_t pause = 0;  // ticks before it begins to change
    Argb color = 0;

    CineEventType GetType() const override { return CineEventType::kImageFade; }
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    void Release() override;
    const char* BlockName() const override { return "IMAGEFADE"; }
    void Write(std::string& script) const override;

private:
    GHeld<GImage> image_;
    float step_ = 0, opacity_ = 0;
    int32_t pause_left_ = 0;
};

// The bars of a wide picture. They stay after kIn and kStay.
struct CineLetterbox final : CineEvent {
    CineFade fade = CineFade::kIn;

    CineEventType GetType() const override { return CineEventType::kLetterbox; }
    void Begin() override;
    void Update() override;
    void End() override;
    const char* BlockName() const override { return "LETTERBOX"; }
    void Write(std::string& script) const override;

private:
    float step_ = 0, opacity_ = 0;
};

struct CineEditFade final : CineEvent {
    int32_t from_camera = 0, to_camera = 0;

    CineEventType GetType() const override { return CineEventType::kEditFade; }
    void Begin() override;
    void Update() override;
    void Draw() override;
    void End() override;
    const char* BlockName() const override { return "EDITFADE"; }
    void Write(std::string& script) const override;

private:
    float progress_seen_ = 0;
};

// A picture in a part of the screen, in pixels, that comes and goes.
struct CineSubImageFade final : CineEvent {
    FixedText<255> file = {};
    int32_t fade_in = 0, fade_out = 0, pause = 0;  // ticks
    gfx::Rect area = {};

    CineEventType GetType() const override { return CineEventType::kSubImageFade; }
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    void Release() override;
    const char* BlockName() const override { return "SUBIMAGEFADE"; }
    void Write(std::string& script) const override;

private:
    GHeld<GImage> image_;
    float in_step_ = 0, out_step_ = 0, opacity_ = 0;
    bool fades_out_ = false;
    int32_t pause_left_ = 0, phase_left_ = 0;
};
