// core/text/text_expand.h
//
// The placeholders of player, server and key messages: "$A killed $B".
#pragma once

#include <string>
#include <string_view>

inline constexpr size_t kMaxExpandedMessage = 255;

// Puts the three texts in for $A, $B and $C; a null text puts in nothing. Any other "$" stays, unlike in
// sys_ExpandMacros (core/text/strings.h). What is put in is not looked at again, so a player may be named "$B".
std::string text_ExpandABC(std::string_view text, const char* a, const char* b = nullptr, const char* c = nullptr);
