// platform/gfx/effects/text_cursor.h
//
// Takes a text apart from the left. Shader statements and program keys are read with it.
#pragma once

#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>
#include <vector>

namespace gfx {

// What cannot be taken is left where it is.
struct TextCursor {
    std::string_view rest;

    bool AtEnd() const { return rest.empty(); }

    bool Take(std::string_view word) {
        if (!rest.starts_with(word)) return false;
        rest.remove_prefix(word.size());
        return true;
    }

    // All before the separator, which goes too; all that is left when there is none.
    std::string_view TakeUntil(char separator) {
        const std::string_view taken = rest.substr(0, rest.find(separator));
        rest.remove_prefix(std::min(taken.size() + 1, rest.size()));
        return taken;
    }

    std::string_view TakeLetters() {
        const std::string_view taken = rest.substr(0, rest.find_first_not_of("abcdefghijklmnopqrstuvwxyz"));
        rest.remove_prefix(taken.size());
        return taken;
    }

    template <class Number, class... Base>
    std::optional<Number> TakeNumber(Base... base) {
        Number number = 0;
        const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number, base...);
        if (error != std::errc()) return std::nullopt;
        rest.remove_prefix(end - rest.data());
        return number;
    }
};

// No pieces for an empty text.
inline std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> pieces;
    for (TextCursor in{text}; !in.AtEnd();) pieces.push_back(in.TakeUntil(separator));
    return pieces;
}

}  // namespace gfx
