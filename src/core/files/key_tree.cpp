// core/files/key_tree.cpp
#include "core/files/key_tree.h"

#include <algorithm>

#include "core/files/parse.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kMaxSectionName = 1023;
constexpr size_t kMaxPiece = 511;

// Takes the text up to a mark, or all of it, and drops the mark.
std::string_view TakeUntil(std::string_view& text, char mark) {
    const std::string_view taken = text.substr(0, text.find(mark));
    text.remove_prefix(std::min(taken.size() + 1, text.size()));
    return taken;
}

bool IsSeparator(char c) {
    const char upper = str_UpperChar(c);
    return !(upper >= 'A' && upper <= 'Z') && !str_IsDigit(c) && c != '-' && c != '+';
}

// False when nothing else is left.
bool SkipSeparators(std::string_view& text) {
    while (!text.empty() && IsSeparator(text.front())) text.remove_prefix(1);
    return !text.empty();
}

std::string Trimmed(std::string_view text, size_t most) {
    text = text.substr(0, most);
    while (text.starts_with(' ')) text.remove_prefix(1);
    while (text.ends_with(' ') || text.ends_with('\t')) text.remove_suffix(1);
    return std::string(text);
}

KvValue MakeValue(const std::string& text) { return {text, parse_Int(text), static_cast<float>(parse_Real(text))}; }

std::vector<KvValue> ReadValues(std::string_view text) {
    std::vector<KvValue> values;
    while (!text.empty()) {
        const bool quote_follows = text.find('"') != std::string_view::npos;
        for (std::string_view plain = TakeUntil(text, '"'); SkipSeparators(plain);) {
            values.push_back(MakeValue(Trimmed(TakeUntil(plain, ','), kMaxPiece)));
        }
        if (quote_follows) values.push_back(MakeValue('"' + std::string(TakeUntil(text, '"')) + '"'));
    }
    return values;
}

void ReadStatements(std::string_view body, KvSection& section) {
    while (SkipSeparators(body)) {
        std::string_view statement = TakeUntil(body, ';');
        const std::string key = Trimmed(TakeUntil(statement, '='), kMaxPiece);
        section.keys[key] = ReadValues(statement.substr(0, statement.find_first_of("\r\n")));
    }
}

}  // namespace

std::vector<KvSection> kvtree_Parse(std::string_view text) {
    std::vector<KvSection> sections;
    while (text.find('[') != std::string_view::npos) {
        TakeUntil(text, '[');
        KvSection& section = sections.emplace_back();
        section.name = Trimmed(TakeUntil(text, ']'), kMaxSectionName);
        TakeUntil(text, '{');
        ReadStatements(TakeUntil(text, '}'), section);
    }
    return sections;
}
