// glib/text/text_wrap.cpp
#include "glib/text/text_wrap.h"

#include <algorithm>

#include "core/math/math.h"
#include "glib/text/font.h"

namespace {

constexpr char kTallLetter = 'I';

// Measures without the scale of the screen. A tab's width is given in pixels of the screen.
struct Ruler {
    const GFont& font;
    float scale_x = 1;

    GTextStyle Style() const { return {.tab_width = math_Trunc(font.TabWidth() / scale_x)}; }

    int operator()(std::string_view text) const {
        const GTextStyle style = Style();
        return font.MeasureText(text, {}, &style).width;
    }

    size_t FittingLength(std::string_view text, int width) const {
        const GTextStyle style = Style();
        return font.FittingLength(text, width, 1, &style);
    }
};

struct WrapRules {
    int width;  // as the ruler measures
    int line_height;
    int paragraph_indent = 0;
    int line_indent = 0;
};

// The first `length` characters, taken off the text together with the space or the line end that follows them.
std::string_view TakeAtBreak(std::string_view& text, size_t length) {
    const std::string_view line = text.substr(0, length);
    const bool is_line_feed = text[length] == '\n';
    text.remove_prefix(length + 1);
    if (!is_line_feed && text.starts_with('\n')) text.remove_prefix(1);
    return line;
}

std::string_view TakeWrappedLine(const Ruler& measure, std::string_view& text, int width) {
    const std::string_view paragraph = text.substr(0, text.find_first_of("\r\n"));
    size_t fitting = measure.FittingLength(paragraph, width);
    if (fitting < paragraph.size()) {
        const size_t space = font_LastBlank(paragraph, fitting);
        if (space != std::string_view::npos) return TakeAtBreak(text, space);
        fitting = std::max<size_t>(fitting, 1);  // however narrow the box, or the text would never end
    }
    if (fitting == paragraph.size() && fitting < text.size()) return TakeAtBreak(text, fitting);
    text.remove_prefix(fitting);
    return paragraph.substr(0, fitting);
}

// Calls draw(line, place, alignment flag) for the lines that the box shows, and lets the style follow the tags of those
// before them.
template <class Drawer>
int Wrap(const Ruler& measure, const TextBox& box, std::string_view text, const WrapRules& rules, GTextStyle& style,
         Drawer draw) {
    const gfx::Rect& area = box.area;
    int x = area.left;
    uint32_t alignment = 0;
    if (box.align == WrapAlign::kCentre) {
        x += (area.right - area.left) / 2;
        alignment = kTextCentred;
    } else if (box.align == WrapAlign::kRight) {
        x = area.right;
        alignment = kTextRightAligned;
    }

    int y = area.top;
    int indent = rules.paragraph_indent;
    for (int lines = 1; !text.empty(); ++lines) {
        const std::string_view line = TakeWrappedLine(measure, text, rules.width - indent);
        const bool blank = measure(line) <= 0;
        const GPoint at = {x + indent, y};
        indent = blank ? rules.paragraph_indent : rules.line_indent;
        if (lines <= box.skip_lines) {
            font_FollowTags(line, style);
            continue;
        }

        draw(line, at, alignment);  // a blank one too, for its tags
        y += blank ? rules.line_height / 2 : rules.line_height;
        if (!text.empty() && area.top != area.bottom && y + rules.line_height > area.bottom) return lines;
    }
    return 0;
}

template <class Drawer>
int WrapScaled(const FontRef& ref, const TextBox& box, std::string_view text, GTextStyle& style, Drawer draw) {
    if (!ref.font || ref.scale_x <= 0) return 0;
    const WrapRules rules = {math_Trunc((box.area.right - box.area.left) / ref.scale_x),
                             font_CharHeight(ref, kTallLetter)};
    return rules.width < 1 ? 0 : Wrap({*ref.font, ref.scale_x}, box, text, rules, style, draw);
}

// The last space before the text passes the width. Null when it never does, or no space comes before. A character takes
// a pixel more than it is wide, on purpose.
char* SpaceToBreakAt(const GFont& font, char* text, int width, int used) {
    char* last_space = nullptr;
    for (char* at = text; *at; ++at) {
        if (*at == ' ') last_space = at;
        used += font.GetCharSize(*at).width + 1;
        if (used > width) return last_space;
    }
    return nullptr;
}

}  // namespace

int font_Fit(const FontRef& ref, char* text, int width, int used) {
    if (!ref.font) return 0;
    const GTextStyle typed = {.raw = true};
    int lines = 1;
    while (used + ref.font->MeasureText(text, {}, &typed).width >= width) {
        char* space = SpaceToBreakAt(*ref.font, text, width, used);
        if (!space) break;
        *space = '\0';
        text = space + 1;
        used = 2 * ref.font->GetCharSize(' ').width;
        ++lines;
    }
    return lines;
}

int font_DrawWrapped(GFont* font, const TextBox& box, std::string_view text, WrapIndents indents) {
    const int width = box.area.right - box.area.left;
    if (!font || width <= 0) return 0;

    const int tab = font->TabWidth();
    const WrapRules rules = {width, font->GetCharSize(kTallLetter).height, indents.paragraphs ? tab : 0,
                             indents.other_lines ? tab : 0};
    GTextStyle style = {box.color, box.color, tab};
    return Wrap({*font}, box, text, rules, style, [&](std::string_view line, GPoint at, uint32_t alignment) {
        font->DrawTextToImage(at, box.color, line, alignment, &style);
    });
}

int font_DrawWrappedScaled(const FontRef& ref, const TextBox& box, std::string_view text) {
    if (!ref.font) return 0;
    const Argb color = font_HalveColor(box.color);
    GTextStyle style = {color, color, ref.font->TabWidth()};
    return WrapScaled(ref, box, text, style, [&](std::string_view line, GPoint at, uint32_t alignment) {
        ref.font->DrawText(ToFloat(at), color, line, {{ref.scale_x, ref.scale_y}, alignment, kOverlayDepth, &style});
    });
}

int font_FitWrappedScaled(const FontRef& ref, const TextBox& box, std::string_view text) {
    GTextStyle style;
    return WrapScaled(ref, box, text, style, [](std::string_view, GPoint, uint32_t) {});
}
