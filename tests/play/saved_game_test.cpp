// He saves in the middle of things, ends the program, and goes on where he was.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "audio/music.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "code/ammo/ammodef.h"
#include "code/classes/anim_states.h"
#include "code/classes/tower.h"
#include "code/dcb_pool.h"
#include "code/objects/lifetime.h"
#include "code/objects/load_request.h"
#include "code/objects/search.h"
#include "code/saved_fields.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/math/geometry.h"
#include "effects/weather.h"
#include "loop/saves/save_file.h"
#include "loop/saves/saved_object.h"
#include "mission/events/events.h"
#include "mission/placement_rec.h"
#include "mission/script/values.h"
#include "mission/script/wac.h"
#include "netgame/capture_progress.h"
#include "netgame/client_requests.h"
#include "platform/files.h"
#include "server/players.h"
#include "server/players/teams.h"
#include "server/rules/mission_counters.h"
#include "session/game_record.h"
#include "session/input/text_entry.h"
#include "session/messages.h"
#include "session/saved_game.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_def.h"
#include "tests/support/guests.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"
#include "tests/support/seen_effects.h"
#include "vehicles/drive/drive.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

using testing::HasSubstr;

enum Key { kFirstGuard = 11, kSecondGuard, kLastGuard, kCar = 20, kTarget, kGun = 30, kGate = 40, kBox = 50 };
enum Place { kTower = 60, kHut, kOutpost };

constexpr std::string_view kToll = R"(
terrain isle1
include isle1.scenery
hour 17
day_minutes 60
saves 9
weapon WPN_CARBINE
weapon WPN_PISTOL
weapon WPN_GRENADE
objective road "Open the road" "The road is open." points 500 final
failure alive "Stay alive" "You fell on the road." final
start 262 -700 heading 0
place "Galesworn Rifleman" 272 -664 heading 180 side 2 group guards key 11 blind
place "Galesworn Rifleman" 276 -662 heading 180 side 2 group guards key 12 blind
place "Galesworn Rifleman" 280 -600 heading 180 side 2 group guards key 13 accuracy 5 first_shots 5
place "Scout Car"   262 -710 heading 270 side 1 key 20
place "Scout Car"   300 -680 heading 90 side 2 key 21
place "Gun Post"    268 -698 heading 0 key 30
place "Yard Gate"   252 -692 heading 180 key 40
place "First Aid Box" 252 -686 key 50
place "Watchtower" 320 -640 key 60
place Hut 330 -640 key 61
place Outpost 380 -640 side 2 key 62
when always after 1 do show road
event opened when guards dead do achieve road
when opened fired after 2 do win
when player dead do fail alive, lose)";

constexpr std::string_view kTollScript =
    "VAR Seconds\nIF groupalive 1 THEN inc Seconds END\nV7 = 70\nIF ontick 1 THEN holdSSN 13 colorfade 3 END\n"
    "IF never THEN text \"Three guards hold the toll.\" END";

VehicleDcb& Thing(int key) { return *AsVehicle(dcb_FindByKey(key)); }

bool IsHisRound(const RoundSlot& round) { return rounds_IsActive(round) && round.holder == LocalPlayer.dcb; }

// The sections that have fallen from the tower.
const VehicleDcb* FallenSections() {
    for (const VehicleDcb& thing : dcb_Statics()) {
        if (thing.def == Thing(kTower).def && &thing != &Thing(kTower)) return &thing;
    }
    return nullptr;
}

// What a player would notice if it had changed. It travels from run to run as text.
struct Situation {
    std::map<std::string, int64_t> exact;
    std::map<std::string, int64_t> near;  // in 1/100; the game has run on for a moment

    void Note(const std::string& name, FixVec3 place) {
        near[name + ".x"] = place.x * 100ll / kFixOne;
        near[name + ".y"] = place.y * 100ll / kFixOne;
        near[name + ".z"] = place.z * 100ll / kFixOne;
    }
};

Situation SituationNow() {
    Situation now;
    const DCB& soldier = *LocalPlayer.dcb;
    now.exact = {{"health", soldier.hit_points},
                 {"vest", soldier.flags2.Has(DcbFlag2::kBodyArmour)},
                 {"weight", AsPerson(&soldier)->carried_weight},
                 {"side", soldier.team},
                 {"host's side for him", server_LocalPlayer()->team},
                 {"seat", static_cast<int>(soldier.ride_state)},
                 {"weapon", player_HeldWeapon() ? wpn_GetIndexOfRecord(player_HeldWeapon()) : -1},
                 {"clip", player_HeldSlot() ? player_HeldSlot()->clip_rounds : -1},
                 {"in the air", std::ranges::count_if(rounds_GetTable(), IsHisRound)},
                 {"script", WacState.v[7]},
                 {"script's fade", WacCells.color_fade},
                 {"objectives shown", MissionEvents.wins_shown},
                 {"objectives met", MissionEvents.wins_met},
                 {"outpost's holder", obj_FindProgressEntry(Thing(kOutpost))->owner_team},
                 {"gate", animstate_OfDoor(Thing(kGate), 0)->position != 0},
                 {"guard's name", sys_NameHash(dcb_FindByKey(kLastGuard)->name.view())},
                 {"is held", dcb_FindByKey(kLastGuard)->flags2.Has(DcbFlag2::kHoldsStill)},
                 {"tower lacks", Thing(kTower).hidden_parts},
                 {"fallen from", FallenSections() ? FallenSections()->first_part : -1},
                 {"saves left", MissionCounters.saves_left},
                 {"snow", weather_PrecipType == Precipitation::kSnow && EnvDef.weather.current != 0},
                 {"music", music_GetVar(kMusicVarHealth)}};
    for (int i = 0; i < kAmmoCounters; ++i) {
        if (LocalPlayer.class_counts[i] != 0) now.exact["class " + std::to_string(i)] = LocalPlayer.class_counts[i];
    }
    now.Note("player", soldier.loc.pos);
    now.near["hour"] = EnvDef.clock * 100ll / kClockHour;
    now.near["seconds"] = 100ll * gameTick / kTicksPerSecond;
    for (const int key : {kFirstGuard, kSecondGuard, kLastGuard, kCar, kTarget, kGun, kBox}) {
        const std::string name = std::to_string(key);
        const DCB* object = dcb_FindByKey(key);
        now.exact[name + " is there"] = object != nullptr;
        if (!object) continue;
        now.exact[name + " is dead"] = object->flags.Has(DcbFlag::kDead);
        now.exact[name + " is a wreck"] = object->flags.Has(DcbFlag::kHusk);
        now.exact[name + " health"] = object->hit_points;
        now.Note(name, object->loc.pos);
    }
    return now;
}

void Store(const std::string& file) {
    const Situation now = SituationNow();
    std::ofstream out(file);
    for (const auto* values : {&now.exact, &now.near}) {
        out << values->size() << '\n';
        for (const auto& [name, value] : *values) out << value << ' ' << name << '\n';
    }
}

Situation Recall(const std::string& file) {
    Situation then;
    std::ifstream in(file);
    for (auto* values : {&then.exact, &then.near}) {
        size_t count = 0;
        in >> count;
        for (; count > 0; --count) {
            int64_t value;
            std::string name;
            in >> value >> std::ws;
            std::getline(in, name);
            (*values)[name] = value;
        }
    }
    return then;
}

class Traveller : public ScriptedPlayer {
public:
    using ScriptedPlayer::ScriptedPlayer;

    bool StartAtToll() {
        PutMission(Folder(), "toll", kToll, kTollScript);
        return StartMission("toll.bms");
    }

    // By the pause prompt, as he would.
    void Save(const std::string& name) {
        Press(kKeyPause);
        Store(name + ".txt");
        Press('S');
        Type(name);
        Picture("saving_" + name);
        Press(kKeyEnter);
    }

    bool Load(int slot) {
        Press(kKeyPause);
        Wait(4);
        Picture("loading_" + std::to_string(slot));
        Hold('0' + slot);
        const bool asked = WaitUntil([] { return LoadRequest.pending; }, 8);
        Release('0' + slot);
        return asked && WaitUntil([&] { return IsInMission() && !LoadRequest.pending; }, Seconds(10));
    }

    // What stands otherwise than when he saved.
    std::string WhatChanged(const std::string& name) const {
        Situation then = Recall(name + ".txt");
        --then.exact["saves left"];
        const Situation now = SituationNow();
        std::string changes;
        const auto tell = [&](const std::string& what, int64_t before, int64_t after) {
            changes += what + ": " + std::to_string(before) + " -> " + std::to_string(after) + "\n";
        };
        for (const auto& [what, value] : then.exact) {
            const auto found = now.exact.find(what);
            if (found == now.exact.end() || found->second != value)
                tell(what, value, found == now.exact.end() ? -999 : found->second);
        }
        for (const auto& [what, value] : then.near) {
            const auto found = now.near.find(what);
            if (found == now.near.end() || std::abs(found->second - value) > 100)
                tell(what, value, found == now.near.end() ? -999 : found->second);
        }
        return changes;
    }
};

// In a process of its own, so that nothing but the files that it leaves in that folder outlives it.
bool InAnEarlierRun(const std::filesystem::path& kept, const std::function<void(Traveller&)>& story) {
    std::filesystem::create_directories(kept);
    const pid_t run = fork();
    if (run == 0) {
        {
            Traveller player;
            story(player);
            for (const auto& file : std::filesystem::directory_iterator(player.Folder().Path())) {
                if (std::set<std::string>{".bmx", ".pcx", ".txt", ".sph"}.contains(file.path().extension()))
                    std::filesystem::copy(file, kept, std::filesystem::copy_options::overwrite_existing);
            }
        }
        std::fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    int status = -1;
    waitpid(run, &status, 0);
    return status == 0;
}

struct KeptFolder {
    std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("galesworn_saves_" + std::to_string(getpid()));
    ~KeptFolder() { std::filesystem::remove_all(path); }
};

void TakeFilesFrom(const std::filesystem::path& kept, const ScratchFolder& folder) {
    for (const auto& file : std::filesystem::directory_iterator(kept))
        std::filesystem::copy(file, folder.Path(), std::filesystem::copy_options::overwrite_existing);
}

PLAY(SavedGame, GoesOnTheNextEveningWhereHeWas) {
    const KeptFolder kept;
    ASSERT_TRUE(InAnEarlierRun(kept.path, [](Traveller& player) {
        ASSERT_TRUE(player.StartAtToll());
        wac_RunConsoleLine("snow 60 1");
        player.Wait(Seconds(2));

        // As from a script, and from an armoury.
        dcb_FindByKey(kLastGuard)->name = "The toll keeper";
        player.Soldier().flags2.Set(DcbFlag2::kBodyArmour);
        player.Soldier().carried_weight *= 2;

        server_SetSide(Thing(kOutpost), 1);  // as who takes it does

        // In a fight, with one of them dead, a car burnt out, a hut and a tower down and the gate open.
        towr_BreakSection(Thing(kTower), 2, {});
        mission_TriggerObject(kHut);
        ASSERT_TRUE(player.ShootDead(*dcb_FindByKey(kFirstGuard)));
        mission_TriggerObject(kTarget);
        player.Wait(Seconds(8));
        ASSERT_TRUE(player.WalkTo(Metres(252, -699), 1) && player.WalkTo(Metres(252, -688), 1));
        ASSERT_TRUE(player.ShootDead(*dcb_FindByKey(kSecondGuard)));
        player.Wait(Seconds(1));
        player.Picture("fight_before");
        player.Save("fight");

        // With a grenade in the air.
        player.Press('0' + wpn_FindByName("WPN_GRENADE")->category);
        player.Wait(Seconds(2));
        player.AimAt(Metres(262, -660, 16));
        player.Click();
        EXPECT_TRUE(player.WaitUntil([] { return std::ranges::any_of(rounds_GetTable(), IsHisRound); }, Seconds(3)));
        player.Save("grenade");
        player.Press('2');
        player.Wait(Seconds(6));

        // At the gun, some rounds later.
        ASSERT_TRUE(player.WalkTo(Metres(268, -699.6), 0.4));
        player.AimAt(Thing(kGun).loc.pos + Metres(0, 0, 1));
        player.Press('G');
        ASSERT_TRUE(player.WaitUntil([] { return player_HeldSlot() == &Thing(kGun).gun_slot; }, Seconds(4)));
        player.Wait(Seconds(2));
        player.Hold(Button::kLeft);
        player.Wait(Seconds(1));
        player.Release(Button::kLeft);
        player.Wait(Seconds(2));
        player.Save("gun");
        player.Press('G');
        ASSERT_TRUE(player.WaitUntil([&] { return !player.Soldier().controlled; }, Seconds(3)));
        player.Wait(Seconds(2));

        // At the wheel.
        seat_Enter(seat_FindFree(&player.Soldier(), Thing(kCar)).value().point, Thing(kCar), player.Soldier());
        player.Hold('W');
        player.Wait(Seconds(3));
        EXPECT_GT(Thing(kCar).speed, 0);
        server_SetSide(player.Soldier(), 2);  // as an event does
        player.Picture("car_before");
        player.Save("car");
        player.Release('W');
    }));

    Traveller player;
    TakeFilesFrom(kept.path, player.Folder());
    ASSERT_TRUE(player.StartAtToll());
    const char* const names[] = {"fight", "grenade", "gun", "car"};
    for (int slot = 4; slot >= 1; --slot) {
        const std::string name = names[slot - 1];
        ASSERT_TRUE(player.Load(slot)) << name;
        EXPECT_EQ(player.WhatChanged(name), "") << name;
        EXPECT_EQ(ChatLines.history[0].text.view(), "") << name << ": he is greeted again";
        player.Wait(Seconds(1));
        EXPECT_FALSE(IsEffectSeen("Effect_DemoDustM")) << name << ": the hut falls again";
        player.Picture(name + "_after");
        ASSERT_TRUE(player.IsInMission()) << name;
    }

    // And he can win from there.
    while (player.IsInMission() && !player.ShootDead(*dcb_FindByKey(kLastGuard), Seconds(5)))
        ASSERT_TRUE(player.WalkTo(dcb_FindByKey(kLastGuard)->loc.pos, 45));
    ASSERT_TRUE(player.WaitUntil([] { return CinePlayer.summary.built; }, Seconds(10), 8));
    EXPECT_EQ(MissionRun.result, MissionResult::kWon);
}

// What breaks without it: whoever saves under fire and loads again stands among enemies who have forgotten him.
PLAY(SavedGame, EnemiesHuntHimOnAndRememberWhomTheyFight) {
    enum { kHunter = 70, kOther, kGone, kComer, kLateComer };
    constexpr std::string_view kHunt = R"(
place "Galesworn Rifleman" 262 -650 heading 180 side 2 key 70 accuracy 0
place "Galesworn Rifleman" 300 -500 heading 90 side 2 key 71 blind
place "Galesworn Rifleman" 300 -560 heading 90 side 1 key 72 blind
place "Galesworn Medic" 300 -570 heading 90 side 1 key 73 blind)";
    Traveller player;
    PutMission(player.Folder(), "hunt", std::string(kToll) + std::string(kHunt), kTollScript);
    ASSERT_TRUE(player.StartMission("hunt.bms"));
    const auto soldier = [](int key) -> PersonDcb& { return *AsPerson(dcb_FindByKey(key)); };
    ASSERT_TRUE(player.WaitUntil([&] { return soldier(kHunter).fired_at == &player.Soldier(); }, Seconds(20)));

    // Somebody has come since the mission began, in the place of a man of another kind.
    dcb_Free(&soldier(kGone));
    dcb_Clone(soldier(kComer))->ssn = kLateComer;
    soldier(kOther).fired_at = &soldier(kLateComer);

    player.Soldier().loc.pos = Metres(430, -760, 10);
    ASSERT_TRUE(player.WaitUntil([&] { return !soldier(kHunter).placement_rec->lock_target; }, Seconds(5)));
    player.Save("hunt");
    ASSERT_TRUE(player.Load(1));
    EXPECT_EQ(soldier(kOther).fired_at, &soldier(kLateComer));
    const FixVec3 before = soldier(kHunter).loc.pos;
    player.Wait(Seconds(3));
    EXPECT_GT(math_Distance(soldier(kHunter).loc.pos, before), 6 * kFixOne);
}

PLAY(SavedGame, BeginsAgainWithWhatHeBroughtFromTheMissionBefore) {
    const KeptFolder kept;
    ASSERT_TRUE(InAnEarlierRun(kept.path, [](Traveller& player) {
        PutMission(player.Folder(), "toll", kToll, kTollScript);
        PutMission(player.Folder(), "first", std::string(kToll) + "\nzone mission toll 256 -692 268 -686", "G5 = 7");
        ASSERT_TRUE(player.StartMission("first.bms"));
        player_HeldSlot()->clip_rounds = 3;
        player.Hold('W');
        ASSERT_TRUE(player.WaitUntil([] { return GameRecord.mission_file == "toll.bms"; }, Seconds(10)));
        player.Release('W');
        ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMission(); }, Seconds(10)));
        player.Wait(Seconds(2));
        WacState.g[5] = 8;
        player_HeldSlot()->clip_rounds = 2;
        player.Save("second");
    }));
    Traveller player;
    TakeFilesFrom(kept.path, player.Folder());
    ASSERT_TRUE(player.StartAtToll() && player.Load(1));
    EXPECT_EQ(std::pair(WacState.g[5], player_HeldSlot()->clip_rounds), std::pair(8, int16_t{2}));
    ASSERT_TRUE(player.RestartMission());
    EXPECT_EQ(std::pair(WacState.g[5], player_HeldSlot()->clip_rounds), std::pair(7, int16_t{3}));
}

// What breaks without it: it holds its height above the ground where the mission began, and shoots up.
PLAY(SavedGame, AHelicopterThatHasLandedOnAHillStaysThere) {
    constexpr int kHelicopter = 22;
    Traveller player;
    std::string mission(kToll);
    PutMission(player.Folder(), "hill", mission += "\nplace \"Light Helicopter\" 270 -720 key 22", kTollScript);
    ASSERT_TRUE(player.StartMission("hill.bms"));
    player.Wait(Seconds(1));
    VehicleDcb& helicopter = Thing(kHelicopter);
    const Seat controls = seat_FindFree(&player.Soldier(), helicopter).value();
    seat_Enter(controls.point, helicopter, player.Soldier());
    helicopter.rotor_speed = kFullRotorSpeed;
    helicopter.loc.pos = Metres(500, -554, 60);
    player.Hold('Q');
    player.Wait(Seconds(1));
    ASSERT_TRUE(player.WaitUntil([&] { return !helicopter.flags.Has(DcbFlag::kAirborne); }, Seconds(30), 8));
    player.Wait(Seconds(2));
    player.Release('Q');
    player.Save("hill");
    ASSERT_TRUE(player.Load(1));
    player.Wait(Seconds(2));
    EXPECT_EQ(Thing(kHelicopter).holder, &player.Soldier());
    EXPECT_FALSE(Thing(kHelicopter).flags.Has(DcbFlag::kAirborne));
}

PLAY(SavedGame, ADigitTakesHimBackFromTheLostMissionsSummary) {
    Traveller player;
    ASSERT_TRUE(player.StartAtToll());
    player.Wait(Seconds(2));
    player.Save("gone");
    player.Save("before");
    ASSERT_TRUE(std::filesystem::remove(save_MakeFileName(GameCfg.player_index, "toll.bms", 1)));
    player.Soldier().hit_points = 0;
    ASSERT_TRUE(player.WaitUntil([] { return CinePlayer.summary.built; }, Seconds(30), 8));
    EXPECT_EQ(MissionRun.result, MissionResult::kLost);

    // What has happened, why, the second slot at its line, and two lines about the keys.
    std::vector<float> lines;
    for (const auto& event : CinePlayer.events) {
        if (event->GetType() == CineEventType::kTextFade) lines.push_back(static_cast<CineTextFade&>(*event).at.y);
    }
    EXPECT_THAT(lines, testing::ElementsAre(120, 230, 294, 600, 632));
    player.Wait(Seconds(14));
    player.Picture("lost");
    player.Press('2');
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMission() && !LoadRequest.pending; }, Seconds(10)));
    EXPECT_EQ(player.WhatChanged("before"), "");
    player.Wait(Seconds(2));
    EXPECT_TRUE(player.IsInMission() && MissionRun.result == MissionResult::kOpen);
    player.Picture("again");
}

PLAY(SavedGame, TheMissionsLimitHoldsAndAnOldSaveIsReplacedOnlyByAWholeOne) {
    Traveller player;
    std::string mission(kToll);
    PutMission(player.Folder(), "short", mission.replace(mission.find("saves 9"), 7, "saves 2"));
    ASSERT_TRUE(player.StartMission("short.bms"));
    const std::string first = save_MakeFileName(GameCfg.player_index, "short.bms", 1);
    const std::string second = save_MakeFileName(GameCfg.player_index, "short.bms", 2);
    const auto was_said = [](const char* text) {
        return std::ranges::any_of(ConsoleLines.history, [&](const MsgLine& line) { return line.text.view() == text; });
    };
    player.Wait(Seconds(1));
    player.Save("one");
    const std::string old = player.Folder().Read(first);
    EXPECT_EQ(save_CheckFile(first).value().description, "one");
    const SaveFileHeader header = save_ReadHeader(AsBytes(old)).value();
    for (const size_t number : {25, 33, 34})
        EXPECT_EQ(header.sections[number].offset, 0) << "others expect nothing there";
    EXPECT_EQ(std::pair(header.sections[30].count, header.sections[30].record_bytes), std::pair(1u, 0u));

    // The disk is full, and then the folder is not his any more.
    player.Wait(Seconds(1));
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit full = {old.size() / 2, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_FALSE(game_Save(1, "two"));
    const rlimit roomy = {RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &roomy);
    EXPECT_TRUE(was_said("The saved game could not be written. Is the disk full?"));
    EXPECT_EQ(player.Folder().Read(first), old);
    EXPECT_EQ(MissionCounters.saves_left, 1);

    // Somebody ends the program while it saves: after so many bytes of the file.
    constexpr size_t kMoments = 20;
    for (size_t moment = 0; moment <= kMoments; ++moment) {
        SCOPED_TRACE(moment);
        const pid_t run = fork();
        if (run == 0) {
            std::signal(SIGXFSZ, SIG_DFL);
            const rlimit written = {moment == kMoments ? RLIM_INFINITY : old.size() * moment / kMoments, RLIM_INFINITY};
            setrlimit(RLIMIT_FSIZE, &written);
            game_Save(1, "three");
            _exit(0);
        }
        int status = 0;
        waitpid(run, &status, 0);
        EXPECT_EQ(WIFSIGNALED(status), moment < kMoments);
        const std::string now = player.Folder().Read(first);
        EXPECT_EQ(now == old, moment < kMoments);
        ASSERT_TRUE(save_CheckFile(first));
    }

    player.Save("four");
    EXPECT_EQ(save_CheckFile(second).value().description, "four");
    player.Save("five");
    EXPECT_TRUE(was_said("You have no saves left in this mission."));
    EXPECT_EQ(save_CountSlots(GameCfg.player_index, "short.bms"), 2);
    EXPECT_EQ(save_DeleteMissionSaves(GameCfg.player_index, "short.bms"), 2);
}

// What breaks without the question: whoever begins again loses what he saved before without a word.
PLAY(SavedGame, ANewTryBeginsWithTheFirstSlotAgainAndTellsWhatItTakesThePlaceOf) {
    Traveller player;
    std::string mission(kToll);
    const std::string name = "the_road_that_never_seems_to_end";  // and neither does its saved game's name
    PutMission(player.Folder(), name, mission.replace(mission.find("saves 9"), 7, "saves 2"));
    ASSERT_TRUE(player.StartMission(name + ".bms"));
    player.Save("one");
    player.Save("two");
    ASSERT_TRUE(player.RestartMission());
    player.Press(kKeyPause);
    player.Press('S');
    EXPECT_THAT(input_TextEntry().prompt, HasSubstr("\"one\""));
    player.Type("three");
    player.Press(kKeyEscape);
    EXPECT_EQ(save_InSlot(1).value().description, "one");
    player.Save("four");
    EXPECT_EQ(save_InSlot(1).value().description, "four");
    EXPECT_EQ(save_InSlot(2).value().description, "two");

    // That of a project with the same name has the same file.
    const std::string first = save_MakeFileName(GameCfg.player_index, name, 1);
    std::string of_project = player.Folder().Read(first);
    of_project[56] ^= 1;
    player.Folder().Put(first, AsBytes(of_project));
    EXPECT_FALSE(save_InSlot(1));
    EXPECT_EQ(save_TakenBy(1).value().description, "four");
}

PLAY(SavedGame, ADamagedOneIsRefusedWithAMessageAndTheGameGoesOn) {
    Traveller player;
    ASSERT_TRUE(player.StartAtToll());
    player.Wait(Seconds(2));
    player.Save("good");
    const std::string name = save_MakeFileName(GameCfg.player_index, "toll.bms", 1);
    const std::string good = player.Folder().Read(name);
    std::string other_mission = good, no_save = good;
    other_mission[56] ^= 1;
    no_save[4] = 'X';

    for (const std::string& bytes : {other_mission, no_save}) {
        player.Folder().Put(name, AsBytes(bytes));
        EXPECT_FALSE(player.Load(1));
        EXPECT_GT(gameTick, 60u) << "what can be seen from its head costs nothing";
        EXPECT_THAT(ConsoleLines.history[0].text.c_str(), HasSubstr("could not be loaded"));
        player.Press(kKeyPause);
    }
    // The first record of the soldiers names the player's slot.
    std::string in_his_place = good;
    const auto soldiers = ByteReader(AsBytes(good).subspan(248)).U32();
    const DcbHandle own = dcb_GetHandle(&player.Soldier());
    std::memcpy(&in_his_place[soldiers + 32], &own, sizeof own);
    for (const std::string& bytes : {good.substr(0, good.size() - 1), good.substr(0, 2000), in_his_place}) {
        player.Folder().Put(name, AsBytes(bytes));
        EXPECT_THAT(ErrorsOf([&] { EXPECT_TRUE(player.Load(1)); }), HasSubstr(name));
        player.Wait(4);
        EXPECT_LT(gameTick, 60u) << "the mission begins anew";
        EXPECT_THAT(ConsoleLines.history[0].text.c_str(), HasSubstr("could not be loaded"));
        EXPECT_TRUE(player.WalkTo(Metres(262, -698), 1, Seconds(5)));
    }
    player.Folder().Put(name, AsBytes(good));
    ASSERT_TRUE(player.Load(1));
    EXPECT_EQ(player.WhatChanged("good"), "");
}

// What each thing is, and what it shoots or is shot from.
std::string NamesOfThings() {
    std::string names;
    for (const VehicleDcb& thing : dcb_Vehicles()) {
        const WeaponDef* weapon = wpn_GetRecord(thing.weapon_index);
        names.append(thing.def->name).append(weapon ? ", " + std::string(weapon->name) : "");
        names.append(thing.ammo_type > 0 ? ", " + std::string(ammo_GetDef(thing.ammo_type).name) : "").append("\n");
    }
    return names;
}

// A new version of the game has more of everything.
void PutBeforeOthers(const std::string& file, const std::string& definition) {
    const MemBytes bytes = file_Load(file);
    std::string text(AsText(bytes));
    text.insert(text.find("\r\nend") + 7, "\r\n" + definition + "\r\nend\r\n");
    std::ofstream(file) << text;
}

PLAY(SavedGame, ThingsStayWhatTheyAreWhenNewDefinitionsStandBeforeTheirs) {
    const KeptFolder kept;
    ASSERT_TRUE(InAnEarlierRun(kept.path, [&](Traveller& player) {
        ASSERT_TRUE(player.StartAtToll());
        const Placement here = {player.Soldier().loc.pos + Metres(0, 0, 1)};
        rounds_Fire({.loc = here, .shooter = &player.Soldier(), .ammo = SpecialAmmo.satchel});
        client_SendDropWeapon(player.Soldier(), wpn_GetIndexByName("WPN_PISTOL"),
                              player.Soldier().loc.pos + Metres(1, 0));
        player.Wait(Seconds(3));
        EXPECT_THAT(NamesOfThings(), AllOf(HasSubstr(", satchel\n"), HasSubstr(", WPN_PISTOL\n")));
        std::ofstream("names.txt") << NamesOfThings();
        player.Save("things");

        PutBeforeOthers("items.def", "begin \"Novelty\"\r\n    id 104999");
        PutBeforeOthers("weapon.def", "weapon WPN_NOVELTY\r\n    statid 999");
        PutBeforeOthers("ammo.def", "ammo novelty");
        for (const char* file : {"items.def", "weapon.def", "ammo.def"}) std::filesystem::copy(file, kept.path);
    }));

    Traveller player;
    TakeFilesFrom(kept.path, player.Folder());
    ASSERT_TRUE(player.StartAtToll());
    ASSERT_TRUE(player.Load(1));
    EXPECT_LT(wpn_GetIndexByName("WPN_NOVELTY"), wpn_GetIndexByName("WPN_PISTOL"));
    EXPECT_EQ(NamesOfThings(), player.Folder().Read("names.txt"));

    // Files of earlier versions name nothing.
    SavedObject old = save_WriteObject(Thing(kGun));
    SavedWriter(old.bytes)(0, Thing(kCar).type_index);
    SavedWriter(old.bytes)(44, 0);
    EXPECT_FALSE(save_IsSoundObject(save_ObjectOf(old.bytes), PoolId::kVehicles)) << "the gun would become a car";
}

// The format has no checksum, so such a file may load. Each is laid over what the last one left.
PLAY(SavedGame, ChangedBytesDoNoHarm) {
    Traveller player({.ticks_per_frame = 30});
    ASSERT_TRUE(player.StartAtToll());
    player.Wait(Seconds(1));
    player.Save("good");
    const std::string good = player.Folder().Read(save_MakeFileName(GameCfg.player_index, "toll.bms", 1));
    const char* seed = std::getenv("GALESWORN_SEED");
    std::mt19937 random(seed ? std::atoi(seed) : 1);
    int loaded = 0;
    for (int round = 0; round < 150; ++round) {
        std::string bytes = good;
        for (int change = random() % 4; change >= 0; --change) {
            // Objects fill most of the file, and zeros most of the rest.
            size_t at = random() % bytes.size();
            for (int tries = 0; tries < 20 && bytes[at] == '\0'; ++tries) at = random() % bytes.size();
            bytes[at] = static_cast<char>(random());
        }
        if (player.IsInMenu()) {
            ASSERT_TRUE(player.StartMission("toll.bms"));
        }
        loaded += save_ApplyFile(AsBytes(bytes)).empty();
        player.Wait(60);
        ASSERT_FALSE(player.HasEnded());
    }
    EXPECT_GT(loaded, 50);
}

struct HistoryRecord {
    std::string tag;
    ByteSpan body;
};

std::vector<HistoryRecord> RecordsOf(const std::string& file) {
    std::vector<HistoryRecord> records;
    for (ByteReader in(AsBytes(file)); in.Left() > 0;) {
        const std::string tag(AsText(in.Take(4)));
        const size_t length = in.U16();
        in.Skip(2);
        records.push_back({tag, in.Take(length - 8)});
        if (!in.Ok()) throw std::runtime_error("the history ends in a record " + tag);
    }
    return records;
}

PLAY(PositionHistory, TellsWhoWasWhereAtEveryEighthTick) {
    Traveller player({.switches = "/PROFILE walk"});
    player.Folder().PutText("walk.sph", "of another day");
    ASSERT_TRUE(player.StartAtToll());
    std::map<uint32_t, FixVec3> places;
    for (int i = 0; i < 100; ++i) {
        if (i == 20) player.Hold('W');
        player.Wait(1);
        if (gameTick % 8 != 7) continue;
        places[gameTick / 8] = player.Soldier().loc.pos;
        SessionClock.paused = true;
        player.Wait(3);
        SessionClock.paused = false;
    }
    player.Release('W');
    const int32_t id = player.Soldier().net_id;
    ASSERT_TRUE(player.RestartMission());

    const std::string history = player.Folder().Read("walk1.sph");
    const std::vector<HistoryRecord> records = RecordsOf(history);
    ASSERT_GT(records.size(), 50u);
    EXPECT_EQ(records.front().tag, "NGEB");
    EXPECT_EQ(records.back().tag, "DNE.");
    std::set<std::string> names;
    uint32_t frame = 0;
    size_t found = 0;
    for (const auto& [tag, body] : records) {
        ByteReader in(body);
        if (tag == "FEDP") {
            in.Skip(12);
            names.insert(std::string(in.TerminatedText()));
        } else if (tag == "GEBF") {
            frame = in.U32();
        } else if (tag == "TADP" && in.I32() == id && places.contains(frame)) {
            const int32_t y = -in.I32(), z = in.I32(), x = in.I32();
            EXPECT_EQ((FixVec3{x, y, z}), places[frame]) << frame;
            ++found;
        }
    }
    EXPECT_EQ(names, (std::set<std::string>{player.Soldier().name.c_str(), "#11", "#12", "#13"}));
    EXPECT_EQ(found, places.size()) << "a paused game writes nothing";
    EXPECT_TRUE(player.Folder().Has("walk2.sph"));
}

PLAY(PositionHistory, TellsWhoHasLeft) {
    Guests guests;
    ScriptedPlayer player({.switches = "/PROFILE walk"});
    const uint16_t port =
        HostMission(player, "game team_deathmatch\nterrain isle1\nstart 262 -770\n", SessionRole::kPlayingHost);
    const SrvPlayer* ben = guests.LetIn(player, port, "Ben");
    ASSERT_TRUE(ben);
    const int32_t id = ben->net_id;
    guests.all[0]->Leave();
    ASSERT_TRUE(player.WaitUntil([] { return server_Players().size() == 1; }));
    MissionState = MissionCode::kLeft;
    ASSERT_TRUE(player.WaitUntil([&] { return !player.IsInMission(); }));

    const std::string history = player.Folder().Read("walk.sph");
    std::vector<int32_t> gone;
    for (const auto& [tag, body] : RecordsOf(history)) {
        if (tag == "MERP") gone.push_back(ByteReader(body).I32());
    }
    EXPECT_THAT(gone, testing::ElementsAre(id));
}

}  // namespace
