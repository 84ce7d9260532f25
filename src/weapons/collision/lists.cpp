// weapons/collision/lists.cpp
//
// Where the objects are, and who is near whom.
#include <bit>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "weapons/collide.h"

namespace {

constexpr int kStripShift = 20;  // 16 m

constexpr size_t kMaxStatics = CollideList::kMaxRows - 1;
constexpr int32_t kRoundingMargin = 0x1B504;  // a metre for the cut of the radius, 0.71 for that of the position

// How much may happen between two gatherings.
constexpr int32_t kPersonMargin = 4 * kFixOne;
constexpr int32_t kMoverMargin = 6 * kFixOne;

// Fast vehicles go farther than that meanwhile, and would miss each other.
constexpr int32_t kFarthestWay = 32 * kFixOne;
int32_t g_farthest_way = 0;  // of any vehicle

std::array<DCB*, kMaxCollidePairs> g_pairs;
size_t g_pair_count = 0;

void ForEachStrip(auto& strips, int32_t low, int32_t high, auto visit) {
    const int first = low >> kStripShift;
    const int last = first + static_cast<int>(std::min<size_t>((high >> kStripShift) - first, strips.size() - 1));
    for (int strip = first; strip <= last; ++strip) visit(strips[strip & (strips.size() - 1)]);
}

int32_t WholeMetres(int32_t length) { return length & -kFixOne; }

void ListStatics(bool buildings) {
    for (DCB& object : dcb_Statics()) {
        if (!object.def || (object.def->type == ItemType::kBuilding) != buildings) continue;
        if (CollideSet.statics.Rows().size() == kMaxStatics) return;
        const FixVec3 pos = object.loc.pos + FixVec3{kFixOne / 2, kFixOne / 2, kFixOne / 2};
        CollideSet.statics.Add({&object,
                                {WholeMetres(pos.x), WholeMetres(pos.y), WholeMetres(pos.z)},
                                WholeMetres(object.bound_radius + kRoundingMargin)});
    }
}

bool IsInWorld(const DCB& object) { return object.def && !object.flags.Has(DcbFlag::kHidden); }

void ListPool(PoolId pool, CollideList& list) {
    list.Clear();
    for (DCB& object : dcb_Objects(pool)) {
        if (IsInWorld(object)) list.Add({&object, object.loc.pos, object.bound_radius});
    }
}

int32_t WayUntilNextPairs(const DCB& object) {
    if (!object.def || !dcb_IsVehicle(object)) return 0;
    return static_cast<int32_t>(
        std::min(math_Length(object.vel) * (kTicksBetweenPairs + int64_t{1}), int64_t{kFarthestWay}));
}

void GatherPartners(DCB& object, int32_t margin) {
    const int32_t own_way = WayUntilNextPairs(object);
    const auto offer = [&](const CollideRow& row) {
        if (row.object == &object || g_pair_count == g_pairs.size()) return;
        const int32_t reach = object.bound_radius + std::max(margin, own_way + WayUntilNextPairs(*row.object));
        if (!math_WithinSphere(row.pos - object.loc.pos, reach + row.radius)) return;
        g_pairs[g_pair_count++] = row.object;
        ++object.pair_count;
    };

    object.pair_list = g_pairs.data() + g_pair_count;
    object.pair_count = 0;
    const FixBox box = FixBox::Around(object.loc.pos, object.bound_radius + std::max(margin, own_way + g_farthest_way));
    CollideSet.movers.ForEachIn(box, [&](const CollideRow& row) {
        if (!row.object->ammo_flags.Has(AmmoFlag::kNoAge)) offer(row);  // a placed charge is in nobody's way
    });
    CollideSet.statics.ForEachIn(box, offer);
}

}  // namespace

void CollideList::Clear() {
    if (count_ == 0) return;
    count_ = 0;
    x_strips_ = y_strips_ = {};
}

void CollideList::Add(const CollideRow& row) {
    if (count_ == rows_.size()) return;
    const auto mark = [index = count_](RowBits& strip) { strip[index / 64] |= uint64_t{1} << index % 64; };
    ForEachStrip(x_strips_, row.pos.x - row.radius, row.pos.x + row.radius, mark);
    ForEachStrip(y_strips_, row.pos.y - row.radius, row.pos.y + row.radius, mark);
    rows_[count_++] = row;
}

size_t CollideList::Find(const FixBox& box, std::span<uint16_t, kMaxRows> found) const {
    // Every round asks several times a tick, so no set of bits is copied: each word is joined where it is looked at.
    struct Between {
        std::array<const RowBits*, std::tuple_size_v<Strips>> strips;
        size_t count = 0;

        Between(const Strips& all, int32_t low, int32_t high) {
            ForEachStrip(all, low, high, [&](const RowBits& strip) { strips[count++] = &strip; });
        }
        uint64_t Word(size_t word) const {
            uint64_t bits = 0;
            for (size_t i = 0; i < count; ++i) bits |= (*strips[i])[word];
            return bits;
        }
    };
    const Between in_x(x_strips_, box.min.x, box.max.x), in_y(y_strips_, box.min.y, box.max.y);

    size_t count = 0;
    for (size_t word = 0; word < (count_ + 63) / 64; ++word) {
        for (uint64_t bits = in_x.Word(word) & in_y.Word(word); bits; bits &= bits - 1) {
            const size_t index = word * 64 + std::countr_zero(bits);
            found[count] = static_cast<uint16_t>(index);
            count += box.Overlaps(FixBox::Around(rows_[index].pos, rows_[index].radius)) ? 1 : 0;
        }
    }
    return count;
}

void collide_SortObjects() {
    CollideSet.statics.Clear();
    ListStatics(true);
    CollideSet.building_count = CollideSet.statics.Rows().size();
    ListStatics(false);
}

void collide_GatherObjects() {
    ListPool(PoolId::kVehicles, CollideSet.movers);
    ListPool(PoolId::kPeople, CollideSet.people);
}

void collide_GatherPairs() {
    CollideSet.ticks_since_pairs = 0;
    g_pair_count = 0;
    g_farthest_way = 0;
    for (const DCB& mover : dcb_Vehicles()) g_farthest_way = std::max(g_farthest_way, WayUntilNextPairs(mover));
    for (DCB& person : dcb_People()) GatherPartners(person, kPersonMargin);
    for (DCB& mover : dcb_Vehicles()) {
        // The run that it had belongs to another now.
        mover.pair_count = 0;
        if (IsInWorld(mover) && !dcb_IsEWeapCarrier(mover)) GatherPartners(mover, kMoverMargin);
    }
}

void collide_BuildLists() {
    collide_SortObjects();
    collide_GatherObjects();
    collide_GatherPairs();
}

void collide_ClearLists() {
    for (CollideList* list : {&CollideSet.people, &CollideSet.movers, &CollideSet.statics}) list->Clear();
    CollideSet.building_count = 0;
    CollideSet.ticks_since_pairs = 0;
    g_pair_count = 0;
}
