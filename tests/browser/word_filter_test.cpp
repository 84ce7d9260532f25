#include "browser/word_filter.h"

#include <gtest/gtest.h>

#include "tests/support/scratch_folder.h"

namespace {

class WordFilter : public testing::Test {
protected:
    WordFilter() {
        folder.PutText("filter.txt",
                       "[WORDS]\nITEM=foxtrot,S\nITEM=rascal,orb1\nITEM=harmless\nITEM=foul trooper,R\n"
                       "ITEM=march off,S\nITEM=villain,O,R\n["
                       "EXCLUSIONS]\nITEM=rascally\n");
        wordfilter_Load("filter.txt");
        wordfilter_SetLevel(4);
    }
    ~WordFilter() override {
        wordfilter_SetLevel(16);
        wordfilter_Load("missing.txt");
    }

    const ScratchFolder folder;
};

TEST_F(WordFilter, FindsAListedWordInDisguise) {
    const struct {
        const char* line;
        bool found;
    } cases[] = {
        {"a foxtrot", true},
        {"PHOXTROT", true},
        {"f0xtrot!", true},
        {"ffooxxxtrrot", false},
        {"fffoxxxtrrot", true},
        {"f.o.x.t.r.o.t", true},
        {"harmless", false},
        {"you rascal", true},
        {"rascally rabbit", false},
        {"you foul trooper", true},
        {"foul weather", false},
        {"march off", true},
        {"march on", false},
        {"you villain", true},
        {"", false},
        {"    ", false},
    };
    for (const auto& c : cases) EXPECT_EQ(wordfilter_Filter(c.line).Any(), c.found) << c.line;
    const WordHits hits = wordfilter_Filter("rascal");
    EXPECT_TRUE(hits.o > 0 && hits.r > 0 && hits.s == 0);
}

// Sounds are heard across the blanks between words, so a short word in the list would swallow orders.
TEST_F(WordFilter, TheSampleListLetsOrdersPass) {
    const SampleGame game;
    wordfilter_Load("filter.txt");
    for (const char* order : {"two more on the ridge", "fall back rapidly", "adam needs ammo at the dam now"})
        EXPECT_FALSE(wordfilter_Filter(order).Any()) << order;
    EXPECT_TRUE(wordfilter_Filter("what a skumbag").Any());
}

// What breaks without it: one long word in the list, or one chat line, stops the server.
TEST_F(WordFilter, ManyWaysToReadATextTakeNoLongTime) {
    std::string many;
    for (int i = 0; i < 60; ++i) many += "ceyah";
    folder.PutText("filter.txt", "[WORDS]\nITEM=" + many + ",S\nITEM=" + many + "x,S\nITEM=foxtrot,S\n");
    wordfilter_Load("filter.txt");
    wordfilter_SetLevel(99);
    const std::clock_t start = std::clock();
    EXPECT_TRUE(wordfilter_Filter("foxtrot " + many + many + many).Any());
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 20) << "seconds of the processor's time";
}

}  // namespace
