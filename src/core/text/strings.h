// core/text/strings.h
//
// Texts of 8-bit characters: copies into fixed fields, comparing, searching, lines and words, file names, macros.
// A field is given as a span (a char array will do); it always ends up terminated, and what does not fit is cut.
// Letter case means a to z only, whatever the locale.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

constexpr char str_UpperChar(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }
constexpr char str_LowerChar(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
constexpr bool str_IsDigit(char c) { return c >= '0' && c <= '9'; }

// A null source is the empty text.
void str_CopyN(std::span<char> field, std::string_view source);
void str_CopyN(std::span<char> field, const char* source);

// Answers where the terminator now stands; null for a field without room for one.
char* str_CatN(std::span<char> field, std::string_view source);

void str_Upper(char* text);
std::string str_UpperCopy(std::string_view text);
std::string str_LowerCopy(std::string_view text);

// A null text equals nothing, not even another null text.
bool str_Equal(const char* a, const char* b);
bool str_EqualNoCase(const char* a, const char* b);
bool str_EqualNoCase(std::string_view a, std::string_view b);

// For sorting: negative when a comes before b, 0 when they are equal but for case.
int str_CompareNoCase(std::string_view a, std::string_view b);

// What follows the prefix, or precedes the suffix; nothing when the text does not have it.
std::optional<std::string_view> str_PrefixNoCase(std::string_view text, std::string_view prefix);
std::optional<std::string_view> str_SuffixNoCase(std::string_view text, std::string_view suffix);

// Null when the part is not in the text.
const char* str_Find(const char* text, const char* part);
const char* str_FindLast(const char* text, const char* part);

// Replaces every occurrence, left to right, and answers how many. What was put in is not searched again.
int str_Replace(std::string& text, std::string_view find, std::string_view replacement);
int str_ReplaceNoCase(std::string& text, std::string_view find, std::string_view replacement);

// Moves one line from `text` into the field and answers its length; a line too long for the field goes on in the next
// call. Lines end with CR, LF or both.
inline constexpr int kStrBadArgument = -1;
inline constexpr int kStrEndOfText = -2;
int str_ReadLine(const char*& text, std::span<char> field);

// Moves the next run of characters that are not white space into the field. False when there is none.
bool str_NextToken(const char*& text, std::span<char> field);

// The words of a text. Double quotes keep blanks within a word and are dropped.
std::vector<std::string> str_SplitArgs(std::string_view text);

// The path up to its LAST ".", and the part after its last backslash.
std::string_view str_CutExtension(std::string_view path);
void str_CopyFileName(std::span<char> field, const char* path);

// Whether a name from outside stays within the folder that it is looked for in.
bool str_IsPlainFileName(std::string_view name);

struct FileExt {
    explicit constexpr FileExt(std::string_view extension) : text(extension) {}
    std::string_view text;
};

// In these two a name's extension begins at its FIRST ".", and the second takes no path.
std::string sys_ChangeExt(FileExt without_dot, std::string_view path);  // "def", "a.b.txt" gives "a.def"
bool sys_HasExtension(std::string_view name, FileExt with_dot);         // "a.BMS" has ".bms"

// Hexadecimal, with or without "0x". 0 for anything else, and for a text of a single character.
uint32_t sys_ParseHex(std::string_view text);

// Decimal with an optional sign, or hexadecimal after "0x". Ends at the first other character; wraps.
int32_t sys_ParseInt(std::string_view text);

// Puts the arguments in for $A, $B ...; any other "$" is dropped with the character after it.
inline constexpr size_t kMaxExpandedText = 4095;
std::string sys_ExpandMacros(std::string_view text, std::span<const char* const> arguments);
