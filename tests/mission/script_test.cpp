// tests/mission/script_test.cpp
//
// The language. What its commands do is in script_commands_test.cpp.
#include "mission/script/byte_code.h"
#include "mission/script/command_table.h"
#include "mission/script/voice.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "tests/mission/stage.h"
#include "tests/support/damage.h"
#include "tests/support/ear.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::string Repeated(std::string_view text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

// With 0 in place of the references to cells.
std::vector<uint32_t> CodeOf(std::string_view source, std::initializer_list<size_t> cells) {
    WacNames = {};
    std::vector<uint32_t> words(kWacCodeWords);
    WacOutput out = {words};
    wac_Compile("x", out, source);
    words.resize(out.size);
    for (const size_t cell : cells) words.at(cell) = 0;
    return words;
}

// V1 after each pass, that of the load first.
std::vector<int32_t> V1Over(const SmallWorld& world, std::string_view script, int passes) {
    world.Start(kStage, script);
    EXPECT_EQ(WacNames.error, "");
    std::vector<int32_t> values = {WacState.v[1]};
    while (std::ssize(values) < passes) {
        world.Pass();
        values.push_back(WacState.v[1]);
    }
    return values;
}

TEST(Script, CompilesToItsByteCode) {
    const SmallWorld world;
    world.Start(kStage);
    EXPECT_THAT(
        CodeOf("IF V1<12 AND V2<12 THEN inc V3 END", {2, 4, 6, 8, 12}),
        ElementsAre(0x01000000, 0x4D, 0, 0x1900004D, 0, 0x4000004D, 0, 0x1900004D, 0, 0x0700000F, 0x0200000D, 0x4A, 0));
    EXPECT_THAT(CodeOf("IF SSNdead SSN_11 THEN win 1 ELSE lose 2 END", {2, 5, 8}),
                ElementsAre(0x01000000, 0x0C, 0, 0x02000007, 0x57, 0, 0x03000009, 0x58, 0));
}

TEST(Script, WorksOutExpressions) {
    const std::pair<const char*, int32_t> cases[] = {
        {"V1 = 20 - 3 * 4 + 5", 3},  // what follows a tighter operator is taken together
        {"V1 = 2 * 3 + 4 * 5", 26},
        {"V1 = 2 + 3 * 2 ^ 2 - 1", 11},
        {"V1 = 100 / 5 * 2 V2 = 7", 40},
        {"V2 = 1 V3 = 2 V1 = 2 * (V2 + V3 * 3) + 1", 15},
        {"V2 = 1 V1 = 10 - (V2 + 1) * 3", 4},
        {"V3 = 1 V1 = V1 == 1 AND V2 == 1 OR V3 == 1", 0},
        {"V3 = 1 V1 = V1 AND V2 OR V3", 1},
        {"V1 = (1 <> 2) + (1 ~= 1) + (1 != 2) + (2 <= 2) + (3 >= 4) + (4 > 3) + (0 || 2) + (1 && 0)", 5},
        {"V1 = NOT 5 + !0", 1},
        {"V1 = NOT (1 == 2) && 0", 0},
        {"V2 = 9 V1 = -5", -5},
        {"V1 = 3 * -2 - (-1) -2", -7},
        {"V2 = 4 V1 = -V2 - 2 * (-V2 + 1)", 2},
        {"IF -1 < 0 THEN V1 = 7 % 4 END", 3},
        {"V1 = 5 / 0 + (5 % 0) + (0 ^ -1)", 0},
        {"V1 = -2147483648 / -1", INT32_MIN},
        {"V1 = -2147483648 % -1", 0},
        {"V1 = -2.7", -2},
        {"V1 = 12:30", 750},
        {"V1 = 25M - 10f", 1638400 - 215010},
        {"var Speed speed = 4 g0 = SPEED set(V1, G0)", 4},
        {"VAR a_name_that_is_too_long a_name_that_is_too_short = 6 V1 = a_name_that_is_too", 6},
        {"inc V1;note\ninc V1 // inc V1\ninc V1", 3},
        {"IF 0 THEN V1 = 1 ELSEIF 0 THEN V1 = 2 ELSEIF 1 THEN V1 = 3 ELSEWHERE V1 = 4 ENDIF", 3},
        {"IF [First] 1 THEN END IF [second] 0 THEN END V1 = first * 10 + Second", 10},
        {"V1 = health + CurTOD * 0", 100},
    };
    const SmallWorld world;
    for (const auto& [script, value] : cases) EXPECT_THAT(V1Over(world, script, 1), ElementsAre(value)) << script;
}

TEST(Script, RemembersFromPassToPass) {
    const std::pair<const char*, std::vector<int32_t>> cases[] = {
        {"IF ticks > 1 THEN inc V1 END", {0, 0, 1, 2}},
        {"IF ticks % 3 ENTER inc V1 END", {0, 1, 1, 1, 2}},
        {"IF ticks % 3 LEAVE inc V1 END", {0, 0, 0, 1, 1}},
        {"DOSEQ V1 = 1 NEXT V1 = 2 NEXT V1 = 3 END", {1, 2, 3, 1, 2}},
        {"V1 = 0 DORND V1 = 1 NEXT V1 = 2 NEXT V1 = 3 END", {2, 1, 2, 2, 0}},
        {"random 3 V1 = RND", {2, 1, 2}},
        {"IF never THEN inc V1 END", {1, 1, 1}},
        {"IF elapse 2 THEN inc V1 END", {1, 1, 2, 2, 3}},
        {"IF ontick 2 THEN IF 0 THEN END END IF previous THEN inc V1 END", {0, 0, 1, 1}},
        {"IF ontick 0 THEN END IF previous THEN inc V1 END", {0, 0}},
        {"IF ontick 1 THEN END IF chain 2 THEN inc V1 END", {0, 0, 0, 1, 1}},
        {"IF [a] never THEN IF never THEN inc V1 END END IF never THEN add V1 10 END IF ontick 1 THEN reset a END",
         {11, 11, 12, 12}},
        {"PLOOP IF SSNalive Player THEN inc V1 END END", {0, 1, 2}},
    };
    const SmallWorld world;
    for (const auto& [script, values] : cases) EXPECT_EQ(V1Over(world, script, values.size()), values) << script;
}

TEST(Script, AloneItGoesOnWhileThePlayerIsHidden) {
    const SmallWorld world;
    world.Start(kRangeObjects, "hideSSN Player");
    world.Pass();
    EXPECT_TRUE(wac_HasAudience()) << "the whole world stands still for good";
    NetGame.networked = true;
    EXPECT_FALSE(wac_HasAudience());
}

// What breaks without it: on a server the lines of a conversation cut each other off.
TEST(Script, WhereNothingPlaysAVoiceIsBusyForAsLongAsItsFileLasts) {
    const SmallWorld world;
    world.Put("line.wav", EncodeWave(Tone(882, 44100), 44100));
    for (const char* speech : {"SSNwave 11 \"line.wav\" 40", "wave \"line.wav\""}) {
        world.Start(kRangeObjects);
        NetGame.has_local_player = false;
        if (speech[0] == 'w') LocalPlayer.dcb = nullptr;
        wac_RunConsoleLine(speech);
        world.Tick(kTicksPerSecond - 1);
        EXPECT_TRUE(wac_IsSpeaking()) << speech;
        world.Tick(2);
        EXPECT_FALSE(wac_IsSpeaking()) << speech;
    }
}

TEST(Script, ReportsItsFirstMistakeAndRunsAllTheSame) {
    const std::pair<std::string, const char*> cases[] = {
        {"VAR Nextwave\nNextwave = 1", "(3) NEXT without DO"},
        {"\nIF 1 THEN\n\n", "(3) Missing END"},
        {"ENDX\nTHEN", "(2) Unknown 'ENDX'"},
        {"5 = 6", "(2) Unknown '5'"},
        {"V2 = 3 * -V2", "(2) Unknown '-V2'"},
        {"SSNMin 11 far", "(2)   SSNMin (ssn, distance)"},
        {"VAR a IF 1 AND (past) a THEN END", "(2)   past (seconds)"},  // as an instruction, `a` jumps back for ever
        {"inc", "(2)   inc (variable)"},
        {"inc V300", "(2) V# too big"},
        {"killSSN 99", "(2) Unknown SSN"},
        {"killSSN chief", "(2) Unknown SSN"},
        {"Gkill nobody", "(2) Unknown Group"},
        {"ssnname 11 NOKEY", "(2) Unknown TextTool Token"},
        {"V2 = ANIM_DANCE", "(2) Unknown ANIM"},
        {"ammorain nails", "(2) Unknown AMMO"},
        {"face grim", "(2) Unknown FACE"},
        {"fxrain nothing", "(2) Unknown FX"},
        {"SS2SSN nothing 11", "(2) Unknown SOUNDSET"},
        {"past 5M", "(2) Wrong Parameter"},
        {"VAR a VAR A", "(2) Variable Name already used"},
        {"IF [V1] 1 THEN END", "(2) IF Name already used"},
        {"IF [a] [b] 1 THEN END", "(2) If already named"},
        {"[a]", "(2) [ifname] without IF"},
        {"V2 = END", "(2) Variable not set"},
        {"V2 = 1 + V3 = 2", "(2) Unexpected ="},
        {"IF V2 = 1 THEN END", "(2) Unexpected ="},
        {"V2 = 1 * && 2", "(2) Unexpected &&"},
        {"V2 = NOT NOT 2", "(2) Unexpected NOT"},
        {"V2 = (1", "(2) Open Paren"},
        {"V2 = 1 + 2 * 3)", "(2) Unexpected )"},
        {"V2 = " + Repeated("1 + (", 17) + "1", "(2) Paren nesting too deep"},
        {"V2 = " + Repeated("1 + (", 16) + "1 + 2 * 3", "(2) Auto Paren nesting too deep"},
        {"IF NOT ENTER END", "(2) ENTER after NOT"},
        {"IF 1 END", "(2) END inside IF"},
        {"IF 1 DOSEQ", "(2) Unexpected DOSEQ"},
        {"LEAVE", "(2) LEAVE without IF"},
        {"IF 1 THEN ELSE ELSEIF", "(2) ELSEIF without THEN/ENTER/LEAVE"},
        {"END", "(2) Unexpected END"},
        {"PLOOP PLOOP GLOOP humans END END END", "(2) No LOOP Nesting!"},
        {"IF 1 THEN RUN other END", "(2) Can't run files inside blocks"},
        {"RUN missing", "(2) Unable to run file"},
        {"RUN \"../x\"", "(2) Unable to run file"},
        {"RUN x", "(2) A run file can't run more files"},
        {Repeated("IF 1 THEN ", 63), "(2) Over Compile Buffersize"},
        {"DOSEQ " + Repeated("NEXT ", 65), "(2) Over Compile Buffersize"},
        {"IF 0 THEN PLOOP V2 = " + Repeated("1 + (", 15) + Repeated("1 ", 3000), "(2) Open Paren"},
        {"IF 0 THEN DOSEQ " + Repeated("flash ", 5000), "(2) Over Compile Buffersize"},
        {Repeated("IF THEN END ", 1025), "(2) Out of IF space"},
        {Repeated("DOSEQ END ", 1025), "(2) Out of DO space"},
        {Repeated("consol \"" + Repeated("x", 60) + "\" ", 70), "(2) Out of string space"},
    };
    const SmallWorld world;
    for (const auto& [mistake, message] : cases) {
        const std::string errors = ErrorsOf([&] { world.Start(kStage, "inc V1\n" + mistake); });
        EXPECT_TRUE(strcasecmp(WacNames.error.c_str(), (std::string("x.wac ") + message).c_str()) == 0)
            << WacNames.error << " for " << message;
        EXPECT_THAT(errors, HasSubstr(WacNames.error + "\n"));
        world.Pass();
        EXPECT_GE(WacState.v[1], 2) << message;
    }
    ErrorsOf([&] { world.Start(kStage, "V1 = 3 V2 = V1 * -V3 inc V1"); });
    EXPECT_EQ(WacState.v[2], 0) << "the next command is taken into the product";
}

TEST(Script, ATextThatIsTooLongIsCutAndReported) {
    const SmallWorld world;
    const char kLong[] = "text \"This text goes on for more than the sixty-three characters: 1234 inc V1\" inc V1";
    EXPECT_THAT(ErrorsOf([&] { world.Start(kStage, kLong); }), HasSubstr("x.wac (1) Text over 63 characters"));
    EXPECT_THAT(LinesOf(ChatLines),
                testing::ElementsAre("This text goes on for more than the sixty-three characters: 123"));
    EXPECT_EQ(WacState.v[1], 1);
}

TEST(Script, FullTablesOfNamesAndNumbersAreReported) {
    std::string variables, numbers;
    for (int i = 0; i <= 256; ++i) variables += "VAR a" + std::to_string(i) + " ";
    for (int i = 1; i <= 600; ++i) numbers += "V1 = " + std::to_string(i) + " ";
    const SmallWorld world;
    EXPECT_THAT(ErrorsOf([&] { world.Start(kStage, variables); }), HasSubstr("Over Variable Buffersize"));
    EXPECT_THAT(ErrorsOf([&] { world.Start(kStage, numbers); }), HasSubstr("Out of num space"));
    EXPECT_EQ(WacState.v[1], 0);
}

TEST(Script, TheSharedFileComesFirstAndOnlyGlobalsOutliveAMission) {
    const SmallWorld world;
    world.PutText("game.wac", "VAR shared CHEAT god shared = 3");
    world.PutText("extra.wac", "V2 = V1 * shared + god");
    world.Start(kStage, "V1 = 5 RUN extra.txt inc G1 fallmps = 30");
    EXPECT_EQ(std::pair(WacState.v[2], WacState.fallmps), std::pair(15, 30));
    EXPECT_FALSE(wac_ToggleCheat("shared"));
    EXPECT_TRUE(wac_ToggleCheat("God"));
    world.Pass();
    EXPECT_EQ(WacState.v[2], 16);

    world.PutText("x.wac", "");
    wac_SetHumans();
    wac_Load(true);
    EXPECT_EQ(std::tuple(WacState.g[1], WacState.v[2], WacState.fallmps), std::tuple(2, 0, 13));
    WacState.g[1] = 7;
    wac_RenewGlobals();
    EXPECT_EQ(WacState.g[1], 2) << "who begins again has what was handed on to him";
    wac_Load(false);
    EXPECT_EQ(WacState.g[1], 0);

    NetGame.is_host = false;
    world.PutText("x.wac", "V1 = 1");
    wac_Load(false);
    EXPECT_EQ(WacState.v[1], 0);
}

TEST(Script, ConsoleLinesRunBesideItAndTakeNoRoomForGood) {
    const SmallWorld world;
    world.Start(kStage, "inc V1");
    for (int i = 0; i < 1100; ++i) wac_RunConsoleLine("IF [a] 1 THEN V1 + " + std::to_string(i) + " END");
    EXPECT_EQ(LinesOf(ConsoleLines).back(), "Wac OK - Result: 1100");
    wac_RunConsoleLine("what");
    EXPECT_EQ(LinesOf(ConsoleLines).back(), "Consol (1) Unknown 'WHAT'");
}

TEST(Script, NoDamageToItsTextHangsOrCrashes) {
    const Bytes script = WithCrLf(R"(VAR n CHEAT c RUN x
IF [a] past 0 AND NOT (V1 / (n - 2) ^ -1 >= 25M) ENTER text# "n is" n reset a
ELSEIF SSNnearSSN 11 12 10F THEN GLOOP G_humans SSNADDHP Item -5 END
ELSE DOSEQ TOD 6:30 NEXT DORND M1 = G2 % 3 NEXT ssnname 11 TT_MOSS END END END
IF chain 1 LEAVE PLOOP blockfire 9 1 END END)");
    const SmallWorld world;
    world.Start(kStage);
    ErrorsOf([&] {
        ForEachDamage(script, [&](const Bytes& bytes) {
            world.Put("x.wac", bytes);
            wac_Load(false);
            world.Pass(2);
        });
    });
}

}  // namespace
