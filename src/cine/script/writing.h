// cine/script/writing.h
//
// What the events write their lines of a script with.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "core/text/text.h"
#include "core/types.h"

// Appends a tab, the text with its conversions filled (text_Format), and a line feed.
void cine_WriteLine(std::string& script, std::string_view format, std::initializer_list<TextArgument> arguments);

// In quotes when the reader would take it for several words, or for a comment. Quotes within become apostrophes.
std::string cine_QuoteWord(std::string_view word);

// 0 up to 360.
double cine_Degrees(int32_t angle);
