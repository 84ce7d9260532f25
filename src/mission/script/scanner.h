// mission/script/scanner.h
//
// Cuts a script into tokens: words (in capitals), texts (as written, with their opening quote) and operators.
// Blanks and commas separate; ";" and "//" start a comment. Lines are counted by their carriage returns.
#pragma once

#include <string>
#include <string_view>

inline constexpr size_t kWacLongestToken = 64;  // of a text, with its quote

class WacScanner {
public:
    explicit WacScanner(std::string_view source) : rest_(source) {}

    // What a "-" is: the operator, the start of a number, or that only before a digit.
    enum class Minus { kOperator, kSign, kSignOfDigit };

    // Empty at the end. A text comes whole, however long it is.
    std::string Next(Minus minus);

    // The operator that comes next; empty when something else does.
    std::string_view Lookahead() const;

    int Line() const { return line_; }

private:
    void SkipBlanksAndComments();
    std::string_view Take(size_t length);
    std::string ReadText();
    std::string ReadWord();

    std::string_view rest_;
    int line_ = 1;
};
