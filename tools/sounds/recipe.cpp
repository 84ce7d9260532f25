// tools/sounds/recipe.cpp
#include "tools/sounds/recipe.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <optional>
#include <sstream>
#include <stdexcept>

namespace {

std::optional<float> NumberIn(const std::string& word) {
    float value;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    return error == std::errc() && *end == '\0' ? std::optional(value) : std::nullopt;
}

}  // namespace

void RecipeLine::Fail(const std::string& problem) const {
    throw std::runtime_error(file + ", line " + std::to_string(number) + " (" + words.front() + "): " + problem);
}

const std::string& RecipeLine::Word(size_t index) const {
    if (index >= words.size()) Fail("a word is missing");
    return words[index];
}

float RecipeLine::Number(size_t index) const {
    const std::optional<float> value = NumberIn(Word(index));
    if (!value) Fail(Word(index) + " is no number");
    return *value;
}

bool RecipeLine::Has(std::string_view key) const { return std::ranges::count(words, key) != 0; }

float RecipeLine::Value(std::string_view key, float otherwise, size_t nth) const {
    const size_t at = std::ranges::find(words, key) - words.begin() + 1;
    if (at > words.size()) return otherwise;
    if (nth == 0) return Number(at);
    return at + nth < words.size() ? NumberIn(words[at + nth]).value_or(otherwise) : otherwise;
}

void RecipeLine::ExpectOnly(std::span<const std::string_view> keys, size_t first) const {
    for (size_t i = first; i < words.size() && words[i] != "notes" && words[i] != "words"; ++i)
        if (!NumberIn(words[i]) && std::ranges::find(keys, words[i]) == keys.end()) Fail("unknown word " + words[i]);
}

std::vector<RecipeLine> SplitRecipe(std::string_view text, const std::string& file) {
    std::vector<RecipeLine> lines;
    std::istringstream in{std::string(text)};
    std::string line;
    for (int number = 1; std::getline(in, line); ++number) {
        std::istringstream words(line.substr(0, line.find(';')));
        lines.push_back({{std::istream_iterator<std::string>(words), {}}, number, file});
        if (lines.back().words.empty()) lines.pop_back();
    }
    return lines;
}
