// tools/menus/page_source.h
//
// The lines of the files in data/menus: words and texts in double quotes, with ";" before a comment. A line that is
// indented deeper belongs to the one above it. docs/menus.md explains them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct PageWord {
    std::string text;
    bool quoted = false;
    mutable bool read = false;  // somebody has asked for it
};

struct PageLine {
    std::vector<PageWord> words;
    std::vector<PageLine> parts;
    std::string place;  // "main.pages, line 12"

    [[noreturn]] void Fail(const std::string& problem) const;

    const std::string& Word(size_t index) const;
    std::optional<std::string> Text() const;  // the first one in quotes

    bool Has(std::string_view key) const;

    // The word after the key; nothing when the key is not there.
    std::optional<std::string> After(std::string_view key) const;
    std::vector<std::string> AllAfter(std::string_view key) const;  // of every time that it is there
    std::optional<int> NumberAfter(std::string_view key) const;

    // The numbers that follow the line's name one after the other.
    std::vector<int> Numbers() const;

    // Fails when the line, or one that belongs to it, has a word for which nobody has asked: it would do nothing.
    void FailOfUnread() const;
};

std::vector<PageLine> ReadPageSource(std::string_view text, const std::string& file);
