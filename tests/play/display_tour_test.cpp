// Everything that the display can show, one after the other. With GALESWORN_PICTURES=folder it is a tour to look at:
// HUD_HOUR=hour chooses the light.
#include <gtest/gtest.h>

#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "hud/instruments/message_lines.h"
#include "hud/layout.h"
#include "hud/markers.h"
#include "menus/menu.h"
#include "menus/options/options.h"
#include "netgame/capture_progress.h"
#include "netgame/client.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "picture/frame.h"
#include "picture/video/video.h"
#include "session/game_record.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "tests/support/metres.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"
#include "tools/models/model_plan.h"
#include "weapons/local_player.h"

namespace {

constexpr const char* kYard = R"(
    terrain isle1
    include isle1.scenery
    saves 5
    start 264 -655 heading 0
    weapon WPN_MARKSMAN
    weapon WPN_PISTOL
    weapon WPN_SEEKER
    weapon WPN_GRENADE
    weapon WPN_MEDIC_KIT
    weapon WPN_SATCHEL
    weapon WPN_MORTAR
    briefing "A landing party has settled in at the farm." "Take it back."
    objective farm "Take the farm back" "The farm is ours again."
    objective bridge "Keep the bridge standing" "The bridge stands."
    goal "The farm" 274 -486 radius 10
    place "Guard Rifleman" 261 -640 heading 180 side 1 called "Marten"
    place "Scout Car" 264 -560 heading 90 side 2 key 20
    place "Tank" 280 -655 heading 0 key 21
    place "Light Helicopter" 245 -655 heading 0 key 22
    place "Gun Truck" 264 -672 heading 0 key 23
    place "Rearming Pad" 240 -600 heading 90 side 1
    place "Gun Truck" 240 -600 heading 90 key 24
    when always after 1 do show farm, show bridge, say "The farm is ahead. Take the car, or walk if you would rather not be heard on the way."
)";

std::string Setting(const char* variable, const char* otherwise) {
    const char* value = std::getenv(variable);
    return value ? value : otherwise;
}

bool IsWatched() { return std::getenv("GALESWORN_PICTURES") != nullptr; }

class Photographer : public ScriptedPlayer {
public:
    Photographer() { Folder().PutText("game.cfg", Folder().Read("game.cfg") + "game_res = 1\r\ndisplay_16x9 = 0\r\n"); }

    // The same moment at each size, as if he chose them on the options page.
    void Picture(const std::string& name) {
        if (!IsWatched()) return;
        for (const int mode : {kMode1920x1080, kMode1280x720, kMode1024x768, kMode640x480}) {
            VideoState wanted = VideoSystem;
            wanted.mode = mode;
            GameCfg.quality.display_16x9 = mode == kMode1920x1080 || mode == kMode1280x720;
            const bool in_page = std::exchange(Menu.in_game_open, true);  // else the title's films would begin
            ASSERT_TRUE(options_ChangeMode(wanted));
            Menu.in_game_open = in_page;
            render_Frame();
            ScriptedPlayer::Picture(std::to_string(HudScreen.width) + "_" + name);
        }
    }
};

class Tourist : public Photographer {
public:
    Tourist() {
        PutMission(Folder(), "tour", kYard + ("    hour " + Setting("HUD_HOUR", "11")));
        if (!StartMission("tour.bms")) throw std::runtime_error("the mission does not start");
        Soldier().flags.Set(DcbFlag::kIndestructible);
        Wait(Seconds(2));
    }

    // With the mission's blinks lit.
    void Show(const std::string& name) {
        Wait(2);
        WaitUntil([] { return SessionClock.running_ticks % 16 == 12; });
        Picture(name);
    }

    DCB& StepUpTo(int key) {
        DCB& vehicle = *dcb_FindByKey(key);
        Soldier().loc.pos = Soldier().prev_loc.pos = vehicle.loc.pos + Metres(3.5, 0, 0.5);
        Wait(8);
        AimAt(seat_MountMatrix(vehicle, vehicle.def->seat_points[kControlSeat]));
        Wait(8);
        return vehicle;
    }

    void Board(int key, char seat) {
        DCB& vehicle = StepUpTo(key);
        Press('G');
        EXPECT_TRUE(WaitUntil([&] { return HudContext.vehicle == &vehicle; }, Seconds(4), 8)) << key;
        Wait(Seconds(0.5));
        Press(seat, kKeyCtrl);
        Wait(Seconds(1.5));
    }

    void Leave() {
        Wait(Seconds(1));
        Press('G');
        EXPECT_TRUE(WaitUntil([&] { return !Soldier().controlled; }, Seconds(4), 8));
        Wait(Seconds(1));
    }
};

PLAY(HudTour, OnFoot) {
    Tourist player;
    player.Show("foot");
    for (const char* level : {"1", "2", "3"}) {
        GameRecord.hud_detail = level[0] - '0';
        hud_SetDeclutter(GameRecord.hud_detail);
        player.Show(std::string("foot_detail_") + level);
    }
    GameRecord.hud_detail = 0;
    hud_SetDeclutter(0);

    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    player.Show("scope");
    player.Click(Button::kRight);
    player.Take("WPN_PISTOL");
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    player.Show("aimed");
    player.Click(Button::kRight);

    player.Press('B');
    player.Wait(Seconds(1));
    player.Show("binoculars");
    player.Press('B');

    player.Take("WPN_SEEKER");
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    player.AimAt(dcb_FindByKey(20)->loc.pos + Metres(0, 0, 1));
    EXPECT_TRUE(player.WaitUntil([] { return HudContext.locked; }, Seconds(5)));
    player.Show("locked_on");
    player.Click(Button::kRight);

    player.Take("WPN_MORTAR");
    player.Show("mortar");

    player.Take("WPN_GRENADE");
    player.Hold(Button::kLeft);
    player.Wait(Seconds(1.5));
    player.Show("throw");
    player.Release(Button::kLeft);

    player_DamageFeedback(nullptr, player.Soldier().loc.pos - Metres(3, 20));
    player.Show("hit_from_behind");
}

PLAY(HudTour, InVehicles) {
    Tourist player;
    player.StepUpTo(20);
    player.Show("free_seat");
    player.Board(20, '1');
    player.Show("car_driver");
    player.Leave();

    player.Board(21, '1');
    player.Show("tank_driver");
    player.Press('2', kKeyCtrl);
    player.Wait(Seconds(1.5));
    player.Show("tank_gunner");
    player.Leave();

    player.Board(23, '2');
    player.Hold(Button::kLeft);
    player.Wait(Seconds(2));
    player.Show("truck_gunner");
    player.Release(Button::kLeft);
    player.Leave();

    player.Board(22, '1');
    player.Show("helicopter_pilot");
    player.Hold('E');
    EXPECT_TRUE(player.WaitUntil([] { return HudContext.height_above_ground > 60 * kFixOne; }, Seconds(40), 8));
    player.Show("helicopter_flying");
    player.Release('E');
}

PLAY(HudTour, OnARearmingPad) {
    Tourist player;
    const DCB& truck = *dcb_FindByKey(24);
    player.Soldier().loc.pos = player.Soldier().prev_loc.pos = truck.loc.pos + Metres(-7, -5, 1);
    player.AimAt(truck.loc.pos);
    player.Wait(8);
    player.Show("rearming_pad");
    player.Board(24, '1');
    for (VehicleDcb& gun : dcb_Vehicles()) {
        if (gun.parent == &truck) *objwpn_GetMountedReserve(gun) = 0;
    }
    player.Wait(Seconds(0.5));
    player.Show("rearming");
}

PLAY(HudTour, Overlays) {
    Tourist player;
    const auto show = [&](int key, int modifier, const char* picture) {
        player.Press(key, modifier);
        player.Wait(4);
        player.Picture(picture);
    };
    show('M', kKeyNone, "map");
    show('M', kKeyNone, "map_full");
    player.Press('M');
    show('M', kKeyCtrl, "map_legend");
    player.Press('M', kKeyCtrl);
    show('O', kKeyNone, "objectives");
    show('I', kKeyNone, "briefing");
    show('J', kKeyNone, "messages");
    player.Press('J');
    for (const char* line : {"Marten joined the game", "The host has changed the mission's time to 20 minutes"})
        msg_AddServerLine(line);
    player.Press(kKeyBackquote, kKeyCtrl);
    player.Type("players");
    player.Picture("console");
    player.Press(kKeyEscape);

    for (const auto& [flag, picture] : {std::pair(&OverlayState.score, "score"),
                                        {&OverlayState.radio_menu, "radio"},
                                        {&OverlayState.emote_menu, "emotes"},
                                        {&OverlayState.help, "help"}}) {
        *flag = true;
        player.Wait(4);
        player.Picture(picture);
        *flag = false;
    }
    LocalPlayer.centre_text = "You have picked up the plans";
    LocalPlayer.centre_text_tick = gameTick;
    player.Wait(4);
    player.Picture("notice");

    HudAlternateDisplay = true;
    player.Wait(Seconds(1));
    player.Picture("every_element");
    HudAlternateDisplay = false;
    show(kKeyPause, kKeyNone, "quit_prompt");
    for (const char* name : {"Before the farm", "In the car"}) {
        player.Press('S');
        player.Type(name);
        player.Press(kKeyEnter);
        player.Wait(Seconds(1));
        player.Press(kKeyPause);
    }
    player.Wait(4);
    player.Picture("save_slots");
    player.Press('S');
    player.Type("The widest name is this");
    player.Picture("save_name");
}

DCB& Point(int key, int group, int team, int own, int others) {
    DCB& point = *dcb_FindByKey(key);
    point.def->attrib.Set(ItemAttrib::kSpawnPoint);
    point.objective_no = static_cast<uint8_t>(group);
    point.team = static_cast<int8_t>(team);
    point.zone_radius = 20;
    point.zone_own = static_cast<uint8_t>(own), point.zone_others = static_cast<int16_t>(others);
    return point;
}

// What the other machines would say is written into the records that keep it.
PLAY(HudTour, TeamGames) {
    Photographer player;
    ASSERT_NE(HostMission(player, R"(
        name "The Arena"
        game team_deathmatch
        terrain isle1
        weapon WPN_CARBINE
        briefing "Hold what you have taken."
        start 262 -700
        place Crate 262 -680 key 31
        place Crate 290 -660 key 32
        place Crate 230 -640 key 33
        place Crate 262 -600 key 34
        place "Guard Rifleman" 268 -690 heading 180 side 1 key 35 called "Marten")",
                          SessionRole::kPlayingHost),
              0);
    player.Face(kQuarterTurn);
    player.Wait(Seconds(3));
    player.Picture("net_team");

    const int own = player.Soldier().team, enemy = 3 - own;
    CaptureProgress[0] = {&Point(31, 1, own, 2, 5), int8_t(own), int8_t(own), {}, {60, 80, 100, -3, true}};
    CaptureProgress[1] = {&Point(32, 1, enemy, 1, 1), int8_t(enemy), int8_t(own), {40, 0, 100, 2, true}, {}};
    CaptureProgress[2] = {&Point(33, 2, 0, 0, 0), 0, 0, {}, {}};
    CaptureProgress[3] = {&Point(34, 2, enemy, 6, 0), int8_t(enemy), int8_t(enemy), {}, {100, 100, 100, 0, true}};
    dcb_BuildObjectiveList();
    GameStanding.holds = {{{95, 2}, {40, 0}}};
    GameStanding.flag_carrier = &player.Soldier();
    GameStanding.listed = 12, GameStanding.spectators = 2;
    missionTimer = 15 * 60 * kTicksPerSecond;
    const std::pair<GameType, const char*> games[] = {{GameType::kAdvanceAndSecure, "net_advance"},
                                                      {GameType::kConquerAndControl, "net_conquer"},
                                                      {GameType::kTeamKingOfTheHill, "net_hill"},
                                                      {GameType::kFlagball, "net_flagball"}};
    for (const auto& [game, picture] : games) {
        NetGame.game_type = game;
        player.Wait(40);
        player.Picture(picture);
    }
    NetGame.game_type = GameType::kAdvanceAndSecure;
    player.Press('M');
    player.Wait(4);
    player.Picture("net_map");
    player.Press('M');
    player.Press('M');

    player.Press('T');
    player.Type("to the bridge");
    player.Picture("net_chat");
    player.Press(kKeyEnter);
    for (const char* picture : {"net_server_0", "net_server_1", "net_server_2"}) {
        OverlayState.briefing = true;
        player.Wait(4);
        player.Picture(picture);
        ++OverlayState.briefing_page;
    }
    OverlayState.briefing = false;
    ClientSession.start_countdown = 12;
    hud_SetOrder(0, "Alpha: take the bridge");
    hud_SetOrder(1, "Bravo: hold the farm");
    player.Wait(4);
    player.Picture("net_orders");
    player.Press(kKeyEscape);
    player.Wait(4);
    player.Picture("net_roster");
    player.Press(kKeyEscape);
    player.Wait(4);

    Spectator = {.on = true};
    spectate_KeyAction();
    player.Wait(4);
    player.Picture("net_spectator");
    DCB& other = *dcb_FindByKey(35);
    other.flags.Set(DcbFlag::kPlayer);
    spectate_SetTarget(&other);
    player.Wait(4);
    player.Picture("net_spectator_follows");
    other.flags.Clear(DcbFlag::kPlayer);
    Spectator = {};

    ClientSession.disconnected = true;  // the next tick finds the host at home
    player.Picture("net_disconnected");
    ClientSession.disconnected = false;
    GameOverResult = {.winner = own, .side_scores = {12, 7}};
    MissionRun.end_sequence = true;
    player.Wait(4);
    player.Picture("net_result");
    MissionRun.end_sequence = false;
    CaptureProgress = {};
    GameStanding = {};
}

// A column that is as high as his health, and the icon of an item that he holds.
Bytes Instrument() {
    models::ModelPlan plan("dial", "gnrc");
    const int bar = plan.AddPart({.pivot = {0, -0.9f, -0.5f}, .raised_by = "HUD_HEALTH"});
    models::Level& level = plan.AddLevels({0}).front();
    level.Add(models::kIron, models::Box({-0.1f, -1, -0.55f}, {-0.05f, -0.8f, 0.55f}));
    level.Add(models::kSightDot, models::Box({0, -0.95f, -0.5f}, {0.05f, -0.85f, 0.5f}), bar);
    return models::WriteModel(plan);
}

PLAY(HudTour, TheInstrumentModel) {
    Photographer player;
    player.Folder().PutText("hudfx.def", "3DIHud dial.3di\n3DIPower1 dial.3di\n3DIPower2 missing.3di\n");
    player.Folder().Put("dial.3di", Instrument());
    PutMission(player.Folder(), "tour", kYard);
    ASSERT_TRUE(player.StartMission("tour.bms"));
    player_TakeItemCount(player.Soldier(), 3, -50);
    player.Wait(Seconds(2));
    player.Picture("instrument");
    player.Soldier().hit_points /= 4;
    player.Wait(Seconds(2));
    player.Picture("instrument_hurt");
    EXPECT_NE(HudFxModels.instrument.model, nullptr);
    EXPECT_EQ(HudFxModels.powers[1].model, nullptr);
}

}  // namespace
