#include "session/score/score_rules.h"

#include <gmock/gmock.h>

#include "session/score/game_summary.h"
#include "tests/support/scratch_folder.h"

namespace {

struct ScoreIni : testing::Test {
    ~ScoreIni() override { score_FreeRules(); }

    const GameTypeRules& Load(const std::string& text) const {
        folder.PutText("score.ini", text);
        score_CreateRules();
        return *score_GetGameTypeRules(GameType::kTeamDeathmatch);
    }

    ScratchFolder folder;
};

// A host finds every value in it, and changes those that he likes.
TEST_F(ScoreIni, IsWrittenWhenMissingOrForeignAndReadsBackTheSame) {
    using enum GameType;
    const auto all_rules = [] {
        std::vector<std::pair<std::vector<ScoreColumn>, ScoreValues>> all;
        for (const GameType type :
             {kDeathmatch, kKingOfTheHill, kTeamDeathmatch, kTeamKingOfTheHill, kAttackAndDefend, kCaptureTheFlag,
              kFlagball, kAdvanceAndSecure, kCoop, kConquerAndControl, kSearchAndDestroy})
            all.emplace_back(score_GetGameTypeRules(type)->columns, score_GetGameTypeRules(type)->vars);
        return all;
    };
    score_CreateRules();
    const std::string written = folder.Read("score.ini");
    const auto defaults = all_rules();
    score_CreateRules();
    EXPECT_EQ(all_rules(), defaults);
    EXPECT_EQ(score_GetGameTypeRules(kDeathmatchVariant), nullptr);

    std::string changed = written;
    constexpr std::string_view kKey = "VAR \"ENEMYKILL\" ";
    for (size_t at = changed.find(kKey); at != std::string::npos; at = changed.find(kKey, at)) {
        at += kKey.size();
        changed.replace(at, changed.find_first_of("\r\n", at) - at, "77");
    }
    folder.PutText("score.ini", changed);
    score_CreateRules();
    for (const auto& [columns, vars] : all_rules()) EXPECT_EQ(vars[static_cast<int>(ScoreVar::kEnemyKill)], 77);

    EXPECT_EQ(Load("VERSION 35\nGAMETYPE TDM\nVAR ENEMYKILL 9\n").Var(ScoreVar::kEnemyKill), 5);
    EXPECT_EQ(folder.Read("score.ini"), written);
}

TEST_F(ScoreIni, ABlockChangesTheValuesThatItNamesAndReplacesTheColumns) {
    const GameTypeRules& rules = Load(
        "gametype \"tdm\"\nVAR \"enemykill\" 9\nV/R FIRE 1\nFIELD NUMDEATHS 1\nFIELD NOSUCH 1\nVAR HIT\n"
        "GAMETYPE NOSUCH\nVAR DEATH 4\nVERSION 36\n");
    EXPECT_EQ(
        std::tuple(rules.Var(ScoreVar::kEnemyKill), rules.Var(ScoreVar::kHeadshotKill), rules.Var(ScoreVar::kDeath)),
        std::tuple(9, 5, 0));
    EXPECT_THAT(rules.columns, testing::ElementsAre(ScoreColumn{ScoreField::kDeaths, 1}));

    std::string crowded = "VERSION 36\nGAMETYPE TDM\n";
    for (int i = 0; i < 40; ++i) crowded += "FIELD NUMDEATHS 1\n";
    EXPECT_EQ(Load(crowded).columns.size(), kMaxScoreColumns);
}

TEST_F(ScoreIni, TheFanfareNeedsTwoRisingValues) {
    for (const auto& [values, low] : {std::pair("10 5", 0), {"0 5", 0}, {"300 5", 0}, {"5 10", 5}}) {
        Load(std::string("VERSION 36\nEXP_FANFARE ") + values);
        EXPECT_EQ(score_GetFanfare().low, low) << values;
    }
}

TEST(GameSummary, TravelsWholeAndSurvivesBeingCut) {
    GameSummaryRecord summary = {.valid = true, .server_name = AsFixedText{"A"}, .mission_name = AsFixedText{"B"}};
    summary.vars.back() = -7;
    const auto pack = [&] {
        std::array<uint8_t, 300> buffer;
        BoundedWriter out(buffer);
        EXPECT_TRUE(stats_PackGameSummary(summary, out));
        return std::vector(out.Written().begin(), out.Written().end());
    };
    EXPECT_EQ(pack().size(), 164u);

    summary.extras.Add({static_cast<SummaryKind>(10), 1});
    summary.extras.Add({SummaryKind::kTimeLimit, 30});
    const std::vector<uint8_t> bytes = pack();
    const GameSummaryRecord whole = stats_UnpackGameSummary(bytes);
    EXPECT_EQ(whole.vars, summary.vars);
    EXPECT_THAT(whole.extras.Items(), testing::ElementsAre(SummaryExtra{SummaryKind::kTimeLimit, 30}));

    const GameSummaryRecord cut = stats_UnpackGameSummary(std::span(bytes).first(20));
    EXPECT_EQ(std::tuple(cut.valid, cut.mission_name.view(), cut.vars.back()), std::tuple(true, "B", 0));
}

}  // namespace
