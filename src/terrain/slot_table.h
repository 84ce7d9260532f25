// terrain/slot_table.h
//
// The book-keeping that the terrain's caches share: which key each of a fixed number of slots holds, and in which
// round it was last wanted. What a slot holds lies with the cache, under the slot's number.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

template <class Key>
class SlotTable {
public:
    explicit SlotTable(int count = 0) : slots_(count) {}

    int Count() const { return static_cast<int>(slots_.size()); }
    const std::optional<Key>& KeyAt(int slot) const { return slots_[slot].key; }

    uint32_t Round() const { return round_; }
    void NextRound() { ++round_; }

    std::optional<int> Find(const Key& key) const {
        for (int slot = 0; slot < Count(); ++slot)
            if (slots_[slot].key == key) return slot;
        return std::nullopt;
    }

    // The same, and the slot is wanted in this round.
    std::optional<int> Use(const Key& key) {
        const std::optional<int> slot = Find(key);
        if (slot) slots_[*slot].last_round = round_;
        return slot;
    }

    // An empty slot, else the first of those unwanted the longest, provided that is at least so many rounds.
    std::optional<int> Spare(uint32_t least_age) const {
        std::optional<int> oldest;
        for (int slot = 0; slot < Count(); ++slot) {
            if (!slots_[slot].key) return slot;
            if (oldest ? Age(slot) > Age(*oldest) : Age(slot) >= least_age) oldest = slot;
        }
        return oldest;
    }

    void Put(int slot, const Key& key) { slots_[slot] = {key, round_}; }
    void Forget(int slot) { slots_[slot].key.reset(); }
    void ForgetAll() {
        for (Slot& slot : slots_) slot.key.reset();
    }

private:
    struct Slot {
        std::optional<Key> key;
        uint32_t last_round = 0;
    };

    uint32_t Age(int slot) const { return round_ - slots_[slot].last_round; }

    std::vector<Slot> slots_;
    uint32_t round_ = 0;
};
