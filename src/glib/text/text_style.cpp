// glib/text/text_style.cpp
#include "glib/text/text_style.h"

#include <algorithm>
#include <utility>

#include "core/text/strings.h"

namespace {

constexpr int kMaxTabWidth = 1 << 20;

// -1 for a character that is no digit of that base.
int DigitValue(char character, int base) {
    const size_t value = std::string_view("0123456789ABCDEF", base).find(str_UpperChar(character));
    return value == std::string_view::npos ? -1 : static_cast<int>(value);
}

void TakeColor(std::string_view& rest, GTextStyle& style) {
    Argb value = 0;
    bool to_default = false;
    for (; !rest.empty(); rest.remove_prefix(1)) {
        if (const int digit = DigitValue(rest[0], 16); digit >= 0) {
            value = value << 4 | digit;
        } else if (str_UpperChar(rest[0]) == 'O') {
            to_default = true;
        } else {
            break;
        }
    }
    if (to_default) {
        style.color = style.default_color;
    } else if (value != 0) {
        style.color = 0xFF000000 | value;
    }
}

void TakeTabWidth(std::string_view& rest, GTextStyle& style) {
    int width = 0;
    for (; !rest.empty() && DigitValue(rest[0], 10) >= 0; rest.remove_prefix(1)) {
        width = std::min(width * 10 + DigitValue(rest[0], 10), kMaxTabWidth);
    }
    if (width != 0) style.tab_width = width;
}

}  // namespace

size_t font_TagLength(std::string_view text) {
    if (!text.starts_with('<')) return 0;
    const size_t end = text.find_first_of(">\n");
    return end != std::string_view::npos && text[end] == '>' ? end + 1 : 0;
}

size_t font_LastBlank(std::string_view text, size_t place, bool raw) {
    size_t blank = std::string_view::npos;
    for (size_t at = 0; at <= place && at < text.size();) {
        if (text[at] == ' ') blank = at;
        at += raw ? 1 : std::max<size_t>(font_TagLength(text.substr(at)), 1);
    }
    return blank;
}

void font_ApplyTag(std::string_view tag, GTextStyle& style) {
    bool negated = false;
    while (!tag.empty()) {
        const char letter = str_UpperChar(tag[0]);
        tag.remove_prefix(1);
        const bool on = !std::exchange(negated, letter == '-');
        switch (letter) {
            case 'B': style.bold = on; break;
            case 'I': style.italic = on; break;
            case 'U': style.underline = on; break;
            case 'C': TakeColor(tag, style); break;
            case 'T': TakeTabWidth(tag, style); break;
        }
    }
}

void font_FollowTags(std::string_view text, GTextStyle& style) {
    for (size_t at = text.find('<'); at != std::string_view::npos; at = text.find('<', at)) {
        const size_t length = font_TagLength(text.substr(at));
        font_ApplyTag(text.substr(at, length), style);
        at += std::max<size_t>(length, 1);
    }
}
