// tests/support/world_record.h
//
// All that a running program knows of its world: every member of every object, of its AI and of its orders, of the
// player, the events, the script and the sky. Two of them, of two machines or of two moments, can be compared:
//
//     const WorldRecord before = RecordWorld();
//     ...
//     EXPECT_EQ(WhatDiffers(before, RecordWorld(), kMayDiffer), "");
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>

// By name, such as "1:0020 Scout Car" and "loc.pos.x". What is 0 is left out.
using MemberValues = std::map<std::string, std::string>;
using WorldRecord = std::map<std::string, MemberValues>;

WorldRecord RecordWorld();

// From one program to another.
void WriteRecord(const WorldRecord& record, const std::string& file);
WorldRecord ReadRecord(const std::string& file);

// A "*" stands for any letters.
struct MayDiffer {
    std::string_view member;
    std::string_view why;
    double within = -1;  // as numbers; below 0: by anything
    std::string_view of = "*";
};

// One line for each member that does, with the number of objects and the first of them.
std::string WhatDiffers(const WorldRecord& a, const WorldRecord& b, std::span<const MayDiffer> exceptions);
