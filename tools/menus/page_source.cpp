// tools/menus/page_source.cpp
#include "tools/menus/page_source.h"

#include <algorithm>
#include <charconv>
#include <sstream>
#include <stdexcept>

#include "platform/code_page.h"
#include "tools/text_source.h"

namespace {

std::optional<int> NumberIn(const std::string& word) {
    int value;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    return error == std::errc() && *end == '\0' ? std::optional(value) : std::nullopt;
}

std::vector<PageWord> SplitWords(std::string_view line) {
    constexpr std::string_view kBlanks = " \t";
    std::vector<PageWord> words;
    for (size_t at = 0; (at = line.find_first_not_of(kBlanks, at)) != line.npos && line[at] != ';';) {
        const bool quoted = line[at] == '"';
        const size_t from = at + quoted;
        const size_t end = std::min(quoted ? line.find('"', from) : line.find_first_of(kBlanks, from), line.size());
        words.push_back({std::string(line.substr(from, end - from)), quoted});
        at = end + quoted;
        if (at >= line.size()) break;
    }
    return words;
}

struct OpenLine {
    size_t indent;
    std::vector<PageLine>* parts;
};

}  // namespace

void PageLine::Fail(const std::string& problem) const {
    throw std::runtime_error(place + " (" + words.front().text + "): " + problem);
}

const std::string& PageLine::Word(size_t index) const {
    if (index >= words.size()) Fail("a word is missing");
    words[index].read = true;
    return words[index].text;
}

std::optional<std::string> PageLine::Text() const {
    const auto text = std::ranges::find(words, true, &PageWord::quoted);
    return text == words.end() ? std::nullopt : std::optional(Word(text - words.begin()));
}

std::vector<std::string> PageLine::AllAfter(std::string_view key) const {
    std::vector<std::string> found;
    for (size_t i = 2; i < words.size(); ++i) {
        if (words[i].quoted || words[i].text != key) continue;
        words[i].read = true;
        found.push_back(Word(i + 1));
    }
    return found;
}

std::optional<std::string> PageLine::After(std::string_view key) const {
    const std::vector<std::string> found = AllAfter(key);
    return found.empty() ? std::nullopt : std::optional(found.front());
}

bool PageLine::Has(std::string_view key) const {
    const auto found =
        std::ranges::find_if(words, [&](const PageWord& word) { return !word.quoted && word.text == key; });
    if (found == words.end()) return false;
    found->read = true;
    return true;
}

std::optional<int> PageLine::NumberAfter(std::string_view key) const {
    const std::optional<std::string> word = After(key);
    if (!word) return std::nullopt;
    const std::optional<int> number = NumberIn(*word);
    if (!number) Fail(*word + " is no number");
    return number;
}

std::vector<int> PageLine::Numbers() const {
    std::vector<int> numbers;
    for (size_t i = 1; i < words.size(); ++i) {
        const std::optional<int> number = words[i].quoted ? std::nullopt : NumberIn(words[i].text);
        if (!number && (i > 1 && !words[i].quoted)) break;
        if (!number) continue;
        numbers.push_back(*number);
        words[i].read = true;
    }
    return numbers;
}

void PageLine::FailOfUnread() const {
    for (const PageWord& word : words) {
        if (!word.read) Fail("has no use for " + word.text);
    }
    for (const PageLine& part : parts) part.FailOfUnread();
}

std::vector<PageLine> ReadPageSource(std::string_view text, const std::string& file) {
    std::vector<PageLine> top;
    std::vector<OpenLine> open;
    std::istringstream in{pl_FromUtf8(text)};
    std::string line;
    for (int number = 1; std::getline(in, line); ++number) {
        PageLine next = {SplitWords(line), {}, file + ", line " + std::to_string(number)};
        if (next.words.empty()) continue;
        const size_t indent = IndentOf(line);
        while (!open.empty() && open.back().indent >= indent) open.pop_back();
        std::vector<PageLine>& parts = open.empty() ? top : *open.back().parts;
        parts.push_back(std::move(next));
        open.push_back({indent, &parts.back().parts});
    }
    return top;
}
