// tests/mission/project_test.cpp
#include "mission/project/project.h"

#include "code/items/itemdef.h"
#include "mission/create_object.h"
#include "mission/script/values.h"
#include "mission/script/wac.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "terrain/ground/tiles.h"
#include "terrain/sky/env_def.h"
#include "tests/mission/stage.h"
#include "tests/support/damage.h"
#include "tests/support/project_file.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr std::string_view kProject = R"(<VELD_PROJECT>
<MISSION_NAME>A name that is longer than the header's field</MISSION_NAME><DESIGNER_NAME>Moss</DESIGNER_NAME>
<MAP_TYPE> COOP </MAP_TYPE><MAP_ATTRIB>X SP_RESPAWN</MAP_ATTRIB><UNKNOWN>1</UNKNOWN>
<TERRAIN><TERRAIN_FILE>test</TERRAIN_FILE><WATER_LEVEL>1.5</WATER_LEVEL><WATER_COLOR>0x102030</WATER_COLOR>
  <FOG_DISTANCE>0.9</FOG_DISTANCE><TIME_OF_DAY>0x68000</TIME_OF_DAY><SKY_HEIGHT>2.5</SKY_HEIGHT></TERRAIN>
<TERRAIN_TILES><TILESET>own</TILESET><TILE>32 16 4 7</TILE></TERRAIN_TILES>
<AREA_TRIGGER><ID>40</ID><TYPE_ID>6006</TYPE_ID><POSITION><X>1</X><Z>2</Z><X2>3</X2><Z2>4</Z2></POSITION></AREA_TRIGGER>
<MARKER><ID>41</ID><TYPE_ID>6006</TYPE_ID><RADIUS>3</RADIUS></MARKER>
<MARKER><TYPE_ID>5305</TYPE_ID><TEAM>1</TEAM></MARKER>
<ai><ID>65547</ID><TYPE_ID>4600</TYPE_ID><ATTRIBUTES>BLIND ACTIVE COWARD</ATTRIBUTES><ACCURACY1>70</ACCURACY1>
  <VISION_RANGE>80</VISION_RANGE><RADIUS>9</RADIUS><POSITION><X>1.5</X><Y>2</Y><Z>3</Z><THETA>90</THETA></POSITION></ai>
<VEHICLE><ID>20</ID><TYPE_ID>1301</TYPE_ID><AIP>long.convoy.aip</AIP>
  <POSITION><X>50</X><Y>33</Y><Z>60</Z><THETA>270</THETA><ABSOLUTE>TRUE</ABSOLUTE></POSITION></VEHICLE>
<STATIC><TYPE_ID>7777</TYPE_ID></STATIC><STATIC><ID>30</ID><TYPE_ID>1304</TYPE_ID></STATIC>
<WAYPOINT_LIST><ID>3</ID><MEMBERS>41 99 40</MEMBERS><ATTRIBUTES>NAV LOOP</ATTRIBUTES></WAYPOINT_LIST>
<WAYPOINT_LIST><ID>4</ID><MEMBERS>41</MEMBERS><ATTRIBUTES>LOOP</ATTRIBUTES></WAYPOINT_LIST>
<WAYPOINT_LIST><ID>128</ID><MEMBERS>41</MEMBERS></WAYPOINT_LIST>
<GROUP><NAME>Convoy</NAME><MEMBERS>20
  11 99</MEMBERS></GROUP>
</VELD_PROJECT>)";

void ExpectTheProject(const SmallWorld& world) {
    mission_PlaceOnTerrain();
    world.PutText("x.wac", "");
    world.StartLoaded();
    EXPECT_EQ(BmsHeader.flags, (FlagSet{MissionFlag::kCoop, MissionFlag::kRespawn, MissionFlag::kWaterLevel}));
    EXPECT_EQ(std::tuple(BmsHeader.name.view().size(), BmsHeader.water_level, BmsHeader.water_color[0]),
              std::tuple(31, 3, 0x10));
    EXPECT_EQ(std::tuple(EnvDef.clock, EnvDef.sky_height.current), std::tuple(kClockHour * 13 / 2, 0x28000));
    const TileEntry tile = polytrn_Tiles().front();
    EXPECT_EQ(std::tuple(tile.x, tile.y, tile.cell, tile.flags), std::tuple(16 << 16, -32 * kFixOne, 7, 4));

    EXPECT_TRUE(LocalPlayer.dcb);
    EXPECT_EQ(Raider().loc, (Placement{Metres(3, -1.5, 12), 0x3FFFFFFF}));
    EXPECT_EQ(std::tuple(Orders().flags.Bits(), Orders().aim_error_new, Orders().fire_range, Raider().zone_radius),
              std::tuple(9, 30, 80 << 16, 0));
    EXPECT_EQ(Object(20).loc, (Placement{Metres(60, -50, 33), -kQuarterTurn - 1}));
    EXPECT_EQ(Object(20).placement_rec->ai_name.view(), "long.con");
    EXPECT_EQ(dcb_Pool(PoolId::kVehicles).Slot(2)->loc.pos, Object(20).loc.pos);  // its second gun
    EXPECT_EQ(dcb_GetHandle(&Object(30)), 0x2000);
    EXPECT_EQ(dcb_Pool(PoolId::kMarkers).Slot(1)->loc.pos, Metres(4, -3, 10));

    EXPECT_THAT(std::span(WaypointGroups[3].points).first(WaypointGroups[3].count), ElementsAre(2, 2, 0));
    EXPECT_EQ(std::pair(WaypointGroups[3].flags.Bits(), WaypointGroups[4].flags.Bits()), std::pair(0u, 1u));
    EXPECT_THAT(WacGroups.at(1).members,
                ElementsAre(wac_ObjectValue(&Object(20)), wac_ObjectValue(&Raider()), kNoHandle));
}

TEST(Project, PlainOrCompressedItPlacesTheSameWorld) {
    const SmallWorld world;
    world.LoadFlatGround();
    const std::pair<const char*, Bytes> files[] = {{"x.npj", ToBytes(kProject)},
                                                   {"x.npz", CompressProject(kProject)},
                                                   {"X.NPZ", CompressProject(kProject, "Packed")}};
    for (const auto& [name, bytes] : files) {
        world.Put("x.npz", {});
        world.Put(name, bytes);
        ASSERT_TRUE(npz_LoadMission(name, true)) << name;
        ExpectTheProject(world);
    }
}

TEST(Project, InANetworkGameItsPlayersBeginAtItsStart) {
    const SmallWorld world;
    world.LoadFlatGround();
    NetGame.networked = true;
    world.PutText("x.npj", R"(<VELD_PROJECT>
<MARKER><TYPE_ID>5305</TYPE_ID><TEAM>1</TEAM><POSITION><X>50</X><Y>3</Y><Z>60</Z><THETA>90</THETA></POSITION></MARKER>
<MARKER><TYPE_ID>5305</TYPE_ID><TEAM>2</TEAM>
  <POSITION><X>70</X><Y>3</Y><Z>80</Z><ABSOLUTE>TRUE</ABSOLUTE></POSITION></MARKER></VELD_PROJECT>)");
    ASSERT_TRUE(npz_LoadMission("x.npj", true));
    mission_PlaceOnTerrain();
    const std::span<const PlayerStart> starts = mission_PlayerStarts();
    ASSERT_EQ(starts.size(), 2u);
    EXPECT_EQ(std::pair(starts[0].loc, starts[0].team), std::pair(Placement{Metres(60, -50, 13), 0x3FFFFFFF}, 1));
    EXPECT_EQ(std::pair(starts[1].loc, starts[1].team), std::pair(Placement{Metres(80, -70, 3)}, 2));
}

TEST(Project, TheMissionListReadsItsNameAndType) {
    const SmallWorld world;
    world.PutText("a.npj", kProject);
    world.Put("b.npz", CompressProject(kProject, "Packed", MissionFlag::kFlagball));
    world.Put("c.npz", CompressProject(kProject));
    const auto look = [](const char* file) {
        const MissionHeader header = npz_ReadHeader(file, false).value();
        return std::tuple(std::string(header.name).substr(0, 6), std::string(header.designer), header.flags.Bits());
    };
    EXPECT_EQ(look("a.npj"), std::tuple("A name", "Moss", 0x1000000));
    EXPECT_EQ(look("b.npz"), std::tuple("Packed", "Editor", 0x8000000));
    EXPECT_EQ(look("c.npz"), std::tuple("", "", 0));
}

TEST(Project, WhatIsNoProjectIsRefusedAndLeavesNothing) {
    const SmallWorld world;
    Bytes huge = CompressProject(kProject);
    std::fill_n(huge.begin() + 4, 4, 0xFF);
    const Bytes refused[] = {
        ToBytes(kProject),
        ToBytes("1ZPN and no more than this"),
        huge,
        CompressProject("<MENU></MENU>"),
        CompressProject(""),
        CompressProject(
            "<VELD_PROJECT><AI><TYPE_ID>4600</TYPE_ID></AI><MARKER><TYPE_ID>7</TYPE_ID></MARKER></VELD_PROJECT>")};
    for (const Bytes& bytes : refused) {
        world.Put("x.npz", bytes);
        EXPECT_THAT(ErrorsOf([] { EXPECT_FALSE(npz_LoadMission("x.npz", false)); }), HasSubstr("x.npz: "));
        EXPECT_EQ(dcb_Pool(PoolId::kPeople).Slot(0)->type_index, 0);
    }
}

TEST(Project, NoDamageUpsetsTheLoader) {
    const SmallWorld world;
    world.LoadFlatGround();
    for (const auto& [name, file] :
         {std::pair("x.npj", ToBytes(kProject)), std::pair("x.npz", CompressProject(kProject, "P"))}) {
        ErrorsOf([&] {
            ForEachDamage(file, [&](const Bytes& bytes) {
                world.Put(name, bytes);
                npz_ReadHeader(name, false);
                if (npz_LoadMission(name, false)) mission_PlaceOnTerrain();
            });
        });
    }
}

}  // namespace
