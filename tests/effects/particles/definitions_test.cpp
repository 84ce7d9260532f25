#include <gtest/gtest.h>

#include "tests/effects/particles/particle_stage.h"
#include "tests/support/scratch_folder.h"

namespace {

ParticleDef DefOf(const std::string& keys) {
    ParticleLibrary library;
    ReadDefinitions(library, Emitter("one", keys));
    return library.particles.at(0);
}

TEST(ParticleDefs, FlagWordsCountInUpperCaseUntilTheFirstStranger) {
    const std::pair<const char*, uint32_t> cases[] = {
        {"HAZE ONEFRAME", 0x1000200},
        {"haze", 0},
        {"HAZE FOO ONEFRAME", 0x200},
        {"FOCALWINDFORCEAGING", 0x1800},
        {"GLOBALWIND globalwind ORBIT HAZE", 0x400},
    };
    for (const auto& [words, bits] : cases)
        EXPECT_EQ(DefOf(std::string("flags = ") + words).flags.Bits(), bits) << words;
}

TEST(ParticleDefs, AGraphicTakesTheLookSoFarAndResetsAllAnimations) {
    const ParticleDef def = DefOf(
        "scale = 2;color2 = 1, 2, 3;graphic1 = a.tga, additive;g3_flip_frames = 4;scale = 9;color1 = 255;"
        "graphic4 = B.tga, my_modulate;g1_flip_frames = 99;g1_scale_adj = 3;g1_alpha_func = fade reverse;emit_burst = "
        "-5");
    ASSERT_EQ(def.graphic_count, 2);
    const ParticleGraphic &first = def.graphics[0], &second = def.graphics[1];
    EXPECT_EQ(std::tuple(first.blend, first.scale, first.flip_frames), std::tuple(PtlBlend::kAdditive, 2.0f, 1));
    EXPECT_EQ(std::tuple(second.blend, second.scale, second.scale_adj, second.flip_frames),
              std::tuple(PtlBlend::kMod, 9.0f, 3.0f, 16));
    EXPECT_EQ(first.colors[0], 0xFFFFFFFF);
    EXPECT_EQ(second.colors[0], 0x00FF0203u);
    EXPECT_EQ(second.alpha_func.modifiers, kCurveReversed);
    EXPECT_EQ(def.emit_burst, 1);
}

TEST(ParticleDefs, CurvesAreDerivedOnceAndAMissingNameKeepsItsEffectFromStarting) {
    ParticleStage stage(
        "[tabledef];tl1 = 9;{;id = fade;tl7 = 10, 256, -1;};tl2 = 5;" +
        Emitter("good", "alpha_func = \"fade invert reverse\";graphic1 = Smoke.tga;g1_flip_frames = 10") +
        Emitter("bad", "red_func = lost") + Emitter("hazy", "flags = HAZE"));
    ParticleLibrary& library = stage.Library();
    EXPECT_FALSE(library.ResolveDefs());
    ASSERT_EQ(library.tables.size(), 2u);
    const ParticleGraphic& graphic = library.FindParticle("GOOD")->graphics[0];
    const PtlCurve& curve = *graphic.alpha_func.values;
    EXPECT_EQ(std::tuple(curve[255], curve[254], curve[253], curve[252]), std::tuple(245, 255, 0, 255));
    EXPECT_EQ(graphic.pages[8]->name + graphic.pages[9]->name, "smoke_09.tgasmoke_10.tga");
    EXPECT_EQ(ptl_SpawnEffect({.name = "bad"}), nullptr);
    EXPECT_TRUE(ptl_SpawnEffect({.name = "hazy"})->systems.empty());
}

TEST(ParticleDefs, WhatIsWrittenIsReadAndImportedAgain) {
    ParticleLibrary first, read, imported;
    ReadDefinitions(first,
                    "[tabledef];{;id = fade;tl1 = 1, 2, 3;};[effectdef];{;id = all;pdefs = one, two;};"
                    "[particledef];{;id = one;child_id = two;flags = TOPALIGN EMITVECTOR;move = NORMAL ORBIT;"
                    "gravity_mask = 1, 0, 0.5;alpha_func = fade reverse;graphic1 = a.tga, bumpadd;"
                    "g1_flip_frames = 3;g1_color2 = 4, 5, 6;collide_sound07 = thud;}");
    const auto text_of = [](const ParticleLibrary& library) {
        return ptl_WriteTableDef(library.tables.at(0)) + ptl_WriteEffectDef(library.effects.at(0)) +
               ptl_WriteParticleDef(library.particles.at(0));
    };
    const std::string text = text_of(first);
    EXPECT_NE(text.find("flags\t=  TOPALIGN EMITVECTOR ;\n"), std::string::npos);
    EXPECT_NE(text.find("\tgravity_mask\t= 1.000, 0.000, 0.500;\n"), std::string::npos);
    ReadDefinitions(read, text);
    EXPECT_EQ(text_of(read), text);
    EXPECT_EQ(ptl_ImportDefinitions(imported, "x.ptl", text + text), 6);
    EXPECT_EQ(imported.particles.size(), 1u);
    EXPECT_EQ(text_of(imported), text);
}

TEST(ParticleDefs, LooseFilesWinOverTheArchiveAndTheMarkerChoosesTheSecondKind) {
    const ScratchFolder folder;
    const auto file = [](const std::string& name, const std::string& age) {
        return "[particledef]\r\n{\r\nid = " + name + "; old name\r\nage = " + age + ";\r\n}\r\n";
    };
    const auto bytes = [](const std::string& text) { return Bytes(text.begin(), text.end()); };
    folder.Put("ptl/mine.ptl", bytes(file("smoke", "1") + "[tabledef_edithandles]\r\n" + file("hidden", "1")));
    folder.Mount({{"a.ptl", bytes(file("smoke", "2"))},
                  {"b.ptu", bytes(file("blood", "3"))},
                  {"b.ptg", bytes(file("blood", "4"))}});

    ParticleLibrary library;
    DefinitionReader(library).ReadAll("ptl\\", ".ptg");
    ASSERT_EQ(library.particles.size(), 3u);
    EXPECT_EQ(library.FindParticle("smoke")->age, 1);
    EXPECT_EQ(library.FindParticle("blood")->age, 4);
}

TEST(PagePacker, FillsRowsAndLaysNoPictureOverAnother) {
    PagePacker large(1024);
    for (int i = 0; i < 15; ++i) EXPECT_EQ(large.Add(64, 64)->x, 64 * i);
    EXPECT_EQ(large.Add(64, 64)->y, 64);

    PagePacker small(256);
    small.Add(96, 64);
    small.Add(96, 80);
    small.Add(72, 24);
    const PagePacker::Place last = *small.Add(72, 80);
    EXPECT_EQ(std::pair(last.x, last.y), std::pair(72, 80));
    EXPECT_FALSE(small.Add(256, 1));
    EXPECT_FALSE(small.Add(200, 200));
}

}  // namespace
