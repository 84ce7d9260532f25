// tools/sounds/recipe.h
//
// The lines of the files in data/sounds: words, with ";" before a comment. docs/sounds.md explains them.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

struct RecipeLine {
    std::vector<std::string> words;
    int number;
    std::string file;

    [[noreturn]] void Fail(const std::string& problem) const;
    const std::string& Word(size_t index) const;
    float Number(size_t index) const;

    bool Has(std::string_view key) const;

    // The number that follows the key, or the `nth` after that one.
    float Value(std::string_view key, float otherwise, size_t nth = 0) const;

    // Fails at a word from `first` on that is neither a number nor one of the keys. What follows "notes" or "words" is
    // free.
    void ExpectOnly(std::span<const std::string_view> keys, size_t first) const;
};

// Without the empty ones. The file's name is for the messages.
std::vector<RecipeLine> SplitRecipe(std::string_view text, const std::string& file);
