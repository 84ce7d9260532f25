// session/player_name.h
//
// What players may be called, on the page where they type it and at the door of a game. A sign that the fonts don't
// draw would let one pass for another, and a colon lets him speak for somebody else.
#pragma once

#include <string>
#include <string_view>

// Letters of code page 1252, digits, blanks, "-" and ".".
bool name_MayHold(char c);

// Without what it may not hold, and without blanks that are not seen. "Player" when nothing is left.
std::string name_Clean(std::string_view name);

// Whether a reader could take one for the other: by case, or by letters that look alike.
bool name_ReadsLike(std::string_view a, std::string_view b);
