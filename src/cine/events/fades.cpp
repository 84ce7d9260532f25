// cine/events/fades.cpp
#include "cine/events/fades.h"

#include <algorithm>
#include <array>
#include <utility>

#include "cine/cross_fade.h"
#include "cine/player.h"
#include "cine/script/writing.h"
#include "core/math/math.h"
#include "glib/images/image_import.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"

namespace {

constexpr GImageFlags kImageFlags = {.material = kMatTintedBlended | kMatNoDepth, .texture = kTexOneLevel};
constexpr Argb kMissingPicture = 0xFF303060;

float StepOver(int32_t ticks) { return ticks > 0 ? 1 / static_cast<float>(ticks) : 1; }

Argb Neutral(float opacity) { return static_cast<Argb>(math_Trunc(opacity * 255)) << 24 | (kNeutralTint & 0xFFFFFF); }

void Fade(float& opacity, CineFade fade, float step) {
    switch (fade) {
        case CineFade::kIn: opacity = std::min(opacity + step, 1.0f); break;
        case CineFade::kOut: opacity = std::max(opacity - step, 0.0f); break;
        default: opacity = 1;
    }
}

GHeld<GImage> Upload(std::span<const Argb> pixels, GSize size) {
    GImage* image = GImage::Create();
    if (!image || image->UploadPixels(pixels, size, kImageFlags) == GERR_OK) return image;
    GImage::Destroy(image);
    return nullptr;
}

GHeld<GImage> PlainImage(Argb color) {
    std::array<Argb, 16> pixels;
    pixels.fill(color);
    return Upload(pixels, {4, 4});
}

GHeld<GImage> ToImage(const PffImage& picture) {
    return Upload({picture.pixels.data(), picture.pixels.size()}, {picture.width, picture.height});
}

const char* NameOf(CineFade fade) {
    if (fade == CineFade::kIn) return "FADEIN";
    return fade == CineFade::kOut ? "FADEOUT" : "FADESTAY";
}

}  // namespace

void CineImageFade::Prepare() {
    Release();
    step_ = StepOver(span.duration - pause);
    if (source == CineFadeSource::kColor) {
        image_ = PlainImage(color);
        return;
    }
    PffImage picture;
    // Whatever its name ends with.
    const bool read = source == CineFadeSource::kImage && (ImportPCXFromPff32(picture, file) == ImportResult::kOk ||
                                                           ImportTGAFromPff32(picture, file) == ImportResult::kOk);
    image_ = read ? ToImage(picture) : PlainImage(kMissingPicture);
}

void CineImageFade::Begin() {
    pause_left_ = pause;
    opacity_ = fade == CineFade::kIn ? 0 : 1;
}

void CineImageFade::Update() {
    if (pause_left_ > 0) {
        --pause_left_;
    } else {
        Fade(opacity_, fade, step_);
    }
}

void CineImageFade::Draw() {
    if (const GImage* image = image_.Get()) image->Draw(CinePlayer.screen.view, Neutral(opacity_));
}

void CineImageFade::Release() { GImage::Destroy(std::exchange(image_, {}).Get()); }

void CineImageFade::Write(std::string& script) const {
    cine_WriteLine(script, "PAUSETICKS     %d", {pause});
    cine_WriteLine(script, "FADETYPE       %s", {NameOf(fade)});
    cine_WriteLine(script, "FADESOURCE     %s", {source == CineFadeSource::kImage ? "IMAGE" : "RGB"});
    cine_WriteLine(script, "FILENAME       \"%s\"", {file.view()});
    cine_WriteLine(script, "RGB            %d, %d, %d", {color >> 16 & 255, color >> 8 & 255, color & 255});
}

void CineLetterbox::Begin() {
    step_ = StepOver(span.duration);
    opacity_ = fade == CineFade::kIn ? 0 : 1;
}

void CineLetterbox::Update() {
    Fade(opacity_, fade, step_);
    CinePlayer.bars = {.opacity = opacity_, .fading = true};
}

void CineLetterbox::End() {
    if (fade == CineFade::kIn) CinePlayer.bars = {.opacity = opacity_, .shown = true};
    if (fade == CineFade::kOut) CinePlayer.bars = {};
}

void CineLetterbox::Write(std::string& script) const { cine_WriteLine(script, "FADETYPE       %s", {NameOf(fade)}); }

void CineEditFade::Begin() { progress_seen_ = progress; }

void CineEditFade::Update() {
    const bool halfway = progress >= 0.5f;
    CinePlayer.camera = halfway ? to_camera : from_camera;
    CinePlayer.cross_fade.other_camera = halfway ? from_camera : to_camera;
    CinePlayer.cross_fade.amount = halfway ? 1 - progress : progress;
    CinePlayer.cross_fade.on = true;
    if (halfway && progress_seen_ < 0.5f) cine_RefreshFov();
    progress_seen_ = progress;
}

void CineEditFade::Draw() {
    const GTexRT* target = CineTarget.target;
    if (!target || GLib::SelectMaterial(CineTarget.material.Get(), kMatNoDepth) != GERR_OK) return;
    target->BindTexture(0);
    GLib::SetDrawColor(Neutral(CinePlayer.cross_fade.amount));
    GLib::DrawRect(kWholeTexture, CinePlayer.screen.picture);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid));
}

void CineEditFade::End() {
    CinePlayer.camera = to_camera;
    CinePlayer.cross_fade.on = false;
}

void CineEditFade::Write(std::string& script) const {
    cine_WriteLine(script, "CINDEX_BEGIN   CAMERA%.1d", {from_camera});
    cine_WriteLine(script, "CINDEX_END     CAMERA%.1d", {to_camera});
}

void CineSubImageFade::Prepare() {
    Release();
    // Over the rest of the event, not over the fade itself, on purpose: after a short fade the picture is still faint.
    in_step_ = StepOver(span.duration - fade_in);
    out_step_ = StepOver(span.duration - fade_out);
    PffImage picture;
    if (ImportPCXFromPff32(picture, file) == ImportResult::kOk) image_ = ToImage(picture);
}

void CineSubImageFade::Begin() {
    pause_left_ = 0;
    phase_left_ = fade_in;
    fades_out_ = fade_in == 0;
    opacity_ = fades_out_ ? 1 : 0;
}

void CineSubImageFade::Update() {
    if (pause_left_ > 0) {
        --pause_left_;
        return;
    }
    if (--phase_left_ < 1) {
        if (fades_out_) {
            phase_left_ = 0;
            return;
        }
        fades_out_ = true;
        pause_left_ = pause;
        phase_left_ = fade_out;
    }
    Fade(opacity_, fades_out_ ? CineFade::kOut : CineFade::kIn, fades_out_ ? out_step_ : in_step_);
}

void CineSubImageFade::Draw() {
    if (const GImage* image = image_.Get()) image->Draw(area, Neutral(opacity_));
}

void CineSubImageFade::Release() { GImage::Destroy(std::exchange(image_, {}).Get()); }

void CineSubImageFade::Write(std::string& script) const {
    cine_WriteLine(script, "FILENAME       \"%s\"", {file.view()});
    cine_WriteLine(script, "IMAGE_RECT     %.3d %.3d %.3d %.3d", {area.left, area.top, area.right, area.bottom});
    cine_WriteLine(script, "FADEIN_TICKS   %d", {fade_in});
    cine_WriteLine(script, "FADEOUT_TICKS  %d", {fade_out});
    cine_WriteLine(script, "PAUSETICKS  %d", {pause});
}
