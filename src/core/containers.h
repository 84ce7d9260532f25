// core/containers.h
//
// Growable lists in the engine's heaps, where the memory report sees them. They report a full heap by their results
// and are empty afterwards. Lists that need neither belong in std::vector.
#pragma once

#include <algorithm>
#include <span>

#include "core/memory/mem.h"

// Plain records. Growing moves them, so a pointer into the list lasts only until the next addition.
template <class Record>
class DynList {
    static_assert(std::is_trivially_copyable_v<Record>);

public:
    explicit DynList(const char* name = "DynList<>") : name_(name) {}
    DynList(DynList&& other) noexcept
        : name_(other.name_), storage_(std::move(other.storage_)), count_(std::exchange(other.count_, 0)) {}

    int Count() const { return count_; }
    int Capacity() const { return static_cast<int>(storage_.size()); }
    Record& operator[](int index) { return storage_[index]; }
    const Record& operator[](int index) const { return storage_[index]; }
    Record* begin() { return storage_.data(); }
    Record* end() { return begin() + count_; }
    const Record* begin() const { return storage_.data(); }
    const Record* end() const { return begin() + count_; }

    // Room for exactly that many records; those beyond it are dropped.
    bool Grow(size_t capacity) {
        MemArray<Record> grown = mem_AllocArray<Record>(capacity, name_);
        count_ = static_cast<int>(std::min<size_t>(count_, grown.size()));
        std::copy_n(storage_.data(), count_, grown.data());
        storage_ = std::move(grown);
        return static_cast<bool>(storage_);
    }

    // These two answer the record's index, or -1.
    int Add(Record record) {
        if (count_ == Capacity() && !Grow(count_ ? 2 * storage_.size() : 4)) return -1;
        storage_[count_] = record;
        return count_++;
    }
    int AddUnique(Record record) {
        const Record* found = std::find(begin(), end(), record);
        return found != end() ? static_cast<int>(found - begin()) : Add(record);
    }

    // Grows no more than is needed. The records must not lie in this list.
    bool Append(std::span<const Record> records) {
        if (count_ + records.size() > storage_.size() && !Grow(count_ + records.size())) return false;
        std::copy(records.begin(), records.end(), end());
        count_ += static_cast<int>(records.size());
        return true;
    }

    bool Assign(std::span<const Record> records) {
        Release();
        return Append(records);
    }

    bool CopyFrom(const DynList& source) {
        Release();
        return source.Capacity() == 0 || (Grow(source.Capacity()) && Append(source));
    }

    // Takes out the first equal record, if there is one; the others keep their order.
    void Remove(Record record) {
        Record* found = std::find(begin(), end(), record);
        if (found == end()) return;
        std::copy(found + 1, end(), found);
        --count_;
    }

    void Clear() { count_ = 0; }  // keeps the room

    void Release() {
        storage_ = {};
        count_ = 0;
    }

private:
    const char* name_;
    MemArray<Record> storage_;
    int count_ = 0;
};

// Pointers to objects that the list does not own.
template <class Object>
class TDynArray : public DynList<Object*> {
public:
    TDynArray() : DynList<Object*>("TDynArray<>") {}

    bool Reserve(size_t capacity) { return this->Grow(capacity); }
};
