// glib/text/text_draw.cpp
#include "glib/text/text_draw.h"

#include <string>

#include "core/error_log.h"
#include "core/files/file.h"
#include "core/math/math.h"
#include "glib/text/font.h"

namespace {

constexpr Argb kOpaque = 0xFF000000;

float g_text_depth = kOverlayDepth;

void Draw(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags, uint32_t alignment) {
    GTextOptions options = {.scale = {ref.scale_x, ref.scale_y}, .flags = alignment, .z = kOverlayDepth};
    if (flags & kFontNoTags) options.flags |= kTextRaw;
    if (flags & kFontInDepth) {
        options.flags |= kTextDepthTest;
        options.z = g_text_depth;
    }
    GLib::DrawText(ref.font, ToFloat(at), font_HalveColor(color), text, options);
}

}  // namespace

FontRef font_Create(std::string_view file, uint32_t scale) {
    constexpr FontRef kNoFont = {nullptr, 1, 1};
    const MemBytes bytes = file_LoadTemp(file);
    if (!bytes) return kNoFont;

    GFont* font = GLib::CreateFont();
    if (GLib::InitFontFromFile(*font, bytes) != GERR_OK) {
        sys_ReportError("%s: not a font, or a damaged one", std::string(file).c_str());
        GLib::FreeFont(font);
        return kNoFont;
    }
    const float factor = static_cast<float>(scale) / kFixOne;
    return {font, factor, factor};
}

void font_Release(FontRef& ref) {
    GLib::FreeFont(ref.font);
    ref.font = nullptr;
}

void font_SetTabWidth(const FontRef& ref, int pixels) { GLib::SetFontTabWidth(ref.font, pixels); }

void font_SetTextDepth(float depth) { g_text_depth = depth; }

void font_DrawLeft(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    Draw(ref, at, color, text, flags, 0);
}
void font_DrawCentre(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    Draw(ref, at, color, text, flags, kTextCentred);
}
void font_DrawRight(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    Draw(ref, at, color, text, flags, kTextRightAligned);
}

void font_DrawLeftOpaque(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    font_DrawLeft(ref, at, color | kOpaque, text, flags);
}
void font_DrawCentreOpaque(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    font_DrawCentre(ref, at, color | kOpaque, text, flags);
}
void font_DrawRightOpaque(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    font_DrawRight(ref, at, color | kOpaque, text, flags);
}

void font_DrawLeftScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    font_DrawLeftOpaque(ref, hud_ScaleXY(at), color, text, flags);
}
void font_DrawCentreScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    font_DrawCentreOpaque(ref, hud_ScaleXY(at), color, text, flags);
}
void font_DrawRightScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags) {
    font_DrawRightOpaque(ref, hud_ScaleXY(at), color, text, flags);
}

void hud_DrawTextStyle(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align) {
    switch (align) {
        case HudAlign::kLeft: return font_DrawLeft(ref, at, color, text);
        case HudAlign::kRight: return font_DrawRight(ref, at, color, text);
        case HudAlign::kCentre: return font_DrawCentre(ref, at, color, text);
    }
}

void hud_DrawTextFont(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align) {
    hud_DrawTextStyle(ref, at, color | kOpaque, text, align);
}

void hud_DrawTextStyleScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align,
                             const ScreenRecord& screen) {
    hud_DrawTextStyle(ref, hud_ScaleXY(at, screen), color, text, align);
}

void hud_DrawTextScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align,
                        const ScreenRecord& screen) {
    hud_DrawTextFont(ref, hud_ScaleXY(at, screen), color, text, align);
}

GSize font_Measure(const FontRef& ref, std::string_view text) {
    return GLib::MeasureText(ref.font, text, {ref.scale_x, ref.scale_y});
}

int font_MeasureScaled(const FontRef& ref, std::string_view text) {
    return math_Trunc(GLib::MeasureText(ref.font, text).width * ref.scale_x);
}

int font_CharHeight(const FontRef& ref, char character) {
    return math_Trunc(GLib::GetCharSize(ref.font, character).height * ref.scale_y);
}
