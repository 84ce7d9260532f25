// tools/text_source.h
//
// The texts from which the game is made, as any editor may have saved them.
#pragma once

#include <string>
#include <string_view>

// Without a byte-order mark, and with "\n" alone behind each line, also the last.
std::string PlainText(std::string_view text);
std::string ReadPlainText(const std::string& path);

// How far in a line begins. A tab leads to the next multiple of four.
size_t IndentOf(std::string_view line);
