#include "render/drawing/effect_library.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr std::string_view kPlainTechnique = "technique { pass { } }";

Bytes Scrambled(std::string_view text) { return EncodeScrambledText(AsBytes(text)); }

Bytes EffectFile(const std::string& tag, const std::string& info = "", std::string_view body = kPlainTechnique) {
    return Scrambled("string EffectInfo < string EffectTag = \"" + tag + "\"; " + info + " >;\n" + std::string(body));
}

class EffectLibrary : public testing::Test {
protected:
    ~EffectLibrary() override { fx_ReleaseAll(); }

    // Answers what was reported.
    static std::string Build() {
        return ErrorsOf([] { fx_BuildLibrary("", "."); });
    }

    static std::vector<std::string> Names() {
        std::vector<std::string> names;
        for (const FxEffect& entry : fx_Effects()) names.push_back(entry.name);
        return names;
    }

    static const FxEffect& Named(std::string_view name) { return fx_Effects()[fx_FindByName(name)]; }

    const FxEffect& Compile(std::string_view body) {
        folder.Put("one.fx", EffectFile("One", "", body));
        fx_BuildLibrary(".", "");
        return Named("One");
    }

    ScratchFolder folder;
    test::GLibSession glib;
};

TEST_F(EffectLibrary, TheTemplateGivesTwelveEffectsAndTheirVariants) {
    folder.Put("_ffp.fx", EffectFile("FF", "bool EffectAlt_UV = true;", R"(
        technique { pass <
            #if defined TEX_MULTIPLE && defined SELFLUM && defined BLEND_ADD && defined TEX_UVXFORM && defined ANISO
            int fogmode = 2;
            #endif
        > { } }
        technique < int ttype = 5; > { pass { } })"));
    fx_SetFilterLevel(3);
    EXPECT_EQ(Build(), "");
    ASSERT_EQ(fx_Effects().size(), 24);
    EXPECT_EQ(fx_FindByName("ff_st_op"), 0);
    folder.Put("own_trees.fx", EffectFile("FF_ST_OP"));
    EXPECT_THAT(Build(), HasSubstr("own_trees.fx: its EffectTag is that of _ffp.fx"));

    const struct {
        const char* name;
        uint32_t features, first_pass_flags;
        int glow_passes, fog_mode;
    } cases[] = {
        {"FF_ST_OP", 0x4, 0, 0, 0},
        {"FF_ST_AB#UV", 0x11006, 0x40, 0, 0},
        {"FF_MT_OP_LUM", 0x1000000D, 0, 1, 0},
        {"FF_MT_AD_LUM#UV", 0x1001100D, 0x40, 1, 2},
    };
    for (const auto& c : cases) {
        const FxEffect& entry = Named(c.name);
        EXPECT_EQ(entry.features, c.features) << c.name;
        for (const FxType type : {FxType::kNormal, FxType::kClipped, FxType::kGlow}) {
            EXPECT_EQ(entry.Technique(type).passes[0].flags, c.first_pass_flags) << c.name;
        }
        EXPECT_EQ(entry.Technique(FxType::kTerrain).passes[0].flags, 0) << c.name;
        EXPECT_EQ(entry.Technique(FxType::kGlow).pass_count, c.glow_passes) << c.name;
        EXPECT_EQ(entry.Technique(FxType::kNormal).passes[0].fog_mode, c.fog_mode) << c.name;
    }
}

// The template is tried twice.
TEST_F(EffectLibrary, AMistakeInTheTemplateIsToldOnce) {
    folder.Put("_ffp.fx", EffectFile("FF", "", "technique { pass { Colour = 1; } }"));
    const std::string errors = Build();
    ASSERT_THAT(errors, HasSubstr("\"Colour\""));
    EXPECT_EQ(errors.find("\"Colour\""), errors.rfind("\"Colour\"")) << errors;
}

TEST_F(EffectLibrary, LooseFilesComeBeforeTheArchivesAndBadOnesAreLeftOut) {
    folder.Put("stone.fx", EffectFile("Stone", R"(string EffectName = "Loose"; bool EffectAlt_UV = true;)",
                                      "#include \"body.fxh\""));
    folder.Put("body.fxh", Scrambled(std::string(kPlainTechnique) + '\0'));
    folder.Mount({
        {"a_stone.fx", EffectFile("STONE", R"(string EffectName = "Packed";)")},
        {"b_special.fx", EffectFile("Special", "bool EffectSpecial = true;")},
        {"b_special_old.fx", EffectFile("special")},
        {"c_no_normal.fx", EffectFile("NoNormal", "", "technique < int ttype = 1; > { pass { } }")},
        {"d_newest.FX", EffectFile("Newest", "int MinToolVersion = 256;")},
        {"e_too_new.fx", EffectFile("TooNew", "int MinToolVersion = 257;")},
        {"f_broken.fx", EffectFile("Broken", "", "technique { pass { Colour = 1; } }")},
        {"g_plain.fx", Bytes(kPlainTechnique.begin(), kPlainTechnique.end())},
        {"h_short.fx", {'S', 'C', 'R', 1}},
        {"i_long.fx", EffectFile(std::string(200, 'x'), "bool EffectAlt_UV = true;")},
        {"_private.fx", EffectFile("Private")},
        {"other.fxh", EffectFile("Other")},
    });
    const std::string errors = Build();
    EXPECT_THAT(Names(), ElementsAre("Stone", "Stone#UV", "Newest", std::string(31, 'x'), std::string(28, 'x') + "#UV",
                                     "Special", "NoNormal"));
    EXPECT_EQ(Named("Stone#UV").display_name, "Loose, UVGen");
    EXPECT_EQ(Named("Stone#UV").features, kFxFeatureAltUv);
    for (const char* report : {"_ffp.fx", "B_SPECIAL_OLD.FX: its EffectTag is that of B_SPECIAL.FX", "E_TOO_NEW.FX",
                               "F_BROKEN.FX, line 2, \"Colour\"", "G_PLAIN.FX", "H_SHORT.FX"}) {
        EXPECT_THAT(errors, HasSubstr(report));
    }
}

TEST_F(EffectLibrary, AFullTableTakesNoMoreAndMovesNoEntry) {
    const auto compile = [&](int number) {
        folder.Put("next.fx", EffectFile("E" + std::to_string(number)));
        return fx_Compile({}, "next.fx", FxVariant::kPlain);
    };
    const FxEffect* first = compile(0);
    for (int number = 1; number < kMaxFxEffects; ++number) ASSERT_NE(compile(number), nullptr);
    EXPECT_THAT(ErrorsOf([&] { EXPECT_EQ(compile(kMaxFxEffects), nullptr); }), testing::HasSubstr("too many effects"));
    EXPECT_EQ(first, &fx_Effects().front());
}

TEST_F(EffectLibrary, AnnotationsBecomeThePassRecords) {
    const FxTechnique& technique = Compile(R"(technique < bool useffplights = true; bool usevs = true; > {
        pass < bool light_opp = true; int passrules = 0; bool light_setdir = true; int fogmode = 6; > { }
        pass < int passrules = 0xFF; bool light_plv = false; int passsetup = 2; > { }
        pass < int zmode = 2; int amode = 1; bool light_ops = 2; int stencil = 1; > {
            VertexShader = asm { vs_1_1
                dcl_tangent v0
                mov oPos, v0 };
        }
        pass { } pass { } pass { } pass { } pass { } pass { } pass { }
    })")
                                       .Technique(FxType::kNormal);
    EXPECT_EQ(technique.flags, kFxUsesVertexShader | kFxTakesTangents | kFxUsesDeviceLights);
    EXPECT_EQ(technique.pass_count, kMaxFxPasses);
    EXPECT_EQ(technique.passes[0].flags, 0x001);
    EXPECT_EQ(technique.passes[0].fog_mode, 6);
    EXPECT_EQ(technique.passes[1].flags, 0x03C);
    EXPECT_EQ(technique.passes[2].flags, 0x188);
}

TEST_F(EffectLibrary, TheFirstTechniqueThatTheDeviceCanDrawIsTaken) {
    const char* text = R"(
        technique Odd < int ttype = -1; > { } technique Fancy < bool useps = true; > { }
        technique Simple { } technique Later { } technique Shadow < int ttype = 1; bool usevs = true; > { })";
    EXPECT_EQ(Compile(text).Technique(FxType::kNormal).technique->name, "Fancy");

    GLib::SetShaderLimits(kShader11, kShaderNone);
    const FxEffect& entry = Compile(text);
    EXPECT_EQ(entry.Technique(FxType::kNormal).technique->name, "Simple");
    EXPECT_EQ(entry.Technique(FxType::kClipped).technique->name, "Simple");
    EXPECT_EQ(entry.Technique(FxType::kShadow).technique->name, "Shadow");
    EXPECT_TRUE(entry.uses_vertex_shaders);
}

TEST_F(EffectLibrary, WhatTheTechniquesReadDecidesFeaturesSortKeyAndSlots) {
    const FxEffect& entry = Compile(R"(
        texture TexDiffuse1; texture TexNormal2; texture TexDiffuse2; shared texture TexCubeNormalize;
        float4 ReflectColor; float DisplaceAmount; bool TestRelay;
        technique { pass { Texture[0] = <TexDiffuse1>; MaterialDiffuse = {<DisplaceAmount>}; } }
        technique < int ttype = 9; bool blending = true; > { pass { Texture[1] = <TexNormal2>; } })");
    EXPECT_EQ(entry.features, 0x1224);
    EXPECT_EQ(entry.sort_key, 0x21);
    std::vector<size_t> slots;
    for (size_t slot = 0; slot < 100; ++slot) {
        if (entry.Has(static_cast<FxParam>(slot))) slots.push_back(slot);
    }
    EXPECT_THAT(slots, ElementsAre(1, 9, 32, 84));
    EXPECT_EQ(fx_TestRelay(), entry.effect->Parameter("TestRelay"));

    const auto cube = glib.Device().CreateCube(4, 1, 0, gfx::Format::A8R8G8B8, gfx::Pool::Managed);
    entry.Set(FxParam::kTexCubeNormalize, cube.get());
    entry.Set(FxParam::kTexDiffuse1, cube.get());
    fx_ClearTextures();
    EXPECT_EQ(entry.Parameter(FxParam::kTexCubeNormalize)->GetTexture(), nullptr);
    EXPECT_EQ(entry.Parameter(FxParam::kTexDiffuse1)->GetTexture(), cube.get());
}

TEST_F(EffectLibrary, ADamagedFileIsEnteredOrReported) {
    const size_t heap_before = HeapBytesInUse();
    ForEachDamage(EffectFile("One", "", "technique < int ttype = 0; > { pass < int zmode = 1; > { } }"),
                  [&](const Bytes& file) {
                      folder.Put("one.fx", file);
                      fx_ReleaseAll();
                      const std::string errors = ErrorsOf([] { fx_Compile({}, "one.fx", FxVariant::kPlain); });
                      EXPECT_NE(errors.empty(), fx_Effects().empty());
                  });
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

}  // namespace
