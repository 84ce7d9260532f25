// tests/mission/debug_page_test.cpp
#include "mission/debug_page.h"

#include "code/items/itemdef.h"
#include "mission/debug/list_pages.h"
#include "mission/debug/script_pages.h"
#include "terrain/sky/env_def.h"
#include "tests/mission/stage.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::SizeIs;

std::vector<std::string> PageText(int page, int scrolled = 0) {
    DebugPage = {.page = page};
    debug_PageScroll(scrolled);
    std::vector<std::string> texts;
    for (const DebugLine& line : wac_DebugPage()) texts.push_back(line.text);
    return texts;
}

TEST(DebugPages, TurnRoundAndScrollWithinTheirLists) {
    const SmallWorld world;
    DebugPage = {.adjustment = 3, .script_cursor = 9};
    debug_PagePrev();
    EXPECT_EQ(std::tuple(DebugPage.page, DebugPage.adjustment, DebugPage.script_cursor), std::tuple(25, 0, 0));
    debug_PageNext();
    EXPECT_EQ(DebugPage.page, 0);

    const std::tuple<int, const int32_t*, int32_t> cases[] = {{8, &DebugPage.item_start, 1200},
                                                              {9, &DebugPage.item_type, ItemDef.Count() - 1},
                                                              {12, &DebugPage.event_start, 0},
                                                              {22, &DebugPage.script_cursor, 200},
                                                              {23, &DebugPage.heap_start, 2999}};
    for (const auto& [page, start, last] : cases) {
        DebugPage.page = page;
        debug_PageScroll(65536);
        EXPECT_EQ(*start, last);
        debug_PageScrollBack(65536);
        EXPECT_EQ(*start, 0);
    }
}

TEST(DebugPages, ShowTheScriptAndTheNearestSoldier) {
    const SmallWorld world;
    ErrorsOf([&] {
        world.Start(kStage, "CHEAT god V2 = 7\nIF [once] never THEN IF 0 THEN END END\nsetaccuracy 11 120 30 oops");
    });
    world.Pass(2);
    EXPECT_THAT(PageText(13), IsSupersetOf({"Mission: x.bms", "x.wac (3) Unknown 'OOPS'", "  V2: 7"}));
    EXPECT_THAT(PageText(13, 55), IsSupersetOf({"  GOD: off", "  Player: SSN_10000", "  ticks: 3"}));
    EXPECT_THAT(PageText(14), ElementsAre("WAC IF Status", "  000[ONCE] = (3 seconds)", "    001[---] = (never)"));
    EXPECT_THAT(PageText(15), Contains("[000] humans (1)"));
    EXPECT_EQ(PageText(17, 1).front(), "  reset (ifname)");
    EXPECT_EQ(PageText(17, 1).size(), 27u);

    EnvDef.fog_distance.current = 9 * kFixOne;
    EXPECT_THAT(PageText(20), ElementsAre("Nearest AI Info"));
    EnvDef.fog_distance.current = 100 * kFixOne;
    EXPECT_THAT(PageText(20), IsSupersetOf({"  SSN: 11", "  Distance: 10", "  Accuracy1s: 100", "  Accuracy: 30"}));
}

TEST(DebugPages, ListWhatTheMissionHolds) {
    const SmallWorld world;
    world.Start(kStage);
    const auto list = [](int page, int scrolled = 0) {
        DebugPage = {.page = page};
        debug_PageScroll(scrolled);
        return debug_ListPage();
    };
    EXPECT_THAT(list(7), Contains(HasSubstr("Jeep")));
    EXPECT_THAT(list(7, 1200), SizeIs(1));
    EXPECT_THAT(list(9, Jeep().type_index), Contains(HasSubstr("Jeep")));
    EXPECT_THAT(list(23), Contains(HasSubstr("WacScript")));
    EXPECT_THAT(list(24), IsEmpty());
}

TEST(DebugPages, TheVehiclePageChangesTheValueUnderItsCursor) {
    const SmallWorld world;
    world.Start(kStage);
    EXPECT_TRUE(PageText(22).empty());
    Seat(Player(), SeatKind::kDriver);
    EXPECT_THAT(PageText(22), IsSupersetOf({"Jeep", "  top_heavy: 0 <"}));
    EXPECT_EQ(PageText(22, 200).back(), "  flip: 45 <");

    Jeep().def->physics.player_speed = 80 * 293;
    DebugPage = {.page = 22, .adjustment = -2, .script_cursor = 13};
    wac_DebugPage();
    wac_DebugPage();
    EXPECT_EQ(Jeep().def->physics.player_speed, 78 * 293);
}

}  // namespace
