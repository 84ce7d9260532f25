// browser/web_text.h
//
// Names with their values, and searching and matching without regard to case, as pages and web servers expect it.
#pragma once

#include <string>
#include <string_view>

// A menu variable, a cookie, a text that a page puts in for another.
struct NamedValue {
    std::string name;
    std::string value;
};

inline constexpr std::string_view kWebBlanks = " \t\r\n";

// Where `part` first occurs; npos when it does not, or is empty.
size_t web_FindNoCase(std::string_view text, std::string_view part);

std::string_view web_Trim(std::string_view text, std::string_view characters = kWebBlanks);

// "*" stands for any run, "+" for one character and any run, "?" for any character, "#" for a digit, "@" for a letter.
// A pattern that ends early matches: "a" matches "abc".
bool web_WildMatch(std::string_view text, std::string_view pattern);
