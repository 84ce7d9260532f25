#include "session/score/score_events.h"

#include <gtest/gtest.h>

#include "code/items/itemdef.h"
#include "netgame/sessions.h"
#include "server/players.h"
#include "tarn/connection.h"
#include "tests/support/object_pools.h"
#include "tests/support/scratch_folder.h"

using enum GameType;

namespace {

// Ann and Bob are of team 1, Cid of team 2.
struct ScoreEvents : testing::Test {
    ScoreEvents() { score_CreateRules(); }
    ~ScoreEvents() override {
        server_ClearPlayerSlots();
        TeamStatsTable.fill({});
        score_FreeRules();
    }

    DCB& Add(ItemDefS& item, int8_t team) {
        DCB& object = pools.Add(PoolId::kPeople, &item);
        object.team = team;
        return object;
    }

    SrvPlayer& Join(int8_t team) {
        SrvPlayer& player = *server_PlayerAdd({}, std::make_shared<TarnNPConnection>(1, nullptr));
        player.soldier = &Add(person, team);
        player.soldier->flags.Set(DcbFlag::kPlayer);
        return player;
    }

    static bool Kill(GameType type, const DCB* killer, const DCB* victim) {
        return score_Event(type, killer, ScoreEvent::kKill, victim);
    }

    ScratchFolder folder;
    ObjectPools pools;
    ItemDefS person = {.type = ItemType::kPerson}, truck = {.type = ItemType::kVehicle}, flag = {.type_id = 4091};
    SrvPlayer &ann = Join(1), &bob = Join(1), &cid = Join(2);
};

TEST_F(ScoreEvents, AKillCountsByWhoTheVictimWas) {
    const struct {
        GameType type;
        const DCB* victim;
        std::array<int32_t, 5> enemy_friendly_suicides_deaths_points;
    } cases[] = {
        {kTeamDeathmatch, cid.soldier, {1, 0, 0, 0, 5}},
        {kTeamDeathmatch, bob.soldier, {0, 1, 0, 0, 0}},
        {kDeathmatch, bob.soldier, {1, 0, 0, 0, 5}},
        {kTeamDeathmatch, ann.soldier, {0, 0, 1, 0, 0}},
        {kCoop, &Add(person, 2), {1, 0, 0, 0, 5}},
        {kCoop, &Add(person, 1), {}},
        {kCoop, &Add(person, kNoTeam), {}},
        {kCoop, nullptr, {0, 0, 0, 1, 0}},
    };
    for (const auto& c : cases) {
        ann.stats = TeamStatsTable[1] = {};
        EXPECT_TRUE(Kill(c.type, ann.soldier, c.victim));
        const PlayerStats& s = ann.stats;
        EXPECT_EQ((std::array{s.enemy_kills, s.friendly_kills, s.suicides, s.deaths, s.experience}),
                  c.enemy_friendly_suicides_deaths_points)
            << &c - cases;
        EXPECT_EQ(TeamStatsTable[1].experience, c.type == kDeathmatch ? 0 : s.experience);
    }
}

TEST_F(ScoreEvents, FeatsAndZonesAddToAKill) {
    cid.soldier->flags2.Set({DcbFlag2::kHeadShot, DcbFlag2::kBoreFlag});
    Kill(kCaptureTheFlag, ann.soldier, cid.soldier);
    EXPECT_EQ(std::tuple(ann.stats.experience, ann.stats.headshot_kills, ann.stats.flag_carrier_kills),
              std::tuple(15, 1, 1));

    ann.zone_bits = 1 | 1 << 2;  // in Cid's zone
    cid.zone_bits = 1 | 1 << 2;
    Kill(kAdvanceAndSecure, ann.soldier, cid.soldier);
    const PlayerStats& s = ann.stats;
    EXPECT_EQ((std::array{s.me_in_zone_kills, s.me_in_my_zone_kills, s.me_in_their_zone_kills, s.them_in_zone_kills,
                          s.them_in_my_zone_kills, s.them_in_their_zone_kills}),
              (std::array{1, 0, 1, 1, 0, 1}));
}

TEST_F(ScoreEvents, ADriverSharesInWhatHisGunnerAndHisVehicleDo) {
    ann.soldier->holder = bob.soldier;
    Kill(kTeamDeathmatch, ann.soldier, cid.soldier);
    EXPECT_EQ(std::tuple(ann.stats.experience, bob.stats.experience, bob.stats.assists), std::tuple(5, 2, 1));

    DCB& vehicle = Add(truck, 1);
    vehicle.holder = bob.soldier;
    Kill(kTeamDeathmatch, &vehicle, cid.soldier);
    EXPECT_EQ(std::tuple(bob.stats.experience, bob.stats.assists, bob.stats.enemy_kills), std::tuple(4, 2, 0));
}

TEST_F(ScoreEvents, AFlagScoresForTheOtherTeamAndZoneTimeGoesByTheQuantum) {
    score_Event(kCaptureTheFlag, cid.soldier, ScoreEvent::kFlagCaptured, &Add(flag, 0));
    EXPECT_EQ(std::tuple(cid.stats.experience, TeamStatsTable[2].flags_captured, TeamStatsTable[1].flags_captured),
              std::tuple(20, 1, 0));
    score_Event(kAdvanceAndSecure, ann.soldier, ScoreEvent::kInDefendZone);
    EXPECT_EQ(std::pair(stats_GetFieldValue(ann.stats, ScoreField::kSecondsInZone), TeamStatsTable[1].defend_zone_time),
              std::pair(5, 5));
    EXPECT_EQ(stats_GetFieldValue(ann.stats, ScoreField::kShotsPerKill), -1);
}

TEST_F(ScoreEvents, NothingCountsForSpectatorsOrWithoutRulesAndNoNumberLeavesItsTable) {
    cid.spectating = true;
    EXPECT_TRUE(Kill(kTeamDeathmatch, ann.soldier, cid.soldier));
    EXPECT_FALSE(Kill(kDeathmatchVariant, ann.soldier, bob.soldier));
    EXPECT_FALSE(score_Event(kDeathmatch, ann.soldier, ScoreEvent::kRespawn));
    EXPECT_EQ(ann.stats.enemy_kills, 0);

    ann.soldier->team = kNobodysTeam;
    ann.soldier->char_class = 99;
    ann.zone_bits = ~0u;
    score_Event(kTeamDeathmatch, ann.soldier, ScoreEvent::kShot, nullptr, kNoWeapon);
    Kill(kTeamDeathmatch, ann.soldier, bob.soldier);
    EXPECT_EQ(std::pair(ann.stats.shots_fired, ann.stats.enemy_kills), std::pair(1, 1));
}

}  // namespace
