// code/dcb_pool.h
//
// Where world objects live: five pools of fixed size in one block, allocated once. Nothing is allocated per object
// and no record ever moves, so inside the program a pointer names an object; outside it, a DcbHandle does.
//
//     for (PersonDcb& soldier : dcb_People()) ...
//     for (DCB& marker : dcb_Objects(PoolId::kMarkers)) ...
#pragma once

#include <cstddef>
#include <cstdint>

#include "code/dcb.h"

enum class PoolId : uint8_t {
    kPeople,     // PersonDcb
    kVehicles,   // VehicleDcb: vehicles and whatever else moves (ordnance, power-ups, flags, debris)
    kStatics,    // VehicleDcb: buildings, doors, trees, emplacements
    kMarkers,    // DCB
    kWaypoints,  // DCB: those that players set
};
inline constexpr PoolId kAllPools[] = {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers,
                                       PoolId::kWaypoints};

struct DcbPool {
    std::byte* base;
    int32_t stride;
    int32_t used;  // slots from here on were never handed out since the last clear; freeing does not lower it
    int32_t capacity;

    size_t Bytes() const { return static_cast<size_t>(stride) * static_cast<size_t>(capacity); }

    // An address before the pool gives a huge offset.
    size_t OffsetOf(const void* address) const {
        return reinterpret_cast<uintptr_t>(address) - reinterpret_cast<uintptr_t>(base);
    }
    bool Holds(const void* address) const { return OffsetOf(address) < Bytes(); }

    // The slot of that index, live or free; null outside the pool.
    DCB* Slot(int index) const {
        return index >= 0 && index < capacity ? reinterpret_cast<DCB*>(base + ptrdiff_t{index} * stride) : nullptr;
    }
};

// Whether a slot that was freed since the last clear may be handed out again. Objects that are announced say kYes, as
// all do today; kNo is for those that every machine would create by itself, and that need the same handle everywhere.
enum class Reuse : bool { kNo, kYes };

// Allocates the pools, empty; ends the program when it cannot. Before it, and after dcb_PoolsFree, no pool has room.
void dcb_PoolsAlloc();
void dcb_PoolsFree();

// Zeroes every record and every used count.
void dcb_PoolsClear();

const DcbPool& dcb_Pool(PoolId pool);

// A free slot, null when the pool is full. It stays free until the caller sets its `type_index`.
DCB* dcb_PoolFindFree(PoolId pool, Reuse reuse);

// Zeroes the whole record of a slot, the pool's own members too, so that nothing of its last owner shows through.
// Call it on every slot that is taken, then set what must not stay 0: `seat_riders`, `player_no`, `weapon_index`.
// Of an object outside the pools it zeroes the DCB.
void dcb_ClearRecord(DCB& object);

// Sets the used count, held within the pool.
void dcb_PoolSetUsed(PoolId pool, int used);

// The handle of the record that holds that address; kNoHandle for null and outside the pools.
DcbHandle dcb_GetHandle(const void* address);

// The slot that a handle names, live or free. Safe for any value: null for kNoHandle and whatever names no slot.
DCB* dcb_FromHandle(DcbHandle handle);

// The same for an object that another machine announces: the pool's used count is raised to cover the slot.
DCB* dcb_ClaimHandle(DcbHandle handle);

// The index of the record that holds that address; -1 outside that pool.
int dcb_PoolIndexOf(const void* address, PoolId pool);

// True for the first byte of a record of any pool.
bool dcb_IsValidPointer(const void* address);

// The live objects of a pool, in slot order. Objects may be freed during the walk; those that are created beyond
// the used count at its start are not visited.
template <typename Record>
class LiveObjects {
public:
    explicit LiveObjects(const DcbPool& pool)
        : at_(pool.base), end_(pool.base + ptrdiff_t{pool.used} * pool.stride), stride_(pool.stride) {
        SkipFreeSlots();
    }

    struct End {};
    LiveObjects begin() const { return *this; }
    End end() const { return {}; }
    bool operator!=(End) const { return at_ != end_; }
    Record& operator*() const { return *reinterpret_cast<Record*>(at_); }
    void operator++() {
        at_ += stride_;
        SkipFreeSlots();
    }

private:
    void SkipFreeSlots() {
        while (at_ != end_ && (**this).type_index == 0) at_ += stride_;
    }

    std::byte* at_;
    std::byte* end_;
    ptrdiff_t stride_;
};

inline LiveObjects<DCB> dcb_Objects(PoolId pool) { return LiveObjects<DCB>(dcb_Pool(pool)); }
inline LiveObjects<PersonDcb> dcb_People() { return LiveObjects<PersonDcb>(dcb_Pool(PoolId::kPeople)); }
inline LiveObjects<VehicleDcb> dcb_Vehicles() { return LiveObjects<VehicleDcb>(dcb_Pool(PoolId::kVehicles)); }
inline LiveObjects<VehicleDcb> dcb_Statics() { return LiveObjects<VehicleDcb>(dcb_Pool(PoolId::kStatics)); }
