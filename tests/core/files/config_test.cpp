// tests/core/files/config_test.cpp
#include "core/files/config.h"

#include <gmock/gmock.h>

#include <bit>

#include "core/files/file_scramble.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"

using testing::ElementsAre;
using testing::FieldsAre;
using testing::Optional;

namespace {

// [Gun] with "bare" (no value) and "speed" = 5, 6.5, "fast"; then [none], which has no entries.
Bytes BinaryFile() {
    using namespace std::string_view_literals;
    constexpr uint32_t kKey = 0x13572468;
    // The sv suffix keeps the embedded zeros; a plain conversion from the literal would stop after
    // "Gun".
    constexpr std::string_view kPool = "Gun\0none\0bare\0speed\0fast\0"sv;
    ByteWriter body;
    // Strings are referred to by their place in the pool, counted from 1, with a count beside
    // each: Gun (1) has 2 entries and none (2) has 0, bare (3) has 0 values and speed (4) has 3.
    for (const uint32_t word : {2, /* sections */ 1, 2, 2, 0, /* entries */ 3, 0, 4, 3, 0, 0}) body.U32(word);
    // Each value is followed by its kind: 1 for the integer 5, 2 for the bits of 6.5, 4 for string
    // 5, which is "fast".
    for (const uint32_t word : {5u, 1u, std::bit_cast<uint32_t>(6.5f), 2u, 5u, 4u}) body.U32(word);

    ByteWriter out;
    out.Text("CBIN");
    // The first word is where the pool starts, after 20 header bytes and the body, so it must be
    // taken before the pool joins the body. The header stays unscrambled because it carries the
    // key.
    for (const size_t word : {20 + body.Size(), kPool.size(), size_t{5}, size_t{kKey}}) out.U32(word);
    body.Text(kPool);
    scramble_ApplyRotatingKey(body.bytes, kKey);
    out.Append(body.bytes);
    return out.bytes;
}

class Config : public testing::Test {
protected:
    void Load(std::string_view text) {
        folder.PutText("test.cfg", text);
        // A fatal assertion can only be used in a function returning void, and it leaves Load
        // alone, not the calling test.
        ASSERT_TRUE(config_Load("test.cfg", config));
    }

    bool Select(std::string_view section) { return config_FindSection(section, config); }
    std::string Value(std::string_view key) { return TextOf(config_GetValue(key, config)); }
    // A line without values reads as "", so a failed lookup needs a text of its own.
    static std::string TextOf(const std::optional<ConfigElement>& read) { return read ? read->text : "nothing"; }

    const ScratchFolder folder;
    ConfigContext config;
};

TEST_F(Config, ValuesAreIntegersRealsOrTexts) {
    // Commas, blanks and tabs separate values, and a run of them yields no empty value. A number
    // is an optional sign in front, digits and at most one point; everything else stays text. The
    // first '=' ends the key, later ones belong to the value, and ';' starts a comment.
    Load("[A]\nkey \t=12,-3 \t+.5,,2. 1e5 0x10 5- . 1.2.3 a=b;c\n");
    ASSERT_EQ(config.sections.at(0).entries.at(0).key, "key");
    EXPECT_EQ(config.sections[0].entries[0].values,
              (std::vector<ConfigValue>{12, -3, 0.5f, 2.0f, "1e5", "0x10", "5-", ".", "1.2.3", "a=b"}));
}

TEST_F(Config, SectionsAreNamedByTheirCapitalsAndEndAtAnyBracket) {
    // [Weapons] is stored as "W". [lower] has no capitals but still ends AMMO_2, so c stays out of
    // it, as do the lines without a value and the commented one. Of two sections with the same
    // name the first is found.
    Load("early=1\n[AMMO_2]\na=1\nempty=\n;b=2\nno value\n[lower]\nc=3\n[Weapons]\nd=4\n[AMMO_2]\ne=5");
    EXPECT_FALSE(Select("weapons"));
    EXPECT_EQ(Value("d"), "nothing");
    EXPECT_TRUE(Select("W"));
    EXPECT_EQ(Value("D"), "4");
    EXPECT_TRUE(Select("ammo_2"));
    EXPECT_THAT(config.sections[*config.section].entries, ElementsAre(FieldsAre("a", testing::_)));

    // A lone LF does not end a line here, so the key is swallowed by the section's line.
    folder.Put("test.cfg", AsBytes("[A]\nkey=1\n"));  // one line
    ASSERT_TRUE(config_Load("test.cfg", config) && Select("a"));
    EXPECT_EQ(Value("key"), "nothing");
}

TEST_F(Config, TheCursorOnlyMovesForward) {
    Load("[S]\na=1\nitem=x\nb=2\nitem=y\nbare= ,\nbehind=3\n");
    Select("s");
    EXPECT_EQ(Value("item"), "x");
    EXPECT_EQ(Value("item"), "y");
    // A failed search leaves the cursor where it was, after the second item; otherwise "bare"
    // could not be found below.
    EXPECT_EQ(Value("item"), "nothing");
    EXPECT_EQ(Value("a"), "nothing");
    EXPECT_EQ(Value("behind"), "nothing");  // a line without values bars the way until it is read itself
    EXPECT_EQ(Value("bare"), "");
    EXPECT_EQ(Value("behind"), "3");
    Select("s");
    EXPECT_EQ(Value("a"), "1");
}

TEST_F(Config, ElementsComeFromTheLineFoundLast) {
    folder.PutText("page.cfg", "[S]\nx=0\ntext=7, 2.9, word\ntext=only\ntext=third\n");
    ASSERT_TRUE(config_Reload("page.cfg"));
    // Elements count from 1. Each comes as integer, real and text at once: 2.9 gives 2, 2.9 and
    // "2.900000", while a word gives zeros.
    EXPECT_THAT(config_GetSectionNextElementDefault("s", "text", 1), Optional(FieldsAre(7, 7.0f, "7")));
    EXPECT_THAT(config_GetElementDefault("text", 2), Optional(FieldsAre(2, 2.9f, "2.900000")));
    EXPECT_THAT(config_GetElementDefault("text", 3), Optional(FieldsAre(0, 0.0f, "word")));
    for (const int n : {0, 4}) EXPECT_FALSE(config_GetElementDefault("text", n));
    // x exists, but the current line belongs to "text".
    EXPECT_FALSE(config_GetElementDefault("x", 1));

    // This moves on to "text=only" although that line has no second element, which is why the next
    // call reads "only".
    EXPECT_FALSE(config_GetNextElementDefault("text", 2));
    EXPECT_EQ(TextOf(config_GetElementDefault("text", 1)), "only");
    EXPECT_EQ(TextOf(config_GetNextElementDefault("text", 1)), "third");
    // Naming the section starts over from its top, so the first text line is found again.
    EXPECT_EQ(TextOf(config_GetSectionValueDefault("s", "text")), "7, 2.900000, word");
    config_FreeDefault();
    EXPECT_FALSE(config_GetValueDefault("text"));
}

TEST_F(Config, OverlongNamesAndValuesAreCut) {
    // 67 reals of three characters each fit into the line, but written out as "1.000000, " they
    // come to 668 characters, so it is the joined text that is cut to 255.
    std::string reals;
    while (reals.size() < 200) reals += "1. ";
    Load("[" + std::string(200, 'S') + "]\n" + std::string(300, 'k') + "=" + std::string(300, 'v') +
         "\nreals=" + reals);
    ASSERT_TRUE(Select(std::string(127, 's')));
    EXPECT_EQ(Value(std::string(255, 'k')), std::string(255, 'v'));
    EXPECT_EQ(Value("reals").size(), 255u);
}

TEST_F(Config, TheBinaryFormReadsLikeTheText) {
    folder.Put("test.cfg", BinaryFile());
    ASSERT_TRUE(config_Load("test.cfg", config));
    ASSERT_TRUE(Select("GUN"));
    // The numbers come from the first value, the text from all of them.
    EXPECT_THAT(config_GetValue("speed", config), Optional(FieldsAre(5, 5.0f, "5, 6.500000, fast")));
    ASSERT_TRUE(Select("none"));
    EXPECT_EQ(Value("speed"), "nothing");
}

TEST_F(Config, MissingEmptyAndDamagedFilesLeaveNothingBehind) {
    const size_t heap_before = HeapBytesInUse();
    Load("[A]\nb=1");
    EXPECT_FALSE(config_Load("none.cfg", config));
    EXPECT_FALSE(Select("a"));

    for (const Bytes& file : {BinaryFile(), ToBytes("[GUN]\r\nspeed = 5, 6.5, fast ; x\r\n[NONE]\r\n")}) {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder.Put("test.cfg", damaged);
            const bool loaded = config_Load("test.cfg", config);
            // A text file cut short is still a text file and may load. A binary one must be
            // refused, unless the damage hit its mark and it counts as text.
            const bool cut_binary = AsText(damaged).starts_with("CBIN") && damaged.size() < file.size();
            EXPECT_FALSE(loaded && (damaged.empty() || cut_binary));
            EXPECT_TRUE(loaded || config.sections.empty());
            // The results don't matter; the lookups only have to cope with whatever was loaded.
            Select("gun");
            Value("speed");
        });
    }
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

}  // namespace
