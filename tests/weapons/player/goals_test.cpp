// tests/weapons/player/goals_test.cpp
#include "weapons/player/goals.h"

#include <gtest/gtest.h>

#include <deque>

#include "code/items/itemdef.h"
#include "netgame/net_game.h"
#include "session/messages.h"
#include "tests/support/armoury.h"
#include "weapons/local_player.h"

namespace {

class Goals : public testing::Test, public Armoury, public LocalSoldier {
protected:
    ~Goals() override { NetGame.game_type = {}; }

    DCB& Goal(int32_t type_id, int x_metres = 100) {
        DCB& goal = pools.Add(PoolId::kMarkers, &items_.emplace_back(ItemDefS{.type_id = type_id}));
        goal.loc.pos.x = x_metres * kFixOne;
        goal.bound_radius = 10 * kFixOne;
        goal.goal_claim = -1;
        return *(LocalPlayer.goal_list[LocalPlayer.goal_count++] = &goal);
    }

    const DCB* GoalAt(int x, int y) {
        soldier.loc.pos = {x * kFixOne, y * kFixOne, 0};
        player_UpdateGoal();
        return LocalPlayer.goal;
    }

    std::deque<ItemDefS> items_;
};

TEST_F(Goals, ACheckpointGivesWayWhenItIsReachedUnlessAnEventMustOrItIsTheLast) {
    NetGame.game_type = GameType::kCoop;
    DCB &first = Goal(6005, 0), &claimed = Goal(6005, 100), &last = Goal(6005, 200);
    claimed.goal_claim = 4;
    EXPECT_EQ(GoalAt(50, 0), &first);
    EXPECT_EQ(GoalAt(9, 3), &first);
    EXPECT_EQ(GoalAt(8, 3), &claimed);
    EXPECT_EQ(GoalAt(100, 0), &claimed);
    claimed.goal_done = 1;
    EXPECT_EQ(player_CurrentGoal(), &last);
    EXPECT_EQ(GoalAt(200, 0), &last);

    last.goal_done = 1;
    EXPECT_EQ(player_CurrentGoal(), &last) << "the display leads back to the first";
    player_ForgetObject(first);
    player_StepGoal(1);
    EXPECT_EQ(LocalPlayer.goal, &claimed);
}

TEST_F(Goals, DestroyedObjectivesAreSteppedOverAndTheSearchEndsWhenAllAre) {
    NetGame.game_type = GameType::kSearchAndDestroy;
    NetGame.networked = true;
    soldier.team = 1;
    DCB* targets[] = {&Goal(1), &Goal(1), &Goal(1), &Goal(1)};
    for (DCB* target : targets) target->def->attrib = ItemAttrib::kSearchAndDestroy;
    targets[3]->hit_points = 1;
    targets[2]->team = 2;
    EXPECT_EQ(GoalAt(0, 0), targets[0]);
    player_StepGoal(1);
    EXPECT_EQ(LocalPlayer.goal, targets[3]);
    targets[3]->hit_points = 0;
    player_StepGoal(1);
    EXPECT_EQ(LocalPlayer.goal, targets[0]);
    player_CycleGoal(-1);
    EXPECT_EQ(LocalPlayer.goal, targets[2]);
}

TEST_F(Goals, InAGameOfFlagsItIsTheNearestFlagToTakeOrHisOwnBase) {
    NetGame.game_type = GameType::kCaptureTheFlag;
    soldier.team = 2;
    Goal(4093, 10);
    Goal(4091, 20).flags = DcbFlag::kHidden;
    EXPECT_EQ(GoalAt(0, 0), nullptr) << "whoever carries it is given away";
    const DCB &far = Goal(4091, 90), &near = Goal(4091, 40), &base = Goal(4100, 300);
    EXPECT_EQ(GoalAt(0, 0), &near);
    player_CycleGoal(-1);
    EXPECT_EQ(LocalPlayer.goal, &far);
    player_FindNearestBase();
    EXPECT_EQ(LocalPlayer.goal, &base);
}

// What breaks without it: the display points nowhere in the games of flags and targets.
TEST_F(Goals, WhatTheTeamsFightOverIsListedTheEnemysFirst) {
    NetGame.networked = true;
    soldier.team = 1;
    const auto place = [&](PoolId pool, const ItemDefS& item, uint8_t team) -> DCB& {
        DCB& prize = pools.Add(pool, &items_.emplace_back(item));
        prize.team = team;
        return prize;
    };
    const ItemDefS mast = {.type_id = 1, .attrib = ItemAttrib::kSearchAndDestroy};
    const DCB &own_mast = place(PoolId::kStatics, mast, 1), &their_mast = place(PoolId::kStatics, mast, 2);
    const DCB& own_flag = place(PoolId::kVehicles, {.type_id = 4091}, 1);
    const DCB& their_flag = place(PoolId::kVehicles, {.type_id = 4093}, 2);

    struct {
        GameType game;
        const DCB *first, *second;
    } const cases[] = {{GameType::kSearchAndDestroy, &their_mast, &own_mast},
                       {GameType::kCaptureTheFlag, &their_flag, &own_flag},
                       {GameType::kTeamDeathmatch, nullptr, nullptr}};
    for (const auto& [game, first, second] : cases) {
        NetGame.game_type = game;
        player_ListGoals();
        EXPECT_EQ(GoalAt(0, 0), first);
        EXPECT_EQ(player_StepGoal(1), second != nullptr);
        EXPECT_EQ(LocalPlayer.goal, second);
    }
}

TEST_F(Goals, AWaypointThatComesTwiceIsThereOnceAndIsAnnounced) {
    const std::string name(60, 'x');
    for (int i = 0; i < 2; ++i) ASSERT_TRUE(player_ReceiveWaypoint(5, 6, name, nullptr));
    EXPECT_EQ(ConsoleLines.history[0].text.view(), "Waypoint \"" + name.substr(0, 31) + "\" received from Unknown.");
    player_ReceiveWaypoint(5, 6, name, &soldier);

    int count = 0;
    for (const DCB& waypoint : dcb_Objects(PoolId::kWaypoints)) count += waypoint.marker_mode == 3;
    EXPECT_EQ(count, 2);
}

}  // namespace
