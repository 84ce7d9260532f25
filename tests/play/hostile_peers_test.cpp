// Players who cheat, and hosts who do. Nobody else may notice, and nothing may break.
//
// GALESWORN_ROUNDS=1000 makes the random ones last for hours. Each round has a seed of its own.
#include <gmock/gmock.h>
#include <unistd.h>

#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/switches.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "server/settings.h"
#include "session/input/input_frame.h"
#include "session/session.h"
#include "tests/support/bare_player.h"
#include "tests/support/forger.h"
#include "tests/support/network_game.h"
#include "tests/support/storm.h"
#include "tests/support/troublemaker.h"

namespace {

constexpr std::string_view kArena = R"(
name "The Arena"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL
start 262 -770
start 262 -650 side 2
place "Scout Car" 268 -760 key 20
place "Gun Truck" 248 -748 key 21
place "Yard Wall" 300 -700 heading 90 key 30
place Pine 330 -700 above -1.5 key 31)";

int Rounds(int usual) {
    const char* rounds = std::getenv("GALESWORN_ROUNDS");
    return rounds ? std::atoi(rounds) : usual;
}

// What another player would miss.
struct Belongings {
    FixVec3 pos;
    int16_t hit_points;
    int8_t team;
    const DCB* vehicle;
    std::vector<std::pair<const WeaponDef*, int>> weapons;
    AmmoCounts class_counts;
    std::string name;
    bool operator==(const Belongings&) const = default;
};

Belongings Look(const SrvPlayer& player) {
    Belongings all = {
        player.soldier->loc.pos, player.soldier->hit_points,     player.team, player.soldier->controlled, {},
        player.class_counts,     std::string(player.name.view())};
    for (const InvSlot& slot : player.slots) {
        if (slot.weapon) all.weapons.emplace_back(slot.weapon, slot.clip_rounds);
    }
    return all;
}

// This process hosts. Wren minds his own business, Mallory does not.
class Hosted : public Company {
public:
    explicit Hosted(SessionRole role = SessionRole::kDedicated) {
        port = HostMission(host, kArena, role);
        sys_StartSwitches.no_punt = true;  // or wrong check values would end it at once
        ServerSettings.mpnumspectatorsmax = 4;
        missionTimer = -1;  // the long run takes longer than a mission
        wren = Join({.player_name = "Wren"});
        wren->acts = false;
        host.company = this;
        WaitUntilPlaying(*wren);
    }

    ~Hosted() override { host.company = nullptr; }  // it goes last, and ticks once more

    void BeginTicks(int) override {}
    void EndTicks() override {
        if (meanwhile) meanwhile();
        for (BarePlayer* player : {wren.get(), mallory.get()}) {
            if (player) player->Pump();
        }
    }

    std::unique_ptr<BarePlayer> Join(const JoinRecord& record, uint32_t own_ip = kPlLoopback) const {
        return std::make_unique<BarePlayer>(PlAddress{kPlLoopback, port}, record, own_ip);
    }

    void LetMalloryIn(const JoinRecord& record = {.player_name = "Mallory", .wanted_team = 2}) {
        mallory = Join(record);
        mallory->acts = false;
        WaitUntilPlaying(*mallory);
    }

    void WaitUntilPlaying(const BarePlayer& player) {
        ASSERT_TRUE(host.WaitUntil([&] { return player.IsPlaying(); }, Seconds(60), 2));
        host.Wait(Seconds(1));
    }

    SrvPlayer& RecordOf(const BarePlayer& player) const { return *server_FindPlayerByNumber(player.number); }

    ScriptedPlayer host;
    uint16_t port = 0;
    std::unique_ptr<BarePlayer> wren, mallory;
    std::function<void()> meanwhile;  // in each tick
};

// Everything that Mallory can say. `pause` lets the host hear it.
void Blow(uint32_t seed, BarePlayer& mallory, uint16_t victim, size_t longest, auto pause) {
    constexpr size_t kStride = 37;  // each gust begins with another message
    Storm storm(seed, {mallory.soldier, victim});
    for (size_t length = 0; length < longest; length += Storm::Step(length)) {
        storm.Gust(
            length, [&](uint8_t id, ByteSpan body, TarnDelivery how) { mallory.Say(id, body, how); }, length * kStride);
        if (SrvPlayer* record = server_FindPlayerByNumber(mallory.number)) record->work = record->sent = {};
        pause();
    }
}

}  // namespace

PLAY(HostilePeers, NothingThatAPlayerSaysInAnyStateHurtsTheOthers) {
    Hosted game;
    const Belongings before = Look(game.RecordOf(*game.wren));
    struct {
        const char* name;
        void (*begin)(Hosted& game);
    } const states[] = {
        {"has not loaded",
         [](Hosted& g) {
             g.mallory = g.Join({.player_name = "Mallory"});
             g.mallory->loads = false;
             g.host.Wait(Seconds(1));
         }},
        {"plays", [](Hosted& g) { g.LetMalloryIn(); }},
        {"sits at the wheel",
         [](Hosted& g) {
             g.LetMalloryIn();
             DCB& soldier = *g.RecordOf(*g.mallory).soldier;
             soldier.loc.pos = dcb_FindByKey(20)->loc.pos + Metres(2, 0);
             seat_Enter(dcb_FindByKey(20)->def->seat_points[kControlSeat], *dcb_FindByKey(20), soldier);
         }},
        {"is dead",
         [](Hosted& g) {
             g.LetMalloryIn();
             g.RecordOf(*g.mallory).soldier->hit_points = 0;
             g.host.Wait(8);
         }},
        {"looks on", [](Hosted& g) { g.LetMalloryIn({.player_name = "Mallory", .spectate = true}); }},
    };
    uint32_t seed = 0;
    for (int round = 0; round < Rounds(1); ++round) {
        for (const auto& state : states) {
            SCOPED_TRACE(testing::Message() << "who " << state.name << ", round " << round);
            state.begin(game);
            Blow(++seed, *game.mallory, game.wren->soldier, 150, [&] { game.host.Wait(8); });
            game.host.Wait(Seconds(1));
            ASSERT_TRUE(game.host.IsInMission() && game.wren->IsPlaying());
            EXPECT_EQ(Look(game.RecordOf(*game.wren)), before);
            game.mallory->Leave();
            game.host.Wait(4);
        }
    }
}

// What breaks without it: a few machines throw out whoever plays from far away, and hold up the others.
PLAY(HostilePeers, ACrowdThatDoesItsWorstPutsNobodyOutAndKeepsNobodyWaiting) {
    Hosted game;
    GameRecord.attributes.Set(GameAttribute::kTeamChange);
    ServerSettings.mpvoting = 1;
    LossyRelay far({kPlLoopback, game.port}, {.lost_percent = 2, .delay_ms = 100, .jitter_ms = 20});
    BarePlayer ben(far.Address(), {.player_name = "Ben"}, kPlLoopback + 1);
    std::vector<std::unique_ptr<BarePlayer>> crowd;
    bool attacks = false;
    game.meanwhile = [&] {
        far.Pump(pl_Ticks());
        ben.Pump();
        for (const auto& mallory : crowd) {
            if (attacks && mallory->IsOpen()) DoHisWorst(*mallory, game.wren->number);
            mallory->Pump();
        }
    };
    game.WaitUntilPlaying(ben);
    for (int i = 0; i < 12; ++i) {
        crowd.push_back(game.Join({.player_name = "Wren"}, kPlLoopback + 2));
        crowd.back()->loads = i % 2 == 0;
        crowd.back()->acts = false;
    }
    game.host.Wait(Seconds(3));
    attacks = true;
    const uint32_t told_before = ben.heard[ServerWorldState::kId];
    const uint32_t read_before = game.wren->heard[ServerText::kId];
    game.host.Wait(Seconds(30));
    EXPECT_TRUE(game.wren->IsPlaying() && ben.IsPlaying() && ben.IsOpen());
    EXPECT_GT(ben.heard[ServerWorldState::kId] - told_before, 250u);
    EXPECT_LT(game.wren->heard[ServerText::kId] - read_before, 6 * 2 * 40u);

    const auto ann = game.Join({.player_name = "Ann"}, kPlLoopback + 3);
    const auto joins = [&] { return ann->Pump(), ann->IsPlaying(); };
    EXPECT_TRUE(game.host.WaitUntil(joins, Seconds(5), 1));
    game.meanwhile = nullptr;
}

// What breaks without it: he goes on in another way, and the host can only put him out.
PLAY(HostilePeers, WhomTheHostMutesNobodyReadsOrHears) {
    Hosted game;
    ServerSettings.mpvoting = 1;
    ServerSettings.mpvoting_min_players = 2;
    game.mallory = game.Join({.player_name = "Mallory", .wanted_team = 1}, kPlLoopback + 1);
    game.WaitUntilPlaying(*game.mallory);
    BarePlayer& mallory = *game.mallory;
    ClientIssueOrder order = {.text = AsFixedText{"run"}};
    order.members.Add(game.wren->number);
    ClientRadioSpot call = {};
    call.entry = 1;
    const auto words = [&] {
        constexpr int kWords[] = {ServerText::kId, ServerRadioVoice::kId, ServerOrder::kId, ServerGoCode::kId,
                                  ServerWaypoint::kId};
        mallory.Say(ClientChat{.channel = ChatChannel::kAll, .text = AsFixedText{"hello"}});
        mallory.Say(call);
        mallory.Say(order);
        mallory.Say(ClientGoCode{.player_no = mallory.number});
        mallory.Say(ClientCreateWaypoint{.to = kWholeSquad, .waypoint = {.name = AsFixedText{"here"}}});
        mallory.Say(ClientVoteKick{.player_no = game.wren->number});
        uint32_t heard = 0;
        for (const int id : kWords) heard -= game.wren->heard[id];
        game.host.Wait(Seconds(6));
        for (const int id : kWords) heard += game.wren->heard[id];
        return heard;
    };
    mallory.Say(ClientRecruit{.player_no = game.wren->number, .leader = mallory.number});
    game.host.Wait(Seconds(2));
    EXPECT_EQ(words(), 6u);
    server_Mute(game.RecordOf(mallory), true);
    EXPECT_EQ(words(), 0u);
}

// The world is half there, and the network is served between the steps.
PLAY(HostilePeers, NothingThatAPlayerSaysWhileTheHostLoadsHurtsIt) {
    Hosted game(SessionRole::kPlayingHost);
    game.LetMalloryIn();
    for (int round = 0; round < Rounds(1); ++round) {
        bool has_spoken = false;
        game.host.WhileLoading([&] {
            Blow(round + 1, *game.mallory, game.wren->soldier, 24, [&] { game.mallory->Pump(); });
            has_spoken = true;
        });
        MissionState = MissionCode::kNextMission;
        ASSERT_TRUE(game.host.WaitUntil([&] { return has_spoken && game.host.IsInMission(); }, Seconds(60), 2));
        game.WaitUntilPlaying(*game.wren);
    }
}

// Each is something that only a changed program would send.
PLAY(HostilePeers, NobodyUsesWhatIsNotHisOrWhatHeHasNot) {
    Hosted game;
    game.LetMalloryIn();
    BarePlayer &mallory = *game.mallory, &wren = *game.wren;
    SrvPlayer& record = game.RecordOf(mallory);
    const Belongings before = Look(game.RecordOf(wren));
    DCB& car = *dcb_FindByKey(20);
    const uint8_t wheel = car.def->seat_points[kControlSeat];
    const auto rifle = std::ranges::find(mallory.inventory.slots.items, 30, &ServerInventory::Slot::clip_rounds);
    const InvSlot& slot = record.slots[rifle->number];
    const FiredRound good = {.shooter = mallory.soldier,
                             .id = static_cast<uint16_t>(mallory.number << 9),
                             .weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(slot.weapon)),
                             .ammo_index = static_cast<int16_t>(slot.weapon->round_type),
                             .pos = mallory.eye};
    const auto shots_of = [&](FiredRound round, int count = 1) {
        const int32_t earlier = record.shot_count;
        for (int i = 0; i < count; ++i) {
            mallory.Say(ClientFireRound{.round = round});
            game.host.Wait(10);
        }
        return record.shot_count - earlier;
    };
    ASSERT_EQ(shots_of(good), 1);

    FiredRound bad = good;
    bad.shooter = wren.soldier;
    EXPECT_EQ(shots_of(bad), 0) << "with another's hands";
    bad = good;
    bad.id = static_cast<uint16_t>(wren.number << 9);
    EXPECT_EQ(shots_of(bad), 0) << "in another's name";
    bad = good;
    bad.pos += Metres(0, 30);
    EXPECT_EQ(shots_of(bad), 0) << "from afar";
    bad = good;
    ++bad.ammo_index;
    EXPECT_EQ(shots_of(bad), 0) << "with other ammunition";
    bad = good;
    const auto absent = std::ranges::find_if(
        wpn_Records(), [&](const WeaponDef& w) { return w.HasClips() && !record.slots[w.SlotNumber()].weapon; });
    bad.weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(&*absent));
    bad.ammo_index = static_cast<int16_t>(wpn_GetRecord(bad.weapon_index)->round_type);
    EXPECT_EQ(shots_of(bad), 0) << "with a weapon that he does not carry";
    EXPECT_LE(shots_of(good, 40), slot.weapon->clip_size) << "out of an empty clip";

    // Whatever he says that he has chosen, he gets what his class may carry, and one of each kind.
    std::vector<LoadoutItem> everything;
    for (const WeaponDef& weapon : wpn_Records()) everything.push_back({std::string(weapon.name.view())});
    const LoadoutText loadout = loadout_Write(everything);
    mallory.Say(ClientSetLoadout{.char_class = kClassRifleman, .loadout = AsBytes({loadout.chars.data(), 2000})});
    game.host.Wait(8);
    std::vector<std::string> carried;
    for (const LoadoutItem& item : loadout_Read(record.loadout)) carried.push_back(item.weapon);
    EXPECT_THAT(carried, testing::SizeIs(testing::Le(8u)));
    EXPECT_THAT(carried, testing::Not(testing::Contains(testing::AnyOf("WPN_TRUCK_MG", "WPN_SEEKER", "WPN_MEDPACK"))));

    mallory.Say(ClientReload{.holder = wren.soldier, .slot_number = 0});
    mallory.Say(ClientDropWeapon{.soldier = wren.soldier, .weapon_index = good.weapon_index, .pos = wren.eye});
    mallory.Say(ClientEnterSeat{.rider = wren.soldier, .carrier = dcb_GetHandle(&car), .point = wheel});
    mallory.Say(ClientEnterSeat{.rider = mallory.soldier, .carrier = dcb_GetHandle(&car), .point = wheel});
    mallory.Say(ClientConsoleCommand{.line = AsFixedText{"ban 0"}});
    mallory.Say(ClientStartMission{});
    game.host.Wait(8);
    EXPECT_EQ(record.soldier->controlled, nullptr) << "the car stands 100 metres away";
    EXPECT_EQ(Look(game.RecordOf(wren)), before);

    // He says that he is a little farther on, again and again, and runs no faster for it.
    const auto run = [&](FixVec3 lie) {
        mallory.acts = true;
        mallory.lie = lie;
        const FixVec3 start = record.soldier->loc.pos;
        game.host.Wait(Seconds(3));
        return math_FlatLength(record.soldier->loc.pos - start) / double(kFixOne);
    };
    const double honest = run({});
    EXPECT_GT(honest, 4);
    EXPECT_LT(run(Metres(0, 1.9)), honest + 5);
    EXPECT_LT(run(Metres(0, 1)), honest + 3);
}

PLAY(HostilePeers, NobodyShootsPastHisCoverOrWithoutReloading) {
    Hosted game;
    game.LetMalloryIn();
    BarePlayer& mallory = *game.mallory;
    SrvPlayer& record = game.RecordOf(mallory);
    const auto rifle = std::ranges::find(mallory.inventory.slots.items, 30, &ServerInventory::Slot::clip_rounds);
    const InvSlot& slot = record.slots[rifle->number];
    const auto is_taken = [&](FixVec3 ahead) {
        const int32_t earlier = record.shot_count;
        const FixVec3 eye = record.soldier->loc.pos + record.soldier->view_offset;
        mallory.Say(ClientFireRound{.round = {.shooter = mallory.soldier,
                                              .id = static_cast<uint16_t>(mallory.number << 9),
                                              .weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(slot.weapon)),
                                              .ammo_index = static_cast<int16_t>(slot.weapon->round_type),
                                              .pos = eye + ahead}});
        game.host.Wait(10);
        return record.shot_count > earlier;
    };
    const FixVec3 truck = dcb_FindByKey(21)->loc.pos;
    for (const double beside : {0, 10}) {
        record.soldier->loc.pos = truck + Metres(beside, -5.5, 0.5);
        game.host.Wait(Seconds(3));  // until nobody remembers where he was
        EXPECT_TRUE(is_taken({}));
        EXPECT_TRUE(is_taken(Metres(0, 0.5)));
        EXPECT_EQ(is_taken(Metres(0, 9)), beside > 0) << "the truck is in his way";
    }
    record.soldier->loc.pos = dcb_FindByKey(31)->loc.pos + Metres(0, -3.2, 2);
    game.host.Wait(Seconds(3));
    EXPECT_TRUE(is_taken(Metres(0, 2))) << "he runs into the branches";

    mallory.Say(ClientReload{.holder = mallory.soldier, .slot_number = static_cast<int16_t>(rifle->number)});
    EXPECT_FALSE(is_taken({}));
    game.host.Wait(slot.weapon->Action(WeaponState::kReload).start_delay);
    EXPECT_TRUE(is_taken({}));
}

// What breaks without it: he flies over the island, and no wall stops him.
PLAY(HostilePeers, NobodyLeapsThroughAWallOrIntoTheAir) {
    Hosted game;
    game.LetMalloryIn();
    BarePlayer& mallory = *game.mallory;
    DCB& soldier = *game.RecordOf(mallory).soldier;
    mallory.acts = true;
    mallory.walks = false;
    const FixVec3 wall = dcb_FindByKey(30)->loc.pos;
    struct {
        const char* name;
        FixVec3 from;
    } const cases[] = {{"at a wall", wall + Metres(-0.8, 0, 1)}, {"in the open", wall + Metres(-12, 0, 1)}};
    for (const auto& c : cases) {
        soldier.loc.pos = c.from;
        mallory.lie = {};
        game.host.Wait(Seconds(1));
        const FixVec3 start = soldier.loc.pos;
        mallory.lie = Metres(1.6, 0, 1.4);  // as if he stood on something
        game.host.Wait(Seconds(6));
        EXPECT_LT((soldier.loc.pos.x - start.x) / double{kFixOne}, 5) << c.name;
        EXPECT_LT((soldier.loc.pos.z - start.z) / double{kFixOne}, 1) << c.name;
        EXPECT_LT(soldier.loc.pos.x, wall.x) << c.name;
    }
}

PLAY(HostilePeers, WhereDeathIsForGoodNobodyJoinsHimselfANewLife) {
    Hosted game;
    GameRecord.permanent_death = true;
    Server.start_delay = Seconds(1000);  // else Wren would have won
    game.LetMalloryIn();
    game.RecordOf(*game.mallory).soldier->hit_points = 0;
    game.host.Wait(8);
    game.mallory->Leave();
    game.host.Wait(8);
    for (const auto& [name, looks_on] : {std::pair("Mallory", true), {"Mallory", false}, {"Ann", false}}) {
        game.LetMalloryIn({.player_name = name, .spectate = looks_on});
        game.mallory->Say(ClientRespawn{.point = kSpawnAtHome});
        game.host.Wait(Seconds(1));
        const bool lies = game.RecordOf(*game.mallory).soldier->flags.Has(DcbFlag::kDead);
        EXPECT_EQ(lies, !looks_on && std::string_view(name) == "Mallory");
        game.mallory->Leave();
        game.host.Wait(8);
    }
}

// A spectator sees everything, so he must not be able to do anything. What he says would be good from a player.
PLAY(HostilePeers, ASpectatorNeitherShootsNorBoards) {
    Hosted game;
    DCB& car = *dcb_FindByKey(20);
    const WeaponDef* rifle = nullptr;  // that of the first one
    const auto shots_and_seat = [&](const JoinRecord& who) {
        game.LetMalloryIn(who);
        BarePlayer& mallory = *game.mallory;
        SrvPlayer& record = game.RecordOf(mallory);
        record.soldier->loc.pos = car.loc.pos + Metres(2, 0);
        const uint16_t soldier = dcb_GetHandle(record.soldier);
        for (const InvSlot& slot : record.slots) {
            if (slot.weapon && slot.clip_rounds == 30) rifle = slot.weapon;
        }
        mallory.Say(ClientFireRound{.round = {.shooter = soldier,
                                              .id = static_cast<uint16_t>(mallory.number << 9),
                                              .weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(rifle)),
                                              .ammo_index = static_cast<int16_t>(rifle->round_type),
                                              .pos = record.soldier->loc.pos + Metres(0, 0, 0.7)}});
        game.host.Wait(10);
        mallory.Say(ClientEnterSeat{
            .rider = soldier, .carrier = dcb_GetHandle(&car), .point = car.def->seat_points[kControlSeat]});
        game.host.Wait(Seconds(1));
        const std::pair did(record.shot_count, record.soldier->controlled == &car);
        mallory.Leave();
        game.host.Wait(4);
        return did;
    };
    EXPECT_EQ(shots_and_seat({.player_name = "Mallory"}), std::pair(1, true));
    EXPECT_EQ(shots_and_seat({.player_name = "Mallory", .spectate = true}), std::pair(0, false));
}

// The words of honest programs, spoilt on their way, from the join to the middle of a fight.
PLAY(HostilePeers, HostAndPlayerTakeEachOthersSpoiltWords) {
    alarm(0);
    OtherMachine host;
    const uint16_t port = host.Do([](ScriptedPlayer& there) {
        alarm(0);
        const uint16_t opened = HostMission(there, kArena, SessionRole::kPlayingHost);
        sys_StartSwitches.no_punt = true;
        there.Wait(Seconds(1));
        return opened;
    });
    ASSERT_NE(port, 0);
    ScriptedPlayer guest;
    int played = 0;
    for (int round = 0; round < Rounds(2); ++round) {
        SCOPED_TRACE(testing::Message() << "round " << round);
        Forger forger(round + 1);
        LossyRelay line({kPlLoopback, port}, {});
        line.on_datagram = [&](std::vector<uint8_t>& datagram, bool upwards) { forger.Forge(datagram, upwards); };
        HostAndLine company(host, line);
        guest.company = &company;
        // In every other round he gets into the game undisturbed, and sees more of it.
        const auto spoil = [&] { forger.up = 10, forger.down = 30; };
        if (round % 2 == 0) spoil();
        if (JoinGame(guest, {kPlLoopback, port}, &line) && EnterGame(guest)) {
            spoil();
            ++played;
            for (const int key : {'W', 'X', 'G', 'R', '2', 'W', 'C', 'F'}) {
                if (!guest.IsInMission()) break;
                guest.Hold(key);
                guest.Click();
                guest.Wait(Seconds(0.5));
                guest.Release(key);
            }
        }
        forger.up = forger.down = 0;
        // A host may keep him waiting for ever, but not from going.
        for (int tries = 0; tries < 300 && !guest.IsInMenu(); ++tries) {
            if (guest.IsInMission()) MissionState = MissionCode::kLeft;
            guest.IsInMission() ? guest.Wait(8) : guest.Press(kKeyEscape);
        }
        ASSERT_TRUE(guest.IsInMenu());
        ASSERT_TRUE(host.Do([](ScriptedPlayer& there) { return there.IsInMission(); }));
        EXPECT_GT(forger.forged, 0);
        guest.company = &host;
    }
    EXPECT_GT(played, 0);
}
