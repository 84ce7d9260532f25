// tests/session/team_spawn_test.cpp
#include "session/team_spawn.h"

#include <gtest/gtest.h>

#include "code/items/itemdef.h"
#include "netgame/net_game.h"
#include "tests/support/object_pools.h"

namespace {

class TeamSpawn : public testing::Test {
protected:
    TeamSpawn() { NetGame.game_type = GameType::kAdvanceAndSecure; }
    ~TeamSpawn() override {
        spawn_Clear();
        NetGame.game_type = {};
    }

    DCB& Point(int slot, int team, PoolId pool = PoolId::kStatics) {
        DCB& point = pools_.Add(pool, &bunker_);
        point.objective_no = slot;
        point.team = team;
        return point;
    }

    const ObjectPools pools_;
    ItemDefS bunker_{.attrib = ItemAttrib::kChangeTeam};
};

TEST_F(TeamSpawn, ListsVisiblePointsInSlotsOneToThirtyOnce) {
    ItemDefS house{};
    DCB& second = Point(5, 1);
    DCB& third = Point(5 | 2 << 5, 2);
    DCB& first = Point(5, 1, PoolId::kVehicles);
    Point(30, 1);
    Point(0, 1);
    Point(31, 1);
    Point(6, 1).flags.Set(DcbFlag::kHidden);
    Point(7, 1).def = &house;
    spawn_Rebuild();
    spawn_Add(second);

    EXPECT_EQ(spawn_CountTeam(1), 3);
    EXPECT_EQ(spawn_FindEntry(&first)->order, 2);
    EXPECT_EQ(spawn_FindEntry(&second)->order, 1);
    EXPECT_EQ(spawn_FindEntry(&third)->order, 0);
    EXPECT_EQ(spawn_FindEntry(&third)->slot, 5);
    EXPECT_EQ(spawn_TeamMask(1), 1u << 30);

    spawn_Remove(first);
    EXPECT_EQ(spawn_CountTeam(1), 2);
}

// Otherwise a team can skip the front line and take the enemy's rear.
TEST_F(TeamSpawn, ATeamMayTakeOnlyWhatLiesAtItsFront) {
    ItemDefS base_of_team_1{.type_id = 6096};
    pools_.Add(PoolId::kMarkers, &base_of_team_1).objective_no = 1;
    const DCB& own = Point(4, 1);
    DCB& shares_with_own = Point(4, 1);
    const DCB& next = Point(5, 2);
    const DCB& rear = Point(6, 2);
    const DCB& in_own_base = Point(1, 2);
    const DCB& unlisted = Point(0, 1);
    spawn_Rebuild();

    EXPECT_FALSE(spawn_CanUse(&own, 1));
    EXPECT_TRUE(spawn_CanUse(&next, 1));
    EXPECT_FALSE(spawn_CanUse(&rear, 1));
    EXPECT_TRUE(spawn_CanUse(&in_own_base, 1));
    EXPECT_TRUE(spawn_CanUse(&own, 2));
    EXPECT_TRUE(spawn_CanUse(&unlisted, 1) && spawn_CanUse(nullptr, 1));
    EXPECT_EQ(spawn_FirstUsable(1), 5);
    for (const int without_ground : {-1, 3, 5}) EXPECT_EQ(spawn_FirstUsable(without_ground), 0);

    shares_with_own.team = 2;  // slot 4 is contested now
    spawn_BuildTeamMasks();
    EXPECT_FALSE(spawn_CanUse(&next, 1));
    EXPECT_TRUE(spawn_CanUse(&shares_with_own, 1));

    NetGame.game_type = GameType::kConquerAndControl;
    EXPECT_TRUE(spawn_CanUse(&rear, 1));
}

TEST_F(TeamSpawn, NoticesWhenTheOpponentLosesASlotAndWhenOneTeamHoldsAll) {
    EXPECT_EQ(spawn_AllSameTeam(), std::nullopt);
    const DCB& own = Point(1, 1);
    DCB& first = Point(2, 2);
    DCB& last = Point(2, 2);
    spawn_Rebuild();
    EXPECT_FALSE(spawn_CanTeamUse(1, &own));

    first.team = 1;
    EXPECT_TRUE(spawn_CanTeamUse(1, &first));
    EXPECT_EQ(spawn_AllSameTeam(), std::nullopt);

    last.team = 1;
    EXPECT_FALSE(spawn_CanTeamUse(1, &last));
    EXPECT_EQ(spawn_AllSameTeam(), 1);
    NetGame.game_type = GameType::kTeamDeathmatch;
    EXPECT_EQ(spawn_AllSameTeam(), std::nullopt);
}

}  // namespace
