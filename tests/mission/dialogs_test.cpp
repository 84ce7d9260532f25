// tests/mission/dialogs_test.cpp
//
// The lines here have no sound, so each lasts 12 ticks.
#include "mission/dialogs.h"

#include "tests/mission/small_world.h"
#include "tests/support/damage.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

constexpr std::string_view kRadio = R"(
dialog 1 call "Base to Moss." pause 1.5 answer "Moss here." order "Move out."
dialog 2 other "Out."
)";

TEST(Dialogs, LinesComeInOrderWithTheirPauses) {
    const SmallWorld world;
    world.Start(std::string(kRadio).append("when always do play dialog 1\nwhen dialog 1 finished do play dialog 2"));
    std::vector<std::pair<std::string, int>> heard;
    for (int tick = 0; tick < 300; ++tick) {
        world.Tick();
        if (LinesOf(ChatLines).size() > heard.size()) heard.emplace_back(LinesOf(ChatLines).back(), tick);
    }
    // A line takes one tick to be seen, its 12, and one to end; a pause 93 and one to end.
    EXPECT_THAT(heard, ElementsAre(Pair("Base to Moss.", 1), Pair("Moss here.", 109), Pair("Move out.", 123),
                                   Pair("Out.", 138)));
    EXPECT_EQ(LinesOf(ConsoleLines).front(), "EX Cannot load audio: call");
}

TEST(Dialogs, ALineWaitsToBeSeenAndAFullQueueRefuses) {
    const SmallWorld world;
    world.Start(kRadio);
    EXPECT_FALSE(dlgmgr_PlayByName("dlg003"));
    for (int i = 0; i < 16; ++i) EXPECT_TRUE(dlgmgr_PlayByName("dlg001"));
    EXPECT_FALSE(dlgmgr_PlayByName("dlg002"));
    EXPECT_TRUE(dlgmgr_IsFinished(2));  // so that a mission that waits for it goes on

    for (int i = 0; i < 500; ++i) dlgmgr_Frame(false);
    EXPECT_THAT(LinesOf(ChatLines), testing::Each("Base to Moss."));
    dlgmgr_ClearQueue();
    EXPECT_TRUE(!dlgmgr_IsQueued(1) && dlgmgr_IsFinished(1)) << "the plot goes on when he comes back to life";
    dlgmgr_Reset();
    EXPECT_FALSE(dlgmgr_IsFinished(1) || dlgmgr_IsFinished(2));
}

TEST(Dialogs, AClientPlaysTheLineThatItIsToldIfThereIsOne) {
    const SmallWorld world;
    world.Start(kRadio);
    for (const int32_t line : {-1, 2, 3}) dlgmgr_PlayLine("dlg001", 3, line);
    dlgmgr_PlayLine("dlg009", 3, 0);
    EXPECT_THAT(LinesOf(ChatLines), ElementsAre("Move out."));
}

TEST(Dialogs, NoDamageUpsetsTheLoader) {
    const SmallWorld world;
    world.Start(kRadio);
    const Bytes file = ToBytes(world.Read("x.dbf"));
    ErrorsOf([&] {
        ForEachDamage(file, [&](const Bytes& bytes) {
            world.Put("x.dbf", bytes);
            EXPECT_TRUE(!dlgmgr_Load("x.dbf") || bytes.size() == file.size());
            dlgmgr_PlayByName("dlg001");
            for (int i = 0; i < 130; ++i) dlgmgr_Frame(true);
        });
    });
}

}  // namespace
