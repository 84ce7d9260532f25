// cine/events/texts.cpp
#include "cine/events/texts.h"

#include <algorithm>
#include <cstdlib>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "cine/fonts.h"
#include "cine/player.h"
#include "cine/script/writing.h"
#include "core/math/math.h"
#include "glib/images/image.h"
#include "glib/text/font.h"
#include "glib/text/text_wrap.h"
#include "session/game_text.h"

namespace {

constexpr int kTypedLines = 3;
constexpr int32_t kShortestTyping = 62;
constexpr int32_t kKeyDelay = 4, kLineDelay = 12;  // ticks
constexpr Argb kTypedColor = 0xFF808080;

constexpr int32_t kCursorBits = 0x18;  // of the tick: 24 of every 32 ticks

constexpr int32_t kSummaryFont = -2;

int32_t DelayBefore(char character) { return character == '\n' ? kLineDelay : kKeyDelay; }

std::string FirstLines(std::string text) {
    size_t end = std::string::npos;
    for (int line = 0; line < kTypedLines; ++line) {
        end = text.find('\n', line == 0 ? 0 : end + 1);
        if (end == std::string::npos) return text;
    }
    return text.substr(0, end);
}

void DrawFigure(float x, float y, const std::string& text, uint32_t alignment) {
    const FontRef font = cine_Font(kSummaryFont);
    GLib::DrawText(font.font, CinePlayer.screen.Place({x, y}), kNeutralTint, text,
                   {.scale = {font.scale_x, font.scale_y}, .flags = alignment, .z = kOverlayDepth});
}

}  // namespace

void CineTeletype::SetText(std::string_view id) {
    text_id = id;
    text_ = FirstLines(text_GetExtra("CineText", id));
    int32_t shortest = kShortestTyping;
    for (const char character : text_) shortest += character == '\r' ? 0 : DelayBefore(character);
    // A character takes a tick longer than its delay, by which the end of a long text would never be typed.
    Begin();
    int32_t typing = 0;
    for (; shown_ < text_.size(); ++typing) Update();
    Begin();
    span.duration = std::max({span.duration, shortest, typing});
}

void CineTeletype::Prepare() { cine_PrepareFont(font); }

void CineTeletype::Begin() {
    shown_ = 0;
    delay_ = kKeyDelay;
}

void CineTeletype::Update() {
    if (delay_ > 0) {
        --delay_;
    } else if (shown_ < text_.size()) {
        ++shown_;
        delay_ = shown_ < text_.size() ? DelayBefore(text_[shown_]) : kKeyDelay;
    }
}

void CineTeletype::Draw() {
    std::string typed = text_.substr(0, shown_);
    if (CinePlayer.tick & kCursorBits) typed += '_';
    const FontRef ref = cine_Font(font);
    GLib::DrawText(ref.font, CinePlayer.screen.Place(at), kTypedColor, typed,
                   {.scale = {ref.scale_x, ref.scale_y}, .z = kOverlayDepth});
}

void CineTeletype::Write(std::string& script) const {
    cine_WriteLine(script, "TTID           %s", {cine_QuoteWord(text_id)});
    cine_WriteLine(script, "TEXT_POINT     %.3d %.3d", {math_Trunc(at.x), math_Trunc(at.y)});
    cine_WriteLine(script, "FONTINDEX      %d", {font});
}

void CineTextFade::SetText(std::string_view id) {
    text_id = id;
    text_ = text_GetExtra("CineText", id);
    if (text_.empty()) text_ = id;
}

void CineTextFade::Prepare() { cine_PrepareFont(font); }

void CineTextFade::Begin() {
    opacity_ = 0;
    ticks_ = 0;
}

void CineTextFade::Update() {
    ++ticks_;
    if (ticks_ < fade_in) {
        opacity_ = static_cast<float>(ticks_) / static_cast<float>(fade_in);
    } else if (fade_out > 0 && ticks_ > span.duration - fade_out) {
        opacity_ = std::max(static_cast<float>(span.duration - (ticks_ - 1)) / static_cast<float>(fade_out), 0.0f);
    } else {
        opacity_ = 1;
    }
}

void CineTextFade::Draw() {
    const GPointF from = CinePlayer.screen.Place(at);
    const GPointF to = CinePlayer.screen.Place({at.x + size.x, at.y + size.y});
    const gfx::Rect area = {math_Trunc(from.x), math_Trunc(from.y), math_Trunc(to.x), math_Trunc(to.y)};
    const Argb alpha = static_cast<Argb>(math_Trunc(opacity_ * 255)) << 24;
    font_DrawWrappedScaled(cine_Font(font), {area, WrapAlign::kCentre, alpha | (color & 0xFFFFFF)}, text_);
}

void CineTextFade::Write(std::string& script) const {
    cine_WriteLine(script, "TTID           %s", {cine_QuoteWord(text_id)});
    cine_WriteLine(script, "TEXT_POINT     %.3d %.3d", {math_Trunc(at.x), math_Trunc(at.y)});
    cine_WriteLine(script, "TEXT_DIMENSION %.3d %.3d", {math_Trunc(size.x), math_Trunc(size.y)});
    cine_WriteLine(script, "FONTINDEX      %d", {font});
    cine_WriteLine(script, "FADEIN_TICKS   %d", {fade_in});
    cine_WriteLine(script, "FADEOUT_TICKS  %d", {fade_out});
}

void CineCounter::Begin() {
    running_ = 0;
    delay_ = kKeyDelay;
}

void CineCounter::Update() {
    if (delay_ > 0) {
        --delay_;
        return;
    }
    if (running_ == target || target == 0) return;
    const int32_t stride = std::abs(step);
    running_ = target > 0 ? std::min(running_ + stride, target) : std::max(running_ - stride, target);
    if (running_ == target) sfx_PlayUI(sfx_NamedSound("TEXT_END"));
    delay_ = kKeyDelay;
}

void CineCounter::Draw() {
    DrawFigure(label_x, y, label, 0);
    if (count >= 0) {
        const std::string of_total = total >= 0 ? "/" + std::to_string(total) : "";
        DrawFigure(value_x, y, std::to_string(count) + of_total, kTextRightAligned);
    }
    if (target != kNone || step != kNone) DrawFigure(running_x, y, std::to_string(running_), kTextRightAligned);
}
