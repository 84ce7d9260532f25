// platform/gfx/effects/text_hash.h
//
// A short number that stands for a text (FNV-1a). Files keep these numbers: they must stay as they are.
#pragma once

#include <cstdint>
#include <string_view>
#include <type_traits>

namespace gfx {

template <class Word>
constexpr Word kEmptyTextHash = std::is_same_v<Word, uint64_t> ? Word(14695981039346656037u) : Word(2166136261u);

// `before` is the hash of what stands in front of the text.
template <class Word>
constexpr Word HashText(std::string_view text, Word before = kEmptyTextHash<Word>) {
    constexpr Word kPrime = std::is_same_v<Word, uint64_t> ? Word(1099511628211u) : Word(16777619u);
    for (const unsigned char letter : text) before = (before ^ letter) * kPrime;
    return before;
}

}  // namespace gfx
