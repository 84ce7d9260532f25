// core/listed_name.h
//
// A name out of a fixed list, turned into its place in that list by the compiler. As the type of an argument it lets
// callers write the name, costs nothing at run time, and makes a misspelt name an error.
#pragma once

template <const auto& kNames>
struct ListedName {
    consteval ListedName(const char* name) {
        while (kNames.at(index) != name) ++index;
    }

    int index = 0;
};
