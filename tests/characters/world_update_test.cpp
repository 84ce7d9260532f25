// Who is visited when, and in which order.
#include "characters/world_update.h"

#include <gmock/gmock.h>

#include "code/items/itemdef.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "tests/support/drill_ground.h"

namespace {

using testing::ElementsAre;

std::vector<int32_t> g_moved;      // by `ssn`
std::vector<uint32_t> g_thoughts;  // by tick

class WorldUpdate : public testing::Test, public DrillGround {
protected:
    WorldUpdate() { g_moved.clear(), g_thoughts.clear(); }

    DCB& Mover(int32_t key) const {
        DCB& object = PlaceProp(At(10 * key, 0, 1), {1, 1, 1});
        object.ssn = key;
        object.move_fn = [](DCB& self) { g_moved.push_back(self.ssn); };
        return object;
    }
};

// Or a gun would hang a tick behind its truck.
TEST_F(WorldUpdate, CarriersMoveBeforeWhatTheyCarryAndOnlyOnce) {
    DCB &gun = Mover(1), &turret = Mover(2), &truck = Mover(3);
    gun.parent = &turret;
    turret.parent = &truck;
    Tick();
    EXPECT_THAT(g_moved, ElementsAre(3, 2, 1));

    truck.parent = &gun;
    Tick();
    EXPECT_EQ(g_moved.size(), 6u) << "a ring of carriers";
}

TEST_F(WorldUpdate, AThoughtComesAtTheFirstVisitAfterItsTime) {
    const struct {
        const char* item;
        uint32_t ticks;
    } cases[] = {{"Scout Car", 62}, {"House", 72}, {"Place Name", 128}};
    for (const auto& c : cases) {
        DCB& object = Place(c.item, At(0, 0, 0));
        object.move_fn = nullptr;
        object.ai_fn = [](DCB& self, ThinkEvent, const ObjectHit&) {
            g_thoughts.push_back(gameTick);
            self.think_timer = 62;
        };
        g_thoughts.clear();
        Tick(400);
        ASSERT_GE(g_thoughts.size(), 3u) << c.item;
        EXPECT_EQ(g_thoughts[2] - g_thoughts[1], c.ticks) << c.item;
        object.ai_fn = nullptr;
    }
}

TEST_F(WorldUpdate, OnlyTheHostRemovesWhatHasRunOutOfTime) {
    for (const bool host : {false, true}) {
        NetGame.is_host = host;
        DCB& object = Mover(1);
        object.death_timer = 2;
        g_moved.clear();
        Tick(3);
        EXPECT_EQ(g_moved.size(), host ? 1u : 2u);
        EXPECT_EQ(object.type_index == 0, host);
        object.move_fn = nullptr;
    }
}

TEST_F(WorldUpdate, StandsStillWhenPausedAndBehindTheSummary) {
    Mover(1);
    DCB& flown = Mover(2);
    NetGame.has_local_player = true;
    Tick();
    EXPECT_THAT(g_moved, ElementsAre()) << "he has no soldier yet";

    flown.holder = &PlacePlayer(At(0, 0, 0));
    SessionClock.paused = true;
    Tick();
    SessionClock = {.frozen = true};
    Tick();
    EXPECT_THAT(g_moved, ElementsAre(2));
    EXPECT_EQ(WorldTicks, 0u);
}

TEST_F(WorldUpdate, AVehicleTakesTheSideOfWhoStandsOnItUnlessSomebodySitsInIt) {
    DCB& truck = PlaceProp(At(0, 0, 0.5), {2, 2, 0.5f});
    truck.def->attrib.Set(ItemAttrib::kPlayerControl);
    truck.team = 2;
    truck.seat_riders[0] = 7;
    PlacePlayer(At(0, 0, 1));
    Tick(8);
    EXPECT_EQ(truck.team, 2);
    EXPECT_TRUE(truck.flags.Has(DcbFlag::kKeptAwake));

    truck.seat_riders[0] = kNoHandle;
    Tick();
    EXPECT_EQ(truck.team, 1);

    truck.team = 2;
    truck.flags.Set(DcbFlag::kFromTemplate);
    Tick();
    EXPECT_EQ(truck.team, 2) << "what a side has called for stays its own";
}

}  // namespace
