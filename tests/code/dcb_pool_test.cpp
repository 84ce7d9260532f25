// tests/code/dcb_pool_test.cpp
#include "code/dcb_pool.h"

#include <gmock/gmock.h>

#include <cstring>

#include "code/items/itemdef.h"
#include "code/netstream.h"
#include "tests/support/object_pools.h"
#include "tests/support/scratch_folder.h"
#include "weapons/rounds.h"

namespace {

void Free(DCB& object) {
    dcb_ClearRecord(object);
    object.freed = 1;
}

// Otherwise the objects of a mission get different handles on host and client.
TEST(DcbPool, HandsOutAFreedSlotOnlyWhenReuseIsAllowed) {
    const ObjectPools pools;
    for (int i = 0; i < 5; ++i) pools.Add(PoolId::kVehicles);
    Free(*dcb_FromHandle(0x1003));

    EXPECT_EQ(dcb_GetHandle(dcb_PoolFindFree(PoolId::kVehicles, Reuse::kNo)), 0x1005);
    EXPECT_EQ(dcb_GetHandle(dcb_PoolFindFree(PoolId::kVehicles, Reuse::kYes)), 0x1003);
    EXPECT_EQ(dcb_Pool(PoolId::kVehicles).used, 6);
}

TEST(DcbPool, AFullPoolRefusesUntilItIsCleared) {
    const ObjectPools pools;
    for (int i = 0; i < 256; ++i) pools.Add(PoolId::kPeople).hit_points = 7;
    EXPECT_EQ(dcb_PoolFindFree(PoolId::kPeople, Reuse::kYes), nullptr);

    dcb_PoolsClear();
    EXPECT_EQ(dcb_GetHandle(dcb_PoolFindFree(PoolId::kPeople, Reuse::kNo)), 0);
    EXPECT_EQ(dcb_FromHandle(255)->hit_points, 0);
}

// A peer or a saved game can send any of these values.
TEST(DcbPool, EveryHandleNamesItsOwnSlotOrNothing) {
    const ObjectPools pools;
    const int capacities[16] = {256, 1200, 1200, 768, 128};
    for (int value = 0; value <= 0xFFFF; ++value) {
        const auto handle = static_cast<DcbHandle>(value);
        DCB* slot = dcb_FromHandle(handle);
        ASSERT_EQ(slot != nullptr, (value & 0xFFF) < capacities[value >> 12]) << value;
        ASSERT_EQ(dcb_ClaimHandle(handle), slot);
        if (!slot) continue;

        const DcbPool& pool = dcb_Pool(kAllPools[value >> 12]);
        ASSERT_EQ(pool.used, (value & 0xFFF) + 1);
        ASSERT_EQ(dcb_GetHandle(slot), handle);
        ASSERT_EQ(slot->type_index, 0) << "overlaps an earlier slot";
        std::memset(slot, 0xFF, pool.stride);
    }
    for (const PoolId pool : kAllPools) EXPECT_EQ(dcb_Pool(pool).used, dcb_Pool(pool).capacity);

    dcb_PoolSetUsed(PoolId::kMarkers, 100000);
    EXPECT_EQ(dcb_Pool(PoolId::kMarkers).used, 768);

    dcb_PoolsFree();
    EXPECT_EQ(dcb_FromHandle(0), nullptr);
    EXPECT_EQ(dcb_PoolFindFree(PoolId::kPeople, Reuse::kYes), nullptr);
}

TEST(DcbPool, TellsRecordsFromOtherAddresses) {
    const ObjectPools pools;
    const auto* fifth = reinterpret_cast<const std::byte*>(dcb_FromHandle(0x1005));
    const DcbPool& vehicles = dcb_Pool(PoolId::kVehicles);
    const DCB outsider{};
    const struct {
        const void* address;
        DcbHandle handle;
        int index_among_vehicles;
        bool valid;
    } cases[] = {
        {fifth, 0x1005, 5, true},
        {fifth + 4, 0x1005, 5, false},
        {dcb_Pool(PoolId::kStatics).base, 0x2000, -1, true},
        {vehicles.base - 1, kNoHandle, -1, false},
        {vehicles.base + vehicles.Bytes(), kNoHandle, -1, false},
        {&outsider, kNoHandle, -1, false},
        {nullptr, kNoHandle, -1, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(dcb_GetHandle(c.address), c.handle);
        EXPECT_EQ(dcb_PoolIndexOf(c.address, PoolId::kVehicles), c.index_among_vehicles);
        EXPECT_EQ(dcb_IsValidPointer(c.address), c.valid);
    }
}

TEST(DcbPool, AWalkVisitsTheLiveObjectsAndSurvivesTheirEnd) {
    const ObjectPools pools;
    for (int ssn = 0; ssn < 6; ++ssn) pools.Add(PoolId::kStatics).ssn = ssn;
    Free(*dcb_FromHandle(0x2000));
    Free(*dcb_FromHandle(0x2005));

    std::vector<int> seen;
    for (VehicleDcb& object : dcb_Statics()) {
        seen.push_back(object.ssn);
        if (object.ssn != 2) continue;
        Free(object);
        Free(*dcb_FromHandle(0x2003));
        pools.Add(PoolId::kStatics).ssn = 9;
    }
    EXPECT_THAT(seen, testing::ElementsAre(1, 2, 4));
}

// Otherwise a severed limb inherits the respawns of the soldier who had its slot, and stands up.
TEST(DcbPool, ClearingARecordReachesThePoolsOwnMembersAndNoNeighbour) {
    const ObjectPools pools;
    PersonDcb& first = *AsPerson(&pools.Add(PoolId::kPeople));
    const DCB& second = pools.Add(PoolId::kPeople);
    first.respawns = 3;
    first.spawner = &first;

    dcb_ClearRecord(first);
    EXPECT_EQ(first.respawns, 0);
    EXPECT_EQ(first.spawner, nullptr);
    EXPECT_EQ(second.type_index, 1);
}

// A soldier's class on a marker would otherwise write into the next marker.
TEST(Dcb, ACastSucceedsOnlyInThePoolsThatHoldTheRecord) {
    const ObjectPools pools;
    for (const PoolId pool : kAllPools) {
        DCB& object = pools.Add(pool);
        EXPECT_EQ(AsPerson(&object) != nullptr, pool == PoolId::kPeople);
        EXPECT_EQ(AsVehicle(&object) != nullptr, pool == PoolId::kVehicles || pool == PoolId::kStatics);
    }
    RoundSlot round{};
    EXPECT_EQ(AsVehicle(&round), nullptr);
    EXPECT_EQ(AsPerson(static_cast<DCB*>(nullptr)), nullptr);

    ItemDefS item{};
    item.name = "Misplaced";
    DCB& marker = pools.Add(PoolId::kMarkers, &item);
    EXPECT_THAT(ErrorsOf([&] { EXPECT_EQ(dcb_RequirePerson(marker), nullptr); }), testing::HasSubstr("Misplaced"));
    EXPECT_EQ(ErrorsOf([&] { EXPECT_EQ(dcb_RequireVehicle(marker), nullptr); }), "");
}

TEST(Dcb, TakesItsKindFromItsItem) {
    const struct {
        ItemType type;
        FlagSet<ItemAttrib> attrib;
        std::array<bool, 4> vehicle_person_powerup_gun;
    } cases[] = {
        {ItemType::kVehicle, ItemAttrib::kEWeap, {true, false, false, false}},
        {ItemType::kPerson, ItemAttrib::kPowerup, {false, true, false, false}},
        {ItemType::kObject, ItemAttrib::kPowerup, {false, false, true, false}},
        {ItemType::kObject, ItemAttrib::kEWeap, {false, false, false, true}},
    };
    DCB object{};
    const auto kinds = [&] {
        return std::array{dcb_IsVehicle(object), dcb_IsPerson(object), dcb_IsPowerup(object),
                          dcb_IsEWeapCarrier(object)};
    };
    EXPECT_THAT(kinds(), testing::Each(false));
    for (const auto& c : cases) {
        ItemDefS item{.type = c.type, .attrib = c.attrib};
        object.def = &item;
        EXPECT_EQ(kinds(), c.vehicle_person_powerup_gun);
    }
}

// Otherwise half a state goes out, or a class writes past the packet.
TEST(StateStream, DropsWhatDoesNotFitAndRemembersIt) {
    DCB object{};
    std::vector<uint8_t> room(5);
    StateStream stream{.object = object, .mode = StateMode::kClientWrites, .out = BoundedWriter(room)};
    stream.out.U16(0x1005);
    EXPECT_TRUE(stream.Ok());

    stream.out.I32(-1);
    stream.out.U8(7);
    EXPECT_FALSE(stream.Ok());
    EXPECT_EQ(stream.out.Written().size(), 2u);
    EXPECT_THAT(room, testing::ElementsAre(5, 0x10, 0, 0, 0));
}

}  // namespace
