// glib/text/font.cpp
#include "glib/text/font.h"

#include <cstdio>

#include "glib/materials/material_flags.h"
#include "glib/text/glyph_walk.h"
#include "glib/textures/texture.h"

namespace {

constexpr uint32_t kPageTextureFlags = kTexNoEffect | kTexOneLevel | kTexClamp;

GObjectList<GFont> g_fonts;

}  // namespace

GResult GFont::InitFromGdi(std::string_view face, int point_size, uint32_t build_flags) {
    FreePages();
    std::optional<GFontData> data = font_Bake(face, point_size, build_flags);
    if (!data) return GERR_NO_TYPEFACE;
    Fill(std::move(*data), build_flags & kFontKeepPixels);
    return GERR_OK;
}

void GFont::Fill(GFontData data, bool with_pixels) {
    FreePages();
    metrics_ = data.metrics;
    for (const GFontPagePixels& pixels : data.pages) {
        char name[48];
        std::snprintf(name, sizeof name, "GFONT%p:%02zu", static_cast<void*>(this), pages_.size());
        const GPixels record = {pixels, GFormatIndex::Argb, kFontPageSide, kFontPageSide, kPageTextureFlags};
        pages_.push_back(GSheet::Make(name, record, kMatTintedBlended));
    }
    if (with_pixels) kept_pixels_ = std::move(data.pages);
}

void GFont::FreePages() {
    for (GSheet& page : pages_) page.Free();
    pages_.clear();
    kept_pixels_.clear();
}

void GFont::SetTabWidth(int pixels) { tab_width_ = std::max(pixels, 0); }

GSize GFont::GetCharSize(char character) const {
    const int height = math_Trunc(metrics_.LineHeight() * metrics_.scale);
    if (character == '\t' && tab_width_ != 0) return {tab_width_, height};

    const uint8_t code = character == '\t' ? ' ' : character;
    if (code < kFirstGlyph) return {};
    const float advance = (metrics_.Glyph(code).Width() + metrics_.spacing - 1) * metrics_.scale;
    return {math_Trunc(std::floor(advance + 0.5f)), height};
}

int GFont::GetScaledSpacing() const { return math_Trunc((metrics_.spacing - 1.0f) * metrics_.scale) + 1; }

GSize GFont::MeasureText(std::string_view text, GTextScale scale, const GTextStyle* style) const {
    const auto lines = std::ranges::count(text, '\n') + 1;
    return {TextWidth(metrics_, text, scale.x, StartStyle(0, 0, style)),
            math_Trunc(lines * metrics_.LineHeight() * scale.y * metrics_.scale)};
}

size_t GFont::FittingLength(std::string_view text, int width, float scale_x, const GTextStyle* style) const {
    return ::FittingLength(metrics_, text, width, scale_x, StartStyle(0, 0, style));
}

float GFont::PenBehind(std::string_view line, float scale_x, const GTextStyle* style) const {
    GTextStyle follows = StartStyle(0, 0, style);
    return WalkLine(metrics_, line, {0, 0}, 0, scale_x, follows, [](const PlacedGlyph&) {});
}

GTextStyle GFont::StartStyle(Argb color, uint32_t flags, const GTextStyle* given) const {
    GTextStyle style = given ? *given : GTextStyle{color, color, tab_width_};
    if (flags & kTextBold) style.bold = true;
    if (flags & kTextItalic) style.italic = true;
    if (flags & kTextUnderlined) style.underline = true;
    if (flags & kTextRaw) style.raw = true;
    return style;
}

GFont* GLib::CreateFont() { return g_fonts.Add(); }

GResult GLib::InitFontFromFile(GFont& font, ByteSpan file) {
    std::optional<GFontData> data = font_ParseFile(file);
    if (!data) return GERR_FAIL;
    font.Fill(std::move(*data), font.keep_pixels);
    return GERR_OK;
}

void GLib::FreeFontPages(GFont* font) {
    if (font) font->FreePages();
}

void GLib::FreeFont(GFont* font) {
    FreeFontPages(font);
    g_fonts.Free(font);
}

void GLib::SetFontTabWidth(GFont* font, int pixels) {
    if (font) font->SetTabWidth(pixels);
}

GSize GLib::GetCharSize(const GFont* font, char character) { return font ? font->GetCharSize(character) : GSize{}; }

GSize GLib::MeasureText(const GFont* font, std::string_view text, GTextScale scale) {
    return font ? font->MeasureText(text, scale) : GSize{};
}

GResult GLib::DrawText(GFont* font, GPointF at, Argb color, std::string_view text, const GTextOptions& options) {
    return font ? font->DrawText(at, color, text, options) : GERR_FAIL;
}
