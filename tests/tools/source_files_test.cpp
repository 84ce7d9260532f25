// tests/tools/source_files_test.cpp
#include "tools/source_files.h"

#include <gmock/gmock.h>

#include "core/files/parse.h"
#include "core/text/text.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"
#include "tools/likeness.h"
#include "tools/sounds/recipe.h"
#include "tools/sounds/sample_sounds.h"
#include "tools/string_table_writer.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

TEST(SourceFiles, EachKindReachesTheGameInTheFormItsReaderWants) {
    const ScratchFolder folder;
    const Bytes binary = {1, '\n', 0};
    folder.Put("data/packed/defs/items.def", AsBytes("a\nb\r\n"));
    folder.Put("data/packed/ammo.def/Rockets.def", AsBytes("r"));
    folder.Put("data/packed/ammo.def/40mm.def", AsBytes("4"));
    folder.Put("data/packed/ammo.def/_base.def", AsBytes("b"));
    folder.Put("data/packed/font.fnt", binary);
    folder.Put("data/packed/glass.FX", AsBytes("pass\n"));
    folder.Put("data/packed/menu.strings", AsBytes("; note\n[Menu]\nA=x=1\\ny\n[Hud]\n\n[menu]\r\nB=\r\n"));
    folder.Put("data/loose/docs/read.txt", AsBytes("c\n"));
    GameFiles game{"data"};
    AddSourceFiles(game);

    EXPECT_EQ(AsText(game.packed.at("items.def")), "a\r\nb\r\n");
    EXPECT_EQ(AsText(game.packed.at("ammo.def")), "b\r\n4\r\nr\r\n");
    EXPECT_EQ(AsText(game.loose.at("docs/read.txt")), "c\r\n");
    EXPECT_EQ(game.packed.at("font.fnt"), binary);

    Bytes effect = game.packed.at("glass.fx");
    ASSERT_TRUE(sys_IsScrambledText(effect));
    sys_DescrambleText(std::span(effect).subspan(4), kTextSeed);
    EXPECT_EQ(AsText(effect).substr(4), "pass\r\n");

    folder.Mount(game.packed);
    const auto table = text_LoadResourceKeep("menu.bin");
    EXPECT_STREQ(text_Find(table.get(), "Menu", "A"), "x=1\ny");
    EXPECT_STREQ(text_Find(table.get(), "Menu", "B"), "");
}

std::string Replaced(std::string text, std::string_view from, std::string_view to) {
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
    return text;
}

// An author's editor decides how his texts are stored, and what lies beside them.
TEST(SourceFiles, WhateverEditorSavedATextTheGameIsTheSame) {
    const std::string plain =
        "gun A\n    rank 1\n    slot 2\nend\n\ngun B\n    like A\n\n    rank 3\n    paste shot\nend\n";
    const std::string sources[] = {
        plain,
        "\xEF\xBB\xBF" + plain,
        plain.substr(0, plain.size() - 1),
        Replaced(plain, "\n", "\r\n"),
        Replaced(plain, "    ", "\t"),
        Replaced(plain, "shot", "shot  "),
    };
    for (const std::string& source : sources) {
        const ScratchFolder folder;
        folder.Put("data/pasted/shot", AsBytes("    sound BANG"));
        folder.Put("data/packed/guns.def/mine.def", AsBytes(source));
        for (const char* leftover : {"mine.def~", "#mine.def#", "mine.def.orig", ".#mine.def", "old~/mine.def"})
            folder.Put(std::string("data/packed/guns.def/") + leftover, AsBytes("gun OLD\nend\n"));
        GameFiles game{"data"};
        AddSourceFiles(game);
        EXPECT_EQ(Replaced(std::string(AsText(game.packed.at("guns.def"))), "\t", "    "),
                  "gun A\r\n    rank 1\r\n    slot 2\r\nend\r\n\r\ngun B\r\n    slot 2\r\n\r\n    rank 3\r\n"
                  "    sound BANG\r\nend\r\n")
            << source;
    }
}

TEST(SourceFiles, AnExpansionAddsItsPiecesToThoseOfTheGame) {
    const ScratchFolder folder;
    folder.PutText("data/packed/items.def/_base.def", "begin \"Old Car\"\n  speed 1\nend");
    folder.PutText("data/packed/items.def/boats.def", "boats");
    folder.PutText("data/expansions/north/items.def/boats.def", "sledges");
    folder.PutText("data/expansions/north/items.def/cars.def", "begin \"Old Bus\"\n  like \"Old Car\"\nend");
    GameFiles game{"data"};
    AddSourceFiles(game);
    EXPECT_EQ(AsText(game.expansions.at("north").at("items.def")),
              "begin \"Old Car\"\r\n  speed 1\r\nend\r\nsledges\r\nbegin \"Old Bus\"\r\n  speed 1\r\nend\r\n");
}

TEST(SourceFiles, ADefinitionThatIsLikeAnotherGetsTheLinesThatItLacks) {
    const std::string model = "weapon A\n  rank 1\n  flags X\n  flags Y\n  action fire\n    flags Z\n  end\nend\n";
    EXPECT_EQ(WithLikenessesWrittenOut("weapon B\n  like A\n  flags X\nend\n" + model),
              "weapon B\n  rank 1\n  action fire\n    flags Z\n  end\n  flags X\nend\n" + model);
    EXPECT_EQ(WithLikenessesWrittenOut("weapon B\n  like A\n  action fire\n    delay 1\n  end\nend\n" + model),
              "weapon B\n  rank 1\n  flags X\n  flags Y\n  action fire\n    delay 1\n  end\nend\n" + model);
    for (const char* mistake :
         {"weapon B\n  like A\nend", "weapon B\n  like B\nend", "weapon A\n  statid 1\nend\nweapon B\n  like A\nend"})
        EXPECT_THROW(WithLikenessesWrittenOut(mistake), std::runtime_error) << mistake;
}

TEST(SourceFiles, MistakesStopTheBuildAndSayWhere) {
    const ScratchFolder folder;
    const std::pair<const char*, const char*> tables[] = {
        {"A=1", "a.strings: line 1: an item before the first group"},
        {"[G]\nA=1\na=2", "line 3: a is in [G] already"},
        {"[G]\nA", "line 2: neither"},
        {"[G]\nA=\\", "line 2: unknown escape"},
        {"[G", "line 1: \"]\" is missing"},
    };
    const auto build = [] {
        GameFiles game{"data"};
        AddSourceFiles(game);
    };
    for (const auto& [source, message] : tables) {
        folder.PutText("data/packed/a.strings", source);
        EXPECT_THAT(build, ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
    folder.Put("data/packed/a.strings", {});
    folder.Put("data/packed/other/a.bin", {});
    EXPECT_THAT(build, ThrowsMessage<std::runtime_error>(HasSubstr("a.bin already")));

    for (const char* name : {"twenty_characters.xy", "folder/a", "A"})
        EXPECT_THROW(EncodeArchive({{"a", {}}, {name, {}}}), std::runtime_error) << name;
}

TEST(SourceFiles, ASampleWhoseNameIsTakenIsToldWhoHasIt) {
    const ScratchFolder folder;
    for (const char* bank : {"data/sounds/birds.sounds", "data/sounds/doors.sounds"})
        folder.PutText(bank, "sample creak 0.01\n    noise decay 0.01\n");
    const auto build = [] {
        GameFiles game{"data"};
        BuildSounds(game);
    };
    EXPECT_THAT(build, ThrowsMessage<std::runtime_error>(
                           AllOf(HasSubstr("doors.sounds, line 1"), HasSubstr("birds.sounds already"))));
}

TEST(SourceFiles, AMisspeltWordOfASoundIsNamed) {
    constexpr std::string_view kKeys[] = {"decay"};
    const auto check = [&](std::string_view text) { SplitRecipe(text, "a.sounds").front().ExpectOnly(kKeys, 1); };
    check("sine decay 0.1 notes D4 .");
    EXPECT_THAT([&] { check("sine decey 0.1"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("a.sounds, line 1 (sine): unknown word decey")));
}

TEST(SourceFiles, AStringTableHasTheLayoutOfTheFormat) {
    ByteWriter expected;
    for (const uint32_t word : {0, 35, 0, 1, /* the entry */ 0, 0, 0, 0}) expected.U32(word);
    expected.Text("Go", 3);
    for (const uint32_t word : {1, 13, 1}) expected.U32(word);
    expected.Text("Menu", 5);
    expected.Text("Start", 6);
    EXPECT_EQ(EncodeStringTable("[Menu]\nStart=Go"), expected.bytes);
}

TEST(SourceFiles, TheSampleGameHasTheTablesThatStartUpNeeds) {
    const SampleGame game;
    for (const char* name : {"gameerr.bin", "gametext.bin", "vmacros.bin", "keyhelp.bin"})
        EXPECT_NE(text_GetEntry(text_LoadResourceKeep(name).get(), 0), nullptr) << name;
    EXPECT_TRUE(game.Has("earlyerr.txt"));
}

}  // namespace
