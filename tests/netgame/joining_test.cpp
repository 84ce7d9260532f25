// Who gets into a game, as the joiner learns it.
#include "netgame/joining.h"

#include <gmock/gmock.h>

#include "code/dcb.h"
#include "netgame/messages/joining.h"
#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "server/administration/bans.h"
#include "server/administration/host_commands.h"
#include "server/administration/votes.h"
#include "server/host.h"
#include "server/joining/joining.h"
#include "server/players.h"
#include "server/players/squads.h"
#include "server/rules/scoring.h"
#include "server/settings.h"
#include "session/score/score_rules.h"
#include "tarn/tarn_np_manager.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/storm.h"

namespace {

// This program hosts. The joiners have the network library alone.
struct AtTheDoor : testing::Test {
    AtTheDoor() {
        net_Init();
        GameCfg.mpipaddressstring = "127.0.0.1";
        GameCfg.lan_server_ports = {32768, 60000};
        net_SetConnectType(ConnectType::kLan);
        net_SetRole(SessionRole::kPlayingHost);
        net_SetUpSocket(SocketMode::kLanHost);
        ServerSettings.mphostpuntplayerswithsamepcids = false;
    }
    ~AtTheDoor() override {
        net_Shutdown();
        GameCfg = ServerSettings = {};
        NetGame = {};
    }

    const ScratchFolder folder;  // a host keeps a log and a list there

    void Host(int max_players) { net_CreateSession({"Evening", max_players, GameType::kTeamDeathmatch}, {"Wren"}); }

    struct Joiner {
        TarnNPManager manager;
        TarnConnectionRef connection;
    };

    std::unique_ptr<Joiner> Join(const JoinRecord& record, uint32_t own_ip = kPlLoopback, uint8_t version_change = 0) {
        auto joiner = std::make_unique<Joiner>();
        joiner->manager.OpenSocket(std::array{PlAddress{own_ip}});
        joiner->connection = joiner->manager.Join(
            NetGame.manager->Address(),
            [&](uint64_t challenge) {
                std::vector<uint8_t> request = net_MakeJoinRequest(record, challenge);
                request[0] ^= version_change;
                return request;
            },
            [](TarnNPConnection&, uint8_t, ByteSpan) {});
        Pump(*joiner);
        return joiner;
    }

    static void Pump(Joiner& joiner) {
        for (int i = 0; i < 8; ++i) {
            joiner.manager.Pump();
            net_Pump();
            server_TickJoining();
        }
    }

    // kNone when he is in, or in the queue.
    static NetReason AnswerTo(const Joiner& joiner) {
        return tarn_ReadFields<JoinAnswer>(joiner.connection->Link()->Answer()).reason;
    }
};

TEST_F(AtTheDoor, EachPasswordIsAskedForAndASideOpensToWhoKnowsIts) {
    ServerSettings.mphostgamepassword = "harbour";
    ServerSettings.mphostsidepassworda = "blue";
    ServerSettings.mphostsidepasswordb = "red";
    ServerSettings.mpnumspectatorsmax = 1;
    ServerSettings.mphostspectatorpassword = "look";
    Host(16);
    struct {
        JoinRecord record;
        NetReason reason;
    } const cases[] = {
        {{.player_name = "A", .side_password = "blue"}, NetReason::kPassword},
        {{.player_name = "B", .game_password = "Harbour", .side_password = "blue"}, NetReason::kPassword},
        {{.player_name = "C", .game_password = "harbour"}, NetReason::kSidePassword},
        {{.player_name = "D", .spectate = true, .game_password = "harbour"}, NetReason::kSpectatorPassword},
        {{.player_name = "E", .wanted_team = 1, .game_password = "harbour", .side_password = "red"}, NetReason::kNone},
        {{.player_name = "F", .spectate = true, .game_password = "harbour", .spectator_password = "look"},
         NetReason::kNone},
    };
    std::vector<std::unique_ptr<Joiner>> joiners;
    for (const auto& c : cases)
        EXPECT_EQ(AnswerTo(*joiners.emplace_back(Join(c.record))), c.reason) << c.record.player_name;
    ASSERT_EQ(server_Players().size(), 3u);
    EXPECT_EQ(server_Players()[1]->clan, 2) << "he asked for the other side";
    EXPECT_TRUE(server_Players()[2]->spectating);
}

// He would see another world than the others.
TEST_F(AtTheDoor, AnotherVersionIsTurnedAway) {
    Host(4);
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Old"}, kPlLoopback, 1)), NetReason::kOtherVersion);
    EXPECT_EQ(AnswerTo(*Join({.player_name = "New"})), NetReason::kNone);
}

TEST_F(AtTheDoor, AFullGameHasAQueueThatMovesUp) {
    ServerSettings.mpuselineupqueue = true;
    ServerSettings.mplineupqueuesize = 1;
    Host(2);
    const auto first = Join({.player_name = "First"});
    EXPECT_EQ(server_Players().size(), 2u);
    const auto second = Join({.player_name = "Second"});
    EXPECT_EQ(server_Players().size(), 2u);
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Third"})), NetReason::kFull);

    Server.locked = true;
    first->connection->Close();
    Pump(*second);
    EXPECT_EQ(server_Players().size(), 1u);
    Server.locked = false;
    Pump(*second);
    ASSERT_EQ(server_Players().size(), 2u);
    EXPECT_EQ(server_Players()[1]->name.view(), "Second");

    const auto fourth = Join({.player_name = "Fourth"});
    EXPECT_TRUE(fourth->connection->IsOpen());
    net_CloseConnection();
    Pump(*fourth);
    EXPECT_FALSE(fourth->connection->IsOpen()) << "he would wait for ever";
}

// What breaks without it: a single machine fills every server for good.
TEST_F(AtTheDoor, ThoseOfOneAddressWhoDoNotPlayYetLeaveRoomForOthers) {
    Host(16);
    std::vector<std::unique_ptr<Joiner>> crowd;
    for (int i = 0; i < 30; ++i) crowd.push_back(Join({.player_name = "Mallory"}));
    EXPECT_EQ(server_Players().size(), 9u) << "of 15 places";
    const auto ann = Join({.player_name = "Ann"}, kPlLoopback + 1);
    EXPECT_EQ(server_Players().back()->name.view(), "Ann");

    // They move up as they enter the game, and who takes too long has to go.
    for (int number = 1; number <= 4; ++number) server_FindPlayerByNumber(number)->has_entered = true;
    Pump(*crowd[0]);
    EXPECT_EQ(server_Players().size(), 11u);
    for (int second = 0; second < 200; ++second) server_JudgePlaces();
    EXPECT_FALSE(server_Players()[2]->connection->IsOpen());
}

// What breaks without it: one machine takes every place and keeps it, for its players walk about by a program.
TEST_F(AtTheDoor, AnAddressWithMoreThanHalfOfAFullGameGivesWayToOthers) {
    struct {
        bool queue;
        int from_elsewhere;  // of the first 7
        int left_of_the_crowd;
    } const cases[] = {{true, 0, 4}, {false, 0, 4}, {true, 2, 4}, {true, 4, 4}, {true, 7, 1}};
    net_SetRole(SessionRole::kDedicated);
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.from_elsewhere << " from elsewhere, " << c.queue);
        ServerSettings.mpuselineupqueue = c.queue;
        ServerSettings.mplineupqueuesize = 32;
        Host(8);
        std::vector<std::unique_ptr<Joiner>> joiners;
        const auto join = [&](uint32_t address) {
            joiners.push_back(Join({.player_name = "Mallory"}, kPlLoopback + address));
            for (SrvPlayer* player : server_Players()) player->has_entered = true;
            Pump(*joiners.back());
        };
        const auto crowd = [] { return std::ranges::count(server_Players(), kPlLoopback + 1, &SrvPlayer::Ip); };
        for (int i = 0; i < 7; ++i) join(i < c.from_elsewhere ? 10 + i : 1);
        EXPECT_EQ(crowd(), 7 - c.from_elsewhere) << "while nobody else wants to play";
        for (int i = 0; i < 3; ++i) join(1);
        for (uint32_t i = 0; i < 7; ++i) join(20 + i);
        for (const auto& joiner : joiners) Pump(*joiner);
        EXPECT_EQ(crowd(), c.left_of_the_crowd);
        const auto& ending = joiners[6]->connection->Ending();
        EXPECT_TRUE(!ending || std::string_view(ending->reason.text).ends_with("half of the places."));
        EXPECT_EQ(server_Players().size(), 8u);
        EXPECT_EQ(std::ranges::count(server_Players(), kPlLoopback + 10, &SrvPlayer::Ip), c.from_elsewhere > 0);
        net_CloseConnection();
    }
}

// Whoever is out watches until the mission ends, and needs his place in the next.
TEST_F(AtTheDoor, OneWhoIsOutKeepsHisPlace) {
    Host(2);
    const auto first = Join({.player_name = "First"});
    ASSERT_EQ(server_Players().size(), 2u);
    server_Players()[1]->spectating = server_Players()[1]->is_out = true;
    const auto second = Join({.player_name = "Second"});
    EXPECT_EQ(server_Players().size(), 2u);
}

// The host may go on to the next mission just when somebody has loaded the last one.
TEST_F(AtTheDoor, NobodyIsPuntedForTheFilesOfAMissionThatIsOver) {
    Host(4);
    const auto joiner = Join({.player_name = "First"});
    ASSERT_EQ(server_Players().size(), 2u);
    Server.mission_running = true;
    const auto send_values = [&] {
        joiner->connection->SendMessage(ClientCheckValues::kId, PackedMessage(ClientCheckValues{.weapons = 1}).Bytes());
        Pump(*joiner);
    };
    send_values();
    EXPECT_EQ(server_Players().size(), 2u);
    server_Players()[1]->has_world = true;
    send_values();
    EXPECT_EQ(server_Players().size(), 1u);
    Server = {};
}

// What breaks without it: a ring of leaders, or enemies who hear each other's plans.
TEST_F(AtTheDoor, ASquadHasOneHeadAndNoEnemies) {
    GameCfg.mphostpuntplayerswithsamepcids = ServerSettings.mphostpuntplayerswithsamepcids = false;
    Host(8);
    NetGame.game_type = GameType::kTeamDeathmatch;
    std::vector<std::unique_ptr<Joiner>> joiners;
    for (const char* name : {"Ben", "Cat", "Eve"}) joiners.push_back(Join({.player_name = name}));
    ASSERT_EQ(server_Players().size(), 4u);
    SrvPlayer &ann = *server_Players()[0], &ben = *server_Players()[1], &cat = *server_Players()[2],
              &eve = *server_Players()[3];
    ann.team = ben.team = cat.team = 1;
    eve.team = 2;

    const auto leaders = [&] { return std::tuple(ann.leader, ben.leader, cat.leader, eve.leader); };
    server_Recruit(ben, cat.number);
    server_Recruit(ann, ben.number);  // who brings Cat along
    server_Recruit(eve, ann.number);
    server_Recruit(ann, 99);
    server_JoinSquad(ann, cat.number);  // her own follower
    server_JoinSquad(eve, ann.number);
    EXPECT_EQ(leaders(), std::tuple(kNoLeader, ann.number, ann.number, kNoLeader));

    const uint8_t both[] = {ben.number, eve.number};
    server_SetFireTeam(ann, 2, both);
    server_SetFireTeam(ann, 9, both);
    EXPECT_EQ(ben.fire_team, 2);
    EXPECT_EQ(eve.fire_team, 0) << "she is not in it";

    server_JoinSquad(cat, cat.number);  // has had enough
    server_JoinSquad(cat, ben.number);  // and comes back by way of him
    EXPECT_EQ(leaders(), std::tuple(kNoLeader, ann.number, ann.number, kNoLeader));

    joiners[0]->connection->Close();  // Ben goes
    Pump(*joiners[1]);
    ASSERT_EQ(server_Players().size(), 3u);
    EXPECT_EQ(cat.leader, ann.number);
}

TEST_F(AtTheDoor, OneWhoIsBarredIsPutOutAndStaysOutAfterARestart) {
    folder.PutText("banned.txt", "10.0.0.7 \"Old; // foe\"\n");
    server_LoadBans();
    Host(4);
    const auto joiner = Join({.player_name = "Mallory"});
    ASSERT_EQ(server_Players().size(), 2u);
    for (const char* line : {"ban", "ban 0", "ban 1x", "ban 99", "bandage 1"}) server_AdminBan(line);
    Pump(*joiner);
    ASSERT_EQ(server_Players().size(), 2u) << "nobody was named, or the host himself";

    EXPECT_TRUE(server_AdminBan("ban 1"));
    Pump(*joiner);
    EXPECT_EQ(server_Players().size(), 1u);
    ASSERT_TRUE(joiner->connection->Ending());
    EXPECT_EQ(joiner->connection->Ending()->reason.code, static_cast<int32_t>(NetReason::kBarred));

    server_LoadBans();
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Mallory"})), NetReason::kBarred);
    EXPECT_TRUE(server_IsBarred(0x0A000007, ""));
    EXPECT_THAT(folder.Read("banned.txt"), testing::HasSubstr("10.0.0.7 \"Old; // foe\""));
    server_WritePuntLog();
    EXPECT_THAT(folder.Read("punt.log"), testing::HasSubstr("Mallory : 127.0.0.1 : "));

    folder.PutText("banned.txt", "");
    server_LoadBans();
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Mallory"})), NetReason::kNone);
}

TEST_F(AtTheDoor, AMachineIsBarredByItsIdAndCountsOnce) {
    ServerSettings.mphostpuntplayerswithsamepcids = true;
    Host(4);
    const auto joiner = Join({.player_name = "Mallory"});
    ASSERT_EQ(server_Players().size(), 2u);
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Twin"})), NetReason::kSameMachine);

    folder.PutText("banlist.txt", server_Players()[1]->machine_id + "\n");
    Host(4);
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Mallory"})), NetReason::kBarred);
}

TEST_F(AtTheDoor, APuntedPlayerReadsWhyAndMayComeAgain) {
    Host(4);
    const auto joiner = Join({.player_name = "Mallory"});
    server_PuntByIndex(0, "ComIdPunt", 33);
    server_PuntByIndex(1, "ComIdPunt", 33);
    Pump(*joiner);
    ASSERT_EQ(server_Players().size(), 1u);
    ASSERT_TRUE(joiner->connection->Ending());
    EXPECT_EQ(joiner->connection->Ending()->reason.code, static_cast<int32_t>(NetReason::kPunted));
    EXPECT_EQ(AnswerTo(*Join({.player_name = "Mallory"})), NetReason::kNone);
}

TEST_F(AtTheDoor, PlayersVoteOneOutWhenEnoughOfThemAgree) {
    ServerSettings.mpvoting = 1;
    ServerSettings.mpvoting_min_players = 4;
    ServerSettings.mpvoting_percent = 0.5f;
    Host(8);
    std::vector<std::unique_ptr<Joiner>> joiners;
    for (const char* name : {"Ann", "Ben", "Mallory"})
        joiners.push_back(Join({.player_name = name}, kPlLoopback + static_cast<uint32_t>(joiners.size())));
    joiners.push_back(Join({.player_name = "Mallory's double"}, kPlLoopback + 2));
    for (SrvPlayer* player : server_Players()) player->state = PlayerState::kPlaying;
    const auto vote = [&](int voter, int against) {
        server_VoteKick(*server_FindPlayerByNumber(voter), against);
        Pump(*joiners[0]);
    };
    for (const auto& [voter, against] : {std::pair(1, 3), {1, 3}, {3, 3}, {2, 0}, {1, 0}, {2, 1}, {2, 99}})
        vote(voter, against);
    vote(3, 2);
    vote(4, 2);
    EXPECT_EQ(server_Players().size(), 5u) << "one vote for an address, and none against oneself or the host";
    vote(2, 3);
    ASSERT_EQ(server_Players().size(), 4u);
    EXPECT_EQ(server_FindPlayerByNumber(3), nullptr);
    joiners.back()->connection->Close();
    Pump(*joiners[0]);
    vote(1, 2);
    vote(0, 2);
    EXPECT_EQ(server_Players().size(), 3u) << "they are too few now";
}

TEST_F(AtTheDoor, WhoKillsTooManyOfHisOwnSideIsPutOut) {
    score_CreateRules();
    ServerSettings.numallowablefriendlykills = 1;
    Host(4);
    const auto joiner = Join({.player_name = "Mallory"});
    const auto victim = std::make_unique<DCB>(), killer = std::make_unique<DCB>();
    server_FindPlayerByNumber(0)->soldier = victim.get();
    server_FindPlayerByNumber(1)->soldier = killer.get();
    victim->killer = killer.get();
    for (DCB* soldier : {victim.get(), killer.get()}) soldier->flags.Set(DcbFlag::kPlayer);
    const auto kill_one_of = [&](int8_t team) {
        killer->team = 1;
        victim->team = team;
        server_ScorePlayerDeath(*victim);
        Pump(*joiner);
        return server_Players().size();
    };
    EXPECT_EQ(kill_one_of(2), 2u);
    EXPECT_EQ(kill_one_of(2), 2u);
    EXPECT_EQ(kill_one_of(1), 2u);
    EXPECT_EQ(kill_one_of(1), 1u);
    for (SrvPlayer* player : server_Players()) player->soldier = nullptr;
    score_FreeRules();
}

TEST_F(AtTheDoor, NothingThatHeSaysBeforeTheMissionRunsDoesAnything) {
    Host(4);
    const auto joiner = Join({.player_name = "Mallory"});
    ASSERT_EQ(server_Players().size(), 2u);
    Storm storm;
    for (size_t length = 0; length < 300; length += Storm::Step(length)) {
        storm.Gust(length, [&](uint8_t id, ByteSpan body, TarnDelivery) { joiner->connection->SendMessage(id, body); });
        Pump(*joiner);
    }
    ASSERT_EQ(server_Players().size(), 2u);
    EXPECT_EQ(server_Players()[1]->state, PlayerState::kLoading);
    EXPECT_LE(server_Players()[1]->early_requests.size(), 64u);
}

// A name may not speak for somebody else, colour the others' screens or pass for another.
TEST_F(AtTheDoor, ANameIsReadAsNobodyElses) {
    Host(16);
    struct {
        const char *asked, *called;
    } const cases[] = {
        {"\x07<cFF0000>Robin\n", "cFF0000Robin"},
        {"Wren", "Wren (2)"},  // the host has that name
        {"\xA0 wren\xAD ", "wren (3)"},
        {"Wre\x80n", "Wren (4)"},  // the fonts draw no such sign
        {"Wren\x7F\x9D", "Wren (5)"},
        {"Wren (6)", "Wren 6"},
        {"Wren: no. Ann", "Wren no. Ann"},
        {"J\xF6rg \x8Eivko-2", "J\xF6rg \x8Eivko-2"},
        {"Will", "Will"},
        {"WiII", "WiII (2)"},
        {"<:>", "Player"},
    };
    std::vector<std::unique_ptr<Joiner>> joiners;
    for (const auto& c : cases) {
        joiners.push_back(Join({.player_name = c.asked}, kPlLoopback + static_cast<uint32_t>(joiners.size())));
        EXPECT_EQ(server_Players().back()->name.view(), c.called);
    }
}

TEST_F(AtTheDoor, WhoIsMutedStaysSoWhenHeJoinsAgain) {
    Host(8);
    auto joiner = Join({.player_name = "Mallory"}, kPlLoopback + 1);
    const auto ann = Join({.player_name = "Ann"}, kPlLoopback + 2);
    ASSERT_TRUE(server_AdminOrder("mute 1"));
    const auto joins_again = [&] {
        joiner->connection->Close();
        Pump(*joiner);
        joiner = Join({.player_name = "Somebody"}, kPlLoopback + 1);
        return server_FindPlayerByNumber(1)->muted;
    };
    EXPECT_TRUE(joins_again());
    EXPECT_FALSE(server_FindPlayerByNumber(2)->muted);
    ASSERT_TRUE(server_AdminOrder("mute 1"));
    EXPECT_FALSE(joins_again());
}

}  // namespace
