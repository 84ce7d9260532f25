// mission/script/scanner.cpp
#include "mission/script/scanner.h"

#include <algorithm>
#include <cstdint>

#include "core/text/strings.h"

namespace {

constexpr std::string_view kOperatorCharacters = "{}()[]+-*/|&^%<>=!~";
constexpr std::string_view kLongOperators[] = {"<=", ">=", "<>", "!=", "~=", "==", "||", "&&"};

bool IsControl(char c) { return static_cast<uint8_t>(c) < ' '; }
bool IsBlank(char c) { return IsControl(c) || c == ' ' || c == ','; }
bool IsOperator(char c) { return kOperatorCharacters.find(c) != std::string_view::npos; }
bool StartsComment(std::string_view text) { return text.starts_with(';') || text.starts_with("//"); }

size_t LengthUpTo(std::string_view text, size_t from, auto ends) {
    return std::find_if(text.begin() + from, text.end(), ends) - text.begin();
}

// 0 when the text does not start with one.
size_t OperatorLength(std::string_view text) {
    if (text.empty() || !IsOperator(text.front()) || StartsComment(text)) return 0;
    return std::ranges::count(kLongOperators, text.substr(0, 2)) ? 2 : 1;
}

}  // namespace

std::string WacScanner::Next(Minus minus) {
    SkipBlanksAndComments();
    if (rest_.empty()) return "";
    if (rest_.front() == '"') return ReadText();
    const bool digit_follows = rest_.size() > 1 && str_IsDigit(rest_[1]);
    const bool is_sign =
        rest_.front() == '-' && (minus == Minus::kSign || (minus == Minus::kSignOfDigit && digit_follows));
    return is_sign || !IsOperator(rest_.front()) ? ReadWord() : std::string(Take(OperatorLength(rest_)));
}

std::string_view WacScanner::Lookahead() const {
    const std::string_view next = rest_.substr(LengthUpTo(rest_, 0, [](char c) { return !IsBlank(c); }));
    return next.substr(0, OperatorLength(next));
}

void WacScanner::SkipBlanksAndComments() {
    while (!rest_.empty()) {
        if (StartsComment(rest_))
            Take(rest_.find_first_of("\r\n"));
        else if (IsBlank(rest_.front()))
            line_ += Take(1) == "\r";
        else
            return;
    }
}

std::string_view WacScanner::Take(size_t length) {
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(taken.size());
    return taken;
}

std::string WacScanner::ReadText() {
    const std::string_view text = Take(LengthUpTo(rest_, 1, [](char c) { return c == '"' || IsControl(c); }));
    if (rest_.starts_with('"')) Take(1);
    return std::string(text);
}

std::string WacScanner::ReadWord() {
    const auto ends_word = [](char c) { return IsBlank(c) || c == ';' || IsOperator(c); };
    std::string word(Take(LengthUpTo(rest_.substr(0, kWacLongestToken), 1, ends_word)));
    for (char& c : word) c = static_cast<uint8_t>(c) >= 'a' ? static_cast<char>(c - ('a' - 'A')) : c;
    return word;
}
