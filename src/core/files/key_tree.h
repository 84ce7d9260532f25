// core/files/key_tree.h
//
// Reads the block format of the particle definitions:
//
//     [Smoke] { rate = 10, 2.5; colour = "grey"; }
//
// It never fails: what it does not understand is passed over. A key or a value begins at its first letter, digit or
// sign, so ".5" reads as 5.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct KvValue {
    std::string text;  // a quoted value keeps its quotes
    int32_t integer;   // both 0 when the text does not begin with a number
    float real;
};

struct KvSection {
    std::string name;
    std::map<std::string, std::vector<KvValue>> keys;  // of two statements with one key the later holds
};

// The sections in the order of the text; two of one name stay apart.
std::vector<KvSection> kvtree_Parse(std::string_view text);
