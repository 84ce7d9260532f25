// core/text/text_format.cpp
//
// Fills the conversions of a text that cannot be trusted to be a print format.
#include <algorithm>
#include <cstdio>
#include <optional>

#include "core/text/text.h"

namespace {

constexpr size_t kMaxFlags = 4;
constexpr size_t kMaxDigits = 2;  // of a width or a precision

struct Conversion {
    std::string_view layout;  // the "%", flags, width and precision
    char letter;
    size_t length;  // of it all
};

size_t Skip(std::string_view text, size_t at, std::string_view characters, size_t most) {
    return std::min({text.find_first_not_of(characters, at), at + most, text.size()});
}

// The text starts with "%".
Conversion ReadConversion(std::string_view text) {
    constexpr std::string_view kDigits = "0123456789";
    size_t end = Skip(text, Skip(text, 1, "-+0#", kMaxFlags), kDigits, kMaxDigits);
    if (text.substr(end).starts_with('.')) end = Skip(text, end + 1, kDigits, kMaxDigits);
    const size_t letter_at = Skip(text, end, "l", 1);
    return {text.substr(0, end), letter_at < text.size() ? text[letter_at] : '\0', letter_at + 1};
}

bool IsOneOf(char letter, std::string_view letters) { return letters.find(letter) != std::string_view::npos; }

template <class Value>
std::string Print(const Conversion& conversion, std::string_view size_prefix, Value value) {
    const std::string format = std::string(conversion.layout) + std::string(size_prefix) + conversion.letter;
    std::string printed(std::max(std::snprintf(nullptr, 0, format.c_str(), value), 0), '\0');
    std::snprintf(printed.data(), printed.size() + 1, format.c_str(), value);
    return printed;
}

// Nothing when the argument does not suit the conversion.
std::optional<std::string> Fill(const Conversion& conversion, const TextArgument& argument) {
    if (const auto* integer = std::get_if<int64_t>(&argument.value)) {
        // A negative number shows as the 32 bits it came from.
        const unsigned long long bits = *integer < 0 ? static_cast<uint32_t>(*integer) : *integer;
        if (IsOneOf(conversion.letter, "di")) return Print(conversion, "ll", static_cast<long long>(*integer));
        if (IsOneOf(conversion.letter, "uxX")) return Print(conversion, "ll", bits);
        if (conversion.letter == 'c') return Print(conversion, "", static_cast<int>(*integer));
    }
    if (const auto* real = std::get_if<double>(&argument.value); real && IsOneOf(conversion.letter, "fge"))
        return Print(conversion, "", *real);
    if (const auto* text = std::get_if<std::string_view>(&argument.value); text && conversion.letter == 's')
        return Print(conversion, "", std::string(*text).c_str());
    return std::nullopt;
}

}  // namespace

std::string text_Format(std::string_view text, std::initializer_list<TextArgument> arguments) {
    std::string result;
    const TextArgument* next = arguments.begin();
    for (size_t percent; (percent = text.find('%')) != std::string_view::npos;) {
        result += text.substr(0, percent);
        text.remove_prefix(percent);

        const Conversion conversion = ReadConversion(text);
        if (const auto filled = next == arguments.end() ? std::nullopt : Fill(conversion, *next)) {
            result += *filled;
            text.remove_prefix(conversion.length);
            ++next;
        } else {
            result += '%';
            text.remove_prefix(text.starts_with("%%") ? 2 : 1);
        }
    }
    return result += text;
}
