// browser/word_filter.h
//
// Tells whether a line of chat holds a listed word, also in disguise: it compares sounds, so that "ph" and "f", "0" and
// "o", one letter and three of it read alike. The list is "filter.txt":
//     [WORDS]            a word and its classes
//     ITEM=scoundrel,S
//     [EXCLUSIONS]       harmless words that a listed one is part of
//     ITEM=scoundrelous
#pragma once

#include <string_view>

// Words found of each class: "O", "R" and "S".
struct WordHits {
    int o = 0, r = 0, s = 0;

    bool Any() const { return o != 0 || r != 0 || s != 0; }
};

// In place of the list before. Nothing is listed when the file is missing.
void wordfilter_Load(const char* file);

// How many readings of an ambiguous line are tried, from 0 (the first alone) to 16.
void wordfilter_SetLevel(int level);

WordHits wordfilter_Filter(std::string_view line);
