// tools/missions/statements.h
//
// A mission's text cut into statements, and these into words. A statement goes on over the lines that are indented
// further than its first. Commas are blanks, double quotes keep a text together, and ";" starts a comment.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "tools/missions/mission_builder.h"

struct Word {
    std::string text;
    bool quoted;
    int line;

    bool Is(std::string_view keyword) const { return !quoted && text == keyword; }
    std::optional<double> AsNumber() const;
};

// Is read from left to right. Whatever cannot be read throws, with the file and the line.
struct Statement {
    std::string file;
    std::vector<Word> words;
    size_t at = 0;

    bool Done() const { return at == words.size(); }
    bool AtNumber() const { return !Done() && words[at].AsNumber(); }

    // Passes the next word if it is this one.
    bool Accept(std::string_view keyword);
    void Expect(std::string_view keyword);

    // `what` says what was expected, should the statement end here.
    const Word& Next(std::string_view what);
    std::string Text(size_t longest = SIZE_MAX);  // in the game's code page
    double Number();
    int32_t Whole(int64_t least = INT32_MIN, int64_t most = INT32_MAX);
    int32_t Metres();  // 16.16

    // About the word read last.
    [[noreturn]] void Fail(const std::string& problem) const;
};

// With the statements of each "include FILE" in its place.
std::vector<Statement> ReadStatements(const std::string& file, std::string_view text, const MissionKit& kit);
