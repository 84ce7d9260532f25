// core/files/parse.h
//
// The reader of definition files: cuts each line into tokens and hands them to a callback that knows the keywords.
// Blanks, tabs and commas separate, double quotes group, and ";" or "//" starts a comment.
//
//     ParseASCIIFile("vane.def", [&](const ParseTokens* line, int) {
//         if (!line) return 0;  // the end of the file
//         if (line->Is(0, "rate")) vane.turn_rate = line->Int(1);
//         else line->Report(0, "unknown keyword");
//         return 0;
//     }, kTextSeed);
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "core/files/seeds.h"

inline constexpr int kMaxTokens = 30;        // the rest of a line is dropped
inline constexpr int kMaxLineLength = 1000;  // likewise

// What the readers answer by themselves. A callback that must be told apart from them stops with another number.
inline constexpr int kParseMissing = 1;
inline constexpr int kParseNoMemory = 2;

// One line. Token 0 is the keyword. Any index may be asked for: a token that is not there reads as "" or as
// the fallback. The texts last until the callback returns.
struct ParseTokens {
    int count = 0;
    std::array<const char*, kMaxTokens> tokens{"", "", ""};  // valid below `count`; the first three always
    std::string_view file;
    int line_number = 0;

    // Words the reports where the file has a form of its own, which names the block that the line stands in.
    std::string (*wording)(const ParseTokens& line, std::string_view problem) = nullptr;
    std::string_view block;

    bool Has(int index) const { return index >= 0 && index < count; }
    const char* Word(int index) const { return Has(index) ? tokens[index] : ""; }
    bool Is(int index, std::string_view word) const;  // without regard to case

    // As parse_Int and parse_Real read it.
    int32_t Int(int index, int32_t fallback = 0) const;
    double Real(int index, double fallback = 0) const;
    float Float(int index, float fallback = 0) const;

    // `items.def, line 12, "wieght": unknown keyword`. Names the keyword when the token is not there.
    std::string Describe(int index, std::string_view problem) const;
    void Report(int index, std::string_view problem) const;  // that line, through sys_ReportError
};

template <class T>
concept ParseLambda = std::is_class_v<T> && std::is_invocable_r_v<int, const T&, const ParseTokens*, int>;

// Borrows a function or a lambda `int (const ParseTokens* line, int line_number)` for the time of one call.
// It gets every line that has a token and does not start with "/", then null at the end of the file, and answers 0 to
// go on. It may read other files meanwhile.
class ParseCallback {
public:
    using Function = int (*)(const ParseTokens* line, int line_number);

    ParseCallback(Function function) : function_(function) {}

    template <ParseLambda Callable>
    ParseCallback(const Callable& callable)
        : callable_(&callable), call_([](const void* held, const ParseTokens* line, int line_number) -> int {
              return (*static_cast<const Callable*>(held))(line, line_number);
          }) {}

    int Call(const ParseTokens* line, int line_number) const {
        return function_ ? function_(line, line_number) : call_(callable_, line, line_number);
    }

private:
    Function function_ = nullptr;
    const void* callable_ = nullptr;
    int (*call_)(const void*, const ParseTokens*, int) = nullptr;
};

// Reads a file of the file layer, whose lines end with CR LF and nothing else. A scrambled file is unscrambled with
// the seed (kTextSeed) unless that is 0. Answers kParseMissing, kParseNoMemory, or what the callback answered last.
int ParseASCIIFile(std::string_view name, ParseCallback callback, uint32_t seed);

// The same for a plain text file, whose lines may end with LF alone. Works before the heaps exist.
int ParseASCIIStdFile(std::string_view path, ParseCallback callback);

// Says so when a file whose lines must end with CR LF has one that lacks the CR: it hides the line after it.
void parse_ReportLoneLineFeed(std::string_view file, std::string_view text);

// The texts last until the next call.
ParseTokens sys_TokenizeLine(std::string_view line);

// A scrambled text file is this mark and then a body for sys_DescrambleText.
inline constexpr std::string_view kScrambledTextMark = "SCR\x01";
bool sys_IsScrambledText(std::span<const uint8_t> file);
void sys_DescrambleText(std::span<uint8_t> body, uint32_t seed);

// The decimal number that a text starts with, after any blanks; 0 when there is none. Integers wrap. Reals are
// written with a point, whatever the user's language.
int32_t parse_Int(std::string_view text);
double parse_Real(std::string_view text);
