// What the host says of the map and the radio, whatever it says.
#include <gtest/gtest.h>

#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "hud/context.h"
#include "hud/instruments/message_lines.h"
#include "hud/map/map_symbols.h"
#include "hud/map/radar.h"
#include "hud/overlays/overlay.h"
#include "hud/voice_macros.h"
#include "netgame/net_game.h"
#include "server/map_markers.h"
#include "session/game_text.h"
#include "session/team_spawn.h"
#include "tests/support/object_pools.h"
#include "tests/support/scratch_folder.h"
#include "weapons/local_player.h"

namespace {

class HudMarkers : public testing::Test {
protected:
    HudMarkers() { hud_ResetMarkers(); }
    ~HudMarkers() override { hud_ResetMarkers(); }

    ObjectPools pools;
    ItemDefS item = {.type = ItemType::kVehicle};
    DCB& truck = pools.Add(PoolId::kVehicles, &item);
    const DcbHandle handle = dcb_GetHandle(&truck);
};

TEST_F(HudMarkers, AnUpdateWithAnUnknownColourIsIgnored) {
    const std::pair<uint8_t, std::optional<Argb>> cases[] = {{10, 0xFF304080}, {16, 0xFFFFFFFF}, {25, 0},
                                                             {26, {}},         {31, {}},         {32, {}},
                                                             {33, 0xFFFFFFFF}, {41, 0xFF3F3F3F}, {42, {}}};
    for (const auto& [index, color] : cases) {
        hud_ResetMarkers();
        hud_ApplyMarkerUpdate({.handle = handle, .color_index = index});
        const HudMarker* marker = hud_FindMarker(truck);
        EXPECT_EQ(marker ? std::optional(marker->color) : std::nullopt, color) << int{index};
    }
}

TEST_F(HudMarkers, AListEndsWithItsBytesAndOnlyWhatMovesGrowsOld) {
    DCB& house = pools.Add(PoolId::kStatics, &item);
    const std::vector<uint8_t> list = {200, 0x00, 0x10, 10, 0, 0, 0, 0x00, 0x20, 0, 0, kMarkerFixed, 0, 0xFF, 0xFF, 1};
    hud_ApplyMarkerList(list);
    hud_AgeMarkers(kMarkerTicks - 1);
    EXPECT_NE(hud_FindMarker(truck), nullptr);
    hud_AgeMarkers(1);
    EXPECT_EQ(hud_FindMarker(truck), nullptr);
    EXPECT_NE(hud_FindMarker(house), nullptr);
}

TEST_F(HudMarkers, AReportLastsItsTimeAndLeavesTheImpactMarkerAlone) {
    LocalPlayer.impact_marker = hud_AddMarker({.handle = kNoHandle, .kind = kDesignatedTarget, .flags = kMarkerTarget});
    hud_SetTargetMarker(&truck, {5 * kFixOne, 0, 0}, 3, 100, 1);
    EXPECT_EQ(LocalPlayer.impact_marker->kind, kDesignatedTarget);
    hud_AgeMarkers(99);
    EXPECT_EQ(hud_FindNearestTargetMarker({}, 1, 0).value().distance, 5 * kFixOne);
    EXPECT_FALSE(hud_FindNearestTargetMarker({}, 1, 2));
    hud_AgeMarkers(1);
    EXPECT_FALSE(hud_FindNearestTargetMarker({}, 1, 0));
    hud_ResetMarkers();
    EXPECT_EQ(LocalPlayer.impact_marker, nullptr);
}

TEST_F(HudMarkers, WhatWasReportedIsMarkedWhenHisSideHasTakenIt) {
    hud_SetTargetMarker(&truck, {}, 0, 100, 3);
    hud_ApplyMarkerUpdate({.handle = handle, .kind = kFrameCar});
    hud_AgeMarkers(100);
    ASSERT_NE(hud_FindMarker(truck), nullptr);
    EXPECT_EQ(hud_FindMarker(truck)->kind, kFrameCar);
}

TEST_F(HudMarkers, TheEnemysThingsAreNotOnTheMapButHisObjectivesAre) {
    truck.team = 2;
    EXPECT_TRUE(server_MarkerFor(truck, 2));
    EXPECT_FALSE(server_MarkerFor(truck, 1));
    item.attrib.Set(ItemAttrib::kSpawnPoint);
    truck.objective_no = 3;
    EXPECT_EQ(server_MarkerFor(truck, 1).value().parameter, kToAttack | 3);
    item.attrib.Set(ItemAttrib::kNoHud);
    EXPECT_FALSE(server_MarkerFor(truck, 2));
}

// Half of them would see him: players have a side there too, and what they drive takes it.
TEST_F(HudMarkers, InAFreeForAllNobodysVehicleGivesHimAway) {
    NetGame.networked = true, NetGame.game_type = GameType::kDeathmatch;
    truck.team = 2;
    EXPECT_TRUE(server_MarkerFor(truck, 1) && server_MarkerFor(truck, 2));
    pools.Add(PoolId::kPeople, &item).parent = &truck;
    EXPECT_FALSE(server_MarkerFor(truck, 1) || server_MarkerFor(truck, 2));
    NetGame.networked = false, NetGame.game_type = {};
}

// Else the display calls a soldier to outposts that lie behind the enemy's front, where nothing happens.
TEST_F(HudMarkers, OnlyAPointAtTheFrontIsToBeAttacked) {
    NetGame.game_type = GameType::kAdvanceAndSecure;
    item = {.type = ItemType::kBuilding, .attrib = {ItemAttrib::kSpawnPoint, ItemAttrib::kChangeTeam}};
    std::vector<uint8_t> tasks;
    for (const int place : {1, 2, 3}) {
        DCB& point = pools.Add(PoolId::kStatics, &item);
        point.objective_no = static_cast<uint8_t>(place);
        point.team = place == 1 ? 1 : 2;
    }
    spawn_Rebuild();
    for (const DCB& point : dcb_Objects(PoolId::kStatics)) tasks.push_back(server_MarkerFor(point, 1)->parameter);
    EXPECT_EQ(tasks, (std::vector<uint8_t>{kToDefend | 1, kToAttack | 2, 3}));
    for (const DCB& point : dcb_Objects(PoolId::kStatics))  // a watcher is shown all of them
        EXPECT_EQ(server_MarkerFor(point, kNoTeam)->parameter, kToAttack | point.objective_no);
    spawn_Clear();
    NetGame.game_type = {};
}

TEST_F(HudMarkers, BothSidesSeeAFlagUnlessAnEnemyCarriesIt) {
    NetGame.networked = true, NetGame.game_type = GameType::kCaptureTheFlag;
    item = {.type_id = kFlagOfTeam2, .type = ItemType::kObject};
    DCB carrier = {.team = 1};
    truck.team = 2;
    EXPECT_TRUE(server_MarkerFor(truck, 1) && server_MarkerFor(truck, 2));
    truck.holder = &carrier;
    truck.flags.Set(DcbFlag::kHidden);
    EXPECT_EQ(server_MarkerFor(truck, 1).value().kind, kFrameFlag);
    EXPECT_FALSE(server_MarkerFor(truck, 2));

    // Nor does the display lead anybody to the thief who has his flag.
    LocalPlayer.goal = LocalPlayer.goal_list[0] = &truck;
    LocalPlayer.goal_count = 1;
    DCB friend_of_carrier = {.team = 1}, robbed = {.team = 2};
    EXPECT_EQ(dcb_FillHudInfo(friend_of_carrier).goal_number, 1);
    EXPECT_EQ(dcb_FillHudInfo(robbed).goal_number, 0);
    LocalPlayer = {};
    NetGame.networked = false, NetGame.game_type = {};
}

// What breaks without it: a mission that points out the blue side's vehicles shows nothing.
TEST_F(HudMarkers, ABlueVehicleHasTheColourThatBlinks) {
    truck.team = 1;
    hud_ApplyMarkerUpdate(server_MarkerFor(truck, 1).value());
    EXPECT_EQ(hud_FindMarker(truck)->color, kMarkerBlue);
}

TEST_F(HudMarkers, ARadioCallSuitsTheSpeakersSeat) {
    DCB speaker = {.ride_state = SeatKind::kDriver, .controlled = &truck};
    item.unit_type = 2;
    EXPECT_EQ(hud_MacroKey(speaker, 10, MacroKind::kRadio), "RAD_WL_2");
    EXPECT_EQ(hud_FindMacroMessage(speaker, 10)->kind, 5);
    EXPECT_EQ(hud_FindMacroMessage(speaker, 1), nullptr);

    WeaponDef weapon;
    weapon.name = "50CAL";
    InvSlot slot = {.weapon = &weapon};
    DCB gun = {.parent = &truck};
    const DCB gunner = {.ride_state = SeatKind::kGunner, .controlled = &gun, .cur_slot = &slot};
    EXPECT_EQ(hud_MacroKey(gunner, 9, MacroKind::kRadio), "RAD_TN_COMM1");

    item.unit_type = 12;
    speaker.ride_state = SeatKind::kPassenger;
    EXPECT_EQ(hud_MacroKey(speaker, 8, MacroKind::kEmote), "EMO_WL_PASS3");

    // On foot, it suits a zone of nobody's that he stands in.
    ItemDefS zone_item = {.type_id = kZoneMarkerType};
    DCB& zone = pools.Add(PoolId::kMarkers, &zone_item);
    zone.bound_radius = 30 * kFixOne;
    using enum GameType;
    for (const auto& [game, side, key] : {std::tuple(kSearchAndDestroy, 0, "RAD_MP_S&D1"),
                                          {kSearchAndDestroy, 1, "RAD_ENG1"},
                                          {kTeamKingOfTheHill, 0, "RAD_MP_TKTH1"},
                                          {kTeamKingOfTheHill, 1, "RAD_ENG1"}}) {
        NetGame.game_type = game;
        zone.team = static_cast<int8_t>(side);
        EXPECT_EQ(hud_MacroKey({}, 9, MacroKind::kRadio), key);
    }
    NetGame.game_type = {};
}

// A key without a text is shown as it is, to everybody who hears the call.
TEST_F(HudMarkers, TheSampleGameHasALineForEveryCallFromEverySeat) {
    const SampleGame folder;
    GameTexts.voice_macros = text_LoadResourceKeep("vmacros.bin");
    WeaponDef weapon;
    InvSlot slot = {.weapon = &weapon};
    DCB gun = {.parent = &truck};
    const auto expect_lines = [](const DCB& speaker, int unit_type) {
        for (int entry = 1; entry <= 10; ++entry) {
            for (const MacroKind kind : {MacroKind::kRadio, MacroKind::kEmote}) {
                const std::string key = hud_MacroKey(speaker, entry, kind);
                EXPECT_NE(hud_GetMacroText(key), key) << "unit type " << unit_type;
            }
        }
    };
    for (const int unit_type : {1, 2, 3, 5, 12}) {
        item.unit_type = unit_type;
        for (const SeatKind seat : {SeatKind::kDriver, SeatKind::kPassenger})
            expect_lines({.ride_state = seat, .controlled = &truck}, unit_type);
    }
    for (const auto& [unit_type, token] : {std::pair(0, "50CAL"), {1, "50CAL"}, {2, "GUNN"}, {5, "50CAL"}}) {
        item.unit_type = unit_type;
        weapon.voice_macro = token;
        expect_lines({.ride_state = SeatKind::kGunner, .controlled = &gun, .cur_slot = &slot}, unit_type);
    }
    GameTexts = {};
}

TEST(HudTexts, GridColumnsAreLetteredBothWaysFromTheOrigin) {
    const std::pair<int, const char*> cases[] = {{10, "A"}, {7799, "Z"}, {7800, "AA"}, {-10, "ZZ"}, {-310, "ZY"}};
    for (const auto& [metres, label] : cases) EXPECT_EQ(hud_GridColumnLabel(metres * kFixOne), label);
}

TEST(HudTexts, ATipsUnknownOrUnendedKeyNameShowsAsQuestionMarks) {
    EXPECT_EQ(hud_ExpandTipText("a\\tb$nothing$\\nc$open"), "a\tb???\nc???");
}

}  // namespace
