// platform/code_page.h
//
// The game's texts are 8-bit characters of code page 1252; the machine's typefaces, windows, keyboards and editors
// speak Unicode.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Characters 128 to 159, where the code page differs from the start of Unicode. Its five gaps stand for themselves.
inline constexpr uint8_t kFirstPageSpecial = 128;
inline constexpr std::array<char16_t, 32> kPageSpecials = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

// The Latin letters from U+0100 on, without their marks.
inline constexpr char32_t kFirstMarkedLetter = 0x100;
inline constexpr std::string_view kPlainLetters =
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlL"
    "lLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

constexpr char32_t pl_ToUnicode(uint8_t character) {
    const size_t special = character - kFirstPageSpecial;
    return special < kPageSpecials.size() ? kPageSpecials[special] : character;
}

// A Latin letter that the code page lacks, as many Polish and Turkish ones, loses its mark. Nothing for any other
// character that it lacks.
constexpr std::optional<uint8_t> pl_FromUnicode(char32_t code) {
    if (code <= UINT8_MAX && pl_ToUnicode(static_cast<uint8_t>(code)) == code) return static_cast<uint8_t>(code);
    for (size_t special = 0; special < kPageSpecials.size(); ++special) {
        if (kPageSpecials[special] == code) return static_cast<uint8_t>(kFirstPageSpecial + special);
    }
    if (code >= 0x218 && code <= 0x21B) return "SsTt"[code - 0x218];  // Romanian ones
    const size_t letter = code - kFirstMarkedLetter;
    if (letter < kPlainLetters.size()) return static_cast<uint8_t>(kPlainLetters[letter]);
    return std::nullopt;
}

inline std::string pl_ToUtf8(std::string_view text) {
    std::string utf8;
    for (const char character : text) {
        const char32_t code = pl_ToUnicode(character);
        const int following = code < 0x80 ? 0 : code < 0x800 ? 1 : 2;
        constexpr uint8_t kLeads[] = {0x00, 0xC0, 0xE0};
        utf8 += static_cast<char>(kLeads[following] | code >> 6 * following);
        for (int i = following - 1; i >= 0; --i) utf8 += static_cast<char>(0x80 | (code >> 6 * i & 0x3F));
    }
    return utf8;
}

// Characters without a counterpart are dropped. A byte that is no UTF-8 stands for itself, so a text that is in the
// code page already stays as it is.
inline std::string pl_FromUtf8(std::string_view utf8) {
    const auto is_following = [](char byte) { return (byte & 0xC0) == 0x80; };
    std::string text;
    text.reserve(utf8.size());
    while (!utf8.empty()) {
        const uint8_t lead = utf8.front();
        const size_t length = lead < 0xC2 || lead > 0xF4 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
        const std::string_view following = utf8.substr(1, length - 1);
        if (length == 1 || following.size() < length - 1 || !std::ranges::all_of(following, is_following)) {
            text += utf8.front();
            utf8.remove_prefix(1);
            continue;
        }
        char32_t code = lead & (0x7F >> length);
        for (const char byte : following) code = code << 6 | (byte & 0x3F);
        if (const std::optional<uint8_t> character = pl_FromUnicode(code)) text += static_cast<char>(*character);
        utf8.remove_prefix(length);
    }
    return text;
}

// For names, which must stay what they are: one with a character that the code page lacks is kept in UTF-8.
inline std::string pl_NameFromUtf8(std::string_view utf8) {
    std::string name = pl_FromUtf8(utf8);
    return pl_ToUtf8(name) == utf8 ? name : std::string(utf8);
}
