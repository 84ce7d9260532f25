// tests/support/members.h
//
// The members of a record, down to single numbers, as the program's own debug information has them. So nobody keeps a
// list of them, and none is forgotten:
//
//     for (const Member& member : MembersOf("PersonDcb")) ...
//
// Only types that tests/support/world_record.cpp uses are known: that file alone is compiled with all of it.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

struct Member {
    enum class Kind { kSigned, kUnsigned, kFloat, kText, kPointer };

    std::string name;  // "loc.pos.x", "seat_riders[3]"
    size_t offset, size;
    Kind kind;
    std::string target;  // of a pointer to a struct, its name
};

// Throws for a type that it does not know.
const std::vector<Member>& MembersOf(const std::string& type);
