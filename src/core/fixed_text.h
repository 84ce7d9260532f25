// core/fixed_text.h
//
// A name that lives inside a plain record: up to N characters, always terminated, no allocation.
// Assigning a longer text keeps its first N characters.
#pragma once

#include <cstddef>
#include <string_view>

template <size_t N>
class FixedText {
public:
    FixedText() = default;  // trivial, like an array of characters: `{}` is the empty text

    // The unused tail is zeroed, so that equal texts are equal bytes.
    constexpr FixedText& operator=(std::string_view text) {
        for (size_t i = 0; i < N; ++i) chars_[i] = i < text.size() ? text[i] : '\0';
        chars_[N] = '\0';
        return *this;
    }

    constexpr const char* c_str() const { return chars_; }
    constexpr bool empty() const { return chars_[0] == '\0'; }
    constexpr std::string_view view() const { return chars_; }
    constexpr operator std::string_view() const { return chars_; }

private:
    char chars_[N + 1];
};
