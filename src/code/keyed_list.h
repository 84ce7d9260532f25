// code/keyed_list.h
//
// A list of names by number with a fixed capacity: the roster of a network game, keyed by the players' ids.
// Entries stay where they are while their key is in the list. Key 0 means "free" and is never stored.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/fixed_text.h"

struct KeyedEntry {
    int32_t key;
    FixedText<64> name;
    FixedText<8> text;
};

struct KeyedList {
    KeyedList() = default;
    KeyedList(const KeyedList&) = delete;  // `used` and `free` point into `entries`
    KeyedList& operator=(const KeyedList&) = delete;

    std::vector<KeyedEntry> entries;
    std::vector<KeyedEntry*> used;  // oldest first
    std::vector<KeyedEntry*> free;  // taken from the back: the entry released last is used again first
};

// Empties the list and gives it that capacity; a negative one counts as 0.
void keyedlist_Init(KeyedList& list, int capacity);
void keyedlist_Free(KeyedList& list);

// The entry of that key; a new one has an empty name and text. Null for key 0 and when the list is full.
KeyedEntry* keyedlist_Acquire(KeyedList& list, int32_t key);

// The same, storing name and text as far as they fit.
KeyedEntry* keyedlist_SetEntry(KeyedList& list, int32_t key, std::string_view name, std::string_view text);

// Searches; null when nothing matches. Names and texts compare without regard to case.
KeyedEntry* keyedlist_Find(const KeyedList& list, int32_t key);
KeyedEntry* keyedlist_FindByName(const KeyedList& list, std::string_view name);
KeyedEntry* keyedlist_FindByText(const KeyedList& list, std::string_view text);
KeyedEntry* keyedlist_At(const KeyedList& list, int position);  // counted from the oldest

// The entry with the smallest key above that value: start from 0 to walk the list in the order of its keys.
KeyedEntry* keyedlist_FindNextAbove(const KeyedList& list, int32_t value);

// An entry or key that is not in the list is left alone.
void keyedlist_Release(KeyedList& list, KeyedEntry* entry);
void keyedlist_RemoveKey(KeyedList& list, int32_t key);
void keyedlist_RemoveAll(KeyedList& list);
