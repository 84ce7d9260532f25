// tools/string_table_writer.h
//
// String tables (".bin") from their source form (".strings"):
//
//     ; a comment
//     [Menu]
//     START=Start the mission
//     QUIT=Leave the game?\nYour progress is lost.
//
// A text is all that follows the first "="; "\n", "\r", "\t" and "\\" in it are what they are in C, and "\s" is a
// blank. A backslash before an item's name lets it begin with any character, such as ";" or "=".
#pragma once

#include <string>
#include <vector>

#include "tools/byte_writer.h"

struct StringItem {
    std::string name;
    std::string text;
};

struct StringGroup {
    std::string name;
    std::vector<StringItem> items;
};

// A group that is opened again goes on. Throws, naming the line, when one makes no sense or an item is there twice.
std::vector<StringGroup> ParseStringSource(std::string_view source);

Bytes EncodeStringTable(const std::vector<StringGroup>& groups);
inline Bytes EncodeStringTable(std::string_view source) { return EncodeStringTable(ParseStringSource(source)); }
