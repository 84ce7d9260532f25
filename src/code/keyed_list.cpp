// code/keyed_list.cpp
#include "code/keyed_list.h"

#include <algorithm>

#include "core/text/strings.h"

namespace {

// Keeps a fixed block of entries and moves pointers to them between two lists, so that an entry is
// either in `used` or in `free`. Init fills `free`, Acquire takes from it and Release gives back
// to it. The lookups by key, name and text hand their test to this linear search, which starts at
// the oldest entry and so returns the oldest match.
template <typename Test>
KeyedEntry* FirstUsedWhere(const KeyedList& list, Test test) {
    const auto found = std::ranges::find_if(list.used, [&](const KeyedEntry* entry) { return test(*entry); });
    return found == list.used.end() ? nullptr : *found;
}

}  // namespace

void keyedlist_Init(KeyedList& list, int capacity) {
    // The old pointers go before `entries` gets new storage, which would leave them dangling.
    keyedlist_Free(list);
    list.entries.resize(std::max(capacity, 0));
    list.used.reserve(list.entries.size());
    for (KeyedEntry& entry : list.entries) list.free.push_back(&entry);
}

void keyedlist_Free(KeyedList& list) {
    list.used.clear();
    list.free.clear();
    list.entries = std::vector<KeyedEntry>();
}

KeyedEntry* keyedlist_Acquire(KeyedList& list, int32_t key) {
    // Looked up first, so a known key is found even when the list is full, and no key is stored
    // twice.
    if (KeyedEntry* known = keyedlist_Find(list, key)) return known;
    if (key == 0 || list.free.empty()) return nullptr;

    KeyedEntry* entry = list.free.back();
    list.free.pop_back();
    list.used.push_back(entry);
    *entry = {.key = key};
    return entry;
}

KeyedEntry* keyedlist_SetEntry(KeyedList& list, int32_t key, std::string_view name, std::string_view text) {
    KeyedEntry* entry = keyedlist_Acquire(list, key);
    if (!entry) return nullptr;
    entry->name = name;
    entry->text = text;
    return entry;
}

KeyedEntry* keyedlist_Find(const KeyedList& list, int32_t key) {
    return FirstUsedWhere(list, [&](const KeyedEntry& entry) { return entry.key == key; });
}

KeyedEntry* keyedlist_FindByName(const KeyedList& list, std::string_view name) {
    return FirstUsedWhere(list, [&](const KeyedEntry& entry) { return str_EqualNoCase(entry.name.view(), name); });
}

KeyedEntry* keyedlist_FindByText(const KeyedList& list, std::string_view text) {
    return FirstUsedWhere(list, [&](const KeyedEntry& entry) { return str_EqualNoCase(entry.text.view(), text); });
}

KeyedEntry* keyedlist_At(const KeyedList& list, int position) {
    return position >= 0 && position < std::ssize(list.used) ? list.used[position] : nullptr;
}

// The comparison is strict, so passing the last key back moves on: with keys 9, 5 and 12, value 5
// gives 9, 9 gives 12 and 12 gives null.
KeyedEntry* keyedlist_FindNextAbove(const KeyedList& list, int32_t value) {
    KeyedEntry* next = nullptr;
    for (KeyedEntry* entry : list.used) {
        if (entry->key > value && (!next || entry->key < next->key)) next = entry;
    }
    return next;
}

void keyedlist_Release(KeyedList& list, KeyedEntry* entry) {
    // Null, which RemoveKey passes for an unknown key, is not in `used`, so this returns before
    // the entry is touched.
    if (std::erase(list.used, entry) == 0) return;
    entry->key = 0;
    list.free.push_back(entry);
}

void keyedlist_RemoveKey(KeyedList& list, int32_t key) { keyedlist_Release(list, keyedlist_Find(list, key)); }

void keyedlist_RemoveAll(KeyedList& list) {
    while (!list.used.empty()) keyedlist_Release(list, list.used.front());
}
