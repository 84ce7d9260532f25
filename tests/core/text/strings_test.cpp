// tests/core/text/strings_test.cpp
//
// When these fail, names and chat lines overrun their fields or files are looked for under wrong names.
#include "core/text/strings.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(Strings, FieldsAreCutAndAlwaysTerminated) {
    char field[4] = {'x', 'x', 'x', 'x'};
    EXPECT_EQ(str_CatN(field, "more"), field + 3);
    EXPECT_STREQ(field, "xxx");
    str_CopyN(field, "abcdef");
    EXPECT_STREQ(field, "abc");
    str_CopyN(std::span(field, 0), "z");
    EXPECT_STREQ(field, "abc");
    str_CopyN(field, static_cast<const char*>(nullptr));
    EXPECT_EQ(str_CatN(field, "a"), field + 1);
    str_CatN(field, "bcd");
    EXPECT_STREQ(field, "abc");
    str_CopyFileName(field, "maps\\old\\a.b");
    EXPECT_STREQ(field, "a.b");
}

TEST(Strings, CaseFoldsPlainLettersOnly) {
    EXPECT_TRUE(str_EqualNoCase("Isle1", "ISLE1"));
    EXPECT_FALSE(str_EqualNoCase("Isle", "ISLE1"));
    EXPECT_FALSE(str_EqualNoCase("\xE4", "\xC4"));
    EXPECT_FALSE(str_Equal(nullptr, nullptr));
    EXPECT_EQ(str_PrefixNoCase("/url=a", "/URL="), "a");
    EXPECT_EQ(str_PrefixNoCase("/u", "/URL="), std::nullopt);
    EXPECT_EQ(str_SuffixNoCase("a.BMS", ".bms"), "a");
    EXPECT_EQ(str_SuffixNoCase("ms", ".bms"), std::nullopt);
}

TEST(Strings, AReplacementIsNotReplacedAgain) {
    std::string text = "aAa";
    EXPECT_EQ(str_Replace(text, "a", "aa"), 2);
    EXPECT_EQ(text, "aaAaa");
    EXPECT_EQ(str_ReplaceNoCase(text, "AA", ""), 2);
    EXPECT_EQ(text, "a");
    EXPECT_EQ(str_Replace(text, "", "x"), 0);
}

TEST(Strings, LinesTokensAndArguments) {
    char field[4];
    std::vector<std::string> lines, tokens;
    for (const char* text = "a\r\nb\n\nlonger\rc"; str_ReadLine(text, field) >= 0;) lines.push_back(field);
    EXPECT_THAT(lines, ElementsAre("a", "b", "", "lon", "ger", "c"));
    for (const char* text = " \tkick  player7\r\n"; str_NextToken(text, field);) tokens.push_back(field);
    EXPECT_THAT(tokens, ElementsAre("kic", "pla"));
    EXPECT_THAT(str_SplitArgs(R"(one "two words"  "" th"r"ee)"), ElementsAre("one", "two words", "", "three"));
}

TEST(Strings, AnExtensionBeginsAtTheFirstDot) {
    for (const char* name : {"a", "a.txt", "a.b.txt"}) EXPECT_EQ(sys_ChangeExt(FileExt("def"), name), "a.def");
    EXPECT_EQ(sys_ChangeExt(FileExt("def"), "../b.c/a"), "../b.c/a.def");
    EXPECT_TRUE(sys_HasExtension("a.BMS", FileExt(".bms")));
    EXPECT_FALSE(sys_HasExtension("a.b.bms", FileExt(".bms")));
    EXPECT_EQ(str_CutExtension("a.b.txt"), "a.b");
}

TEST(Strings, Numbers) {
    struct {
        const char* text;
        uint32_t hex;
        int32_t integer;
    } cases[] = {
        {"FF", 255, 0}, {" 0xff", 255, 255}, {"5", 0, 5},     {"05", 5, 5}, {"1G", 0, 1},
        {"0x", 0, 0},   {"10 20", 16, 10},   {"-12", 0, -12}, {"", 0, 0},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(sys_ParseHex(c.text), c.hex) << c.text;
        EXPECT_EQ(sys_ParseInt(c.text), c.integer) << c.text;
    }
}

TEST(Strings, MacrosWithoutArgumentVanishAndLongResultsAreCut) {
    const std::string long_text(3000, 'x');
    const char* arguments[] = {"1", long_text.c_str()};
    EXPECT_EQ(sys_ExpandMacros("x$Ay$Bz$5!$", std::span(arguments, 1)), "x1yz!");
    EXPECT_EQ(sys_ExpandMacros("$B$B$B", arguments).size(), kMaxExpandedText);
}

}  // namespace
