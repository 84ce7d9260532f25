// glib/text/text_draw.h
//
// The game's text: a font with its scale, drawn by alignment at pixels or at places of the virtual screen
// (glib/screen.h). Colours are given at full brightness. A reference without a font draws nothing and measures 0.
// Breaking texts into lines is in glib/text/text_wrap.h.
#pragma once

#include <string_view>

#include "core/types.h"
#include "glib/device/caps.h"
#include "glib/points.h"
#include "glib/screen.h"

class GFont;

struct FontRef {
    GFont* font = nullptr;
    float scale_x = 0;
    float scale_y = 0;
};

// Loads an "FNT0" file at a 16.16 scale. When that fails the reference has no font, and a scale of 1.
FontRef font_Create(std::string_view file, uint32_t scale = kFixOne);

// Frees the font; the scales stay.
void font_Release(FontRef& ref);

void font_SetTabWidth(const FontRef& ref, int pixels);

// The flags of the draws below.
inline constexpr uint32_t kFontInDepth = 0x2;   // at the shared text depth, hidden by what is nearer
inline constexpr uint32_t kFontNoTags = 0x100;  // for what players typed

void font_SetTextDepth(float depth);  // 0.5 at first

// The colour that a font needs to show `color`.
constexpr Argb font_HalveColor(Argb color) { return (color & 0xFF000000) | (color >> 1 & 0x7F7F7F); }

// In pixels. `at` is the text's top left corner, the middle of its top, or its top right corner.
void font_DrawLeft(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);
void font_DrawCentre(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);
void font_DrawRight(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);

// The same, whatever the colour's alpha.
void font_DrawLeftOpaque(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);
void font_DrawCentreOpaque(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);
void font_DrawRightOpaque(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);

// Opaque, at a place of the virtual screen.
void font_DrawLeftScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);
void font_DrawCentreScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);
void font_DrawRightScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, uint32_t flags = 0);

// The alignment as the HUD's definition files number it. Any other number draws nothing.
enum class HudAlign : int32_t { kLeft = 0, kRight = 1, kCentre = 2 };

// In pixels: with the colour's alpha, and opaque.
void hud_DrawTextStyle(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align);
void hud_DrawTextFont(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align);

// The same two in virtual units.
void hud_DrawTextStyleScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align,
                             const ScreenRecord& screen = HudScreen);
void hud_DrawTextScaled(const FontRef& ref, GPoint at, Argb color, std::string_view text, HudAlign align,
                        const ScreenRecord& screen = HudScreen);

// In pixels, with every advance rounded as a draw rounds it.
GSize font_Measure(const FontRef& ref, std::string_view text);

// The plain width times the scale, which is what centring and right-aligning go by.
int font_MeasureScaled(const FontRef& ref, std::string_view text);

int font_CharHeight(const FontRef& ref, char character);
