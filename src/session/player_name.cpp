// session/player_name.cpp
#include "session/player_name.h"

#include <algorithm>
#include <cstdint>

#include "core/text/strings.h"

namespace {

constexpr char kHardBlank = '\xA0';

// Jörg and Željko have names too.
bool IsLetter(char c) {
    constexpr std::string_view kAmongTheSigns = "\x8A\x8C\x8E\x9A\x9C\x9E\x9F";
    constexpr char kTimes = '\xD7', kDividedBy = '\xF7';
    const bool accented = static_cast<uint8_t>(c) >= 0xC0 && c != kTimes && c != kDividedBy;
    return accented || (str_UpperChar(c) >= 'A' && str_UpperChar(c) <= 'Z') ||
           kAmongTheSigns.find(c) != std::string_view::npos;
}

char AsRead(char c) {
    const char lower = str_LowerChar(c);
    return lower == 'i' || c == '1' ? 'l' : c == '0' ? 'o' : lower;
}

}  // namespace

bool name_MayHold(char c) { return IsLetter(c) || str_IsDigit(c) || c == ' ' || c == '-' || c == '.'; }

std::string name_Clean(std::string_view name) {
    std::string clean;
    for (const char c : name) {
        const bool is_blank = c == ' ' || c == kHardBlank;
        if (is_blank ? !clean.empty() && clean.back() != ' ' : name_MayHold(c)) clean += is_blank ? ' ' : c;
    }
    if (clean.ends_with(' ')) clean.pop_back();
    return clean.empty() ? "Player" : clean;
}

bool name_ReadsLike(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, {}, AsRead, AsRead); }
