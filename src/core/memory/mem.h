// core/memory/mem.h
//
// The memory manager: first-fit heaps, each over one region, whose blocks carry a name and an owner tag for the
// memory report. Loaded data comes from the main heap, short-lived buffers from the temporary heap, and a
// subsystem may keep a heap of its own. For the game thread only.
//
// Most code wants a block that frees itself: see MemArray at the end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <string_view>
#include <type_traits>
#include <utility>

inline constexpr size_t kMainHeapBytes = 136 << 20;
inline constexpr size_t kTempHeapBytes = 5 << 20;
inline constexpr size_t kMemAlignment = 32;  // of every block, whatever alignment its caller asks for

inline constexpr uint32_t kMemOwnerDefault = 0;  // stands for the heap's own tag
inline constexpr uint32_t kMemOwnerNobody = 0xFFFFFFFF;

struct MemBlock;

// Where a heap's free blocks are (core/memory/mem_free_index.cpp).
struct MemFreeIndex {
    uint32_t zone_count = 0;  // a power of two
    uint32_t* largest = nullptr;
    uint32_t* first_in_zone = nullptr;
    MemBlock* end = nullptr;  // the heap's last block, while it is free
};

// Its blocks point back at it, so a heap stays where it is while it has a region. Only the memory manager writes it.
struct MemHeap {
    uint8_t* base = nullptr;
    uint32_t size = 0;
    uint32_t default_owner = 0;
    MemFreeIndex free;
    uint32_t block_count = 0;  // for tests and the debugger
    uint32_t used_bytes = 0;   // these two count data, not headers
    uint32_t free_bytes = 0;
};

struct MemStats {
    uint32_t blocks = 0;
    uint32_t used_bytes = 0;    // without the heap's first block
    uint32_t wasted_bytes = 0;  // free, but not at the heap's end
};

// False when the system has no such region. A size of 0 stands for 16 MB. The two heaps last as long as the process:
// a second call keeps the heap that is there.
bool mem_InitMainHeap(size_t bytes = kMainHeapBytes);
bool mem_InitTempHeap(size_t bytes = kTempHeapBytes);

// A block of the current heap, not cleared; null when there is no room. Alignment and flags have no effect.
// The name is copied.
void* mem_Alloc(size_t size, int alignment, int flags, const char* name);
void* mem_AllocAnon(size_t size, int alignment, int flags);
void* mem_AllocOwned(size_t size, int alignment, int flags, const char* name, uint32_t owner);

// A block of the temporary heap, or null. Both leave the main heap current.
void* GetTempMem(size_t size);
void mem_FreeTemp(void* data);

// Frees a block of any heap. Null and a block that is free already are ignored.
void mem_Free(void* data);

// Grows a block within its heap, in place when it can; blocks never shrink. When there is no room the old block is
// FREED and the result is null. Null data gives a new block of the current heap.
void* mem_Realloc(void* data, size_t size, int alignment = 0);

void mem_SetName(void* data, std::string_view name);
void mem_SetOwner(void* data, uint32_t owner);

// Makes the temporary heap current, and the earlier one again. They do not nest.
void mem_SelectTempHeap();
void mem_RestoreHeap();

// A heap of the caller's own. Owner 0 becomes 1; a size of 0 gives a heap that refuses everything. The name
// is for the reader of the call alone.
bool mem_InitHeap(MemHeap& heap, uint32_t owner, size_t size, const char* name = nullptr);
void* mem_HeapAlloc(MemHeap& heap, size_t size, int alignment, int flags, const char* name);
void* mem_HeapRealloc(MemHeap& heap, void* data, size_t size, int alignment = 0);
void mem_HeapFree(MemHeap& heap, void* data);
void mem_ReleaseHeap(MemHeap& heap);

// Of the current heap. Takes no memory and survives damaged headers, so a crash report may ask.
MemStats mem_GetStats();

// Writes the block lists of the main and the temporary heap; shows a box when it cannot.
void mem_DumpStatsToFile(std::string_view file);

// How much the current heap's use has grown since the slot was marked. Slots that do not exist give 0.
inline constexpr int kMemStatSlots = 6;
void memstat_Mark(int slot);
int32_t memstat_Growth(int slot);

// A block of plain values that frees itself. False when it holds none, as after a failed allocation; a block of no
// elements is still a block. Converts to std::span.
template <typename T>
class MemArray {
    static_assert(std::is_trivially_destructible_v<T> && alignof(T) <= kMemAlignment);

public:
    MemArray() = default;
    MemArray(void* block, size_t count) : data_(static_cast<T*>(block)), count_(block ? count : 0) {}
    MemArray(MemArray&& other) noexcept
        : data_(std::exchange(other.data_, nullptr)), count_(std::exchange(other.count_, 0)) {}
    MemArray& operator=(MemArray other) noexcept {
        std::swap(data_, other.data_);
        std::swap(count_, other.count_);
        return *this;
    }
    ~MemArray() { mem_Free(data_); }

    explicit operator bool() const { return data_ != nullptr; }
    bool empty() const { return count_ == 0; }
    size_t size() const { return count_; }
    T* data() { return data_; }
    const T* data() const { return data_; }
    T* begin() { return data_; }
    const T* begin() const { return data_; }
    T* end() { return data_ + count_; }
    const T* end() const { return data_ + count_; }
    T& operator[](size_t index) { return data_[index]; }
    const T& operator[](size_t index) const { return data_[index]; }

    // Forgets the elements from `count` on; the block keeps its room.
    void Truncate(size_t count) { count_ = count < count_ ? count : count_; }

    // Hands the block to the caller, who frees it with mem_Free.
    T* Release() {
        count_ = 0;
        return std::exchange(data_, nullptr);
    }

private:
    T* data_ = nullptr;
    size_t count_ = 0;
};

using MemBytes = MemArray<uint8_t>;

// Bytes that are not cleared, from the current heap or from the temporary one.
inline MemBytes mem_AllocBytes(size_t size, const char* name) { return {mem_Alloc(size, 0, 0, name), size}; }
inline MemBytes mem_TempBytes(size_t size) { return {GetTempMem(size), size}; }

// Cleared elements from the current heap.
template <typename T>
MemArray<T> mem_AllocArray(size_t count, const char* name, uint32_t owner = kMemOwnerDefault) {
    if (count > SIZE_MAX / sizeof(T)) return {};
    MemArray<T> array(mem_AllocOwned(count * sizeof(T), 0, 0, name, owner), count);
    std::uninitialized_value_construct(array.begin(), array.end());
    return array;
}
