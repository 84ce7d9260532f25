// browser/markup/defines.h
//
// Texts that pages share: a file of lines "NAME value", and %NAME% in a page.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "browser/web_text.h"

// Adds the file's defines, or changes their values. "//" begins a comment, a backslash at a line's end joins the next
// line, and "#if 0", "#else" and "#endif" leave lines out. False at a line without a name or a value; those before it
// are kept.
bool defines_Parse(std::string_view text, std::vector<NamedValue>& defines);

// Puts the values in, but not within RAW_TEXT. A name that is not defined stays as it is written. Stops when the text
// is longer than that.
std::string defines_Apply(std::string_view page, const std::vector<NamedValue>& defines, size_t longest = SIZE_MAX);
