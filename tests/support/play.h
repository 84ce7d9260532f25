// tests/support/play.h
//
// Plays: tests that run the whole program. Each is an entry of its own in ctest's list, since most take seconds.
#pragma once

#include <gtest/gtest.h>

#include <set>
#include <string>

#define PLAY(suite, name)                                                                          \
    [[maybe_unused]] const bool suite##_##name##_IsPlay = Plays().insert(#suite "." #name).second; \
    TEST(suite, name)

inline std::set<std::string>& Plays() {
    static std::set<std::string> names;
    return names;
}

// A test that takes longer hangs, and is ended.
constexpr unsigned kMostSecondsOfATest = 900;
