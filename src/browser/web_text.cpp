// browser/web_text.cpp
#include "browser/web_text.h"

#include <algorithm>

#include "core/text/strings.h"

namespace {

bool IsLetter(char c) { return str_UpperChar(c) >= 'A' && str_UpperChar(c) <= 'Z'; }

bool MatchesOne(char c, char wanted) {
    switch (wanted) {
        case '?': return true;
        case '#': return str_IsDigit(c);
        case '@': return IsLetter(c);
        default: return str_UpperChar(c) == str_UpperChar(wanted);
    }
}

}  // namespace

size_t web_FindNoCase(std::string_view text, std::string_view part) {
    if (part.empty()) return std::string_view::npos;
    const auto found = std::ranges::search(text, part, {}, str_UpperChar, str_UpperChar);
    return found.empty() ? std::string_view::npos : found.begin() - text.begin();
}

std::string_view web_Trim(std::string_view text, std::string_view characters) {
    const size_t first = text.find_first_not_of(characters);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(characters) - first + 1);
}

// Only the last run has to be tried anew: whatever an earlier one could take, a later one can take too.
bool web_WildMatch(std::string_view text, std::string_view pattern) {
    size_t at = 0, wanted = 0;
    size_t run_at = 0, after_run = std::string_view::npos;
    while (wanted < pattern.size()) {
        const char next = pattern[wanted];
        if (next == '*' || (next == '+' && at < text.size())) {
            run_at = at += next == '+';
            after_run = ++wanted;
        } else if (next != '+' && at < text.size() && MatchesOne(text[at], next)) {
            ++at;
            ++wanted;
        } else if (after_run != std::string_view::npos && run_at < text.size()) {
            at = ++run_at;
            wanted = after_run;
        } else {
            return false;
        }
    }
    return true;
}
