// browser/caches/fonts.cpp
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "browser/caches.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "glib/text/text_draw.h"

namespace {

struct CachedFont {
    std::string name;
    FontRef ref;
    uint32_t sweep;  // its pages are gone when the library has swept since
};

std::vector<CachedFont> g_fonts;

bool Build(CachedFont& font) {
    font_Release(font.ref);
    font.ref = font_Create(sys_ChangeExt(FileExt("fnt"), font.name));
    font.sweep = GLib::SweepCount;
    return font.ref.font != nullptr;
}

// Null when there is none.
GFont* Ready(int index) {
    if (index < 1 || index > std::ssize(g_fonts)) return nullptr;
    CachedFont& font = g_fonts[index - 1];
    if (!font.ref.font || font.sweep != GLib::SweepCount) Build(font);
    return font.ref.font;
}

GTextStyle StyleOf(uint32_t flags) { return {.raw = (flags & kFontcRaw) != 0}; }

GSize PageSize(const GFont& font, std::string_view text, uint32_t flags) {
    const GTextStyle style = StyleOf(flags);
    return font.MeasureText(text, {}, &style);
}

// How much of a text lies left of the place that it is aligned to.
float ShareBefore(FontAlign align) {
    return align == FontAlign::kCentre ? 0.5f : align == FontAlign::kRight ? 1.0f : 0.0f;
}

// A place in whole pixels, or the first letter would be blurred.
GPointF ToPixels(GPoint at, PageScale scale) { return {std::trunc(at.x * scale.x), std::trunc(at.y * scale.y)}; }

Argb DrawnColor(Argb color, uint32_t flags) {
    return font_HalveColor(flags & kFontcOwnAlpha ? color : color | 0xFF000000);
}

void DrawAt(GFont& font, std::string_view text, GPointF pixel, Argb color, PageScale scale, uint32_t flags) {
    font.DrawText(pixel, DrawnColor(color, flags), text, {.scale = scale, .flags = flags & kFontcRaw});
}

float PixelWidth(const GFont& font, std::string_view text, PageScale scale, uint32_t flags) {
    const GTextStyle style = StyleOf(flags);
    return font.MeasureText(text, scale, &style).width;
}

// How far from a line's beginning the character at that place is drawn.
float PixelsBefore(const GFont& font, std::string_view line, size_t place, PageScale scale, uint32_t flags) {
    const GTextStyle style = StyleOf(flags);
    return font.PenBehind(line.substr(0, place), scale.x, &style);
}

// An underscore as wide as the character above it, or its own width behind the text's end.
void DrawMark(GFont& font, std::string_view text, GPointF pixel, Argb color, PageScale scale, const FontLine& line) {
    const size_t place = std::min<size_t>(line.mark, text.size());
    const float own_width = std::max(font.GetCharSize('_').width, 1);
    const float width = place < text.size() ? font.GetCharSize(text[place]).width : own_width;
    pixel.x += PixelsBefore(font, text, place, scale, line.flags);
    DrawAt(font, "_", pixel, color, {scale.x * width / own_width, scale.y}, line.flags);
}

enum class LineEnd { kBox, kFeed, kText };

struct Wrapped {
    std::string_view line;
    size_t next;  // where the text goes on
    LineEnd end;
};

constexpr int kEndless = 65536;

// A character takes a pixel more than it is wide: pages lay their texts out by that, on purpose. A tag takes nothing.
size_t FittingLength(const GFont& font, std::string_view line, float room, float scale_x, uint32_t flags) {
    float width = 0;
    for (size_t at = 0; at < line.size();) {
        const size_t tag_length = flags & kFontcRaw ? 0 : font_TagLength(line.substr(at));
        if (tag_length == 0) width += font.GetCharSize(line[at]).width * scale_x + 1;
        if (width > room) return at;
        at += std::max<size_t>(tag_length, 1);
    }
    return line.size();
}

// At least one character, however narrow the box is.
Wrapped TakeWrapped(const GFont& font, std::string_view text, int box_width, float scale_x, uint32_t flags) {
    const std::string_view paragraph = text.substr(0, text.find('\n'));
    const float room = (box_width > 0 ? box_width : kEndless) * scale_x;
    const size_t fitting = FittingLength(font, paragraph, room, scale_x, flags);
    if (fitting < paragraph.size()) {
        const size_t blank = font_LastBlank(paragraph, fitting, flags & kFontcRaw);
        if (blank != std::string_view::npos) return {paragraph.substr(0, blank), blank + 1, LineEnd::kBox};
        const size_t cut = std::max<size_t>(fitting, 1);
        if (cut < paragraph.size()) return {paragraph.substr(0, cut), cut, LineEnd::kBox};
    }
    if (paragraph.size() < text.size()) return {paragraph, paragraph.size() + 1, LineEnd::kFeed};
    return {text, text.size(), LineEnd::kText};
}

size_t NextParagraph(std::string_view text, size_t from) {
    const size_t feed = text.find('\n', from);
    return feed == std::string_view::npos ? text.size() : feed + 1;
}

// The style goes on from line to line.
void DrawBoxLine(GFont& font, const Wrapped& wrapped, GPoint at, PageScale scale, const FontBox& box, GTextStyle& style,
                 int64_t caret) {
    GPointF pixel = ToPixels(at, scale);
    pixel.x -= std::trunc(PixelWidth(font, wrapped.line, scale, box.flags) * ShareBefore(box.align));
    font.DrawText(pixel, style.color, wrapped.line, {.scale = scale, .style = &style});

    // Where a word was cut, the place behind its first part is the beginning of the next line.
    const int64_t places = wrapped.line.size() + (wrapped.end == LineEnd::kText || wrapped.next > wrapped.line.size());
    if (caret < 0 || caret >= places) return;
    pixel.x += PixelsBefore(font, wrapped.line, caret, scale, box.flags);
    pixel.x -= std::trunc(PixelWidth(font, "|", scale, 0) / 2);
    font.DrawText(pixel, style.default_color, "|", {.scale = scale});
}

}  // namespace

int fontc_Find(std::string_view name) {
    const auto same_name = [&](const CachedFont& font) { return str_EqualNoCase(font.name, name); };
    if (const auto found = std::ranges::find_if(g_fonts, same_name); found != g_fonts.end())
        return static_cast<int>(found - g_fonts.begin()) + 1;

    CachedFont font = {std::string(name)};
    if (!Build(font)) return 0;
    g_fonts.push_back(std::move(font));
    return static_cast<int>(g_fonts.size());
}

GSize fontc_Measure(int font, std::string_view text, PageScale scale, uint32_t flags) {
    const GFont* ready = Ready(font);
    const GTextStyle style = StyleOf(flags);
    return ready ? ready->MeasureText(text, scale, &style) : GSize{};
}

GSize fontc_CharSize(int font, char character) { return GLib::GetCharSize(Ready(font), character); }

FontCut fontc_Cut(int font, std::string_view text, int width, uint32_t flags) {
    const GTextStyle style = StyleOf(flags);
    if (const GFont* ready = Ready(font)) text = text.substr(0, ready->FittingLength(text, width, 1, &style));
    return {text, fontc_Measure(font, text, {}, flags)};
}

void fontc_Draw(int font, std::string_view text, GPoint at, Argb color, PageScale scale, uint32_t flags) {
    if (GFont* ready = Ready(font)) DrawAt(*ready, text, ToPixels(at, scale), color, scale, flags);
}

GPoint fontc_DrawLine(int font, std::string_view text, Argb color, PageScale scale, const FontLine& line) {
    GFont* ready = Ready(font);
    if (!ready) return line.at;
    const int shift = math_Trunc(PageSize(*ready, text, line.flags).width * ShareBefore(line.align));
    const GPoint at = {line.at.x - shift, line.at.y};
    const GPointF pixel = ToPixels(at, scale);
    DrawAt(*ready, text, pixel, color, scale, line.flags);
    if (line.mark >= 0) DrawMark(*ready, text, pixel, color, scale, line);
    return at;
}

void fontc_DrawWrapped(int font, std::string_view text, Argb color, PageScale scale, const FontBox& box) {
    GFont* ready = Ready(font);
    if (!ready) return;
    const int line_height = PageSize(*ready, "", 0).height;
    const int bottom = box.at.y + (box.size.height > 0 ? box.size.height : kEndless);
    GPoint at = box.at;
    GTextStyle style = StyleOf(box.flags);
    style.color = style.default_color = DrawnColor(color, box.flags);
    size_t start = 0;
    LineEnd end = LineEnd::kFeed;
    for (int number = 0; end != LineEnd::kText; ++number) {
        const Wrapped wrapped = TakeWrapped(*ready, text.substr(start), box.size.width, scale.x, box.flags);
        if (number >= box.first_line) {
            DrawBoxLine(*ready, wrapped, at, scale, box, style, box.caret - static_cast<int64_t>(start));
            at.y += line_height;
            if (box.flags & kFontcStopAtBottom && at.y + line_height > bottom) return;
        } else if (!style.raw) {
            font_FollowTags(wrapped.line, style);
        }
        start += wrapped.next;
        end = wrapped.end;
        if (end == LineEnd::kBox && box.flags & kFontcLinePerParagraph) start = NextParagraph(text, start);
    }
}

FontLineCount fontc_CountLines(int font, std::string_view text, GSize box, PageScale scale, uint32_t flags) {
    FontLineCount count;
    const GFont* ready = Ready(font);
    if (!ready) return count;
    const int line_height = PageSize(*ready, "", 0).height;
    while (!text.empty()) {
        text.remove_prefix(TakeWrapped(*ready, text, box.width, scale.x, flags).next);
        ++count.total;
        // One line more than there is, on purpose.
        if (box.height <= 0 || (count.total + 1) * line_height <= box.height) ++count.visible;
    }
    return count;
}

void fontc_Release() {
    for (CachedFont& font : g_fonts) font_Release(font.ref);
}

void fontc_Clear() {
    fontc_Release();
    g_fonts.clear();
}
