// The head-up display in the running game. HUD_RES=number of a "game_res" gives the pictures another size.
#include <gmock/gmock.h>

#include <filesystem>
#include <random>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "hud/hud_mode.h"
#include "hud/instruments/message_lines.h"
#include "hud/layout.h"
#include "hud/map/map_symbols.h"
#include "hud/map/marker_tables.h"
#include "hud/map/radar.h"
#include "hud/marks/hit_directions.h"
#include "hud/textures.h"
#include "session/game_record.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/session.h"
#include "tests/support/metres.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "tools/game_files.h"
#include "tools/hud/hud_pictures.h"
#include "weapons/local_player.h"

namespace {

constexpr char kYard[] = R"(
    terrain isle1
    include isle1.scenery
    start 264 -655 heading 0
    weapon WPN_CARBINE
    weapon WPN_PISTOL
    weapon WPN_GRENADE
    weapon WPN_MEDIC_KIT
    weapon WPN_SATCHEL
    weapon WPN_MORTAR
    briefing "A landing party has settled in at the farm." "Take it back."
    objective farm "Take the farm back" "The farm is ours again."
    goal "The farm" 274 -486 radius 10
    place "Guard Rifleman" 261 -640 heading 180 side 1
    place "Scout Car" 267 -654 heading 0
    when always after 1 do show farm, say "The farm is ahead. Take the car, or walk if you would rather not be heard on the way."
)";

bool StartInTheYard(ScriptedPlayer& player) {
    if (const char* mode = std::getenv("HUD_RES"))
        player.Folder().PutText("game.cfg", player.Folder().Read("game.cfg") + "game_res = " + mode + "\r\n");
    PutMission(player.Folder(), "yard", kYard);
    return player.StartMission("yard.bms");
}

DCB& Named(PoolId pool, std::string_view item) {
    for (DCB& object : dcb_Objects(pool)) {
        if (object.def->name.view() == item && !player_IsLocal(object)) return object;
    }
    throw std::runtime_error("no " + std::string(item));
}

PLAY(HudInPlay, FollowsHimOnFootAndIntoACar) {
    ScriptedPlayer player;
    ASSERT_TRUE(StartInTheYard(player));
    player.Wait(Seconds(2));
    player.Picture("hud_on_foot");
    ASSERT_NE(HudContext.weapon, nullptr);
    EXPECT_EQ(HudContext.loaded, 30);
    EXPECT_EQ(HudContext.goal_number, 1);
    for (const HudTexture& picture : {HudPictures.crosshair, HudPictures.stances[5], HudContext.weapon->hud_icon})
        EXPECT_NE(picture.material, nullptr);

    player.Click();
    player.Press('X');
    player.Soldier().hit_points /= 2;
    DCB& comrade = Named(PoolId::kPeople, "Guard Rifleman");
    ASSERT_TRUE(player.AimAt(comrade.loc.pos));
    player_DamageFeedback(nullptr, player.Soldier().loc.pos - Metres(0, 30));
    player.Wait(Seconds(0.6));
    player.WaitUntil([] { return SessionClock.running_ticks % 16 == 12; });
    player.Picture("hud_hit_facing_friend");
    EXPECT_LT(HudContext.loaded, 30);
    EXPECT_EQ(HudContext.stance, StanceIcon::kCrouching);
    EXPECT_NEAR(HudContext.health, kFixOne / 2, kFixOne / 20);
    EXPECT_EQ(hud_CrosshairObject, &comrade);
    EXPECT_TRUE(hud_LitHitRings(player.Soldier().loc.yaw).wide.hit[8]) << "from behind";

    player.Press('C');
    player.Press('B');
    player.Wait(Seconds(1.5));
    player.Picture("hud_binoculars");
    player.Press('B');
    DCB& car = Named(PoolId::kVehicles, "Scout Car");
    ASSERT_TRUE(player.AimAt(car.loc.pos + Metres(0, 0, 1)));
    player.Wait(Seconds(1));
    player.Picture("hud_free_seat");
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([&] { return HudContext.vehicle == &car; }, Seconds(3), 8));
    player.Wait(Seconds(1));
    player.Picture("hud_in_car");
    EXPECT_EQ(HudContext.stance, StanceIcon::kSeated);
    EXPECT_NE(car.def->hud.interface.material, nullptr);

    // Materials go with the level: the next mission must find no stale ones.
    ASSERT_TRUE(player.LeaveMission());
    player.Wait(Seconds(0.5));
    EXPECT_EQ(HudPictures.crosshair.material, nullptr);
    ASSERT_TRUE(player.StartMission("yard.bms"));
    player.Wait(Seconds(0.5));
    EXPECT_NE(HudPictures.crosshair.material, nullptr);
}

PLAY(HudInPlay, TheMapsShowWhereThingsAreAndTheKeysOpenTheOverlays) {
    ScriptedPlayer player;
    ASSERT_TRUE(StartInTheYard(player));
    player.Wait(Seconds(1.5));
    DCB& car = Named(PoolId::kVehicles, "Scout Car");
    ASSERT_NE(hud_FindMarker(car), nullptr);
    EXPECT_EQ(hud_FindMarker(car)->kind, kFrameCar);
    EXPECT_THAT(ChatLines.history[0].text.c_str(), testing::HasSubstr("Take the farm"));

    // The goal lies to the north: up the radar when he faces that way, and to its left when he faces east.
    for (const auto& [yaw, way] : {std::pair(0, GPoint{-1, 0}), std::pair(kQuarterTurn, GPoint{0, -1})}) {
        ASSERT_TRUE(player.Face(yaw));
        player.Wait(8);
        const GPointF own = hud_MapPoint(player.Soldier().loc.pos), goal = hud_MapPoint(HudContext.goal);
        const float length = std::hypot(goal.x - own.x, goal.y - own.y);
        EXPECT_NEAR((goal.x - own.x) / length, way.x, 0.1);
        EXPECT_NEAR((goal.y - own.y) / length, way.y, 0.1);
    }

    const auto show = [&](int key, int modifier, const char* picture) {
        player.Press(key, modifier);
        player.Wait(2);
        player.Picture(picture);
    };
    EXPECT_EQ(hud_GridReference(player.Soldier().loc.pos), "(B,1)");
    show('M', kKeyNone, "hud_map");
    EXPECT_EQ(HudMapMode, MapMode::kFirst);
    show('M', kKeyNone, "hud_full_map");
    player.Press('M');
    show('O', kKeyNone, "hud_objectives");
    EXPECT_TRUE(OverlayState.goals);
    show('I', kKeyNone, "hud_briefing");
    show('J', kKeyNone, "hud_messages");
    player.Press('J');
    OverlayState.score = true;
    player.Wait(2);
    player.Picture("hud_score");
    OverlayState.score = false;
    OverlayState.radio_menu = true;
    player.Wait(2);
    player.Picture("hud_radio");
}

// He knows nothing but what the radar and the line beside it show him.
PLAY(HudInPlay, LeadsHimFromGoalToGoalWhicheverWayHeFaces) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "way", R"(
        terrain isle1
        start 262 -690 heading 200
        goal "The cairn" 290 -650 radius 5
        goal "The dry well" 240 -625 radius 5
        goal "The field" 262 -590 radius 5)");
    ASSERT_TRUE(player.StartMission("way.bms"));
    player.Wait(Seconds(1));
    player.Picture("way_start");

    const auto clockwise_from_up = [&] {
        const GPointF own = hud_MapPoint(player.Soldier().loc.pos), goal = hud_MapPoint(HudContext.goal);
        return math_Atan2(goal.x - own.x, own.y - goal.y);
    };
    player.Hold('W');
    for (int number = 1; number < 3; ++number) {
        EXPECT_EQ(HudContext.goal_number, number);
        player.Face(player.Soldier().loc.yaw + kQuarterTurn * number);
        for (int glances = 0; glances < 200 && HudContext.goal_number == number; ++glances) {
            player.Face(player.Soldier().loc.yaw - clockwise_from_up());
            player.Wait(16);
        }
        player.Picture("way_" + std::to_string(number));
    }
    EXPECT_EQ(HudContext.goal_number, 3);
    EXPECT_LT(math_FlatLength(player.Soldier().loc.pos - Metres(240, -625)), 8 * kFixOne);
}

// Its archive has none of the display's pictures, nor its layout.
PLAY(HudInPlay, AGameWithoutItsFilesPlaysOn) {
    ScriptedPlayer player;
    GameFiles pictures;
    BuildHudMarks(pictures);
    BuildHudIcons(pictures);
    BuildMapSymbols(pictures);
    pictures.packed["hudpos.def"];
    ASSERT_GT(pictures.packed.size(), 40u);
    std::string archive = player.Folder().Read("resource.pff");
    for (const auto& [name, bytes] : pictures.packed) {
        const size_t entry = archive.find(str_UpperCopy(name) + '\0');
        ASSERT_NE(entry, std::string::npos) << name;
        archive[entry] = '-';
    }
    std::filesystem::remove("resource.pff");  // a link
    player.Folder().Put("resource.pff", AsBytes(archive));

    ASSERT_TRUE(StartInTheYard(player));
    player.Wait(Seconds(1));
    EXPECT_EQ(HudPictures.crosshair.material, nullptr);
    EXPECT_EQ(HudPos.radar.right, 0);
    player.Press('M');
    player.Press('O');
    player.Click();
    player.Wait(Seconds(1));
    player.Picture("hud_without_files");
    EXPECT_LT(HudContext.loaded, 30);
}

PLAY(HudInPlay, GoesOnWhateverItIsToldAndWithoutPictures) {
    ScriptedPlayer player;
    ASSERT_TRUE(StartInTheYard(player));
    player.Wait(Seconds(1.5));
    HudAlternateDisplay = true;

    std::vector<std::string> keywords;
    const auto collect = [&](const ParseTokens* line, int) {
        if (line && !std::string_view(line->Word(0)).starts_with("HUDDECLUT")) keywords.push_back(line->Word(0));
        return 0;
    };
    ParseASCIIFile("hudpos.def", collect, 0);
    ASSERT_GT(keywords.size(), 50u);
    for (const char* values :
         {"", " 2147483647 2147483647 0 2147483647", " -2147483648 5 -2147483648 x", " 7 -1 0 1"}) {
        for (const std::string& keyword : keywords) hud_PosDefKeyword(sys_TokenizeLine(keyword + values));
        player.Wait(2);
    }
    hud_LoadFxDef();

    // Markers of any content, and long texts with whatever a text can hold.
    std::minstd_rand random;
    std::vector<uint8_t> list(1 + 40 * 6);
    std::string text;
    for (int round = 0; round < 60; ++round) {
        for (uint8_t& byte : list) byte = static_cast<uint8_t>(random() >> 8);
        for (size_t i = 2; i < list.size(); i += 6) list[i] = static_cast<uint8_t>(list[i] % 5 << 4);  // their pools
        hud_ApplyMarkerList(list);
        text += "%s%n <cFF <b> \t\xFF" + std::string(round * 4, 'W');
        msg_AddChatLine(text);
        hud_SetOrder(round % 3, text);
        LocalPlayer.centre_text = text;
        LocalPlayer.centre_text_tick = gameTick;
        if (round % 20 == 0) player.Press('M');
        player.Wait(1);
    }

    hud_ForgetTextures();
    const uint32_t before = gameTick;
    player.Click();
    player.Wait(Seconds(0.5));
    EXPECT_GT(gameTick, before);
    EXPECT_LT(HudContext.loaded, 30);
}

}  // namespace
