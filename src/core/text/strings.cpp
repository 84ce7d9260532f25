// core/text/strings.cpp
#include "core/text/strings.h"

#include <algorithm>
#include <cstring>

#include "core/files/parse.h"

namespace {

constexpr char kWhiteSpace[] = " \t\r\n\f";
constexpr size_t kNowhere = std::string_view::npos;

bool SameLetter(char a, char b) { return str_UpperChar(a) == str_UpperChar(b); }

bool SameCharacter(char a, char b) { return a == b; }

int Replace(std::string& text, std::string_view find, std::string_view replacement, bool (*same)(char, char)) {
    if (find.empty()) return 0;
    int count = 0;
    for (size_t at = 0;; at += replacement.size(), ++count) {
        at = std::search(text.begin() + at, text.end(), find.begin(), find.end(), same) - text.begin();
        if (at == text.size()) return count;
        text.replace(at, find.size(), replacement);
    }
}

std::string_view WithoutLeading(std::string_view text, const char* characters) {
    return text.substr(std::min(text.find_first_not_of(characters), text.size()));
}

// Takes the hexadecimal digits off the front of a text.
uint32_t TakeHex(std::string_view& text) {
    constexpr std::string_view kDigits = "0123456789ABCDEF";
    uint32_t value = 0;
    for (; !text.empty(); text.remove_prefix(1)) {
        const size_t digit = kDigits.find(str_UpperChar(text.front()));
        if (digit == kNowhere) break;
        value = value * 16 + static_cast<uint32_t>(digit);
    }
    return value;
}

}  // namespace

void str_CopyN(std::span<char> field, std::string_view source) {
    if (field.empty()) return;
    const size_t length = std::min(source.size(), field.size() - 1);
    std::char_traits<char>::move(field.data(), source.data(), length);
    field[length] = '\0';
}

void str_CopyN(std::span<char> field, const char* source) {
    str_CopyN(field, source ? std::string_view(source, strnlen(source, field.size())) : "");
}

char* str_CatN(std::span<char> field, std::string_view source) {
    if (field.empty()) return nullptr;
    const std::span<char> rest(std::find(field.begin(), field.end() - 1, '\0'), field.end());
    str_CopyN(rest, source);
    return rest.data() + std::strlen(rest.data());
}

void str_Upper(char* text) {
    for (; *text; ++text) *text = str_UpperChar(*text);
}

std::string str_UpperCopy(std::string_view text) {
    std::string upper(text);
    for (char& c : upper) c = str_UpperChar(c);
    return upper;
}

std::string str_LowerCopy(std::string_view text) {
    std::string lower(text);
    for (char& c : lower) c = str_LowerChar(c);
    return lower;
}

bool str_Equal(const char* a, const char* b) { return a && b && std::strcmp(a, b) == 0; }

bool str_EqualNoCase(const char* a, const char* b) {
    if (!a || !b) return false;
    for (; SameLetter(*a, *b); ++a, ++b) {
        if (*a == '\0') return true;
    }
    return false;
}

bool str_EqualNoCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), SameLetter);
}

int str_CompareNoCase(std::string_view a, std::string_view b) {
    const auto by_letter = [](char x, char y) {
        return static_cast<uint8_t>(str_LowerChar(x)) <=> static_cast<uint8_t>(str_LowerChar(y));
    };
    const auto order = std::lexicographical_compare_three_way(a.begin(), a.end(), b.begin(), b.end(), by_letter);
    return order < 0 ? -1 : order > 0;
}

std::optional<std::string_view> str_PrefixNoCase(std::string_view text, std::string_view prefix) {
    if (!str_EqualNoCase(text.substr(0, prefix.size()), prefix)) return std::nullopt;
    return text.substr(prefix.size());
}

std::optional<std::string_view> str_SuffixNoCase(std::string_view text, std::string_view suffix) {
    const size_t start = text.size() - std::min(suffix.size(), text.size());
    if (!str_EqualNoCase(text.substr(start), suffix)) return std::nullopt;
    return text.substr(0, start);
}

const char* str_Find(const char* text, const char* part) {
    return text && part && *text ? std::strstr(text, part) : nullptr;
}

const char* str_FindLast(const char* text, const char* part) {
    if (!text || !part) return nullptr;
    const size_t at = std::string_view(text).rfind(part);
    return at == kNowhere ? nullptr : text + at;
}

int str_Replace(std::string& text, std::string_view find, std::string_view replacement) {
    return Replace(text, find, replacement, SameCharacter);
}

int str_ReplaceNoCase(std::string& text, std::string_view find, std::string_view replacement) {
    return Replace(text, find, replacement, SameLetter);
}

int str_ReadLine(const char*& text, std::span<char> field) {
    if (!text || field.empty()) return kStrBadArgument;
    if (*text == '\0') return kStrEndOfText;
    const size_t length = std::min(std::strcspn(text, "\r\n"), field.size() - 1);
    str_CopyN(field, {text, length});
    text += length;
    if (*text == '\r') ++text;
    if (*text == '\n') ++text;
    return static_cast<int>(length);
}

bool str_NextToken(const char*& text, std::span<char> field) {
    if (!text) return false;
    text += std::strspn(text, kWhiteSpace);
    const size_t length = std::strcspn(text, kWhiteSpace);
    if (length == 0) return false;
    str_CopyN(field, {text, length});
    text += length;
    return true;
}

std::vector<std::string> str_SplitArgs(std::string_view text) {
    std::vector<std::string> words;
    bool in_word = false, in_quotes = false;
    for (const char c : text) {
        if (!in_quotes && std::strchr(kWhiteSpace, c)) {
            in_word = false;
            continue;
        }
        if (!in_word) words.emplace_back();
        in_word = true;
        if (c == '"') {
            in_quotes = !in_quotes;
        } else {
            words.back() += c;
        }
    }
    return words;
}

std::string_view str_CutExtension(std::string_view path) { return path.substr(0, path.rfind('.')); }

void str_CopyFileName(std::span<char> field, const char* path) {
    const char* backslash = str_FindLast(path, "\\");
    str_CopyN(field, backslash ? backslash + 1 : path);
}

bool str_IsPlainFileName(std::string_view name) {
    return name.find_first_of("/\\:") == kNowhere && name.find("..") == kNowhere;
}

std::string sys_ChangeExt(FileExt without_dot, std::string_view path) {
    const size_t name = path.find_last_of("/\\") + 1;  // 0 without a folder
    return std::string(path.substr(0, path.find('.', name))).append(".").append(without_dot.text);
}

bool sys_HasExtension(std::string_view name, FileExt with_dot) {
    return str_EqualNoCase(name.substr(std::min(name.find('.'), name.size())), with_dot.text);
}

uint32_t sys_ParseHex(std::string_view text) {
    text = WithoutLeading(text, " ");
    if (text.size() < 2) return 0;
    text = str_PrefixNoCase(text, "0x").value_or(text);
    const uint32_t value = TakeHex(text);
    return text.empty() || text.front() == ' ' ? value : 0;
}

int32_t sys_ParseInt(std::string_view text) {
    text = WithoutLeading(text, kWhiteSpace);
    if (auto digits = str_PrefixNoCase(text, "0x")) return static_cast<int32_t>(TakeHex(*digits));
    return parse_Int(text);
}

std::string sys_ExpandMacros(std::string_view text, std::span<const char* const> arguments) {
    std::string expanded;
    for (size_t i = 0; i < text.size() && expanded.size() < kMaxExpandedText; ++i) {
        if (text[i] != '$') {
            expanded += text[i];
        } else if (++i < text.size() && text[i] >= 'A' && text[i] <= 'Z') {
            const size_t number = text[i] - 'A';
            if (number < arguments.size() && arguments[number]) expanded += arguments[number];
        }
    }
    expanded.resize(std::min(expanded.size(), kMaxExpandedText));
    return expanded;
}
