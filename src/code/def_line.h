// code/def_line.h
//
// Reading the values of a line of a definition file, the same way in all of them. Each operation reads what it can,
// as the line's own operations do (core/files/parse.h), and reports what is wrong with file, line and word:
//
//     items.def, line 12, "lots": not a number
//
// The first value of a line is required. Later ones may be left out, and then read as 0 or as the empty text.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/files/parse.h"
#include "core/fixed_text.h"
#include "core/text/strings.h"

// Definition files count 62 ticks to the second, although the game runs 62.5.
inline constexpr int32_t kDefTicksPerSecond = 62;
inline constexpr int32_t kDefAnglePerDegree = 11930464;
inline constexpr int32_t kDefTurnPerDegreeSecond = kDefAnglePerDegree / kDefTicksPerSecond;  // angle a tick

int32_t def_Int(const ParseTokens& line, int index);
int32_t def_Magnitude(const ParseTokens& line, int index);  // an integer without its sign
double def_Real(const ParseTokens& line, int index);
float def_Float(const ParseTokens& line, int index);
int32_t def_Scaled(const ParseTokens& line, int index, double factor);  // rounded
int32_t def_Ticks(const ParseTokens& line, int index);                  // the file gives seconds
int32_t def_Fixed(const ParseTokens& line, int index);  // 16.16; one with a sign is reported and reads as 0

// To the nearest integer. It wraps, so that an angle may be a full turn.
int32_t def_Round(double value);

// The text, cut to that many characters.
std::string_view def_Name(const ParseTokens& line, int index, size_t longest);

template <size_t N>
void def_Text(FixedText<N>& field, const ParseTokens& line, int index = 1) {
    field = def_Name(line, index, N);
}

// The line's values in order, each read by one of the operations above.
template <typename Element, size_t N, typename Read>
void def_Each(std::array<Element, N>& elements, const ParseTokens& line, Read read) {
    for (size_t i = 0; i < N; ++i) elements[i] = static_cast<Element>(read(line, static_cast<int>(i) + 1));
}

// The line, with reports that name the block it stands in:
//
//     ammo.def(12): AMMO_556 at drag with param thick: not a number
ParseTokens def_InBlock(const ParseTokens& line, std::string_view block);

// For a line that proves wrong only later, such as the start of a block that never ends.
class DeferredReport {
public:
    void Expect(const ParseTokens& line, std::string_view problem) { text_ = line.Describe(1, problem); }
    void Report() const;

private:
    std::string text_;
};

// The row of a table whose member `word` is that word, without regard to case; null when there is none.
template <typename Row, size_t N>
const Row* def_FindWord(const Row (&table)[N], std::string_view word) {
    for (const Row& row : table) {
        if (str_EqualNoCase(std::string_view(row.word), word)) return &row;
    }
    return nullptr;
}

// A keyword, and how its line is read into a record.
template <typename Record>
struct DefKey {
    std::string_view word;
    void (*read)(Record& record, const ParseTokens& line);
};

// Reads a line by the row of its keyword. False, and nothing reported, when the table has no such row.
template <typename Record, size_t N>
bool def_ReadKey(const DefKey<Record> (&keys)[N], Record& record, const ParseTokens& line) {
    const DefKey<Record>* key = def_FindWord(keys, line.Word(0));
    if (key) key->read(record, line);
    return key != nullptr;
}

// A word that a value may be, and what it stands for.
template <typename Value>
struct DefChoice {
    std::string_view word;
    Value value;
};

// What the value stands for; nothing, after reporting `problem`, when it is none of the words.
template <typename Value, size_t N>
std::optional<Value> def_Choose(const DefChoice<Value> (&choices)[N], const ParseTokens& line, int index,
                                std::string_view problem) {
    if (const DefChoice<Value>* choice = def_FindWord(choices, line.Word(index))) return choice->value;
    line.Report(index, problem);
    return std::nullopt;
}
