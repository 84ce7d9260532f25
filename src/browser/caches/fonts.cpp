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

void DrawAt(GFont& font, std::string_view text, GPointF pixel, Argb color, PageScale scale, uint32_t flags) {
    if (!(flags & kFontcOwnAlpha)) color |= 0xFF000000;
    font.DrawText(pixel, font_HalveColor(color), text, {.scale = scale, .flags = flags & kFontcRaw});
}

float PixelWidth(const GFont& font, std::string_view text, PageScale scale, uint32_t flags) {
    const GTextStyle style = StyleOf(flags);
    return font.MeasureText(text, scale, &style).width;
}

// An underscore as wide as the character above it, or its own width behind the text's end.
void DrawMark(GFont& font, std::string_view text, GPointF pixel, Argb color, PageScale scale, const FontLine& line) {
    const size_t place = std::min<size_t>(line.mark, text.size());
    const float own_width = std::max(font.GetCharSize('_').width, 1);
    const float width = place < text.size() ? font.GetCharSize(text[place]).width : own_width;
    pixel.x += PixelWidth(font, text.substr(0, place), scale, line.flags);
    DrawAt(font, "_", pixel, color, {scale.x * width / own_width, scale.y}, line.flags);
}

enum class LineEnd { kBox, kFeed, kText };

struct Wrapped {
    std::string_view line;
    size_t next;  // where the text goes on
    LineEnd end;
};

constexpr int kEndless = 65536;

// At least one character, however narrow the box is.
Wrapped TakeWrapped(const GFont& font, std::string_view text, int box_width, float scale_x) {
    const float room = (box_width > 0 ? box_width : kEndless) * scale_x;
    float width = 0;
    size_t last_blank = std::string_view::npos;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\n') return {text.substr(0, i), i + 1, LineEnd::kFeed};
        if (text[i] == ' ') last_blank = i;
        width += font.GetCharSize(text[i]).width * scale_x + 1;
        if (width <= room) continue;
        if (last_blank != std::string_view::npos) return {text.substr(0, last_blank), last_blank + 1, LineEnd::kBox};
        if (i > 0) return {text.substr(0, i), i, LineEnd::kBox};
    }
    return {text, text.size(), LineEnd::kText};
}

size_t NextParagraph(std::string_view text, size_t from) {
    const size_t feed = text.find('\n', from);
    return feed == std::string_view::npos ? text.size() : feed + 1;
}

void DrawBoxLine(GFont& font, const Wrapped& wrapped, GPoint at, Argb color, PageScale scale, const FontBox& box,
                 int64_t caret) {
    GPointF pixel = ToPixels(at, scale);
    pixel.x -= std::trunc(PixelWidth(font, wrapped.line, scale, box.flags) * ShareBefore(box.align));
    DrawAt(font, wrapped.line, pixel, color, scale, box.flags);

    // Where a word was cut, the place behind its first part is the beginning of the next line.
    const int64_t places = wrapped.line.size() + (wrapped.end == LineEnd::kText || wrapped.next > wrapped.line.size());
    if (caret < 0 || caret >= places) return;
    pixel.x += PixelWidth(font, wrapped.line.substr(0, caret), scale, box.flags);
    pixel.x -= std::trunc(PixelWidth(font, "|", scale, 0) / 2);
    DrawAt(font, "|", pixel, color, scale, box.flags);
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

FontCut fontc_Cut(int font, std::string_view text, int width) {
    const auto beginning = [&](size_t length) {
        return FontCut{text.substr(0, length), fontc_Measure(font, text.substr(0, length))};
    };
    const FontCut all = beginning(text.size());
    if (all.size.width <= width) return all;
    size_t fits = 0, too_long = text.size();
    while (too_long - fits > 1) {
        const size_t middle = (fits + too_long) / 2;
        (beginning(middle).size.width <= width ? fits : too_long) = middle;
    }
    return beginning(fits);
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
    size_t start = 0;
    LineEnd end = LineEnd::kFeed;
    for (int number = 0; end != LineEnd::kText; ++number) {
        const Wrapped wrapped = TakeWrapped(*ready, text.substr(start), box.size.width, scale.x);
        if (number >= box.first_line) {
            DrawBoxLine(*ready, wrapped, at, color, scale, box, box.caret - static_cast<int64_t>(start));
            at.y += line_height;
            if (box.flags & kFontcStopAtBottom && at.y + line_height > bottom) return;
        }
        start += wrapped.next;
        end = wrapped.end;
        if (end == LineEnd::kBox && box.flags & kFontcLinePerParagraph) start = NextParagraph(text, start);
    }
}

FontLineCount fontc_CountLines(int font, std::string_view text, GSize box, PageScale scale) {
    FontLineCount count;
    const GFont* ready = Ready(font);
    if (!ready) return count;
    const int line_height = PageSize(*ready, "", 0).height;
    while (!text.empty()) {
        text.remove_prefix(TakeWrapped(*ready, text, box.width, scale.x).next);
        ++count.total;
        if (box.height <= 0 || count.total * line_height <= box.height) ++count.visible;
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
