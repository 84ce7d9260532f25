// ai/saved_record.h
//
// An AI record in a saved game. Its block lies within the record of its object, which these are handed whole.
#pragma once

#include <cstdint>
#include <span>

struct DCB;

inline constexpr size_t kSavedAiEnd = 1172;  // an object's record is at least so long

// Both do nothing for an object without an AI record. Loading makes sound whatever the file says; the counts of
// attackers come with the objects.
void ai_SaveRecord(const DCB& object, std::span<uint8_t> saved);
void ai_LoadRecord(DCB& object, std::span<const uint8_t> saved);
