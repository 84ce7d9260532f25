// loop/saves/saved_world.h
//
// What a saved game holds besides objects and the player, by section: what has happened so far, the events, the doors,
// the rounds in flight, the script, the music, the sky.
#pragma once

#include "loop/saves/section.h"

struct WorldSection {
    size_t number;  // of its descriptor
    size_t record_bytes;
    size_t records;            // exactly so many, unless the number varies: then it is the most
    std::span<uint8_t> table;  // stored as it lies in memory, or else by these two
    void (*write)(SaveBytes& out) = nullptr;
    void (*restore)(const FoundSection& found) = nullptr;
    bool varies = false;
};

// In the order of the file. The mission must have started: its lists are among them.
std::vector<WorldSection> save_WorldSections();

void save_WriteSection(const WorldSection& section, SaveBytes& out);
void save_RestoreSection(const WorldSection& section, const FoundSection& found);

// The section that holds MissionCounters.
inline constexpr size_t kCountersSection = 26;
