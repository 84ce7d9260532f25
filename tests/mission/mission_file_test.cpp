// tests/mission/mission_file_test.cpp
#include <cstring>

#include "ai/ai_record.h"
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/gun_groups.h"
#include "core/files/crc32.h"
#include "mission/areas.h"
#include "mission/create_object.h"
#include "mission/groups.h"
#include "mission/loadout.h"
#include "mission/mission.h"
#include "mission/object_record.h"
#include "mission/placement_rec.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "settings/weapon_list.h"
#include "tests/mission/small_world.h"
#include "tests/support/damage.h"

namespace {

using namespace std::string_view_literals;
using testing::HasSubstr;

constexpr size_t kFirstRecord = sizeof(MissionHeader);

template <class T>
Bytes With(Bytes file, size_t offset, T value) {
    std::memcpy(&file.at(offset), &value, sizeof value);
    return file;
}

DCB& Slot(PoolId pool, int index) { return *dcb_Pool(pool).Slot(index); }

int LiveIn(PoolId pool) {
    int count = 0;
    for ([[maybe_unused]] const DCB& object : dcb_Objects(pool)) ++count;
    return count;
}

// The size and the sum were worked out from the layout by hand: a builder and a loader that agreed on a wrong one
// would read nobody else's missions.
TEST(MissionFile, TheBuilderWritesTheLayoutAndTheLoaderFillsTheSlots) {
    const SmallWorld world;
    const Bytes file = world.Build(RangeWith(kRangeEvents));
    ASSERT_EQ(file.size(), 21884u);
    EXPECT_EQ(sys_Crc32(ByteSpan(file).first(616)), 0x0D45EE6Au);
    ASSERT_TRUE(world.LoadFile(file));
    ASSERT_TRUE(mission_Open("x.bms", false));
    EXPECT_EQ(mission_GetCrc(), 0xEDF3C258u);

    EXPECT_EQ(BmsHeader.name.view(), "Range One");
    EXPECT_EQ(Slot(PoolId::kVehicles, 0).loc, (Placement{Metres(262, -262, 10), 0}));
    const DCB& player = Slot(PoolId::kPeople, 0);
    EXPECT_EQ(std::tuple(player.def->type_id, player.char_class, player.loc.yaw), std::tuple(5000, 1, kQuarterTurn));
    EXPECT_TRUE(player.flags.Has(DcbFlag::kPlayer));

    const DCB& raider = Slot(PoolId::kPeople, 3);
    const PlacementRec& orders = *raider.placement_rec;
    EXPECT_EQ(std::tuple(raider.ssn, raider.team, raider.loc.yaw, raider.think_timer),
              std::tuple(13, 2, -kQuarterTurn, 44));
    EXPECT_EQ(std::tuple(orders.close_range, orders.sight_range, orders.fire_range),
              std::tuple(20 << 16, 150 << 16, 120 << 16));
    EXPECT_EQ(std::tuple(orders.aim_error, orders.fire_interval, orders.skill[0]), std::tuple(15, 124, 0x8000));
}

TEST(MissionFile, WhatIsNoWholeMissionIsRefusedAndLeavesNothing) {
    const SmallWorld world;
    const Bytes file = world.Build(RangeWith(kRangeEvents));
    const Bytes refused[] = {With(file, 0, 'b'),
                             With<int8_t>(file, 3, 18),
                             With<int8_t>(file, 3, -128),
                             Bytes(file.begin(), file.begin() + 900),
                             Bytes(file.begin(), file.end() - 5),
                             Bytes(file.begin(), file.end() - 1),
                             With<int32_t>(file, file.size() - 4, 1)};
    for (const Bytes& bytes : refused) {
        ASSERT_TRUE(world.LoadFile(file));
        EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(world.LoadFile(bytes)); }), HasSubstr("x.bms: "));
        EXPECT_EQ(LiveIn(PoolId::kPeople) + LiveIn(PoolId::kVehicles), 0);
        EXPECT_EQ(BmsHeader.name.view(), "No Name Loaded");
    }
    EXPECT_TRUE(world.LoadFile(ByteSpan(file).first(file.size() - 4)));  // it has no zones

    ErrorsOf([] { EXPECT_FALSE(mission_Open("missing.bms", false)); });
    EXPECT_EQ(mission_GetCrc(), kNoMissionCrc);
}

TEST(MissionFile, ALooseMissionBesideTheArchivesOpensWithoutAChecksum) {
    const SmallWorld world;
    world.Put("own.bms", world.Build(RangeWith("weapon WPN_A 1 2\navailable WPN_B 0")));
    world.Mount({});
    EXPECT_TRUE(mission_Open("own.bms", true));
    EXPECT_EQ(mission_GetCrc(), kNoMissionCrc);
    EXPECT_EQ(mission_ReadHeader("own.bms")->designer.view(), "Builder");
    EXPECT_FALSE(mission_ReadHeaderArchive("own.bms"));
    EXPECT_EQ(mission_ReadHeaderPlain("own.bms")->loadout, "WPN_A\0001\0002\0-1\0\0"sv);
    EXPECT_TRUE(mission_ReadHeaderPlain("own.bms")->availability.starts_with("WPN_B\0000\0\0"sv));
}

TEST(MissionFile, RecordsBeyondAPoolAreReadPast) {
    const SmallWorld world;
    Bytes file = With<int32_t>(world.Build(RangeWith(kRangeEvents)), offsetof(MissionHeader, item_count), 1300);
    const Bytes jeep(file.begin() + kFirstRecord, file.begin() + kFirstRecord + sizeof(MissionObjectRec));
    for (int i = 1; i < 1300; ++i) file.insert(file.begin() + kFirstRecord, jeep.begin(), jeep.end());

    EXPECT_THAT(ErrorsOf([&] { EXPECT_TRUE(world.LoadFile(file)); }), HasSubstr("Too many items 1300 (max is 1200)"));
    EXPECT_EQ(std::pair(LiveIn(PoolId::kVehicles), LiveIn(PoolId::kPeople)), std::pair(1200, 4));
}

TEST(MissionFile, ARecordThatHasNoPlaceInThisGameLeavesItsSlotFree) {
    const SmallWorld world;
    const struct {
        const char* line;
        bool alone, in_network_of_3;
    } cases[] = {
        {"start 0 0", true, false},
        {"place Raider 0 0 single_only", true, false},
        {"place Raider 0 0 network_only", false, true},
        {"place Raider 0 0 players 3 3", false, true},
        {"place Raider 0 0 players 4 8", false, false},
        {"place Raider 0 0 players 1 2", false, false},
        {"place Raider 0 0 side 3", false, false},
    };
    NetGame.server_player_count = 3;
    for (const auto& c : cases) {
        for (const bool networked : {false, true}) {
            NetGame.networked = networked;
            ASSERT_TRUE(world.LoadFile(world.Build(std::string("flat 0\n") + c.line + "\nplace Raider 0 0 key 5")));
            EXPECT_EQ(Slot(PoolId::kPeople, 0).type_index != 0, networked ? c.in_network_of_3 : c.alone) << c.line;
            EXPECT_EQ(Slot(PoolId::kPeople, 1).ssn, 5);
        }
    }

    NetGame.networked = false;
    ASSERT_TRUE(world.LoadFile(world.Build("flat 0\nstart 0 0\nstart 1 1")));
    EXPECT_EQ(LiveIn(PoolId::kPeople), 1);
    for (const int32_t unknown_or_a_soldier : {7777, 4600}) {
        const Bytes file = With(world.Build("flat 0\nplace Jeep 0 0"), kFirstRecord, unknown_or_a_soldier);
        EXPECT_THAT(ErrorsOf([&] { world.LoadFile(file); }), HasSubstr(std::to_string(unknown_or_a_soldier)));
        EXPECT_EQ(LiveIn(PoolId::kVehicles), 0);
    }
}

TEST(MissionFile, AHostMayDoWithoutComputerSoldiersButNotInACooperativeGame) {
    const SmallWorld world;
    NetGame.networked = true;
    ServerSettings.enable_ai = 0;
    for (const auto& [type, people] : {std::pair(GameType::kTeamDeathmatch, 0), {GameType::kCoopVariant, 1}}) {
        NetGame.game_type = type;
        ASSERT_TRUE(world.LoadFile(world.Build("flat 0\nplace Raider 0 0\nplace Jeep 0 0")));
        EXPECT_EQ(std::pair(LiveIn(PoolId::kPeople), LiveIn(PoolId::kVehicles)), std::pair(people, 1));
    }
    ServerSettings = {};
}

TEST(MissionFile, ObjectsGetTheirNamesOrdersGunsAndDoors) {
    const SmallWorld world;
    world.Start(R"(
        flat 0
        night
        place Truck 5 6 key 1 heading 33 side 2 group 9 hover indestructible ai convoy12
        place Shed 0 0 key 2
        place Gate 0 0 key 3
        place Raider 1 2 key 4 called "Sergeant Moss" route rounds from_point 1 blind berserk guard closes 0 alert red
        route rounds 10 10, 20 10 radius 4 wait 3
        route post 30 30
        goal "Old mill" 7 7 radius 0 with_next
        place Shed 0 0 objective 1 called "The gate"
        location "The ford" 8 8)");

    const DCB& truck = Object(1);
    EXPECT_EQ(truck.placement_rec->ai_name.view(), "convoy12");
    EXPECT_EQ(GunGroups[truck.gun_group].members.Count(), 3);
    for (const int mount : {0, 1}) {
        const VehicleDcb& gun = *AsVehicle(&Slot(PoolId::kVehicles, 1 + mount));
        EXPECT_EQ(std::tuple(gun.parent, gun.mount_index, gun.team, gun.mission_group),
                  std::tuple(&truck, mount, 2, 9));
        EXPECT_EQ(gun.loc, truck.loc);
        EXPECT_TRUE(gun.flags.Has(DcbFlag::kIndestructible));
    }
    EXPECT_EQ(MissionGroups[9].total, 3);

    EXPECT_EQ(std::pair(Object(2).hit_points, Object(2).destroy_state), std::pair(int16_t{1}, kIndestructibleState));
    EXPECT_EQ(animstate_OfDoor(Object(2), 0), nullptr);
    EXPECT_NE(animstate_OfDoor(Object(3), 1), nullptr);

    const DCB& soldier = Object(4);
    const PlacementRec& orders = *soldier.placement_rec;
    EXPECT_EQ(soldier.name.view(), "Sergeant Moss");
    EXPECT_EQ(orders.flags, (FlagSet{PlacementFlag::kBlind, PlacementFlag::kHostileToAll}));
    EXPECT_TRUE(soldier.flags.Has(DcbFlag::kOnGuard));
    EXPECT_EQ(std::tuple(orders.home, orders.close_range, orders.skill[0], orders.alert),
              std::tuple(Metres(1, 2, 0), 150 << 16, 0x599A, kAlertRed));
    const DCB& point = *mission_Waypoint(orders.order, orders.order_key);
    EXPECT_EQ(std::tuple(point.loc.pos, point.bound_radius, point.state_timer),
              std::tuple(Metres(20, 10, 0), 4 << 16, 186));
    EXPECT_FALSE(WaypointGroups[1].flags.Has(WaypointFlag::kEndsAtLast));
    EXPECT_TRUE(WaypointGroups[2].flags.Has(WaypointFlag::kEndsAtLast));

    const DCB& goal = Slot(PoolId::kMarkers, 0);
    EXPECT_EQ(std::tuple(goal.name.view(), goal.bound_radius, goal.goal_chain), std::tuple("Old mill"sv, 0x8000, 1));
    EXPECT_EQ(MissionPlaces.location_names[Slot(PoolId::kMarkers, 1).location].view(), "The ford");
}

// The AI's records are cleared once the mission is loaded: whoever had one already would end the game.
TEST(MissionFile, VehiclesThatAnItemMountsGetTheirMindsWithAllTheOthers) {
    const SmallWorld world(
        "begin Ferry|id 101305|type vehicle|attrib: Aidata|ai_function cveh|"
        "addeweap bow 101300|addeweap deck 101305|end\n");
    ASSERT_TRUE(world.LoadFile(world.Build("flat 0\nplace Ferry 0 0 key 1")));
    EXPECT_EQ(LiveIn(PoolId::kVehicles), 3);
    for (const DCB& vehicle : dcb_Vehicles()) EXPECT_FALSE(vehicle.ai);
    world.StartLoaded();
    for (const DCB& vehicle : dcb_Vehicles()) EXPECT_TRUE(vehicle.ai && vehicle.ai->owner == &vehicle);
}

TEST(MissionFile, WhatAnItemMountsBringsItsOwnGunsUnlessItIsMountedOnItsLike) {
    const SmallWorld world("begin Ship|id 101306|type vehicle|addeweap deck 101301|addeweap boat 101306|end\n");
    ASSERT_TRUE(world.LoadFile(world.Build("flat 0\nplace Ship 0 0 key 1")));
    EXPECT_EQ(LiveIn(PoolId::kVehicles), 5) << "a ship, her boat, and a truck with two guns on her deck";
}

TEST(MissionFile, RoutePointsWithoutAMarkerRepeatTheirNeighbour) {
    const SmallWorld world;
    ASSERT_TRUE(world.LoadFile(world.Build("flat 0\nroute a 0 0, 1 1")));
    WaypointGroups[1] = {{}, 4, {700, 1, -5, 0}};
    WaypointGroups[2] = {{}, 2, {9, 9}};
    WaypointGroups[3].count = -1;
    mission_MendWaypoints();
    EXPECT_THAT(std::span(WaypointGroups[1].points).first(4), testing::ElementsAre(1, 1, 1, 0));
    EXPECT_EQ(std::pair(WaypointGroups[2].count, WaypointGroups[3].count), std::pair(0, 32));
}

TEST(MissionFile, ZonesAreOrderedTheLastCountsAndNoneLeadsOutOfTheFolder) {
    const SmallWorld world;
    Bytes file = world.Build(
        "zone mission ../evil 0 0 1 1\nzone mission harbour2 0 0 1 1\n"
        "zone heal 1 0 0 10 10\nzone heal -2 4 4 6 6");
    std::swap_ranges(file.end() - 36, file.end() - 24, file.end() - 24);
    ASSERT_TRUE(world.LoadFile(file));
    EXPECT_EQ(mission_ZoneAt(Metres(5, 5, 0), ZoneKind::kHeal)->value, -2);
    EXPECT_EQ(mission_ZoneAt(Metres(4, 5, 0), ZoneKind::kHeal)->value, 1);
    EXPECT_EQ(mission_ZoneAt(Metres(5, 5, 0), ZoneKind::kMana), nullptr);
    EXPECT_EQ(mission_ZoneFileName(mission_Zones()[0]), std::nullopt);
    EXPECT_EQ(mission_ZoneFileName(mission_Zones()[1]), "harbour2.bms");
}

TEST(MissionFile, TheLoadoutIsCompletedAndFiltered) {
    EXPECT_EQ(loadout_Normalise("WPN_A\0001\0002\0WPN_B\0001\0002\0003\0\0"sv),
              "WPN_A\0001\0002\0-1\0WPN_B\0001\0002\0003\0\0"sv);
    EXPECT_EQ(loadout_Normalise("WPN_A\0001"sv), "WPN_A\0001\0-1\0-1\0\0"sv);
    std::string endless;
    while (endless.size() < 4000) endless += "W\0001\0002\0"sv;
    EXPECT_EQ(loadout_Normalise(endless).size(), 2044u);

    const SmallWorld world;
    world.PutText("weapon.def", "weapon WPN_A\nend\nweapon WPN_B\nend\n");
    wpndef_Load();
    const Bytes file = world.Build("weapon WPN_A 2\nweapon wpn_b 3\nweapon WPN_UNKNOWN");
    ASSERT_TRUE(world.LoadFile(file));
    EXPECT_EQ(loadout_Read(GameRecord.loadout), (std::vector<LoadoutItem>{{"WPN_KNIFE"}}));
    GameRecord.weapon_availability[wpndef_FindByName("WPN_B").value()] = kWeaponAlways;
    ASSERT_TRUE(world.LoadFile(file));
    EXPECT_EQ(loadout_Read(GameRecord.loadout), (std::vector<LoadoutItem>{{"wpn_b", 3}}));
}

TEST(MissionFile, GameTypeTimeBonusAndUsageReport) {
    EXPECT_EQ(mission_GameTypeFromFlags(MissionFlag::kNight), -1);
    EXPECT_EQ(mission_GameTypeFromFlags({MissionFlag::kCoop, MissionFlag::kDeathmatch}), 11);

    const SmallWorld world;
    world.Start(kRangeObjects);
    EXPECT_EQ(mission_TimeBonusScore(450 * 62, 100), 10);
    EXPECT_EQ(mission_TimeBonusScore(900 * 62, 100), 0);
    EXPECT_EQ(mission_TimeBonusScore(0, -100), 0);

    mission_WriteObjectUsage("x.old.bms");
    EXPECT_THAT(world.Read("x.nfo"), testing::AllOf(HasSubstr("(people and players)        :\t4\r\n"),
                                                    HasSubstr("type id-0004600  count-0003  Raider \r\n")));
}

TEST(MissionFile, NoDamageUpsetsTheLoaderOrTheFirstTicks) {
    const SmallWorld world;
    const Bytes file = world.Build(RangeWith(R"(
weapon WPN_A
available WPN_A 1
place Truck 0 0 route a group 3
place Gate 0 0 group 3
route a 1 1, 2 2 wait 1
marker m 3 3 effect smoke
location Here 4 4
area yard 0 0 300 -300 boundary
zone heal 1 0 0 5 5
when player in yard or group 2 reached a point 1 do
    open group 3, send group 2 along a, set side 2 in yard alert red, move object 11 to m, achieve clear
when object 11 sees object 12 within 50 again 1 do variable 1 + 1, paradrop for object 11 at m, rearm event 0)"));

    // The tables of routes and groups are long and nearly empty: their first rows stand for the rest.
    const size_t heap = (mission_Clear(), HeapBytesInUse());
    const size_t gap_end = file.size() - 600, gap = gap_end - 19000;
    Bytes short_file = file;
    short_file.erase(short_file.begin() + gap, short_file.begin() + gap_end);
    ErrorsOf([&] {
        ForEachDamage(short_file, [&](Bytes bytes) {
            if (bytes.size() > gap) bytes.insert(bytes.begin() + gap, file.begin() + gap, file.begin() + gap_end);
            if (!world.LoadFile(bytes)) return;
            world.StartLoaded();
            world.Tick(8);
        });
    });
    ASSERT_TRUE(world.LoadFile(file));
    mission_Clear();
    EXPECT_EQ(HeapBytesInUse(), heap);
}

}  // namespace
